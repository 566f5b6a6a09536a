import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { withHair } from '@server/generator/faces/hair'
import { personIn } from '@server/generator/faces/knownPerson'
import type { Colour, Picture } from '@server/generator/pixels/picture'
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
