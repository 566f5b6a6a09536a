/*
 * Runs the edits of the film editor on small made-up films and checks where clips, items on top
 * and their keyframes end up. An edit takes a film and gives back another, so a test builds one,
 * passes it through one or more edits and reads the last result. Ids such as clip_2 or overlay_1
 * are counted up as things are made, so one more item in a setup shifts the ids expected further
 * down. Where toBe or === compares whole films, the edit must hand back the very film it got,
 * which is how a change that does nothing is told from a step.
 */
import { describe, expect, test } from 'vitest'
import type { TimelineItem } from '@/engine/film/film'
import { mediumOf } from '@/engine/film/filmFiles'
import { valueAt } from '@/engine/film/keyframes'
import { fileSecond } from '@/engine/film/times'
import { newClip, placeClip } from '@/gui_editor_video/film/edits/add'
import { duplicate } from '@/gui_editor_video/film/edits/duplicate'
import { edited } from '@/gui_editor_video/film/edits/edited'
import { hasRoom, moveClip, moveItem, settled, stepRow } from '@/gui_editor_video/film/edits/move'
import { remove } from '@/gui_editor_video/film/edits/remove'
import { withVersion } from '@/gui_editor_video/film/edits/replace'
import { setSpeed, speedOf } from '@/gui_editor_video/film/edits/speed'
import { itemToSplit, split } from '@/gui_editor_video/film/edits/split'
import { setTransition } from '@/gui_editor_video/film/edits/transitions'
import { trimEnd, trimStart } from '@/gui_editor_video/film/edits/trim'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import {
  clipSpans,
  type Film,
  filmOf,
  item,
  lying,
  source,
  spanOf,
  speeds,
  withChange,
  withClips,
} from '@/gui_editor_video/film/testing'
import { clipAt } from '@/gui_editor_video/film/timeline'

// The clips come as 1, 2, 0, as when files finish loading in another order than they were picked.
// The width ends at 300, from clip_0, though it came last: the size goes by place in the film, not
// by arrival.
test('clips that come in any order stand as they were picked, and the first of them gives the film its size', () => {
  const order = { ids: ['clip_0', 'clip_1', 'clip_2'] }
  const sized = (id: string, sourceWidth: number) => newClip(id, { ...source, sourceWidth, durationSec: 1 })
  const come = (film: Film, id: string, width: number) => placeClip(film, sized(id, width), order)
  const film = come(come(come(emptyFilm(), 'clip_1', 100), 'clip_2', 200), 'clip_0', 300)
  expect([film.videoClips.map(({ clipId }) => clipId), film.canvasWidth]).toEqual([order.ids, 300])
  // A later batch goes behind clip_0 and again comes in the wrong order, 4 before 3. Cut down to
  // their digits the ids must read 0, 3, 4, 1, 2, and the wider newcomers leave the size alone.
  const more = { ids: ['clip_3', 'clip_4'], behind: 'clip_0' }
  const later = placeClip(placeClip(film, sized('clip_4', 400), more), sized('clip_3', 500), more)
  expect(later.videoClips.map(({ clipId }) => clipId.slice(5)).join('')).toBe('03412')
  expect(later.canvasWidth).toBe(300)
})

test('clips get ids, names and room; the first gives the film its size, which stays', () => {
  const first = withClips(emptyFilm(), [{ ...source, sourceWidth: 1080, sourceHeight: 1920, durationSec: 2 }])
  const film = withClips(
    first,
    [
      { ...source, picture: '.jpg' },
      { ...source, durationSec: 4 },
    ],
    'clip_0',
  )
  expect(film.videoClips.map(({ clipId, label }) => [clipId, label])).toEqual([
    ['clip_0', 'Video'],
    ['clip_1', 'Clip 1'],
    ['clip_2', 'Clip 2'],
  ])
  // The spans lie end to end: 2 seconds, then 3 for the picture, then 4. The size is still that of
  // the first clip.
  expect([clipSpans(film), film.canvasWidth, film.canvasHeight]).toEqual([
    [
      [0, 2],
      [2, 5],
      [5, 9],
    ],
    1080,
    1920,
  ])
  expect(film.videoClips.map(mediumOf)).toEqual([
    'clips/clip_0/0/video.mp4',
    'clips/clip_1/0/image.jpg',
    'clips/clip_2/0/video.mp4',
  ])
})

describe('split', () => {
  // Each row splits the first clip at a second of the film. At double speed, 3 seconds shown have
  // used 6 of the file, so the second half starts there. With changing speeds, 2 seconds at 1 and
  // 1 second at 2 use 4 of the file, and the ends of the second half's segments count from its own
  // start. A combo from 1 to 5 cut at 2 becomes 1 to 2 and 0 to 3. The transition goes with the
  // second half, since that one now touches the next clip.
  test.each<[string, Partial<TimelineItem>, at: number, halves: [Partial<TimelineItem>, Partial<TimelineItem>]]>([
    ['a fast clip', { speedFactor: 2, durationSec: 5 }, 3, [{ durationSec: 3 }, { durationSec: 2, trimStartSec: 6 }]],
    [
      'changing speeds',
      { speedSegments: speeds([2, 1], [6, 2]), durationSec: 4 },
      3,
      [{ speedSegments: speeds([2, 1], [4, 2]) }, { speedSegments: speeds([2, 2]), trimStartSec: 4 }],
    ],
    [
      'animations',
      {
        animations: {
          startFilePath: 'in',
          startDurationSec: 1.5,
          endFilePath: 'out',
          endDurationSec: 1,
          comboFilePath: 'shake',
          comboStartSec: 1,
          comboEndSec: 5,
        },
      },
      2,
      [
        {
          animations: {
            startFilePath: 'in',
            startDurationSec: 1.5,
            endDurationSec: 0,
            comboFilePath: 'shake',
            comboStartSec: 1,
            comboEndSec: 2,
          },
        },
        {
          animations: {
            endFilePath: 'out',
            endDurationSec: 1,
            startDurationSec: 0,
            comboFilePath: 'shake',
            comboStartSec: 0,
            comboEndSec: 3,
          },
        },
      ],
    ],
    [
      'what a clip is set to',
      { audioVolume: 0, opacity: 40, transition: { shaderPath: 'fade', durationSec: 1, uniforms: {} } },
      4,
      [
        { audioVolume: 0, opacity: 40, transition: undefined },
        { audioVolume: 0, opacity: 40, transition: { shaderPath: 'fade', durationSec: 1, uniforms: {} } },
      ],
    ],
  ])('%s', (_, change, at, halves) => {
    const film = split(withChange(filmOf(10, 3), 'clip_0', change), 'clip_0', at)
    // Compares just the fields a row names, so a row can leave out whatever it isn't about.
    expect(film.videoClips.slice(0, 2)).toMatchObject(halves)
    // The new half takes the next free id, clip_2, yet stands before clip_1: order in the list is
    // order in time, whatever the ids say.
    expect(film.videoClips.map(({ clipId }) => clipId)).toEqual(['clip_0', 'clip_2', 'clip_1'])
  })

  test('shows the same at each moment, from the same file', () => {
    // Opacity climbs from 0 to 100 in 4 seconds, so the first cut, at 3, falls in the middle of
    // the climb, at 75.
    const opacity = [0, 4].map((time) => ({ time, value: time * 25, easing: 'linear' as const }))
    const film = withChange(filmOf(10), 'clip_0', { keyframeTimes: [0, 4], keyframes: { opacity }, activeVersion: 2 })
    const twice = split(split(film, 'clip_0', 3), 'clip_1', 6)
    // 2.9 and 3.1 stand on either side of the first cut, and 8 lies behind the second. File,
    // second of the file and opacity must be the same as in the uncut clip.
    for (const seconds of [0, 1.5, 2.9, 3.1, 3.9, 5, 8]) {
      const [whole, part] = [film, twice].map((one) => {
        const clip = clipAt(one, seconds)!
        const within = seconds - clip.startSec
        // Rounding to six places lets through the tiny differences that come from adding and
        // subtracting cut times.
        return [mediumOf(clip), fileSecond(clip, within).toFixed(6), valueAt(clip, 'opacity', within).toFixed(6)]
      })
      expect(part).toEqual(whole)
    }
  })

  test('only a sound or film on top is cut instead of the clip that shows; fades stay at the ends', () => {
    let film = lying(filmOf(5, 5), 'textClips', 0, 8)
    film = lying(film, 'audioClips', 2, 8, { audioFadeInSec: 1, audioFadeOutSec: 2, audioVolume: 30 })
    // Second 6 lies in clip_1, which runs from 5 to 10. A chosen text gives way to that clip, just
    // as no choice does, while a chosen sound is cut itself.
    expect(['overlay_0', 'audio_0', null].map((id) => itemToSplit(film, id, 6)?.clipId)).toEqual([
      'clip_1',
      'audio_0',
      'clip_1',
    ])
    // The sound starts at 2, so a cut at 4 leaves 2 seconds in front, and the rest starts 2
    // seconds into its file. Each half has a fade of 0 at the cut, or the sound would dip there.
    expect(split(film, 'audio_0', 4).audioClips).toMatchObject([
      { audioFadeInSec: 1, audioFadeOutSec: 0, audioVolume: 30, durationSec: 2 },
      { audioFadeInSec: 0, audioFadeOutSec: 2, audioVolume: 30, startSec: 4, trimStartSec: 2 },
    ])
    // At or close to an edge of the clip, or outside it as at 9, there is nothing to split, and
    // the same film comes back.
    expect([0, 0.01, 4.99, 9].map((at) => split(film, 'clip_0', at) === film)).toEqual([true, true, true, true])
  })
})

describe('trim', () => {
  test('what goes back to where it was is no step', () => {
    const film = lying(filmOf(5), 'textClips', 1, 2)
    const moved = moveItem(film, 'overlay_0', 2)
    // The text is 1 second long and the film 5, so it can start at 4 at the latest.
    expect(moveItem(film, 'overlay_0', 9).textClips[0]!.startSec).toBe(4)
    // edited leaves the name and time of the last step out of its comparison, so a text that is
    // back at 1 gives the old film itself.
    expect(edited(film, { ...moveItem(moved, 'overlay_0', 1), linkMode: film.linkMode }, 'move')).toBe(film)
  })

  test('a finger that goes back and forth loses nothing, and stays within the source', () => {
    const kept = withChange(filmOf(10, 5), 'clip_0', { keyframeTimes: [1, 8], keyframes: {} })
    // The keyframe at 8 lies behind the new end and goes; the one at 1 stays.
    expect(item(trimEnd(kept, 'clip_0', 4), 'clip_0').keyframeTimes).toEqual([1])
    // The clip already shows its file to the end, so pulling further changes nothing.
    expect(trimEnd(kept, 'clip_0', 99)).toBe(kept)
    // First the end comes in to 6, then 2 seconds go from the start. The clip is 4 long and begins
    // 2 into its file, and the next clip moves up to 4.
    const short = trimStart(trimEnd(kept, 'clip_0', 6), 'clip_0', 2)
    expect([clipSpans(short), item(short, 'clip_0').trimStartSec]).toEqual([
      [
        [0, 4],
        [4, 9],
      ],
      2,
    ])
    // Pulled far out, the start stops at the beginning of the file: the 2 seconds come back and
    // the end stays cut, which gives 6.
    expect(clipSpans(trimStart(short, 'clip_0', -9))).toEqual([
      [0, 6],
      [6, 11],
    ])
    // A clip can't be trimmed to nothing; 0.2 seconds remain.
    expect(clipSpans(trimEnd(short, 'clip_0', 0))).toEqual([
      [0, 0.2],
      [0.2, 5.2],
    ])
  })

  test('speeds are cut and moved with the clip; pulled out again, the nearest one goes on', () => {
    const film = withChange(filmOf(10), 'clip_0', {
      speedSegments: speeds([4, 2], [6, 1], [10, 4]),
      durationSec: 5,
    })
    // The file runs to 4 at speed 2, to 6 at 1 and to 10 at 4. Cutting 1 second from the start
    // takes 2 of the file; the 2 seconds then kept show 2 of it at speed 2 and 1 at speed 1, hence
    // segment ends of 2 and 3.
    const cut = trimEnd(trimStart(film, 'clip_0', 1), 'clip_0', 2)
    expect(item(cut, 'clip_0')).toMatchObject({
      trimStartSec: 2,
      durationSec: 2,
      speedSegments: speeds([2, 2], [3, 1]),
    })
    // The segment at speed 4 was cut off, so the last 5 seconds of the file run at 1, the speed at
    // the end: 2 and 5 make 7. At the start, 2 of the file at speed 2 add 1 second.
    expect(item(trimEnd(cut, 'clip_0', 99), 'clip_0').durationSec).toBe(7)
    expect(item(trimStart(cut, 'clip_0', -99), 'clip_0')).toMatchObject({ trimStartSec: 0, durationSec: 3 })
  })

  test('other items end at their neighbours, and looks at the last clip', () => {
    let film = lying(lying(filmOf(10), 'effectClips', 1, 3), 'effectClips', 6, 8)
    // Both looks share a row. The first stops at 6, where the second starts; the second stops at
    // 10, where the film ends, and going back at 3, where the first ends.
    expect(spanOf(item(trimEnd(film, 'effect_0', 7), 'effect_0'))).toEqual([1, 6])
    expect(spanOf(item(trimEnd(film, 'effect_1', 12), 'effect_1'))).toEqual([6, 10])
    expect(spanOf(item(trimStart(film, 'effect_1', 0), 'effect_1'))).toEqual([3, 8])
    // With passesOthers the look may run over its neighbour while it is being dragged. settled
    // then finds it a free row, so it ends in row 1.
    film = settled(trimEnd(film, 'effect_0', 7, { passesOthers: true }), 'effect_0')
    expect(film.effectClips.map(({ rowIndex }) => rowIndex)).toEqual([1, 0])
  })

  test('a value on its way to a keyframe that is cut off still gets there as far as it did', () => {
    const opacity = [0, 4].map((time) => ({ time, value: time * 25, easing: 'linear' as const }))
    const film = withChange(filmOf(10), 'clip_0', { keyframeTimes: [0, 4], keyframes: { opacity } })
    const clip = item(trimStart(trimEnd(film, 'clip_0', 3), 'clip_0', 1), 'clip_0')
    // Both old keyframes lie outside the part from 1 to 3 that is left. New ones at its two ends
    // hold the values reached there, 25 and 75, so the climb is as steep as before.
    expect([0, 1, 2].map((at) => valueAt(clip, 'opacity', at))).toEqual([25, 50, 75])
    expect(clip.keyframeTimes).toEqual([0, 2])
  })
})

describe('what lies on the clips', () => {
  const base = { ...filmOf(5, 5, 5), linkMode: true }
  const kept = (film: Film) => film.textClips.map(spanOf)

  // The middle clip covers 5 to 10. What counts is where a text starts: on a clip that stays, it
  // goes along with that clip; on the one removed, it goes too. A start at exactly 10 belongs to
  // the third clip. A text from 4 to 12 loses the 5 seconds in between and ends at 7, while one
  // from 3 to 7, whose end lies in the gap, keeps its length.
  test.each<[from: number, to: number, then: [number, number][]]>([
    [12, 14, [[7, 9]]],
    [7, 12, []],
    [3, 7, [[3, 7]]],
    [14, 16, [[9, 11]]],
    [4, 12, [[4, 7]]],
    [10, 12, [[5, 7]]],
    [0, 5, [[0, 5]]],
  ])('from %s to %s follows when the middle clip goes', (from, to, then) => {
    expect(kept(remove(lying(base, 'textClips', from, to), 'clip_1'))).toEqual(then)
  })

  // The text starts 1 second into the middle clip and ends 3 seconds into it. At double speed
  // those moments come at 0.5 and 1.5, so it lies from 5.5 to 6.5; with the clip moved to the
  // front, from 1 to 3. Cut at 7, the clip no longer has the moment of the text's end, and the
  // text ends with it.
  test.each<[string, (film: Film) => Film, [number, number]]>([
    ['a cut before it', (film) => trimEnd(film, 'clip_0', 3), [4, 6]],
    ['a cut in front of its moment', (film) => trimStart(film, 'clip_1', 5.5), [5.5, 7.5]],
    ['a cut into it', (film) => trimEnd(film, 'clip_1', 7), [6, 7]],
    ['a faster clip', (film) => setSpeed(film, 'clip_1', 2), [5.5, 6.5]],
    ['another order', (film) => moveClip(film, 'clip_1', 0), [1, 3]],
    ['a cut in two', (film) => split(film, 'clip_1', 7), [6, 8]],
    ['a change of the sound', (film) => withVersion(film, 'clip_1', { version: 1, durationSec: 5.01 }), [6, 8]],
  ])('stays over its moment after %s', (_, edit, then) => {
    const film = lying(base, 'textClips', 6, 8)
    expect(kept(edit(film))).toEqual([then])
    // With link mode off the same edits leave the text where it is.
    expect(kept(edit({ ...film, linkMode: false }))).toEqual([[6, 8]])
  })

  test('its keyframes come along, but for those whose moment is gone', () => {
    // Counted from the text's start at 4, the keyframes lie at 6 and 11 in the film. The first is
    // in the removed clip; the second moves to 6, which is 2 within the text. Its value of 7 shows
    // which of the two is left.
    const posX = [2, 7].map((time) => ({ time, value: time, easing: 'linear' as const }))
    const film = lying(base, 'textClips', 4, 12, { keyframeTimes: [2, 7], keyframes: { posX } })
    const [text] = remove(film, 'clip_1').textClips
    expect([text!.keyframeTimes, text!.keyframes.posX]).toEqual([[2], [{ time: 2, value: 7, easing: 'linear' }]])
  })

  test('without link mode a text behind a shorter film ends with it; one that still shows stays', () => {
    let film: Film = { ...base, linkMode: false }
    for (const [from, to] of [
      [11, 14],
      [8, 12],
    ] as const)
      film = lying(film, 'textClips', from, to)
    // The film shrinks from 15 to 10. The text from 11 would lie wholly behind the end, so it
    // moves back with its length of 3. The one from 8 still begins in time and stays, even past
    // the end.
    expect(kept(remove(film, 'clip_0'))).toEqual([
      [7, 10],
      [8, 12],
    ])
  })

  test('two texts that come together with their clips get a row each', () => {
    const film = lying(lying(base, 'textClips', 3, 5), 'textClips', 5, 7)
    const transition = { shaderPath: 'fade', durationSec: 1, uniforms: {} }
    // The transition lays the clips over each other for 1 second, so the second one and its text
    // start at 4. The texts now overlap from 4 to 5, which one row can't hold.
    const { textClips } = setTransition(film, 'clip_0', transition)
    expect([textClips.map(spanOf), textClips.map(({ rowIndex }) => rowIndex)]).toEqual([
      [
        [3, 5],
        [4, 6],
      ],
      [0, 1],
    ])
  })

  test('without link mode looks end with the last clip; sounds never move', () => {
    let film = { ...base, linkMode: false }
    for (const [from, to] of [
      [9, 12],
      [11, 13],
      [2, 3],
    ] as const)
      film = lying(film, 'filterClips', from, to)
    film = lying(film, 'audioClips', 12, 20)
    const shorter = remove(film, 'clip_0')
    // The film now ends at 10: the look from 9 is cut there, the one from 11 is gone, and the
    // sound stays though it lies wholly behind the end.
    expect([shorter.filterClips, shorter.audioClips].map((list) => list.map(spanOf))).toEqual([
      [
        [9, 10],
        [2, 3],
      ],
      [[12, 20]],
    ])
  })
})

test('a copy comes right behind its clip, with the transition to the next one, or in a row of its own', () => {
  const transition = { shaderPath: 'fade', durationSec: 1, uniforms: {} }
  let film = withChange(filmOf(4, 4), 'clip_0', { speedFactor: 2, audioVolume: 20, transition })
  film = duplicate(film, 'clip_0')
  // The transition moves from the clip to its copy, which now touches clip_1.
  expect(film.videoClips.map((clip) => [clip.clipId, clip.transition])).toEqual([
    ['clip_0', undefined],
    ['clip_2', transition],
    ['clip_1', undefined],
  ])
  const copy = film.videoClips[1]!
  // The copy has an id of its own but still plays the file of clip_0, so that file has more than
  // one user.
  expect([copy.speedFactor, copy.audioVolume, mediumOf(copy)]).toEqual([2, 20, 'clips/clip_0/0/video.mp4'])
  const cue = { overlayId: 'overlay_9', offsetStartSec: 0, offsetEndSec: 1, text: 'hi' }
  film = duplicate(lying(film, 'textClips', 1, 3, { captionCues: [cue] }), 'overlay_0')
  expect(film.textClips[1]).toMatchObject({ clipId: 'overlay_1', overlayId: 'overlay_1', rowIndex: 1, startSec: 1 })
  // The item takes overlay_1 and its caption line overlay_2, so the next free number is 3. The
  // line must not keep the id of the one it was copied from.
  expect([film.textClips[1]!.captionCues![0]!.overlayId, film.nextOverlayId]).toEqual(['overlay_2', 3])
})

test('items move where there is room, and rows close up', () => {
  let film = filmOf(10)
  for (const [from, to] of [
    [0, 3],
    [4, 6],
    [4, 6],
  ] as const)
    film = lying(film, 'effectClips', from, to)
  expect(film.effectClips.map(({ rowIndex }) => rowIndex)).toEqual([0, 0, 1])
  // From 3 to 6 the look runs into effect_1 in row 0. Row 1 is taken from 4 by effect_2, so
  // settling puts it in row 2.
  const onOther = moveItem(film, 'effect_0', 3)
  expect([hasRoom(film, 'effect_0'), hasRoom(onOther, 'effect_0')]).toEqual([true, false])
  expect(item(settled(onOther, 'effect_0'), 'effect_0').rowIndex).toBe(2)
  // A start before 0 becomes 0, and one too late becomes 7, as the look is 3 long and the film 10.
  expect([-1, 12].map((to) => item(moveItem(film, 'effect_0', to), 'effect_0').startSec)).toEqual([0, 7])
  // Stepping up skips row 1, where effect_2 lies at the same time. Stepping down from there finds
  // row 0 taken and no other row below, so nothing changes.
  expect(item(stepRow(film, 'effect_1', 1), 'effect_1').rowIndex).toBe(2)
  expect(stepRow(film, 'effect_2', -1)).toBe(film)
  expect(remove(film, 'effect_1').effectClips.map(({ rowIndex }) => rowIndex)).toEqual([0, 1])
  expect(remove(remove(film, 'effect_1'), 'effect_0').effectClips[0]!.rowIndex).toBe(0)
  // The only clip of a film can't be removed.
  expect(remove(film, 'clip_0')).toBe(film)
})

// The range is given in parts of the clip, from 0 to 1, while segments end at seconds of the file.
// From 0.2 to 0.6 of 10 seconds is 2 to 6: 2 seconds, then 4 at double speed in 2, then 4 more, 8
// in all.
test.each<[from: number, to: number, speed: number, segments: [number, number][], seconds: number]>([
  [
    0.2,
    0.6,
    2,
    [
      [2, 1],
      [6, 2],
      [10, 1],
    ],
    8,
  ],
  [0, 1, 2, [[10, 2]], 5],
  [
    0.5,
    1,
    0.5,
    [
      [5, 1],
      [10, 0.5],
    ],
    15,
  ],
])('the part from %s to %s runs at its speed', (from, to, speed, segments, seconds) => {
  const film = setSpeed(filmOf(10), 'clip_0', speed, { from, to })
  expect(item(film, 'clip_0')).toMatchObject({ speedSegments: speeds(...segments), durationSec: seconds })
  // speedOf gives a number when one speed holds for the whole clip, as in the row that starts at
  // 0, and null when speeds are mixed.
  expect(speedOf(item(film, 'clip_0'))).toBe(from === 0 ? speed : null)
  // Without a range the speed is set for the whole clip and replaces the segments, so the length
  // is 10 again.
  expect(item(setSpeed(film, 'clip_0', 1), 'clip_0').durationSec).toBe(10)
})
