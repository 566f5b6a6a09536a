import { registerMediabunnyServer } from '@mediabunny/server'
import { openClip, packetsOf, type Size, Stages, uprightFilters } from '@server/generator/video/clipFile'
import { GenerationError } from '@server/jobs/generator'
import {
  ALL_FORMATS,
  AudioSample,
  AudioSampleSink,
  AudioSampleSource,
  FilePathSource,
  FilePathTarget,
  Input,
  Logging,
  LogLevel,
  Mp4OutputFormat,
  Output,
  Quality,
  VideoSample,
  VideoSampleSource,
} from 'mediabunny'
import { Decoder, FilterAPI, type Frame } from 'node-av'
import { AVSEEK_FLAG_BACKWARD } from 'node-av/constants'
import type { Pixels } from '@/platform/codec'

let registered = false
function prepare(): void {
  if (registered) return
  registered = true
  registerMediabunnyServer()
  Logging.level = LogLevel.Errors
}

export interface Film extends Size {
  seconds: number
  fps: number
  hasSound: boolean
  /** The frames in their order, upright, at the given size; the first one is that which shows at `from`. */
  frames(width: number, height: number, from?: number, until?: number): AsyncGenerator<FilmFrame>
  sound(): AsyncGenerator<AudioSample>
  close(): void
}

/** Opens a film for as long as `use` takes, however that ends: a file that stays open keeps its place on the disk. */
export async function withFilm<T>(file: string, folder: string, use: (film: Film) => Promise<T>): Promise<T> {
  const film = await openFilm(file, folder)
  try {
    return await use(film)
  } finally {
    film.close()
  }
}

/** `folder` takes what reading the film needs beside it. */
export async function openFilm(file: string, folder: string): Promise<Film> {
  const clip = await openClip(file)
  const { width, height, seconds, fps } = clip
  await clip.input.close()
  const sound = clip.sound ? await openSound(file).catch(() => oldSound(file)) : null
  return {
    ...{ width, height, seconds, fps },
    hasSound: sound !== null,
    frames: (toWidth, toHeight, from, until) =>
      framesIn(file, folder, { width: toWidth, height: toHeight }, from, until),
    async *sound() {
      if (sound) yield* sound.samples()
    },
    close: () => sound?.close(),
  }
}

async function* framesIn(
  file: string,
  folder: string,
  size: Size,
  from = 0,
  until = Number.POSITIVE_INFINITY,
): AsyncGenerator<FilmFrame> {
  const stages = new Stages()
  const clip = await openClip(file)
  const { picture, fps } = clip
  const input = stages.add(clip.input)
  const secondOf = ({ pts, timeBase }: Frame) => (Number(pts) * timeBase.num) / timeBase.den
  /** From the frame on that shows at `from`; a jump lands on a key frame before it. */
  const wanted = async function* (decoder: Decoder) {
    let last: Frame | null = null
    for await (const frame of decoder.frames(packetsOf(input, picture))) {
      if (last && (!frame || secondOf(frame) > from)) yield last
      else last?.free()
      last = frame
      if (!frame || secondOf(frame) >= until) break
    }
    last?.free()
    yield null
  }
  try {
    const decoder = stages.add(await Decoder.create(picture, { exitOnError: false }))
    const filter = stages.add(FilterAPI.create(await uprightFilters(clip, size, 'rgba', folder), {}))
    if (from > 0) await input.seek(from, -1, AVSEEK_FLAG_BACKWARD)
    for await (const frame of filter.frames(wanted(decoder))) {
      if (!frame) break
      const data = frame.toBuffer()
      const seconds = secondOf(frame)
      const duration = (Number(frame.duration) * frame.timeBase.num) / frame.timeBase.den || 1 / fps
      frame.free()
      yield {
        seconds,
        duration,
        pixels: { ...size, data: new Uint8ClampedArray(data.buffer, data.byteOffset, data.length) },
      }
    }
  } finally {
    await stages.close()
  }
}

export async function openSound(file: string): Promise<{ samples(): AsyncGenerator<AudioSample>; close(): void }> {
  prepare()
  const input = new Input({ source: new FilePathSource(file), formats: ALL_FORMATS })
  try {
    const audio = await input.getPrimaryAudioTrack()
    if (!audio || !(await audio.canDecode())) throw new Error('no sound that can be decoded')
    return { samples: () => new AudioSampleSink(audio).samples(), close: () => input.dispose() }
  } catch (error) {
    input.dispose()
    throw new GenerationError(415, 'bad_media', 'The sound cannot be read; send an M4A, MP3 or WAV file.', error)
  }
}

/** The sound of films in old containers, which only the codecs' own library opens. */
const oldSound = (file: string): Awaited<ReturnType<typeof openSound>> => ({
  async *samples() {
    const stages = new Stages()
    const { input, sound } = await openClip(file)
    stages.add(input)
    try {
      const decoder = stages.add(await Decoder.create(sound!, { exitOnError: false }))
      const format = 'aresample=48000,aformat=sample_fmts=flt:channel_layouts=stereo|mono'
      const filter = stages.add(FilterAPI.create(format, {}))
      for await (const frame of filter.frames(decoder.frames(packetsOf(input, sound!)))) {
        if (!frame) break
        const timestamp = (Number(frame.pts) * frame.timeBase.num) / frame.timeBase.den
        const [data, numberOfChannels] = [frame.toBuffer(), frame.channels]
        frame.free()
        yield new AudioSample({ data, format: 'f32', numberOfChannels, sampleRate: 48_000, timestamp })
      }
    } finally {
      await stages.close()
    }
  },
  close: () => {},
})

export interface FilmFrame {
  seconds: number
  duration: number
  pixels: Pixels
}

/** Writes an MP4 that every browser plays: H.264 with AAC. */
export async function writeFilm(
  file: string,
  frames: AsyncIterable<FilmFrame>,
  sound: AsyncIterable<AudioSample> | null,
): Promise<void> {
  prepare()
  const output = new Output({
    format: new Mp4OutputFormat({ fastStart: 'in-memory' }),
    target: new FilePathTarget(file),
  })
  const video = new VideoSampleSource({
    codec: 'avc',
    hardwareAcceleration: 'prefer-software',
    quality: new Quality('high'),
    keyFrameInterval: 2,
  })
  output.addVideoTrack(video)
  const audio = sound ? new AudioSampleSource({ codec: 'aac', quality: new Quality('high') }) : null
  if (audio) output.addAudioTrack(audio)
  await output.start()
  try {
    const addSound = async () => {
      if (!sound || !audio) return
      for await (const sample of sound) {
        try {
          if (sample.timestamp + sample.duration > 0) await audio.add(sample)
        } finally {
          sample.close()
        }
      }
      audio.close()
    }
    const addFrames = async () => {
      for await (const { seconds, duration, pixels } of frames) {
        const sample = new VideoSample(pixels.data, {
          format: 'RGBA',
          codedWidth: pixels.width,
          codedHeight: pixels.height,
          timestamp: Math.max(0, seconds),
          duration,
        })
        try {
          await video.add(sample)
        } finally {
          sample.close()
        }
      }
      video.close()
    }
    await Promise.all([addFrames(), addSound()])
    await output.finalize()
  } catch (error) {
    await output.cancel().catch(() => {})
    throw error
  }
}

/** Sound that was computed, in pieces that an encoder takes. */
export async function* soundOf(channels: Float32Array[], sampleRate: number): AsyncGenerator<AudioSample> {
  const length = channels[0]!.length
  for (let start = 0; start < length; start += 4096) {
    const count = Math.min(4096, length - start)
    const data = new Float32Array(count * channels.length)
    for (const [index, channel] of channels.entries()) data.set(channel.subarray(start, start + count), index * count)
    yield new AudioSample({
      data,
      format: 'f32-planar',
      numberOfChannels: channels.length,
      sampleRate,
      timestamp: start / sampleRate,
    })
  }
}
