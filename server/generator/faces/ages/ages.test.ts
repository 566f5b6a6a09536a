/*
 * Checks ageing on the demo photos of an installed package by measuring pixels instead of
 * comparing stored pictures. Small patches of hair, forehead or chin are averaged before and
 * after, and the face is in part searched or judged again in the result. Where a test depends on
 * how old the person looks, the impression is mocked on the prototype of KnownPerson, which
 * reaches instances created inside the tested code. The tests of `stepFor` are plain arithmetic
 * and need no picture.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { aged, agedIn, stepFor } from '@server/generator/faces/ages/ages'
import { impressionOf } from '@server/generator/faces/impression'
import { KnownPerson, personIn } from '@server/generator/faces/knownPerson'
import { headsIn, mainFace, studied } from '@server/generator/faces/study'
import { greyOf } from '@server/generator/pixels/colour'
import { openPicture, type Picture, planesOf, within } from '@server/generator/pixels/picture'
import { afterEach, expect, it, vi } from 'vitest'

const demo = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
// A mocked impression left in place would give the next test a made-up age.
afterEach(() => vi.restoreAllMocks())

it('turns hair grey and skin rough, the more the older, and leaves clothes and the room alone', async () => {
  const picture = await within(await openPicture(join(demo, 'sample1.jpg')), 1000)
  const study = await studied(picture)
  const face = mainFace(study)!
  const older = [await agedIn(study, face, 45), await agedIn(study, face, 85)]
  // Averages a reading over a square around a point given in face sizes from the centre. A face of
  // 400 pixels has a reach of 28, so 57 × 57 pixels.
  const around = (one: Picture, right: number, down: number, read: (at: number) => number) => {
    const { x, y } = face.from(face.centre, right, down)
    const reach = Math.round(face.size * 0.07)
    let sum = 0
    for (let row = -reach; row <= reach; row++)
      for (let column = -reach; column <= reach; column++)
        sum += read((Math.round(y) + row) * one.width + Math.round(x) + column)
    return sum / (2 * reach + 1) ** 2
  }
  // Red minus blue above the face tells how much colour the hair has; grey hair comes close to 0.
  const vivid = (one: Picture) => around(one, 0.1, -0.9, (at) => one.red[at]! - one.blue[at]!)
  const rough = (one: Picture) => around(one, 0, -0.42, (at) => Math.abs(one.green[at]! - one.green[at - one.width]!))
  // Roughness is negated so that both measures have to fall with age and share the same two
  // checks.
  for (const measure of [vivid, (one: Picture) => -rough(one)]) {
    const [today, later, old] = [picture, ...older].map(measure) as [number, number, number]
    expect(later).toBeLessThan(today)
    expect(old).toBeLessThan(later)
  }
  for (const one of older) {
    // Exact equality, not closeness: pixels near two opposite corners must come through untouched.
    expect(one.red[5 * one.width + 5]).toBe(picture.red[5 * one.width + 5])
    expect(one.red.at(-5)).toBe(picture.red.at(-5))
  }
})

it('looks clearly older with each step', async () => {
  const person = await personIn(join(demo, 'sample1.jpg'))
  const { age } = await person.impression()
  // Today's guess goes first, so each later entry is compared with the one before it: over 5 years
  // more at 45 and at 65, merely more at 85.
  const seen: number[] = [age]
  for (const years of [45, 65, 85]) {
    const picture = await aged(person, years)
    seen.push((await impressionOf({ ...person.study, picture }, person.face)).age)
  }
  // Beyond 55 hair tells more than the face, which is all that the guess goes by.
  for (const [index, one] of seen.slice(1).entries()) expect(one).toBeGreaterThan(seen[index]! + (index < 2 ? 5 : 0))
  expect(seen[3]).toBeGreaterThan(age + 20)
})

it('takes the lines of the forehead away from a younger self, and leaves its features where they are', async () => {
  const picture = await within(await openPicture(join(demo, 'sample1.jpg')), 1000)
  const there = mainFace(await headsIn(picture))!
  const { x, y } = there.at(151)
  const line = (one: Picture, work: (row: number, at: number) => void) => {
    for (let row = -9; row <= 9; row++)
      for (let column = -12; column <= 12; column++)
        work(row, (Math.round(y) + row) * one.width + Math.round(x) + column)
  }
  // Draws a crosswise line into the photo itself, before it is studied: 20 percent darker in the
  // middle row, about 7 percent two rows away, nothing visible from row 6 on.
  line(picture, (row, at) => {
    for (const plane of planesOf(picture)) plane[at]! *= 1 - 0.2 * Math.exp(-(row * row) / 4)
  })
  // Mean of the six outer rows minus mean of the three middle ones, summed over 25 columns. A
  // deeper line gives a larger number, an even forehead about 0.
  const depth = (one: Picture) => {
    let sum = 0
    line(one, (row, at) => {
      sum += Math.abs(row) < 2 ? -one.green[at]! / 3 : Math.abs(row) > 6 ? one.green[at]! / 6 : 0
    })
    return sum
  }
  const study = await studied(picture)
  const face = mainFace(study)!
  // Looking 36 makes 30 a younger self, whatever the photo would be judged to be.
  vi.spyOn(KnownPerson.prototype, 'impression').mockResolvedValue({ age: 36, male: 0 })
  const young = await agedIn(study, face, 30)
  expect(depth(young)).toBeLessThan(depth(picture) * 0.65)
  // The face is searched anew in the result, so a shift of its features would show up here.
  const after = mainFace(await headsIn(young))!
  for (const index of [1, 133, 362])
    expect(Math.hypot(after.at(index).x - face.at(index).x, after.at(index).y - face.at(index).y)).toBeLessThan(
      face.size * 0.05,
    )
})

it('adds no colour to a black-and-white photo', async () => {
  const picture = greyOf(await within(await openPicture(join(demo, 'sample1.jpg')), 1000))
  const study = await studied(picture)
  const { red, green, blue } = await agedIn(study, mainFace(study)!, 65)
  // Without this an unchanged photo would pass, since its three planes are equal anyway.
  expect(red).not.toEqual(picture.red)
  // The widest gap between red and either other plane at any pixel.
  const vivid = red.reduce(
    (most, value, at) => Math.max(most, Math.abs(value - green[at]!), Math.abs(value - blue[at]!)),
    0,
  )
  expect(vivid).toBeLessThan(0.01)
})

it.each([19, 25, 32, 44, 52, 70])(
  'has five clear steps for somebody who looks %i, and none of them is today',
  (age) => {
    // Steps must rise by at least 5 years and keep 4 away from today's age, even when exactly that
    // age is asked for.
    const steps = [20, 30, 45, 65, 85].map((years) => stepFor(age, years))
    for (const [index, years] of steps.entries()) {
      if (index) expect(years - steps[index - 1]!).toBeGreaterThanOrEqual(5)
      expect(Math.abs(years - age)).toBeGreaterThanOrEqual(4)
    }
    expect(Math.abs(stepFor(age, age) - age)).toBeGreaterThanOrEqual(4)
  },
)

it('makes whoever looks about 35 older at 35, and fresher at 20 and 30', () => {
  expect(stepFor(37, 35)).toBeGreaterThan(41)
  expect(stepFor(31, 30)).toBeLessThan(28)
  expect(stepFor(22, 20)).toBeLessThan(18)
  expect(stepFor(16, 20)).toBeLessThan(16)
  // An age far enough from today's is passed on as it is.
  expect(stepFor(50, 35)).toBe(35)
})

it('thins the beard of a younger self, the more the younger', async () => {
  const picture = await within(await openPicture(join(demo, 'sample3.jpg')), 1000)
  const there = mainFace(await headsIn(picture))!
  const chin = there.from(152, 0, -0.07)
  for (const plane of planesOf(picture))
    for (let at = 0; at < plane.length; at++) {
      // Darkens a disc around the chin to 35 percent to feign a beard; its radius is 48 pixels for
      // a face of 400.
      const away = Math.hypot((at % picture.width) - chin.x, Math.floor(at / picture.width) - chin.y)
      if (away < 0.12 * there.size) plane[at]! *= 0.35
    }
  const study = await studied(picture)
  vi.spyOn(KnownPerson.prototype, 'impression').mockResolvedValue({ age: 36, male: 1 })
  const lights: number[] = []
  for (const years of [30, 20]) {
    const young = await agedIn(study, mainFace(study)!, years)
    lights.push(young.green[Math.round(chin.y) * picture.width + Math.round(chin.x)]!)
  }
  // The same chin pixel has to be over 30 percent brighter at 20 than at 30.
  expect(lights[1]).toBeGreaterThan(lights[0]! * 1.3)
})

it('refuses children, small faces and those with nothing to make younger, with a reason', async () => {
  const picture = await openPicture(join(demo, 'sample1.jpg'))
  const face = mainFace(await headsIn(picture))!
  vi.spyOn(KnownPerson.prototype, 'impression').mockResolvedValue({ age: 8, male: 0 })
  // The study holds nothing but a picture, so the refusal has to come before any other part of it
  // is needed.
  await expect(agedIn({ picture } as never, face, 65)).rejects.toMatchObject({ errorCode: 'no_grown_up' })
  vi.spyOn(KnownPerson.prototype, 'impression').mockResolvedValue({ age: 15, male: 0 })
  await expect(agedIn({ picture } as never, face, 20)).rejects.toMatchObject({ errorCode: 'looks_that_young' })
  // From here on the real impression counts again, so the size of the face has to be the reason
  // for the refusal.
  vi.restoreAllMocks()
  // Scales the longer side so that the face ends up about 48 pixels large: 2000 with a face of 500
  // becomes 192. Its position changes too, hence the new search.
  const small = await within(picture, (Math.max(picture.width, picture.height) * 48) / face.size)
  const there = mainFace(await headsIn(small))!
  await expect(agedIn({ picture: small } as never, there, 65)).rejects.toMatchObject({ errorCode: 'face_small' })
})
