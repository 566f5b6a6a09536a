/*
 * Runs `inAutumn` on two real photos and checks how far colours shift from green to red. Outdoors
 * it compares trees, lawn and a shirt, each measured as a change against the untouched picture;
 * for a selfie it expects `null`.
 */
import { setContentFolder } from '@server/generator/contentFolder'
import { studied } from '@server/generator/faces/study'
import { openPicture, planesOf, within } from '@server/generator/pixels/picture'
import { inAutumn } from '@server/generator/repair/autumn'
import { expect, it } from 'vitest'

setContentFolder('public')

it('colours trees more than lawns and nobody in between, and no room', async () => {
  const autumnOf = async (photo: string) => {
    const picture = await within(await openPicture(`tools/content/people/${photo}.jpg`), 800)
    // A fixed seed keeps the scattered colours and leaves the same in every run.
    return { picture, autumn: await inAutumn(await studied(picture), 1) }
  }
  const { picture, autumn } = await autumnOf('samira/outdoors')
  /** How much redder than green a part of the picture is, by its rows and columns in shares. */
  const warmth = (one: typeof picture, [left, right]: [number, number], [top, bottom]: [number, number]) => {
    const [red, green] = planesOf(one)
    let sum = 0
    for (let y = Math.floor(top * one.height); y < bottom * one.height; y++)
      for (let x = Math.floor(left * one.width); x < right * one.width; x++)
        sum += red[y * one.width + x]! - green[y * one.width + x]!
    return sum / ((right - left) * (bottom - top) * one.width * one.height)
  }
  // Subtracting the original leaves only what autumn added, so a shirt that was red before does
  // not count as warmed.
  const more = (...part: [[number, number], [number, number]]) => warmth(autumn!, ...part) - warmth(picture, ...part)
  const [trees, lawn, shirt] = [
    more([0.05, 0.3], [0.05, 0.25]),
    more([0.02, 0.3], [0.75, 0.95]),
    more([0.46, 0.54], [0.3, 0.4]),
  ]
  expect(trees).toBeGreaterThan(lawn + 0.05)
  expect(lawn).toBeGreaterThan(shirt)
  // Not exactly zero: this leaves room for a slight drift in either direction.
  expect(Math.abs(shirt)).toBeLessThan(0.04)
  expect((await autumnOf('finn/selfie')).autumn).toBeNull()
})
