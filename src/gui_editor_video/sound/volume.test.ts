/*
 * Checks the volume limit that follows from a sound's peak, and that slider places and volumes
 * turn into each other.
 */
import { expect, test } from 'vitest'
import { loudestVolume, placeOf, volumeAt } from '@/gui_editor_video/sound/volume'

test.each([
  [undefined, 200],
  [100, 200],
  [16_384, 200],
  [20_000, 163],
  [32_767, 100],
])('a sound with a peak of %s can be turned up to %i %%', (peak, volume) => {
  expect(loudestVolume(peak)).toBe(volume)
})

// Place 150 with a most of 130 is halfway up the upper half: 100 + 0.5 * 30 = 115.
test.each([
  [50, 200, 50],
  [150, 200, 150],
  [150, 130, 115],
  [200, 130, 130],
  [180, 100, 100],
])('the slider at %i of a sound that goes to %i %% gives %i %%, and opens there', (place, most, volume) => {
  expect(volumeAt(place, most)).toBe(volume)
  expect(volumeAt(placeOf(volume, most), most)).toBe(volume)
})
