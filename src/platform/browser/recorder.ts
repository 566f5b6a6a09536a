import type { RecorderWorker, RecordingSettings } from '@/platform/browser/recorderWorker'
import { callsTo } from '@/platform/browser/workerCalls'
import type { Files } from '@/platform/files'
import type { Stop } from '@/platform/notifier'

/** Frames that may wait for the encoder; the next ones are left out rather than filling the memory. */
const waitingFrames = 5

const sampleRate = 44_100

/** A track that is recorded until the recording ends. */
export interface RecordedSound {
  readonly track: MediaStreamTrack
  readonly channels: number
  /** Sees the samples too, and at which second of the file they end. */
  readonly onSound?: (samples: Float32Array[], endSec: number) => void
}

export interface Recorder {
  /** `correct` may take its time: the frame keeps the moment at which it came. */
  addFrame(source: CanvasImageSource, correct?: (frame: VideoFrame) => Promise<VideoFrame>): void
  stop(): Promise<string>
  cancel(): Promise<void>
}

const newThread = () => new Worker(new URL('./recorderWorker.ts', import.meta.url), { type: 'module' })
const soundCatcher = new URL('./soundWorklet.js', import.meta.url)

let isLoaded = false

/** Has the code of recordings loaded: the browser keeps it for the next one. */
export async function loadRecorder(): Promise<void> {
  if (isLoaded) return
  const thread = newThread()
  try {
    await Promise.all([callsTo<RecorderWorker>(thread).prepare(), fetch(soundCatcher)])
    isLoaded = true
  } finally {
    thread.terminate()
  }
}

/** Starts writing a recording. Its time runs from here, for pictures and sound alike. */
export async function startRecorder(
  files: Pick<Files, 'refresh'>,
  settings: Omit<RecordingSettings, 'hasSound'>,
  sound: RecordedSound | null,
): Promise<Recorder> {
  const thread = newThread()
  const worker = callsTo<RecorderWorker>(thread)
  const cancel = () => worker.cancel().finally(() => thread.terminate())
  let begin = 0
  let stopSound: Stop = () => {}
  try {
    await worker.start({ ...settings, hasSound: sound !== null })
    begin = performance.now()
    if (sound) stopSound = await follow(sound)
  } catch (error) {
    await cancel().catch(() => {})
    throw error
  }
  let waiting = 0
  let lastFrame: Promise<unknown> = Promise.resolve()

  function follow({ track, channels, onSound }: RecordedSound): Promise<Stop> {
    let next: number | null = null
    return catchSound(track, channels, (samples, rate) => {
      const length = samples[0]!.length / rate
      // Placed by the clock once, then one behind the other: sound has no gaps.
      next ??= Math.max(0, (performance.now() - begin) / 1000 - length)
      void worker.sound(samples, rate, next).catch(() => {})
      next += length
      onSound?.(samples, next)
    })
  }

  return {
    addFrame(source, correct = async (frame) => frame) {
      if (waiting >= waitingFrames) return
      const frame = new VideoFrame(source, { timestamp: Math.round((performance.now() - begin) * 1000) })
      waiting++
      const adding = async () => {
        const corrected = await correct(frame)
        const added = worker.frame(corrected)
        corrected.close()
        await added
      }
      // A failure is told when the recording is stopped.
      lastFrame = adding()
        .catch(() => {})
        .finally(() => waiting--)
    },
    async stop() {
      stopSound()
      await lastFrame
      try {
        const path = await worker.stop()
        await files.refresh([path])
        return path
      } finally {
        thread.terminate()
      }
    },
    cancel() {
      stopSound()
      return cancel()
    },
  }
}

async function catchSound(
  track: MediaStreamTrack,
  channelCount: number,
  onSound: (samples: Float32Array[], rate: number) => void,
): Promise<Stop> {
  const { context, source } = listenTo(new MediaStream([track]))
  try {
    await context.audioWorklet.addModule(soundCatcher)
    const catcher = new AudioWorkletNode(context, 'sound-catcher', {
      numberOfOutputs: 0,
      channelCount,
      channelCountMode: 'explicit',
    })
    catcher.port.onmessage = ({ data }) => onSound(data, context.sampleRate)
    source.connect(catcher)
    await context.resume()
  } catch (error) {
    void context.close()
    throw error
  }
  return () => void context.close()
}

function listenTo(stream: MediaStream) {
  const context = new AudioContext({ sampleRate })
  try {
    return { context, source: context.createMediaStreamSource(stream) }
  } catch {
    // Firefox connects a microphone only at the microphone's own rate.
    void context.close()
    const own = new AudioContext()
    return { context: own, source: own.createMediaStreamSource(stream) }
  }
}
