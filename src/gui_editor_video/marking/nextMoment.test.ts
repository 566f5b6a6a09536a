/*
 * Checks the chosen share by example: with one mark at 0 in a part up to 0.9, two thirds of the
 * open way give 0.6.
 */
import { expect, test } from 'vitest'
import { nextMoment } from '@/gui_editor_video/marking/nextMoment'

test.each([
  ['after a mark at the beginning most of the way is still open', [0], { from: 0, to: 0.9 }, 0.6],
  ['between two marks that lie far apart', [0.1, 0.9], { from: 0, to: 1 }, 0.5],
  ['in the chosen part, whatever is marked outside of it', [0.1, 0.6], { from: 0.5, to: 0.9 }, 0.8],
])('one more mark helps most: %s', (_, marks, part, at) => {
  expect(nextMoment(marks, part)).toBeCloseTo(at)
})
