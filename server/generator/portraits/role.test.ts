import { personIn } from '@server/generator/faces/knownPerson'
import { planesOf } from '@server/generator/pixels/picture'
import { portraitOf } from '@server/generator/portraits/portrait'
import { castOf } from '@server/generator/portraits/role'
import { portraitStyle } from '@server/generator/portraits/style'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

it.each([
  [
    ['king', 'queen'],
    [false, true],
    ['queen', 'king'],
  ],
  [
    ['king', 'queen'],
    [true, true],
    ['king', 'queen'],
  ],
  [['queen', 'king'], [true], ['king']],
  [['pirate'], [true, false], ['pirate', 'pirate']],
  [
    ['knight', 'wizard'],
    [false, true],
    ['knight', 'wizard'],
  ],
] as const)('who plays %s', (roles, isMan, cast) => {
  expect(castOf(roles, isMan)).toEqual(cast)
})

it('somebody in a role has the face of the photo, and nothing of its clothes', async () => {
  const sitter = await (await personIn('tools/content/people/finn/selfie.jpg')).cutOut()
  const size = { width: 240, height: 320 }
  const style = portraitStyle(readWish('plain grey studio'))
  const inClothes = async (role: 'doctor' | 'hero') =>
    portraitOf([{ ...sitter, part: { role, isMan: true } }], style, size, 1)
  const [doctor, hero] = [await inClothes('doctor'), await inClothes('hero')]
  /** How much two pictures differ between two heights. */
  const apart = (from: number, to: number) => {
    let sum = 0
    for (const [channel, plane] of planesOf(doctor).entries())
      for (let y = from; y < to; y++)
        for (let x = 90; x < 150; x++)
          sum += Math.abs(plane[y * size.width + x]! - planesOf(hero)[channel]![y * size.width + x]!)
    return sum / (to - from) / 60 / 3
  }
  expect(apart(100, 160)).toBeLessThan(0.01)
  expect(apart(250, 320)).toBeGreaterThan(0.12)
})
