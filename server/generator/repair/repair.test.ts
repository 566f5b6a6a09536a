import { emptyPicture, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { isGrey } from '@server/generator/repair/colourise'
import { crispnessOf } from '@server/generator/repair/enhance'
import { filledIn } from '@server/generator/repair/inpaint'
import { damageOf } from '@server/generator/repair/restore'
import { describe, expect, it } from 'vitest'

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

describe('a hole is filled with what goes on there', { timeout: 120_000 }, () => {
  const hole = marked((x, y) => Math.hypot(x - 170, y - 120) < 42)
  it.each([
    ['the boards of a wall', (x: number) => (x % 24 < 4 ? 0.2 : 0.7)],
    ['the slats of a blind', (_x: number, y: number) => 0.3 + 0.5 * ((y % 15) / 15)],
    ['an even slope of light', (x: number, y: number) => 0.2 + (x / width) * 0.4 + (y / height) * 0.2],
    ['a horizon', (_x: number, y: number) => (y < 118 ? 0.8 : 0.3)],
  ])('%s', (_name, colourAt) => {
    const whole = painted(colourAt)
    const broken = painted((x, y) => (hole[y * width + x] ? 1 : colourAt(x, y)))
    expect(meanError(filledIn(broken, hole, 1), whole, hole)).toBeLessThan(0.035)
  })

  it('without taking from what is to be avoided, and leaves the rest alone', () => {
    const other = marked((x) => x > 250)
    const picture = painted((x, y) => (other[y * width + x] ? 0.9 : hole[y * width + x] ? 1 : 0.4))
    const filled = filledIn(picture, hole, 1, { avoid: other })
    expect(
      meanError(
        filled,
        painted(() => 0.4),
        hole,
      ),
    ).toBeLessThan(0.01)
    expect(meanError(filled, picture, other)).toBe(0)
  })

  it('also when nothing else is left', () => {
    const all = marked((x, y) => x > 2 || y > 2)
    const filled = filledIn(
      painted(() => 0.5),
      all,
      1,
    )
    expect(filled.red.every((value) => Math.abs(value - 0.5) < 0.05)).toBe(true)
  })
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

it('tells a shaken photo from a sharp one', () => {
  const edges = (soft: number) => {
    const light = luminanceOf(painted((x) => 0.5 + 0.4 * Math.tanh((15 - Math.abs((x % 60) - 30)) / soft)))
    return crispnessOf(light, width, height)
  }
  expect(edges(0.4)).toBeGreaterThan(0.6)
  expect(edges(3.5)).toBeLessThan(0.4)
})
