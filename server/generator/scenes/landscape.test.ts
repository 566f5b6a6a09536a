/*
 * Renders one small coast frame from a fixed seed and expects red above zero in every pixel.
 */
import { daylightOf } from '@server/generator/scenes/daylight'
import { landscapeStage } from '@server/generator/scenes/landscape'
import { expect, it } from 'vitest'

it('finds a place to stand on where most of the land lies under water', async () => {
  const picture = await landscapeStage('coast', daylightOf('day', 'clear', -0.33), 4177699973).frame(48, 48, 0)
  expect(picture.red.every((value) => value > 0)).toBe(true)
})
