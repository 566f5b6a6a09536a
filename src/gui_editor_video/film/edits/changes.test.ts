/*
 * Checks the edits that make one film out of another: new media, values and keyframes, sounds,
 * looks, canvas shapes, transitions, animations and speeds. The tests build a small film, often
 * with filmOf from the lengths of its clips in seconds, pass it through one or more edits and
 * compare spans, places or file paths. Films are values, so one film can serve several
 * expectations, and the result of one edit is handed on to the next. Where toBe compares films, an
 * edit that has nothing to do must return the same object, not an equal copy. Ids count up from
 * zero per kind of item, so the expected names depend on the order in which items were made.
 */
import { describe, expect, test } from 'vitest'
import { newItem, plainTransform, type TimelineItem } from '@/engine/film/film'
import { mediumOf } from '@/engine/film/filmFiles'
import { endOf, fadesOf, fileSecond, filmEnd } from '@/engine/film/times'
import { type CanvasShape, canvasShapes, shapeOf, sizeInShape } from '@/gui_editor_video/film/canvasShapes'
import { animationIn, setAnimation, timeOfNew } from '@/gui_editor_video/film/edits/animations'
import { mirror, setCanvas, setCrop, turn } from '@/gui_editor_video/film/edits/canvas'
import { duplicate } from '@/gui_editor_video/film/edits/duplicate'
import { withGrownCounters } from '@/gui_editor_video/film/edits/edited'
import { addKeyframe, removeKeyframe, setEasing } from '@/gui_editor_video/film/edits/keyframes'
import { addLook } from '@/gui_editor_video/film/edits/looks'
import { moveItem } from '@/gui_editor_video/film/edits/move'
import { remove } from '@/gui_editor_video/film/edits/remove'
import { nextVersion, replaceMedium, replaceSound, withVersion } from '@/gui_editor_video/film/edits/replace'
import { addSound, addVoice, setFades, setSoundFile, setVoiceEffect } from '@/gui_editor_video/film/edits/sound'
import { partAfter, setSpeed, speedOf } from '@/gui_editor_video/film/edits/speed'
import { split } from '@/gui_editor_video/film/edits/split'
import { mostTransition, setTransition } from '@/gui_editor_video/film/edits/transitions'
import { trimEnd, trimStart } from '@/gui_editor_video/film/edits/trim'
import { setTransform, setValues } from '@/gui_editor_video/film/edits/values'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { snap, snapSpan } from '@/gui_editor_video/film/snapping'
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
} from '@/gui_editor_video/film/testing'
import { clipAt } from '@/gui_editor_video/film/timeline'
import { movingKeys } from '@/gui_editor_video/items/itemKeyframes'

describe('another medium', () => {
  // The first clip shows seconds 0 to 4 of its file at speed 1 and 4 to 10 at speed 2, so it lasts
  // 4 + 6 / 2 = 7 seconds. durationSec has to agree with the segments, as the lengths expected
  // below are worked out from them.
  const film = withChange(filmOf(10, 5), 'clip_0', {
    speedSegments: speeds([4, 1], [10, 2]),
    durationSec: 7,
    faceBlurConfig: { blurRadius: 50, targetFaces: [{ cx: 0.5, cy: 0.5, w: 0.1, h: 0.1, t: 3 }] },
  })

  test('is as long as it is; speeds end with it, and faces of the old one go', () => {
    // The new file ends at second 6, so the second segment ends there too: 4 + 2 / 2 = 5 seconds.
    // The next clip moves up to second 5.
    const next = replaceMedium(film, 'clip_0', { ...source, durationSec: 6, version: 1 })
    expect(item(next, 'clip_0')).toMatchObject({ durationSec: 5, speedSegments: speeds([4, 1], [6, 2]) })
    expect([item(next, 'clip_0').faceBlurConfig, clipSpans(next)[1]]).toEqual([undefined, [5, 10]])
    // A picture has no length that could shorten the clip, so its 7 seconds stay.
    const picture = replaceMedium(film, 'clip_0', { ...source, picture: '.png', version: 2 })
    expect([mediumOf(item(picture, 'clip_0')), item(picture, 'clip_0').durationSec]).toEqual([
      'clips/clip_0/2/image.png',
      7,
    ])
  })

  test('of a half lies in the folder of the whole, under a number that nothing had', () => {
    const halves = split(film, 'clip_0', 5)
    // The split gave the second half the id clip_2, as clip_1 was taken. Its new file still goes
    // into the folder of clip_0, because both halves share that medium.
    const later = withVersion(halves, 'clip_2', { version: 1 })
    // The item itself knows version 0 alone; that 1 is taken shows in the later film. This is why
    // nextVersion gets the other states of the film as well, and with the third argument also
    // numbers that no film holds: after 4 comes 5.
    expect(nextVersion([film, halves, later], item(halves, 'clip_0'))).toBe(2)
    expect(nextVersion([halves], item(halves, 'clip_2'), [0, 4])).toBe(5)
    expect(later.videoClips.map(mediumOf).slice(0, 2)).toEqual(['clips/clip_0/0/video.mp4', 'clips/clip_0/1/video.mp4'])
  })

  test('that holds only what showed begins with it, and so do the times of its faces', () => {
    // Of the file's 10 seconds the first 2 are cut off, and the new file holds the other 8. They
    // last 2 + 6 / 2 = 5 seconds.
    const trimmed = trimStart(film, 'clip_0', 2)
    const { trimStartSec, durationSec, faceBlurConfig } = item(
      withVersion(trimmed, 'clip_0', { version: 1, durationSec: 8 }),
      'clip_0',
    )
    // The trim falls back to 0, since the new file has nothing before what shows. The face at
    // second 3 of the old file is at 3 - 2 = 1 of the new one.
    expect([trimStartSec, durationSec, faceBlurConfig!.targetFaces[0]!.t]).toEqual([0, 5, 1])
  })

  test('on the film keeps its width', () => {
    const top = lying({ ...film, canvasWidth: 1080, canvasHeight: 1920 }, 'videoOverlayClips', 0, 4, {
      isVideoOverlay: true,
      place: { posX: 0, posY: 0, sizeW: 0.3, sizeH: 0.5, rotation: 0 },
    })
    const next = replaceMedium(top, 'overlay_0', { ...source, durationSec: 9, version: 1 })
    // Sizes are shares of the canvas: 0.3 of 1080 is 324 pixels, a 16:9 picture of that width is
    // 182.25 high, and that is 0.0949 of 1920. The old height of 0.5 has no say in it.
    expect(item(next, 'overlay_0').place).toMatchObject({ sizeW: 0.3, sizeH: expect.closeTo(0.0949, 4) })
  })

  test('of a changed voice is made from the new sound', () => {
    const sound = lying(film, 'audioClips', 0, 4, {
      audioFilter: 'robot',
      originalAudioFilePath: 'audio/old.mp3',
      audioFilePath: 'audio_filtered/audio_0_old_robot.wav',
    })
    // The name of the filtered file is put together from the item's id, the name of the original
    // file and the filter. A new original therefore needs a new name, or the old voice would still
    // be heard.
    const next = replaceSound(sound, 'audio_0', { path: 'audio/new.mp3', durationSec: 2, label: 'new' })
    expect(item(next, 'audio_0')).toMatchObject({
      originalAudioFilePath: 'audio/new.mp3',
      audioFilePath: 'audio_filtered/audio_0_new_robot.wav',
      durationSec: 2,
    })
    // A longer sound must not make the film longer, so it does not get its full 60 seconds.
    const long = replaceSound(sound, 'audio_0', { path: 'audio/long.mp3', durationSec: 60, label: 'long' })
    expect(filmEnd(long)).toBe(filmEnd(sound))
  })
})

describe('values', () => {
  const still = filmOf(10)
  // Two keyframes that hold the values the clip already has: nothing moves yet.
  const marked = addKeyframe(addKeyframe(still, 'clip_0', 1), 'clip_0', 3)
  const opacities = (film: Film) => item(film, 'clip_0').keyframes.opacity?.map(({ time, value }) => [time, value])

  test('a change belongs to the keyframe that it is on, beside one to a new one, else to the whole item', () => {
    // Without keyframes the moment does not matter, and the value goes to the item itself.
    expect(item(setValues(still, 'clip_0', { opacity: 40 }, 2), 'clip_0')).toMatchObject({ opacity: 40, keyframes: {} })
    // One keyframe is enough: whoever changes something elsewhere sees it move.
    const fading = setValues(addKeyframe(still, 'clip_0', 1), 'clip_0', { opacity: 40 }, 3)
    expect([item(fading, 'clip_0').opacity, opacities(fading)]).toEqual([
      100,
      [
        [1, 100],
        [3, 40],
      ],
    ])
    // Second 3.02 is close enough to count as the keyframe at 3, so that one changes and no second
    // one appears right beside it. The item's own opacity stays at 100.
    const moving = setValues(marked, 'clip_0', { opacity: 50 }, 3.02)
    expect([item(moving, 'clip_0').opacity, opacities(moving)]).toEqual([
      100,
      [
        [1, 100],
        [3, 50],
      ],
    ])
    const between = setValues(moving, 'clip_0', { opacity: 10 }, 2)
    expect(opacities(between)).toEqual([
      [1, 100],
      [2, 10],
      [3, 50],
    ])
    expect(item(between, 'clip_0').keyframeTimes).toEqual([1, 2, 3])
    // Halfway from 100 to 50 the opacity is 75 already. Setting what shows anyway must not leave a
    // new keyframe behind.
    expect(setValues(moving, 'clip_0', { opacity: 75 }, 2)).toBe(moving)
  })

  test('a value that begins to change at one keyframe keeps the old one at the others', () => {
    let film = lying(still, 'filterClips', 0, 5, { tuneValues: { brightness: 5 } })
    film = addKeyframe(addKeyframe(film, 'filter_0', 0), 'filter_0', 2)
    // Contrast had no value before, which counts as 0. The keyframe at second 0 gets that, so the
    // filter starts out as it looked before the change.
    film = setValues(film, 'filter_0', { contrast: 30 }, 2)
    expect(item(film, 'filter_0').keyframes.contrast?.map(({ value }) => value)).toEqual([0, 30])
  })

  test('a new keyframe changes nothing that shows', () => {
    const moving = setValues(marked, 'clip_0', { opacity: 50 }, 3)
    // A new keyframe takes over the value that shows at its time: 75 in the middle between 100 and
    // 50, and 50 behind the last one, where the value holds.
    expect(opacities(addKeyframe(addKeyframe(moving, 'clip_0', 2), 'clip_0', 5))).toEqual([
      [1, 100],
      [2, 75],
      [3, 50],
      [5, 50],
    ])
    // Having keyframes is not yet moving: the opacity of the marked clip is the same at both, so
    // it is not listed.
    expect([marked, moving].map((film) => movingKeys(item(film, 'clip_0')))).toEqual([[], ['opacity']])
    // An effect takes no keyframes, and the request leaves it without one.
    expect(addKeyframe(lying(still, 'effectClips', 0, 3), 'effect_0', 1).effectClips[0]!.keyframeTimes).toEqual([])
  })

  test('keyframes go and change their easing', () => {
    const film = setEasing(marked, 'clip_0', 1, 'easeInSine')
    expect(item(film, 'clip_0').keyframes.opacity?.map(({ easing }) => easing)).toEqual(['easeInSine', 'linear'])
    // With the last keyframe its tracks go as well, leaving an empty object and not empty lists.
    expect(item(removeKeyframe(removeKeyframe(film, 'clip_0', 1), 'clip_0', 3), 'clip_0').keyframes).toEqual({})
    expect(removeKeyframe(film, 'clip_0', 2)).toBe(film)
  })

  test('a clip that is placed anew takes along the keyframes that held its old place', () => {
    const zoomed = setValues(marked, 'clip_0', { canvasScale: 1.5 }, 3)
    const { transform } = item(zoomed, 'clip_0')
    // The keyframe at second 1 held the scale the clip had before, so it follows to 0.8. The one
    // at second 3 was set to 1.5 on purpose and stays.
    const film = setTransform(zoomed, 'clip_0', { ...transform, scale: 0.8 })
    expect(item(film, 'clip_0').keyframes.canvasScale?.map(({ value }) => value)).toEqual([0.8, 1.5])
  })
})

test('numbers only grow, also after steps back', () => {
  const one = filmOf(5)
  const two = duplicate(one, 'clip_0')
  // Going back to the first film would bring back its counter too, and the next copy would be
  // clip_1 once more. With the counters raised to the highest of both films it becomes clip_2, and
  // the id of the undone copy is not given out again.
  const again = duplicate(withGrownCounters(one, [one, two]), 'clip_0')
  expect(again.videoClips.map(({ clipId }) => clipId)).toEqual(['clip_0', 'clip_2'])
  expect(withGrownCounters(two, [one, two])).toBe(two)
})

test('marks catch what is near: the nearest, the first of equals, by the start or the end', () => {
  // With a reach of 0.08, second 4.93 is 0.07 away from the mark at 5 and is caught, while 4.91 is
  // 0.09 away and is not.
  expect([4.93, 4.91].map((at) => snap([5, 0], at, 0.08))).toEqual([5, null])
  expect(snap([1, 1.1], 1.05, 0.08)).toBe(1)
  // The span would end at 4.96, which is near 5, so it is the end that catches and the start moves
  // by the same 0.04. The mark returned is the one that was hit, not the new start.
  expect(snapSpan([0, 5], { startSec: 2.96, durationSec: 2 }, 0.08)).toEqual({ startSec: 3, mark: 5 })
  expect(snapSpan([0, 5], { startSec: 1, durationSec: 2 }, 0.08)).toEqual({ startSec: 1, mark: null })
})

test.each([
  [-1, undefined],
  [0, 'clip_0'],
  [1.4, 'clip_0'],
  [1.4995, 'clip_1'],
  [1.7, 'clip_0'],
  [9, 'clip_1'],
])('at %s s shows %s', (seconds, id) => {
  const transition = { shaderPath: 'fade', durationSec: 0.5, uniforms: {} }
  // The clips lie at 0 to 2 and 1.5 to 3.5, sharing the half second of the transition. Within it
  // the first clip counts, as at 1.7, but a moment at the start of the second, even 0.0005 too
  // early, gives the second. Before the film there is none, and behind its end the last clip
  // stays.
  const clips = [
    newItem({ ...filmOf(2).videoClips[0]!, transition }),
    { ...filmOf(2, 2).videoClips[1]!, startSec: 1.5 },
  ]
  expect(clipAt({ ...emptyFilm(), videoClips: clips }, seconds)?.clipId).toBe(id)
  expect(endOf(clips[1]!)).toBe(3.5)
})

describe('sound', () => {
  const song = { path: 'assets/music/song.m4a', label: 'Song', durationSec: 60 }

  // The film is 10 seconds long. A sound that is cut off by its end, or has no end of its own,
  // fades for 1.5 seconds; one that is heard to its own end does not. At 9.8 too little of the
  // film is left, so the sound starts at 0.
  test.each([
    ['longer than the film fades there', 60, false, 4, [4, 10], 1.5],
    ['that is added at the end begins with the film', 60, false, 9.8, [0, 10], 1.5],
    ['shorter than the film is heard to its end', 3, false, 4, [4, 7], 0],
    ['without an end of its own fades', 3, true, 4, [4, 7], 1.5],
  ])('a sound %s', (_, durationSec, isEndless, at, span, audioFadeOutSec) => {
    const [added] = addSound(filmOf(10), { ...song, durationSec, isEndless }, at).audioClips
    expect(spanOf(added!)).toEqual(span)
    expect(added).toMatchObject({ contentDurationSec: durationSec, audioFadeOutSec, audioFilePath: song.path })
  })

  test('what a person has cut of a sound of their own stays cut when the film gets longer', () => {
    // Here the path lies under audio/ and not among the music of the assets, which makes it a
    // person's own sound. The copied clip makes the film 16 seconds long, yet the sound still ends
    // at 10.
    const film = addSound(filmOf(4, 6), { ...song, path: 'audio/voice.m4a' }, 0)
    expect(spanOf(duplicate(film, 'clip_1').audioClips[0]!)).toEqual([0, 10])
  })

  test('music that ends with the film follows its end, as far as it goes', () => {
    const film = addSound(filmOf(4, 6), { ...song, durationSec: 12 }, 0)
    const shorter = remove(film, 'clip_0')
    expect(spanOf(shorter.audioClips[0]!)).toEqual([0, 6])
    // The film is now 12 seconds long, and the music grows with it up to the full 12 of its file.
    expect(spanOf(duplicate(shorter, 'clip_1').audioClips[0]!)).toEqual([0, 12])
    // Moved to 1 to 11, the music no longer ends where the film does, at 10. That breaks the tie,
    // so removing a clip leaves its length alone.
    const ended = moveItem(film, 'audio_0', 1)
    expect(spanOf(remove(ended, 'clip_0').audioClips[0]!)).toEqual([1, 11])
  })

  test('what was spoken is as long as its file, also behind the end of the film', () => {
    // The last argument skips the first 3 seconds of the file, leaving 9 - 3 = 6 to be heard.
    // Started at 8, they run to 14 and are not cut at the film's end.
    const film = addVoice(filmOf(10), { path: 'audio/voice.m4a', durationSec: 9 }, 4, 3)
    const [voice] = film.audioClips
    expect([spanOf(voice!), fileSecond(voice!, 0)]).toEqual([[4, 10], 3])
    // Pulled longer, it does not play the countdown.
    expect(trimStart(film, 'audio_0', 1)).toBe(film)
    expect(spanOf(addVoice(filmOf(10), { path: 'audio/voice.m4a', durationSec: 9 }, 8, 3).audioClips[0]!)).toEqual([
      8, 14,
    ])
  })

  test('an effect changes name and file together, and stays when the sound is cleaned', () => {
    const film = setVoiceEffect(addSound(filmOf(10), song, 0), 'audio_0', 'robot')
    expect(item(film, 'audio_0')).toMatchObject({
      audioFilter: 'robot',
      audioFilePath: 'audio_filtered/audio_0_song_robot.wav',
    })
    expect(item(setSoundFile(film, 'audio_0', 'audio/clean.m4a'), 'audio_0')).toMatchObject({
      originalAudioFilePath: 'audio/clean.m4a',
      audioFilePath: 'audio_filtered/audio_0_clean_robot.wav',
    })
    expect(item(setVoiceEffect(film, 'audio_0', undefined), 'audio_0').audioFilePath).toBe(song.path)
  })

  test('fades never outlast their sound, also after a cut', () => {
    // The sound lasts 4 seconds and had a fade of 1.5 at its end. The longer fade at the start
    // leaves 0.5 for it. Cut to 1 second, both shrink to a quarter: 0.875 and 0.125.
    const film = setFades(addSound(filmOf(4), song, 0), 'audio_0', { in: 3.5 })
    expect(item(film, 'audio_0')).toMatchObject({ audioFadeInSec: 3.5, audioFadeOutSec: 0.5 })
    expect(fadesOf(trimEnd(film, 'audio_0', 1).audioClips[0]!)).toEqual({ in: 0.875, out: 0.125 })
  })
})

test.each<[string, list: 'effectClips' | 'filterClips', at: number, span: [number, number]]>([
  ['an effect takes three seconds', 'effectClips', 1, [1, 4]],
  ['or what is left of the film', 'effectClips', 9, [9, 10]],
  ['and none at all would be left at its end', 'effectClips', 10, [7, 10]],
  ['a filter takes the clip that shows', 'filterClips', 5, [4, 10]],
  ['and the last one at the end', 'filterClips', 10, [4, 10]],
])('%s', (_, list, at, span) => {
  const film = addLook(filmOf(4, 6), list, { label: 'Rain', effectFilePath: 'rain.glsl' }, at)
  expect(film[list].map(spanOf)).toEqual([span])
})

describe('the shape of the film', () => {
  const wide = filmOf(4)
  const place = { posX: 0.4, posY: 0.4, sizeW: 0.2, sizeH: 0.1, rotation: 0 }
  const onFilm = (more: Partial<TimelineItem>) => lying(wide, 'videoOverlayClips', 0, 2, { place, ...more })
  const boxIn = (film: Film) => film.videoOverlayClips[0]!.place
  const upright = { width: 1080, height: 1920 }

  test('keeps its shorter side, and is told from the size', () => {
    const sizes = Object.keys(canvasShapes).map((shape) =>
      Object.values(sizeInShape(wide, shape as CanvasShape)).join(' '),
    )
    // The shorter side stays 1080 and the longer one follows from the shape, such as 1080 / 4 * 5
    // = 1350. The first entry is the original size, which must also be found again after the
    // canvas was changed.
    expect(sizes).toEqual(['1920 1080', '1080 1080', '1080 1350', '1080 1920', '1920 1080', '1440 1080', '1620 1080'])
    expect(shapeOf(setCanvas(wide, upright))).toBe('nineSixteen')
    expect(sizeInShape(setCanvas(wide, upright), 'original')).toEqual({ width: 1920, height: 1080 })
  })

  test('leaves things in their own, about the same middle; keyframes come along', () => {
    const keyframes = { sizeH: [{ time: 1, value: 0.2, easing: 'linear' }] } as const
    const film = setCanvas(onFilm({ keyframeTimes: [1], keyframes }), upright)
    // The box was 384 by 108 pixels. A fifth of the new width is 216, so the height becomes 60.75,
    // or 0.0316 of 1920. Around the old middle at 0.45 it begins at about 0.434, and the height in
    // the keyframe shrinks by the same factor.
    expect(boxIn(film)).toMatchObject({ posX: 0.4, posY: expect.closeTo(0.43, 2), sizeH: expect.closeTo(0.0316, 4) })
    expect(film.videoOverlayClips[0]!.keyframes.sizeH![0]!.value).toBeCloseTo(0.0633, 4)
  })

  test('makes tall things smaller, so that they stay within the picture', () => {
    const tall = { ...place, posY: 0.1, sizeH: 0.8 }
    const film = setCanvas(
      { ...onFilm({ place: tall }), canvasWidth: 1080, canvasHeight: 1920 },
      { width: 1920, height: 1080 },
    )
    const { posY, sizeW, sizeH } = boxIn(film)
    // Keeping its share of the width, the box would be 384 pixels wide and 2731 high, far more
    // than 1080. So the height stops at the full picture and the width gives way.
    expect([posY, sizeH]).toEqual([expect.closeTo(0), expect.closeTo(1)])
    // 216 by 1536 pixels are as slim as before.
    expect((sizeW * 1920) / (sizeH * 1080)).toBeCloseTo(216 / 1536)
  })

  test('a clip that was moved stays as many pixels beside the middle', () => {
    const moved = withChange(wide, 'clip_0', { transform: { ...plainTransform, dx: 0.1, dy: 0.2 } })
    const { dx, dy } = item(setCanvas(moved, upright), 'clip_0').transform
    expect([dx * 1080, dy * 1920]).toEqual([expect.closeTo(192), expect.closeTo(216)])
  })
})

test('a quarter turn fits into the film, four are none; a mirror shows a turned clip from behind', () => {
  const film = filmOf(4, 4)
  const placed = (film: Film) => {
    const { scale, rotation, mirrored } = item(film, 'clip_0').transform
    return [scale, rotation, mirrored]
  }
  const turned = turn(film, 'clip_0', 1, 0)
  // Upright, the picture would be 1920 pixels high on a canvas of 1080, hence the scale of 9 / 16.
  // With two clips in the film the canvas stays as it is.
  expect(placed(turned)).toEqual([expect.closeTo(9 / 16), expect.closeTo(Math.PI / 2), false])
  expect(turn(film, 'clip_0', 4, 0)).toBe(film)
  expect(placed(mirror(turned, 'clip_0'))).toEqual([expect.closeTo(9 / 16), expect.closeTo(-Math.PI / 2), true])
})

test('a clip that is the whole film takes the canvas along in whatever shape it gets, and fits into any other', () => {
  const sizeOf = ({ canvasWidth, canvasHeight }: Film) => [canvasWidth, canvasHeight]
  const film = filmOf(4)
  const turned = turn(film, 'clip_0', 1, 0)
  const scaleIn = (film: Film) => item(film, 'clip_0').transform.scale
  // Scale 1 is the size at which the unturned picture fits: 1080 pixels wide on the upright
  // canvas. Turned, its long side has to fill 1920, which takes 1920 / 1080 = 16 / 9.
  expect([sizeOf(turned), scaleIn(turned)]).toEqual([[1080, 1920], expect.closeTo(16 / 9)])
  expect([shapeOf(turned), sizeOf(turn(turned, 'clip_0', 1, 0))]).toEqual(['original', [1920, 1080]])
  expect(scaleIn(setCanvas(turned, { width: 1920, height: 1080 }))).toBeCloseTo(9 / 16)
  const [lower, left] = [
    { left: 0, top: 0.5, right: 1, bottom: 1 },
    { left: 0, top: 0, right: 0.5, bottom: 1 },
  ]
  expect([film, turned, filmOf(4, 4)].map((film) => sizeOf(setCrop(film, 'clip_0', lower)))).toEqual([
    [1920, 540],
    [540, 1920],
    [1920, 1080],
  ])
  const tall = { sourceWidth: 1000, sourceHeight: 2000, durationSec: 4, version: 1 }
  const replaced = [film, turned].map((film) => replaceMedium(film, 'clip_0', tall))
  // The turned clip gives a canvas of 2000 by 1000, in which the unturned picture would fit at 500
  // by 1000. To fill it when turned, it has to be twice as large.
  expect(replaced.map((film) => [sizeOf(film), scaleIn(film)])).toEqual([
    [[1000, 2000], 1],
    [[2000, 1000], expect.closeTo(2)],
  ])
  const half = setCrop(turned, 'clip_0', left)
  expect([sizeOf(half), scaleIn(half)]).toEqual([[1080, 960], expect.closeTo(1080 / 960)])
})

test('a cropped picture on the film keeps its width, and the shape of what is left', () => {
  const place = { posX: 0, posY: 0.4, sizeW: 0.2, sizeH: 0.2, rotation: 0 }
  const film = lying(filmOf(4), 'videoOverlayClips', 0, 2, { place })
  const { clipId } = film.videoOverlayClips[0]!
  const cropped = setCrop(film, clipId, { left: 0, top: 0.25, right: 1, bottom: 0.75 })
  // Half the height is left at the same width, so 0.2 becomes 0.1. The middle stays at 0.5, which
  // puts the upper edge at 0.45.
  expect(item(cropped, clipId).place).toEqual({ ...place, posY: expect.closeTo(0.45), sizeH: expect.closeTo(0.1) })
})

test('a transition takes nothing of its clips that belongs to their other ones', () => {
  const fade = (durationSec: number) => ({ shaderPath: 'fade.glsl', durationSec, uniforms: {} })
  const film = setTransition(filmOf(10, 3, 8), 'clip_0', fade(2))
  expect(clipSpans(film)).toEqual([
    [0, 10],
    [8, 11],
    [11, 19],
  ])
  // The first clip may overlap by the whole 3 seconds of the second, which has no other transition
  // yet. The second has 3 - 2 = 1 left beside the one before it, and behind the last there is
  // nothing to change to.
  const most = ['clip_0', 'clip_1', 'clip_2'].map((id) => mostTransition(film, id))
  expect(most).toEqual([3, 1, 0])
  expect(clipSpans(setTransition(film, 'clip_0', undefined))[1]).toEqual([10, 13])
})

test('an animation takes its own time, half of its clip at most; without any the clip has none', () => {
  const film = filmOf(1.2)
  const clip = item(film, 'clip_0')
  expect(timeOfNew(clip, 'start', 1)).toEqual({ from: 0, to: 0.6 })
  expect(timeOfNew(clip, 'end', 0.5)).toEqual({ from: 0.7, to: 1.2 })
  // A combo lies around the middle of the clip: limited to 0.6 of the 1.2 seconds, it runs from
  // 0.3 to 0.9.
  const combo = timeOfNew(clip, 'combo', 1)
  expect([combo.from, combo.to]).toEqual([expect.closeTo(0.3), expect.closeTo(0.9)])
  const out = { path: 'sink.glsl', from: 0.7, to: 1.2 }
  const moving = setAnimation(film, 'clip_0', 'end', out)
  expect(animationIn(item(moving, 'clip_0'), 'end')).toEqual({ ...out, from: expect.closeTo(0.7) })
  expect(item(setAnimation(moving, 'clip_0', 'end', null), 'clip_0').animations).toBeUndefined()
})

test('animations at both ends of a clip give way to each other', () => {
  const moving = setAnimation(filmOf(10), 'clip_0', 'end', { path: 'sink.glsl', from: 7, to: 10 })
  const timesOf = (film: Film) => {
    const { startDurationSec, endDurationSec } = item(film, 'clip_0').animations!
    return [startDurationSec, endDurationSec]
  }
  // The limit of one half is for newly proposed times; a chosen one may go beyond it. With 8 of 10
  // seconds taken at the start, the end gives up one of its 3. At double speed the clip lasts 5
  // seconds, and both times are halved with it.
  const longer = setAnimation(moving, 'clip_0', 'start', { path: 'rise.glsl', from: 0, to: 8 })
  expect(timesOf(longer)).toEqual([8, 2])
  expect(timesOf(setSpeed(longer, 'clip_0', 2))).toEqual([4, 1])
})

test('the chosen part of a clip stays chosen when its speed changes the length', () => {
  const [film, part] = [filmOf(8), { from: 0.25, to: 1 }]
  const fast = setSpeed(film, 'clip_0', 2, part)
  const after = partAfter(item(film, 'clip_0'), item(fast, 'clip_0'), part)
  // Parts are shares of the clip's length. The chosen part runs from second 2 to 8 and shrinks to
  // 3 seconds, so the clip lasts 5 and the part begins at 2 / 5 = 0.4. With the old share of 0.25,
  // the next change of speed would hit other moments.
  expect(after).toEqual({ from: expect.closeTo(0.4), to: 1 })
  expect(speedOf(item(fast, 'clip_0'), after)).toBe(2)
  expect(spanOf(item(setSpeed(fast, 'clip_0', 1, after), 'clip_0'))).toEqual([0, 8])
})
