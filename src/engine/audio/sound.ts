/*
 * Converts whole sounds in memory: to another rate by sending everything through the block
 * resampler at once, and to a WAV file by putting a 44-byte header before interleaved samples. The
 * first channel's length stands for all, so channels must be equally long.
 */
import { joined, resampler } from '@/engine/audio/resampler'
import { clamp } from '@/platform/numbers'

/** Sound in memory: one array per channel, samples from −1 to 1. */
export interface Sound {
  rate: number
  channels: Float32Array[]
}

/** The same sound at another number of samples per second. */
export function resampled(sound: Sound, rate: number): Sound {
  // The caller gets the same object here, not a copy.
  if (rate === sound.rate) return sound
  const length = Math.round(((sound.channels[0]?.length ?? 0) * rate) / sound.rate)
  const blocks = resampler(sound.rate, rate)
  // The sound has to go in before `null`, which brings out its end.
  const [head, tail] = [blocks(sound.channels), blocks(null)]
  // From 44100 to 48000, 1000 samples become 1089, cut to the rounded 1088.
  return { rate, channels: head.map((values, channel) => joined(values, tail[channel]!).subarray(0, length)) }
}

/** A 16-bit WAV file. */
export function wavFile({ rate, channels }: Sound): Blob {
  const count = channels[0]?.length ?? 0
  const frame = channels.length * 2
  const header = new DataView(new ArrayBuffer(44))
  const text = (at: number, value: string) => {
    for (let index = 0; index < 4; index++) header.setUint8(at + index, value.charCodeAt(index))
  }
  text(0, 'RIFF')
  header.setUint32(4, 36 + count * frame, true)
  text(8, 'WAVE')
  text(12, 'fmt ')
  header.setUint32(16, 16, true)
  header.setUint16(20, 1, true)
  header.setUint16(22, channels.length, true)
  header.setUint32(24, rate, true)
  header.setUint32(28, rate * frame, true)
  header.setUint16(32, frame, true)
  header.setUint16(34, 16, true)
  text(36, 'data')
  header.setUint32(40, count * frame, true)
  const samples = new Int16Array(count * channels.length)
  for (const [channel, values] of channels.entries()) {
    // In stereo, the second channel's sample of frame 3 lands at 3 × 2 + 1 = 7.
    for (let at = 0; at < count; at++) samples[at * channels.length + channel] = toInt16(values[at]!)
  }
  return new Blob([header.buffer, samples])
}

/**
 * −1 becomes −32767; only samples beyond full scale reach the limits' lower end.
 */
export const toInt16 = (sample: number): number => clamp(Math.round(sample * 32767), -32768, 32767)
