import { expect, test } from 'vitest'
import { shapeUnder } from '@/engine/vision/trained/glances'

const side = 60
const shapeOf = (left: number, top: number, right: number, bottom: number, worth = 0.95) => {
  const inside = Uint8Array.from({ length: side * side }, (_, at) => {
    const [x, y] = [at % side, Math.floor(at / side)]
    return x >= left && x < right && y >= top && y < bottom ? 1 : 0
  })
  return { inside, area: (right - left) * (bottom - top), worth }
}
const [armchair, cushion, button] = [shapeOf(5, 5, 55, 55), shapeOf(20, 20, 40, 35), shapeOf(28, 28, 31, 31)]

/** Small parts in which a cushion is seen as far as they lie on it, and one large part that shows everything. */
const glances = Array.from({ length: 100 }, (_, index) => {
  const [x, y] = [(index % 10) * 6, Math.floor(index / 10) * 6]
  const isOn = x >= 18 && x < 40 && y >= 18 && y < 35
  return { x: x * 10, y: y * 10, width: 60, height: 60, like: isOn ? 0.8 : 0.02 }
}).concat({ x: 0, y: 0, width: 600, height: 600, like: 0.3 })

test('what warm parts show is the shape that lies like them, and neither what holds it nor a part of it', () => {
  expect(shapeUnder(glances, [armchair, button, cushion], side, 10)).toBe(cushion)
})

test('nothing is found where no steady shape lies there', () => {
  expect(shapeUnder(glances, [shapeOf(20, 20, 40, 35, 0.5), shapeOf(0, 45, 60, 60)], side, 10)).toBeNull()
  expect(shapeUnder(glances, [], side, 10)).toBeNull()
})
