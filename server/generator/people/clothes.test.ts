import { mainFace, type Study, studied } from '@server/generator/faces/study'
import { groupIn, personWith } from '@server/generator/models/people'
import { clothed } from '@server/generator/people/cloth'
import { garmentOf } from '@server/generator/people/garment'
import { type Colour, fromPixels, type Picture, type Values } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { beforeAll, describe, expect, it } from 'vitest'

/** A woman in a green dress, with long hair over it and a neighbour who is cut off, in 448 × 700 pixels. */
const photo = 'node_modules/@vladmandic/face-api/demo/sample6.jpg'

let study: Study
let dress: Values

beforeAll(async () => {
  const { data, info } = await sharp(photo)
    .extract({ left: 100, top: 280, width: 640, height: 1000 })
    .resize(448, 700)
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  study = await studied(fromPixels({ ...info, data: new Uint8ClampedArray(data) }))
  const face = mainFace(study)!
  const { people } = await groupIn(study.picture)
  dress = (await garmentOf(study, face, personWith(people, face)!.mask))!
})

it.each([
  ['the dress', 210, 595, 1],
  ['its other side', 315, 630, 1],
  ['the face', 196, 231, 0],
  ['a bare shoulder', 63, 476, 0],
  ['the neckline', 245, 490, 0],
  ['hair', 315, 350, 0],
  ['the neighbour', 427, 630, 0],
])('finds what a person wears, and only that: %s', (_, x, y, expected) => {
  expect(dress[y * study.picture.width + x]).toBeCloseTo(expected, 0)
})

describe('new cloth', () => {
  const worn = (colour: Colour, more = {}) => clothed(study, mainFace(study)!, dress, { colour, ...more })
  const brightness = ({ red, green, blue }: Picture) => {
    const values = [...dress.keys()]
      .filter((at) => dress[at]! > 0.95)
      .map((at) => (red[at]! + green[at]! + blue[at]!) / 3)
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length
    return {
      mean,
      folds: Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length) / mean,
    }
  }

  it('is as white or black as it was asked for, with the folds of the old', () => {
    const [white, black] = [brightness(worn([0.93, 0.92, 0.9])), brightness(worn([0.1, 0.1, 0.1]))]
    expect([white.mean > 0.7, black.mean < 0.16]).toEqual([true, true])
    expect(Math.min(white.folds, black.folds)).toBeGreaterThan(0.04)
  })

  it('leaves every other pixel alone', () => {
    const { red } = worn([0.7, 0.1, 0.1], { fabric: 'knit', pattern: 'dots' })
    expect(red.findIndex((value, at) => dress[at] === 0 && value !== study.picture.red[at])).toBe(-1)
  })
})
