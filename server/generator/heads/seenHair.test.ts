/*
 * Checks where hair and beards come to lie on a modelled head, with drawn shapes in place of a
 * photo. A shape is a yes-or-no function of x and y: `growth` turns it into a mask of cells, `own`
 * wraps that as hair without a hat, and `grown` sends it through `intoPhoto` and `seenHair`. The
 * expectations then ask `covers` how much hair there is at chosen places, or measure the points of
 * the meshes. One head and one tone serve hair and beards alike, and the seed stays 1.
 */
import { canon } from '@server/generator/characters/face'
import { columns, type Growth, placeOf, rows } from '@server/generator/characters/growth'
import type { OwnHair } from '@server/generator/characters/ownHair'
import { intoPhoto } from '@server/generator/heads/cells'
import type { HairForm } from '@server/generator/heads/hairstyle'
import { likenessOf } from '@server/generator/heads/likeness'
import { sculptureOf } from '@server/generator/heads/sculpture'
import { seenBeard } from '@server/generator/heads/seenBeard'
import { seenHair } from '@server/generator/heads/seenHair'
import type { Mesh } from '@server/generator/render/mesh'
import { describe, expect, it } from 'vitest'

type Area = (x: number, y: number) => boolean

const growth = (isIn: Area): Required<Growth> => {
  const cover = Float32Array.from({ length: columns * rows }, (_, at) => (isIn(...placeOf(at)) ? 1 : 0))
  // Even tone: light tells nothing of locks here, so the shape alone makes the difference. The
  // three colours share this one array.
  const tone = new Float32Array(cover.length).fill(0.5)
  return { cover, tone, colours: [tone, tone, tone] }
}
/**
 * The upper part of an oval around (0, 4.5), cut off at y 8. It ends at 4.5 + 9.7 = 14.2.
 */
const cap: Area = (x, y) => y > 8 && Math.hypot(x / 8.8, (y - 4.5) / 9.7) < 1
const own = (hair: Area): OwnHair => ({
  ...{ hair: growth(hair), hat: null, brimmed: null, isHidden: false },
  straight: canon.points,
})
const head = sculptureOf(
  likenessOf(
    canon.points.map(() => [0, 0, 0]),
    true,
  ),
  { grown: 1, strong: 0.9, old: 0 },
)
/**
 * The green of `light`, 0.12, is above the 0.09 under which `seenHair` may choose ropes, so hair
 * here is strands or coils.
 */
const tone = { dark: [0.05, 0.03, 0.02], light: [0.2, 0.12, 0.08] } as const
const usual: HairForm = {
  ...{ style: 'long', length: 1, part: 0, straight: 0.85, volume: 0.3, high: 0.44 },
  edge: Array(13).fill(0.35),
}

/**
 * Points lie flat as x, y, z after each other; this cuts them into triples.
 */
const placesOf = (meshes: readonly Mesh[]) =>
  meshes.flatMap(({ points }) =>
    Array.from({ length: points.length / 3 }, (_, at) => [...points.subarray(at * 3, at * 3 + 3)]),
  ) as [number, number, number][]

describe('hair as a photo shows it', () => {
  const grown = (area: Area, form: Partial<HairForm> = {}, hangs = 0, leans = 0) => {
    const seen = own(area)
    // A new array, because `own` hands out `canon.points` itself and other tests need it upright.
    // With a shear of 0.4, two points above each other drift apart by more than the 0.3 of their
    // height at which `tipsOf` takes a head as leaning.
    if (leans) seen.straight = seen.straight.map(([x, y, z]) => [x + leans * y, y, z])
    // A `top` of 99 lies above all hair, and being over 50 it also switches off the test for a
    // hat's rim.
    const look = { form: { ...usual, ...form }, isMan: false, top: 99, seed: 1 }
    return seenHair(seen, intoPhoto(seen, head, hangs), head, tone, look)
  }
  // Two strips beside the face, from `low` up to 9. They overlap the cap between 8 and 9, so all
  // of it hangs together as one piece.
  const curtains =
    (low: number): Area =>
    (x, y) =>
      cap(x, y) || (Math.abs(x) > 6.5 && Math.abs(x) < 9.5 && y < 9 && y > low)

  it('ends on the chest of a short body, not at its knees', () => {
    const lowest = (hangs: number) =>
      placesOf(grown(curtains(-22), {}, hangs).meshes).reduce((least, [, y]) => Math.min(least, y), 0)
    expect(lowest(0)).toBeLessThan(head.chin - 9)
    expect(lowest(0.15)).toBeGreaterThan(head.chin - 8.5)
  })

  it('hangs neither before the eyes nor the mouth, even where it does in the photo', () => {
    const { covers } = grown((x, y) => curtains(-15)(x, y) || (x > 1 && x < 8 && y > -8 && y < 9))
    const { eye, mouth } = head
    expect(covers(eye.centre[0], eye.centre[1])).toBeLessThan(0.1)
    expect(covers(1.5, mouth.line(1.5))).toBeLessThan(0.1)
    // 8 / 5.9 is 1.36, beyond the 1.04 where the oval kept free before the face ends, so the hair
    // of the photo must stay here.
    expect(covers(8, -3)).toBeGreaterThan(0.5)
  })

  it('falls along both cheeks of a head that leans, where it hung aside and out of the photo', () => {
    const aside: Area = (x, y) => cap(x, y) || (Math.abs(x) > 6 && Math.abs(x) < 17 && y < 8 && y > -7)
    const { covers } = grown(aside, {}, 0, 0.4)
    // The shape stops at y -7, so hair at -11 has to come from letting it fall.
    expect([-8, 8].map((x) => covers(x, -11) > 0.5)).toEqual([true, true])
    expect([-13, 13].map((x) => covers(x, -2) > 0.5)).toEqual([false, false])
  })

  it('hangs on both sides where a hand hides one of them', () => {
    const { covers } = grown((x, y) => cap(x, y) || (x > 6.5 && x < 9.5 && y < 9 && y > -15))
    // Below the cap the shape has nothing at negative x: what covers this place was filled in.
    expect(covers(-8, -4)).toBeGreaterThan(0.5)
  })

  it('is a ball of curls, without the corners and bays of the photo', () => {
    const ball: Area = (x, y) => y > -3 && Math.hypot(x, y - 5) < 14 && Math.hypot(x / 7, (y - 1) / 8) > 1
    const horn: Area = (x, y) => x > 7 && x < 12 && y > 12 && y < 21
    const bay: Area = (x, y) => x < -8 && y > 6 && y < 10
    // With `straight` at 0.35 `curlOf` gives 1, which chooses the outline for curls.
    const form = { style: 'curls', length: -0.4, straight: 0.35, volume: 0.8 } as const
    const { covers } = grown((x, y) => (ball(x, y) && !bay(x, y)) || horn(x, y), form)
    // (-10, 8) lies in the bay and must be filled; (10.5, 19) is 17.5 from the middle of a ball of
    // 14, so it belongs to the horn and must go.
    expect(covers(-10, 8)).toBeGreaterThan(0.8)
    expect(covers(10.5, 19)).toBeLessThan(0.1)
  })
})

it('lays a full beard close on jaw and cheeks, and leaves the lips free', () => {
  const beard = seenBeard(head, tone, { parts: { lip: 1, chin: 1, cheeks: 1 }, below: 0, thick: 0.9 }, 1)
  const { mouth, chin } = head
  expect(beard.covers(0, chin + 1)).toBeGreaterThan(0.8)
  expect(beard.covers(0, mouth.line(0) - 0.2)).toBeLessThan(0.2)
  // Points at or below the chin count as 0, which leaves them to the last expectation.
  const away = placesOf(beard.meshes).map(([x, y, z]) => (y > chin ? head.skull(x, y, z) : 0))
  expect(Math.max(...away)).toBeLessThan(2.7)
  expect(Math.min(...placesOf(beard.meshes).map(([, y]) => y))).toBeGreaterThan(chin - 2)
})

it.each([
  ['a moustache', { lip: 1, chin: 0, cheeks: 0 }],
  ['a goatee', { lip: 0, chin: 1, cheeks: 0 }],
  ['a chin curtain', { lip: 0, chin: 1, cheeks: 1 }],
])('shaves what %s leaves free', (_, parts) => {
  const { covers } = seenBeard(head, tone, { parts, below: -0.8, thick: 0.1 }, 1)
  const { mouth, nose, chin } = head
  // In the order of `parts`: lip, chin, cheeks. Rounded at 0.5 to 0 or 1, the values can be
  // compared with the parts directly.
  const seen = [covers(0, (nose + mouth.line(0)) / 2 - 0.1), covers(0, chin + 1), covers(5.6, chin + 4)]
  expect(seen.map((value) => Number(value > 0.5))).toEqual([parts.lip, parts.chin, parts.cheeks])
})
