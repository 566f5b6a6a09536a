/*
 * Checks `GridFlow.cut` against brute force: a small grid gets random ends and edges, all 512 ways
 * to split its nine nodes are priced, and the cut has to cost exactly as much as the cheapest.
 */
import { expect, test } from 'vitest'
import { GridFlow } from '@/engine/vision/fill/flow'
import { randomIntegers } from '@/engine/vision/randomIntegers'

test('no other division of the grid is cheaper than the cut', () => {
  const random = randomIntegers()
  const [inner, wide] = [3, 5]
  // The nine nodes lie inside a grid of 5 by 5, index 4 at cell 12. The border around them keeps
  // the neighbours that `cut` looks up within its arrays.
  const nodes = Array.from({ length: inner * inner }, (_, at) => (Math.floor(at / inner) + 1) * wide + (at % inner) + 1)
  const flow = new GridFlow(wide, wide * wide)
  for (let round = 0; round < 60; round++) {
    flow.clear()
    const ends = nodes.map(() => random(21) - 10)
    const edges: { from: number; to: number; room: number }[] = []
    for (const [index, node] of nodes.entries()) {
      flow.addEnd(node, ends[index]!)
      for (const way of [0, 2] as const) {
        const to = nodes.indexOf(node + (way ? wide : 1))
        if (to < 0) continue
        edges.push({ from: index, to, room: random(9) })
        flow.addEdge(node, way, edges.at(-1)!.room)
      }
    }
    const costOf = (isFirst: (index: number) => boolean) =>
      ends.reduce((sum, end, index) => sum + (isFirst(index) ? 0 : end), 0) +
      edges.reduce((sum, { from, to, room }) => sum + (isFirst(from) && !isFirst(to) ? room : 0), 0)
    const isFirst = flow.cut(nodes)
    const costs = Array.from({ length: 2 ** nodes.length }, (_, sides) => costOf((index) => !(sides & (1 << index))))
    // Costs are compared, not sides, since two divisions may tie.
    expect(costOf((index) => isFirst(nodes[index]!))).toBe(Math.min(...costs))
  }
})
