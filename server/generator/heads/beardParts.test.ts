/*
 * Runs beardForm on a made-up head: the canon face projected onto an evenly grey picture, where
 * each case changes only the light and the hair mask. The results come back as rounded parts,
 * compared exactly, and a density, held to a range.
 */
import { canon } from '@server/generator/characters/face'
import { pointsAt } from '@server/generator/faces/landmarks'
import { beardForm } from '@server/generator/heads/beardParts'
import { emptyPicture } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { expect, it } from 'vitest'

const side = 320
/**
 * The face's origin lands on pixel 160, and y is flipped because rows count downwards.
 */
const landmarks = Float32Array.from(
  canon.points.flatMap(([x, y, z]) => [side / 2 + x * 16, side / 2 - y * 16, -z * 16]),
)
const within = (...rings: number[][]) => {
  const masks = rings.map((ring) => filled(side, side, pointsAt(landmarks, ring)))
  return (at: number) => masks.some((mask) => mask[at]! > 0.5)
}
/**
 * These rings take in the jaw rings of beardForm and reach further up, so all it samples there is
 * darkened.
 */
const cheeks = within([58, 172, 136, 150, 210, 214, 192, 234, 123], [288, 397, 365, 379, 430, 434, 416, 454, 352])
const chin = within([204, 18, 424, 431, 400, 152, 176, 211])

/** Which parts are hairy, and how dense they are, on skin of this light under hair that leaves these shares of it. */
function read(lightAt: (at: number) => number, isHair: (at: number) => boolean) {
  const skin = new Float32Array(side * side).fill(0.6)
  // The box starts at 0 and spans the picture, so skin and light share one index; a zone of 1
  // excludes no pixel.
  const { parts, dense } = beardForm(
    { picture: emptyPicture(side, side, [0.6, 0.6, 0.6]), light: skin.map((value, at) => value * lightAt(at)) },
    { landmarks },
    {
      hairs: skin.map((_, at) => Number(isHair(at))),
      zone: new Float32Array(side * side).fill(1),
      colour: [0.12, 0.1, 0.08],
      skin: { box: { x: 0, y: 0, width: side, height: side }, planes: [skin, skin, skin] },
    },
  )
  // Halves absorb the built-in weights: a lip of 0.8 from full cheeks reads as 1, one of 0.5 from
  // a tuft stays 0.5.
  return { form: [parts.lip, parts.chin, parts.cheeks].map((part) => Math.round(part * 2) / 2), dense }
}

it.each([
  ['a few days of beard', () => 0.76, () => false, [1, 1, 1], [0.1, 0.35]],
  ['a full beard', () => 0.25, () => true, [1, 1, 1], [0.8, 1]],
  [
    'a tuft on the chin, and the thin moustache that goes with it',
    (at) => (chin(at) ? 0.3 : 1),
    chin,
    [0.5, 1, 0],
    [0.6, 1],
  ],
  ['no beard on dark cheeks around a bare mouth', (at) => (cheeks(at) ? 0.35 : 1), () => false, [0, 0, 0], [0, 0.05]],
] as [string, (at: number) => number, (at: number) => boolean, number[], [number, number]][])(
  'sees %s',
  (_, lightAt, isHair, expected, [least, most]) => {
    const { form, dense } = read(lightAt, isHair)
    expect(form).toEqual(expected)
    expect(dense).toBeGreaterThanOrEqual(least)
    expect(dense).toBeLessThanOrEqual(most)
  },
)
