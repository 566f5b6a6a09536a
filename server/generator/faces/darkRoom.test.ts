/*
 * Paints a head as rings around the face's centre and asks darkRoom which part of the hair mask is
 * really room. Skin goes to 0.5 face sizes, striped strands to 0.8 and flat darkness beyond, while
 * the mask reaches 1.1.
 */
import { canon } from '@server/generator/characters/face'
import { darkRoom } from '@server/generator/faces/darkRoom'
import { faceStudy, type Study } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const [width, height] = [300, 300]
const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [150 + x * 6, 170 - y * 6, -z * 6])))

it('tells a black room from the hair that a flash lights before it, but not from black hair', () => {
  const awayAt = (at: number) =>
    Math.hypot((at % width) - face.centre.x, Math.floor(at / width) - face.centre.y) / face.size
  const all = new Float32Array(width * height)
  // The mask goes on into the room.
  const hair = all.map((_, at) => (awayAt(at) > 0.5 && awayAt(at) < 1.1 ? 1 : 0))
  const skin = all.map((_, at) => (awayAt(at) < 0.5 ? 1 : 0))
  const roomBehind = (strand: number) => {
    const light = all.map((_, at) => (awayAt(at) < 0.8 ? strand * (at % 4 < 2 ? 0.7 : 1.3) : 0.02))
    return darkRoom({ picture: emptyPicture(width, height), light } as Study, face, hair, skin)
  }
  const at = (away: number) => Math.round(face.centre.y) * width + Math.round(face.centre.x + away * face.size)
  const room = roomBehind(0.2)!
  expect(room[at(0.65)]).toBeLessThan(0.05)
  expect(room[at(1)]).toBeGreaterThan(0.95)
  // Hair with a mean light under 1.5 * 0.055 = 0.0825 gets null before single pixels are compared,
  // so even 0.075, far lighter than the room's 0.02, is refused.
  for (const strand of [0.03, 0.075]) expect(roomBehind(strand)).toBeNull()
})
