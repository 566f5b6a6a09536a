/*
 * Checks costumes on a made-up sitter instead of a photo. Everything of the sitter is painted the
 * same green, so green that is left shows what was kept of the photo, and any other colour shows
 * what was covered or removed. The shapes for skin, hair and cloth are plain formulas in pixels,
 * which lets the tests name places with a known answer.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture, type Picture, type Values } from '@server/generator/pixels/picture'
import { dressedAs } from '@server/generator/portraits/costume'
import type { SceneLight } from '@server/generator/portraits/light'
import type { Sitter } from '@server/generator/portraits/sitter'
import { expect, it } from 'vitest'

const [width, height] = [300, 400]
const plane = (valueAt: (x: number, y: number) => number): Values =>
  Float32Array.from({ length: width * height }, (_, at) => valueAt(at % width, Math.floor(at / width)))
const light: SceneLight = { fill: [1, 1, 1], lamps: [{ from: [0, 0, 1], colour: [1, 1, 1], power: 1 }] }

const isLock = (x: number, y: number) => x > 95 && x < 125 && y > 120 && y < 330
const isSkin = (x: number, y: number) =>
  Math.hypot((x - 150) / 55, (y - 160) / 75) < 1 || (Math.abs(x - 150) < 32 && y > 200 && y < 262)

/** All green: a head that is bent forward so far, a lock over the shoulder, and clothes with a hood beside the neck. */
function sitter(bent: number): Sitter {
  // The bend is in radians and turns the head about the x axis. Photo rows count downwards, so a
  // point 5 units ahead at height 0 moves from row 160 to about 175 at a bend of 0.45. One unit is
  // 7 pixels.
  const [sin, cos] = [Math.sin(bent), Math.cos(bent)]
  const landmarks = canon.points.flatMap(([x, y, z]) => [
    ...[150 + x * 7, 160 - (y * cos - z * sin) * 7, -(y * sin + z * cos) * 7],
  ])
  // The second half is the hood: it starts at row 205, above the shoulders at 240, and reaches 80
  // pixels to either side, well past the neck's 32.
  const isCloth = (x: number, y: number) => y > 240 || (y > 205 && Math.abs(x - 150) < 80)
  const [dark, bright] = [plane(() => 0.1), plane(() => 0.9)]
  const alpha = plane((x, y) => (isSkin(x, y) || isCloth(x, y) || isLock(x, y) ? 1 : 0))
  // Cloth runs down to the last row, so the figure is cut at the bottom and at no other side.
  return {
    ...{ picture: { ...emptyPicture(width, height), red: dark, green: bright, blue: dark, alpha } },
    ...{ face: faceStudy(Float32Array.from(landmarks)), depth: plane(() => 0) },
    ...{ skin: plane((x, y) => (isSkin(x, y) ? 1 : 0)), hair: plane((x, y) => (isLock(x, y) ? 1 : 0)) },
    cut: { left: false, right: false, top: false, bottom: true },
    wears: { glasses: false, hat: false },
  }
}

/**
 * Nearly clear pixels never count as green, so a place passes as not green when its cloth is
 * covered and also when it is gone.
 */
const isGreen = ({ red, green, blue, alpha }: Picture, x: number, y: number): boolean => {
  const at = y * width + x
  return alpha![at]! > 0.5 && green[at]! > 1.5 * Math.max(red[at]!, blue[at]!)
}

it('a costume takes the place of the clothes, and hair falls over it', async () => {
  const person = sitter(0)
  const dressed = await dressedAs(person.picture, person, 'hero', light)
  // All four places start out green. The lock at row 300 lies over cloth, so it stays only if hair
  // is kept apart from the clothes beneath it.
  const places = { face: [150, 160], lock: [110, 300], chest: [150, 380], hood: [215, 215] } as const
  const green = Object.entries(places).filter(([, [x, y]]) => isGreen(dressed, x, y))
  expect(green.map(([name]) => name)).toEqual(['face', 'lock'])
  // The chest must be filled again: a hole there would also pass as not green.
  expect(dressed.alpha![380 * width + 150]).toBeGreaterThan(0.9)
})

it('the brim of a hat leaves the eyes free when the head is bent', async () => {
  const person = sitter(0.45)
  const dressed = await dressedAs(person.picture, person, 'cowboy', light)
  for (const index of [159, 386]) {
    // The places come from the bent landmarks, so they move down with the head.
    const { x, y } = person.face.at(index)
    expect(isGreen(dressed, Math.round(x), Math.round(y))).toBe(true)
  }
})
