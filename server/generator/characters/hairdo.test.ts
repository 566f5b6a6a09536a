import { canon } from '@server/generator/characters/face'
import { columns, placeOf, rows } from '@server/generator/characters/growth'
import { hairdoSeen } from '@server/generator/characters/hairdoSeen'
import type { HairStyle } from '@server/generator/characters/person'
import { someone } from '@server/generator/characters/person'
import { toyBody } from '@server/generator/characters/toy/body'
import { expect, it } from 'vitest'

/** A head of hair that reaches from the forehead at `line` over the skull, and down beside the face to `low`. */
const seen = (line: number, low: number, beside = 10) => {
  const cover = Float32Array.from({ length: columns * rows }, (_, at) => {
    const [x, y] = placeOf(at)
    const isOnTop = y > line && Math.hypot(x / 9, (y - 4.5) / 10) < 1
    return isOnTop || (Math.abs(x) > 6.6 && Math.abs(x) < beside && y < 8 && y > low) ? 1 : 0
  })
  return { hair: { cover, tone: new Float32Array(cover.length).fill(0.5), palette: [] } }
}

it.each<[string, ReturnType<typeof seen>, HairStyle, { form: string; fringe: boolean } | null]>([
  ['long hair', seen(10, -14), 'long', { form: 'long', fringe: false }],
  ['long hair with a fringe', seen(6, -14), 'mane', { form: 'long', fringe: true }],
  ['short hair that falls onto the forehead', seen(6, 3, 8.5), 'pixie', { form: 'down', fringe: true }],
  ['short hair that stands off the head', seen(10, 3, 8.5), 'side', { form: 'up', fringe: false }],
  ['a shaven head', seen(30, 30), 'bald', null],
])('reads %s', (_, own, style, expected) => {
  const read = hairdoSeen(own, (x, y) => [x, y], canon.points, style)
  expect(read && { form: read.form, fringe: read.fringe !== null }).toEqual(expected)
})

it('hangs as low on the side that a turned head hides', () => {
  const own = seen(10, -14)
  const half = own.hair.cover.map((value, at) => (placeOf(at)[0] < 0 && placeOf(at)[1] < -4 ? 0 : value))
  const read = hairdoSeen({ ...own, hair: { ...own.hair, cover: half } }, (x, y) => [x, y], canon.points, 'long')!
  expect(read.tips).toBeLessThan(-11)
})

it('shows a thumb up, never down', () => {
  const body = toyBody(someone(3, { age: 30, strong: 0.9 }), 'thumb')
  const heights = body.flatMap(({ points }) => {
    const corners = Array.from({ length: points.length / 3 }, (_, at) => points.subarray(at * 3, at * 3 + 3))
    // Before the chest there is nothing but that hand.
    return corners.filter(([x, , z]) => x! > 4.5 && z! > 5.2).map(([, y]) => y!)
  })
  const fist = heights.toSorted((one, other) => one - other)[heights.length >> 1]!
  expect(Math.max(...heights) - fist).toBeGreaterThan(1.5 * (fist - Math.min(...heights)))
})
