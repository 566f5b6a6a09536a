/*
 * Draws triangle meshes into flat arrays, keeping for each pixel the nearest triangle and the
 * place on it. `viewOf` turns a camera into axes and a scale, `traced` projects the points of each
 * mesh with them, and `fill` walks the triangles and writes into the one `Hits` that all meshes
 * share. `shadeOf` takes the same path once from the light and keeps the depths, against which
 * `lit` later tests single places.
 */
import type { Mesh } from '@server/generator/render/mesh'
import { cross, minus, unit, type Vec } from '@server/generator/render/vector'

export interface Camera {
  eye: Vec
  target: Vec
  /** Height of what is seen at the target, in centimetres. */
  opening: number
}

/** For every pixel the nearest triangle and the place on it. */
export interface Hits {
  width: number
  height: number
  /** 1 / distance; 0 where nothing stands. */
  near: Float32Array
  /**
   * -1 where nothing stands. `triangle` is 0 there, which is also a valid triangle, so ask this
   * field first.
   */
  mesh: Int16Array
  /**
   * Offset of the triangle's first index in the mesh's `triangles`, so a multiple of three.
   */
  triangle: Int32Array
  /**
   * Shares of the second and third corner; the first one has 1 - b - c.
   */
  b: Float32Array
  c: Float32Array
}

export interface View {
  right: Vec
  up: Vec
  back: Vec
  eye: Vec
  /** Pixels for one centimetre at a distance of one. */
  focus: number
}

export function viewOf(camera: Camera, height: number): View {
  const back = unit(minus(camera.eye, camera.target))
  // World y serves as up, so the camera must not look straight up or down: the cross product would
  // be zero, and `right` with it.
  const right = unit(cross([0, 1, 0], back))
  const distance = Math.hypot(...minus(camera.eye, camera.target))
  // The distance in `focus` makes `opening` fill the height exactly at the target: 900 pixels for
  // 90 cm seen from 400 cm give 4000, and 4000 / 400 is 10 pixels per centimetre again.
  return { back, right, up: cross(back, right), eye: camera.eye, focus: (height / camera.opening) * distance }
}

export function traced(meshes: readonly Mesh[], view: View, width: number, height: number): Hits {
  const size = width * height
  const hits: Hits = {
    width,
    height,
    near: new Float32Array(size),
    mesh: new Int16Array(size).fill(-1),
    triangle: new Int32Array(size),
    b: new Float32Array(size),
    c: new Float32Array(size),
  }
  meshes.forEach((mesh, index) => {
    const count = mesh.points.length / 3
    const screen = new Float32Array(count * 3)
    for (let at = 0; at < count * 3; at += 3) {
      const x = mesh.points[at]! - view.eye[0]
      const y = mesh.points[at + 1]! - view.eye[1]
      const z = mesh.points[at + 2]! - view.eye[2]
      // `back` points at the eye, so places in front give a negative product and the minus makes
      // `near` positive. Places behind stay negative, by which `fill` knows them.
      const near = -1 / (x * view.back[0] + y * view.back[1] + z * view.back[2])
      const scale = near * view.focus
      screen[at] = width / 2 + (x * view.right[0] + y * view.right[1] + z * view.right[2]) * scale
      screen[at + 1] = height / 2 - (x * view.up[0] + y * view.up[1] + z * view.up[2]) * scale
      screen[at + 2] = near
    }
    fill(mesh, index, screen, hits)
  })
  return hits
}

/** The innermost work of every picture: plain numbers, no lists. */
function fill(mesh: Mesh, index: number, screen: Float32Array, hits: Hits): void {
  const { triangles, uv, surface } = mesh
  const { width, height, near, b: shareB, c: shareC } = hits
  const { cut } = surface
  for (let at = 0; at < triangles.length; at += 3) {
    const p = triangles[at]! * 3
    const q = triangles[at + 1]! * 3
    const r = triangles[at + 2]! * 3
    const an = screen[p + 2]!
    const bn = screen[q + 2]!
    const cn = screen[r + 2]!
    // One corner behind the eye drops the whole triangle; nothing is clipped.
    if (an <= 0 || bn <= 0 || cn <= 0) continue
    const ax = screen[p]!
    const ay = screen[p + 1]!
    const abx = screen[q]! - ax
    const aby = screen[q + 1]! - ay
    const acx = screen[r]! - ax
    const acy = screen[r + 1]! - ay
    // A pixel counts by its centre: corners from 10.2 to 12.4 give the columns 10 and 11, with
    // centres at 10.5 and 11.5.
    const left = Math.max(0, Math.ceil(ax + Math.min(0, abx, acx) - 0.5))
    const right = Math.min(width - 1, Math.floor(ax + Math.max(0, abx, acx) - 0.5))
    if (left > right) continue
    const top = Math.max(0, Math.ceil(ay + Math.min(0, aby, acy) - 0.5))
    const bottom = Math.min(height - 1, Math.floor(ay + Math.max(0, aby, acy) - 0.5))
    if (top > bottom) continue
    const area = abx * acy - acx * aby
    // Seen edge on, a triangle covers nothing and would divide by almost zero. The sign of `area`
    // stays in the shares, so they are positive inside for either winding and back sides are drawn
    // too.
    if (Math.abs(area) < 1e-6) continue
    // Both shares change evenly from pixel to pixel.
    const bRight = acy / area
    const bDown = -acx / area
    const cRight = -aby / area
    const cDown = abx / area
    const aRight = -bRight - cRight
    const x0 = left + 0.5 - ax
    const y0 = top + 0.5 - ay
    let bRow = x0 * bRight + y0 * bDown
    let cRow = x0 * cRight + y0 * cDown
    for (let y = top; y <= bottom; y++) {
      // Slim strands of hair lie across wide boxes: each row only visits what the triangle covers.
      const aRow = 1 - bRow - cRow
      let first = 0
      let last = right - left
      // Solves for the step at which a share crosses zero: -0.3 growing by 0.1 a pixel is inside
      // from step 3. A share that never changes and is negative empties the row with -1.
      if (bRight > 0) first = Math.max(first, -bRow / bRight)
      else if (bRight < 0) last = Math.min(last, -bRow / bRight)
      else if (bRow < 0) last = -1
      if (cRight > 0) first = Math.max(first, -cRow / cRight)
      else if (cRight < 0) last = Math.min(last, -cRow / cRight)
      else if (cRow < 0) last = -1
      if (aRight > 0) first = Math.max(first, -aRow / aRight)
      else if (aRight < 0) last = Math.min(last, -aRow / aRight)
      else if (aRow < 0) last = -1
      first = Math.ceil(first)
      let b = bRow + bRight * first
      let c = cRow + cRight * first
      const end = y * width + left + last
      for (let pixel = y * width + left + first; pixel <= end; pixel++) {
        // This is 1 / distance, which changes evenly across the screen, so larger is nearer.
        // Midway between a corner at 50 cm (0.02) and one at 10 cm (0.1) it is 0.06, and the near
        // corner's true share is 0.05 / 0.06 = 0.83.
        const distance = an + (bn - an) * b + (cn - an) * c
        if (distance > near[pixel]!) {
          // Shares on the screen become shares on the triangle in space.
          const trueB = (b * bn) / distance
          const trueC = (c * cn) / distance
          if (!cut || !hole(cut, uv, triangles, at, trueB, trueC)) {
            // Written only after the test for holes, so that a gap does not hide what lies behind
            // it.
            near[pixel] = distance
            hits.mesh[pixel] = index
            hits.triangle[pixel] = at
            shareB[pixel] = trueB
            shareC[pixel] = trueC
          }
        }
        b += bRight
        c += cRight
      }
      bRow += bDown
      cRow += cDown
    }
  }
}

function hole(
  cut: NonNullable<Mesh['surface']['cut']>,
  uv: Float32Array,
  triangles: Uint32Array,
  at: number,
  b: number,
  c: number,
): boolean {
  const i = triangles[at]! * 2
  const j = triangles[at + 1]! * 2
  const k = triangles[at + 2]! * 2
  const a = 1 - b - c
  return cut(uv[i]! * a + uv[j]! * b + uv[k]! * c, uv[i + 1]! * a + uv[j + 1]! * b + uv[k + 1]! * c)
}

/** How far each place is from the light, seen from the light. */
interface Shade {
  /** 0 in the dark, 1 in the light; soft at the edges. */
  lit(x: number, y: number, z: number): number
}

const shadeSize = 900

export function shadeOf(meshes: readonly Mesh[], light: Vec, centre: Vec, reach: number, softness = 0.5): Shade {
  const far = 400
  const casting = meshes.filter(({ surface }) => !surface.light)
  const eye: Vec = [centre[0] + light[0] * far, centre[1] + light[1] * far, centre[2] + light[2] * far]
  const view = viewOf({ eye, target: centre, opening: reach * 2 }, shadeSize)
  const { near } = traced(casting, view, shadeSize, shadeSize)
  // From centimetres to pixels of the shadow picture: 0.5 with a reach of 45 gives 0.5 / 90 * 900
  // = 5.
  const spread = (softness / (reach * 2)) * shadeSize
  // The edge of a wide soft shadow would fall apart into steps.
  const count = softness > 1 ? 40 : 28
  const across = new Float32Array(count)
  const down = new Float32Array(count)
  for (let tap = 0; tap < count; tap++) {
    // The root spreads the taps evenly over the disc instead of crowding them in the middle;
    // turning by 2.4 radians each time keeps them from lining up.
    const away = Math.sqrt((tap + 0.5) / count) * spread
    across[tap] = Math.cos(tap * 2.4) * away
    down[tap] = Math.sin(tap * 2.4) * away
  }
  return {
    lit(x, y, z) {
      const [fx, fy, fz] = [x - eye[0], y - eye[1], z - eye[2]]
      const distance = -(fx * view.back[0] + fy * view.back[1] + fz * view.back[2])
      const px =
        shadeSize / 2 + ((fx * view.right[0] + fy * view.right[1] + fz * view.right[2]) / distance) * view.focus
      const py = shadeSize / 2 - ((fx * view.up[0] + fy * view.up[1] + fz * view.up[2]) / distance) * view.focus
      let light = 0
      for (let tap = 0; tap < count; tap++) {
        const column = (px + across[tap]!) | 0
        const row = (py + down[tap]!) | 0
        if (column < 0 || row < 0 || column >= shadeSize || row >= shadeSize) {
          // Beyond the shadow picture nothing is known to cast, so it counts as lit.
          light++
          continue
        }
        const nearest = near[row * shadeSize + column]!
        const gap = nearest ? distance - 1 / nearest : 0
        // The first 0.35 cm are forgiven, or surfaces would shade themselves; from 0.9 cm it is
        // dark. A gap of 0.6 gives 1 - 0.25 / 0.55 = 0.55.
        light += gap < 0.35 ? 1 : gap < 0.9 ? 1 - (gap - 0.35) / 0.55 : 0
      }
      return light / count
    },
  }
}
