import { registerMediabunnyServer } from '@mediabunny/server'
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
  VideoSampleSink,
  VideoSampleSource,
} from 'mediabunny'
import type { Pixels } from '@/platform/codec'

let registered = false
function prepare(): void {
  if (registered) return
  registered = true
  registerMediabunnyServer()
  Logging.level = LogLevel.Errors
}

export interface Film {
  width: number
  height: number
  seconds: number
  fps: number
  hasSound: boolean
  /** The frames in their order, upright, at the given size. */
  frames(
    width: number,
    height: number,
    from?: number,
    until?: number,
  ): AsyncGenerator<{ seconds: number; duration: number; pixels: Pixels }>
  sound(): AsyncGenerator<AudioSample>
  close(): void
}

export async function openFilm(file: string): Promise<Film> {
  prepare()
  const input = new Input({ source: new FilePathSource(file), formats: ALL_FORMATS })
  try {
    const video = await input.getPrimaryVideoTrack()
    if (!video || !(await video.canDecode())) throw new Error('no video that can be decoded')
    const audio = await input.getPrimaryAudioTrack()
    const sound = audio && (await audio.canDecode()) ? audio : null
    const [width, height] = [await video.getDisplayWidth(), await video.getDisplayHeight()]
    const seconds = await video.computeDuration()
    const { averagePacketRate } = await video.computePacketStats(120)
    return {
      width,
      height,
      seconds,
      fps: Math.min(120, Math.max(1, averagePacketRate || 30)),
      hasSound: sound !== null,
      async *frames(toWidth, toHeight, from = 0, until = Number.POSITIVE_INFINITY) {
        for await (const sample of new VideoSampleSink(video, { hardwareAcceleration: 'prefer-software' }).samples(
          from,
          until,
        )) {
          const { timestamp, duration } = sample
          const upright = await sample.transform({ width: toWidth, height: toHeight, fit: 'fill' })
          const data = new Uint8ClampedArray(toWidth * toHeight * 4)
          await upright.copyTo(data, { format: 'RGBA' })
          if (upright !== sample) upright.close()
          sample.close()
          yield { seconds: timestamp, duration, pixels: { width: toWidth, height: toHeight, data } }
        }
      },
      async *sound() {
        if (sound) yield* new AudioSampleSink(sound).samples()
      },
      close: () => input.dispose(),
    }
  } catch (error) {
    input.dispose()
    throw new GenerationError(415, 'bad_media', 'The video cannot be read; send an MP4, MOV or WebM file.', error)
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
        if (sample.timestamp + sample.duration > 0) await audio.add(sample)
        sample.close()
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
        await video.add(sample)
        sample.close()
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
