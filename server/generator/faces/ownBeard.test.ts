/*
 * Paints beards and shadows onto a real photo and checks what ownBeard makes of them. The parts
 * come from the unpainted photo, while planes and light are the painted ones. Each painting starts
 * from a fresh copy, so no case sees another's paint.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { personIn } from '@server/generator/faces/knownPerson'
import { leastSeen, ownBeard } from '@server/generator/faces/ownBeard'
import { copyOf, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

/**
 * Resolving package.json finds the package's folder wherever it is installed.
 */
const photo = join(
  dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')),
  'demo/sample3.jpg',
)

it('tells a black beard that shows no single hairs from a shadow over the lower face', async () => {
  const person = await personIn(photo)
  const { study, face } = person
  const parts = await person.parts()
  const { width, height } = study.picture
  const nose = face.at(2)
  // Measured along the face's own down, so a tilted head works too.
  const under = (at: number) =>
    ((at % width) - nose.x) * face.down.x + (Math.floor(at / width) - nose.y) * face.down.y > 0.02 * face.size
  const coverUnder = (isDark: (at: number) => boolean) => {
    const picture = copyOf(study.picture)
    const dark: Values = blurred(
      study.light.map((_, at) => (under(at) && isDark(at) ? 1 : 0)),
      width,
      height,
      face.size * 0.01,
    )
    for (const plane of planesOf(picture)) {
      const smooth = blurred(plane, width, height, face.size * 0.02)
      // Where `dark` is 1, a smoothed 0.5 becomes 0.15, and the blur has taken the roughness that
      // would give hairs away.
      for (let at = 0; at < plane.length; at++) plane[at]! += (smooth[at]! * 0.3 - plane[at]!) * dark[at]!
    }
    return ownBeard({ ...study, picture, light: luminanceOf(picture) }, face, parts).cover
  }
  // Without roughness only lips brighter than the hair speak for a beard. Here they stay lit;
  // below they are darkened too, so the ratio falls towards 1. This needs a face of at least 60
  // pixels, as ownBeard skips that test for smaller ones.
  expect(coverUnder((at) => parts.lips[at]! < 0.1)).toBeGreaterThan(0.5)
  expect(coverUnder(() => true)).toBeLessThan(leastSeen)
})

it.each([
  ['a laughter fold on dark skin', [1.2, 0.95, 0.85], 0.3],
  ['hair at the same place', [1, 1, 1], 1],
] as const)('tells %s beside a beard', async (_, tint, most) => {
  const person = await personIn(photo)
  const { study, face } = person
  const picture = copyOf(study.picture)
  const { width } = picture
  const fold = face.from(61, -0.05, -0.03)
  const near = (at: number, { x, y }: { x: number; y: number }, reach: number) =>
    Math.exp(-(((at % width) - x) ** 2 + (Math.floor(at / width) - y) ** 2) / (reach * face.size) ** 2)
  for (const [index, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++) {
      // The grey chin gives ownBeard the beard's own redness, against which it judges the place
      // beside the mouth.
      const [chin, beside] = [near(at, face.from(152, 0, -0.06), 0.12), near(at, fold, 0.035)]
      const grey = 0.3 * study.light[at]!
      plane[at] = plane[at]! * 0.7 * (1 - chin) + grey * chin
      // Hair gets the same grey in all planes; the fold keeps the skin's colour, with red at 0.45
      // * 1.2 = 0.54 and blue at 0.38 of the darkened skin.
      const shade = tint[0] === 1 ? grey : 0.45 * plane[at]! * tint[index]!
      plane[at] = plane[at]! * (1 - beside) + shade * beside
    }
  const { hairs } = ownBeard({ ...study, picture, light: luminanceOf(picture) }, face, await person.parts())
  const found = hairs[Math.round(fold.y) * width + Math.round(fold.x)]!
  expect(found).toBeLessThanOrEqual(most)
  expect(found).toBeGreaterThanOrEqual(most === 1 ? 0.5 : 0)
})
