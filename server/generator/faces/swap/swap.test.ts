/*
 * Runs whole swaps on crops of one sample photo, with real face detection but ages set by each
 * test. The mocked guess hands out the queued ages in the order in which `swapped` checks people:
 * first whoever gives the face, then the wearer at each point. So the ages have to be queued
 * before the swap starts.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { impressionOf } from '@server/generator/faces/impression'
import { headsIn } from '@server/generator/faces/study'
import { swapped } from '@server/generator/faces/swap/swap'
import { cropped, openPicture, type Picture, resized } from '@server/generator/pixels/picture'
import { beforeAll, describe, expect, it, vi } from 'vitest'

vi.mock(import('@server/generator/faces/impression'))
/** One after the other; what is known of a photo is not guessed again. */
const guessed = (...ages: number[]) => {
  for (const age of ages) vi.mocked(impressionOf).mockResolvedValueOnce({ age, male: 0 })
}

const sample = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

describe('a face swap', () => {
  let photo: Picture
  let shift = 0
  /** A photo that nobody has seen yet. */
  const newFace = () => cropped(photo, 1130 + shift++, 180, 420, 460)
  beforeAll(async () => {
    photo = await openPicture(join(sample, 'sample6.jpg'))
  })

  it('changes the face but not the hair above it, and leaves a child in the group as it is', async () => {
    const pair = cropped(photo, 100, 250, 1000, 600)
    const { faces } = await headsIn(pair)
    const places = faces
      .sort((one, other) => one.centre.x - other.centre.x)
      .map(({ centre }) => ({ x: centre.x / pair.width, y: centre.y / pair.height }))
    // Giver, adult, child: the points run from left to right. The child's refusal is only
    // collected, as one of two points succeeds.
    guessed(30, 30, 9)
    const after = await swapped(newFace(), pair, places.slice(0, 2))
    const changeAt = (x: number, y: number) => {
      let most = 0
      for (let row = -30; row < 30; row++)
        for (let column = -30; column < 30; column++) {
          const at = (Math.round(y * pair.height) + row) * pair.width + Math.round(x * pair.width) + column
          most = Math.max(most, Math.abs(after.green[at]! - pair.green[at]!))
        }
      return most
    }
    const [adult, child] = places as [{ x: number; y: number }, { x: number; y: number }]
    expect(changeAt(child.x, child.y)).toBe(0)
    expect(changeAt(adult.x, adult.y)).toBeGreaterThan(0.1)
    // 0.33 of 600 rows lies 198 pixels above the centre of the face.
    expect(changeAt(adult.x, adult.y - 0.33)).toBeLessThan(0.02)
  })

  it.each([
    ['takes no face from a child', [9], 'child_face'],
    ['gives none to a child alone', [30, 9], 'child_face'],
  ])('%s', async (_name, ages, errorCode) => {
    // With [9] `checkTaken` throws before any point is tried; with [30, 9] the only point is
    // refused, so its reason ends the job.
    guessed(...ages)
    await expect(swapped(newFace(), newFace(), [undefined])).rejects.toMatchObject({ errorCode })
  })

  it('takes no face that is far too small', async () => {
    guessed(30, 30)
    // One face is 8.4 times as large as the other. Blurred eyes in `checkTaken` and the comparison
    // of sizes in `checkWearer` both end in this code.
    const [small, large] = [await resized(newFace(), 100, 110), await resized(newFace(), 840, 920)]
    await expect(swapped(small, large, [undefined])).rejects.toMatchObject({ errorCode: 'face_small' })
  })
})
