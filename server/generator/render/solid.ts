/*
 * Describes bodies by their distance functions and turns them into triangle meshes. `egg` gives a
 * basic shape, and `joined` and `without` combine distances, so a caller can build one function
 * for a whole body. `skinOf` measures that function on a grid, but only in blocks near the
 * surface, sets one point into every measured cell the surface passes through, and then links the
 * points of neighbouring cells into faces.
 */
import type { Mesh, Surface } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'

/** How far a place is from the surface of a body; negative inside. */
export type Distance = (x: number, y: number, z: number) => number

/** Two bodies in one, with a soft fillet of the given width between them. */
export function joined(one: number, other: number, soft: number): number {
  // 1 where both distances are equal, 0 once they differ by `soft`, which must be above 0. Two
  // distances of 1 with a `soft` of 0.4 become 0.9: the fillet adds at most a quarter of its
  // width.
  const near = Math.max(soft - Math.abs(one - other), 0) / soft
  return Math.min(one, other) - near * near * soft * 0.25
}

/** What is left of a body where another one was cut out. */
export const without = (body: number, tool: number, soft: number): number => -joined(-body, tool, soft)

export function egg(x: number, y: number, z: number, wide: number, tall: number, deep: number): number {
  const [u, v, w] = [x / wide, y / tall, z / deep]
  const away = Math.sqrt(u * u + v * v + w * w)
  const steep = Math.sqrt((u / wide) ** 2 + (v / tall) ** 2 + (w / deep) ** 2)
  // Only an estimate of the distance, though exact along an axis: 3 out on a half-width of 2 gives
  // 1.5 * 0.5 / 0.75 = 1. At the centre `steep` is 0, so the smallest half-axis answers instead.
  return steep < 1e-6 ? -Math.min(wide, tall, deep) : (away * (away - 1)) / steep
}

/** So many cells are skipped together where no surface is near. */
const block = 4

/**
 * The skin of a body between two corners of space, in cells of the given size. `u` and `v` are the place's own x and y, so
 * that a surface can be painted from the front however the mesh is moved.
 */
export function skinOf(distance: Distance, low: Vec, high: Vec, cell: number, surface: Surface): Mesh {
  // Counts corners, one more than cells, with the cells rounded up to whole blocks: a length of 10
  // in cells of 1 gives 12 cells and 13 corners, so the grid may reach past `high`.
  const [wide, tall, deep] = low.map((from, axis) => Math.ceil((high[axis]! - from) / cell / block) * block + 1) as [
    number,
    number,
    number,
  ]
  const row = wide
  const layer = wide * tall
  // NaN marks corners not measured yet; neighbouring blocks share corners, and each is measured
  // once.
  const values = new Float32Array(layer * deep).fill(Number.NaN)
  const place = (column: number, line: number, depth: number) =>
    distance(low[0] + column * cell, low[1] + line * cell, low[2] + depth * cell)
  // From its middle a block reaches 3.46 cells to its corners, and this allows 5.2. The slack is
  // for functions that overstate distances; one that does so by more than half could lose pieces
  // of skin.
  const far = block * cell * 1.3
  const near: number[] = []
  for (let depth = 0; depth < deep - 1; depth += block)
    for (let line = 0; line < tall - 1; line += block)
      for (let column = 0; column < wide - 1; column += block) {
        const half = block / 2
        if (Math.abs(place(column + half, line + half, depth + half)) > far) continue
        near.push(column, line, depth)
        for (let dz = 0; dz <= block; dz++)
          for (let dy = 0; dy <= block; dy++)
            for (let dx = 0; dx <= block; dx++) {
              const at = (depth + dz) * layer + (line + dy) * row + column + dx
              if (Number.isNaN(values[at]!)) values[at] = place(column + dx, line + dy, depth + dz)
            }
      }
  const corner = new Int32Array(values.length).fill(-1)
  const points: number[] = []
  const cells: number[] = []
  // The bits of a corner's number are its place in the cell: 1 for x, 2 for y, 4 for z. `edges`
  // lists pairs of these numbers, and the sums below read the bits back.
  const offsets = [0, 1, row, row + 1, layer, layer + 1, layer + row, layer + row + 1]
  const edges = [0, 1, 2, 3, 4, 5, 6, 7, 0, 2, 1, 3, 4, 6, 5, 7, 0, 4, 1, 5, 2, 6, 3, 7]
  for (let index = 0; index < near.length; index += 3)
    for (let dz = 0; dz < block; dz++)
      for (let dy = 0; dy < block; dy++)
        for (let dx = 0; dx < block; dx++) {
          const [column, line, depth] = [near[index]! + dx, near[index + 1]! + dy, near[index + 2]! + dz]
          const at = depth * layer + line * row + column
          let inside = 0
          for (const offset of offsets) if (values[at + offset]! < 0) inside++
          if (inside === 0 || inside === 8) continue
          let [x, y, z, count] = [0, 0, 0, 0]
          for (let edge = 0; edge < edges.length; edge += 2) {
            const [from, to] = [edges[edge]!, edges[edge + 1]!]
            const [a, b] = [values[at + offsets[from]!]!, values[at + offsets[to]!]!]
            if (a < 0 === b < 0) continue
            // Where the distance passes zero between two corners: -1 and 3 give 0.25. The cell's
            // point is the mean of these crossings.
            const share = a / (a - b)
            x += (from & 1) + ((to & 1) - (from & 1)) * share
            y += ((from >> 1) & 1) + (((to >> 1) & 1) - ((from >> 1) & 1)) * share
            z += (from >> 2) + ((to >> 2) - (from >> 2)) * share
            count++
          }
          corner[at] = points.length / 3
          cells.push(at)
          points.push(
            low[0] + (column + x / count) * cell,
            low[1] + (line + y / count) * cell,
            low[2] + (depth + z / count) * cell,
          )
        }
  const triangles: number[] = []
  const face = (at: number, one: number, other: number, along: number) => {
    const [a, b] = [values[at]! < 0, values[at + along]! < 0]
    if (a === b) return
    // The four cells around this grid edge. Their order follows the axes in turn, and flips with
    // the side that is inside, so that faces wind the same way seen from outside.
    const [p, q, r, s] = [corner[at]!, corner[at - one]!, corner[at - one - other]!, corner[at - other]!]
    if (Math.min(p, q, r, s) < 0) return
    triangles.push(...(a ? [p, q, r, p, r, s] : [p, r, q, p, s, r]))
  }
  for (const at of cells) {
    face(at, row, layer, 1)
    face(at, layer, 1, row)
    face(at, 1, row, layer)
  }
  const count = points.length / 3
  const [normals, uv] = [new Float32Array(count * 3), new Float32Array(count * 2)]
  const step = cell * 0.5
  for (let index = 0; index < count; index++) {
    const [x, y, z] = [points[index * 3]!, points[index * 3 + 1]!, points[index * 3 + 2]!]
    const out = [
      distance(x + step, y, z) - distance(x - step, y, z),
      distance(x, y + step, z) - distance(x, y - step, z),
      distance(x, y, z + step) - distance(x, y, z - step),
    ]
    // Where the distance is level all around, 1 avoids dividing by zero and leaves a normal of
    // zero.
    const size = Math.hypot(...out) || 1
    for (let axis = 0; axis < 3; axis++) normals[index * 3 + axis] = out[axis]! / size
    uv[index * 2] = x
    uv[index * 2 + 1] = y
  }
  return { points: Float32Array.from(points), normals, uv, triangles: Uint32Array.from(triangles), surface }
}
