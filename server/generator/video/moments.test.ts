/*
 * Checks how planesAt blends neighbouring moments and holds the last one before a cut.
 */
import { planesAt } from '@server/generator/video/moments'
import { expect, it } from 'vitest'

it('lets one moment of a film go over into the next, but not across a cut', () => {
  const moment = (seconds: number, value: number, isCut = false) => ({
    seconds,
    isCut,
    planes: [Float32Array.of(value)],
  })
  const moments = [moment(0, 0, true), moment(2, 1), moment(3, 5, true)]
  // 0.5 lies a quarter of the way from 0 to 2, hence 0.25; 2.9 keeps 1, as the moment at 3 is a
  // cut.
  expect([0, 0.5, 2, 2.9, 3, 9].map((seconds) => planesAt(moments, seconds)[0]![0])).toEqual([0, 0.25, 1, 1, 5, 5])
})
