import { canon } from '@server/generator/characters/face'
import { hiddenHair, takesColour } from '@server/generator/faces/hair'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { faceStudy } from '@server/generator/faces/study'
import { expect, it } from 'vitest'

const [width, height] = [400, 400]
const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [200 + x * 13, 260 - y * 13, -z * 13])))
const [rose, auburn] = [
  [0.8, 0.6, 0.64],
  [0.42, 0.22, 0.16],
] as const

/** Brown hair down to the brows, which covers so much of the forehead below it. */
function withFringe(cover: number): KnownPerson {
  const rows = (value: (y: number) => number) =>
    new Float32Array(width * height).map((_, at) => value(Math.floor(at / width)))
  const [fringe, brows] = [face.at(10).y, face.at(9).y]
  return {
    ...{ face, turn: 0, headWear: async () => ({ hat: null, eyeWear: null }) },
    study: { picture: { width, height }, light: rows((y) => (y < (fringe + brows) / 2 ? 0.15 : 0.6)) },
    parts: async () => ({ things: rows(() => 0) }),
    looseParts: async () => ({ hair: rows((y) => (y < fringe ? 1 : 0)), skin: rows((y) => (y > brows ? 1 : 0)) }),
    hairOnHead: async () => ({ share: rows((y) => (y < fringe ? 1 : y < brows ? cover : 0)) }),
  } as unknown as KnownPerson
}

it('gives a fringe that shows the skin below it no pale colour', async () => {
  expect(await takesColour(withFringe(0.5), rose)).toBe(false)
  expect(await takesColour(withFringe(0.5), auburn)).toBe(true)
  expect(await takesColour(withFringe(1), rose)).toBe(true)
})

it('dyes no hair that cannot be told from the shade under a hat, or from the band of headphones', async () => {
  const hatted = { headWear: async () => ({ hat: {}, eyeWear: null }) }
  expect(await hiddenHair({ ...withFringe(1), ...hatted, turn: -0.4 } as KnownPerson)).toMatchObject({
    errorCode: 'hidden_hair',
  })
  expect(await hiddenHair({ ...withFringe(1), turn: -0.4 } as KnownPerson)).toBeNull()
  const pads = new Float32Array(width * height).map((_, at) =>
    Math.hypot(Math.abs((at % width) - face.centre.x) - 0.6 * face.size, Math.floor(at / width) - face.centre.y) <
    0.2 * face.size
      ? 1
      : 0,
  )
  const withHeadphones = { ...withFringe(1), parts: async () => ({ things: pads }) } as unknown as KnownPerson
  expect(await hiddenHair(withHeadphones)).toMatchObject({ errorCode: 'hidden_hair' })
})

it('dyes no hair around a fair fringe that passes for skin', async () => {
  const person = withFringe(1)
  /** The forehead with fine lines that run down, or across it. */
  const lined = (placeOf: (at: number) => number) => {
    const light = new Float32Array(width * height).map((_, at) => (placeOf(at) % 6 < 3 ? 0.55 : 0.65))
    return { ...person, study: { ...person.study, light } } as unknown as KnownPerson
  }
  expect(await hiddenHair(lined((at) => at % width))).toMatchObject({ errorCode: 'hidden_hair' })
  expect(await hiddenHair(lined((at) => Math.floor(at / width)))).toBeNull()
})
