/*
 * Checks which face a tap means, using two round outlines that nearly touch and one box for a head
 * in profile.
 */
import { faceAt } from '@server/generator/faces/chosen'
import { oval } from '@server/generator/faces/landmarks'
import { faceStudy, type Study } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

/** A round face; only its outline and the corners of its eyes matter here. */
function roundFace(x: number, y: number, radius: number) {
  const landmarks = new Float32Array(468 * 3)
  const put = (index: number, right: number, down: number) =>
    landmarks.set([x + right * radius, y + down * radius], index * 3)
  for (const [step, index] of oval.entries()) {
    const angle = (step / oval.length) * 2 * Math.PI
    // Step 0 lies at the top, because y grows downwards.
    put(index, Math.sin(angle), -Math.cos(angle))
  }
  put(33, -0.5, -0.2)
  put(263, 0.5, -0.2)
  return faceStudy(landmarks)
}

const [large, small] = [roundFace(100, 100, 80), roundFace(206, 120, 26)]
/**
 * One pixel is enough for the picture, as faceAt reads only faces and profiles.
 */
const study: Study = {
  picture: emptyPicture(1, 1),
  person: new Float32Array(1),
  light: new Float32Array(1),
  faces: [large, small],
  profiles: [{ x: 300, y: 60, width: 60, height: 80 }],
}

// The first tap lies about 4 inside the small circle and 7 outside the large one. The fourth is 20
// inside the profile's box, which wins but carries no face, so the answer is undefined.
it.each([
  ['the small one beside a large one', 184, 122, small],
  ['the large one at its edge', 176, 104, large],
  ['the nearest one for a tap on its hair', 206, 84, small],
  ['nobody for a tap on a head seen from the side', 320, 100, undefined],
  ['nobody far away', 500, 400, undefined],
])('takes %s', (_name, x, y, face) => {
  expect(faceAt(study, { x, y })).toBe(face)
})
