/*
 * Tests how a garment is found in a picture and how it is given new cloth. One real photo is
 * studied once before the tests, and those that look at the dress in it share the result without
 * writing to it. The others build small pictures in memory, where the right answer is known for
 * each pixel, and call one step on its own: the soft mask, the light, the choice among layers or
 * the removal of bright things. Results are read at a few chosen places, mostly as rounded shares
 * or with a margin.
 */
import { mainFace, type Study, studied } from '@server/generator/faces/study'
import { withoutBrightThings } from '@server/generator/people/brightThings'
import { dressed } from '@server/generator/people/cloth'
import { shareOfCloth } from '@server/generator/people/edges'
import { lightOn } from '@server/generator/people/folds'
import { lightOnForm } from '@server/generator/people/form'
import { type Garment, garmentOf } from '@server/generator/people/garment'
import { type Meant, shapeOf } from '@server/generator/people/shape'
import {
  type Colour,
  emptyPicture,
  fromPixels,
  type Picture,
  planesOf,
  type Values,
} from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { beforeAll, describe, expect, it } from 'vitest'
import { mix } from '@/platform/numbers'

/** A woman in a green dress, with long hair over it and a neighbour who is cut off, in 448 × 700 pixels. */
const photo = 'node_modules/@vladmandic/face-api/demo/sample6.jpg'

/**
 * Filled in before the first test runs, but after the tables of `it.each` have been read, so those
 * tables must not use them.
 */
let study: Study
let dress: Garment
/** How much of each pixel of the photo is the dress. */
let share: Values

/**
 * Cuts from a fixed corner of the photo and shrinks to 0.7, so places in the tests are pixels
 * after shrinking: 640 × 1000 becomes 448 × 700. A smaller cut keeps the same top left corner, so
 * a place that is still inside it has the same coordinates.
 */
async function studiedPart(width: number, height: number): Promise<Study> {
  const { data, info } = await sharp(photo)
    .extract({ left: 100, top: 280, width, height })
    .resize(Math.round(width * 0.7))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  return studied(fromPixels({ ...info, data: new Uint8ClampedArray(data) }))
}

beforeAll(async () => {
  study = await studiedPart(640, 1000)
  dress = (await garmentOf(study, mainFace(study)!))!
  const { area, mask } = dress
  // The mask of the garment covers only its own area, so its rows are copied to where they lie in
  // the whole photo. What is outside that area keeps the 0 of a new array and counts as no cloth.
  share = new Float32Array(study.picture.red.length)
  for (let row = 0; row < area.height; row++)
    share.set(mask.subarray(row * area.width, (row + 1) * area.width), (row + area.y) * study.picture.width + area.x)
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
  // With 0 digits `toBeCloseTo` allows a difference of less than 0.5, so this asks only on which
  // side of one half a share lies: 0.7 passes for 1, 0.3 for 0.
  expect(share[y * study.picture.width + x]).toBeCloseTo(expected, 0)
})

it('takes bare shoulders for no clothes', async () => {
  // 440 × 620 shrinks to 308 × 434, which ends above the neckline tested at row 490, so no dress
  // is left in the picture.
  const portrait = await studiedPart(440, 620)
  expect(await garmentOf(portrait, mainFace(portrait)!)).toBeNull()
})

describe('new cloth', () => {
  const worn = (colour: Colour, more = {}) => dressed(study.picture, dress, { colour, ...more })
  // Measures only pixels that are almost wholly cloth, as those at the edge still hold some of
  // what lies behind. `folds` is the standard deviation divided by the mean, so that black and
  // white cloth can be held to one limit: 0.04 means a spread of 0.004 around 0.1, but of 0.036
  // around 0.9.
  const brightness = ({ red, green, blue }: Picture) => {
    const values = [...share.keys()]
      .filter((at) => share[at]! > 0.95)
      .map((at) => (red[at]! + green[at]! + blue[at]!) / 3)
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length
    return {
      mean,
      folds: Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length) / mean,
    }
  }

  it('is as white or black as it was asked for, with the folds of the old', async () => {
    const [white, black] = [brightness(await worn([0.93, 0.92, 0.9])), brightness(await worn([0.1, 0.1, 0.1]))]
    // Light and shade move the mean away from the colour asked for, here about 0.92 and 0.1, so
    // each limit leaves room for them.
    expect([white.mean > 0.7, black.mean < 0.16]).toEqual([true, true])
    expect(Math.min(white.folds, black.folds)).toBeGreaterThan(0.04)
  })

  it('leaves every other pixel alone', async () => {
    const { red } = await worn([0.7, 0.1, 0.1], { fabric: 'knit', pattern: 'dots' })
    // Exact equality works because `dressed` paints on a copy and skips pixels with hardly any
    // share. Those at the edge, with a share between 0 and 1, may change and are not looked at.
    expect(red.findIndex((value, at) => share[at] === 0 && value !== study.picture.red[at])).toBe(-1)
  })
})

it('finds a red jumper between strands of dark hair, and leaves the hair alone', async () => {
  const [width, height, unit] = [120, 120, 100]
  const [cloth, hair] = [
    [0.8, 0.1, 0.15],
    [0.16, 0.11, 0.09],
  ] as const
  // Hair above; from there locks hang over the jumper, which is seen in every second column of four pixels.
  const shareAt = (at: number) => {
    // Between rows 50 and 70 the columns go by eights, four of hair and then four of jumper: 58 %
    // 8 is 2, a lock, and 62 % 8 is 6, a gap.
    const [x, y] = [at % width, Math.floor(at / width)]
    return y < 50 ? 0 : y < 70 && x % 8 < 4 ? 0 : 1
  }
  const plane = (index: number) =>
    Float32Array.from({ length: width * height }, (_, at) => (shareAt(at) ? cloth[index]! : hair[index]!))
  const part = { width, height, red: plane(0), green: plane(1), blue: plane(2) }
  // The hair mask takes in all rows above 70, gaps and all, and the rough cloth begins only below
  // it. The gap at row 62 can therefore be won back only from the picture itself.
  const isHair = part.red.map((_, at) => (at < 70 * width ? 1 : 0))
  const nothing = new Float32Array(isHair.length)
  const around = { person: nothing.map(() => 1), skin: nothing, hair: isHair }
  const rough = isHair.map((value) => 1 - value)
  const share = await shareOfCloth(part, rough, around, { unit, chin: { x: 60, y: 0 } })
  const at = (x: number, y: number) => Math.round(share[y * width + x]!)
  expect({ gap: at(62, 62), lock: at(58, 62), hair: at(62, 30), jumper: at(58, 100) }).toEqual({
    gap: 1,
    lock: 0,
    hair: 0,
    jumper: 1,
  })
})

it('takes a green lining in a blue shirt for no light on it', () => {
  const [side, unit] = [120, 100]
  const shirt = emptyPicture(side, side, [0.06, 0.08, 0.16])
  // Both places lie in row 60, one in the middle of the lining and one 45 pixels to the left, well
  // outside its radius of 12.
  const [lining, shirtAt] = [60 * side + 60, 60 * side + 15]
  for (let at = 0; at < shirt.red.length; at++)
    if (Math.hypot((at % side) - 60, Math.floor(at / side) - 60) < 12)
      for (const [index, plane] of planesOf(shirt).entries()) plane[at] = [0.1, 0.6, 0.15][index]!
  // By its mean the lining is nearly three times as bright as the shirt, 0.28 to 0.1, so
  // brightness taken as light would set the two far apart.
  const light = lightOn(shirt, new Float32Array(side * side).fill(1), unit)
  expect(Math.abs(light[lining]! - light[shirtAt]!)).toBeLessThan(0.2)
})

it('keeps a print in tones of the new colour', async () => {
  const [side, size] = [120, 100]
  const area = { x: 0, y: 0, width: side, height: side }
  const mask = new Float32Array(side * side).fill(1)
  const isDark = (at: number) => (at % side) % 24 < 12
  const shirt = emptyPicture(side, side)
  for (const [index, plane] of planesOf(shirt).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = (isDark(at) ? [0.1, 0.2, 0.5] : [0.9, 0.9, 0.85])[index]!
  const wearer = { size, centre: { x: 60, y: 0 }, chin: { x: 60, y: 0 } }
  // No form and an exposure of 1 leave the stripes as the only thing that can make the light
  // differ from place to place.
  const garment = { area, mask, light: lightOn(shirt, mask, size), form: mask.map(() => 0), wearer, exposure: 1 }
  const { red, blue } = await dressed(shirt, garment, { colour: [0.72, 0.12, 0.18] })
  // Each is the middle of a stripe 12 pixels wide: 54 % 24 is 6, a dark one, and 66 % 24 is 18, a
  // bright one.
  const [dark, bright] = [60 * side + 54, 60 * side + 66]
  expect(red[bright]! - red[dark]!).toBeGreaterThan(0.05)
  // The colour asked for has a quarter as much blue as red. In the old dark stripe blue was five
  // times the red, so any of it that stayed would show here.
  expect(Math.max(blue[dark]! / red[dark]!, blue[bright]! / red[bright]!)).toBeLessThan(0.5)
})

it('gives a black jumper that becomes yellow the round form of the body', async () => {
  const [side, size] = [200, 60]
  // The cloth is a band from column 41 to 159 of one even black, without folds. Differences across
  // it have to come from `form`, which `dressed` counts in full for a change as great as that from
  // black to yellow.
  const mask = Float32Array.from({ length: side * side }, (_, at) => (Math.abs((at % side) - 100) < 60 ? 1 : 0))
  const black = emptyPicture(side, side)
  for (const plane of planesOf(black)) plane.set(mask.map((value) => mix(0.6, 0.05, value)))
  const garment = {
    ...{ area: { x: 0, y: 0, width: side, height: side }, mask, light: lightOn(black, mask, size), exposure: 1 },
    ...{ wearer: { size, centre: { x: 100, y: 0 }, chin: { x: 100, y: 0 } } },
    form: lightOnForm(mask, side, side, size, 0.6),
  }
  const { green } = await dressed(black, garment, { colour: [0.89, 0.69, 0.23] })
  // The outer two lie five pixels inside the edges of the band. The left one must be darker than
  // both others, so shading that is the same on both sides would fail.
  const [left, middle, right] = [46, 100, 154].map((x) => green[100 * side + x]!) as [number, number, number]
  expect([middle - left > 0.1, right - left > 0.05]).toEqual([true, true])
})

it('takes a soft edge for soft, so that no rim of the old colour stays', async () => {
  const [side, unit] = [120, 100]
  const [cloth, wall] = [
    [0.7, 0.05, 0.15],
    [0.5, 0.52, 0.55],
  ] as const
  // The share rises from 0 at column 56 to 1 at column 64, which makes it 0.25 at column 58 and
  // 0.375 at 59.
  const shareAt = (at: number) => Math.min(1, Math.max(0, ((at % side) - 56) / 8))
  const part = emptyPicture(side, side)
  for (const [index, plane] of planesOf(part).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = mix(wall[index]!, cloth[index]!, shareAt(at))
  const nothing = new Float32Array(side * side)
  // Starts at column 61, so all three places checked below lie outside it. A mask that stayed this
  // hard would be wrong by 0.375 at column 59, more than the 0.15 allowed.
  const rough = nothing.map((_, at) => (shareAt(at) > 0.5 ? 1 : 0))
  const around = { person: rough, skin: nothing, hair: nothing }
  const share = await shareOfCloth(part, rough, around, { unit, chin: { x: 60, y: 0 } })
  const beside = [40, 58, 59].map((x) => share[60 * side + x]! - shareAt(60 * side + x))
  expect(Math.max(...beside.map(Math.abs))).toBeLessThan(0.15)
})

/** What the tap model says of a figure of 120 × 120 places, and what a garment found there is made of. */
function shapeAmong(
  colourAt: (at: number) => Colour,
  worn: Values,
  hair: Values,
  readings: [Values, number][],
  meant: Meant = {},
) {
  const [side, unit, chin] = [120, 30, { x: 60, y: 20 }]
  const picture = emptyPicture(side, side)
  for (const [index, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = colourAt(at)[index]!
  const nothing = new Float32Array(side * side)
  // Hair counts as part of the body but not of what is worn, so a test can let it cover or part a
  // garment.
  const body = worn.map((value, at) => Math.max(value, hair[at]!))
  const tapped = {
    ...{ box: { x: 0, y: 0, width: side, height: side }, part: picture, width: side, height: side, scale: 1 },
    ...{ unit, chin, body, clothes: worn, worn, skin: nothing, hair, taps: 16 },
    readings: readings.map(([inside, votes]) => ({
      ...{ inside: Uint8Array.from(inside), size: inside.reduce((sum, value) => sum + value, 0) },
      ...{ worth: 0.95, cloth: 1, votes },
    })),
  }
  const wearer = { size: unit, centre: { x: 60, y: 5 }, chin }
  // The `!` only quiets the type: were no shape found, the test would fail where it reads a place.
  return shapeOf(tapped, { picture, faces: [], person: body, light: nothing }, wearer, meant)!
}

/** Those of 120 × 120 places that lie below the neck, so far right of the middle. */
const below = (from: number, to: number) =>
  Float32Array.from({ length: 120 * 120 }, (_, at) => {
    // Columns are counted from the middle, with `from` included and `to` not: `below(-44, 45)`
    // covers columns 16 to 104. `below(0, 0)` is empty and stands for no hair.
    const right = (at % 120) - 60
    return at >= 30 * 120 && right >= from && right < to ? 1 : 0
  })

it.each([
  ['by taps on its halves', [16, 0, 4]],
  ['by its colour alone', [16, 0, 0]],
  ['though most taps meant the shirt', [0, 16, 4]],
])('tells an open jacket from the shirt below it: %s', (_, [all = 0, inner = 0, halves = 0]) => {
  // The three parts meet without a gap or an overlap and together make up the whole.
  const [whole, left, shirt, right] = [below(-44, 45), below(-44, -11), below(-11, 12), below(12, 45)]
  const colourAt = (at: number): Colour =>
    shirt[at] ? [0.75, 0.75, 0.75] : whole[at] ? [0.15, 0.25, 0.5] : [0.5, 0.6, 0.5]
  const votes: [Values, number][] = [
    [whole, all],
    [shirt, inner],
    [left, halves],
    [right, halves],
  ]
  // Readings without votes are dropped, so in the second case only the one of the whole is left
  // and nothing but colour can part the shirt from the jacket.
  const shape = shapeAmong(
    colourAt,
    whole,
    below(0, 0),
    votes.filter(([, count]) => count),
  )
  // Row 80 is read in the shirt, then in the left and the right half. With nothing said of a layer
  // the jacket is meant, even where the shirt has 16 votes and each half only 4.
  expect([60, 30, 90].map((x) => shape[80 * 120 + x])).toEqual([0, 1, 1])
})

it('finds the shirt in a jacket, without the tie on it', () => {
  const [suit, shirt, tie] = [below(-44, 45), below(-14, 15), below(-3, 4)]
  const colourAt = (at: number): Colour =>
    tie[at] ? [0.5, 0.1, 0.1] : shirt[at] ? [0.9, 0.9, 0.92] : suit[at] ? [0.15, 0.16, 0.2] : [0.5, 0.6, 0.5]
  const shape = shapeAmong(colourAt, suit, below(0, 0), [[suit, 16]], { layer: 'inner' })
  // The tie at column 60 must be left out while the shirt on both sides of it is kept; the last
  // two places lie on the suit.
  expect([60, 50, 70, 30, 90].map((x) => shape[80 * 120 + x])).toEqual([0, 1, 1, 0, 0])
})

it('tells a dark green shirt from the jeans jacket over it, which one tap takes for one thing', () => {
  const [whole, shirt] = [below(-44, 45), below(-14, 15)]
  const colourAt = (at: number): Colour =>
    shirt[at] ? [0.15, 0.21, 0.17] : whole[at] ? [0.2, 0.29, 0.38] : [0.5, 0.6, 0.5]
  const [jacket, inner] = [{}, { layer: 'inner' } as const].map((meant) =>
    shapeAmong(colourAt, whole, below(0, 0), [[whole, 16]], meant),
  )
  // The same picture and the same single reading are used twice, and the two answers must be
  // opposite at each place.
  expect([30, 60, 90].map((x) => jacket![80 * 120 + x])).toEqual([1, 0, 1])
  expect([30, 60, 90].map((x) => inner![80 * 120 + x])).toEqual([0, 1, 0])
})

it.each([{}, { layer: 'inner' } as const])(
  'takes an orange shirt with sun on its shoulder for one thing: %o',
  (meant) => {
    const worn = below(-40, 41)
    // The sunny patch ends at column 45 and row 75, so in row 60 the first place read is in the
    // sun and the other two are not. Asking for the inner layer must not split the shirt there
    // either.
    const isSunny = (at: number) => at % 120 < 45 && at < 75 * 120
    const colourAt = (at: number): Colour =>
      !worn[at] ? [0.5, 0.75, 0.8] : isSunny(at) ? [0.98, 0.6, 0.22] : [0.88, 0.3, 0.05]
    const shape = shapeAmong(colourAt, worn, below(0, 0), [[worn, 16]], meant)
    expect([30, 60, 90].map((x) => shape[60 * 120 + x])).toEqual([1, 1, 1])
  },
)

it('leaves beads on a blouse alone, but no part of it that lies in the shade', () => {
  const worn = below(-44, 45)
  const isBead = (x: number, y: number) => Math.abs(x) < 12 && y >= 50 && y < 58
  const colourAt = (at: number): Colour => {
    const [x, y] = [(at % 120) - 60, Math.floor(at / 120)]
    if (!worn[at]) return [0.7, 0.7, 0.7]
    // Light falls off smoothly around column 40 instead of at a hard edge. At column 25 only about
    // 0.02 of it is left, so green is 0.09 there against 0.58 at column 90.
    const light = 1 / (1 + Math.exp(-(x + 20) / 4))
    return isBead(x, y) ? [0.85, 0.65, 0.2] : [0.1 * light + 0.03, 0.5 * light + 0.08, 0.55 * light + 0.08]
  }
  const shape = shapeAmong(colourAt, worn, below(0, 0), [[worn, 16]])
  const places = { beads: [60, 54], lit: [90, 80], shade: [25, 80] }
  const found = Object.entries(places).map(([name, [x, y]]) => [name, shape[y! * 120 + x!]])
  expect(Object.fromEntries(found)).toEqual({ beads: 0, lit: 1, shade: 1 })
})

it.each([{}, { layer: 'inner' } as const])(
  'takes a striped blouse for one garment, though braids part it: %o',
  (meant) => {
    const [left, middle, right] = [below(-50, -25), below(-15, 15), below(25, 50)]
    const stripes: Colour[] = [
      [0.9, 0.1, 0.1],
      [0.95, 0.95, 0.9],
      [0.1, 0.2, 0.8],
      [0.95, 0.8, 0.1],
    ]
    const worn = middle.map((value, at) => value + left[at]! + right[at]!)
    // What lies between the three strips is hair: columns 35 to 44 and 75 to 84.
    const hair = below(-50, 50).map((value, at) => value - worn[at]!)
    const colourAt = (at: number): Colour =>
      worn[at] ? stripes[Math.floor(at / 120 / 6) % 4]! : hair[at] ? [0.06, 0.05, 0.05] : [0, 0.7, 0.6]
    // On the right the model saw no more than one blue stripe.
    const stripe = right.map((value, at) => (Math.floor(at / 120 / 6) === 10 ? value : 0))
    // The right strip has votes only for rows 60 to 65, but is read at row 80 in a stripe of
    // another colour. It is found only if the stripes are taken for one garment.
    const votes: [Values, number][] = [
      [middle, 8],
      [left, 4],
      [stripe, 3],
    ]
    const shape = shapeAmong(colourAt, worn, hair, votes, meant)
    // Column 40 is a braid and must stay out although there is cloth on both sides of it.
    expect([20, 60, 100, 40].map((x) => shape[80 * 120 + x])).toEqual([1, 1, 1, 0])
  },
)

it('leaves a cable and a gap out of a dark shirt, but not the sun on it', () => {
  const [side, unit] = [200, 100]
  const at = (x: number, y: number) => y * side + x
  const isCable = (x: number) => x >= 60 && x < 63
  const isGap = (x: number, y: number) => Math.hypot(x - 100, y - 160) < 9
  const shirt = emptyPicture(side, side)
  for (const plane of planesOf(shirt))
    for (let y = 0; y < side; y++)
      for (let x = 0; x < side; x++) plane[at(x, y)] = isCable(x) ? 0.8 : isGap(x, y) ? 0.9 : x > 175 ? 0.4 : 0.12
  const mask = withoutBrightThings(shirt, new Float32Array(side * side).fill(1), unit, 80)
  // The sun is more than three times as bright as the shirt, 0.4 to 0.12, so brightness alone must
  // not take a place out. `edge` is the second column of the sun, where the jump in brightness is
  // close by.
  const shares = { cable: at(61, 80), gap: at(100, 160), shade: at(30, 80), sun: at(190, 80), edge: at(177, 80) }
  const rounded = Object.entries(shares).map(([name, place]) => [name, Math.round(mask[place]!)])
  expect(Object.fromEntries(rounded)).toEqual({ cable: 0, gap: 0, shade: 1, sun: 1, edge: 1 })
})
