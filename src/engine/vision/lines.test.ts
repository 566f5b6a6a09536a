import { expect, it, test } from 'vitest'
import { stretched, stretchedLines } from '@/engine/vision/lines'

test.each([50, 12, -30, -50])('stretches a part by %d percent, each line once and in its order', (amount) => {
  const lines = stretchedLines(1000, { from: 0.3, to: 0.7, amount })
  expect(lines.length).toBe(1000 + 4 * amount)
  const steps = [...lines].slice(1).map((line, at) => line - lines[at]!)
  // No part is torn, and none is squeezed away.
  expect(Math.min(...steps)).toBeGreaterThan(0.3)
  expect(Math.max(...steps)).toBeLessThan(3.1)
  // What lies beside it is not touched at all.
  expect([...lines.slice(0, 300)]).toEqual(Array.from({ length: 300 }, (_, line) => line))
  expect([...lines.slice(-300)]).toEqual(Array.from({ length: 300 }, (_, line) => 700 + line))
})

it('makes rows and columns longer, and mixes no colour of see-through pixels in', () => {
  // The upper half is invisible and red, the lower half visible and blue.
  const data = new Uint8ClampedArray(4 * 8 * 4)
  for (let at = 0; at < 32; at++) data.set(at < 16 ? [255, 0, 0, 0] : [0, 0, 255, 255], at * 4)
  const picture = { width: 4, height: 8, data }
  const taller = stretched(picture, { along: 'rows', from: 0, to: 1, amount: 50 })
  expect([taller.width, taller.height]).toEqual([4, 12])
  for (let at = 0; at < taller.data.length; at += 4) if (taller.data[at + 3]) expect(taller.data[at]).toBe(0)
  const wider = stretched(picture, { along: 'columns', from: 0, to: 1, amount: 50 })
  expect([wider.width, wider.height, ...wider.data.slice(-4)]).toEqual([6, 8, 0, 0, 255, 255])
})
