/*
 * Checks new hair colours at two levels. The first two tests take a whole photo through personIn
 * and withHair, and judge the light of the hair or the refusal. The last two build small inputs by
 * hand, so that withStrands and dyed meet known numbers; these hold only part of a Hair, hence the
 * casts, and the compiler will not tell when a field is missing.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { canon } from '@server/generator/characters/face'
import { dyed, type Hair, withStrands } from '@server/generator/faces/dye'
import { takesColour, withHair } from '@server/generator/faces/hair'
import { personIn } from '@server/generator/faces/knownPerson'
import { faceStudy } from '@server/generator/faces/study'
import {
  type Colour,
  emptyPicture,
  mapPlanes,
  openPicture,
  type Picture,
  planesOf,
} from '@server/generator/pixels/picture'
import { luminanceOf, statisticsOf } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

const photo = join(
  dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')),
  'demo/sample1.jpg',
)

it('makes hair fair or black, and each strand keeps its place in the light', async () => {
  const person = await personIn(photo)
  const { core } = await person.hairOnHead()
  const { light } = person.study
  const lightOf = async (colour: Colour) => luminanceOf((await withHair(person, colour)) as Picture)
  const [fair, black] = [await lightOf([0.87, 0.8, 0.73]), await lightOf([0.1, 0.09, 0.09])]
  const [was, fairer, darker] = [light, fair, black].map((values) => statisticsOf(values, core)) as [
    { mean: number; spread: number },
    { mean: number; spread: number },
    { mean: number; spread: number },
  ]
  expect(fairer.mean).toBeGreaterThan(was.mean + 0.15)
  expect(darker.mean).toBeLessThan(was.mean * 0.8)
  for (const [values, { mean, spread }] of [
    [fair, fairer],
    [black, darker],
  ] as const) {
    // The mean product of both deviations, over both spreads, is a correlation: near 1 where light
    // and dark strands kept their places, near 0 where the new pattern has nothing to do with the
    // old.
    const together = statisticsOf(
      values.map((value, at) => ((value - mean) * (light[at]! - was.mean)) / (spread * was.spread)),
      core,
    ).mean
    expect(together).toBeGreaterThan(0.5)
    // A wig is of one tone.
    expect(spread / mean).toBeGreaterThan(0.12)
  }
})

it('makes black hair deeper or redder, but refuses to make it platinum', async () => {
  // The same hair in a photo whose dark parts hold nothing any more.
  const dark = mapPlanes(await openPicture(photo), (plane) => plane.map((value) => Math.max(0, value * 1.5 - 0.5)))
  // Light up to a third is 0 by now, as 0.3 * 1.5 - 0.5 is negative and gets cut off, while 1
  // stays 1.
  const person = await personIn(dark)
  const [platinum, auburn] = [
    [0.87, 0.81, 0.74],
    [0.42, 0.22, 0.16],
  ] as const
  expect(await takesColour(person, auburn)).toBe(true)
  expect(await takesColour(person, platinum)).toBe(false)
  await expect(withHair(person, platinum)).rejects.toMatchObject({ errorCode: 'dark_hair' })
})

it('gives thin hair its new colour by its share, and what shines through no light of its own', () => {
  const picture = emptyPicture(4, 1)
  const values = (...all: number[]) => Float32Array.from(all)
  // Nothing, half a strand before a wall, a whole one, and skin that was taken for half a strand.
  const seen = values(0.6, 0.35, 0.1, 0.8)
  for (const plane of planesOf(picture)) plane.set(seen)
  const black = values(0.1, 0.1, 0.1, 0.1)
  const still = new Float32Array(4)
  const onHead = {
    ...{ share: values(0, 0.5, 1, 0.5), core: still },
    ...{ front: [black, black, black], light: { locks: still, strands: still, usual: 0.1 } },
  }
  const { red } = withStrands({ onHead } as unknown as Hair, picture, () => [0.7, 0.7, 0.7])
  // Without cover 0.6 stays. Half a strand gives 0.35 + (0.7 - 0.1) * 0.5 = 0.65, a whole one 0.1
  // + 0.6 = 0.7. The skin would come to 0.8 + 0.3 = 1.1, but no pixel may leave the range between
  // its old light and the new colour, so it keeps 0.8.
  for (const [at, light] of [0.6, 0.65, 0.7, 0.8].entries()) expect(red[at]).toBeCloseTo(light, 5)
})

it('lets a dark dye fade in where hair begins at the skin, and takes but a breath of it on shaved sides', () => {
  const [width, height] = [300, 300]
  const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [150 + x * 10, 190 - y * 10, -z * 10])))
  const { centre, size } = face
  const plane = (value: (across: number, below: number) => number) =>
    new Float32Array(width * height).map((_, at) =>
      value(((at % width) - centre.x) / size, (Math.floor(at / width) - centre.y) / size),
    )
  const isSide = (across: number, below: number) => across > 0.45 && below > -0.35
  const isHair = (across: number, below: number) => below < -0.45 || isSide(across, below)
  const light = plane((across, below) => (isSide(across, below) ? 0.45 : isHair(across, below) ? 0.15 : 0.6))
  const picture = { ...emptyPicture(width, height), red: light, green: light, blue: light }
  // Hair ends at 0.2 because fadedSides counts what lies lower as hanging: with nothing there the
  // sides pass for short, and only short sides let skin through.
  const share = plane((across, below) => (isHair(across, below) && below < 0.2 ? 1 : 0))
  const skin = share.map((value) => 1 - value)
  const still = new Float32Array(share.length)
  const hair = {
    study: { picture, light, person: still, faces: [face] },
    ...{ face, parts: { skin, allSkin: skin, hair: share, facial: still, skinColour: [0.6, 0.6, 0.6] } },
    onHead: { share, core: share, front: [light, light, light], light: { locks: still, strands: still, usual: 0.15 } },
  } as unknown as Hair
  const black = dyed(hair, picture, () => [0.04, 0.04, 0.04])
  // The share of its light that a pixel lost: from 0.15 to 0.09 is 0.4, and 0 is untouched.
  const taken = (across: number, below: number) => {
    const at = Math.round(centre.y + below * size) * width + Math.round(centre.x + across * size)
    return (light[at]! - black.red[at]!) / light[at]!
  }
  expect(taken(0, -0.4)).toBe(0)
  // Hair begins at -0.45, so these lie 0.01, 0.04 and 0.2 face sizes inside it: the dye has to
  // grow from one to the next.
  const [first, further, deep] = [taken(0, -0.46), taken(0, -0.49), taken(0, -0.65)]
  expect(deep).toBeGreaterThan(0.4)
  expect(first).toBeLessThan(0.35 * deep)
  expect(further).toBeGreaterThan(first)
  expect(taken(0.6, -0.1)).toBeLessThan(0.4 * deep)
})
