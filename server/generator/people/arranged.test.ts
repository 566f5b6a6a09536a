/*
 * Checks with rectangular masks on a small grid when a body counts as ending in the air.
 */
import { endsInAir } from '@server/generator/people/arranged'
import { expect, test } from 'vitest'

const [width, height] = [100, 120]
/**
 * A head 24 high gives probes 7 and 14 rows below a body's last row, and its width of 20 needs
 * more than 18 matching columns: the lap shares just 10.
 */
const head = { x: 40, y: 10, width: 20, height: 24 }
const part = (left: number, top: number, right: number, bottom: number) =>
  Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return x >= left && x < right && y >= top && y < bottom ? 1 : 0
  })

test.each([
  ['a body that whoever goes hid from the chest on', part(30, 10, 70, 60), part(20, 60, 80, 120), true],
  ['a body down to the edge of the photo', part(30, 10, 70, 120), part(70, 20, 100, 120), false],
  ['an elbow above a lap', part(30, 10, 70, 60), part(60, 60, 100, 120), false],
  ['a body above a narrow arm', part(30, 10, 70, 60), part(20, 60, 80, 70), false],
])('%s', (_, body, hole, expected) => {
  expect(endsInAir(body, hole, width, head)).toBe(expected)
})
