import { canon } from '@server/generator/characters/face'
import type { Hair } from '@server/generator/faces/dye'
import { withoutNeighbours } from '@server/generator/faces/neighbours'
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const [width, height] = [400, 300]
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
    const own = withoutNeighbours({ study, face, onHead: { share } } as unknown as Hair)
    return (across: number) => own[Math.round(centre.y) * width + Math.round(centre.x + across * size)]
  }
  const [joined, wide] = [shareWith(0.02), shareWith(0.4)]
  expect(joined(1.25)).toBeLessThan(0.05)
  expect(wide(1.25)).toBe(1)
  for (const shareAt of [joined, wide]) expect(shareAt(-0.7)).toBe(1)
})
