/*
 * Pins the stored description of a media file, down to its exact JSON text.
 */
import { expect, test } from 'vitest'
import { mediaInfoOf, pictureInfoOf } from '@/gui_editor_video/film/mediaInfo'

test('a film tells what was found in its file, and nothing that was not', () => {
  const info = mediaInfoOf({ duration: 4.1, videoDuration: 4, width: 4000, height: 3000, fps: 29.97, hasAudio: true })!
  // 12 million pixels shrink to 2 million, about 1632.99 x 1224.74, cut to whole sides; 4 s x
  // 29.97 rounds to 120 frames.
  expect(JSON.stringify(info)).toBe(
    '{"realWidth":4000,"realHeight":3000,"processWidth":1632,"processHeight":1224,"videoType":"VideoTypes.videoWithAudio","fps":29.97,"frameCount":120,"durationSec":4,"rotationDegrees":0}',
  )
  expect(pictureInfoOf({ width: 1001, height: 1001 })).toMatchObject({ processWidth: 1001, processHeight: 1001 })
  expect(mediaInfoOf({ duration: 3, hasAudio: true })).toBeNull()
})
