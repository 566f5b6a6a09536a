/*
 * Runs the picture tools on small drawn pictures whose right answer is known from a formula, and
 * limits how far a result may lie from it. `drawn` paints a picture from a function of x and y,
 * and the same kind of function then says what a mask or colour should be at each pixel. Some
 * tests run the networks through the server's sessions; the tile and cancelling tests pass in
 * sessions that hand the input back, so that only the code around the network is measured.
 */
import { sessions } from '@server/generator/models/sessions'
import { describe, expect, test } from 'vitest'
import { deblurred, denoised } from '@/engine/vision/trained/detail'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { lightOf, lit } from '@/engine/vision/trained/light'
import { matted } from '@/engine/vision/trained/matting'
import { filledHoles, mainPieces, pieceAt } from '@/engine/vision/trained/pieces'
import { outlined } from '@/engine/vision/trained/roughMarks'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Studied } from '@/engine/vision/trained/studied'
import { seen } from '@/engine/vision/trained/tapModel'
import { thingAt } from '@/engine/vision/trained/tapped'
import type { Pixels } from '@/platform/codec'

type Colour = readonly [number, number, number]

/**
 * The colour fills three of every four values, and the fill with 255 leaves alpha opaque.
 * Fractions are rounded by the clamped array.
 */
function drawn(width: number, height: number, colourAt: (x: number, y: number) => Colour): Pixels {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let at = 0; at < width * height; at++) data.set(colourAt(at % width, Math.floor(at / width)), at * 4)
  return { width, height, data }
}

/**
 * Alpha is left out, and three quarters of the values are colours: a single pixel of 200, 100, 0
 * gives 300 / (4 * 0.75) = 100.
 */
const meanOf = ({ data }: Pixels): number => {
  let sum = 0
  for (let at = 0; at < data.length; at++) if (at % 4 < 3) sum += data[at]!
  return sum / (data.length * 0.75)
}

/** How far two pictures lie apart, mean per colour value. */
const apart = (one: Pixels, other: Pixels): number => {
  let sum = 0
  for (let at = 0; at < one.data.length; at++) sum += Math.abs(one.data[at]! - other.data[at]!)
  return sum / (one.data.length * 0.75)
}

describe('things in a picture', () => {
  const [width, height] = [420, 300]
  const ball = (x: number, y: number) => Math.hypot(x - 130, y - 150) < 60
  const box = (x: number, y: number) => Math.abs(x - 310) < 60 && Math.abs(y - 170) < 70
  const label = (x: number, y: number) => Math.abs(x - 310) < 25 && Math.abs(y - 180) < 20
  const picture = drawn(width, height, (x, y) => {
    if (ball(x, y)) return [200, 50 + x / 4, 40]
    if (label(x, y)) return [230, 225, 200]
    return box(x, y) ? [40, 70, 170] : [190 - y / 4, 200 - y / 4, 180 - y / 5]
  })
  // The mean error per pixel. No mask counts as an empty one, so a missed ball costs about 11310 /
  // 126000 = 0.09, far above the limit of 0.005. That limit allows 630 wrong pixels, less than a
  // ring two pixels wide around the ball.
  const offBy = (mask: Uint8ClampedArray | null, isInside: (x: number, y: number) => boolean) => {
    let off = 0
    for (let at = 0; at < width * height; at++)
      off += Math.abs((mask?.[at] ?? 0) / 255 - (isInside(at % width, Math.floor(at / width)) ? 1 : 0))
    return off / (width * height)
  }

  // Built by hand instead of by `study`: without heads and people `thingAt` finds nobody at the
  // place and goes by the readings of the tap alone.
  const look = async () =>
    ({
      picture,
      seenPicture: await seen(picture, sessions),
      heads: [],
      people: { people: [], nobody: new Uint8ClampedArray(width * height).fill(255) },
      models: { findBodies: async () => ({ width: 1, height: 1, data: new Float32Array(1) }) },
    }) as unknown as Studied

  test('a tap takes the whole thing under it to its very edge, and a second one the part', async () => {
    const all = await look()
    const at = (x: number, y: number, partOf?: number) =>
      thingAt({ x: x / width, y: y / height }, all, sessions, partOf)
    expect(offBy(await at(130, 150), ball)).toBeLessThan(0.005)
    // This place lies on the label, yet the whole box is expected.
    expect(offBy(await at(310, 180), box)).toBeLessThan(0.005)
    // The box covers 119 * 139 of 126000 pixels, about 0.13. Readings below 0.8 of that, 0.104,
    // count as parts, which lets the label with 0.015 through and keeps the box out.
    expect(offBy(await at(310, 180, 0.13), label)).toBeLessThan(0.005)
  })

  test('what was painted over roughly is lifted in its own outline, and anything else as it was painted', async () => {
    // The rough circle covers the whole ball: the centres lie 7.2 pixels apart, and 7.2 + 60 is
    // less than 68. Left as painted, it would be some 3200 pixels too large, five times what the
    // limit allows.
    const rough = (x: number, y: number) => Math.hypot(x - 136, y - 146) < 68
    // Only plain ground lies here. Its 2400 pixels are 0.019 of the picture, so dropping them
    // would fail the test too.
    const corner = (x: number, y: number) => x < 60 && y < 40
    const marked = Uint8ClampedArray.from({ length: width * height }, (_, at) => {
      const [x, y] = [at % width, Math.floor(at / width)]
      return rough(x, y) || corner(x, y) ? 255 : 0
    })
    const found = await outlined(marked, await look(), sessions)
    expect(offBy(found, (x, y) => ball(x, y) || corner(x, y))).toBeLessThan(0.005)
  })
})

test('pieces: the tapped one is kept, small gaps close, open and large ones stay', () => {
  const rows = ['.......#', '.####..#', '.#..#...', '.####...', '........']
  const shape = Uint8Array.from(rows.join(''), (sign) => (sign === '#' ? 1 : 0))
  const text = (values: Uint8Array) =>
    Array.from(values, (value) => (value ? '#' : '.'))
      .join('')
      .match(/.{8}/g)
  // The tap's x of 6.5 rounds down to the empty column 6, beside the bar, and the bar is still
  // what it gets.
  expect(text(pieceAt(shape, 8, 5, [{ x: 6.5, y: 0.5 }]))).toEqual([
    '.......#',
    '.......#',
    '........',
    '........',
    '........',
  ])
  // The gap in the ring is two pixels large: a limit of 2 closes it, a limit of 1 does not.
  expect(text(filledHoles(shape, 8, 5, 2))).toEqual(['.......#', '.####..#', '.####...', '.####...', '........'])
  expect(text(filledHoles(shape, 8, 5, 1))).toEqual(rows)
  expect(text(mainPieces(shape, 8, 5))).toEqual(rows)
})

describe('thin strands before another colour', () => {
  const [width, height] = [300, 240]
  // A dark block from which strands of three pixels stand out to the right, half of whose outermost pixels are ground.
  const shareAt = (x: number, y: number) => (x < 150 ? 1 : x < 185 && y % 12 < 3 ? (y % 12 === 1 ? 1 : 0.5) : 0)
  const hair: Colour = [60, 35, 20]
  const ground: Colour = [90, 190, 230]
  const mixed = (share: number) =>
    hair.map((value, at) => value * share + ground[at]! * (1 - share)) as unknown as Colour
  const picture = drawn(width, height, (x, y) => mixed(shareAt(x, y)))
  // A sum in whole pixels, not a mean, as it is only compared with another sum over the same
  // picture.
  const errorOf = (mask: Uint8ClampedArray) => {
    let sum = 0
    for (let at = 0; at < mask.length; at++)
      sum += Math.abs(mask[at]! / 255 - shareAt(at % width, Math.floor(at / width)))
    return sum
  }

  test('are found from a mask that ends before them', async () => {
    // Wrong in both directions: for eight columns it covers the ground between the strands, 1600
    // pixels in all, and it cuts off the other 27 columns of the strands, worth 1080. The result
    // has to bring these 2680 below 894.
    const block = Uint8ClampedArray.from({ length: width * height }, (_, at) => (at % width < 158 ? 255 : 0))
    expect(errorOf(await matted(picture, block, 80))).toBeLessThan(errorOf(block) / 3)
  })

  test.each([
    ['opens between curls', 1, 0],
    ['stays closed in cloth of its colour', 0, 255],
  ])('the ground %s', async (_, hair, expected) => {
    const isSpot = (x: number, y: number) => Math.hypot(x - 120, y - 120) < 9
    const spotted = drawn(width, height, (x, y) => (x < 150 && !isSpot(x, y) ? mixed(1) : ground))
    const whole = Uint8ClampedArray.from({ length: width * height }, (_, at) => (at % width < 150 ? 255 : 0))
    // Both cases use the same picture and mask, which covers the spot; this one value decides
    // whether the spot is opened. Here `hair` is the number from the table and hides the colour of
    // that name, which `mixed` still uses.
    const everywhere = { width: 1, height: 1, data: Float32Array.of(hair) }
    expect((await matted(spotted, whole, 40, undefined, everywhere))[120 * width + 120]).toBe(expected)
  })

  test('keep nothing of the old background', () => {
    const mask = Uint8ClampedArray.from(
      { length: width * height },
      (_, at) => shareAt(at % width, Math.floor(at / width)) * 255,
    )
    const { data } = cutOut(picture, mask, 20)
    // One pixel on the upper edge of a strand and one on the lower: 48 % 12 is 0 and 98 % 12 is 2,
    // so both are half ground.
    for (const [x, y] of [
      [170, 48],
      [175, 98],
    ] as const) {
      const at = (y * width + x) * 4
      // Half of 255 is 127.5, which the clamped array rounds to the even 128.
      expect(data[at + 3]).toBe(128)
      // The picture holds about 75, 112, 125 here. Green and blue lie 77 and 105 from the hair, so
      // a colour left as it was would fail.
      for (let channel = 0; channel < 3; channel++)
        expect(Math.abs(data[at + channel]! - hair[channel]!)).toBeLessThan(25)
    }
  })
})

test('a dark picture becomes lighter, as far as asked for', async () => {
  const dark = drawn(320, 200, (x, y) => [20 + x / 8, 18 + y / 8, 15 + (x + y) / 16])
  const field = await lightOf(dark, sessions)
  const [none, half, full] = [0, 0.5, 1].map((strength) => meanOf(lit(dark, field, strength))) as [
    number,
    number,
    number,
  ]
  // Strength 0 has to give the picture back as it was.
  expect(none).toBeCloseTo(meanOf(dark), 5)
  expect(full).toBeGreaterThan(none * 1.3)
  // With 0 digits the two may differ by less than 0.5, so half the strength has to give half the
  // gain to within half a level.
  expect(half - none).toBeCloseTo((full - none) / 2, 0)
})

describe('detail', () => {
  const stripes = drawn(300, 270, (x, y) => (((x >> 4) + (y >> 4)) % 2 ? [190, 160, 130] : [70, 80, 100]))

  test('noise goes, edges stay', async () => {
    const clean = drawn(200, 160, (x, y) =>
      Math.hypot(x - 90, y - 80) < 50 ? [190, 120 + y / 4, 90] : [60 + x / 4, 80, 110],
    )
    // A fixed seed gives the same noise in every run. The products stay far below 2 ** 53 and are
    // therefore exact.
    let seed = 7
    const random = () => {
      seed = (seed * 48_271) % 2_147_483_647
      return seed / 2_147_483_647 - 0.5
    }
    // The noise reaches 35 levels up or down. The clean colours lie between 60 and 190, so nothing
    // is clipped at 0 or 255, which would shift the mean.
    const noisy = { ...clean, data: clean.data.map((value, at) => (at % 4 < 3 ? value + random() * 70 : value)) }
    expect(apart(await denoised(noisy, sessions), clean)).toBeLessThan(apart(noisy, clean) / 2)
  })

  test('tiles leave no seams: a model that changes nothing gives the picture back, also when it is smaller than a tile', async () => {
    const same: Sessions =
      async () =>
      async ({ x }) => [x!.data.slice()]
    // Rounding to whole levels costs at most 0.5 per value, which the limit leaves room for.
    for (const picture of [stripes, drawn(90, 40, (x, y) => [x, y, 99]), drawn(700, 260, (x, y) => [x / 3, y, 99])])
      expect(apart(await deblurred(picture, same), picture)).toBeLessThan(0.6)
  })

  test('ends early when nobody wants it any more', async () => {
    const stop = new AbortController()
    let runs = 0
    const counting: Sessions =
      async () =>
      async ({ x }) => {
        // The second run still returns its result; the stop has to be noticed before a third one
        // starts, which is why the count below must stay at 2.
        if (++runs === 2) stop.abort()
        return [x!.data]
      }
    const large = drawn(700, 700, () => [9, 9, 9])
    await expect(deblurred(large, counting, { signal: stop.signal })).rejects.toMatchObject({ code: 'cancelled' })
    expect(runs).toBe(2)
  })
})
