import { cross, dot, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'

/** What a ray meets: filled in by the renderer, coloured by the surface. */
export interface Spot {
  x: number
  y: number
  z: number
  /** Place on the surface's own map. */
  u: number
  v: number
  /** Outward direction. */
  nx: number
  ny: number
  nz: number
  red: number
  green: number
  blue: number
  /** Strength and tightness of the shine. */
  gloss: number
  tight: number
  /** Light that wanders under the surface, as in skin: 0 to 1. */
  soft: number
  /** Share of the colour that shines by itself. */
  glow: number
}

export interface Surface {
  paint(spot: Spot): void
  /** True where the surface has a gap. */
  cut?(u: number, v: number): boolean
  /** Shines along its strands. */
  strands?: boolean
  /** Throws no shadow. */
  light?: boolean
}

export interface Mesh {
  points: Float32Array
  normals: Float32Array
  /** Direction of the strands; only where a surface has them. */
  along?: Float32Array
  uv: Float32Array
  triangles: Uint32Array
  surface: Surface
}

export function meshOf(
  points: readonly Vec[],
  uv: readonly (readonly [number, number])[],
  triangles: readonly number[],
  surface: Surface,
): Mesh {
  const mesh: Mesh = {
    points: new Float32Array(points.length * 3),
    normals: new Float32Array(points.length * 3),
    uv: new Float32Array(points.length * 2),
    triangles: Uint32Array.from(triangles),
    surface,
  }
  points.forEach((point, index) => {
    mesh.points.set(point, index * 3)
    mesh.uv.set(uv[index]!, index * 2)
  })
  return smoothed(mesh)
}

/** Normals as the mean of the faces around each corner. */
function smoothed(mesh: Mesh): Mesh {
  const { points, normals, triangles } = mesh
  normals.fill(0)
  const at = (index: number): Vec => [points[index * 3]!, points[index * 3 + 1]!, points[index * 3 + 2]!]
  for (let index = 0; index < triangles.length; index += 3) {
    const [a, b, c] = [triangles[index]!, triangles[index + 1]!, triangles[index + 2]!]
    const out = cross(minus(at(b), at(a)), minus(at(c), at(a)))
    for (const corner of [a, b, c]) for (let axis = 0; axis < 3; axis++) normals[corner * 3 + axis]! += out[axis]!
  }
  for (let index = 0; index < normals.length; index += 3) {
    const size = Math.hypot(normals[index]!, normals[index + 1]!, normals[index + 2]!) || 1
    for (let axis = 0; axis < 3; axis++) normals[index + axis]! /= size
  }
  return mesh
}

/** A sheet of columns and rows; u runs along the columns, v along the rows, both from 0 to 1. */
export function sheet(
  columns: number,
  rows: number,
  at: (u: number, v: number) => Vec,
  surface: Surface,
  closed = false,
): Mesh {
  const points: Vec[] = []
  const uv: [number, number][] = []
  const triangles: number[] = []
  for (let row = 0; row <= rows; row++) {
    for (let column = 0; column <= columns; column++) {
      const place: [number, number] = [column / columns, row / rows]
      points.push(at(...place))
      uv.push(place)
      if (row === rows || column === columns) continue
      const corner = row * (columns + 1) + column
      triangles.push(corner, corner + columns + 1, corner + 1, corner + 1, corner + columns + 1, corner + columns + 2)
    }
  }
  const mesh = meshOf(points, uv, triangles, surface)
  if (closed) joinSeam(mesh, columns, rows)
  return mesh
}

/** The first and the last column lie on each other and must be lit alike. */
function joinSeam({ normals }: Mesh, columns: number, rows: number): void {
  for (let row = 0; row <= rows; row++) {
    const [first, last] = [row * (columns + 1) * 3, (row * (columns + 1) + columns) * 3]
    for (let axis = 0; axis < 3; axis++) {
      const mean = (normals[first + axis]! + normals[last + axis]!) / 2
      normals[first + axis] = mean
      normals[last + axis] = mean
    }
  }
}

/** The same mesh, every place moved; the normals follow from the new shape, or turn along when the move is rigid. */
export function moved(mesh: Mesh, move: (place: Vec) => Vec, rigid = false): Mesh {
  const points = new Float32Array(mesh.points.length)
  const normals = new Float32Array(mesh.normals.length)
  const along = mesh.along && new Float32Array(mesh.along.length)
  const zero = move([0, 0, 0])
  const turn = (from: Float32Array, to: Float32Array, index: number) => {
    const end = move([from[index]!, from[index + 1]!, from[index + 2]!])
    for (let axis = 0; axis < 3; axis++) to[index + axis] = end[axis]! - zero[axis]!
  }
  for (let index = 0; index < points.length; index += 3) {
    points.set(move([mesh.points[index]!, mesh.points[index + 1]!, mesh.points[index + 2]!]), index)
    if (!rigid) continue
    turn(mesh.normals, normals, index)
    if (along) turn(mesh.along!, along, index)
  }
  const result: Mesh = { ...mesh, points, normals }
  if (along) result.along = along
  return rigid ? result : smoothed(result)
}

export function ball(centre: Vec, radii: Vec, surface: Surface, detail = 16): Mesh {
  return sheet(
    detail * 2,
    detail,
    (u, v) => {
      const [turn, tilt] = [u * 2 * Math.PI, v * Math.PI]
      return [
        centre[0] + radii[0] * Math.sin(tilt) * Math.sin(turn),
        centre[1] + radii[1] * Math.cos(tilt),
        centre[2] + radii[2] * Math.sin(tilt) * Math.cos(turn),
      ]
    },
    surface,
    true,
  )
}

/** A bent rod through the given places. */
export function tube(
  path: readonly Vec[],
  radius: (share: number) => number,
  surface: Surface,
  around = 10,
  closed = false,
): Mesh {
  const last = path.length - 1
  const alongAt = (index: number) =>
    unit(minus(path[index < last ? index + 1 : closed ? 1 : last]!, path[index ? index - 1 : closed ? last - 1 : 0]!))
  // Each ring takes over the direction of the one before, or the rod would be pinched where it turns.
  const first = alongAt(0)
  const sides = [unit(cross(first, Math.abs(first[1]) > 0.9 ? [0, 0, 1] : [0, 1, 0]))]
  for (let index = 1; index <= last; index++) {
    const [along, before] = [alongAt(index), sides[index - 1]!]
    sides.push(unit(minus(before, times(along, dot(along, before)))))
  }
  // A closed rod comes back to its start turned; that turn is spread over its whole length.
  const end = sides[last]!
  const twist = closed ? Math.atan2(dot(cross(end, sides[0]!), first), dot(end, sides[0]!)) : 0
  return sheet(
    around,
    last,
    (u, v) => {
      const index = Math.round(v * last)
      const [place, side] = [path[index]!, sides[index]!]
      const up = cross(side, alongAt(index))
      const angle = u * 2 * Math.PI + twist * v
      const [cos, sin] = [Math.cos(angle) * radius(v), -Math.sin(angle) * radius(v)]
      return plus(place, plus(times(side, cos), times(up, sin)))
    },
    surface,
    true,
  )
}
