import { expect, test } from 'vitest'
import type { VideoProjectDocument } from '@/engine/film/film'
import { setCanvas } from '@/gui_editor_video/film/edits/canvas'
import { addCaptions, type CaptionLine, setCaption } from '@/gui_editor_video/film/edits/captions'
import { duplicate } from '@/gui_editor_video/film/edits/duplicate'
import { moveClip, moveItem } from '@/gui_editor_video/film/edits/move'
import { remove } from '@/gui_editor_video/film/edits/remove'
import { replaceMedium } from '@/gui_editor_video/film/edits/replace'
import { addSound, addVoice } from '@/gui_editor_video/film/edits/sound'
import { setSpeed } from '@/gui_editor_video/film/edits/speed'
import { split } from '@/gui_editor_video/film/edits/split'
import { trimEnd, trimStart } from '@/gui_editor_video/film/edits/trim'
import { setLinkMode } from '@/gui_editor_video/film/edits/values'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { asSpoken, linesOf } from '@/gui_editor_video/film/spokenWords'
import { withClips } from '@/gui_editor_video/film/testing'

type Film = VideoProjectDocument
const source = { sourceWidth: 1080, sourceHeight: 1920, durationSec: 10, fps: 30 }
const twoClips = withClips(emptyFilm(), [source, source])
const look = { assetPath: 'pop.json' }
const line = (text: string, startSec: number, endSec: number): CaptionLine => ({ text, startSec, endSec })
const said = [line('one', 1, 2), line('two', 4, 6), line('three', 12, 14)]
const captioned = addCaptions(twoClips, twoClips, said, look, 4)
/** What shows, with its times. */
const shown = (film: Film) =>
  film.textClips.flatMap(linesOf).map(({ line, from, to }) => `${line.text} ${+from.toFixed(3)}-${+to.toFixed(3)}`)

test.each<[string, (film: Film) => Film, string[]]>([
  ['a cut in two changes nothing', (film) => split(film, 'clip_0', 5), ['one 1-2', 'two 4-6', 'three 12-14']],
  [
    'a part that is cut out takes its lines along',
    (film) => remove(split(split(film, 'clip_0', 3), 'clip_2', 7), 'clip_2'),
    ['one 1-2', 'three 8-10'],
  ],
  ['what is left of a line stays', (film) => trimEnd(film, 'clip_0', 5), ['one 1-2', 'two 4-5', 'three 7-9']],
  ['a word that is nearly gone goes', (film) => trimStart(film, 'clip_0', 1.8), ['two 2.2-4.2', 'three 10.2-12.2']],
  ['another order', (film) => moveClip(film, 'clip_1', 0), ['three 2-4', 'one 11-12', 'two 14-16']],
  ['another speed', (film) => setSpeed(film, 'clip_0', 2), ['one 0.5-1', 'two 2-3', 'three 7-9']],
  [
    'a copy brings its lines',
    (film) => duplicate(film, 'clip_0'),
    ['one 1-2', 'two 4-6', 'one 11-12', 'two 14-16', 'three 22-24'],
  ],
  [
    'another film in the place of a clip',
    (film) => replaceMedium(film, 'clip_0', { ...source, version: 1, durationSec: 3 }),
    ['three 5-7'],
  ],
])('captions stay with their words, linked or not: %s', (_, edit, lines) => {
  for (const isLinked of [true, false]) expect(shown(edit(setLinkMode(captioned, isLinked)))).toEqual(lines)
})

const word = (text: string, startSec: number, endSec: number) => ({ text, startSec, endSec })
const sentence = {
  ...line('We went, to the sea', 2, 6.4),
  words: [word('We ', 0, 0.5), word('went, ', 0.5, 1), word('to ', 2, 2.5), word('the ', 2.5, 3), word('sea', 3, 4)],
}
const worded = addCaptions(twoClips, twoClips, [sentence], look, 4)

test.each<[string, (film: Film) => Film, string[]]>([
  ['the end', (film) => trimEnd(film, 'clip_0', 3.3), ['We went, 2-3.3']],
  ['the end, after its last word', (film) => trimEnd(film, 'clip_0', 6.2), ['We went, to the sea 2-6.2']],
  ['the start', (film) => trimStart(film, 'clip_0', 2.6), ['went, to the sea 0-3.8']],
  [
    'a part within',
    (film) => remove(split(split(film, 'clip_0', 2.5), 'clip_2', 4), 'clip_2'),
    ['We to the sea 2-4.9'],
  ],
  [
    'another clip within',
    (film) => moveClip(split(film, 'clip_0', 3.5), 'clip_1', 1),
    ['We went, 2-3.4', 'to the sea 14-16.4'],
  ],
  [
    'a part twice',
    (film) => duplicate(split(split(film, 'clip_0', 3.5), 'clip_2', 5), 'clip_2'),
    ['We went, to the 2-5', 'to the sea 5.5-7.9'],
  ],
  ['half the speed', (film) => trimEnd(setSpeed(film, 'clip_0', 0.5), 'clip_0', 7), ['We went, 4-6.4']],
  [
    'the slowest speed after the fastest',
    (film) => setSpeed(setSpeed(film, 'clip_0', 4), 'clip_0', 0.25),
    ['We went, to the sea 8-24.4'],
  ],
])('a line keeps the words that are still heard: %s', (_, edit, lines) => {
  expect(shown(edit(worded))).toEqual(lines)
  // Words that the person has put right are cut the same way.
  const { clipId, captionCues } = worded.textClips[0]!
  const corrected = setCaption(worded, clipId, captionCues![0]!.overlayId, { customText: 'We swam, to the sea' })
  expect(shown(edit(corrected))).toEqual(lines.map((one) => one.replace('went', 'swam')))
})

test('a film that says something twice is heard once, and gets its lines twice', () => {
  const film = duplicate(twoClips, 'clip_0')
  const heard = asSpoken(film)
  expect(heard.videoClips).toHaveLength(2)
  expect(shown(addCaptions(film, heard, said, look, 4))).toEqual([
    'one 1-2',
    'two 4-6',
    'one 11-12',
    'two 14-16',
    'three 22-24',
  ])
  const voiced = addVoice(film, { path: 'audio/voice.m4a', durationSec: 4 }, 3, 0)
  expect([asSpoken(voiced), asSpoken(twoClips)]).toEqual([voiced, twoClips])
})

test('a clip with another speed is heard as it was spoken, and its lines come when it says them', () => {
  // Its middle plays at twice the speed, and its copy at half.
  const faster = setSpeed(twoClips, 'clip_0', 2, { from: 0.3, to: 0.8 })
  const film = setSpeed(duplicate(faster, 'clip_0'), 'clip_2', 0.5)
  const heard = asSpoken(film)
  expect(heard.videoClips.map(({ startSec, durationSec }) => [startSec, durationSec])).toEqual([
    [0, 10],
    [10, 10],
  ])
  expect(shown(addCaptions(film, heard, said, look, 4))).toEqual([
    'one 1-2',
    'two 3.5-4.5',
    'one 9.5-11.5',
    'two 15.5-19.5',
    'three 29.5-31.5',
  ])
})

test('who talks over the film keeps their words when clips change, and takes them along', () => {
  const voice = addVoice(twoClips, { path: 'audio/voice.m4a', durationSec: 4 }, 3, 0)
  const film = addCaptions(voice, voice, said, look, 4)
  expect(shown(moveClip(film, 'clip_1', 0))).toEqual(['three 2-4', 'two 4-6', 'one 11-12'])
  expect(shown(moveItem(film, 'audio_0', 8))).toEqual(['one 1-2', 'two 9-11', 'three 12-14'])
  const music = addSound(twoClips, { path: 'assets/music/calm.mp3', label: 'Calm', durationSec: 20 }, 0)
  expect(shown(remove(addCaptions(music, music, said, look, 4), 'audio_0')), 'music says nothing').toHaveLength(3)
})

test('captions of an earlier form of the film find their words; new ones take the place of the old', () => {
  const changed = trimStart(moveClip(twoClips, 'clip_1', 0), 'clip_0', 13)
  const film = addCaptions(changed, twoClips, said, look, 4)
  expect(shown(film)).toEqual(['three 2-4', 'two 11-13'])
  const moved = { ...film, textClips: film.textClips.map((item) => ({ ...item, place: { ...item.place, posY: 0.1 } })) }
  const again = addCaptions(moved, moved, [line('new', 0, 30)], { assetPath: 'neon.json' }, 4)
  expect(shown(again)).toEqual(['new 0-10'])
  expect(again.textClips[0]).toMatchObject({ text: { assetPath: 'neon.json' }, place: { posY: 0.1 } })
  expect(addCaptions(film, film, [line(' ', 0, 1), line('late', 40, 41)], look, 4)).toBe(film)
})

test('they stand below, and change their look together but their words one by one', () => {
  const { clipId, place, captionCues } = captioned.textClips[0]!
  expect([place.posX, place.posY, place.sizeW, place.sizeH]).toEqual(
    [0.1, 0.8375, 0.8, 0.1125].map((one) => expect.closeTo(one)),
  )
  const second = captionCues![1]!.overlayId
  const film = setCaption(captioned, clipId, second, { customText: 'zwei', color: 0xff0000 })
  expect(shown(film)).toEqual(['one 1-2', 'zwei 4-6', 'three 12-14'])
  expect(film.textClips[0]!.text!.color).toBe(0xff0000)
  expect(setCaption(film, clipId, second, { customText: 'zwei' })).toBe(film)
  const less = setCaption(film, clipId, second, { customText: ' ' })
  expect(shown(less)).toEqual(['one 1-2', 'three 12-14'])
  const none = less.textClips[0]!.captionCues!.reduce(
    (now, { overlayId }) => setCaption(now, clipId, overlayId, { customText: '' }),
    less,
  )
  expect(none.textClips).toEqual([])
  expect(setCanvas(captioned, { width: 1920, height: 1080 }).textClips[0]!.place.posY).toBeLessThan(1)
})
