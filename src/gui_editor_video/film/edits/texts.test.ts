/*
 * Checks the box, the time and the wording of texts on films of one clip: where a new text lands,
 * and how its box follows later changes. Expected sizes are shares of the canvas, so a height
 * depends on the canvas's proportions as well as on the preset's ratio.
 */
import { expect, test } from 'vitest'
import { addText, placeOfText, setText } from '@/gui_editor_video/film/edits/texts'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'

const filmOf = (sourceWidth: number, sourceHeight: number, durationSec = 10) =>
  withClips(emptyFilm(), [{ sourceWidth, sourceHeight, durationSec, fps: 30 }])
const style = { assetPath: 'pop.json', customText: 'Hi' }

// Ratio 1 on 1920 x 1080 would be 0.8889 high; the cap of 0.5 shrinks both sides by 0.5625, hence
// a width of 0.2813.
test.each([
  ['half as wide as the film', [1920, 1080], 4, 'Hi', [0.5, 0.2222]],
  ['wider on an upright one', [1080, 1920], 4, 'Hi', [0.8, 0.1125]],
  ['never higher than half of it', [1920, 1080], 1, 'Hi', [0.2813, 0.5]],
  ['higher with each line', [1920, 1080], 8, 'a\r\nb\rc\n', [0.5, 0.3333]],
  ['up to six lines', [1920, 1080], 16, '\n'.repeat(9), [0.5, 0.3333]],
])('a new text is %s', (_, [width, height], ratio, text, [sizeW, sizeH]) => {
  const place = placeOfText(filmOf(width!, height!), ratio, text)
  expect(place.sizeW).toBeCloseTo(sizeW!, 4)
  expect(place.sizeH).toBeCloseTo(sizeH!, 4)
  expect([place.posX * 2 + place.sizeW, place.posY * 2 + place.sizeH]).toEqual([1, 1].map((one) => expect.closeTo(one)))
})

test.each([
  ['where the playhead is', 10, 4, [4, 3]],
  ['3 s before the end when that is there', 10, 10, [7, 3]],
  ['as long as a shorter film', 2, 1, [0, 2]],
])('it lies %s', (_, seconds, playhead, span) => {
  const [text] = addText(filmOf(1920, 1080, seconds), style, 4, playhead).textClips
  expect([text!.startSec, text!.durationSec]).toEqual(span)
})

test('letters keep their size when lines come; a text without words goes', () => {
  const film = addText(filmOf(1920, 1080), style, 8, 0)
  const { clipId, place } = film.textClips[0]!
  const longer = setText(film, clipId, { customText: 'Hi\nthere' }).textClips[0]!
  expect(longer.label).toBe('Hi\nthere')
  expect(longer.place.sizeH).toBeCloseTo(place.sizeH * 2)
  expect(longer.place.posY + longer.place.sizeH / 2).toBeCloseTo(0.5)
  // toBe asks for the same object: words that change nothing must hand back the film itself.
  expect(setText(film, clipId, { customText: 'Hi' })).toBe(film)
  expect(setText(film, clipId, { customText: ' ' }).textClips).toEqual([])
})

test('texts that show together lie below each other while there is room', () => {
  let film = filmOf(1920, 1080)
  // Each text lasts 3 s and is 0.2222 high. The one at 5 s meets no other; those at 2 s would need
  // a top of 0.8333, which runs past the bottom, so they go back to the middle.
  for (const seconds of [0, 1, 5, 2, 2]) film = addText(film, style, 4, seconds)
  const tops = film.textClips.map(({ place }) => place.posY)
  expect(tops).toEqual([0.3889, 0.6111, 0.3889, 0.3889, 0.3889].map((top) => expect.closeTo(top, 3)))
})
