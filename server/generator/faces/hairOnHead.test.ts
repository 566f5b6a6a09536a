import { canon } from '@server/generator/characters/face'
import { hairMask } from '@server/generator/faces/hairMask'
import { hairOnHead } from '@server/generator/faces/hairOnHead'
import type { LooseParts } from '@server/generator/faces/seenParts'
import { faceStudy } from '@server/generator/faces/study'
import { type Colour, emptyPicture, planesOf, type Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

const [width, height] = [400, 400]
const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [200 + x * 13, 260 - y * 13, -z * 13])))
const plane = (value: number) => new Float32Array(width * height).fill(value)

/** Dark hair above a face, whose mask ends at row 60 or holds some wall as well; one hair stands off to row 30. */
async function shareBefore(
  wallAt: (x: number, y: number) => number,
  isMasked = (_x: number, _y: number) => false,
  more: { person?: Values; hat?: Values } = {},
) {
  const picture = emptyPicture(width, height)
  const [hair, allHair] = [plane(0), plane(0)]
  const paint = (at: number, colour: Colour) => {
    for (const [index, values] of planesOf(picture).entries()) values[at] = colour[index]!
  }
  for (let at = 0; at < hair.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    const isOnHead = y >= 60 && y < 150 && x > 60 && x < 340
    // Headphones part this lock from the rest.
    const isHair = isOnHead || (y >= 190 && y < 260 && x > 40 && x < 80)
    hair[at] = isOnHead || isMasked(x, y) ? 1 : 0
    allHair[at] = Math.max(hair[at]!, isHair ? 1 : 0)
    const wall = wallAt(x, y)
    const shine = y % 9 === 0 ? 0.3 : 0.12
    paint(at, isHair ? [shine, shine * 0.8, shine * 0.7] : [wall, wall, wall * 0.95])
    if (!isHair && y >= 30 && y < 60 && Math.abs(x - 200) < 2) paint(at, [0.12, 0.1, 0.08])
  }
  const none = plane(0)
  const parts: LooseParts = {
    ...{ face: none, eyes: none, brows: none, lips: none, mouth: none, things: none, clothes: none },
    ...{
      hair,
      allHair,
      skin: none,
      allSkin: none,
      facial: none,
      skinColour: [0.6, 0.4, 0.3],
      hairColour: [0.12, 0.1, 0.08],
    },
  }
  const study = { picture, light: luminanceOf(picture), person: more.person ?? plane(1), faces: [face] }
  const mask = hairMask(study, face, parts, null)
  const { share } = await hairOnHead(study, face, parts, mask, more.hat)
  return (x: number, y: number) => share[y * width + x]!
}

it('finds single hairs and locks that the mask of the head leaves out, but not the wall beside them', async () => {
  const share = await shareBefore(() => 0.8)
  expect(share(200, 48)).toBeGreaterThan(0.7)
  expect(share(225, 48)).toBeLessThan(0.02)
  expect(share(60, 225)).toBeGreaterThan(0.95)
  // Shine is no wall that shines through.
  expect(share(200, 99)).toBeGreaterThan(0.95)
})

it('takes no dark pattern behind the head for hair', async () => {
  const share = await shareBefore((x, y) => (x % 12 < 3 && y % 12 < 9 ? 0.12 : 0.6))
  for (let x = 100; x < 190; x++) expect(share(x, 40)).toBeLessThan(0.1)
  expect(share(200, 100)).toBeGreaterThan(0.95)
})

it('gives back what the mask took of blinds behind the hair', async () => {
  const share = await shareBefore(
    (_, y) => (y % 20 < 10 ? 0.85 : 0.45),
    (x, y) => x > 90 && x < 120 && y >= 48 && y < 60,
  )
  for (let y = 49; y < 57; y++) expect(share(105, y)).toBeLessThan(0.1)
  expect(share(105, 75)).toBeGreaterThan(0.95)
})

it('leaves what is as dark as the hair and touches it: furniture behind the head, and a hat on it', async () => {
  const where = (isThere: (x: number, y: number) => boolean) =>
    plane(0).map((_, at) => (isThere(at % width, Math.floor(at / width)) ? 1 : 0))
  const isShelf = (x: number, y: number) => x >= 340 && x < 380 && y >= 90 && y < 130
  const isHat = (_: number, y: number) => y >= 20 && y < 60
  const wallWith = (isDark: typeof isShelf) => (x: number, y: number) => (isDark(x, y) ? 0.12 : 0.8)
  const besideShelf = await shareBefore(wallWith(isShelf), undefined, {
    person: where((x, y) => x > 60 && x < 340 && y >= 60),
  })
  for (let x = 352; x < 380; x++) expect(besideShelf(x, 110)).toBeLessThan(0.2)
  const underHat = await shareBefore(wallWith(isHat), undefined, { hat: where(isHat) })
  for (let y = 22; y < 50; y++) expect(underHat(120, y)).toBeLessThan(0.1)
  for (const share of [besideShelf, underHat]) expect(share(200, 110)).toBeGreaterThan(0.95)
})
