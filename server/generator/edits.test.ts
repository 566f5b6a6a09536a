import { peopleMeant } from '@server/generator/edits'
import type { Somebody } from '@server/generator/models/people'
import { readWish } from '@server/generator/words/wish'
import { expect, test } from 'vitest'

const somebody = (height: number, faceless = false): Somebody => ({
  mask: new Float32Array(),
  head: { x: 0, y: 0, width: height, height },
  faceless,
})
// Hair covers more than a face: the one seen from behind only looks larger than the one whom the photo is of.
const [fromBehind, main, child] = [somebody(70, true), somebody(60), somebody(30)]

test.each([
  ['remove everybody else', [fromBehind, child]],
  ['remove the people in the background', [fromBehind, child]],
  ['remove all people', [fromBehind, main, child]],
  ['remove the woman on the left', [fromBehind]],
  ['remove the man in the middle', [main]],
  ['remove the child', [child]],
])('%s', (words, meant) => {
  expect(peopleMeant([fromBehind, main, child], readWish(words))).toEqual(meant)
})
