import { canon } from '@server/generator/characters/face'
import { hairMask } from '@server/generator/faces/hairMask'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { expect, it } from 'vitest'

const [width, height] = [120, 120]
const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [60 + x * 4, 60 - y * 4, -z * 4])))
const plane = (value: number) => new Float32Array(width * height).fill(value)
const none = plane(0)
const parts: SeenParts = {
  ...{ face: none, eyes: none, brows: none, lips: none, mouth: none, things: none, clothes: none },
  ...{ hair: none, skin: none, allSkin: none, facial: none },
  ...{ skinColour: [0.6, 0.4, 0.3], hairColour: [0.2, 0.1, 0.1] },
}

it('is empty for somebody whose hair a hat hides, also where the photo is black', () => {
  const picture = emptyPicture(width, height, [0, 0, 0])
  const { hair } = hairMask({ picture, light: none, person: plane(1), faces: [face] }, face, parts, null)
  expect(hair.every((value) => value === 0)).toBe(true)
})

it('goes on along a lock below the mouth, but not on lips of the same brown', () => {
  const picture = emptyPicture(width, height, [0.5, 0.35, 0.3])
  const { y } = face.at(17)
  const row = Math.round(y) * width
  const within = (from: number, to: number) => none.map((_, at) => (at % width >= from && at % width < to ? 1 : 0))
  const seen = { ...parts, hair: within(0, 50), lips: within(52, 70), hairColour: [0.5, 0.35, 0.3] as const }
  const hairOf = (own: SeenParts) =>
    hairMask({ picture, light: luminanceOf(picture), person: plane(1), faces: [face] }, face, own, null).hair
  expect(hairOf({ ...seen, lips: none })[row + 56]).toBeGreaterThan(0.3)
  expect(hairOf(seen)[row + 56]).toBe(0)
})

it('takes headphones around the neck for no hair of a man whose own ends at the ears', () => {
  const picture = emptyPicture(width, height, [0.1, 0.08, 0.07])
  const { centre, size } = face
  const maskOf = (beside: boolean) => {
    const hair = none.map((_, at) => {
      const [across, below] = [((at % width) - centre.x) / size, (Math.floor(at / width) - centre.y) / size]
      return below < -0.4 || below > 0.45 || (beside && Math.abs(across) > 0.5) ? 1 : 0
    })
    const seen = { ...parts, hair, hairColour: [0.1, 0.08, 0.07] as const }
    const own = { cover: 0, mask: none } as unknown as OwnBeard
    const study = { picture, light: luminanceOf(picture), person: plane(1), faces: [face] }
    return hairMask(study, face, seen, own).hair[Math.round(centre.y + 0.55 * size) * width + Math.round(centre.x)]
  }
  expect(maskOf(false)).toBeLessThan(0.05)
  expect(maskOf(true)).toBe(1)
})
