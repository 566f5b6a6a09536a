import { Rnnoise } from '@shiguredo/rnnoise-wasm'
import { AudioSample } from 'mediabunny'
import { joined } from '@/engine/audio/resampler'
import { channelsOf } from '@/engine/media/mediaFile'

/** The rate that the noise model was trained for. */
const rate = 48_000
/** It wants samples as 16-bit numbers. */
const scale = 32_767

/** Takes noise out of the samples that pass through `process`, which come and go in pieces of any length. */
export async function denoiser() {
  const rnnoise = await Rnnoise.load()
  const states: ReturnType<Rnnoise['createDenoiseState']>[] = []
  let waiting: Float32Array[] = []
  let timestamp: number | null = null

  return {
    rate,
    process(sample: AudioSample): AudioSample | null {
      const fresh = channelsOf(sample)
      timestamp ??= sample.timestamp
      waiting = fresh.map((values, channel) => joined(waiting[channel], values))
      const length = waiting[0]!.length - (waiting[0]!.length % rnnoise.frameSize)
      if (length === 0) return null
      const data = new Float32Array(length * fresh.length)
      for (const [channel, values] of waiting.entries()) {
        states[channel] ??= rnnoise.createDenoiseState()
        for (let at = 0; at < length; at += rnnoise.frameSize) {
          const frame = values.slice(at, at + rnnoise.frameSize).map((value) => value * scale)
          states[channel]!.processFrame(frame)
          data.set(
            frame.map((value) => value / scale),
            channel * length + at,
          )
        }
        waiting[channel] = values.subarray(length)
      }
      const clean = new AudioSample({
        data,
        format: 'f32-planar',
        numberOfChannels: fresh.length,
        sampleRate: rate,
        timestamp,
      })
      timestamp += length / rate
      return clean
    },
    close() {
      for (const state of states) state.destroy()
    },
  }
}
