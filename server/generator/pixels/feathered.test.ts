/*
 * Builds a brown area beside a striped wall with a mixed seam, gives it a stepped mask, and checks
 * that feathering finds the true shares on both sides and in the seam.
 */
import { feathered } from '@server/generator/pixels/feathered'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

test('a pixel belongs to the inside by as much as it shows of it, whatever pattern the outside has', () => {
  const [width, height] = [60, 60]
  const picture = emptyPicture(width, height)
  const [mask, trust] = [new Float32Array(width * height), new Float32Array(width * height)]
  for (let at = 0; at < mask.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    // Brown until column 28, a wall in stripes from column 32, and half of each between them.
    const share = x < 28 ? 1 : x < 32 ? 0.5 : 0
    const wall = y % 8 < 4 ? 0.9 : 0.7
    picture.red[at] = share * 0.4 + (1 - share) * wall
    picture.green[at] = share * 0.2 + (1 - share) * wall
    picture.blue[at] = share * 0.1 + (1 - share) * wall
    // The mask ends in steps.
    mask[at] = x < (y % 10 < 5 ? 28 : 32) ? 1 : 0
    // Columns 26 to 33 are hardly trusted, so the answer there has to come from the colours.
    trust[at] = x < 26 || x > 33 ? 1 : 0.05
  }
  const soft = feathered(picture, mask, trust, 8, 0.01)
  // These rows meet both stripes and both mask steps: at column 30 the mask says 0 in rows 22 and
  // 31, but 1 in rows 26 and 38.
  const at = (x: number) => [22, 26, 31, 38].map((y) => soft[y * width + x]!)
  for (const value of at(20)) expect(value).toBeGreaterThan(0.93)
  for (const value of at(30)) expect(Math.abs(value - 0.5)).toBeLessThan(0.12)
  for (const value of at(40)) expect(value).toBeLessThan(0.07)
})
