import { canon } from '@server/generator/characters/face'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { faceStudy } from '@server/generator/faces/study'
import { checkTaken } from '@server/generator/faces/swap/suited'
import { expect, it } from 'vitest'

const landmarks = Float32Array.from(canon.points.flatMap(([x, y, z]) => [200 + x * 12, 200 - y * 12, -z * 12]))
const personWith = (lips: number, beard: object | null) =>
  ({
    face: faceStudy(landmarks, { left: 0.9, right: 0.9, lips }),
    appearance: async () => ({ eyeWear: null, beard }),
    impression: async () => ({ age: 30, male: 0 }),
  }) as unknown as KnownPerson

it('takes no face with a blurred mouth, unless it is a beard that hides it', async () => {
  await expect(checkTaken(personWith(0.55, null))).rejects.toMatchObject({ errorCode: 'face_hidden' })
  await expect(checkTaken(personWith(0.55, {}))).resolves.toBeUndefined()
  await expect(checkTaken(personWith(0.7, null))).resolves.toBeUndefined()
})
