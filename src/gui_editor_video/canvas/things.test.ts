/*
 * Checks, on one small film, which thing taps and fingers get where several lie over each other,
 * and that placing and filling yield exact geometry. The edits run on plain film documents,
 * without a session or a page. Each result is read back through thingAt or the returned transform,
 * so choosing and placing are tested against the same boxes.
 */
import { expect, it } from 'vitest'
import type { VideoProjectDocument } from '@/engine/film/film'
import { grasped, tapped, thingAt } from '@/gui_editor_video/canvas/things'
import { addItem } from '@/gui_editor_video/film/edits/add'
import { addKeyframe } from '@/gui_editor_video/film/edits/keyframes'
import { filledOrWhole, placeAnew } from '@/gui_editor_video/film/edits/place'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'

/** A wide clip; a sticker over its middle, and below that a picture. */
function sample(): VideoProjectDocument {
  // The clip outlasts the overlays by a second, which leaves 3.5 as a moment when it shows without
  // them.
  const clip = { sourceWidth: 2000, sourceHeight: 1000, fps: 30, durationSec: 4 }
  const place = { posX: 0.4, posY: 0.4, sizeW: 0.2, sizeH: 0.2, rotation: 0 }
  const item = { label: 'sun', startSec: 0, durationSec: 3, fps: 0 }
  const film = addItem(withClips(emptyFilm(), [clip]), 'textClips', { ...item, stickerAssetPath: 'sun.webp', place })
  // Added last, the picture still lies below the sticker: thingsAt puts texts above media,
  // whatever the order of adding.
  return addItem(film, 'videoOverlayClips', { ...item, place: { ...place, posX: 0.45, sizeW: 0.5 } })
}
/**
 * Both overlays are numbered in one count, though they lie in different lists.
 */
const [sticker, picture, clip] = ['overlay_0', 'overlay_1', 'clip_0']
const middle = { x: 0.5, y: 0.5 }

it('a tap chooses the uppermost thing, the next ones what lies below, and then it begins anew', () => {
  const film = sample()
  const next = (chosen: string | null, at = middle, second = 1) => tapped(film, second, at, chosen)
  // After the clip, the last of three, the index runs past the end and the sticker comes again.
  expect([next(null), next(sticker), next(picture), next(clip)]).toEqual([sticker, picture, clip, sticker])
  // Only the clip lies in this corner. A chosen sticker isn't found there, so the clip is first; a
  // chosen clip has nothing else to pass to and gives null.
  expect([next(sticker, { x: 0.1, y: 0.1 }), next(clip, { x: 0.1, y: 0.1 })]).toEqual([clip, null])
  // Both are over then.
  expect(next(null, middle, 3.5)).toBe(clip)
})

it('a finger takes what is chosen, also from below; a clip comes along only when it is chosen', () => {
  const film = sample()
  const taken = (chosen: string | null, at = middle) => grasped(film, 1, at, chosen)?.item.clipId
  // The chosen picture wins over the sticker above it, but a chosen clip yields to any overlay
  // under the finger.
  expect([taken(null), taken(picture), taken(clip)]).toEqual([sticker, picture, sticker])
  expect([taken(null, { x: 0.1, y: 0.1 }), taken(clip, { x: 0.1, y: 0.1 })]).toEqual([undefined, clip])
})

it('what is placed anew lies exactly where its box was brought', () => {
  for (const id of [sticker, clip]) {
    // The keyframe lies at second 0 while the box is read and placed at second 1, so the result
    // has to hold between keyframes too.
    const film = addKeyframe(sample(), id, 0)
    const { box } = thingAt(film, 1, id)!
    // Both sides grow by the same factor, which keeps the thing's proportions.
    const to = { x: 0.3, y: 0.6, width: box.width * 2, height: box.height * 2, angle: 1 }
    const placed = placeAnew(film, id, [box, to], 1)
    const result = thingAt(placed, 1, id)!.box
    for (const key of ['x', 'y', 'width', 'height', 'angle'] as const) expect(result[key]).toBeCloseTo(to[key], 9)
  }
})

it('a clip fills the canvas and then shows whole again, with its crop', () => {
  const wide = sample()
  const film = { ...wide, canvasWidth: 1000 }
  const crop = { left: 0, top: 0, right: 0.75, bottom: 1 }
  const [item] = film.videoClips as [(typeof film.videoClips)[0]]
  const cropped = { ...item, transform: { ...item.transform, crop } }
  const filled = filledOrWhole(film, cropped)
  // The crop leaves 1500 of 2000 by 1000, a shape of 3:2. Fitted to the square canvas it is two
  // thirds as high, so filling takes a scale of 1.5.
  expect(filled).toMatchObject({ scale: 1.5, crop })
  expect(filledOrWhole(film, { ...item, transform: filled })).toMatchObject({ scale: 1, crop })
  // On its side, and seen in a mirror, it stays so.
  const onSide = { ...item.transform, scale: 0.2, rotation: Math.PI / 2, mirrored: true }
  const whole = filledOrWhole(wide, { ...item, transform: onSide })
  // Turned upright, the clip is twice as high as the canvas at scale 1, so 0.5 shows it whole. Its
  // width is then a quarter of the canvas, hence 2 to fill it.
  expect(whole).toEqual({ ...onSide, scale: expect.closeTo(0.5) })
  expect(filledOrWhole(wide, { ...item, transform: whole }).scale).toBeCloseTo(2)
})
