import type { Somebody } from '@server/generator/models/people'
import { armAcross, ownerOf } from '@server/generator/people/hands'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

const [width, height] = [100, 60]
const picture = emptyPicture(width, height)
const area = (left: number, right: number, top = 0): Float32Array =>
  new Float32Array(width * height).map((_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return x >= left && x < right && y >= top ? 1 : 0
  })
const somebody = (left: number, right: number): Somebody => ({
  mask: area(left, right, 20),
  head: { x: (left + right) / 2, y: 5, width: 10, height: 15 },
  faceless: false,
})
/** Small and far away, just above the first one's shoulder. */
const passer: Somebody = {
  mask: area(10, 20).map((value, at) => (at < 20 * width ? value : 0)),
  head: { x: 10, y: 2, width: 10, height: 12 },
  faceless: false,
}
const people = [somebody(10, 45), somebody(50, 90), passer]

// Both hands lie on the person on the left.
test.each([
  ['on a neighbour, with a sleeve beyond the wrist', { x: 40, y: 40 }, { x: 30, y: 40 }, 1],
  ['of an own arm', { x: 28, y: 45 }, { x: 34, y: 45 }, 0],
  ['of an arm around the neck, before somebody far away', { x: 15, y: 24 }, { x: 15, y: 34 }, 1],
  ['that comes from below, where nobody is', { x: 5, y: 40 }, { x: 11, y: 38 }, -1],
])('a hand %s', (_, wrist, middle, owner) => {
  const joints = Array.from({ length: 21 }, (_, index) => ({ ...(index ? middle : wrist), z: 0 }))
  const shape = area(Math.min(wrist.x, middle.x) - 3, Math.max(wrist.x, middle.x) + 4, Math.min(wrist.y, middle.y) - 2)
  expect(ownerOf({ joints, size: 10 }, shape, people, picture)).toBe(owner)
})

test.each([
  ['an arm that reaches over a gap belongs to whoever it comes from', 30, 0],
  ['an elbow that touches a neighbour belongs to its own side', 52, undefined],
])('%s', (_, wrist, owner) => {
  const reaching = somebody(60, 95)
  // Both are a part of the mask of whoever stands on the left.
  const arm = area(30, 60, 38).map((value, at) => (at < 44 * width ? value : 0))
  const holder = { ...reaching, mask: area(2, 30, 10).map((value, at) => Math.max(value, arm[at]!)) }
  const joints = Array.from({ length: 21 }, (_, index) => ({ x: wrist - (index ? 7 : 0), y: 41, z: 0 }))
  expect(armAcross({ joints, size: 7 }, [reaching, holder], picture)?.owner).toBe(owner)
})
