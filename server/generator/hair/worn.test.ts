/*
 * Checks what is made up for skin and clothes behind hair, on a drawn person instead of a photo. A
 * function from place to colour describes that person, and `dressedIn` turns it into a picture
 * with masks and measures of the face. These go through `wornBehind`, whose pixels are compared
 * with the colours put in, or through `isPlain`. Pictures are built anew for each call, so the
 * cases share only constants.
 */
import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Head } from '@server/generator/hair/head'
import { isPlain, wornBehind } from '@server/generator/hair/worn'
import { type Colour, emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

const [width, height, size, middle, chin, top] = [240, 180, 50, 120, 60, 80]
const plane = (valueAt: (x: number, y: number) => number) =>
  Float32Array.from({ length: width * height }, (_, at) => valueAt(at % width, Math.floor(at / width)))
const none = plane(() => 0)
/**
 * Skin is told from clothes by identity: a colour function has to return this very `skin`, as a
 * new array with equal numbers would count as clothes.
 */
const [navy, red, skin] = [
  [0.08, 0.1, 0.2],
  [0.6, 0.1, 0.2],
  [0.8, 0.6, 0.5],
] as const satisfies Colour[]

/** Somebody in these colours, whose hair hides most of the left shoulder. */
function dressedIn(colourAt: (x: number, y: number) => Colour) {
  // Columns 67 to 97 lie 0.46 to 1.06 of the face's size beside the middle, within the 0.45 to 1.1
  // that `wornBehind` takes for a shoulder.
  const isHair = (x: number, y: number) => x > 66 && x < 98 && y > 20 && y < 130
  const isBody = (_: number, y: number) => y >= top
  const isSkin = (x: number, y: number) => colourAt(x, y) === skin
  const picture = emptyPicture(width, height)
  // Hair is black, so a pixel left as it was cannot pass for navy, red or skin.
  for (const [channel, values] of planesOf(picture).entries())
    values.set(plane((x, y) => (isHair(x, y) ? 0 : colourAt(x, y)[channel]!)))
  const centre = { x: middle, y: chin - size / 2 }
  const sides = new Map<number, number>([
    [place.leftSide, -size / 2],
    [place.rightSide, size / 2],
  ])
  const at = (index: number) => ({ ...centre, x: middle + (sides.get(index) ?? 0) })
  const axes = { right: { x: 1, y: 0 }, down: { x: 0, y: 1 } }
  const face = { size, centre, chin: { x: middle, y: chin }, at, ...axes } as unknown as FaceStudy
  const hole = plane((x, y) => (isHair(x, y) ? 1 : 0))
  const seen = (isStuff: typeof isHair) => plane((x, y) => (isBody(x, y) && !isHair(x, y) && isStuff(x, y) ? 1 : 0))
  const parts = { hair: hole, face: none, allSkin: seen(isSkin), clothes: seen((x, y) => !isSkin(x, y)) }
  const across = plane((x) => (x - middle) / size)
  const down = plane((_, y) => (y - centre.y) / size)
  // `chin` is on the scale of `down`: (60 - 35) / 50 = 0.5.
  const head = {
    picture,
    light: picture.red,
    face,
    parts,
    across,
    down,
    chin: 0.5,
    sides: [0.5, 0.5],
  } as unknown as Head
  const onBody = plane((x, y) => (isHair(x, y) && isBody(x, y) ? 1 : 0))
  return { head, hidden: { hole, onBody, outline: new Float32Array(width).fill(top) } }
}

/** What is thought of at a place behind the hair. */
function behindHair(colourAt: (x: number, y: number) => Colour, x: number, y: number): Colour {
  const { head, hidden } = dressedIn(colourAt)
  return planesOf(wornBehind(head, hidden)).map((values) => values[y * width + x]!) as unknown as Colour
}

// In the cardigan's case red lies right beside the hair, so navy at 76 can only come from the
// mirrored column, 2 * 120 - 76 = 164.
test.each<[string, Colour, (x: number, y: number) => Colour, [x: number, y: number]]>([
  ['a jumper goes on', red, (x) => (Math.abs(x - middle) < 12 ? skin : red), [82, 110]],
  ['a neckline runs on above it', skin, (_, y) => (y < 110 ? skin : red), [82, 95]],
  ['and below it', red, (_, y) => (y < 110 ? skin : red), [82, 125]],
  ['an open cardigan has its other half', navy, (x) => (x < 60 || x > middle + 20 ? navy : red), [76, 100]],
])('behind the hair %s', (_, expected, colourAt, [x, y]) => {
  // One digit allows a difference below 0.05; navy and red are told apart by their first channel,
  // 0.08 against 0.6.
  for (const [channel, value] of behindHair(colourAt, x, y).entries()) expect(value).toBeCloseTo(expected[channel]!, 1)
})

test('a knitted jumper is as rough behind the hair as beside it', () => {
  const knitted = (x: number, y: number): Colour => ((x + y) % 4 < 2 ? red : [0.5, 0.06, 0.15])
  const { head, hidden } = dressedIn(knitted)
  const worn = wornBehind(head, hidden)
  const roughness = (from: number) => {
    const row = worn.red.subarray(130 * width + from, 130 * width + from + 20)
    // Stripes are two pixels wide, so a pixel is compared with one of the other colour; the last
    // two have no partner and add nothing.
    return row.reduce((sum, value, at) => sum + Math.abs(value - (row[at + 2] ?? value)), 0)
  }
  const [behind, beside] = [roughness(72), roughness(150)]
  expect(behind / beside).toBeGreaterThan(0.4)
  expect(behind / beside).toBeLessThan(1.6)
})

test('prints that hair hides would be made up, plain clothes not', () => {
  // Gives true for plain clothes, just as `isPlain` does.
  const isPrinted = (colourAt: (x: number, y: number) => Colour) => {
    const { head, hidden } = dressedIn(colourAt)
    return isPlain(head, hidden)
  }
  expect(isPrinted(() => red)).toBe(true)
  // Shifting by 4 makes squares of 16 pixels, whose edges count as seams.
  expect(isPrinted((x, y) => (((x >> 4) + (y >> 4)) % 2 ? red : navy))).toBe(false)
})
