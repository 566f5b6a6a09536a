/*
 * Checks which face a tap picks and which faces can be worn by which, on made-up faces that need
 * no photo. `roundFace` sets a few landmarks and `faceStudy` turns them into a face; two such
 * faces share one `study`, which the tests only read.
 */
import { faceAt } from '@server/generator/faces/chosen'
import { oval } from '@server/generator/faces/landmarks'
import { faceStudy, type Study } from '@server/generator/faces/study'
import { canWear } from '@server/generator/faces/swap'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

/** A round face; only its outline and the corners of its eyes matter here. */
function roundFace(x: number, y: number, radius: number, turned = 0) {
  const landmarks = new Float32Array(468 * 3)
  const put = (index: number, right: number, down: number) =>
    landmarks.set([x + right * radius, y + down * radius], index * 3)
  // Step 0 lies at the top, as y grows downwards, and a quarter of the way round gives (1, 0), the
  // right edge.
  for (const [step, index] of oval.entries()) {
    const angle = (step / oval.length) * 2 * Math.PI
    put(index, Math.sin(angle), -Math.cos(angle))
  }
  put(33, -0.5, -0.2)
  put(263, 0.5, -0.2)
  put(1, turned, 0)
  return faceStudy(landmarks)
}

const [large, small] = [roundFace(100, 100, 80), roundFace(206, 120, 26)]
const study: Study = {
  picture: emptyPicture(1, 1),
  person: new Float32Array(1),
  light: new Float32Array(1),
  faces: [large, small],
  profiles: [{ x: 300, y: 60, width: 60, height: 80 }],
}

// The circles touch at x = 180. (184, 122) is 22 from the small centre, within its 26; (206, 84)
// is outside both, 10 from the small outline but 27 from the large.
it.each([
  ['the small one beside a large one', 184, 122, small],
  ['the large one at its edge', 176, 104, large],
  ['the nearest one for a tap on its hair', 206, 84, small],
  ['nobody for a tap on a head seen from the side', 320, 100, undefined],
  ['nobody far away', 500, 400, undefined],
])('takes %s', (_name, x, y, face) => {
  expect(faceAt(study, { x, y })).toBe(face)
})

it.each([
  ['from the front onto one from the front', 0, 0.2, true],
  ['from the front onto one that looks aside', 0, 0.6, true],
  ['from the side', 0.95, 0, false],
  ['from the front onto one from the side', 0, -1.1, false],
  ['that looks to the other side', -0.6, 0.6, false],
])('judges whether a face can be worn: %s', (_name, from, to, expected) => {
  expect(canWear(roundFace(100, 100, 80, from), roundFace(100, 100, 80, to))).toBe(expected)
})

it('takes no face whose eyes are closed', () => {
  // 0.6 + 0.58 = 1.18 misses the needed 1.2. Both turns are equal, so only the eyes can refuse
  // here.
  expect(canWear({ ...large, clear: { lips: 0.9, left: 0.6, right: 0.58 } }, large)).toBe(false)
})
