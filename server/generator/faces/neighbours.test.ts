/*
 * Paints hair as shares of 0 or 1 around one synthetic face and checks how much of it
 * withoutNeighbours leaves at chosen places. Distances count in the face's size from its centre,
 * so `across` 1 is one face size to the right. Each study holds a single face, so another head can
 * be told just by how hair hangs, its colour and the frame's edges.
 */
import { canon } from '@server/generator/characters/face'
import type { Hair } from '@server/generator/faces/dye'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const [width, height] = [400, 300]
/**
 * Landmarks lie flat as x, y, z triples. y is negated because picture rows count downwards.
 */
const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [130 + x * 6, 150 - y * 6, -z * 6])))

it('leaves the hair of somebody whose face the photo cuts off, but keeps a wide head of curls', () => {
  const { centre, size } = face
  const picture = emptyPicture(width, height)
  /** Hair all around the face, and more beside it that hangs on it by so much. */
  const shareWith = (bridge: number) => {
    const share = new Float32Array(width * height).map((_, at) => {
      const [across, below] = [((at % width) - centre.x) / size, (Math.floor(at / width) - centre.y) / size]
      const isOwn = Math.hypot(across, below) < 0.85 && Math.hypot(across / 0.5, below / 0.65) > 1
      const isBeside = across > 0.95 && across < 1.5 && Math.abs(below) < 0.4
      const isBridge = across > 0.7 && across < 1 && Math.abs(below) < bridge
      return isOwn || isBeside || isBridge ? 1 : 0
    })
    const study = { picture, light: share, person: share, faces: [face] }
    const parts = { facial: new Float32Array(share.length) }
    // `face` has to be the very object in `faces`: ownHair drops it from the other heads by
    // identity.
    const own = withoutNeighbours({ study, face, parts, onHead: { share } } as unknown as Hair)
    return (across: number) => own[Math.round(centre.y) * width + Math.round(centre.x + across * size)]
  }
  // Above the thin bridge lie about 0.55 * 0.38 = 0.21 squares of hair that no way down reaches,
  // more than leastOther, 0.12. Over the wide one hair falls three cells aside per row, so a wedge
  // of only about 0.1 stays unreached.
  const [joined, wide] = [shareWith(0.02), shareWith(0.4)]
  expect(joined(1.25)).toBeLessThan(0.05)
  expect(wide(1.25)).toBe(1)
  for (const shareAt of [joined, wide]) expect(shareAt(-0.7)).toBe(1)
})

it('follows long hair down from the top of the head, and leaves what hangs from a head beyond the picture', () => {
  const { centre, size } = face
  const picture = emptyPicture(width, height)
  for (const plane of [picture.red, picture.green, picture.blue]) plane.fill(0.1)
  const share = new Float32Array(width * height).map((_, at) => {
    const [across, below] = [((at % width) - centre.x) / size, (Math.floor(at / width) - centre.y) / size]
    const isOwn = Math.abs(across) < 0.75 && below > -0.85 && !(Math.abs(across) < 0.5 && below > -0.6)
    // The other's hair gets to hers further down.
    const isOther = across < -0.75 && below > 0.9 * (across + 1) - 0.1
    // Against 0.1 this counts 0.3 / (0.4 + 0.1 + 0.1) = 0.5 in changeIn, before ownHair blurs the
    // planes.
    if (isOther) picture.red[at] = 0.4
    return isOwn || isOther ? 1 : 0
  })
  const study = { picture, light: share, person: share, faces: [face] }
  const parts = { facial: new Float32Array(share.length) }
  const own = withoutNeighbours({ study, face, parts, onHead: { share } } as unknown as Hair)
  const shareAt = (across: number, below: number) =>
    own[Math.round(centre.y + below * size) * width + Math.round(centre.x + across * size)]
  for (const below of [-0.5, 0, 0.6, 1]) expect(shareAt(0.65, below)).toBe(1)
  // Blurred shares mix near the line at -0.75, so a full 1 is not asked for here.
  for (const below of [-0.5, 0, 0.6, 1]) expect(shareAt(-0.62, below)).toBeGreaterThan(0.9)
  for (const below of [0.3, 0.6, 1]) expect(shareAt(-0.95, below)).toBeLessThan(0.1)
})

it('keeps all of the hair that a close portrait cuts at its sides', () => {
  const { centre, size } = face
  // The frame ends 0.65 from the centre while the hair reaches 0.95, so it touches both sides.
  const [left, wide] = [Math.round(centre.x - 0.65 * size), Math.round(1.3 * size)]
  // Only x moves, every third value; rows stay, so `centre.y` still holds below.
  const near = faceStudy(face.landmarks.map((value, at) => (at % 3 ? value : value - left)))
  const share = new Float32Array(wide * height).map((_, at) => {
    const [across, below] = [((at % wide) - near.centre.x) / size, (Math.floor(at / wide) - centre.y) / size]
    // Below the centre only the way across counts: the hair hangs straight down to the lower edge.
    return Math.hypot(across, Math.min(0, below)) < 0.95 && Math.hypot(across / 0.45, below / 0.6) > 1 ? 1 : 0
  })
  const study = { picture: emptyPicture(wide, height), light: share, person: share, faces: [near] }
  const parts = { facial: new Float32Array(share.length) }
  const own = withoutNeighbours({ study, face: near, parts, onHead: { share } } as unknown as Hair)
  expect(share.every((value, at) => Math.abs(value - own[at]!) < 0.01)).toBe(true)
})
