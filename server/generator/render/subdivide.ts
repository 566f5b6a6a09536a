/*
 * Rounds off a triangle net by one step of Loop subdivision. It first collects the edges with the
 * corners facing them, then moves the old points, adds one new point per edge, and finally links
 * both into four triangles for each old one. All new places are computed from the old points,
 * never from moved ones.
 */
import { plus, times, type Vec } from '@server/generator/render/vector'

export interface Net {
  points: Vec[]
  uv: [number, number][]
  triangles: number[]
}

/** Each triangle becomes four on a rounder surface; the first places keep their numbers. */
export function rounder({ points, uv, triangles }: Net): Net {
  const edges = new Map<number, { ends: [number, number]; across: number[] }>()
  // The same number for both directions of an edge; indices must stay below 65536 or keys would
  // collide.
  const key = (a: number, b: number) => (a < b ? a * 65536 + b : b * 65536 + a)
  for (let at = 0; at < triangles.length; at += 3) {
    for (let side = 0; side < 3; side++) {
      const [a, b, c] = [triangles[at + side]!, triangles[at + ((side + 1) % 3)]!, triangles[at + ((side + 2) % 3)]!]
      const edge = edges.get(key(a, b))
      if (edge) edge.across.push(c)
      else edges.set(key(a, b), { ends: [a, b], across: [c] })
    }
  }
  const near: Set<number>[] = points.map(() => new Set())
  const rim: number[][] = points.map(() => [])
  for (const { ends, across } of edges.values()) {
    near[ends[0]]!.add(ends[1])
    near[ends[1]]!.add(ends[0])
    // An edge with a single triangle lies on the rim, whose points follow only their rim
    // neighbours, so open borders keep their line.
    if (across.length > 1) continue
    rim[ends[0]]!.push(ends[1])
    rim[ends[1]]!.push(ends[0])
  }
  const sum = (indices: Iterable<number>): Vec => {
    let total: Vec = [0, 0, 0]
    for (const index of indices) total = plus(total, points[index]!)
    return total
  }
  const next: Net = { points: [], uv: uv.slice(), triangles: [] }
  points.forEach((point, index) => {
    if (rim[index]!.length) {
      next.points.push(rim[index]!.length === 2 ? plus(times(point, 0.75), times(sum(rim[index]!), 0.125)) : point)
      return
    }
    const count = near[index]!.size
    // With six neighbours each pulls with 1/16 and the point keeps 0.625 of itself.
    const pull = count === 3 ? 3 / 16 : 3 / (8 * count)
    next.points.push(plus(times(point, 1 - count * pull), times(sum(near[index]!), pull)))
  })
  const middles = new Map<number, number>()
  for (const [id, { ends, across }] of edges) {
    // Taken before the push, so it is the new point's index; `uv` grows in the same order and must
    // start as long as `points`.
    middles.set(id, next.points.length)
    const [a, b] = [points[ends[0]]!, points[ends[1]]!]
    next.points.push(
      across.length > 1
        ? plus(times(plus(a, b), 0.375), times(sum(across.slice(0, 2)), 0.125))
        : times(plus(a, b), 0.5),
    )
    next.uv.push([(uv[ends[0]]![0] + uv[ends[1]]![0]) / 2, (uv[ends[0]]![1] + uv[ends[1]]![1]) / 2])
  }
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [triangles[at]!, triangles[at + 1]!, triangles[at + 2]!]
    const [ab, bc, ca] = [middles.get(key(a, b))!, middles.get(key(b, c))!, middles.get(key(c, a))!]
    next.triangles.push(a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca)
  }
  return next
}
