import { type Light, signalOf } from '@server/generator/render/colour'
import type { Mesh, Spot } from '@server/generator/render/mesh'
import { type Camera, type Hits, shadeOf, traced, type View, viewOf } from '@server/generator/render/raster'
import { dot, unit, type Vec } from '@server/generator/render/vector'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Where light comes from and which colour it has. */
export interface Lamps {
  key: { from: Vec; colour: Light }
  /** From behind, on the shaded side: parts a person from the ground. */
  rim: { from: Vec; colour: Light }
  /** Light from all around: from above and from below. */
  above: Light
  below: Light
  /** Softness of thrown shadows, in centimetres. */
  softness?: number
  /** How much of the key light reaches what lies in shadow. */
  least?: number
}

export interface Stage {
  meshes: readonly Mesh[]
  camera: Camera
  lamps: Lamps
  /** Only what stands over a surface takes light from it, not the surface's own slope: for large smooth forms. */
  smooth?: boolean
}

/** Straight colours with transparency. */
export type Shot = Pixels

/** Every pixel is seen through `fine` × `fine` rays. */
export function photographed(stage: Stage, width: number, height: number, fine = 2): Shot {
  const [w, h] = [width * fine, height * fine]
  const view = viewOf(stage.camera, h)
  const hits = traced(stage.meshes, view, w, h)
  const light = lightOf(stage, hits, view.eye)
  const dim = closeness(hits, view.focus, fine, stage.smooth ? slopeOf(stage.meshes, hits, view) : undefined)
  const shot: Shot = {
    width,
    height,
    data: new Uint8ClampedArray(width * height * 4),
  }
  const parts = fine * fine
  const share = 1 / parts
  const colour = new Float32Array(3)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      let red = 0
      let green = 0
      let blue = 0
      let cover = 0
      let before = -1
      let shadow = -1
      // Inside an even surface two rays tell as much as four.
      const step = even(hits, stage.meshes, x * fine, y * fine, fine) ? parts - 1 : 1
      const weight = step > 1 ? parts / 2 : 1
      for (let part = 0; part < parts; part += step) {
        const at = (y * fine + ((part / fine) | 0)) * w + x * fine + (part % fine)
        const mesh = hits.mesh[at]!
        if (mesh < 0) continue
        shadow = light(at, dim[y * width + x]!, colour, mesh === before ? shadow : -1)
        before = mesh
        cover += weight
        // Very bright places must not eat their soft edge.
        red += Math.min(1.2, colour[0]!) * weight
        green += Math.min(1.2, colour[1]!) * weight
        blue += Math.min(1.2, colour[2]!) * weight
      }
      const to = y * width + x
      if (!cover) continue
      shot.data[to * 4] = signalOf(red / cover)
      shot.data[to * 4 + 1] = signalOf(green / cover)
      shot.data[to * 4 + 2] = signalOf(blue / cover)
      shot.data[to * 4 + 3] = cover * share * 255
    }
  }
  return shot
}

/** Whether all rays of a pixel meet one surface that is no hair. */
function even({ mesh, width }: Hits, meshes: readonly Mesh[], x: number, y: number, fine: number): boolean {
  const first = mesh[y * width + x]!
  if (fine < 2 || first < 0 || meshes[first]!.surface.strands) return false
  for (let part = 1; part < fine * fine; part++)
    if (mesh[(y + ((part / fine) | 0)) * width + x + (part % fine)] !== first) return false
  return true
}

/** Folds and corners get less light from all around: compares one ray of each pixel with its surroundings. */
function closeness(
  { width: wide, height: high, near }: Hits,
  focus: number,
  fine: number,
  slope?: (at: number) => readonly [right: number, down: number],
): Float32Array {
  const [width, height] = [wide / fine, high / fine]
  const dim = new Float32Array(width * height).fill(1)
  const count = 20
  const across = new Float32Array(count)
  const down = new Float32Array(count)
  const away = new Float32Array(count)
  for (let tap = 0; tap < count; tap++) {
    away[tap] = Math.sqrt((tap + 1) / count)
    across[tap] = Math.cos(tap * 2.4) * away[tap]!
    down[tap] = Math.sin(tap * 2.4) * away[tap]!
  }
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const [column0, row0] = [x * fine + (fine >> 1), y * fine + (fine >> 1)]
      const distance = near[row0 * wide + column0]!
      if (!distance) continue
      const reach = 2.2 * focus * distance
      const [right, below] = slope?.(row0 * wide + column0) ?? [0, 0]
      let hidden = 0
      let seen = 0
      for (let tap = 0; tap < count; tap++) {
        const column = (column0 + across[tap]! * reach) | 0
        const row = (row0 + down[tap]! * reach) | 0
        if (column < 0 || row < 0 || column >= wide || row >= high) continue
        seen++
        const other = near[row * wide + column]!
        if (!other) continue
        const ahead = 1 / distance - 1 / other - (across[tap]! * right + down[tap]! * below) * 2.2
        // Something far in front belongs to another thing and hides little.
        const hides = slope ? clamp((ahead / away[tap]! - 0.15) / 0.9) : ahead > 0.12 * away[tap]! ? 1 : 0
        hidden += hides * (ahead < 3 ? 1 : Math.max(0, 1 - (ahead - 3) / 5))
      }
      dim[y * width + x] = 1 - 0.75 * (hidden / Math.max(1, seen))
    }
  }
  return evened(dim, width)
}

/** Few rays leave a grain, which the mean of the next pixels takes away. */
function evened(dim: Float32Array, width: number): Float32Array {
  const passed = (from: Float32Array, step: number): Float32Array =>
    from.map((value, at) => {
      let sum = value
      for (let away = 1; away < 4; away++) sum += (from[at - away * step] ?? value) + (from[at + away * step] ?? value)
      return sum / 7
    })
  return passed(passed(dim, 1), width)
}

/** How much nearer a surface comes with each centimetre to the right and down in the picture. */
function slopeOf(meshes: readonly Mesh[], hits: Hits, { right, up, back }: View) {
  return (at: number): readonly [number, number] => {
    const { normals, triangles } = meshes[hits.mesh[at]!]!
    const first = hits.triangle[at]!
    const shares = [1 - hits.b[at]! - hits.c[at]!, hits.b[at]!, hits.c[at]!]
    const normal = [0, 1, 2].map((axis) =>
      shares.reduce((sum, share, corner) => sum + share * normals[triangles[first + corner]! * 3 + axis]!, 0),
    ) as unknown as Vec
    const facing = dot(normal, back)
    // Nearly edge on, a surface tells nothing.
    const size = 1 / (Math.sign(facing || 1) * Math.max(0.3, Math.abs(facing)))
    return [-dot(normal, right) * size, dot(normal, up) * size]
  }
}

/** Fills `colour`; takes and answers how far the place is lit, which neighbours on one surface share; -1 is not known yet. */
type LightPixel = (pixel: number, dim: number, colour: Float32Array, shadow: number) => number

const wander = [0.38, 0.2, 0.14] as const // Red light wanders farthest under the skin, so the edge of the shade glows warm.
const seep = [0.16, 0.05, 0.03] as const
/** How much of the light that a fold keeps off comes through the skin beside it. */
const through = [0.75, 0.42, 0.32] as const

/** Runs for every ray, so it makes no lists. */
function lightOf({ meshes, lamps, camera }: Stage, hits: Hits, eye: Vec): LightPixel {
  const [kx, ky, kz] = unit(lamps.key.from)
  const [rx, ry, rz] = unit(lamps.rim.from)
  const { colour: key } = lamps.key
  const { least = 0 } = lamps
  const { colour: rim } = lamps.rim
  const shade = shadeOf(meshes, [kx, ky, kz], camera.target, Math.max(30, camera.opening * 0.75), lamps.softness ?? 0.8)
  const spot: Spot = {
    x: 0,
    y: 0,
    z: 0,
    u: 0,
    v: 0,
    nx: 0,
    ny: 0,
    nz: 0,
    red: 0,
    green: 0,
    blue: 0,
    gloss: 0,
    tight: 20,
    soft: 0,
    glow: 0,
  }
  return (pixel, dim, colour, known) => {
    const { points, normals, uv, triangles, along, surface } = meshes[hits.mesh[pixel]!]!
    const at = hits.triangle[pixel]!
    const b = hits.b[pixel]!
    const c = hits.c[pixel]!
    const a = 1 - b - c
    const [i, j, k] = [triangles[at]!, triangles[at + 1]!, triangles[at + 2]!]
    const [p, q, r] = [i * 3, j * 3, k * 3]
    const x = points[p]! * a + points[q]! * b + points[r]! * c
    const y = points[p + 1]! * a + points[q + 1]! * b + points[r + 1]! * c
    const z = points[p + 2]! * a + points[q + 2]! * b + points[r + 2]! * c
    let nx = normals[p]! * a + normals[q]! * b + normals[r]! * c
    let ny = normals[p + 1]! * a + normals[q + 1]! * b + normals[r + 1]! * c
    let nz = normals[p + 2]! * a + normals[q + 2]! * b + normals[r + 2]! * c
    let [tx, ty, tz] = [eye[0] - x, eye[1] - y, eye[2] - z]
    const distance = 1 / Math.hypot(tx, ty, tz)
    tx *= distance
    ty *= distance
    tz *= distance
    const size = (nx * tx + ny * ty + nz * tz < 0 ? -1 : 1) / (Math.hypot(nx, ny, nz) || 1)
    spot.x = x
    spot.y = y
    spot.z = z
    spot.u = uv[i * 2]! * a + uv[j * 2]! * b + uv[k * 2]! * c
    spot.v = uv[i * 2 + 1]! * a + uv[j * 2 + 1]! * b + uv[k * 2 + 1]! * c
    spot.nx = nx * size
    spot.ny = ny * size
    spot.nz = nz * size
    spot.gloss = spot.soft = spot.glow = 0
    spot.tight = 20
    surface.paint(spot)
    const straight = 1 / (Math.hypot(spot.nx, spot.ny, spot.nz) || 1)
    nx = spot.nx * straight
    ny = spot.ny * straight
    nz = spot.nz * straight
    const shadow =
      known >= 0
        ? known
        : surface.light
          ? 1
          : least + (1 - least) * shade.lit(x + nx * 0.25, y + ny * 0.25, z + nz * 0.25)
    let facing = nx * kx + ny * ky + nz * kz
    let shine = 0
    let [hx, hy, hz] = [kx + tx, ky + ty, kz + tz]
    const half = 1 / Math.hypot(hx, hy, hz)
    hx *= half
    hy *= half
    hz *= half
    if (surface.strands && along) {
      const sx = along[p]! * a + along[q]! * b + along[r]! * c
      const sy = along[p + 1]! * a + along[q + 1]! * b + along[r + 1]! * c
      const sz = along[p + 2]! * a + along[q + 2]! * b + along[r + 2]! * c
      const long = 1 / (Math.hypot(sx, sy, sz) || 1)
      const across = (sx * hx + sy * hy + sz * hz) * long
      const lengthwise = (sx * kx + sy * ky + sz * kz) * long
      shine = spot.gloss * Math.sqrt(Math.max(0, 1 - across * across)) ** spot.tight * clamp(facing + 0.4)
      facing = facing * 0.6 + 0.4 * Math.sqrt(Math.max(0, 1 - lengthwise * lengthwise)) - 0.1
    } else if (spot.gloss) {
      shine = spot.gloss * Math.max(0, nx * hx + ny * hy + nz * hz) ** spot.tight
    }
    const away = 1 - Math.abs(nx * tx + ny * ty + nz * tz)
    const back = away * away * clamp(nx * rx + ny * ry + nz * rz + 0.25) * 1.5
    const high = ny * 0.5 + 0.5
    for (let channel = 0; channel < 3; channel++) {
      const own = channel === 0 ? spot.red : channel === 1 ? spot.green : spot.blue
      const wrap = 0.12 + spot.soft * wander[channel]!
      const lit = clamp((facing + wrap) / (1 + wrap)) * (shadow + spot.soft * seep[channel]! * (1 - shadow))
      const open = dim + spot.soft * through[channel]! * (1 - dim)
      const around = (lamps.above[channel]! * high + lamps.below[channel]! * (1 - high)) * open
      // Shine on hair keeps the hair's own colour.
      const tint = surface.strands ? 0.06 + own * 2.2 : 1
      const sum = own * (key[channel]! * lit * (0.6 + 0.4 * open) + around) + key[channel]! * shine * shadow * tint
      colour[channel] = toned(
        sum * (1 - spot.glow) +
          own * spot.glow +
          rim[channel]! * back * (surface.strands ? 0.03 + own * 1.4 : 0.25 + own * 0.75) * dim,
      )
    }
    return shadow
  }
}

/** Bright places bend softly towards white instead of breaking off. */
const toned = (light: number) => (light < 0.6 ? light : 0.6 + 0.4 * (1 - Math.exp((0.6 - light) / 0.4)))
