import type { RecorderWorker, RecordingSettings } from '@/platform/browser/recorderWorker'
import { callsTo } from '@/platform/browser/workerCalls'
import type { Files } from '@/platform/files'
import type { Stop } from '@/platform/notifier'

/** Frames that may wait for the encoder; the next ones are left out rather than filling the memory. */
const waitingFrames = 5

const sampleRate = 44_100

export interface Recorder {
  /** `correct` may take its time: the frame keeps the moment at which it came. */
  addFrame(source: CanvasImageSource, correct?: (frame: VideoFrame) => Promise<VideoFrame>): void
  /** Follows a track until the recording ends; `onSound` sees the samples too, and at which second of the file they end. */
  addSound(
    track: MediaStreamTrack,
    channels: number,
    onSound?: (samples: Float32Array[], endSec: number) => void,
  ): Promise<void>
  stop(): Promise<string>
  cancel(): Promise<void>
}

/** Starts writing a recording. Its time runs from here, for pictures and sound alike. */
export async function startRecorder(files: Pick<Files, 'refresh'>, settings: RecordingSettings): Promise<Recorder> {
  const thread = new Worker(new URL('./recorderWorker.ts', import.meta.url), { type: 'module' })
  const worker = callsTo<RecorderWorker>(thread)
  try {
    await worker.start(settings)
  } catch (error) {
    thread.terminate()
    throw error
  }
  const begin = performance.now()
  const sounds: Stop[] = []
  let waiting = 0
  let lastFrame: Promise<unknown> = Promise.resolve()
  const stopSounds = () => {
    for (const stop of sounds.splice(0)) stop()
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
    async addSound(track, channels, onSound) {
      let next: number | null = null
      const stop = await catchSound(track, channels, (samples, rate) => {
        const length = samples[0]!.length / rate
        // Placed by the clock once, then one behind the other: sound has no gaps.
        next ??= Math.max(0, (performance.now() - begin) / 1000 - length)
        void worker.sound(samples, rate, next).catch(() => {})
        next += length
        onSound?.(samples, next)
      })
      sounds.push(stop)
    },
    async stop() {
      stopSounds()
      await lastFrame
      try {
        const path = await worker.stop()
        await files.refresh([path])
        return path
      } finally {
        thread.terminate()
      }
    },
    async cancel() {
      stopSounds()
      await worker.cancel().finally(() => thread.terminate())
    },
  }
}

async function catchSound(
  track: MediaStreamTrack,
  channelCount: number,
  onSound: (samples: Float32Array[], rate: number) => void,
): Promise<Stop> {
  const { context, source } = listenTo(new MediaStream([track]))
  await context.audioWorklet.addModule(new URL('./soundWorklet.js', import.meta.url))
  const catcher = new AudioWorkletNode(context, 'sound-catcher', {
    numberOfOutputs: 0,
    channelCount,
    channelCountMode: 'explicit',
  })
  catcher.port.onmessage = ({ data }) => onSound(data, context.sampleRate)
  source.connect(catcher)
  await context.resume()
  return () => void context.close()
}

function listenTo(stream: MediaStream) {
  try {
    const context = new AudioContext({ sampleRate })
    return { context, source: context.createMediaStreamSource(stream) }
  } catch {
    // Firefox connects a microphone only at the microphone's own rate.
    const context = new AudioContext()
    return { context, source: context.createMediaStreamSource(stream) }
  }
}
