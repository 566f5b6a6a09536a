/*
 * Pins down how far the ends of a part can move and which end a press takes.
 */
import { expect, test } from 'vitest'
import { edgeAt, withEdge } from '@/gui_editor_video/range/range'

test('the ends of a part stay a second apart; a short clip keeps its whole length', () => {
  const part = { from: 0.25, to: 0.75 }
  expect(withEdge(part, 'from', 0.9, 4)).toEqual({ from: 0.5, to: 0.75 })
  expect(withEdge(part, 'to', 0.3, 4)).toEqual({ from: 0.25, to: 0.5 })
  expect(withEdge(part, 'to', 2, 4)).toEqual({ from: 0.25, to: 1 })
  // One second is more than the whole 0.8, so neither end can move.
  expect(withEdge({ from: 0, to: 1 }, 'from', 0.5, 0.8)).toEqual({ from: 0, to: 1 })
})

test('a finger takes the nearer end, which comes to it from further away', () => {
  const part = { from: 0.25, to: 0.75 }
  const taken = (x: number) => Object.values(edgeAt(part, x / 200, 200))
  // At 100 both ends are 50 pixels away, and the tie goes to `to`.
  expect([60, 80, 100, 145, 190].map(taken)).toEqual([
    ['from', false],
    ['from', true],
    ['to', true],
    ['to', false],
    ['to', true],
  ])
})
