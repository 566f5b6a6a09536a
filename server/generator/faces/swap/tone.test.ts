/*
 * Checks when `inSkinOf` tones a head and where the toning shows, on a real photo whose people get
 * made-up skin colours. Where nothing is to be toned the very same picture comes back, so identity
 * is compared there, and ratios of green elsewhere.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { type KnownPerson, placedPerson } from '@server/generator/faces/knownPerson'
import { headsIn } from '@server/generator/faces/study'
import { inSkinOf } from '@server/generator/faces/swap/tone'
import { type Colour, cropped, openPicture, type Picture } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { expect, it } from 'vitest'

const sample = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const [fair, dark]: [Colour, Colour] = [
  [0.95, 0.77, 0.66],
  [0.62, 0.42, 0.31],
]
/**
 * Just the two methods that `inSkinOf` calls on the one who gives the face.
 */
const personWith = (skin: Colour) =>
  ({ colours: async () => ({ skin }), parts: async () => ({ skinColour: skin }) }) as unknown as KnownPerson

it('gives a fair head the skin of a dark face, but neither among others nor a dark head that of a fair one', async () => {
  const photo = cropped(await openPicture(join(sample, 'sample6.jpg')), 1130, 180, 420, 460)
  const placed = await placedPerson(photo, undefined, 'head')
  const seenAs = (skin: Colour) => {
    // Only the colour that is compared is replaced; the skin areas are still those found in the
    // photo.
    const person: KnownPerson = Object.create(placed.person)
    person.colours = personWith(skin).colours
    person.parts = () => placed.person.parts()
    return { ...placed, person }
  }
  expect((await inSkinOf(personWith(fair), seenAs(dark), photo)).photo).toBe(photo)
  expect((await inSkinOf(personWith(dark), { ...seenAs(fair), isAlone: false }, photo)).photo).toBe(photo)
  // From fair to dark the channels shrink to between 0.47 and 0.65, a clearly larger step than
  // `leastStep` ignores.
  const after = await inSkinOf(personWith(dark), seenAs(fair), photo)
  const changeAt = (now: Picture, before: Picture, { x, y }: Point) => {
    const at = Math.round(y) * now.width + Math.round(x)
    return now.green[at]! / before.green[at]!
  }
  // `face` has its places in pixels of the photo, `close` in those of the enlarged study: each
  // picture needs its own.
  const face = (await headsIn(photo)).faces[0]!
  const { study, face: close } = placed.person
  for (const index of [50, 280, 151]) {
    expect(changeAt(after.photo, photo, face.at(index))).toBeLessThan(0.8)
    expect(changeAt(after.close(study.picture), study.picture, close.at(index))).toBeLessThan(0.8)
  }
  // In this corner there is no skin, and such pixels are not even recalculated, so the ratio is
  // exactly 1.
  expect(changeAt(after.photo, photo, { x: 415, y: 5 })).toBe(1)
})
