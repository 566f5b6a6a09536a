import { expect, test } from 'vitest'
import { isFramed } from '@/engine/vision/trained/paintings'

const side = 100
test.each([
  ['a picture', (x: number, y: number) => x > 20 && x < 50 && y > 10 && y < 50, true],
  ['one seen from its side', (x: number, y: number) => x > 20 && x < 50 && y > x / 4 && y < 60 - x / 4, true],
  ['one that hangs higher than the photo shows', (x: number, y: number) => x > 20 && x < 60 && y < 30, true],
  ['a clock', (x: number, y: number) => Math.hypot(x - 50, y - 50) < 15, false],
  ['a wall behind somebody', (x: number, y: number) => x > 20 && x < 60 && y > 10 && y < 50 && x + y < 85, false],
  ['a door that the photo cuts', (x: number, y: number) => x < 30 && y > 30 && y < 90, false],
])('%s has a frame: %s', (_, isIn, isPicture) => {
  const inside = Uint8Array.from({ length: side * side }, (_, at) => (isIn(at % side, Math.floor(at / side)) ? 1 : 0))
  const area = inside.reduce((sum, value) => sum + value, 0)
  expect(isFramed({ inside, area, worth: 1 }, side, side)).toBe(isPicture)
})
