/*
 * Builds heads from the plain face with a few places moved, or with a given eye opening, and
 * compares measures of the finished sculpture. Most checks set a changed head against an unchanged
 * one of the same age, so only the shift counts. Each runs for a grown face and a child, because
 * the two take different ways through `sculptureOf`.
 */
import { canon } from '@server/generator/characters/face'
import { leftBrow, rightBrow } from '@server/generator/faces/landmarks'
import { likenessOf } from '@server/generator/heads/likeness'
import { type Age, childhood, sculptureOf } from '@server/generator/heads/sculpture'
import type { Vec } from '@server/generator/render/vector'
import { expect, it } from 'vitest'

const grown: Age = { grown: 1, strong: 0.9, old: 0 }
const bridge = [6, 197, 195, 5]
const brows = [...leftBrow, ...rightBrow]

/**
 * Every place in `places` moves by the same way and all others stay at zero; ears are left out.
 */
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
  // A grown nose is copied from the features, but at `grown` 0 a toy nose replaces it, so there
  // the difference must stay near zero.
  const [own, plain] = [headWith(age, bridge, [0, 0, 0.9]), headWith(age)].map(({ front }) => front(0, 0.9))
  expect(own! - plain!).toBeGreaterThan(least)
  expect(own! - plain!).toBeLessThan(most)
})

it.each([
  ['a grown face', grown],
  ['a child', childhood],
])('draws brows as high above the eyes of %s as they are', (_, age) => {
  const [high, usual] = [headWith(age, brows, [0, 0.5, 0]), headWith(age)]
  const heightOf = ({ brow }: typeof high) => brow[2]![1]
  // Features are enlarged by 1.3 and then scaled by 0.9 for a child: 0.5 becomes about 0.59 before
  // `calmBrow`.
  expect(heightOf(high) - heightOf(usual)).toBeGreaterThan(0.3)
  expect(heightOf(usual)).toBeGreaterThan(usual.eye.centre[1] + usual.eye.upper)
})

it.each([
  ['a grown face', grown],
  ['a child', childhood],
])('never draws the brows of %s angrily down to the nose', (_, age) => {
  // Of these, 336 and 285 are the pair that the brow's inner end is taken from.
  const { brow } = headWith(age, [336, 285, 107, 55], [0, -1.2, 0])
  expect(brow[0]![1]).toBeGreaterThan(brow.at(-1)![1])
})

it.each([
  ['a grown face', grown],
  ['a child', childhood],
])('keeps narrow eyes narrow and round ones round on %s', (_, age) => {
  const plain = canon.points.map((): Vec => [0, 0, 0])
  const [narrow, round] = [0.2, 0.34].map((open) => {
    const { wide, upper, lower } = sculptureOf(likenessOf(plain, true, open), age, false).eye
    // Upper and lower add up to the whole opening, so the eye's width cancels out and only its
    // shape is compared.
    return (upper + lower) / (2 * wide)
  })
  // The openings themselves stand at 0.2 / 0.34, about 0.59, so some evening out is allowed.
  expect(narrow! / round!).toBeLessThan(0.72)
})
