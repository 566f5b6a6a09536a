/*
 * Runs the engine in a real browser on media that the tests make themselves. `beforeAll` writes a
 * clip, a noisy clip, a long sound and a picture into the file store, and the tests probe, cut,
 * convert and measure them. Store and engine are shared, and some tests use what earlier ones left
 * in `out`, so their order matters. Colours and loudness stand for places in time, which shows
 * whether a result comes from the right moment.
 */
import { AudioSample, AudioSampleSource, BufferTarget, CanvasSource, Mp4OutputFormat, Output } from 'mediabunny'
import { beforeAll, describe, expect, test } from 'vitest'
import { fullScale, levelOf, levelRate, type SoundLevels } from '@/engine/audio/soundLevels'
import { wavWriter } from '@/engine/audio/wav'
import type { Engine } from '@/engine/engine'
import { encodeImageClip, trimVideoRange } from '@/engine/oneOff'
import { openEngine } from '@/engine/openEngine'
import { bitrate, soundCodec } from '@/platform/browser/encoders'
import { openFiles } from '@/platform/browser/files'
import type { Files } from '@/platform/files'
import { sumOf } from '@/platform/numbers'

let files: Files
let engine: Engine

/**
 * Written into the clip as its creation time, to be found again in the cut made from it.
 */
const filmedAt = new Date('2004-05-06T07:08:09Z')

/** Two seconds, the first red, the second blue, with the given sound. */
async function clip(sound: (seconds: number) => number): Promise<Uint8Array> {
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
  const canvas = new OffscreenCanvas(320, 240)
  const context = canvas.getContext('2d')!
  const video = new CanvasSource(canvas, { codec: 'avc', quality: bitrate(500_000) })
  const audio = new AudioSampleSource({ codec: await soundCodec(), quality: bitrate(128_000) })
  output.addVideoTrack(video, { frameRate: 25 })
  output.addAudioTrack(audio)
  output.setMetadataTags({ creationTime: filmedAt })
  await output.start()
  // 50 frames at 25 per second last 2 s; frame 25, the first blue one, begins at exactly 1 s.
  for (let frame = 0; frame < 50; frame++) {
    context.fillStyle = frame < 25 ? '#f00' : '#00f'
    context.fillRect(0, 0, 320, 240)
    await video.add(frame / 25, 1 / 25)
  }
  // 96,000 samples at 48 kHz are the same 2 s as the pictures.
  const data = Float32Array.from({ length: 96_000 }, (_, at) => sound(at / 48_000))
  await audio.add(new AudioSample({ data, format: 'f32', numberOfChannels: 1, sampleRate: 48_000, timestamp: 0 }))
  await output.finalize()
  return new Uint8Array((output.target as BufferTarget).buffer!)
}

/** Half a minute: five seconds loud, five quiet, in turn. */
async function longSound(): Promise<Uint8Array> {
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
  const audio = new AudioSampleSource({ codec: await soundCodec(), quality: bitrate(64_000) })
  output.addAudioTrack(audio)
  await output.start()
  for (let second = 0; second < 30; second++) {
    // Seconds 0 to 4 are loud, 5 to 9 quiet, 10 to 14 loud again, and so on to 29.
    const loud = Math.floor(second / 5) % 2 ? 0.001 : 0.5
    const data = Float32Array.from({ length: 48_000 }, (_, at) => loud * Math.sin(at / 20))
    await audio.add(
      new AudioSample({ data, format: 'f32', numberOfChannels: 1, sampleRate: 48_000, timestamp: second }),
    )
  }
  await output.finalize()
  return new Uint8Array((output.target as BufferTarget).buffer!)
}

/** Sound that no decoder has to be waited for. */
function silence(seconds: number): Blob {
  const parts: BlobPart[] = []
  // Without a position a part goes to the end. With one it replaces the whole part of that index,
  // so position 0 stands for the first part written, not for a byte within it.
  const write = (data: Uint8Array, at = parts.length) => {
    parts[at] = data as Uint8Array<ArrayBuffer>
  }
  const wav = wavWriter({ write }, 8000)
  wav.write([new Float32Array(seconds * 8000)])
  wav.finish()
  return new Blob(parts)
}

/**
 * Draws the frame onto a single pixel and names its colour. The limit of 200 leaves room for what
 * the codec changes; a mixture or another colour gives undefined.
 */
async function colorAt(seconds: number, path: string): Promise<'red' | 'blue' | undefined> {
  const thumb = await engine.openThumb(path)
  const image = await thumb!.request(seconds, 100)
  thumb!.close()
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.drawImage(image!, 0, 0, 1, 1)
  const [red = 0, , blue = 0] = context.getImageData(0, 0, 1, 1).data
  return red > 200 ? 'red' : blue > 200 ? 'blue' : undefined
}

/** The mean level between two times. */
async function loudness(path: string, startSec: number, durationSec: number): Promise<number> {
  const { values } = await engine.readSoundLevels(path)
  const part = values.subarray(startSec * 2 * levelRate, (startSec + durationSec) * 2 * levelRate)
  return sumOf(part) / part.length
}

beforeAll(async () => {
  files = await openFiles()
  engine = openEngine(files)
  await files.write('clip.mp4', await clip((seconds) => 0.5 * Math.sin(2 * Math.PI * 440 * seconds)))
  // Random values between -0.05 and 0.05, for the denoise test.
  await files.write('noise.mp4', await clip(() => 0.1 * (Math.random() - 0.5)))
  await files.write('long.m4a', await longSound())
  // Both sides are odd on purpose: the video made of this picture has to come out as 300 × 200.
  const canvas = new OffscreenCanvas(301, 201)
  canvas.getContext('2d')!.fillRect(0, 0, 301, 201)
  await files.write('still.png', await canvas.convertToBlob())
})

test('a clip tells what it holds, and a picture that it is none', async () => {
  expect(await engine.probe('clip.mp4')).toMatchObject({
    width: 320,
    height: 240,
    fps: 25,
    videoDuration: 2,
    hasAudio: true,
    codec: 'avc',
    bitDepth: 8,
    isHDR: false,
  })
  expect(await engine.probe('still.png')).toBeNull()
  expect(await engine.openThumb('still.png')).toBeNull()
})

test('frames come from their time, in the asked size, also as JPEG', async () => {
  const thumb = (await engine.openThumb('clip.mp4'))!
  const image = (await thumb.request(0.5))!
  // Without a size the shorter side becomes 150: 240 × 0.625 = 150 and 320 × 0.625 = 200. The JPEG
  // below keeps the full width of 320.
  expect([image.width, image.height]).toEqual([200, 150])
  const jpeg = await createImageBitmap(new Blob([(await thumb.requestEncoded(1.5)) as Uint8Array<ArrayBuffer>]))
  expect(jpeg.width).toBe(320)
  thumb.close()
  // The colour changes at 1 s, so 0.9 and 1.1 lie on either side of it. A time far past the end
  // gives the last frame.
  expect([await colorAt(0.9, 'clip.mp4'), await colorAt(1.1, 'clip.mp4'), await colorAt(99, 'clip.mp4')]).toEqual([
    'red',
    'blue',
    'blue',
  ])
})

describe('one-off exports', () => {
  test('cut a range out of a video, in another size', async () => {
    const shares: number[] = []
    // The cut starts at 0.6 s, so the change of colour at 1 s lies at 0.4 s in the result, between
    // the two moments asked for below.
    const job = {
      inPath: 'clip.mp4',
      outPath: 'out/cut.mp4',
      startSec: 0.6,
      endSec: 1.6,
      size: { width: 161, height: 90 },
    }
    await trimVideoRange(files, job, { onProgress: (share) => shares.push(share) })
    expect(files.has('out/cut.mp4')).toBe(true)
    const probe = (await engine.probe('out/cut.mp4'))!
    // Encoders want even sides of at least 128.
    expect([probe.width, probe.height, probe.fps]).toEqual([228, 128, 25])
    // One frame at 25 per second lasts 0.04 s, and the length may be off by that much.
    expect(Math.abs(probe.videoDuration! - 1)).toBeLessThanOrEqual(0.04)
    expect(probe.takenAt).toEqual(filmedAt)
    expect([await colorAt(0.3, 'out/cut.mp4'), await colorAt(0.5, 'out/cut.mp4')]).toEqual(['red', 'blue'])
    expect(shares.at(-1)).toBe(1)
  })

  test('leave an older file alone when they are stopped', async () => {
    await files.write('out/kept.mp4', 'older')
    const stopper = new AbortController()
    // 600 s make 18,000 frames, so much work is still left when the first progress report stops
    // the job.
    const job = { imagePath: 'still.png', outPath: 'out/kept.mp4', seconds: 600 }
    const work = encodeImageClip(files, job, { signal: stopper.signal, onProgress: () => stopper.abort() })
    await expect(work).rejects.toMatchObject({ code: 'cancelled' })
    // The folder is read again so that an unfinished file left in it would show up in the list.
    // `out/cut.mp4` comes from the test before.
    await files.refresh(['out'])
    expect(await (await files.blob('out/kept.mp4')).text()).toBe('older')
    expect(files.list('out').map(({ path }) => path)).toEqual(['out/cut.mp4', 'out/kept.mp4'])
  })

  test('make a silent video of a picture', async () => {
    // 1.2 s at 30 frames per second are 36 frames, so the length comes out exactly.
    await encodeImageClip(files, { imagePath: 'still.png', outPath: 'out/still.mp4', seconds: 1.2 })
    expect(await engine.probe('out/still.mp4')).toMatchObject({
      width: 300,
      height: 200,
      duration: 1.2,
      hasAudio: false,
    })
  })
})

describe('sound jobs', () => {
  test('tell how loud a sound is, roughly at first', async () => {
    const { values } = await engine.readSoundLevels('clip.mp4')
    expect(values.length / 2 / levelRate).toBeCloseTo(2, 1)
    // Values 200 and 201 are the two of pair 100. The tone swings to half of full scale, and both
    // have to lie within 4 of that level.
    for (const level of [values[200]!, values[201]!]) expect(Math.abs(level - levelOf(fullScale / 2))).toBeLessThan(4)
    const shown: SoundLevels[] = []
    const long = await engine.readSoundLevels('long.m4a', (levels) => shown.push(levels))
    expect(long.values.length / 2 / levelRate).toBeCloseTo(30, 1)
    // Loud and quiet in turn, seconds of each.
    for (const { values } of [shown[0]!, long])
      expect([4, 6, 14, 16].map((second) => values[second * 2 * levelRate]! > 100)).toEqual([true, false, true, false])
  })

  test('take the sound out of a video, and change the voice but not its length', async () => {
    await engine.runAudioJob({ op: 'extract', inPath: 'clip.mp4', outPath: 'out/sound.m4a', bitrate: 128_000 })
    const sound = (await engine.probe('out/sound.m4a'))!
    expect(sound.width).toBeUndefined()
    expect(sound.duration).toBeCloseTo(2, 1)
    await engine.runAudioJob({ op: 'effect', inPath: 'out/sound.m4a', outPath: 'out/high.wav', effect: 'chipmunk' })
    // Equal to within 0.0005 s: the higher voice must not make the sound shorter. The peak checked
    // next rules out an empty result, as the source reaches half of full scale.
    expect((await engine.probe('out/high.wav'))!.duration).toBeCloseTo(sound.duration, 3)
    expect((await engine.readSoundLevels('out/high.wav')).peak).toBeGreaterThan(fullScale / 4)
  })

  test('leave nothing behind when they are stopped', async () => {
    // Ten minutes of sound leave enough to do after the half at which the job is stopped.
    await files.write('silence.wav', silence(600))
    const stopper = new AbortController()
    const job = { op: 'effect', inPath: 'silence.wav', outPath: 'out/stopped.wav', effect: 'cave' } as const
    const onProgress = (share: number) => share > 0.5 && stopper.abort()
    const work = engine.runAudioJob(job, { signal: stopper.signal, onProgress })
    await expect(work).rejects.toMatchObject({ code: 'cancelled' })
    await files.refresh(['out'])
    // Looks for the name anywhere in the path, so a leftover with something added to its name is
    // found too.
    expect(files.list('out').filter(({ path }) => path.includes('stopped'))).toEqual([])
  })

  test('take the noise away and leave the picture as it is', async () => {
    const job = {
      op: 'denoise',
      inPath: 'noise.mp4',
      outPath: 'out/clean.mp4',
      hasVideo: true,
      bitrate: 128_000,
    } as const
    await engine.runAudioJob(job)
    expect(await engine.probe('out/clean.mp4')).toMatchObject({ width: 320, fps: 25, videoDuration: 2 })
    // Measured from 1 s to 1.8 s, away from both ends of the sound; the level has to fall by more
    // than 50.
    expect(await loudness('out/clean.mp4', 1, 0.8)).toBeLessThan((await loudness('noise.mp4', 1, 0.8)) - 50)
  })

  test('fail plainly for a file without sound', async () => {
    // The silent video was made by the picture test above. A failed job must not leave a file
    // under the asked name.
    const job = { op: 'extract', inPath: 'out/still.mp4', outPath: 'out/none.m4a', bitrate: 128_000 } as const
    await expect(engine.runAudioJob(job)).rejects.toMatchObject({ code: 'bad-media' })
    expect(files.has('out/none.m4a')).toBe(false)
  })
})
