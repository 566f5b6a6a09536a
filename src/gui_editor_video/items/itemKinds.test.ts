/*
 * Runs each kind of item through numbering, storage and the scene, and holds the table of item
 * kinds against what is really written. The first test takes one sample per list through a written
 * and re-read history, then compares the scene with and without it. The second sets one field at a
 * time on a plain item and looks for a change in the written form, in both directions between
 * fields and lists. The last compares the starts of the id counters.
 */
import { expect, test } from 'vitest'
import { type ItemList, idStarts, itemLists, newItem, plainTransform, type TimelineItem } from '@/engine/film/film'
import { sceneOf } from '@/engine/film/filmScene'
import { withGrownCounters } from '@/gui_editor_video/film/edits/edited'
import { isSame } from '@/gui_editor_video/film/isSame'
import { emptyFilm, filesNamedBy, readProjectHistory, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { withNextId } from '@/gui_editor_video/film/timeline'
import { writeItem } from '@/gui_editor_video/items/itemFields'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'

const ground = withClips(emptyFilm(), [{ sourceWidth: 1920, sourceHeight: 1080, durationSec: 8, fps: 30 }])
/**
 * With a start at 0 and a length of 2 seconds, an item made from this is showing at second 1,
 * where the scene is looked at below.
 */
const bare = { label: 'One', startSec: 0, durationSec: 2, fps: 30 }

/** What makes an item of each kind show or sound, with a file where it has one. */
const samples: { readonly [list in ItemList]: Partial<TimelineItem> } = {
  videoClips: { isImage: true, imageSourcePath: 'clips/clip_1/0/image.jpg' },
  textClips: { text: { assetPath: 'pop.json', customText: 'One' } },
  effectClips: { effectFilePath: 'rain.glsl' },
  filterClips: { tuneValues: { brightness: 20 } },
  audioClips: { audioFilePath: 'audio/song.mp3', originalAudioFilePath: 'audio/song.mp3' },
  videoOverlayClips: { isVideoOverlay: true, mediaOverlayPath: 'clips/overlay_0/0/video.mp4' },
}

test.each(itemLists)('one of the %s is numbered, stored with its files, and shows or is heard', (list) => {
  const [clipId, numbered] = withNextId(ground, list)
  const item = newItem({ ...bare, clipId, ...samples[list] })
  // Spreading the numbered film keeps its advanced counter, and the item goes first so that index
  // 0 finds it again after reading.
  const film = { ...numbered, [list]: [item, ...numbered[list]] }
  // The history stands at step 0, so the film with the item is a step that was taken back but is
  // still stored.
  const { all } = readProjectHistory(writeProjectHistory({ all: [ground, film], at: 0 }))
  expect(all[1]![list][0]).toEqual(item)
  // The ground alone knows nothing of the id given out in the later step. Its counters must first
  // grow by all steps, or a new item could share an id with one that redo brings back.
  expect(withNextId(withGrownCounters(all[0]!, all), list)[0], 'an id that was taken back').not.toBe(clipId)

  // Only paths under clips/ or audio/ count: 'pop.json' and 'rain.glsl' do not match, and an
  // object turned into a string does not either, so those kinds skip the check.
  const file = Object.values(samples[list]).find((value) => /^(clips|audio)\//.test(String(value)))
  if (file) expect(filesNamedBy([film])).toContain(file)

  const seen = (of: typeof film) => {
    const scene = sceneOf(of, { folder: '' })
    return { ...scene.at(1), voices: scene.voices }
  }
  expect(seen(film), 'drawn and heard').not.toEqual(seen(ground))
})

/** But for the place, which the film keeps beside its items. */
const everything: Required<Omit<TimelineItem, 'place'>> = {
  clipId: 'clip_1',
  label: 'Two',
  startSec: 1,
  durationSec: 3,
  trimStartSec: 3,
  contentOffsetSec: 4,
  contentDurationSec: 5,
  fps: 24,
  rowIndex: 1,
  sourceWidth: 2,
  sourceHeight: 3,
  mediaClipId: 'clip_0',
  activeVersion: 1,
  thumbnailVersion: 1,
  isImage: true,
  imageSourcePath: 'a.jpg',
  speedFactor: 2,
  speedSegments: [{ sourceEndSec: 1, speed: 2 }],
  transform: { ...plainTransform, dx: 1 },
  opacity: 50,
  transition: { shaderPath: 'fade.glsl', durationSec: 1, uniforms: {} },
  animations: { startFilePath: 'in.glsl', startDurationSec: 1, endDurationSec: 0, comboStartSec: 0, comboEndSec: 0 },
  faceBlurConfig: { blurRadius: 50, targetFaces: [] },
  cutOut: { mattePath: 'a.mp4' },
  chromaKeyTransparent: true,
  chromaKeyColor: 1,
  overlayId: 'overlay_1',
  text: { assetPath: 'pop.json', customText: 'One' },
  stickerAssetPath: 'a.webp',
  stickerGiphyId: 'a',
  mediaOverlayPath: 'a.mp4',
  isVideoOverlay: true,
  captionCues: [{ overlayId: 'overlay_2', offsetStartSec: 0, offsetEndSec: 1, text: 'One' }],
  effectFilePath: 'a.cube',
  tuneValues: { hue: 1 },
  filterIntensity: 50,
  audioVolume: 50,
  audioFadeInSec: 1,
  audioFadeOutSec: 1,
  audioFilePath: 'a.mp3',
  originalAudioFilePath: 'a.mp3',
  audioFilter: 'robot',
  peakAmplitude: 1,
  minStartSec: 1,
  keyframeTimes: [1],
  keyframes: { opacity: [{ time: 1, value: 1, easing: 'linear' }] },
  lastAiEditPrompt: 'snow',
  lastAiEditModel: 'small',
}

test('whatever an item can hold is stored', () => {
  const plain = newItem({ ...bare, clipId: 'clip_0' })
  // A field counts as stored when setting it alone changes what is written. Its value in the table
  // above must therefore differ from what a plain item writes, or it would look lost.
  const isStored = (list: ItemList, key: keyof typeof everything) =>
    !isSame(writeItem(list, { ...plain, [key]: everything[key] }), writeItem(list, plain))
  const keys = Object.keys(everything) as (keyof typeof everything)[]
  // One list that stores a field is enough, as with the face blur, which only video clips name.
  expect(keys.filter((key) => !itemLists.some((list) => isStored(list, key)))).toEqual([])
  for (const list of itemLists) {
    // The other direction: a name promised for a list must change that list's output. The place
    // has no sample value above, so it cannot be tried here.
    const promised = itemKinds[list].stored.filter((key) => key !== 'place')
    expect(promised.filter((key) => !isStored(list, key))).toEqual([])
  }
})

test('no two counters give the same ids', () => {
  const starts = Object.values(idStarts)
  // A set drops duplicates: three starts with two alike would give 2 against 3.
  expect(new Set(starts).size).toBe(starts.length)
})
