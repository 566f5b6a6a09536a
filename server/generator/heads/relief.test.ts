import { canon } from '@server/generator/characters/face'
import { leftBrow, rightBrow } from '@server/generator/faces/landmarks'
import { likenessOf } from '@server/generator/heads/likeness'
import { type Age, childhood, sculptureOf } from '@server/generator/heads/sculpture'
import type { Vec } from '@server/generator/render/vector'
import { expect, it } from 'vitest'

const grown: Age = { grown: 1, strong: 0.9, old: 0 }
const bridge = [6, 197, 195, 5]
const brows = [...leftBrow, ...rightBrow]

const headWith = (age: Age, places: readonly number[] = [], moved: Vec = [0, 0, 0]) =>
  sculptureOf(
    likenessOf(
      canon.points.map((_, index) => (places.includes(index) ? moved : [0, 0, 0])),
      true,
    ),
    age,
    false,
  )

it.each([
  ['a grown face', grown, 0.25, 1],
  ['no child', childhood, -0.01, 0.01],
])('gives the high bridge of its own nose to %s', (_, age, least, most) => {
  const [own, plain] = [headWith(age, bridge, [0, 0, 0.9]), headWith(age)].map(({ front }) => front(0, 0.9))
  expect(own! - plain!).toBeGreaterThan(least)
  expect(own! - plain!).toBeLessThan(most)
})

it('draws brows where a grown face has them, above its larger eyes', () => {
  const [high, usual] = [headWith(grown, brows, [0, 0.5, 0]), headWith(grown)]
  const heightOf = ({ brow }: typeof high) => brow![2]![1]
  expect(heightOf(high) - heightOf(usual)).toBeGreaterThan(0.3)
  expect(heightOf(usual)).toBeGreaterThan(usual.eye.centre[1] + usual.eye.upper)
})
