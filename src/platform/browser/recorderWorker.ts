// Encodes what a camera and a microphone deliver and writes it down while it comes in.
import {
  AudioSample,
  AudioSampleSource,
  BlobSource,
  Conversion,
  Input,
  MP4,
  Mp4OutputFormat,
  Output,
  StreamTarget,
  type StreamTargetChunk,
  VideoSample,
  VideoSampleSource,
} from 'mediabunny'
import { bitrate, soundCodec, videoCodec } from '@/platform/browser/encoders'
import { serveCalls } from '@/platform/browser/workerCalls'
import { createFile, type FileWriter, readFile } from '@/platform/browser/workerFiles'
import { PlatformError } from '@/platform/errors'

export interface RecordingSettings {
  path: string
  /** Sizes are those of the first frame; a later one of another size is fitted in. */
  video?: { width: number; height: number }
  hasSound: boolean
  /** Keeps what was recorded when the page dies. */
  keep: boolean
}

/** Bits for one pixel of one frame: clean at 1080p, and 30 frames a second stay under 10 Mbit. */
const bitsPerPixel = 0.15
const frameRate = 30
const soundBitrate = 128_000

const targetOf = (file: FileWriter) =>
  new StreamTarget(new WritableStream<StreamTargetChunk>({ write: ({ data, position }) => file.write(data, position) }))

interface Running {
  path: string
  file: FileWriter
  output: Output
  video: VideoSampleSource | null
  audio: AudioSampleSource | null
  /** The first failure ends the recording when it is stopped; what was written by then is kept. */
  failure: unknown
}

let running: Running | null = null

function current(): Running {
  if (!running) throw new PlatformError('failed', 'No recording runs')
  return running
}

/** One sample after the other, each with the time that the encoder needs. */
async function add(what: () => Promise<void> | undefined): Promise<void> {
  const recording = running
  if (!recording || recording.failure) return
  try {
    await what()
  } catch (error) {
    recording.failure ??= error
    throw error
  }
}

const handlers = {
  /** Has the encoder of sounds loaded, where the browser has none. */
  async prepare(): Promise<void> {
    await soundCodec()
  },

  async start(settings: RecordingSettings): Promise<void> {
    if (running) throw new PlatformError('busy', 'A recording runs already')
    const { path, video, hasSound, keep } = settings
    const quality = video && bitrate(video.width * video.height * frameRate * bitsPerPixel)
    const videoSource =
      video && quality
        ? new VideoSampleSource({
            codec: await videoCodec(video.width, video.height, quality),
            quality,
            latencyMode: 'realtime',
            keyFrameInterval: 1,
            sizeChangeBehavior: 'contain',
          })
        : null
    const audioSource = hasSound
      ? new AudioSampleSource({ codec: await soundCodec(), quality: bitrate(soundBitrate) })
      : null
    const file = await createFile(path, { keep })
    // Fragments can be played up to the last one, however the recording ends.
    const format = new Mp4OutputFormat({ fastStart: 'fragmented', minimumFragmentDuration: 1 })
    const output = new Output({ format, target: targetOf(file) })
    if (videoSource) output.addVideoTrack(videoSource, { frameRate })
    if (audioSource) output.addAudioTrack(audioSource)
    await output.start()
    running = { path, file, output, video: videoSource, audio: audioSource, failure: null }
  },

  frame: (frame: VideoFrame): Promise<void> =>
    add(async () => {
      const sample = new VideoSample(frame)
      try {
        await running?.video?.add(sample)
      } finally {
        sample.close()
      }
    }),

  sound: (channels: Float32Array[], rate: number, timestamp: number): Promise<void> =>
    add(async () => {
      const data = new Float32Array(channels.length * channels[0]!.length)
      for (const [index, channel] of channels.entries()) data.set(channel, index * channel.length)
      const sample = new AudioSample({
        data,
        format: 'f32-planar',
        numberOfChannels: channels.length,
        sampleRate: rate,
        timestamp,
      })
      try {
        await running?.audio?.add(sample)
      } finally {
        sample.close()
      }
    }),

  /**
   * Ends the recording as an ordinary MP4 file, which more players open than one in fragments. One that broke off, for
   * instance at a full disk, is delivered up to there.
   */
  async stop(): Promise<string> {
    const recording = current()
    running = null
    const { file, output, path } = recording
    await output.finalize().catch((error) => {
      recording.failure ??= error
    })
    await file.finish()
    const playable = await defragment(path)
    if (!playable) throw recording.failure ?? new PlatformError('aborted', 'Nothing was recorded')
    return path
  },

  async cancel(): Promise<void> {
    const recording = running
    running = null
    await recording?.output.cancel()
    await recording?.file.discard()
  },
}

/** Answers whether there is anything to play. */
async function defragment(path: string): Promise<boolean> {
  const input = new Input({ source: new BlobSource(await readFile(path)), formats: [MP4] })
  try {
    if (!((await input.canRead()) && (await input.computeDuration()) > 0)) return false
    const file = await createFile(path)
    try {
      const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: targetOf(file) })
      await (await Conversion.init({ input, output })).execute()
      await file.finish()
    } catch {
      // On a full disk the fragments stay; they play as well.
      await file.discard()
    }
    return true
  } finally {
    input.dispose()
  }
}

export type RecorderWorker = typeof handlers

serveCalls(handlers)
