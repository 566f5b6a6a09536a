import { studied } from '@server/generator/faces/study'
import { planesOf } from '@server/generator/pixels/picture'
import { inWinter } from '@server/generator/repair/winter'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

it('covers a meadow with snow', async () => {
  const plan = planScene(readWish('a meadow at noon'))
  const picture = await stageOf({ ...plan, subjects: [] }).frame(360, 240, 0)
  const winter = await inWinter(await studied(picture), 1)
  /** The mean colour of the lowest quarter. */
  const groundOf = (one: typeof picture) =>
    planesOf(one).map((plane) => plane.subarray(360 * 180).reduce((sum, value) => sum + value, 0) / (360 * 60))
  const [[, green, blue], snow] = [groundOf(picture), groundOf(winter!)] as [number[], number[]]
  expect(green! - blue!).toBeGreaterThan(0.1)
  expect(Math.min(...snow)).toBeGreaterThan(0.6)
})
