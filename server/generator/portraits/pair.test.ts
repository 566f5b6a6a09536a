import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { pairFor } from '@server/generator/portraits/pair'
import type { Sitter } from '@server/generator/portraits/sitter'
import { gathered } from '@server/generator/portraits/standing'
import { expect, it } from 'vitest'

/** Head and shoulders, with hair that reaches so many face widths to each side. */
function sitter(hair: number): Sitter {
  const [width, height, size] = [400, 440, 110]
  const landmarks = Float32Array.from(canon.points.flatMap(([x, y, z]) => [200 + x * 7.5, 170 - y * 7.5, -z * 7.5]))
  const alpha = Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [((at % width) - 200) / size, (Math.floor(at / width) - 170) / size]
    return Math.hypot(x / hair, y) < 1 || (y > 0.9 && Math.abs(x) < 1.3) ? 1 : 0
  })
  const none = new Float32Array(width * height)
  return {
    ...{ picture: { ...emptyPicture(width, height), alpha }, skin: none, hair: none, depth: none },
    face: faceStudy(landmarks),
    cut: { left: false, right: false, top: false, bottom: true },
    wears: { glasses: false, hat: false },
  }
}

it.each([
  ['short hair', 0.65, 0.65],
  ['wide hair in front', 1.2, 0.65],
  ['wide hair on both', 1.2, 1.2],
])('leaves both faces of a pair free and in the frame: %s', (_, one, other) => {
  const sitters = [sitter(one), sitter(other)]
  const [front, back] = gathered(sitters, pairFor(sitters, 300, 400), 300, 400) as [Sitter, Sitter]
  for (const index of [10, 152, 234, 454, 61, 291]) {
    const { x, y } = back.face.at(index)
    expect(front.picture.alpha![Math.round(y) * 300 + Math.round(x)]).toBeLessThan(0.5)
    for (const { face } of [front, back]) {
      expect(face.at(index).x).toBeGreaterThan(0)
      expect(face.at(index).x).toBeLessThan(300)
    }
  }
  const isEmpty = (_: number, at: number) => front.picture.alpha![at]! + back.picture.alpha![at]! < 0.5
  expect(front.picture.alpha!.filter(isEmpty).length / (300 * 400)).toBeLessThan(0.5)
})
