/*
 * Runs inWinter on a drawn meadow and on two photos and judges the result by colour: snow must be
 * bright in all three channels, the person must stay darker, and a picture taken in a room must
 * give null.
 */
import { setContentFolder } from '@server/generator/contentFolder'
import { studied } from '@server/generator/faces/study'
import { openPicture, planesOf, within } from '@server/generator/pixels/picture'
import { inWinter } from '@server/generator/repair/winter'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

it('covers a meadow with snow', async () => {
  const plan = planScene(readWish('a meadow at noon'))
  // Subjects are left out, so that nobody stands on the ground that is measured.
  const picture = await stageOf({ ...plan, subjects: [] }).frame(360, 240, 0)
  const winter = await inWinter(await studied(picture), 1)
  /** The mean colour of the lowest quarter. */
  const groundOf = (one: typeof picture) =>
    planesOf(one).map((plane) => plane.subarray(360 * 180).reduce((sum, value) => sum + value, 0) / (360 * 60))
  const [[, green, blue], snow] = [groundOf(picture), groundOf(winter!)] as [number[], number[]]
  expect(green! - blue!).toBeGreaterThan(0.1)
  // The darkest channel decides, since a bright green or blue alone would not be white.
  expect(Math.min(...snow)).toBeGreaterThan(0.6)
})

it('lays snow around somebody on a lawn, and none in a room', async () => {
  setContentFolder('public')
  const winterOf = async (photo: string) => {
    const picture = await within(await openPicture(`tools/content/people/${photo}.jpg`), 900)
    return { picture, winter: await inWinter(await studied(picture), 1) }
  }
  const { picture, winter } = await winterOf('leyla/outdoors')
  const colourAt = (one: typeof picture, x: number, y: number) =>
    planesOf(one).map((plane) => plane[Math.round(y * one.height) * one.width + Math.round(x * one.width)]!)
  for (const x of [0.1, 0.9]) expect(Math.min(...colourAt(winter!, x, 0.8))).toBeGreaterThan(0.7)
  // Here the brightest channel decides: full snow over the person would lift it past 0.6, as even
  // shaded snow has 0.82 in blue.
  expect(Math.max(...colourAt(winter!, 0.47, 0.65))).toBeLessThan(0.6)
  expect((await winterOf('finn/selfie')).winter).toBeNull()
})
