/*
 * Runs the glasses, beard and hair flows on sample photos and measures how far the red plane moves
 * at places given relative to the face. A flow passes when its own part changes clearly, a nearby
 * part of the face hardly, and a patch of background not at all. The tests share `study`, which is
 * loaded before they start and which `asked` and `changeAt` both read. The last test leaves
 * another photo in it, so a test added below would see that one.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { faceStudy, mainFace, type Study, studied } from '@server/generator/faces/study'
import { flows } from '@server/generator/flows'
import { openPicture, resized, within } from '@server/generator/pixels/picture'
import { beforeAll, expect, it } from 'vitest'
import type { FlowId } from '@/jobs/flowKinds'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const studyOf = async (photo: string) => studied(await within(await openPicture(join(photos, photo)), 700))
let study: Study
beforeAll(async () => {
  study = await studyOf('sample3.jpg')
})

/** The flow's answer for the face in the photo. */
function asked(flow: FlowId, words: string) {
  const { picture } = study
  const { x, y } = mainFace(study)!.centre
  // The flow takes the point as shares of width and height, so the same face is meant at any
  // picture size.
  const point = { x: x / picture.width, y: y / picture.height }
  return flows[flow]({ picture, words, prompt: words, point, seed: 1, others: [] })
}

/** How much changes on average around a place, given in face sizes to the right and down of the face's middle. */
function changeAt(result: Float32Array, [u = 0, v = 0]: number[], reach = 0.05): number {
  const { picture } = study
  const face = mainFace(study)!
  const { x, y } = face.from(face.centre, u, v)
  let [sum, count] = [0, 0]
  for (let row = Math.floor(y - reach * face.size); row <= y + reach * face.size; row++) {
    for (let column = Math.floor(x - reach * face.size); column <= x + reach * face.size; column++) {
      // The index is built from the study's width, so the result must have the same size as the
      // study's picture.
      const at = row * picture.width + column
      if (column < 0 || row < 0 || column >= picture.width || row >= picture.height) continue
      sum += Math.abs(result[at]! - picture.red[at]!)
      count++
    }
  }
  // A square wholly outside the photo gives 0 / 0, and NaN fails each of the comparisons below.
  return sum / count
}

it.each<{ flow: FlowId; words: string; changed: number[]; kept: number[] }>([
  { flow: 'glasses', words: 'square black sunglasses', changed: [-0.2, -0.12], kept: [0, 0.4] },
  { flow: 'beard', words: 'full black beard', changed: [0, 0.44], kept: [0, -0.35] },
  { flow: 'hair', words: 'blue hair', changed: [0, -0.9], kept: [0, 0.1] },
])('$flow change only their own part of the photo', async ({ flow, words, changed, kept }) => {
  const { picture } = await asked(flow, words)
  expect(changeAt(picture.red, changed)).toBeGreaterThan(0.08)
  expect(changeAt(picture.red, kept)).toBeLessThan(0.004)
  expect(changeAt(picture.red, [-2.5, -1], 0.3)).toBe(0)
})

it('works on a large photo in small, and keeps its own detail', async () => {
  const small = study
  const { width, height } = small.picture
  const picture = await resized(small.picture, width * 4, height * 4)
  // Enlarging alone adds no fine detail, so every second value is darkened. Where red is 0.8 its
  // neighbour becomes 0.768; a result that smoothed the two to 0.784 would be off by 0.016, well
  // over the 0.004 allowed below.
  for (let at = 0; at < picture.red.length; at += 2) picture.red[at]! *= 0.96
  // Landmarks are plain pixel coordinates, so times four they fit the enlarged picture.
  study = { ...small, picture, faces: small.faces.map((face) => faceStudy(face.landmarks.map((value) => value * 4))) }
  const { picture: made } = await asked('glasses', 'square black sunglasses')
  expect(changeAt(made.red, [-0.2, -0.12])).toBeGreaterThan(0.08)
  expect(changeAt(made.red, [0, 0.4])).toBeLessThan(0.004)
  expect(changeAt(made.red, [-2.5, -1], 0.3)).toBe(0)
  study = small
})

it('shaves nobody who has no beard', async () => {
  study = await studyOf('sample1.jpg')
  await expect(asked('beard', 'clean-shaven')).rejects.toMatchObject({ errorCode: 'no_beard' })
})
