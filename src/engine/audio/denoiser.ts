import { Rnnoise } from '@shiguredo/rnnoise-wasm'
import { AudioSample } from 'mediabunny'
import { joined } from '@/engine/audio/resampler'
import { channelsOf } from '@/engine/media/mediaFile'

/** The rate that the noise model was trained for. */
const rate = 48_000
/** It wants samples as 16-bit numbers. */
const scale = 32_767
/** So many samples late comes what it answers, measured. */
const late = 960
/** This much of the recording stays: pauses of dead silence sound broken, and so does a voice without any room. */
const kept = 0.04

/** Takes noise out of the samples that pass through `process`, which come and go in pieces of any length. */
export async function denoiser() {
  const rnnoise = await Rnnoise.load()
  const states: ReturnType<Rnnoise['createDenoiseState']>[] = []
  let waiting: Float32Array[] = []
  /** What the model has taken and not answered yet. */
  const behind: Float32Array[] = []
  let timestamp: number | null = null

  /** Whole frames of a channel, answered in place. */
  function clean(samples: Float32Array, channel: number): Float32Array {
    states[channel] ??= rnnoise.createDenoiseState()
    const result = samples.map((sample) => sample * scale)
    for (let at = 0; at < samples.length; at += rnnoise.frameSize)
      states[channel].processFrame(result.subarray(at, at + rnnoise.frameSize))
    return result.map((sample) => sample / scale)
  }

  return {
    rate,
    process(sample: AudioSample): AudioSample | null {
      timestamp ??= sample.timestamp
      waiting = channelsOf(sample).map((samples, channel) => joined(waiting[channel], samples))
      const length = waiting[0]!.length - (waiting[0]!.length % rnnoise.frameSize)
      const known = behind[0]?.length ?? 0
      // Its first answers belong to the time before the first sample.
      const skip = Math.min(length, late - known)
      const made = waiting.map((samples, channel) => {
        const fresh = samples.subarray(0, length)
        const own = joined(behind[channel], fresh)
        behind[channel] = own.slice(length - skip)
        return clean(fresh, channel)
          .subarray(skip)
          .map((value, at) => value * (1 - kept) + own[at]! * kept)
      })
      waiting = waiting.map((samples) => samples.slice(length))
      const count = length - skip
      if (!count) return null
      const data = new Float32Array(count * made.length)
      for (const [channel, samples] of made.entries()) data.set(samples, channel * count)
      const result = new AudioSample({
        ...{ data, format: 'f32-planar', numberOfChannels: made.length, sampleRate: rate, timestamp },
      })
      timestamp += count / rate
      return result
    },
    close() {
      for (const state of states) state.destroy()
    },
  }
}
