import { eyesOf } from '@server/generator/illustrated/glints'
import { lightOf } from '@server/generator/illustrated/light'
import { lampsOf } from '@server/generator/illustrated/lighting'
import { type Part, painted, partsOf, type Studio } from '@server/generator/illustrated/painting'
import { emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 200
const studio: Studio = {
  ...{ width: side, height: side, defs: '', horizon: 0.5, floor: 0.9, softness: 5 },
  lamps: lampsOf(lightOf('day', 'clear'), -1, false),
}
const ground: Part = { svg: `<rect width="${side}" height="${side}" fill="#999"/>` }
const ball = (x: number, y: number, r: number, more = '') =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="#b08060" ${more}/>`
const at = ({ red }: Picture, x: number, y: number) => red[y * side + x]!

it('lights a ball from the side of the sun, and its shadow falls to the other one', async () => {
  const picture = await painted([ground, { svg: ball(100, 150, 30), kind: 'body', feet: 180 }], studio, side)
  expect(at(picture, 86, 136)).toBeGreaterThan(at(picture, 116, 166) + 0.15)
  expect(at(picture, 138, 170)).toBeLessThan(at(picture, 62, 170) - 0.05)
})

it('blurs what is far away behind the focus, and nothing else', async () => {
  const line = (y: number) => `<rect y="${y}" x="99" width="3" height="20" fill="#fff"/>`
  const far = { svg: `<rect width="${side}" height="${side}"/>${line(20)}${line(172)}` }
  const picture = await painted([far, { kind: 'focus' }, { svg: line(60) }], studio, side)
  expect([30, 70, 180].map((y) => at(picture, 100, y) > 0.95)).toEqual([false, true, true])
  expect([30, 70, 180].map((y) => at(picture, 104, y) > 0.05)).toEqual([true, false, false])
})

it('gives fur to the animal and not to what it holds', async () => {
  const svg = `<g class="long fur">${ball(60, 100, 40)}</g>${ball(150, 100, 30)}`
  const { red } = await painted([{ svg, kind: 'body' }], { ...studio, width: 800, height: 800 }, side)
  const roughness = (x: number) => {
    let sum = 0
    for (let y = 85; y < 115; y++)
      for (let column = x - 10; column < x + 10; column++)
        sum += Math.abs(2 * red[y * side + column]! - red[y * side + column - 1]! - red[y * side + column + 1]!)
    return sum
  }
  expect(roughness(60)).toBeGreaterThan(roughness(150) * 5)
})

it('lights up the eyes of an animal, and none of its stripes', () => {
  const picture = emptyPicture(side, side, [0.8, 0.6, 0.4])
  for (const at of picture.red.keys()) {
    const [x, y] = [at % side, Math.floor(at / side)]
    const isEye = Math.hypot(x - 60, y - 50) < 5
    const isStripe = x > 120 && x < 126 && y > 40 && y < 90
    if (isEye || isStripe) for (const plane of planesOf(picture)) plane[at] = 0.1
  }
  const whole = new Float32Array(side * side).fill(1)
  const eyes = eyesOf({ ...picture, alpha: whole }, whole, side / 100)
  expect(eyes.map(({ x, y }) => [Math.round(x), Math.round(y)])).toEqual([[61, 51]])
})

it('lays the country behind all, or where a window shows it', () => {
  const country: Part[] = [{ paint: () => Promise.reject(new Error('not painted here')) }]
  const order = (drawing: string) => partsOf(drawing, country).map(({ paint, kind }) => (paint ? 'country' : kind))
  expect(order('<path/><!--solid--><path/><!--flat-->')).toEqual(['country', undefined, 'body', undefined])
  expect(order('<path/><!--view--><path/>')).toEqual([undefined, 'country', undefined])
})
