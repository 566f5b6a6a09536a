/*
 * Checks what a film document becomes at a given second and how loud it is, without a worker,
 * canvas or decoder. Small builders fill in a film from a few items, `scene` passes it through
 * `sceneOf`, and the tests read its moments and voices. The last two tests cover what is sent
 * between threads and how looks are gathered into passes.
 */
import { describe, expect, test } from 'vitest'
import { newItem, plainTransform, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { changed, changesOf } from '@/engine/film/filmChanges'
import { sceneOf } from '@/engine/film/filmScene'
import { loudnessAt } from '@/engine/film/mixer'
import { inFewPasses } from '@/engine/film/stage'
import { laidOut } from '@/engine/film/times'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'

/**
 * Goes before paths such as "clips/" and "audio/", which is why the expected ones begin with it.
 */
const folder = 'p/proc/'
const item = (clipId: string, startSec: number, durationSec: number, rest: Partial<TimelineItem> = {}): TimelineItem =>
  newItem({ clipId, label: '', startSec, durationSec, fps: 30, ...rest })
const film = (items: Partial<VideoProjectDocument>) => ({
  ...emptyFilm(),
  canvasWidth: 1080,
  canvasHeight: 1920,
  ...items,
})
const scene = (items: Partial<VideoProjectDocument>, only?: string) => sceneOf(film(items), { folder, only })
/**
 * The progress of a transition follows from how far the clips overlap, so the tests set start
 * times to match this one second.
 */
const fade = { shaderPath: 'fade.glsl', durationSec: 1, uniforms: {} }

describe('a moment of a film', () => {
  test('shows the clip that lies there, and what is on it from back to front', () => {
    const { at, seconds } = scene({
      videoClips: [item('a', 0, 2), item('b', 2, 2, { trimStartSec: 3, speedFactor: 2, activeVersion: 1 })],
      textClips: [item('text', 0, 9, { stickerAssetPath: 'star.png' })],
      videoOverlayClips: [
        item('high', 0, 9, { rowIndex: 2, mediaOverlayPath: 'clips/high/0/image.png' }),
        item('low', 0, 9, { rowIndex: 1, isVideoOverlay: true }),
      ],
    })
    // Clip b has run for 0.5 s, which at speed 2 is 1 s of its file; with the 3 s trimmed off,
    // that is second 4. The rows decide the order above, not the list.
    const { clips, above } = at(2.5)
    expect(clips.map(({ medium }) => medium)).toEqual([{ kind: 'film', path: 'p/proc/clips/b/1/video.mp4', second: 4 }])
    expect(above.map(({ id, medium }) => [id, medium.kind])).toEqual([
      ['low', 'film'],
      ['high', 'picture'],
      ['text', 'sticker'],
    ])
    // The things above last until 9, but the last clip ends at 4.
    expect(seconds).toBe(4)
  })

  test('ends with the last clip: a longer sound is faded there, and nothing comes behind it', () => {
    const audioFilePath = 'audio/song.m4a'
    const { voices, seconds, at } = scene({
      videoClips: [item('a', 0, 4)],
      audioClips: [item('song', 2, 9, { audioFilePath, audioFadeOutSec: 1 }), item('late', 5, 1, { audioFilePath })],
      videoOverlayClips: [item('top', 0, 9, { isVideoOverlay: true }), item('later', 5, 1, { isVideoOverlay: true })],
    })
    expect(seconds).toBe(4)
    // The clip, the overlay and the song; what starts at 5 has no voice.
    expect(voices.map(({ endSec }) => endSec)).toEqual([4, 4, 4])
    // The song now ends at 4 with its own fade of 1 s, so 3.5 is halfway through it.
    expect(loudnessAt(voices.at(-1)!, 3.5)).toBeCloseTo(Math.SQRT1_2)
    expect(at(3.9)).toMatchObject({ above: [{ id: 'top' }], next: [] })
    // A sound without a fade of its own gets one where the film cuts it, so it is nearly silent
    // 0.1 s before the end.
    const voice = scene({ videoClips: [item('a', 0, 4)], audioClips: [item('voice', 0, 9, { audioFilePath })] })
    expect(loudnessAt(voice.voices.at(-1)!, 3.9)).toBeLessThan(0.2)
  })

  test('a clip that becomes a very short one stays in its place, however its times were rounded', () => {
    // Sums such as 1.1 + 1.3 are not exact in floating point, and c is shorter than the fade
    // before it. Both clips must still be there, in the middle and at full size.
    const videoClips = laidOut([item('a', 0, 1.1), item('b', 0, 1.3, { transition: fade }), item('c', 0, 0.3)])
    expect(scene({ videoClips }).at(2.2).clips).toMatchObject([
      { id: 'b', place: { x: 0.5, size: 1 } },
      { id: 'c', place: { x: 0.5, size: 1 } },
    ])
  })

  test('mixes two clips where they overlap, and tells what comes soon', () => {
    const { at } = scene({ videoClips: [item('a', 0, 3, { transition: fade }), item('b', 2, 3), item('c', 5, 1)] })
    // The clips overlap from 2 to 3, so 2.25 is a quarter of the way.
    expect(at(2.25)).toMatchObject({ clips: [{ id: 'a' }, { id: 'b' }], transition: { progress: 0.25 } })
    // Clip c starts 3.1 s later, just beyond the three seconds looked ahead; from 2.25 it is 2.75
    // s away and is listed.
    expect(at(1.9)).toMatchObject({ clips: [{ id: 'a' }], transition: null, next: [{ id: 'b' }] })
    expect(at(2.25).next.map(({ id, medium }) => [id, medium])).toEqual([
      ['c', { kind: 'film', path: 'p/proc/clips/c/0/video.mp4', second: 0 }],
    ])
  })

  test('goes on with one decoder and one sound over a cut that left nothing out', () => {
    // Both clips name the same file, and a stops at its second 2. A trim of 2 goes straight on,
    // while 2.5 leaves half a second out.
    const cut = (trimStartSec: number, audioVolume = 50) =>
      scene({ videoClips: [item('a', 0, 2), item('b', 2, 2, { mediaClipId: 'a', trimStartSec, audioVolume })] })
    expect(cut(2).at(3).clips[0]!.id).toBe('a')
    expect(cut(2).voices).toMatchObject([{ startSec: 0, endSec: 4, fromSec: 0 }])
    // One voice carries both volumes. The numbers show the change on the quieter side of the cut:
    // after it when going down to 50, before it when going up to 160.
    const volumes = (next: number) =>
      [1, 1.95, 2, 2.05, 3].map((seconds) => Math.round(loudnessAt(cut(2, next).voices[0]!, seconds) * 100))
    expect([volumes(50), volumes(160)]).toEqual([
      [100, 100, 100, 83, 50],
      [100, 140, 160, 160, 160],
    ])
    expect(cut(2.5).at(3).clips[0]!.id).toBe('b')
    expect(cut(2.5).voices).toHaveLength(2)
  })

  test('shows one item alone, in its own shape, from its start', () => {
    // Start, opacity and scale must not count when the item is alone: second 0.5 is its file's
    // 1.5, after 1 s of trim. The sound with the same id is left out.
    const clip = item('a', 5, 2, { sourceWidth: 640, sourceHeight: 480, opacity: 20, trimStartSec: 1 })
    const only = scene(
      { videoClips: [{ ...clip, transform: { ...plainTransform, scale: 3 } }], audioClips: [clip] },
      'a',
    )
    expect(only).toMatchObject({ width: 640, height: 480, seconds: 2, voices: [{ startSec: 0 }] })
    expect(only.at(0.5).clips).toMatchObject([{ opacity: 1, place: { size: 1 }, medium: { second: 1.5 } }])
  })
})

test.each([
  ['0 s: silent', 0, 0],
  ['halfway into a fade', 0.5, Math.SQRT1_2],
  ['before the transition', 1.9, 1],
  ['halfway through it', 2.5, Math.SQRT1_2],
])('how loud a clip is, %s', (_, seconds, loud) => {
  // Clip a has no fade-out of its own; the overlap from 2 to 3 gives it one.
  const { voices } = scene({ videoClips: [item('a', 0, 3, { transition: fade, audioFadeInSec: 1 }), item('b', 2, 3)] })
  expect(loudnessAt(voices[0]!, seconds)).toBeCloseTo(loud)
})

test('muting silences the clips, not the music; each speed is a voice of its own', () => {
  // One second at speed 1, then two seconds of the file at speed 2, fill the clip's 2 s.
  const speedSegments = [
    { sourceEndSec: 1, speed: 1 },
    { sourceEndSec: 3, speed: 2 },
  ]
  const items = {
    videoClips: [item('a', 1, 2, { speedSegments })],
    audioClips: [item('song', 0, 4, { audioFilePath: 'audio/song.m4a' })],
  }
  expect(scene({ ...items, isMuted: true }).voices.map(({ path }) => path)).toEqual(['p/proc/audio/song.m4a'])
  expect(scene(items).voices.slice(0, 2)).toMatchObject([
    { startSec: 1, endSec: 2, fromSec: 0, speed: 1 },
    { startSec: 2, endSec: 3, fromSec: 1, speed: 2 },
  ])
})

test('another thread hears only of what changed, and keeps the rest', () => {
  const [a, b] = [item('a', 0, 1), item('b', 1, 1)]
  const known = film({ videoClips: [a, b], audioClips: [a] })
  // b stays the same object and travels as its old place, 1; a is a new object and travels whole.
  // The sounds are the same list and are not mentioned.
  const next = { ...known, videoClips: [b, { ...a, startSec: 1 }], isMuted: true }
  const changes = changesOf(next, known)
  expect(changes.lists).toEqual({ videoClips: [1, { ...a, startSec: 1 }] })
  // Cloning does what sending to a thread does: objects lose their identity. Getting b itself back
  // shows that it was found by its place.
  const copy = changed(known, structuredClone(changes))
  expect(copy).toEqual(next)
  expect(copy.videoClips[0]).toBe(b)
})

test('looks in the order of one record take one pass', () => {
  const [table, effect] = [
    { path: 'a.cube', strength: 1 },
    { path: 'b.glsl', strength: 1 },
  ]
  // A pass holds one of each kind in a fixed order. The second tune finds its place taken, and the
  // table after it would come too late, so each begins a new pass; the effect still fits in the
  // last and brings its time, 4.
  const looks = [{ table }, { tune: { contrast: 1 } }, { tune: { hue: 1 } }, { table }, { effect }]
  const timed = looks.map((looks, at) => ({ looks, seconds: 'effect' in looks ? at : 0 }))
  expect(inFewPasses(timed)).toEqual([
    { looks: { table, tune: { contrast: 1 } }, seconds: 0 },
    { looks: { tune: { hue: 1 } }, seconds: 0 },
    { looks: { table, effect }, seconds: 4 },
  ])
})
