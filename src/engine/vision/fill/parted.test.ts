/*
 * Checks `leastCut` by brute force: on a small grid with random ties and pulls its cut must cost
 * no more than the cheapest of all 4096 ways to part twelve nodes.
 */
import { expect, test } from 'vitest'
import { leastCut, ways } from '@/engine/vision/fill/parted'
import { randomIntegers } from '@/engine/vision/randomIntegers'

const [across, down] = [4, 3]
const count = across * down
/**
 * Ways come in opposite pairs, as `way ^ 1` needs: from node 5 way 2 leads to 9, and way 3 back.
 */
const neighbours = Int32Array.from({ length: count * ways }, (_, index) => {
  const [node, way] = [Math.floor(index / ways), index % ways]
  const [x, y] = [(node % across) + [1, -1, 0, 0][way]!, Math.floor(node / across) + [0, 0, 1, -1][way]!]
  return x >= 0 && y >= 0 && x < across && y < down ? y * across + x : -1
})

function costOf(second: (node: number) => boolean, ties: Int32Array, pulls: Int32Array): number {
  let sum = 0
  for (let node = 0; node < count; node++) {
    sum += second(node) ? Math.max(0, pulls[node]!) : Math.max(0, -pulls[node]!)
    for (let way = 0; way < ways; way++) {
      const other = neighbours[node * ways + way]!
      // Ties have a direction: only the one from the first part to the second is paid.
      if (other >= 0 && !second(node) && second(other)) sum += ties[node * ways + way]!
    }
  }
  return sum
}

test('no other cut is cheaper', () => {
  const random = randomIntegers()
  for (let round = 0; round < 60; round++) {
    const ties = neighbours.map((other) => (other >= 0 ? Math.max(0, random(30) - 8) : 0))
    const pulls = Int32Array.from({ length: count }, () => random(61) - 30)
    // Copies, because `leastCut` uses up both arrays and the costs below need them whole.
    const found = leastCut(neighbours, ties.slice(), pulls.slice())
    const costs = Array.from({ length: 1 << count }, (_, cut) =>
      costOf((node) => ((cut >> node) & 1) === 1, ties, pulls),
    )
    // Costs are compared and not cuts, as several cuts can be equally cheap.
    expect(costOf((node) => found[node] === 1, ties, pulls)).toBe(Math.min(...costs))
  }
})
