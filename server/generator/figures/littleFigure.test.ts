import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { figureBody } from '@server/generator/figures/body/body'
import { littleFigureOf } from '@server/generator/figures/littleFigure'
import { expect, it } from 'vitest'

it.each([
  ['bent back', { yaw: -22, pitch: 39, roll: 32 }],
  ['in profile', { yaw: 64, pitch: 2, roll: 0 }],
])('makes no figure of a head %s, whose face would be a guess', async (_, turn) => {
  const sitter = { headTurn: () => turn } as unknown as KnownPerson
  await expect(littleFigureOf(sitter, 1)).rejects.toMatchObject({ errorCode: 'turned_face' })
})

it('shows a thumb up, never down', () => {
  const wearer = {
    outfit: 'tee',
    clothes: ['#3e6fb0', '#f3ede2'],
    skin: [0.7, 0.4, 0.3],
    strong: 0.9,
    seed: 3,
  } as const
  const heights = figureBody(wearer, 'thumb').flatMap(({ points }) => {
    const corners = Array.from({ length: points.length / 3 }, (_, at) => points.subarray(at * 3, at * 3 + 3))
    // Before the chest there is nothing but that hand.
    return corners.filter(([x, , z]) => x! > 4.5 && z! > 5.2).map(([, y]) => y!)
  })
  const fist = heights.toSorted((one, other) => one - other)[heights.length >> 1]!
  expect(Math.max(...heights) - fist).toBeGreaterThan(1.5 * (fist - Math.min(...heights)))
})
