/*
 * Records one microphone track into a file and tells its peak level and interruptions meanwhile.
 * The stream is opened first and then given to the recorder, whose sound callback feeds both the
 * elapsed seconds and the levels. From then on the track must be released on every way out: stop,
 * cancel or a failed start.
 */
import { mediaError } from '@/platform/browser/cameras'
import { keepStorage } from '@/platform/browser/files'
import type { Microphone } from '@/platform/camera'
import type { Files } from '@/platform/files'
import { Notifier } from '@/platform/notifier'

/** Below this a level means silence. */
const silence = -160

/** Sound as it is: a voice-over is mixed later, and filters would change it twice. */
export const plainSound: MediaTrackConstraints = {
  autoGainControl: false,
  echoCancellation: false,
  noiseSuppression: false,
}

export function openMicrophone(files: Files): Microphone {
  return {
    async record(path) {
      const { startRecorder } = await import('@/platform/browser/recorder')
      const stream = await navigator.mediaDevices
        .getUserMedia({ audio: { ...plainSound, channelCount: 1 } })
        .catch((error) => Promise.reject(mediaError(error, 'microphone')))
      const [track] = stream.getAudioTracks()
      void keepStorage()
      const levels = new Notifier<number>()
      const interrupted = new Notifier()
      track!.onended = () => interrupted.notify()
      track!.onmute = () => interrupted.notify()
      // The handlers go first, so nothing is reported as an interruption once the recording is
      // over.
      const release = () => {
        track!.onended = null
        track!.onmute = null
        track!.stop()
      }
      try {
        let seconds = 0
        const onSound = ([samples]: Float32Array[], endSec: number) => {
          seconds = endSec
          levels.notify(levelOf(samples!))
        }
        const recorder = await startRecorder(files, { path, keep: true }, { track: track!, channels: 1, onSound })
        return {
          // A getter, because a plain property would stay at the 0 it had when the object was
          // made.
          get seconds() {
            return seconds
          },
          levels,
          interrupted,
          // The track is released even when finishing the file fails.
          stop: () => recorder.stop().finally(release),
          cancel: () => recorder.cancel().finally(release),
        }
      } catch (error) {
        release()
        throw error
      }
    },
  }
}

/** The highest peak in decibels below full scale. */
function levelOf(samples: Float32Array): number {
  // A peak of 0.5 gives 20 × log10(0.5) ≈ -6 dB. A peak of 0 has no finite logarithm, so it counts
  // as silence.
  let peak = 0
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  return peak ? Math.max(silence, 20 * Math.log10(peak)) : silence
}
