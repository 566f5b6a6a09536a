import { clamp } from '@/platform/numbers'

/** How loud a sound is all along, to be drawn. */
export interface SoundLevels {
  /** Two numbers for each moment: how far the sound swings up and how far down. 0 is silence, 255 full scale. */
  readonly values: Uint8Array
  /** The largest sample, where full scale is 32768. */
  readonly peak: number
}

/** Moments in a second: at the widest zoom one takes two pixels. */
export const levelRate = 200
export const fullScale = 32_768
const decibels = 60

/** Even steps of decibels, as people hear, over the upper 60. */
export function levelOf(amplitude: number): number {
  const loud = amplitude > 0 ? 20 * Math.log10(amplitude / fullScale) : -decibels
  return Math.round(clamp((loud + decibels) / decibels) * 255)
}

/** The file that is kept beside a sound: the peak in two bytes, then the levels. */
export function levelsFile({ values, peak }: SoundLevels): Uint8Array {
  const file = new Uint8Array(values.length + 2)
  new DataView(file.buffer).setUint16(0, peak)
  file.set(values, 2)
  return file
}

export const readLevels = (file: Uint8Array): SoundLevels => ({
  peak: new DataView(file.buffer, file.byteOffset).getUint16(0),
  values: file.subarray(2),
})

/** Collects the levels of samples that come in order. */
export function levelMeter(rate: number) {
  let values = new Uint8Array(levelRate * 60 * 2)
  let [count, moment, high, low, peak] = [0, 0, 0, 0, 0]
  const put = () => {
    if (moment * 2 + 2 > values.length) {
      const longer = new Uint8Array(values.length * 2)
      longer.set(values)
      values = longer
    }
    values[moment * 2] = levelOf(high * fullScale)
    values[moment * 2 + 1] = levelOf(-low * fullScale)
    peak = Math.max(peak, high, -low)
  }
  return {
    add(channels: readonly Float32Array[]): void {
      const length = channels[0]?.length ?? 0
      for (let at = 0; at < length; at++) {
        const next = Math.floor(((count + at) * levelRate) / rate)
        if (next !== moment) {
          put()
          ;[moment, high, low] = [next, 0, 0]
        }
        for (const samples of channels) {
          const sample = samples[at]!
          if (sample > high) high = sample
          else if (sample < low) low = sample
        }
      }
      count += length
    },
    /** So far. */
    levels(): SoundLevels {
      if (count) put()
      return {
        values: values.slice(0, count ? (moment + 1) * 2 : 0),
        peak: Math.min(fullScale, Math.round(peak * fullScale)),
      }
    },
  }
}
