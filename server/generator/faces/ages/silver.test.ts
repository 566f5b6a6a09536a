/*
 * Checks on sample photos how hair and beards are greyed and how white hair gets its colour back.
 * A photo is darkened by a known factor at each place, its masks and light are gathered into a
 * sitter, and the picture that comes out is compared with the one that went in. Comparisons use
 * mean light, the difference between neighbouring pixels, or single red values. Beside the wanted
 * change, tests also measure places that have to stay as they were.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Ageing } from '@server/generator/faces/ages/ages'
import { withColourBack } from '@server/generator/faces/ages/colourBack'
import { greyed } from '@server/generator/faces/ages/silver'
import { hairOf } from '@server/generator/faces/dye'
import { hairOnHead } from '@server/generator/faces/hairOnHead'
import { personIn } from '@server/generator/faces/knownPerson'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import { ownBeard } from '@server/generator/faces/ownBeard'
import { copyOf, type Picture, planesOf } from '@server/generator/pixels/picture'
import { blurred, luminanceOf, merged, statisticsOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { expect, it } from 'vitest'

/**
 * The photos lie in the installed package, so its folder is found through its package.json,
 * wherever dependencies are kept.
 */
const demo = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const [shaven, longHaired] = [join(demo, 'sample3.jpg'), join(demo, 'sample1.jpg')]

/** The person of the photo, painted over: how dark each place gets. */
async function sitterWith(photo: string, shadeOf: (x: number, y: number, hair: number) => number): Promise<Ageing> {
  const person = await personIn(photo)
  const hair = await hairOf(person)
  const picture = copyOf(person.study.picture)
  // Painting goes into a copy, so the picture that the person holds keeps its own values.
  for (const plane of planesOf(picture))
    for (let at = 0; at < plane.length; at++)
      plane[at]! *= shadeOf(at % picture.width, Math.floor(at / picture.width), hair.mask.hair[at]!)
  // Light has to be computed again from the painted picture. Beard and head hair are then found on
  // this study, while the hair mask still comes from the unpainted photo.
  const study = { ...person.study, picture, light: luminanceOf(picture) }
  const beard = ownBeard(study, person.face, hair.parts)
  const onHead = await hairOnHead(study, person.face, await person.looseParts(), hair.mask)
  return {
    ...hair,
    onHead,
    study,
    beard,
    grows: beard,
    isMan: true,
    age: 30,
    creases: new Float32Array(study.light.length),
  }
}

type Change = Record<'before' | 'after', Look>

interface Look {
  light: number
  rough: number
}

/** Mean light around a place, and how much neighbours differ there. */
function around(picture: Picture, { x, y }: Point, reach: number): Look {
  const values = luminanceOf(picture)
  let [light, rough, count] = [0, 0, 0]
  // Nothing is clipped at the edges, so the place needs room around it. With a reach of 2, y =
  // 10.4 gives rows 8 to 12, but y = 10.6 only 9 to 12; dividing by the count evens this out.
  for (let row = Math.round(y - reach); row <= y + reach; row++)
    for (let column = Math.round(x - reach); column <= x + reach; column++) {
      const at = row * picture.width + column
      light += values[at]!
      rough += Math.abs(values[at]! - values[at - 1]!)
      count++
    }
  return { light: light / count, rough: rough / count }
}

it('turns a beard grey by its own hairs, and leaves the shade beside it and the cheek alone', async () => {
  const { face } = await personIn(shaven)
  const chin = face.from(152, 0, -0.07)
  const sitter = await sitterWith(shaven, (x, y) => {
    // Both halves are equally dark on average: flat 0.2 on one side, diagonal stripes of 0.3 and
    // 0.1 on the other. Only their texture tells hairs from shade.
    if (Math.hypot(x - chin.x, y - chin.y) > 0.2 * face.size) return 1
    return x > chin.x ? 0.2 : (x + y) % 4 < 2 ? 0.3 : 0.1
  })
  const { picture } = sitter.study
  const mask = { ...sitter.mask, beard: sitter.beard!.mask }
  const old = greyed({ ...sitter, mask }, picture, 0.83)
  const reach = face.size * 0.02
  const [hairs, shade] = [-0.09, 0.1].map((right) => {
    const place = face.from(chin, right, 0)
    return { before: around(picture, place, reach), after: around(old, place, reach) }
  }) as [Change, Change]
  expect(hairs.after.light).toBeGreaterThan(hairs.before.light * 2)
  // Roughness is divided by light, because plain brightening scales both: 0.02 at 0.1 and 0.04 at
  // 0.2 are the same contrast. The stripes have to get fainter in proportion.
  expect(hairs.after.rough / hairs.after.light).toBeLessThan(hairs.before.rough / hairs.before.light)
  expect(shade.after.light).toBeLessThan(shade.before.light * 1.2)
  const cheek = face.at(50)
  expect(around(old, cheek, reach).light).toBeCloseTo(around(picture, cheek, reach).light, 3)
})

it('makes old hair light and neutral, never lilac, and leaves it dark between the locks', async () => {
  const sitter = await sitterWith(longHaired, (_x, _y, hair) => 1 - 0.7 * hair)
  const old = greyed({ ...sitter, beard: null }, sitter.study.picture, 1)
  const [red, green, blue] = planesOf(old).map((plane) => statisticsOf(plane, sitter.onHead.core).mean) as [
    number,
    number,
    number,
  ]
  expect(green).toBeGreaterThan(0.45)
  expect(red).toBeGreaterThanOrEqual(green)
  // Blue has to lie further below green than green below red: 0.60, 0.58 and 0.54 would pass, with
  // steps of 0.02 and 0.04.
  expect(green - blue).toBeGreaterThan(red - green)
  expect(red - blue).toBeLessThan(0.1)
  const { light, usual } = { ...sitter.study, ...sitter.onHead.light }
  const after = luminanceOf(old)
  const [shining, deep] = [1, -1].map((side) => {
    // Pixels are sorted by their light before greying but averaged after it, so locks that shone
    // must still be the lighter ones.
    const some = sitter.onHead.core.map((value, at) => (side * (light[at]! - usual) > 0 ? value : 0))
    return statisticsOf(after, some).mean
  }) as [number, number]
  expect(shining).toBeGreaterThan(deep * 1.25)
})

it('takes a parting in black hair for no white strand', async () => {
  const { face } = await personIn(longHaired)
  /** How much neighbours differ in the hair beside the parting. */
  const roughness = async (parting: number) => {
    const isParting = (x: number, y: number) => Math.abs(x - face.centre.x) < 0.01 * face.size && y < face.centre.y
    // A parting of 0.1 is as dark as full hair, 1 - 0.9, and so cannot be seen; 1.2 makes it a
    // bright strip.
    const sitter = await sitterWith(longHaired, (x, y, hair) => (isParting(x, y) ? parting : 1 - 0.9 * hair))
    const old = luminanceOf(greyed({ ...sitter, beard: null }, sitter.study.picture, 0.83))
    const { width } = sitter.study.picture
    let [rough, count] = [0, 0]
    for (const [at, core] of sitter.onHead.core.entries()) {
      // The strip reaches 0.01 face sizes from the centre and pixels within 0.05 are skipped, so
      // only its effect on the hair beside it counts.
      if (core < 0.95 || Math.abs((at % width) - face.centre.x) < 0.05 * face.size) continue
      rough += Math.abs(old[at]! - old[at - 1]!)
      count++
    }
    return rough / count
  }
  expect((await roughness(1.2)) / (await roughness(0.1))).toBeCloseTo(1, 1)
})

it("leaves a neighbour's hair as it is, also where it touches", async () => {
  const sitter = await sitterWith(longHaired, () => 1)
  const { study, face } = sitter
  const { picture } = study
  // The neighbour is the same face moved sideways, near enough for the hair of both to meet.
  const neighbour = { ...face, centre: face.from(face.centre, 0.5, 0) }
  const beside = { ...sitter, beard: null, study: { ...study, faces: [face, neighbour] } }
  const own = withoutNeighbours(beside)
  const old = greyed(beside, picture, 0.83)
  const changed = { own: 0, others: 0 }
  let others = 0
  for (const [at, core] of sitter.onHead.core.entries()) {
    if (core < 0.95) continue
    const whose = own[at] ? 'own' : 'others'
    if (whose === 'others') others++
    changed[whose] = Math.max(changed[whose], Math.abs(old.red[at]! - picture.red[at]!))
  }
  // Without enough pixels on the neighbour's side, the check for no change there would prove
  // nothing.
  expect(others).toBeGreaterThan(0.1 * face.size ** 2)
  expect(changed.own).toBeGreaterThan(0.05)
  expect(changed.others).toBe(0)
})

it('whitens nothing beside the head that only passes for hair', async () => {
  const sitter = await sitterWith(longHaired, () => 1)
  const { study, face, onHead, mask, parts } = sitter
  const { picture } = study
  const away = blurred(merged(mask.hair, parts.allSkin), picture.width, picture.height, 0.08 * face.size)
  // Only places that the blur of hair and skin hardly reaches count as wall, and only in rows
  // above the centre of the face.
  const wall = away.map((value, at) => (value < 1e-4 && at < picture.width * face.centre.y ? 1 : 0))
  const share = onHead.share.map((value, at) => Math.max(value, wall[at]!))
  const old = greyed({ ...sitter, beard: null, onHead: { ...onHead, share } }, picture, 0.83)
  let most = 0
  for (const [at, value] of wall.entries()) if (value) most = Math.max(most, Math.abs(old.red[at]! - picture.red[at]!))
  // An empty wall would leave the largest change at 0 and let the next check pass.
  expect(wall.some((value) => value > 0)).toBe(true)
  expect(most).toBe(0)
})

it('gives white hair and a white moustache their brown back, and leaves the cheeks between them alone', async () => {
  const sitter = await sitterWith(shaven, () => 1)
  const { face, study, mask } = sitter
  const [lip, cheek] = [face.from(0, 0, -0.03), face.at(50)]
  const white = copyOf(study.picture)
  for (const plane of planesOf(white))
    for (let at = 0; at < plane.length; at++) {
      const [x, y] = [(at % white.width) - lip.x, Math.floor(at / white.width) - lip.y]
      const isLip = Math.abs(x) < 0.15 * face.size && Math.abs(y) < 0.03 * face.size
      // One value in all three planes makes a white without any tint, so brown found later has to
      // come from the recolouring.
      if (isLip || mask.hair[at]! > 0.5) plane[at] = 0.85
    }
  const old = { ...sitter, study: { ...study, picture: white, light: luminanceOf(white) } }
  const young = withColourBack(old, white, 1)
  const change = (place: Point) => around(young, place, 2).light / around(white, place, 2).light
  expect(change(lip)).toBeLessThan(0.7)
  const hair = luminanceOf(young).filter((_, at) => sitter.onHead.core[at]! > 0.95 && mask.hair[at]! > 0.95)
  // If no pixel were chosen, 0 / 0 would give NaN, which is not below 0.5, so the test would fail.
  expect(hair.reduce((sum, value) => sum + value, 0) / hair.length).toBeLessThan(0.5)
  expect(change(cheek)).toBeGreaterThan(0.98)
})
