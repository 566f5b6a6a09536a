/*
 * Runs the film engine in a real browser on small made-up clips and reads the results back from
 * pixels and sound samples. Before the tests, a red and a blue clip and a green picture are
 * encoded into the project folder; `twoClips` lays them out as a film of four seconds.
 * `expectedAt` computes what that film must show at a second, and `seenOn` reads what a picture
 * does show. Both give the same shape, so written files and the live player are held to one
 * measure. The tests share one engine and one file store, so files stay from test to test.
 */
import {
  AudioSample,
  AudioSampleSink,
  AudioSampleSource,
  BufferTarget,
  CanvasSource,
  type Input,
  Mp4OutputFormat,
  Output,
  VideoSampleSink,
} from 'mediabunny'
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import type { Engine } from '@/engine/engine'
import { newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import type { FilmPlayer } from '@/engine/film/types'
import { channelsOf, withMedia } from '@/engine/media/mediaFile'
import { openEngine } from '@/engine/openEngine'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { bitrate, soundCodec } from '@/platform/browser/encoders'
import { openFiles } from '@/platform/browser/files'
import type { Files } from '@/platform/files'

let files: Files
let engine: Engine
const folder = 'projects/trial/proc/'
const [width, height] = [320, 180]
const settings = { width, height, fps: 30, bitrate: 2_000_000, audioBitrate: 128_000 }
/**
 * Eight squares count up to 255, enough for the 120 frames of the longest clip here. From 256
 * frames on, the numbers would repeat.
 */
const bits = 8

/**
 * Each frame carries its number in a row of squares. Each second begins with a beep. Phones store films as the sensor saw
 * them, with a note how far to turn them.
 */
async function clip(color: string, seconds: number, fps: number, rotation: 0 | 90 = 0): Promise<Uint8Array> {
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
  const canvas = rotation ? new OffscreenCanvas(height, width) : new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  // Turns the drawing a quarter to the left: (0, 0) lands at (0, 320) and (320, 0) at (0, 0) of
  // the upright canvas. The track's note of 90 degrees turns it back, so the code below draws both
  // kinds of clip alike.
  if (rotation) context.setTransform(0, -1, 1, 0, 0, width)
  // Key frames lie three seconds apart, so a cut at second 1 falls between two of them and
  // decoding has to begin before the cut.
  const video = new CanvasSource(canvas, { codec: 'avc', quality: bitrate(2_000_000), keyFrameInterval: 3 })
  const audio = new AudioSampleSource({ codec: await soundCodec(), quality: bitrate(128_000) })
  output.addVideoTrack(video, { frameRate: fps, rotation })
  output.addAudioTrack(audio)
  await output.start()
  for (let frame = 0; frame < seconds * fps; frame++) {
    context.fillStyle = color
    context.fillRect(0, 0, width, height)
    for (let bit = 0; bit < bits; bit++) {
      context.fillStyle = (frame >> bit) & 1 ? '#fff' : '#000'
      context.fillRect((bit * width) / bits, 0, width / bits, height / 4)
    }
    await video.add(frame / fps, 1 / fps)
  }
  // Each beep is 2400 of 48000 samples, 0.05 seconds of a 1000 Hz tone; the rest of the second is
  // silent.
  const data = Float32Array.from({ length: seconds * 48_000 }, (_, at) =>
    at % 48_000 < 2400 ? 0.5 * Math.sin((2 * Math.PI * 1000 * at) / 48_000) : 0,
  )
  const sound = new AudioSample({ data, format: 'f32', numberOfChannels: 1, sampleRate: 48_000, timestamp: 0 })
  await audio.add(sound)
  sound.close()
  // The target has its buffer only after this, so it must come before the read below.
  await output.finalize()
  return new Uint8Array((output.target as BufferTarget).buffer!)
}

const film = (items: Partial<VideoProjectDocument>) => ({
  ...emptyFilm(),
  canvasWidth: width,
  canvasHeight: height,
  ...items,
})
const item = (clipId: string, startSec: number, durationSec: number, rest: Partial<TimelineItem> = {}): TimelineItem =>
  newItem({ clipId, label: clipId, startSec, durationSec, fps: 30, ...rest })

interface Seen {
  number: number
  /** The colour of the clip, and in the lower right corner. */
  color: string
  corner: string
}

/**
 * Reads a picture back into what `clip` drew. The points fit the layout: the squares fill the
 * upper 45 rows and are read at row 20, (60, 100) is plain clip, and (300, 160) lies inside the
 * leaf, which covers x from 256 and y from 126.
 */
function seenOn(draw: (context: OffscreenCanvasRenderingContext2D) => void): Seen {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  draw(context)
  const { data } = context.getImageData(0, 0, width, height)
  const at = (x: number, y: number) => [...data.subarray((y * width + x) * 4, (y * width + x) * 4 + 3)]
  const colorAt = (x: number, y: number) => {
    const found = at(x, y)
    // Encoding shifts colours a little, so the worst channel may be off by less than 20. A colour
    // that matches none comes back as its plain numbers, which then show in the failed comparison.
    const distance = (color: number[]) => Math.max(...color.map((value, channel) => Math.abs(value - found[channel]!)))
    const known = Object.entries(colors).find(([, color]) => distance(color) < 20)
    return known?.[0] ?? found.join()
  }
  const squares = Array.from({ length: bits }, (_, bit) => at((bit + 0.5) * (width / bits), 20)[0]! > 128)
  // The first square is the lowest bit: frame 75 is 64 + 8 + 2 + 1, so squares 0, 1, 3 and 6 are
  // white.
  return {
    number: squares.reduce((sum, isWhite, bit) => sum + (isWhite ? 2 ** bit : 0), 0),
    color: colorAt(60, 100),
    corner: colorAt(300, 160),
  }
}
const colors = { red: [170, 51, 51], blue: [51, 51, 153], green: [51, 136, 51], black: [0, 0, 0] }

beforeAll(async () => {
  files = await openFiles()
  engine = openEngine(files)
  await files.write(`${folder}clips/red/0/video.mp4`, await clip('#a33', 4, 30))
  // Differs from the red clip in frame rate and in being stored turned, so one film covers both
  // cases.
  await files.write(`${folder}clips/blue/0/video.mp4`, await clip('#339', 4, 25, 90))
  const leaf = new OffscreenCanvas(40, 40)
  const context = leaf.getContext('2d')!
  context.fillStyle = '#383'
  context.fillRect(0, 0, 40, 40)
  await files.write(`${folder}clips/leaf/0/image.png`, await leaf.convertToBlob())
})

/** Two seconds of red from its first second on, then blue at twice its speed. */
const twoClips = film({
  videoClips: [item('red', 0, 2, { trimStartSec: 1 }), item('blue', 2, 2, { speedFactor: 2 })],
  videoOverlayClips: [
    item('leaf', 1, 2, {
      mediaOverlayPath: 'clips/leaf/0/image.png',
      ...{ sourceWidth: 40, sourceHeight: 40 },
      place: { posX: 0.8, posY: 0.7, sizeW: 0.2, sizeH: 0.3, rotation: 0 },
    }),
  ],
})
/**
 * Red starts at its second 1 with 30 frames a second, so film second 0 shows frame 30. Blue has 25
 * frames a second at double speed, so 50 of them pass in a second: 3.2 gives frame 60. The 0.01
 * keeps a rounding error just below a whole number from yielding the frame before.
 */
const expectedAt = (seconds: number): Seen => {
  const [number, color] =
    seconds < 2 ? [Math.floor((seconds + 1) * 30 + 0.01), 'red'] : [Math.floor((seconds - 2) * 50 + 0.01), 'blue']
  return { number, color, corner: seconds >= 1 && seconds < 3 ? 'green' : color }
}

/** Clips beep each second, and the faster one twice as often. */
async function expectBeeps(input: Input): Promise<void> {
  const beeps: number[] = []
  let lastLoud = -1
  for await (const sample of new AudioSampleSink((await input.getPrimaryAudioTrack())!).samples()) {
    for (const [at, value] of channelsOf(sample)[0]!.entries()) {
      if (Math.abs(value) < 0.2) continue
      const seconds = sample.timestamp + at / sample.sampleRate
      // A sine passes through zero, so quiet samples also occur within a beep. Only a gap of more
      // than 0.1 seconds starts a new one; starting at -1 lets a beep at second 0 count.
      if (seconds - lastLoud > 0.1) beeps.push(seconds)
      lastLoud = seconds
    }
    sample.close()
  }
  // Red's beeps at its seconds 1 and 2 land at 0 and 1. Blue's at 0, 1, 2 and 3 land at 2, 2.5, 3
  // and 3.5.
  const wanted = [0, 1, 2, 2.5, 3, 3.5]
  expect(beeps).toHaveLength(wanted.length)
  for (const [at, seconds] of beeps.entries()) expect(Math.abs(seconds - wanted[at]!)).toBeLessThan(0.04)
}

describe('a film that is written', () => {
  test('has every frame where it belongs, and its sound in step', async () => {
    const shares: number[] = []
    const takenAt = new Date('2004-05-06T07:08:09Z')
    await engine.writeFilm(
      twoClips,
      folder,
      'out/film.mp4',
      { ...settings, takenAt },
      { onProgress: (share) => shares.push(share) },
    )
    expect(shares.at(-1)).toBe(1)
    expect((await engine.probe('out/film.mp4'))?.takenAt).toEqual(takenAt)
    expect(files.has('out/film.mp4')).toBe(true)
    await withMedia('out/film.mp4', async (input) => {
      const seen: Seen[] = []
      for await (const sample of new VideoSampleSink((await input.getPrimaryVideoTrack())!).samples()) {
        seen.push(seenOn((context) => sample.draw(context, 0, 0, width, height)))
        sample.close()
      }
      // The whole list is compared, so a frame that is lost, doubled or shifted fails. Frame 59 is
      // red 89, frame 60 is blue 0.
      expect(seen).toEqual(Array.from({ length: 120 }, (_, frame) => expectedAt(frame / 30)))

      await expectBeeps(input)
    })
  })

  test('can be heard alone, by whoever listens to the words', async () => {
    await engine.writeFilmSpeech(twoClips, folder, 'heard/film.m4a')
    await withMedia('heard/film.m4a', async (input) => {
      expect(await input.getPrimaryVideoTrack()).toBeNull()
      await expectBeeps(input)
    })
  })

  test('takes its name only when it is whole', async () => {
    const write = (made: VideoProjectDocument, changes = {}, watch = {}) =>
      engine.writeFilm(made, folder, 'out/kept.mp4', { ...settings, ...changes }, watch)
    await files.write('out/kept.mp4', 'older')
    const stopper = new AbortController()
    // So many frames that a page can be late with its word.
    const stopped = write(twoClips, { fps: 1000 }, { signal: stopper.signal, onProgress: () => stopper.abort() })
    await expect(stopped).rejects.toMatchObject({ code: 'cancelled' })
    // No file was ever written for this clip, so the film cannot be completed.
    const lost = film({ videoClips: [...twoClips.videoClips, item('lost', 4, 1)] })
    await expect(write(lost)).rejects.toMatchObject({ code: 'not-found' })
    // At this rate four seconds would come to some 500 gigabytes.
    await expect(write(twoClips, { bitrate: 1e12 })).rejects.toMatchObject({ code: 'no-space' })
    await files.refresh(['out'])
    expect(await (await files.blob('out/kept.mp4')).text()).toBe('older')
    // Nothing half-written may remain beside the older file. `out/film.mp4` comes from the first
    // test of this group, so this list depends on that test having run.
    expect(files.list('out').map(({ path }) => path)).toEqual(['out/film.mp4', 'out/kept.mp4'])
  })
})

describe('a film that is played', () => {
  let player: FilmPlayer
  const host = document.createElement('div')
  host.style.cssText = `width:${width}px;height:${height}px`
  // The canvas is looked up for each reading, so one that took the place of another is read too.
  const seen = () => seenOn((context) => context.drawImage(host.querySelector('canvas')!, 0, 0, width, height))
  const shows = (wanted: Partial<Seen>) => vi.waitFor(() => expect(seen()).toMatchObject(wanted))

  beforeEach(async () => {
    document.body.append(host)
    player = await engine.openFilmPlayer()
    player.mount(host)
  })
  afterEach(() => player.close())

  test('stands at the frame that was asked for last, as it will be written', async () => {
    player.show(twoClips, { folder })
    await shows(expectedAt(0))
    // None of these is waited for: the earlier ones may be dropped, but the picture has to settle
    // on 1.5.
    for (const seconds of [3.9, 0.4, 2.6, 1.5]) player.seek(seconds)
    await shows(expectedAt(1.5))
    player.seek(3.2)
    await shows(expectedAt(3.2))
    // A second behind the end is held to the end: the position becomes 4, while the picture stays
    // on blue's last frame, 99.
    player.seek(99)
    await shows(expectedAt(3.99))
    await expect.poll(() => player.position.value).toBe(4)
  })

  test('opens while another one is written', async () => {
    const stopper = new AbortController()
    const hasBegun = new Promise<void>((resolve) => {
      const watch = { signal: stopper.signal, onProgress: () => resolve() }
      // The abort below makes this promise fail on purpose; the empty catch keeps that from
      // counting as an unhandled error.
      engine.writeFilm(twoClips, folder, 'out/other.mp4', { ...settings, fps: 240 }, watch).catch(() => {})
    })
    await hasBegun
    const second = await engine.openFilmPlayer()
    stopper.abort()
    second.show(twoClips, { folder })
    await vi.waitFor(() => expect(second.state.value).toBe('ready'))
    await second.close()
  })

  test('follows every change at once', async () => {
    player.show(twoClips, { folder })
    player.seek(1.5)
    await shows(expectedAt(1.5))
    const [red, blue] = twoClips.videoClips
    // The clips change places: blue now starts at 0 and red at 2. Without another seek, second 1.5
    // must show blue 75. Red had number 75 there as well, so the colour is what tells them apart.
    player.show(
      { ...twoClips, videoClips: [blue!, red!].map((clip) => ({ ...clip, startSec: 2 - clip.startSec })) },
      { folder },
    )
    await shows({ color: 'blue', corner: 'green', number: 75 })
    // Shown alone, the leaf must reach the point (60, 100), far outside its place in the film.
    player.show(twoClips, { folder, only: 'leaf' })
    await shows({ color: 'green' })
  })

  test('says which clip is missing, and shows it once it is there', async () => {
    const clips = [item('red', 0, 1), item('late', 1, 1)]
    player.show(film({ videoClips: clips }), { folder })
    player.seek(1.5)
    await vi.waitFor(() => expect(player.broken.value).toEqual(['late']))
    // Neither `show` nor `seek` follows: the player has to notice the new file by itself.
    await files.copy(`${folder}clips/blue/0/video.mp4`, `${folder}clips/late/0/video.mp4`)
    await shows({ color: 'blue' })
    await expect.poll(() => player.broken.value).toEqual([])
  })

  test('goes on over its cuts to the end, and begins anew from there', async () => {
    player.show(twoClips, { folder })
    await vi.waitFor(() => expect(player.state.value).toBe('ready'))
    const positions: number[] = []
    player.position.listen((seconds) => positions.push(seconds))
    player.play()
    expect(player.state.value).toBe('playing')
    await vi.waitFor(() => expect(player.state.value).toBe('paused'))
    // `sort` works in place, hence the copy. Equal positions may follow each other, but none may
    // go back.
    expect(positions).toEqual([...positions].sort((a, b) => a - b))
    expect(positions.at(-1)).toBe(4)
    await shows(expectedAt(3.99))
    player.play()
    await vi.waitFor(() => expect(player.position.value).toBeLessThan(4))
    player.pause()
    expect(player.state.value).toBe('paused')
  })

  test('repeats a part until it is stopped', async () => {
    player.show(twoClips, { folder })
    let starts = 0
    let last = 0
    player.position.listen((seconds) => {
      expect(seconds).toBeGreaterThanOrEqual(1)
      expect(seconds).toBeLessThanOrEqual(1.3)
      // A position before the last one means that the part began again; two such returns prove
      // that it repeats.
      if (seconds < last) starts++
      last = seconds
    })
    player.play({ from: 1, to: 1.3, loop: true })
    await vi.waitFor(() => expect(starts).toBeGreaterThan(1))
  })

  test('goes on when the graphics card was taken away', async () => {
    player.show(twoClips, { folder })
    await shows(expectedAt(0))
    // This ends the graphics process of the whole browser, not just this page's context.
    await cdp().send('Browser.crashGpuProcess')
    player.seek(3.2)
    await shows(expectedAt(3.2))
  })
})
