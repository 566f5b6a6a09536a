/*
 * Checks the timeline's arithmetic without drawing anything: zoom and ruler steps, picture slots,
 * the row of tiles while a clip is lifted, section rows and layers, the choice under the playhead,
 * and the list that React compares. Films are built from plain lengths and then passed through the
 * real edits, so row numbers and ids come from those edits. The pixel values follow from the
 * constants in the modules under test, and changing a tile width, row height or zoom step changes
 * them too.
 */
import { describe, expect, test } from 'vitest'
import { newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { addItem } from '@/gui_editor_video/film/edits/add'
import { trimEnd } from '@/gui_editor_video/film/edits/trim'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { chosenAt } from '@/gui_editor_video/film/timeline'
import { pictureSlots, pictureStep } from '@/gui_editor_video/timeline/pictureSlots'
import {
  type Lifted,
  orderOf,
  placeOnTime,
  placesInOrder,
  pushWithin,
  tileWidth,
} from '@/gui_editor_video/timeline/places'
import { inLayers, rowsHeight, rowsOf, type SectionList, secondOfName } from '@/gui_editor_video/timeline/sections'
import { rulerTime, timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { tilesOf } from '@/gui_editor_video/timeline/useTiles'
import { restingZoom, rulerStepsAt, zoomWithin } from '@/gui_editor_video/timeline/zoom'

/**
 * Each number is the length in seconds of one clip. The clips follow one another and get the ids
 * clip_0, clip_1 and so on, which later tests rely on.
 */
const filmOf = (...seconds: number[]): VideoProjectDocument =>
  withClips(
    emptyFilm(),
    seconds.map((durationSec) => ({ sourceWidth: 1920, sourceHeight: 1080, fps: 30, durationSec })),
  )
/**
 * Gives back a new film, so calls must be chained or reassigned. No row is passed: adding the item
 * decides it, and items that overlap end up in different rows.
 */
const lying = (film: VideoProjectDocument, list: SectionList, from: number, to: number) =>
  addItem(film, list, { label: '', startSec: from, durationSec: to - from, fps: 0 })

test('the zoom follows fingers within its limits, rests at its steps, and the ruler stays readable', () => {
  expect([7.9, 100.4, 1000].map(zoomWithin)).toEqual([9, 100.4, 399])
  // Rounds to multiples of 3: 50 / 3 is 16.67, so 17 steps make 51, while 100.4 falls back to 33
  // steps, 99.
  expect([9.4, 50, 100.4, 399].map(restingZoom)).toEqual([9, 51, 99, 399])
  // The thresholds are inclusive: 150 still gets quarter seconds, 149 drops to the next entry.
  // Each pair is the step, then the label interval.
  expect([150, 149, 20, 9].map((zoom) => Object.values(rulerStepsAt(zoom)))).toEqual([
    [0.25, 1],
    [0.5, 1],
    [1, 5],
    [5, 30],
  ])
  // Minutes do not roll over into hours, hence 60:00.
  expect([timeCode(75.4), timeCode(3600), rulerTime(65)]).toEqual(['01:15', '60:00', '1:05'])
})

describe('the pictures of a strip', () => {
  // Starts at second 2, so that a mix-up of film time and file time would show in the results.
  const clip = (more: Partial<TimelineItem> = {}) =>
    newItem({ clipId: 'clip_0', label: '', startSec: 2, durationSec: 10, fps: 30, ...more })
  const slotsOf = (item: TimelineItem, zoom: number, from = 0, to = 1e6) =>
    pictureSlots(item, placeOnTime(item, zoom), from, to)

  test('hold on to their moments when the start is trimmed or the clip runs faster', () => {
    const whole = slotsOf(clip(), 50)
    expect(whole.map(({ seconds }) => seconds)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9])
    // The clip begins at 2 * 50 = 100 pixels, and three seconds of 50 pixels follow.
    expect(whole[3]).toEqual({ seconds: 3, left: 250, width: 50 })
    // 1.5 s less at the start: the first picture is half hidden, the others begin where they did, counted from the end.
    expect(slotsOf(clip({ trimStartSec: 1.5, durationSec: 8.5 }), 50)[0]).toEqual({ seconds: 1, left: 75, width: 50 })
    // Ten seconds of the file fill 250 pixels, so 52 * 10 / 250 = 2.08 rounds to a step of 2.
    expect(slotsOf(clip({ speedFactor: 2, durationSec: 5 }), 50).map(({ seconds }) => seconds)).toEqual([0, 2, 4, 6, 8])
  })

  test('are only those in sight, also of a long clip, and half of them stay when somebody zooms', () => {
    const long = clip({ durationSec: 3600 })
    // The step is 0.125 s here, or 49.875 pixels a picture, so 390 pixels need eight. Film second
    // 1800 is second 1798 of the clip.
    const shown = slotsOf(long, 399, 399 * 1800, 399 * 1800 + 390)
    expect([shown.length, Math.floor(shown[0]!.seconds)]).toEqual([8, 1798])
    const steps = [25, 50, 100].map((zoom) => pictureStep(long, placeOnTime(long, zoom)))
    expect(steps).toEqual([2, 1, 0.5])
  })
})

test('a lifted clip makes room for itself wherever the finger is, and stays in the row', () => {
  const ids = ['a', 'b', 'c', 'd']
  const lifted: Lifted = { id: 'b', from: 1, start: 300, x: 300, pushed: 0 }
  // Sorted by left edge, to compare what is seen rather than the order of the map.
  const order = (x: number) =>
    [...placesInOrder(ids, { ...lifted, x })].sort(([, a], [, b]) => a.left - b.left).map(([id]) => id)
  expect(placesInOrder(ids, lifted).get('b')).toEqual({ left: 300 - tileWidth / 2, width: tileWidth })
  // The row begins at 300 - 58 - 26 = 216. At 345 the tile's left edge is 103 pixels further, 1.78
  // places, which rounds to 2; 500 would give 4 and is held at the last place, 3.
  expect([300, 345, 500, 100].map((x) => [orderOf({ ...lifted, x }, 4), order(x).join('')])).toEqual([
    [1, 'abcd'],
    [2, 'acbd'],
    [3, 'acdb'],
    [0, 'bacd'],
  ])
  // At the edges the row is pushed no further than to its ends.
  expect([-1e4, 1e4].map((pushed) => pushWithin({ ...lifted, pushed }, 4, 200).pushed)).toEqual([0, 190])
})

test('rows: one for each section, those of an open one one by one, and fewer beside a chosen clip', () => {
  let film = filmOf(10)
  for (const [list, from, to] of [
    ['textClips', 0, 4],
    ['textClips', 2, 6],
    ['audioClips', 0, 9],
    ['videoOverlayClips', 1, 2],
  ] as const)
    film = lying(film, list, from, to)
  const rows = (chosen: Parameters<typeof rowsOf>[1], open: SectionList | null) =>
    rowsOf(film, chosen, open).map(({ list, rowIndex }) => `${list} ${rowIndex}`)
  const lists = ['videoOverlayClips', 'audioClips', 'textClips', 'effectClips', 'filterClips']
  // Effects and filters are empty here, and show only because the menu has tools that fill them.
  expect(rows(null, null)).toEqual(lists.map((list) => `${list} null`))
  expect(rows('textClips', 'textClips')).toEqual(['textClips 0', 'textClips 1'])
  expect(rows('videoClips', null)).toEqual(['videoOverlayClips null'])
  // A gap of 5 on top, then 36 + 5 for each of the five rows.
  expect(rowsHeight(rowsOf(film, null, null))).toBe(5 + 5 * 41)
})

test('one row for all hides no short sound behind a long one, and names both', () => {
  let film = filmOf(20)
  for (const [from, to] of [
    [0, 3],
    [0, 20],
    [2, 5],
  ] as const)
    film = lying(film, 'audioClips', from, to)
  const layers = inLayers(film.audioClips)
  expect(layers.map(({ durationSec }) => durationSec)).toEqual([20, 3, 3])
  // Only later layers can cover a name. The long sound is hidden until 3 by the first short one,
  // then until 5 by the other, so its name moves to 5.
  expect(layers.map((item, at) => secondOfName(item, layers.slice(at + 1)))).toEqual([5, 0, 2])
})

test('a chosen clip makes way for the one under the playhead, a text does not', () => {
  let film = lying(lying(filmOf(5, 5), 'textClips', 0, 2), 'videoOverlayClips', 0, 2)
  film = lying(film, 'videoOverlayClips', 6, 8)
  const cases = [
    ['clip_0', 7, 'clip_1'],
    ['overlay_0', 7, 'overlay_0'],
    ['overlay_1', 4, 'overlay_1'],
    ['overlay_1', 7, 'overlay_2'],
    [null, 7, null],
  ] as const
  // The text is overlay_0. At second 4 no overlay clip lies under the playhead, so overlay_1 stays
  // chosen.
  expect(cases.map(([chosen, seconds]) => chosenAt(film, chosen, seconds))).toEqual(cases.map(([, , now]) => now))
})

// The very same array must come back, since useSyncExternalStore draws again whenever the
// snapshot's identity changes.
test('a finger that trims a clip gives React nothing to draw', () => {
  const film = filmOf(...Array.from({ length: 50 }, () => 3))
  const tiles = tilesOf(film, [])
  expect(tilesOf(trimEnd(film, 'clip_3', 10), tiles)).toBe(tiles)
  expect(tilesOf(filmOf(3, 3), tiles)).toHaveLength(2)
})
