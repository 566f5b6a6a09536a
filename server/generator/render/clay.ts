/*
 * Describes solids as distance functions, fuses them with smooth minima and turns the result into
 * triangle meshes. `modelled` samples such a function on a grid, but only in blocks near the
 * surface, and leaves NaN elsewhere. `skinOf` puts one corner into a cell that the surface
 * crosses, then joins the corners of neighbouring cells into triangles. Last, `modelled` replaces
 * the normals taken from the faces with ones measured on the function itself.
 */
import { type Mesh, meshOf, type Surface } from '@server/generator/render/mesh'
import { minus, type Vec } from '@server/generator/render/vector'
import { clamp } from '@/platform/numbers'

/** A solid thing, as how far a place is from its surface: below 0 inside. */
export type Clay = (x: number, y: number, z: number) => number

/** From one place to another, of two thicknesses. */
export function rod(from: Vec, to: Vec, thick: number, other = thick): Clay {
  const [ax, ay, az] = from
  const [bx, by, bz] = minus(to, from)
  // With equal ends this would be 0 and the share 0/0; with 1 the share is 0 and the rod becomes a
  // ball.
  const all = bx * bx + by * by + bz * bz || 1
  return (x, y, z) => {
    const [px, py, pz] = [x - ax, y - ay, z - az]
    const share = clamp((px * bx + py * by + pz * bz) / all)
    return Math.hypot(px - bx * share, py - by * share, pz - bz * share) - thick - (other - thick) * share
  }
}

/**
 * Only roughly a distance: it mixes the smallest radius with the radius in the direction asked.
 * With radii 2, 1, 1 a place 3 out along x has size 1.5 and gives 0.5 * 1.6 = 0.8, where the true
 * distance is 1.
 */
export const egg = ([cx, cy, cz]: Vec, [a, b, c]: Vec): Clay => {
  const least = Math.min(a, b, c)
  return (x, y, z) => {
    const size = Math.hypot((x - cx) / a, (y - cy) / b, (z - cz) / c)
    // At the very centre the division would be 0/0, and NaN means "not asked" in a `Space`; so the
    // core gets a fixed depth.
    return size < 0.2 ? -least * 0.8 : (size - 1) * (least + (Math.hypot(x - cx, y - cy, z - cz) / size - least) * 0.6)
  }
}

/** Things pressed together, with a soft seam of this size. */
export function pressed(soft: number, ...parts: readonly Clay[]): Clay {
  // Needs at least one part. Parts are joined one after another, so where three seams meet their
  // order can matter slightly.
  return (x, y, z) => {
    let whole = parts[0]!(x, y, z)
    for (let index = 1; index < parts.length; index++) whole = joined(whole, parts[index]!(x, y, z), soft)
    return whole
  }
}

/**
 * Smooth minimum: values at least `soft` apart give the plain smaller one, equal values sink by a
 * quarter of `soft`, which fills the seam. `soft` must be above 0, or equal values divide 0 by 0.
 */
export function joined(one: number, other: number, soft: number): number {
  const near = Math.max(0, 1 - Math.abs(one - other) / soft)
  return Math.min(one, other) - near * near * soft * 0.25
}

/** What both have in common, with a round edge. */
export const common = (one: number, other: number, soft: number) => -joined(-one, -other, soft)

/** How far many places in space are from a surface; NaN where nobody asked. */
export interface Space {
  low: Vec
  cell: number
  size: readonly [wide: number, tall: number, deep: number]
  /**
   * x runs fastest, then y, then z: the value of corner i, j, k is at k * wide * tall + j * wide +
   * i.
   */
  values: Float32Array
}

/** The skin of a thing, found in cells of this size; `low` and `high` are corners that it lies between. */
export function modelled(clay: Clay, low: Vec, high: Vec, cell: number, surface: Surface): Mesh {
  const block = 4
  // Rounded up to whole blocks, plus one closing corner: 7 long with cells of 0.2 is 8.75 blocks,
  // so 9 * 4 + 1 = 37 corners. The grid may thus reach past `high`.
  const size = [0, 1, 2].map((axis) => Math.ceil((high[axis]! - low[axis]!) / cell / block) * block + 1)
  const [wide, tall, deep] = size as [number, number, number]
  const layer = wide * tall
  const values = new Float32Array(layer * deep).fill(Number.NaN)
  // From a block's middle to its corner is about 0.87 block widths; 1.8 leaves room for clays that
  // overstate distance up to about twice. Beyond that, pieces of skin could be skipped.
  const reach = block * cell * 1.8
  for (let back = 0; back < deep - 1; back += block)
    for (let down = 0; down < tall - 1; down += block)
      for (let left = 0; left < wide - 1; left += block) {
        const half = (block * cell) / 2
        const far = clay(low[0] + left * cell + half, low[1] + down * cell + half, low[2] + back * cell + half)
        if (Math.abs(far) > reach) continue
        for (let k = back; k <= back + block; k++)
          for (let j = down; j <= down + block; j++)
            for (let i = left; i <= left + block; i++) {
              const at = k * layer + j * wide + i
              // Neighbouring blocks share their border corners, which are worked out once.
              if (Number.isNaN(values[at]!)) values[at] = clay(low[0] + i * cell, low[1] + j * cell, low[2] + k * cell)
            }
      }
  const { mesh } = skinOf({ low, cell, size: [wide, tall, deep], values }, surface)
  // The thing itself knows best which way its skin looks.
  const near = cell * 0.5
  for (let at = 0; at < mesh.points.length; at += 3) {
    const [x, y, z] = [mesh.points[at]!, mesh.points[at + 1]!, mesh.points[at + 2]!]
    // Values grow outwards, so the differences along the three axes point out of the thing.
    const out = [
      clay(x + near, y, z) - clay(x - near, y, z),
      clay(x, y + near, z) - clay(x, y - near, z),
      clay(x, y, z + near) - clay(x, y, z - near),
    ]
    const length = Math.hypot(...out) || 1
    for (let axis = 0; axis < 3; axis++) mesh.normals[at + axis] = out[axis]! / length
  }
  return mesh
}

/** The surface in a space, and the cell that each of its corners lies in. */
export function skinOf({ low, cell, size, values }: Space, surface: Surface): { mesh: Mesh; cells: number[] } {
  const [wide, tall, deep] = size
  const layer = wide * tall
  // For each cell the number of its corner in `places`, or -1 where it has none.
  const corner = new Int32Array(values.length).fill(-1)
  const places: Vec[] = []
  const cells: number[] = []
  const steps = [1, wide, layer] as const
  for (let k = 0; k < deep - 1; k++)
    for (let j = 0; j < tall - 1; j++)
      for (let i = 0; i < wide - 1; i++) {
        // The test below is negated so that NaN, which fails every comparison, is skipped too.
        const at = k * layer + j * wide + i
        // Far from the skin nothing is to be found.
        if (!(Math.abs(values[at]!) < cell * 3)) continue
        let inside = 0
        let isKnown = true
        // The bits of `index` pick the cell's eight corners: 1 steps along x, 2 along y, 4 along
        // z.
        for (let index = 0; index < 8; index++) {
          const value = values[at + (index & 1) + (index & 2 ? wide : 0) + (index & 4 ? layer : 0)]!
          if (Number.isNaN(value)) isKnown = false
          else if (value < 0) inside++
        }
        // Signs must differ for the skin to pass through, which also guarantees a crossed edge and
        // so a `count` above 0.
        if (!isKnown || !inside || inside === 8) continue
        // The middle of where its edges cross the skin.
        const sum: [number, number, number] = [0, 0, 0]
        let count = 0
        for (let axis = 0; axis < 3; axis++)
          for (let side = 0; side < 4; side++) {
            const [one, other] = [(axis + 1) % 3, (axis + 2) % 3]
            const from = at + (side & 1 ? steps[one]! : 0) + (side & 2 ? steps[other]! : 0)
            const [a, b] = [values[from]!, values[from + steps[axis]!]!]
            if (a < 0 === b < 0) continue
            // Where the value passes 0 along the edge, as a share of the cell: -0.05 and 0.15 give
            // 0.25.
            sum[axis]! += a / (a - b)
            if (side & 1) sum[one]! += 1
            if (side & 2) sum[other]! += 1
            count++
          }
        corner[at] = places.length
        cells.push(at)
        places.push([
          low[0] + (i + sum[0] / count) * cell,
          low[1] + (j + sum[1] / count) * cell,
          low[2] + (k + sum[2] / count) * cell,
        ])
      }
  const triangles: number[] = []
  // Starts at 1 because the cells one step back are needed; skin that touches the border of the
  // grid stays open.
  for (let k = 1; k < deep - 1; k++)
    for (let j = 1; j < tall - 1; j++)
      for (let i = 1; i < wide - 1; i++) {
        const at = k * layer + j * wide + i
        const here = values[at]!
        if (Number.isNaN(here)) continue
        for (let axis = 0; axis < 3; axis++) {
          const next = values[at + steps[axis]!]!
          if (Number.isNaN(next) || here < 0 === next < 0) continue
          const [one, other] = [steps[(axis + 1) % 3]!, steps[(axis + 2) % 3]!]
          // The four cells around the crossed edge, in order, make one quad.
          const [a, b, c, d] = [corner[at]!, corner[at - one]!, corner[at - one - other]!, corner[at - other]!]
          if (a < 0 || b < 0 || c < 0 || d < 0) continue
          // The order of corners decides where the face looks: outwards, along the axis if this
          // end is inside, against it otherwise.
          if (here < 0) triangles.push(a, b, c, a, c, d)
          else triangles.push(a, c, b, a, d, c)
        }
      }
  const mesh = meshOf(
    places,
    places.map(() => [0, 0]),
    triangles,
    surface,
  )
  return { mesh, cells }
}
