import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { outlinesOf, studied } from '@server/generator/faces/study'
import { greyOf } from '@server/generator/pixels/colour'
import {
  emptyPicture,
  fromPixels,
  mapPlanes,
  openPicture,
  type Picture,
  planesOf,
  toPixels,
  type Values,
  within,
} from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { blurred, statisticsOf } from '@server/generator/pixels/values'
import { inBetterLight, withMissingLight } from '@server/generator/repair/betterLight'
import { isGrey } from '@server/generator/repair/colourise'
import { damageOf } from '@server/generator/repair/damage'
import { enhanced, noiseOf } from '@server/generator/repair/enhance'
import { focused, softnessOf } from '@server/generator/repair/focus'
import { filledIn, without } from '@server/generator/repair/inpaint'
import { unfaded } from '@server/generator/repair/levels'
import { outpainted } from '@server/generator/repair/outpaint'
import { describe, expect, it } from 'vitest'
import type { Pixels } from '@/platform/codec'

const [width, height] = [360, 240]

function painted(colourAt: (x: number, y: number) => number): Picture {
  const picture = emptyPicture(width, height)
  for (const plane of planesOf(picture))
    for (let at = 0; at < plane.length; at++) plane[at] = colourAt(at % width, Math.floor(at / width))
  return picture
}

const marked = (isInside: (x: number, y: number) => boolean): Values =>
  new Float32Array(width * height).map((_, at) => (isInside(at % width, Math.floor(at / width)) ? 1 : 0))

function meanError(one: Picture, other: Picture, mask: Values): number {
  let [sum, count] = [0, 0]
  for (let at = 0; at < mask.length; at++) {
    if (!mask[at]) continue
    sum += Math.abs(one.red[at]! - other.red[at]!)
    count++
  }
  return sum / count
}

describe('a hole is filled with what goes on there', () => {
  const hole = marked((x, y) => Math.hypot(x - 170, y - 120) < 42)
  it.each([
    ['the boards of a wall', (x: number) => (x % 24 < 4 ? 0.2 : 0.7)],
    ['an even slope of light', (x: number, y: number) => 0.2 + (x / width) * 0.4 + (y / height) * 0.2],
    ['a horizon', (_x: number, y: number) => (y < 118 ? 0.8 : 0.3)],
  ])('%s', async (_name, colourAt) => {
    const whole = painted(colourAt)
    const broken = painted((x, y) => (hole[y * width + x] ? 1 : colourAt(x, y)))
    const filled = await filledIn(broken, hole)
    expect(meanError(filled, whole, hole)).toBeLessThan(0.03)
    expect(
      meanError(
        filled,
        whole,
        hole.map((value) => 1 - value),
      ),
    ).toBe(0)
  })

  it('and whoever is to be avoided does not go on in it, however close', async () => {
    const other = marked((x) => x > 214)
    const picture = painted((x, y) => (other[y * width + x] ? 0.95 : hole[y * width + x] ? 1 : 0.4))
    const wall = painted(() => 0.4)
    expect(meanError(await filledIn(picture, hole, { avoid: other }), wall, hole)).toBeLessThan(0.05)
  })

  it('a thing goes with its shadow, and nothing else does', async () => {
    const isThing = (x: number, y: number) => Math.abs(x - 120) < 24 && Math.abs(y - 110) < 50
    const isShadow = (x: number, y: number) => ((x - 170) / 62) ** 2 + ((y - 162) / 12) ** 2 < 1
    const picture = painted((x, y) => (isThing(x, y) ? 0.1 : (isShadow(x, y) ? 0.42 : 0.7) + (y % 30 === 0 ? -0.3 : 0)))
    const floor = painted((_x, y) => (y % 30 === 0 ? 0.4 : 0.7))
    const filled = await without(picture, marked(isThing))
    expect(
      meanError(
        filled,
        floor,
        marked((x, y) => isThing(x, y) || isShadow(x, y)),
      ),
    ).toBeLessThan(0.03)
    expect(
      meanError(
        filled,
        picture,
        marked((x, y) => x > 260 || y < 40),
      ),
    ).toBe(0)
  })

  it('also when nothing else is left', async () => {
    const all = marked((x, y) => x > 2 || y > 2)
    const { red } = await filledIn(
      painted(() => 0.5),
      all,
    )
    expect(red.every((value) => value >= 0 && value <= 1)).toBe(true)
  })
})

it('goes on beyond every side of a photo, and leaves the photo as it is', async () => {
  const inside = marked((x, y) => x >= 90 && x < 270 && y >= 60 && y < 180)
  const view = painted((_x, y) => (y < 120 ? 0.8 : 0.3))
  const wider = await outpainted({ ...view, alpha: inside })
  expect(wider.alpha).toBeUndefined()
  expect(
    meanError(
      wider,
      view,
      marked((x, y) => x > 92 && x < 267 && y > 62 && y < 177),
    ),
  ).toBe(0)
  expect(
    meanError(
      wider,
      view,
      inside.map((value) => 1 - value),
    ),
  ).toBeLessThan(0.98)
})

it('finds folds, scratches and dust, but no edges and no grain', () => {
  const grain = (x: number, y: number) => (((x * 7919 + y * 104729) % 97) / 97 - 0.5) * 0.03
  const isFold = (_x: number, y: number) => Math.abs(y - 150) < 3
  const isDust = (x: number, y: number) => Math.hypot(x - 60, y - 50) < 3
  const picture = painted((x, y) => (isFold(x, y) || isDust(x, y) ? 0.95 : x > 200 ? 0.6 : 0.3) + grain(x, y))
  const { folds, specks } = damageOf(picture, [])
  const share = (mask: Values, isInside: (x: number, y: number) => boolean) => {
    const wanted = marked(isInside)
    return mask.reduce((sum, value, at) => sum + value * wanted[at]!, 0) / wanted.reduce((sum, value) => sum + value, 0)
  }
  expect([share(folds, isFold) > 0.95, share(specks, isDust) > 0.95]).toEqual([true, true])
  const untouched = (x: number, y: number) => Math.abs(y - 150) > 12 && Math.hypot(x - 60, y - 50) > 12
  expect(share(folds, untouched) + share(specks, untouched)).toBeLessThan(0.002)
})

it('finds white dots and a scratch on a forehead with wrinkles, once a print is dusty', () => {
  const isDust = (x: number, y: number) => y < 120 && Math.hypot((x % 40) - 20, (y % 40) - 20) < 2.5
  const isDot = (x: number, y: number) => Math.hypot(x - 80, y - 200) < 6
  const isScratch = (x: number, y: number) => Math.abs(x - 200 - (y - 200) / 3) < 1.5 && Math.abs(y - 200) < 45
  const wrinkled = (x: number, y: number) => 0.45 + (y > 130 ? 0.08 * Math.sin((y + ((x - 150) / 30) ** 2) / 4) : 0)
  const picture = painted((x, y) => (isDust(x, y) || isDot(x, y) || isScratch(x, y) ? 0.95 : wrinkled(x, y)))
  const { folds, specks } = damageOf(picture, [])
  for (const isThere of [isDot, isScratch]) {
    const wanted = marked(isThere)
    const found = wanted.filter((value, at) => value && (folds[at] || specks[at]))
    expect(found.length / wanted.filter(Boolean).length).toBeGreaterThan(0.8)
  }
  const skin = marked((x, y) => y > 140 && x > 100 && x < 160)
  expect(skin.some((value, at) => value && (folds[at] || specks[at]))).toBe(false)
})

it('finds folds that cross each other, in whatever shade they show', () => {
  const isFold = (x: number, y: number) => Math.abs(y - 150) < 3 || Math.abs(x - 140) < 3
  const { folds } = damageOf(
    painted((x, y) => (isFold(x, y) ? 0.55 : y > 260 ? 0.97 : 0.3)),
    [],
  )
  const wanted = marked((x, y) => isFold(x, y) && y < 250)
  const found = wanted.filter((value, at) => value && folds[at])
  expect(found.length / wanted.filter(Boolean).length).toBeGreaterThan(0.97)
})

it('leaves a chain and other highlights that are not as white as paper', () => {
  const isChain = (x: number, y: number) => Math.abs(y - 90 - x / 4) < 2
  const picture = painted((x, y) => (isChain(x, y) ? 0.66 : y > 200 ? 0.97 : 0.3))
  const { folds, specks } = damageOf(picture, [])
  const chain = marked((x, y) => isChain(x, y) && y < 170)
  expect(chain.some((value, at) => value && (folds[at] || specks[at]))).toBe(false)
})

it.each([
  ['black and white', [1, 1, 1], true],
  ['brown and white', [1.05, 0.92, 0.7], true],
  ['of two colours', null, false],
] as const)('knows a picture that is %s', (_, tint, expected) => {
  const picture = painted((x, y) => 0.2 + 0.6 * (((x * 7 + y * 3) % 50) / 50))
  for (const [index, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++)
      plane[at]! *= tint ? tint[index]! : at % width < 180 === (index === 0) ? 1 : 0.7
  expect(isGrey(picture)).toBe(expected)
})

it.each([
  ['sharp', 0, 0, 'sharp'],
  ['soft', 0, 2.5, 'out of focus'],
  ['shaken to one side', 9, 0, 'shaken'],
] as const)('knows a photo that is %s', (_, far, spread, expected) => {
  const isBright = (x: number, y: number) => ((x + (y > 120 ? 90 : 60)) % 60 < 30 ? 1 : 0)
  const board = painted((x, y) => {
    let sum = 0
    for (let moved = -far; moved <= far; moved++) sum += isBright(x + moved, y)
    return 0.1 + (0.8 * sum) / (2 * far + 1)
  })
  const softness = softnessOf(mapPlanes(board, (plane) => blurred(plane, width, height, spread)))
  expect(softness.isShaken ? 'shaken' : softness.spread ? 'out of focus' : 'sharp').toBe(expected)
})

it('gathers the light of an edge that a lens has spread, and leaves the ground beside it alone', () => {
  const soft = painted((x) => 0.5 + 0.3 * Math.tanh((x - 180) / 3))
  const { red } = focused(soft, 2)
  const row = red.subarray(100 * width, 101 * width)
  const wide = (values: Values) => values.filter((value) => value > 0.26 && value < 0.74).length
  expect(wide(row)).toBeLessThan(wide(soft.red.subarray(0, width)) * 0.75)
  expect(Math.max(...row)).toBeLessThan(0.86)
})

describe('enhancing', () => {
  const sample = join(
    dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')),
    'demo/sample3.jpg',
  )

  it('takes away the noise that comes to light in a dark photo', async () => {
    const random = randomFrom(3)
    const grain = () => (random() + random() + random() - 1.5) * 0.03
    const night = painted((x, y) => (((x >> 6) + (y >> 6)) % 2 ? 0.24 : 0.1) + grain())
    const roughness = ({ red }: Picture) => noiseOf(red, width, height, 0.05, [0.12, 0.9])
    const lit = await inBetterLight(night)
    expect(roughness(fromPixels(await enhanced(toPixels(night))))).toBeLessThan(roughness(lit) * 0.5)
  })

  it('leaves a plain colour and fog as they are, and gives a faded picture its contrast back', async () => {
    const [plain, fog] = [painted(() => 0.4), painted((x, y) => 0.5 + (x / width) * 0.1 + (y / height) * 0.2)]
    expect([await inBetterLight(plain), await inBetterLight(fog)]).toEqual([plain, fog])
    const { red } = unfaded(painted((x, y) => (((x >> 4) + (y >> 4)) % 2 ? 0.35 : 0.65)))
    expect(Math.max(...red) - Math.min(...red)).toBeGreaterThan(0.8)
  })

  it('gives a face under a pink cast its own colour back', async () => {
    const picture = await within(await openPicture(sample), 700)
    const pink = { ...picture, green: picture.green.map((value) => value * 0.92) }
    const study = await studied(picture)
    const { face } = outlinesOf(study.faces[0]!, picture.width, picture.height)
    const blueness = ({ green, blue }: Picture) => statisticsOf(blue, face).mean / statisticsOf(green, face).mean
    expect(blueness(pink)).toBeGreaterThan(0.97)
    expect(blueness(await inBetterLight(pink))).toBeLessThan(0.98)
  })

  it('keeps a photo without colours so, also where it shows a face', async () => {
    const grey = greyOf(await within(await openPicture(sample), 400))
    const { data } = await enhanced(toPixels(grey))
    const tints = data.filter((value, at) => at % 4 < 2 && Math.abs(value - data[at + 1]!) > 2)
    expect(tints).toHaveLength(0)
  })

  it('changes a photo in good light little, and a dark one much', async () => {
    const good = toPixels(await within(await openPicture(sample), 700))
    const dark = { ...good, data: good.data.map((value, at) => (at % 4 === 3 ? 255 : value * 0.35)) }
    const gainOf = async (photo: Pixels) => {
      const { data } = await withMissingLight(photo)
      return data.reduce((sum, value) => sum + value, 0) / photo.data.reduce((sum, value) => sum + value, 0)
    }
    expect(Math.abs((await gainOf(good)) - 1)).toBeLessThan(0.04)
    expect(await gainOf(dark)).toBeGreaterThan(1.25)
  })

  const waves = painted((x, y) => 0.5 + 0.4 * Math.sin(x / 9) * Math.cos(y / 7))
  it.each([
    [1, 1],
    [2, 2],
    [4, 4],
  ])('makes a small picture %i times as large in strips without a seam', async (factor, expected) => {
    const large = fromPixels(await enhanced(toPixels(waves), factor))
    expect([large.width, large.height]).toEqual([width * expected, height * expected])
    const step = (y: number) => {
      const [row, next] = [y, y + 1].map((one) => large.red.subarray(one * large.width, (one + 1) * large.width))
      return row!.reduce((sum, value, x) => sum + Math.abs(value - next![x]!), 0) / large.width
    }
    // A new strip begins at row 256.
    if (factor > 1) expect(step(255)).toBeLessThan(Math.max(step(253), step(257)) * 1.3)
  })

  it('leaves a large photo in its size', async () => {
    const large = emptyPicture(1600, 1000)
    for (const plane of planesOf(large))
      for (let at = 0; at < plane.length; at++) plane[at] = 0.5 + 0.4 * Math.sin((at % 1600) / 40)
    const result = await enhanced(toPixels(large), 2)
    expect([result.width, result.height]).toEqual([1600, 1000])
  })
})
