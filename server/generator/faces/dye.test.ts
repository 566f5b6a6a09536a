import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { type Hair, withStrands } from '@server/generator/faces/dye'
import { takesColour, withHair } from '@server/generator/faces/hair'
import { personIn } from '@server/generator/faces/knownPerson'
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
  for (const [at, light] of [0.6, 0.65, 0.7, 0.8].entries()) expect(red[at]).toBeCloseTo(light, 5)
})
