import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { takesColour, withHair } from '@server/generator/faces/hair'
import { personIn } from '@server/generator/faces/knownPerson'
import { type Colour, mapPlanes, openPicture, type Picture } from '@server/generator/pixels/picture'
import { luminanceOf, statisticsOf } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

const photo = join(
  dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')),
  'demo/sample1.jpg',
)

it('makes hair fair or black, and each strand keeps its place in the light', async () => {
  const person = await personIn(photo)
  const { core } = await person.hairLight()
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
