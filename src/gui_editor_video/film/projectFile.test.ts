/*
 * Sends films through the writer and the reader of the project history and compares what comes
 * out. A film with many kinds of fields must come back equal, and the stored JSON is looked at on
 * its own to see what was left out or renamed. Hand-made JSON stands for older films, which must
 * be brought to the present form or refused. The remaining tests cover what several steps share,
 * which files a film names, and how stored names of effects and music become paths again.
 */
import { expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { addItem } from '@/gui_editor_video/film/edits/add'
import { split } from '@/gui_editor_video/film/edits/split'
import { emptyFilm, filesNamedBy, readProjectHistory, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

type Film = VideoProjectDocument

const oneClip = withClips(emptyFilm(), [{ sourceWidth: 1920, sourceHeight: 1080, durationSec: 8, fps: 30 }])
/**
 * One film is written as the only step and read back, so `all[0]` is there unless reading throws.
 */
const read = (film: Film): Film => readProjectHistory(writeProjectHistory({ all: [film], at: 0 })).all[0]!
/**
 * Parses the text without the reader, so a test sees the keys and paths as written, before any
 * default is filled in.
 */
const stored = (film: Film) => JSON.parse(writeProjectHistory({ all: [film], at: 0 })).snapshots[0]

const place = { posX: 0.1, posY: 0.2, sizeW: 0.3, sizeH: 0.4, rotation: 0.5 }
/**
 * `keyframeTimes` has to list the times that occur in the tracks, here 0 and 1, for the film to
 * come back equal.
 */
const keyed: Partial<TimelineItem> = {
  keyframeTimes: [0, 1],
  keyframes: {
    opacity: [
      { time: 0, value: 10, easing: 'easeInSine' },
      { time: 1, value: 20, easing: 'linear' },
    ],
  },
}
/**
 * The clip and the overlay film both get these, so both name the same matte file. The volume of 0
 * has to come back as 0 and not as something absent.
 */
const looks: Partial<TimelineItem> = {
  speedFactor: 2,
  speedSegments: [{ sourceEndSec: 4, speed: 0.5 }],
  opacity: 40,
  audioVolume: 0,
  transform: {
    dx: 0.1,
    dy: 0.2,
    scale: 2,
    rotation: 1,
    mirrored: true,
    crop: { left: 0.1, top: 0, right: 0.9, bottom: 1 },
  },
  animations: { startFilePath: 'in.glsl', startDurationSec: 1, endDurationSec: 0, comboStartSec: 0, comboEndSec: 0 },
  cutOut: { mattePath: 'clips/clip_0/1/matte_1.mp4', replaceKind: 'color', replaceColor: 0xff0000, rangeEndPos: 2 },
  chromaKeyTransparent: true,
  chromaKeyColor: 0x00ff10,
  lastAiEditPrompt: 'snow',
  lastAiEditModel: 'small',
}

/** A film with everything that an item of each kind can have. */
function fullFilm(): Film {
  // Both flags are true because false is left out of the file: only true shows that they are
  // written at all.
  let film: Film = { ...oneClip, isMuted: true, linkMode: true }
  // `mediaClipId` differs from the item's own id, clip_0. The test of the named files therefore
  // expects the folder clips/clip_7/1/, while the matte keeps its path under clip_0.
  const clip: Partial<TimelineItem> = {
    ...keyed,
    ...looks,
    activeVersion: 1,
    thumbnailVersion: 1,
    mediaClipId: 'clip_7',
    faceBlurConfig: { blurRadius: 50, targetFaces: [{ cx: 0.5, cy: 0.5, w: 0.1, h: 0.1, t: 3 }], endTime: 4 },
    transition: {
      shaderPath: 'packages/gui_editor_video/assets/video_transitions/glsl/fade.glsl',
      durationSec: 1,
      uniforms: { soft: 0.5, color: [1, 0, 0] },
    },
  }
  film = { ...film, videoClips: [{ ...film.videoClips[0]!, ...clip }] }
  // The label equals the `customText` of the texts below. The reader makes the label from the
  // trimmed custom text, so with two different words the film would not come back equal.
  const base = { label: 'Hello', startSec: 1, durationSec: 3, fps: 0 }
  const text = {
    assetPath: 'packages/gui_editor_video/assets/lottie_texts/pop.json',
    customText: 'Hello',
    color: 0xff8800,
    justify: 1,
  }
  // For the first line `at` is 0, and spreading 0 adds nothing, so it has no `words`; the second
  // line gets them. Word times count from the start of their line, not of the caption: "_9" begins
  // 0.5 seconds into a line that itself begins at 1.
  const cues = ['overlay_8', 'overlay_9'].map((overlayId, at) => ({
    overlayId,
    offsetStartSec: at,
    offsetEndSec: at + 1,
    text: overlayId,
    // Captions of older films know only their lines.
    ...(at && {
      words: [
        { text: 'overlay', startSec: 0, endSec: 0.45 },
        { text: '_9', startSec: 0.5, endSec: 0.957 },
      ],
    }),
  }))
  // Each call gets the film that the last one returned, as the ids are counted in it. The three
  // texts take overlay_0 to overlay_2, so the overlay film added at the end is overlay_3, as its
  // path says. Another text before it would shift that number and break the expected files.
  film = addItem(film, 'textClips', { ...base, ...keyed, place, text })
  film = addItem(film, 'textClips', { ...base, place, stickerAssetPath: 'stickers/cat.webp', stickerGiphyId: 'cat' })
  film = addItem(film, 'textClips', { ...base, place, captionCues: cues, text: { ...text, fontFamily: 'Lexend' } })
  film = addItem(film, 'effectClips', { ...base, effectFilePath: 'rain.glsl', tuneValues: { speed: 3 } })
  film = addItem(film, 'filterClips', { ...base, tuneValues: { warmness: 20 }, filterIntensity: 60 })
  // The filtered path must be the one that the reader builds again from the original and the
  // filter: audio_0, song and robot together give audio_0_song_robot.wav.
  film = addItem(film, 'audioClips', {
    ...base,
    audioFilePath: 'audio_filtered/audio_0_song_robot.wav',
    originalAudioFilePath: 'audio/song.mp3',
    audioFilter: 'robot',
    audioFadeInSec: 1,
    audioFadeOutSec: 2,
    peakAmplitude: 2000,
    minStartSec: 0.5,
  })
  return addItem(film, 'videoOverlayClips', {
    ...base,
    ...keyed,
    ...looks,
    place,
    isVideoOverlay: true,
    mediaOverlayPath: 'clips/overlay_3/0/video.mp4',
  })
}

test('a film comes back as it was, with each kind of item', () => {
  const film = fullFilm()
  expect(read(film)).toEqual(film)
  // Only the original sound is stored as the path. The reader derives the filtered file from it,
  // which is why the film above is equal all the same.
  expect(stored(film).audioClips[0].audioFilePath).toBe('audio/song.mp3')
})

// The list of keys is compared in order, so a field written at another place fails here as well.
// An empty label is still written.
test('what has its default is left out', () => {
  const clip = newItem({ clipId: 'clip_0', label: '', startSec: 0, durationSec: 2, fps: 30 })
  const json = stored({ ...oneClip, videoClips: [clip], description: undefined })
  expect(Object.keys(json.videoClips[0])).toEqual([
    'clipId',
    'startSec',
    'durationSec',
    'trimStartSec',
    'label',
    'contentDurationSec',
    'fps',
    'contentOffsetSec',
    'activeVersion',
    'minStartSec',
    'rowIndex',
  ])
  // Leaving these out loses nothing: the reader takes absent flags as false and an absent
  // `lottieConfigs` as an empty list.
  for (const key of ['lottieConfigs', 'description', 'isMuted', 'linkMode']) expect(json).not.toHaveProperty(key)
})

const video = 'packages/gui_editor_video/assets/effects/glsl'
/**
 * Spread into each older item below. The label of null is read as an empty string.
 */
const olderClip = {
  startSec: 0,
  durationSec: 2,
  trimStartSec: 0,
  label: null,
  contentDurationSec: 2,
  fps: 0,
  contentOffsetSec: 0,
}
/**
 * `more` comes last and replaces what stands before it, and a key set to undefined vanishes in
 * `JSON.stringify`. A `createdAt` in it changes only the date of the step; the one of the whole
 * history stays valid.
 */
const older = (more: object) =>
  JSON.stringify({
    createdAt: '2023-05-01T10:00:00.123456',
    updatedAt: '2023-05-01T10:00:00.123456',
    snapshots: [
      {
        createdAt: '2023-05-01T10:00:00.123456',
        videoClips: [{ clipId: 'clip_0', ...olderClip, sourceWidth: 640, sourceHeight: 360 }],
        textClips: [],
        overlays: [],
        nextClipId: 1,
        ...more,
      },
    ],
    historyIndex: 0,
  })

// Only the keys named in the expected film are compared, but lists must have the same length. In
// the last case the time '1' and the bare 7 are dropped. The times 1 and 1 + 5e-10 count as one,
// and the later entry wins with its value of 5. The unknown easing 'EaseInSine' becomes linear,
// and the times are sorted to 1, 2.
test.each<[string, stored: object, film: object]>([
  [
    'filters among the effects',
    {
      effectClips: ['rain.dynamic.hook', 'warm.cube', undefined].map((path) => ({
        clipId: `${path}`,
        ...olderClip,
        effectFilePath: path,
      })),
    },
    { effectClips: [{ clipId: 'rain.dynamic.hook' }], filterClips: [{ clipId: 'warm.cube' }, { clipId: 'undefined' }] },
  ],
  ['two counters for one', { nextTextId: 3, nextStickerId: 2 }, { nextOverlayId: 5 }],
  [
    'films and pictures among the texts, and stickers apart',
    {
      textClips: [
        { clipId: 'text_0', ...olderClip, videoOverlayPath: '/projects/12/proc/clips/text_0/0/video.mp4' },
        { clipId: 'text_1', ...olderClip, imageOverlayPath: 'b.png' },
      ],
      stickerClips: [{ clipId: 'sticker_0', ...olderClip, stickerAssetPath: 'stickers/giphy/a1B.gif' }],
    },
    {
      textClips: [{ clipId: 'sticker_0', stickerGiphyId: 'a1B' }],
      videoOverlayClips: [
        { clipId: 'text_0', isVideoOverlay: true, mediaOverlayPath: 'clips/text_0/0/video.mp4' },
        { clipId: 'text_1', isVideoOverlay: false, mediaOverlayPath: 'b.png' },
      ],
    },
  ],
  ['no size of its own', {}, { canvasWidth: 640, canvasHeight: 360, videoClips: [{ label: '' }] }],
  [
    'presets and transitions at other places',
    {
      videoClips: [
        {
          clipId: 'a',
          ...olderClip,
          transitionShaderPath: '/data/x/fade.metal',
          transitionDurationSec: 1,
          transitionUniforms: { a: null },
        },
        { clipId: 'b', ...olderClip, transitionShaderPath: 'no length' },
      ],
      textClips: [
        { clipId: 'overlay_1', overlayId: 'overlay_1', ...olderClip, lottieAssetPath: '/data/lottie_texts/pop.json' },
      ],
      lottieConfigs: [{ id: 'overlay_1', assetPath: '/data/lottie_texts/pop.json', customText: ' Hi ' }],
    },
    {
      videoClips: [
        {
          transition: { shaderPath: 'packages/gui_editor_video/assets/video_transitions/glsl/fade.glsl', uniforms: {} },
        },
        { startSec: 1, transition: undefined },
      ],
      textClips: [
        {
          label: 'Hi',
          text: { assetPath: 'packages/gui_editor_video/assets/lottie_texts/pop.json', customText: ' Hi ' },
        },
      ],
    },
  ],
  [
    'keyframes in any order, some of them damaged',
    {
      videoClips: [
        {
          clipId: 'a',
          ...olderClip,
          keyframeTimes: [2, 1],
          keyframes: {
            opacity: [
              { t: 2, v: 1, e: 'EaseInSine' },
              { t: '1', v: 3 },
              7,
              { t: 1, v: 4 },
              { t: 1 + 5e-10, v: 5, e: 'easeInSine' },
            ],
          },
        },
      ],
    },
    {
      videoClips: [
        {
          keyframeTimes: [1, 2],
          keyframes: {
            opacity: [
              { time: 1 + 5e-10, value: 5, easing: 'easeInSine' },
              { time: 2, value: 1, easing: 'linear' },
            ],
          },
        },
      ],
    },
  ],
])('reads older films with %s', (_, json, film) => {
  expect(readProjectHistory(older(json)).all).toMatchObject([film])
})

// The cut text already fails in `JSON.parse`, the others in the checks of single values. A number
// given as the text '30' is refused, not converted.
test.each([
  ['half a file', older({}).slice(0, 200)],
  ['no clips', older({ videoClips: undefined })],
  ['a clip without a length', older({ videoClips: [{ clipId: 'a', ...olderClip, durationSec: null }] })],
  ['a text as a number', older({ videoClips: [{ clipId: 'a', ...olderClip, fps: '30' }] })],
  ['no date', older({ createdAt: 'yesterday' })],
])('refuses %s', (_, text) => {
  // Broken JSON and wrong values end in the same class of error, so a caller needs to catch only
  // one.
  expect(() => readProjectHistory(text)).toThrow(SyntaxError)
})

test('steps share what did not change, and the one that counts is found', () => {
  const film = fullFilm()
  // The split changes the video clips and leaves the texts alone; the third step differs from the
  // first in a flag only.
  const all = [film, split(film, 'clip_0', 2), { ...film, isMuted: false }]
  const steps = readProjectHistory(writeProjectHistory({ all, at: 1 }))
  expect(steps).toEqual({ all, at: 1 })
  // `toBe` asks for the very same list. Equal copies would pass `toEqual`, yet take room for each
  // step.
  expect(steps.all[1]!.textClips).toBe(steps.all[0]!.textClips)
  expect(steps.all[1]!.videoClips).not.toBe(steps.all[0]!.videoClips)
  // With three steps there is none at 9, so the last one, 2, counts. Without steps the same rule
  // gives 0 - 1 = -1.
  expect(readProjectHistory(writeProjectHistory({ all, at: 9 })).at).toBe(2)
  expect(readProjectHistory(writeProjectHistory({ all: [], at: -1 }))).toEqual({ all: [], at: -1 })
})

test('a film names the files that it needs, and none of those that came with the app', () => {
  // Shaders, the text preset and the sticker are missing from the result. The matte that two items
  // name stands there once, as the names are kept in a set.
  expect([...filesNamedBy([fullFilm()])].sort()).toEqual([
    'audio/song.mp3',
    'audio_filtered/audio_0_song_robot.wav',
    'clips/clip_0/1/matte_1.mp4',
    'clips/clip_7/1/',
    'clips/overlay_3/0/',
    'clips/overlay_3/0/video.mp4',
  ])
})

test.each([
  ['music of a phone', 'audioClips', 'audioFilePath', '/data/app/cache/music/letters.m4a', 'assets/music/letters.m4a'],
  [
    'an effect with another ending',
    'effectClips',
    'effectFilePath',
    'cache/effects/rain.dynamic.hook',
    `${video}/rain.glsl`,
  ],
  ['one among the filters', 'filterClips', 'effectFilePath', 'cache/filters/rain.metal', `${video}/rain.glsl`],
])('finds %s', (_, list, key, stored, path) => {
  // The environment stands before the film is read. Its engine is an empty object, so reading has
  // to manage without one.
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const [film] = readProjectHistory(older({ [list]: [{ clipId: 'a', ...olderClip, [key]: stored }] })).all
  expect(film).toMatchObject({ [list]: [{ [key]: path }] })
})

test('looks and animations are stored by their names, and found in either catalogue', () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const [photo, video] = ['packages/gui_editor/assets', 'packages/gui_editor_video/assets']
  const paths = [`${photo}/filters/linen.cube`, `${photo}/effects/glsl/snow.glsl`, `${video}/effects/glsl/rain.glsl`]
  const base = { label: '', startSec: 0, durationSec: 1, fps: 0 }
  // Each step adds to the film of the step before, so the items keep the order of `paths`, which
  // both comparisons rely on.
  const film = paths.reduce<Film>(
    (film, path) => addItem(film, 'filterClips', { ...base, effectFilePath: path }),
    oneClip,
  )
  // The stored name tells filter or effect but not the catalogue: snow and rain look alike here,
  // though one comes from the photo assets and the other from the video assets. The reader has to
  // find out which.
  const names = ['cache/filters/linen.cube', 'cache/effects/snow.glsl', 'cache/effects/rain.glsl']
  expect(stored(film).filterClips.map((item: TimelineItem) => item.effectFilePath)).toEqual(names)
  expect(read(film).filterClips.map((item) => item.effectFilePath)).toEqual(paths)
})
