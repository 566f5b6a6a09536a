import { registerMediabunnyServer } from '@mediabunny/server'
import {
  decoderOf,
  openClip,
  openSoundOf,
  packetsOf,
  type Size,
  Stages,
  unreadable,
  uprightFilters,
} from '@server/generator/video/clipFile'
import { readSeconds } from '@server/jobs/clipSeconds'
import {
  AudioSample,
  AudioSampleSource,
  FilePathTarget,
  Logging,
  LogLevel,
  Mp4OutputFormat,
  Output,
  Quality,
  VideoSample,
  VideoSampleSource,
} from 'mediabunny'
import { type Decoder, FilterAPI, type Frame } from 'node-av'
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
}

/** `folder` takes what reading the film needs beside it. */
export async function openFilm(file: string, folder: string): Promise<Film> {
  const { input, width, height, seconds, fps, sound } = await openClip(file)
  await input.close()
  // A file can say less than it holds.
  const counted = await readSeconds(file).catch(() => 0)
  return {
    ...{ width, height, fps, seconds: Math.max(seconds, counted) },
    hasSound: sound !== undefined,
    frames: (toWidth, toHeight, from, until) =>
      framesIn(file, folder, { width: toWidth, height: toHeight }, from, until),
    sound: () => soundIn(file),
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
  const { startTime } = input
  const secondOf = (frame: Frame) => timeOf(frame) - startTime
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
    const decoder = stages.add(await decoderOf(picture))
    const filter = stages.add(FilterAPI.create(await uprightFilters(clip, size, 'rgba', folder), {}))
    if (from > 0) await input.seek(startTime + from, -1, AVSEEK_FLAG_BACKWARD)
    let last = Number.NEGATIVE_INFINITY
    for await (const frame of filter.frames(wanted(decoder))) {
      if (!frame) break
      const data = frame.toBuffer()
      // The clock of a damaged film may jump back: it goes on at its pace.
      const seconds = secondOf(frame) > last ? secondOf(frame) : last + 1 / fps
      last = seconds
      const duration = (Number(frame.duration) * frame.timeBase.num) / frame.timeBase.den || 1 / fps
      frame.free()
      yield {
        seconds,
        duration,
        pixels: { ...size, data: new Uint8ClampedArray(data.buffer, data.byteOffset, data.length) },
      }
    }
  } catch (error) {
    throw unreadable(error)
  } finally {
    await stages.close()
  }
}

const timeOf = ({ pts, timeBase }: Frame): number => (Number(pts) * timeBase.num) / timeBase.den

const soundRate = 48_000
/** The encoder fills a buffer of the first piece's length: a longer one would run over its end. */
const soundPiece = 1024
/** A longer silence is a wrong time in a damaged file. */
const longestGap = 180 * soundRate

/** The sound of a file from its first moment on, without gaps and in pieces of one length. */
export async function* soundIn(file: string): AsyncGenerator<AudioSample> {
  const stages = new Stages()
  const { input, sound } = await openSoundOf(file)
  stages.add(input)
  let given = 0
  const piece = (data: Uint8Array, numberOfChannels: number) => {
    const timestamp = given / soundRate
    given += data.length / 4 / numberOfChannels
    return new AudioSample({ data, format: 'f32', numberOfChannels, sampleRate: soundRate, timestamp })
  }
  try {
    const decoder = stages.add(await decoderOf(sound))
    const format = `aresample=${soundRate},aformat=sample_fmts=flt:channel_layouts=stereo|mono,asetnsamples=${soundPiece}:p=0`
    const filter = stages.add(FilterAPI.create(format, {}))
    for await (const frame of filter.frames(decoder.frames(packetsOf(input, sound)))) {
      if (!frame) break
      const begin = Math.round((timeOf(frame) - input.startTime) * soundRate)
      const [data, channels] = [frame.toBuffer(), frame.channels]
      frame.free()
      if (begin - given < longestGap)
        while (begin - given >= soundPiece) yield piece(new Uint8Array(soundPiece * channels * 4), channels)
      yield piece(data, channels)
    }
  } catch (error) {
    throw unreadable(error)
  } finally {
    await stages.close()
  }
}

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
    // The sound goes as far as the picture, and neither of them has to be kept for the other.
    const samples = sound?.[Symbol.asyncIterator]()
    let next = await samples?.next()
    const addSoundUntil = async (seconds: number) => {
      while (next && !next.done && next.value.timestamp < seconds) {
        await audio!.add(next.value)
        next.value.close()
        next = await samples!.next()
      }
    }
    try {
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
        await addSoundUntil(seconds + duration)
      }
    } finally {
      if (next && !next.done) next.value.close()
      await samples?.return?.()
    }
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
