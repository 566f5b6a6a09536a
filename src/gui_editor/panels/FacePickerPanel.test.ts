/*
 * Checks `faceNear` on two faces in a picture twice as wide as high.
 */
import { expect, it } from 'vitest'
import { faceNear } from '@/gui_editor/panels/FacePickerPanel'

const faces = [
  { x: 0.2, y: 0.5, width: 0.1, height: 0.2 },
  { x: 0.4, y: 0.5, width: 0.1, height: 0.2 },
]

// In the second case the distances are 0.11 * 2 = 0.22 and 0.09 * 2 = 0.18, against a reach of
// 0.2.
it.each([
  ['on the first', { x: 0.19, y: 0.45 }, 0],
  ['between them, nearer to the second', { x: 0.31, y: 0.5 }, 1],
  ['beside a face, no further than it is large', { x: 0.2, y: 0.68 }, 0],
  ['far from both', { x: 0.2, y: 0.9 }, undefined],
])('finds the face that a tap %s means', (_where, at, index) => {
  expect(faceNear(at, faces, 2)).toBe(index === undefined ? undefined : faces[index])
})
