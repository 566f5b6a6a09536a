import { canon } from '@server/generator/characters/face'
import { headWearOf } from '@server/generator/faces/appearance'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { faceStudy } from '@server/generator/faces/study'
import { hasBall, hasFringe, standsUp } from '@server/generator/heads/hairstyle'
import { emptyPicture, type Values } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

/** A head seen from the front, ten pixels a centimetre. */
const [width, height] = [400, 480]
const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [200 + x * 10, 240 - y * 10, -z * 10])))
const picture = emptyPicture(width, height, [0.3, 0.2, 0.1])

type Area = (x: number, y: number) => boolean
const maskOf = (isIn: Area): Values =>
  Float32Array.from({ length: width * height }, (_, at) =>
    isIn(((at % width) - 200) / 10, (240 - Math.floor(at / width)) / 10) ? 1 : 0,
  )
const cap: Area = (x, y) => y > 8 && Math.hypot(x, y - 4) < 10

it.each<[string, Area, 'quiff' | 'bun' | null]>([
  ['a quiff', (x, y) => cap(x, y) || (Math.abs(x) < 9 && y > 8 && y < 20), 'quiff'],
  ['a knot on top', (x, y) => cap(x, y) || Math.hypot(x, y - 16) < 4, 'bun'],
  ['a small knot aside', (x, y) => cap(x, y) || Math.hypot(x - 3, y - 15) < 3, 'bun'],
  ['hair that is combed flat', cap, null],
  [
    'wide hair that hangs as well',
    (x, y) => y > -12 && y < 20 && Math.hypot(x / 7, y / 8) > 1 && Math.abs(x) < 14,
    null,
  ],
])('tells a quiff over short sides from a bun: %s', (_, hair, kind) => {
  const mask = maskOf(hair)
  const person = maskOf((x, y) => hair(x, y) || Math.hypot(x / 8, y / 10) < 1)
  expect({ stands: standsUp(picture, face, mask), ball: hasBall({ picture, person }, face, mask) }).toEqual({
    stands: kind === 'quiff',
    ball: kind === 'bun',
  })
})

it.each<[string, Area, boolean]>([
  ['a woolly hat', (x, y) => cap(x, y) && y > 8, true],
  [
    'headphones',
    (x, y) => (y > 2 && Math.abs(Math.hypot(x, y - 3) - 12) < 2) || Math.hypot(Math.abs(x) - 10, y) < 3,
    false,
  ],
])('knows whether %s is a hat', (_, worn, isHat) => {
  const things = maskOf(worn)
  const hair = maskOf((x, y) => cap(x, y) && !worn(x, y))
  const none = maskOf(() => false)
  const person = maskOf((x, y) => worn(x, y) || cap(x, y) || Math.hypot(x / 8, y / 10) < 1)
  const inner = maskOf((x, y) => Math.hypot(x / 8, y / 10) < 1 && !cap(x, y))
  const parts = { things, hair, allSkin: inner, face: inner, skin: inner, clothes: none } as unknown as SeenParts
  const study = { picture, person, light: none, faces: [face] }
  expect(headWearOf(study, face, parts).hat !== null).toBe(isHat)
})

it.each([
  ['all over the forehead', [0.15, 0.14, 0.16, 0.27, 0.2, 0.16, 0.13, 0.16, 0.15], true],
  ['from one side of it', [0.29, 0.27, 0.23, 0.15, 0.04, 0, 0, 0, 0], false],
  ['beside it', [0.38, 0.41, 0.43, 0.45, 0.45, 0.45, 0.43, 0.4, 0.37], false],
])('knows whether hair that hangs %s is a fringe', (_, edge, isFringe) => {
  expect(hasFringe({ edge })).toBe(isFringe)
})
