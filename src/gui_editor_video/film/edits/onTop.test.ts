/*
 * Checks the size, start and file that stickers and overlays get on a 1080 by 1920 film of ten
 * seconds. The edit functions build the items, which are then read back from their list, with
 * sides as shares of the canvas, rounded to four digits.
 */
import { expect, it } from 'vitest'
import type { TimelineItem } from '@/engine/film/film'
import { addOnTop, addSticker, gifStickerId, replaceSticker } from '@/gui_editor_video/film/edits/onTop'
import { setValues } from '@/gui_editor_video/film/edits/values'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'

const upright = withClips(emptyFilm(), [{ sourceWidth: 1080, sourceHeight: 1920, fps: 30, durationSec: 10 }])
const sticker = (ratio: number, path = 'star.webp') => ({ path, label: 'Star', ratio })
const sides = ({ place }: TimelineItem) => [place.sizeW, place.sizeH].map((side) => +side.toFixed(4))

it('a sticker keeps its shape on any canvas, and is neither too large nor too small', () => {
  // A width of 0.25 gives a height of 0.25 * 1080 / ratio / 1920, so 0.1406 for a square. Ratio
  // 0.2 would be 0.7031 high, so both sides shrink, to 0.1778 by 0.5. Ratio 20 would be 0.007 high
  // and is raised to 0.05.
  const sizes = [2, 1, 0.2, 20].map((ratio) => sides(addSticker(upright, sticker(ratio), 0).textClips[0]!))
  expect(sizes).toEqual([
    [0.25, 0.0703],
    [0.25, 0.1406],
    [0.1778, 0.5],
    [0.25, 0.05],
  ])
})

it('what is new shows on the clips, also when the playhead rests at their end', () => {
  const spans = [2, 9.5, 10].map((seconds) => addSticker(upright, sticker(1), seconds).textClips[0]!.startSec)
  expect(spans).toEqual([2, 7, 7])
  const film = { sourceWidth: 1600, sourceHeight: 900, durationSec: 60, fps: 24 }
  const [onTop] = addOnTop(upright, { clipId: 'overlay_7', label: 'a', source: film }, 4).videoOverlayClips
  // The rest of it is still there to be drawn out.
  expect(onTop).toMatchObject({ clipId: 'overlay_7', startSec: 4, durationSec: 6, contentDurationSec: 60 })
  expect([onTop!.mediaOverlayPath, sides(onTop!)]).toEqual(['clips/overlay_7/0/video.mp4', [0.3, 0.0949]])
})

it('another sticker takes as much room as the old one, also where that changes over time', () => {
  const film = addSticker(upright, sticker(1), 0)
  // The area of 0.2 * 0.2 stays: a square sticker gets the width sqrt(0.04 * 1920 / 1080) = 0.2667
  // and the height 0.04 / 0.2667 = 0.15.
  const placed = setValues(film, 'overlay_0', { sizeW: 0.2, sizeH: 0.2 }, 0)
  const next = replaceSticker(placed, 'overlay_0', sticker(1, 'stickers/giphy/AbC123.gif')).textClips[0]!
  expect([sides(next), next.stickerGiphyId]).toEqual([[0.2667, 0.15], 'AbC123'])
  expect(replaceSticker(film, 'overlay_0', sticker(1))).toBe(film)
  const names = ['stickers/giphy/a-b.gif', 'x/stickers/giphy/ab.gif', 'stickers/giphy/ab.GIF']
  expect(names.map(gifStickerId)).toEqual([undefined, undefined, undefined])
})
