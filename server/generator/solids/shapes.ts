/** How far a place is from the surface of a body; below 0 inside. y points up, z towards the viewer. */
export type Solid = (x: number, y: number, z: number) => number

export type Place = readonly [x: number, y: number, z: number]

/** Math.hypot guards against overflow and is many times slower; these are called millions of times. */
const length = (x: number, y: number): number => Math.sqrt(x * x + y * y)

export const ball =
  ([cx, cy, cz]: Place, radius: number): Solid =>
  (x, y, z) =>
    Math.sqrt((x - cx) ** 2 + (y - cy) ** 2 + (z - cz) ** 2) - radius

export const egg =
  ([cx, cy, cz]: Place, [rx, ry, rz]: Place): Solid =>
  (x, y, z) => {
    const [u, v, w] = [(x - cx) / rx, (y - cy) / ry, (z - cz) / rz]
    const near = Math.sqrt(u * u + v * v + w * w)
    const slope = Math.sqrt((u / rx) ** 2 + (v / ry) ** 2 + (w / rz) ** 2)
    return slope < 1e-9 ? -Math.min(rx, ry, rz) : (near * (near - 1)) / slope
  }

/** A rod with round ends, which may be thicker at one of them. */
export function rod([ax, ay, az]: Place, [bx, by, bz]: Place, radius: number, end = radius): Solid {
  const [dx, dy, dz] = [bx - ax, by - ay, bz - az]
  const size = dx * dx + dy * dy + dz * dz || 1e-9
  return (x, y, z) => {
    const [px, py, pz] = [x - ax, y - ay, z - az]
    let share = (px * dx + py * dy + pz * dz) / size
    share = share < 0 ? 0 : Math.min(share, 1)
    const [u, v, w] = [px - dx * share, py - dy * share, pz - dz * share]
    return Math.sqrt(u * u + v * v + w * w) - radius - (end - radius) * share
  }
}

export const box =
  ([cx, cy, cz]: Place, [hx, hy, hz]: Place, round = 0.02): Solid =>
  (x, y, z) => {
    const [u, v, w] = [Math.abs(x - cx) - hx + round, Math.abs(y - cy) - hy + round, Math.abs(z - cz) - hz + round]
    const [a, b, c] = [Math.max(u, 0), Math.max(v, 0), Math.max(w, 0)]
    return Math.sqrt(a * a + b * b + c * c) + Math.min(0, Math.max(u, v, w)) - round
  }

/** Stands upright. */
export const drum =
  ([cx, cy, cz]: Place, radius: number, half: number, round = 0.02): Solid =>
  (x, y, z) => {
    const u = length(x - cx, z - cz) - radius + round
    const v = Math.abs(y - cy) - half + round
    return length(Math.max(u, 0), Math.max(v, 0)) + Math.min(0, Math.max(u, v)) - round
  }

/** Narrows evenly from the bottom to the top. */
export const cone =
  ([cx, cy, cz]: Place, bottom: number, top: number, half: number, round = 0.02): Solid =>
  (x, y, z) => {
    const up = (y - cy) / half
    const share = up < -1 ? 0 : up > 1 ? 1 : (up + 1) / 2
    const u = length(x - cx, z - cz) - (bottom + (top - bottom) * share) + round
    const v = Math.abs(y - cy) - half + round
    return (length(Math.max(u, 0), Math.max(v, 0)) + Math.min(0, Math.max(u, v)) - round) * 0.85
  }

export const ring =
  ([cx, cy, cz]: Place, radius: number, thick: number, flat = 1): Solid =>
  (x, y, z) =>
    length(length(x - cx, z - cz) - radius, (y - cy) / flat) * Math.min(1, flat) - thick

/** Several bodies that flow into each other over the distance `soft`. */
export function melted(soft: number, ...solids: Solid[]): Solid {
  return (x, y, z) => {
    let near = solids[0]!(x, y, z)
    for (let index = 1; index < solids.length; index++) {
      const other = solids[index]!(x, y, z)
      const share = Math.max(0, 1 - Math.abs(near - other) / soft)
      near = Math.min(near, other) - share * share * soft * 0.25
    }
    return near
  }
}

export function joinedSolids(...solids: Solid[]): Solid {
  return (x, y, z) => {
    let near = 1e9
    for (const solid of solids) {
      const away = solid(x, y, z)
      if (away < near) near = away
    }
    return near
  }
}

export const without =
  (solid: Solid, hole: Solid): Solid =>
  (x, y, z) =>
    Math.max(solid(x, y, z), -hole(x, y, z))

export const moved =
  (solid: Solid, [dx, dy, dz]: Place): Solid =>
  (x, y, z) =>
    solid(x - dx, y - dy, z - dz)

/** Turned about the axis through the middle that points to the viewer. */
export function tilted(solid: Solid, angle: number, [cx, cy]: readonly [number, number] = [0, 0]): Solid {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return (x, y, z) => solid(cx + (x - cx) * cos + (y - cy) * sin, cy + (y - cy) * cos - (x - cx) * sin, z)
}

/** Turned about the upright axis. */
export function spun(solid: Solid, angle: number): Solid {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return (x, y, z) => solid(x * cos - z * sin, y, x * sin + z * cos)
}

/** The same on both sides. */
export const mirrored =
  (solid: Solid): Solid =>
  (x, y, z) =>
    solid(Math.abs(x), y, z)
