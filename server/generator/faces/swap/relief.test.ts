/*
 * Tests three steps of a face swap on the same model head: turning it, lighting it and joining it
 * to what lies below. The head is seen once from the front and once turned by 40 degrees, and
 * results are read at the pixels of its landmarks.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { joined } from '@server/generator/faces/swap/joined'
import { turnedOnto } from '@server/generator/faces/swap/relief'
import { relit } from '@server/generator/faces/swap/relit'
import { emptyPicture, type Picture } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { posed } from '@server/generator/render/vector'
import { expect, it } from 'vitest'

const side = 260
const turned = (yaw: number) => {
  const { to } = posed({ yaw, pitch: 0, roll: 0 }, [0, 0, 0])
  return faceStudy(
    Float32Array.from(canon.points.map(to).flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
  )
}
const [ahead, aside] = [turned(0), turned(40)]
const placeOf = ({ x, y }: { x: number; y: number }) => Math.round(y) * side + Math.round(x)

it('turns a face with its nose before the far cheek', () => {
  const { planes, known } = turnedOnto(ahead, aside, side, side)
  // The planes hold, for each pixel of the turned face, the x and y it comes from in the front
  // view. At a visible landmark that is the same landmark there, so the distance is near zero.
  const missedBy = (index: number) => {
    const [at, own] = [placeOf(aside.at(index)), ahead.at(index)]
    expect(known[at]).toBe(1)
    return Math.hypot(planes[0][at]! - own.x, planes[1][at]! - own.y)
  }
  for (const index of [50, 205, 17, 151]) expect(missedBy(index)).toBeLessThan(4)
  // One wing of the nose is seen, the other one lies behind its tip.
  const wings = [129, 358].map(missedBy).sort((one, other) => one - other)
  expect(wings[0]).toBeLessThan(4)
  // At the hidden wing the nearest surface is another part of the face, so the place read there is
  // a different one.
  expect(wings[1]).toBeGreaterThan(8)
})

it('lights a face from the side from which the lamp there shines', () => {
  const skin = new Float32Array(side * side).fill(1)
  const litFrom = (way: number): Picture => {
    const picture = emptyPicture(side, side)
    for (const plane of [picture.red, picture.green, picture.blue])
      for (let at = 0; at < plane.length; at++) plane[at] = 0.5 + way * (((at % side) - side / 2) / side)
    return picture
  }
  const [own, there] = [litFrom(0.6), litFrom(-0.6)].map((picture) => ({ picture, skin, face: ahead }))
  const { green } = relit(own!, there!)
  const before = own!.picture.green
  const [left, right] = [50, 280].map((index) => placeOf(ahead.at(index))) as [number, number]
  expect(before[left]! / before[right]!).toBeLessThan(0.8)
  // The lighting may brighten by no more than a logarithm of 0.18 and darken by 0.4, so the test
  // asks for nearly even cheeks, not for the full slope of the other photo.
  expect(green[left]! / green[right]!).toBeGreaterThan(0.95)
})

it('spreads the step at the rim of a face over all of it', () => {
  const [top, bottom] = [0.4, 0.5].map((value) => emptyPicture(side, side, [value, value, value])) as [Picture, Picture]
  const { x, y } = ahead.centre
  // The sign of dy reverses the second pair, so that the corners run around the square; otherwise
  // its sides would cross.
  const square = [-60, 60].flatMap((dy) => [-60, 60].map((dx) => ({ x: x + dx * Math.sign(dy), y: y + dy })))
  const area = filled(side, side, square, 8)
  const { green } = joined(top, bottom, area, new Float32Array(side * side).fill(1), ahead)
  // The tolerance is 0.05, so a mere overlay that leaves 0.4 inside the square would fail.
  for (const index of [1, 50, 280]) expect(green[placeOf(ahead.at(index))]).toBeCloseTo(0.5, 1)
})
