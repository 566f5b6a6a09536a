import { canon } from '@server/generator/characters/face'
import { hairMask } from '@server/generator/faces/hairMask'
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it('is empty for somebody whose hair a hat hides, also where the photo is black', () => {
  const [width, height] = [120, 120]
  const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [60 + x * 4, 60 - y * 4, -z * 4])))
  const plane = (value: number) => new Float32Array(width * height).fill(value)
  const picture = emptyPicture(width, height, [0, 0, 0])
  const none = plane(0)
  const { hair } = hairMask(
    { picture, light: plane(0), person: plane(1), faces: [face] },
    face,
    {
      ...{ face: none, eyes: none, brows: none, lips: none, mouth: none, things: none, clothes: none },
      ...{ hair: none, skin: none, allSkin: none, facial: none },
      ...{ skinColour: [0.6, 0.4, 0.3], hairColour: [0.2, 0.1, 0.1] },
    },
    null,
  )
  expect(hair.every((value) => value === 0)).toBe(true)
})
