/*
 * Checks how the tone of skin is settled from a guess, a photo and what surrounds the face. The
 * studies are made of plain numbers: one flat colour, a field of light, and masks of 0 and 1. Each
 * case runs one function of `skinColour` and holds the brightness of its result against bounds or
 * against the tone that went in.
 */
import { asShown, besideOthers, besideShade, outOfDimLight } from '@server/generator/heads/skinColour'
import { brightness, scaled } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const fair: Colour = [0.93, 0.76, 0.65]
const brown: Colour = [0.52, 0.35, 0.26]

it.each([
  ['dark under a hat, where it was taken for fair', fair, brown, brown, false, [0.3, 0.5]],
  ['fair beside blond hair in the shade', fair, scaled(fair, 0.6), scaled(fair, 0.5), true, [0.66, 0.85]],
  [
    'light brown in the open, where it was taken for fair',
    fair,
    scaled(brown, 1.3),
    [0.1, 0.09, 0.08],
    true,
    [0.46, 0.58],
  ],
  ['brown below black hair in bright light', brown, scaled(brown, 1.5), [0.08, 0.07, 0.06], true, [0.36, 0.52]],
] as const)('leaves skin %s', (_, guessed, skinColour, hairColour, hasHair, [least, most]) => {
  // Even light makes all medians equal, so the corrections for shade drop out. 900 places, of
  // which each third counts, are well over the 60 that `asShown` needs.
  const light = new Float32Array(900).fill(brightness(skinColour))
  const skin = new Float32Array(900).fill(1)
  const tone = brightness(
    asShown(guessed, { picture: emptyPicture(30, 30, skinColour), light }, { skin, skinColour, hairColour }, hasHair),
  )
  expect(tone).toBeGreaterThan(least)
  expect(tone).toBeLessThan(most)
})

it.each([
  ['darker than a face in hard light, beside a dark neck and white teeth', 0.2, 0.95, -1],
  ['lighter than a face in the shade, beside a light neck and hardly whiter teeth', 0.75, 0.6, 1],
])('takes skin for %s', (_, neck, teeth, way) => {
  const [width, height] = [60, 60]
  const rows = (from: number, to: number) =>
    Float32Array.from({ length: width * height }, (_, at) => (at >= from * width && at < to * width ? 1 : 0))
  // The mouth lies within the face. The neck is what `allSkin` has beyond the face: rows 30 to 59.
  const [face, mouth] = [rows(0, 30), rows(20, 25)]
  const tone: Colour = [0.62, 0.48, 0.4]
  // The mouth is asked first, since its places are in the face as well.
  const light = Float32Array.from(face, (inside, at) => (mouth[at] ? teeth : inside ? brightness(tone) : neck))
  const looks = { face, mouth, allSkin: rows(0, 60), lips: rows(0, 0), skinColour: tone }
  const weighed = besideOthers(tone, { picture: emptyPicture(width, height, tone), light }, looks)
  expect(Math.sign(brightness(weighed) - brightness(tone))).toBe(way)
  // The first clamp in `besideOthers` allows 0.06 down and 0.15 up.
  expect(Math.abs(brightness(weighed) - brightness(tone))).toBeLessThan(0.16)
})

it('takes fair skin out of dim light, but neither tanned skin nor what is far darker than the guess', () => {
  const dim = scaled(fair, 0.8)
  // Blue to green decides: about 0.84 counts as pale and moves the tone most of the way to the
  // guess, while about 0.65 counts as tanned and moves it much less.
  const [pale, tanned] = [dim, [dim[0], dim[1], dim[1] * 0.66] as const].map((seen) =>
    brightness(outOfDimLight(dim, fair, seen)),
  ) as [number, number]
  expect(pale).toBeGreaterThan(brightness(fair) * 0.92)
  expect(tanned).toBeLessThan(brightness(fair) * 0.88)
  // Brown is darker than the 0.42 from which a fair guess begins to count, so it is scaled by
  // exactly 1.
  expect(outOfDimLight(brown, fair, brown)).toEqual(brown)
})

it.each([
  ['lit from the side, which is fair in white light', fair, 0.35, [0.58, 0.66]],
  ['lit from the side, which is brown in any light', brown, 0.35, [0.36, 0.42]],
  ['in even light', fair, 0.6, [0.38, 0.42]],
] as const)('weighs the lit half of a face %s', (_, guessed, shade, [least, most]) => {
  // The left half is in shade. 0.62 / 0.36 = 1.72 is past 1.65 and counts in full, while 0.62 /
  // 0.61 is about 1 and changes nothing.
  const light = Float32Array.from({ length: 900 }, (_, at) => (at % 30 < 15 ? shade : 0.62))
  const all = light.map(() => 1)
  // Brown brought to a brightness of 0.4. With a fair guess the lit half sets the limit: 0.4 ×
  // 0.62 / 0.41 is about 0.6. A brown guess is below 0.41 and leaves 0.4 as it is.
  const own = scaled(brown, 0.4 / brightness(brown))
  const tone = brightness(besideShade(own, guessed, { light }, { skin: all, face: all }))
  expect(tone).toBeGreaterThan(least)
  expect(tone).toBeLessThan(most)
})
