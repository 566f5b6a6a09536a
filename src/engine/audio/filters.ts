/*
 * Keeps a table of named sound filters, where an entry pairs default option texts with a function
 * from one sound to another. The functions read their options while they run and lean on shared
 * helpers: mapped treats channels one by one, withGain moves them together by one level,
 * secondOrder does the tone shaping, and earlier looks back in time. Filter memory starts afresh
 * with every call, so a filter needs the whole sound at once; pieces passed separately would not
 * join up.
 */
import { limiter } from '@/engine/audio/limiter'
import { joined } from '@/engine/audio/resampler'
import { resampled, type Sound } from '@/engine/audio/sound'
import { smoothStep } from '@/platform/numbers'

/**
 * Reads the options of one filter by name. A name asked for must stand in that filter's options
 * record, whose default ensures that there is a text to read.
 */
export interface FilterOptions {
  text(name: string): string
  number(name: string): number
  list(name: string): number[]
}

interface Filter {
  /** Names in the order in which they may be given without one, with their defaults. */
  options: Record<string, string>
  apply(sound: Sound, options: FilterOptions): Sound
}

/**
 * The change sees one channel at a time and may return another length, as aecho does; the rate
 * stays.
 */
const mapped = (sound: Sound, change: (samples: Float32Array) => Float32Array): Sound => ({
  rate: sound.rate,
  channels: sound.channels.map(change),
})

/**
 * Shared by compressor and gate. withGain reads attack and release by these names, so they must
 * stay. The threshold is an amplitude: 0.125 is about -18 dB.
 */
const dynamics = { threshold: '0.125', ratio: '2', attack: '20', release: '250' }

/**
 * asetrate keeps the samples and declares another rate, which shifts pitch and duration together;
 * aresample converts the samples to the new rate.
 */
export const filters: Record<string, Filter> = {
  asetrate: { options: { r: '44100' }, apply: (sound, o) => ({ ...sound, rate: Math.round(o.number('r')) }) },
  aresample: { options: { r: '44100' }, apply: (sound, o) => resampled(sound, Math.round(o.number('r'))) },
  volume: {
    options: { g: '1' },
    apply: (sound, o) => mapped(sound, (samples) => samples.map((sample) => sample * o.number('g'))),
  },
  alimiter: {
    options: { level_in: '1', level_out: '1', limit: '1', attack: '5', release: '50' },
    apply: (sound, o) => limited(sound, o),
  },
  loudnorm: { options: {}, apply: (sound) => levelled(sound) },
  acompressor: {
    options: dynamics,
    apply: (sound, o) => {
      // With the defaults a level of 0.5 is 4 times the threshold, so the gain is 4 ** -0.5 = 0.5
      // and the result 0.25, which is 2 times the threshold.
      const [threshold, power] = [o.number('threshold'), 1 / o.number('ratio') - 1]
      return withGain(sound, o, (level) => (level > threshold ? (level / threshold) ** power : 1))
    },
  },
  agate: {
    options: dynamics,
    apply: (sound, o) => {
      // With the defaults a level of 0.0625 is half the threshold and gets a gain of 0.5. The
      // lower bound of 0.06 keeps pauses faintly audible instead of cutting them off.
      const [threshold, power] = [o.number('threshold'), o.number('ratio') - 1]
      return withGain(sound, o, (level) => (level < threshold ? Math.max(0.06, (level / threshold) ** power) : 1))
    },
  },
  highpass: { options: { f: '3000' }, apply: (sound, o) => secondOrder(sound, 'high', o.number('f'), Math.SQRT1_2) },
  lowpass: { options: { f: '500' }, apply: (sound, o) => secondOrder(sound, 'low', o.number('f'), Math.SQRT1_2) },
  bandpass: {
    options: { f: '3000', width_type: 'q', w: '0.5' },
    apply: (sound, o) => secondOrder(sound, 'band', o.number('f'), qualityOf(o, 'width_type')),
  },
  equalizer: {
    options: { f: '1000', t: 'q', w: '1', g: '0' },
    apply: (sound, o) => secondOrder(sound, 'peak', o.number('f'), qualityOf(o, 't'), o.number('g')),
  },
  bass: {
    options: { g: '0', f: '100', w: '0.5' },
    // There is no width type here: w is the quality itself.
    apply: (sound, o) => secondOrder(sound, 'lowShelf', o.number('f'), o.number('w'), o.number('g')),
  },
  treble: {
    options: { g: '0', f: '3000', w: '0.5' },
    apply: (sound, o) => secondOrder(sound, 'highShelf', o.number('f'), o.number('w'), o.number('g')),
  },
  aecho: {
    options: { in: '0.6', out: '0.3', delays: '1000', decays: '0.5' },
    apply: (sound, o) => {
      const delays = o.list('delays').map((ms) => Math.round((ms / 1000) * sound.rate))
      const decays = o.list('decays')
      return mapped(sound, (samples) => {
        // Longer by the longest delay, so that the last echo can ring out.
        const result = new Float32Array(samples.length + Math.max(...delays))
        for (let at = 0; at < samples.length; at++) {
          result[at]! += samples[at]! * o.number('in')
          // Echoes are taken from the input, not from the result, so they do not echo again, and
          // "in" does not scale them. A delay without a decay of its own adds silence.
          for (const [index, delay] of delays.entries()) result[at + delay]! += samples[at]! * (decays[index] ?? 0)
        }
        return result.map((sample) => sample * o.number('out'))
      })
    },
  },
  chorus: {
    options: { in: '0.4', out: '0.4', delays: '40', decays: '0.4', speeds: '0.25', depths: '2' },
    apply: (sound, o) => {
      const [decays, speeds, depths] = [o.list('decays'), o.list('speeds'), o.list('depths')]
      const voices = o.list('delays').map((delay, index) => ({
        decay: decays[index] ?? 0,
        // Swings between the delay and the delay plus its depth: 50 ms with a depth of 2 moves
        // from 50 to 52 ms and back.
        delayAt: (seconds: number) =>
          delay + (depths[index] ?? 0) * (0.5 + 0.5 * Math.sin(2 * Math.PI * (speeds[index] ?? 0) * seconds)),
      }))
      return mapped(sound, (samples) =>
        samples.map((sample, at) => {
          let sum = sample * o.number('in')
          for (const { decay, delayAt } of voices)
            sum += decay * earlier(samples, at, delayAt(at / sound.rate), sound.rate)
          return sum * o.number('out')
        }),
      )
    },
  },
  flanger: {
    options: { delay: '0', depth: '2', regen: '0', width: '71', speed: '0.5', shape: 'sinusoidal', phase: '25' },
    apply: (sound, o) => {
      const [delay, depth, width, regen] = [
        o.number('delay'),
        o.number('depth'),
        o.number('width') / 100,
        o.number('regen') / 100,
      ]
      const wave = o.text('shape').startsWith('t')
        ? triangle
        : (turns: number) => 0.5 + 0.5 * Math.sin(2 * Math.PI * turns)
      return {
        rate: sound.rate,
        channels: sound.channels.map((samples, channel) => {
          // Holds the input plus what is fed back, so regen lets the delayed sound come round
          // again.
          const line = new Float32Array(samples.length)
          return samples.map((sample, at) => {
            // The phase is a percentage of a turn: with 25 the second channel runs a quarter turn
            // ahead of the first.
            const turns = (at / sound.rate) * o.number('speed') + (channel * o.number('phase')) / 100
            // Read before this place is written, which works because earlier stays at least one
            // sample back.
            const delayed = earlier(line, at, delay + depth * wave(turns), sound.rate)
            line[at] = sample + delayed * regen
            // Dividing by 1 + width keeps the sum of both within the input's peak as long as
            // nothing is fed back.
            return (sample + delayed * width) / (1 + width)
          })
        }),
      }
    },
  },
  aphaser: {
    options: { type: 't', speed: '0.5', decay: '0.4' },
    apply: (sound, o) => {
      const wave = o.text('type').startsWith('t')
        ? triangle
        : (turns: number) => 0.5 + 0.5 * Math.sin(2 * Math.PI * turns)
      return mapped(sound, (samples) => {
        const line = new Float32Array(samples.length)
        return samples.map((sample, at) => {
          // The delay wanders between 0 and 3 ms, though earlier makes it one sample at least.
          const delayed = earlier(line, at, 3 * wave((at / sound.rate) * o.number('speed')), sound.rate)
          // Feedback settles while decay is below 1. For an input peak of 1 and a decay of 0.6 the
          // line stays within 0.4 / (1 - 0.6) = 1, and the output within 0.74.
          line[at] = sample * 0.4 + delayed * o.number('decay')
          return line[at]! * 0.74
        })
      })
    },
  },
  tremolo: {
    options: { f: '5', d: '0.5' },
    apply: (sound, o) => {
      // The gain moves between 1 - d and 1, so the sound gets no louder: a depth of 0.5 gives 0.5
      // to 1.
      const [turn, half] = [(2 * Math.PI * o.number('f')) / sound.rate, o.number('d') / 2]
      return mapped(sound, (samples) => samples.map((sample, at) => sample * (1 - half + half * Math.sin(at * turn))))
    },
  },
  acrusher: {
    options: { bits: '8', mode: 'lin', aa: '0.5', samples: '1', mix: '0.5' },
    apply: (sound, o) => {
      const [hold, mix] = [Math.max(1, Math.round(o.number('samples'))), o.number('mix')]
      // Steps on one side of zero: 8 bits give 128. With 2 bits and no softness, 0.3 becomes 0.6
      // of a step, rounds to 1 and comes back as 0.5.
      const steps = 2 ** (o.number('bits') - 1)
      const rounded = (value: number) => softRound(value * steps, o.number('aa')) / steps
      // Even steps of loudness: quiet sounds keep more of their shape.
      const curve = Math.log1p(steps)
      const crushed =
        o.text('mode') === 'log'
          ? (x: number) => (Math.sign(x) * Math.expm1(rounded(Math.log1p(Math.abs(x) * steps) / curve) * curve)) / steps
          : rounded
      // The first sample of a group stands for the whole group: with a hold of 4, place 6 takes
      // the sample at 4.
      return mapped(sound, (samples) =>
        samples.map((sample, at) => sample * (1 - mix) + crushed(samples[at - (at % hold)]!) * mix),
      )
    },
  },
  deesser: {
    options: { i: '0', m: '0.5', f: '0.5', s: 'o' },
    apply: (sound, o) => {
      // A larger f reaches further down: 0 starts at 9000 Hz, 0.5 at 6000 and 1 at 3000.
      const sharp = secondOrder(sound, 'high', 3000 + 6000 * (1 - o.number('f')), Math.SQRT1_2)
      const fall = Math.exp(-1 / (0.01 * sound.rate))
      return {
        rate: sound.rate,
        channels: sound.channels.map((samples, channel) => {
          let [hiss, all] = [0, 0]
          return samples.map((sample, at) => {
            const treble = sharp.channels[channel]![at]!
            // Both levels jump up at once and fall off over about 10 ms, so their ratio does not
            // flicker within a wave.
            hiss = Math.max(Math.abs(treble), hiss * fall)
            all = Math.max(Math.abs(sample), all * fall)
            // Only where treble makes up most of the sound is it an "s".
            const excess = all > 0 ? Math.max(0, hiss / all - 0.4) / 0.6 : 0
            // A treble share of 0.7 gives an excess of 0.5; with i at 1 half of the treble is
            // taken away, unless m sets a lower bound. With the default i of 0 nothing changes.
            return sample - treble * Math.min(o.number('m'), excess * o.number('i'))
          })
        }),
      }
    },
  },
  crystalizer: {
    options: { i: '2' },
    // Exaggerates the difference from the preceding input sample: from 0.1 to 0.2 with i at 2
    // gives 0.2 + 0.1 * 2 = 0.4. The result is cut off at -1 and 1.
    apply: (sound, o) =>
      mapped(sound, (samples) =>
        samples.map((sample, at) =>
          Math.max(-1, Math.min(1, sample + (sample - (samples[at - 1] ?? 0)) * o.number('i'))),
        ),
      ),
  },
}

/**
 * Rises from 0 to 1 in the first half of a turn and falls back in the second; 0.25 and 0.75 both
 * give 0.5.
 */
const triangle = (turns: number): number => {
  const part = turns - Math.floor(turns)
  return part < 0.5 ? part * 2 : 2 - part * 2
}

/** Rounds in a step whose edges grow softer with `softness`, from 0 to 1. */
function softRound(value: number, softness: number): number {
  const floor = Math.floor(value)
  const part = value - floor
  const width = softness / 2
  // A width of 0 would leave smoothStep an empty range, so the hard edge is handled here.
  if (width === 0) return part < 0.5 ? floor : floor + 1
  return floor + smoothStep(part, 0.5 - width, 0.5 + width)
}

/** The sample so many milliseconds before `at`. */
function earlier(samples: Float32Array, at: number, ms: number, rate: number): number {
  // 2 ms at 44,100 are 88.2 samples, so from place 100 it reads 11.8: 0.2 of sample 11 and 0.8 of
  // sample 12. Before the start there is silence.
  const place = at - Math.max(1, (ms / 1000) * rate)
  if (place < 0) return 0
  const before = Math.floor(place)
  const part = place - before
  return samples[before]! * (1 - part) + samples[before + 1]! * part
}

/** Gain that follows the loudest channel: `attack` and `release` say in ms how fast the level is believed. */
function withGain(sound: Sound, o: FilterOptions, gainFor: (level: number) => number): Sound {
  // After the attack time the level has covered about 63% of the way to a new peak. The lower
  // bound of 0.01 ms avoids dividing by zero.
  const rise = 1 - Math.exp(-1000 / (Math.max(0.01, o.number('attack')) * sound.rate))
  const fall = 1 - Math.exp(-1000 / (Math.max(0.01, o.number('release')) * sound.rate))
  const result = mapped(sound, (samples) => samples.slice())
  let level = 0
  // The first channel's length counts for the others, which must match it. One shared gain keeps
  // the balance between the sides.
  for (let at = 0; at < (sound.channels[0]?.length ?? 0); at++) {
    const peak = sound.channels.reduce((most, samples) => Math.max(most, Math.abs(samples[at]!)), 0)
    level += (peak - level) * (peak > level ? rise : fall)
    const gain = gainFor(level)
    for (const samples of result.channels) samples[at]! *= gain
  }
  return result
}

function limited(sound: Sound, o: FilterOptions): Sound {
  const samples = (name: string) => (Math.max(0.1, o.number(name)) * sound.rate) / 1000
  const limit = limiter({ limit: o.number('limit'), attack: samples('attack'), release: samples('release') })
  const louder = mapped(sound, (values) => values.map((sample) => sample * o.number('level_in')))
  // The order matters: null asks for what the limiter has held back, and joining that on keeps the
  // end of the sound.
  const [head, tail] = [limit(louder.channels), limit(null)]
  const channels = head.map((values, channel) => joined(values, tail[channel]!))
  return mapped({ ...sound, channels }, (values) => values.map((sample) => sample * o.number('level_out')))
}

const targetLoudness = -24
const highestPeak = 10 ** (-2 / 20)

/** One gain for the whole sound, so that it is as loud as others. */
function levelled(sound: Sound): Sound {
  const peak = sound.channels.reduce(
    (most, samples) => samples.reduce((high, sample) => Math.max(high, Math.abs(sample)), most),
    0,
  )
  const loudness = loudnessOf(sound)
  if (peak === 0 || loudness === null) return sound
  // The peak can stop the gain short of the target: a loudness of -44 asks for a factor of 10, but
  // a peak of 0.2 allows about 0.794 / 0.2 = 3.97.
  const gain = Math.min(10 ** ((targetLoudness - loudness) / 20), highestPeak / peak)
  return mapped(sound, (samples) => samples.map((sample) => sample * gain))
}

/** Loudness in LUFS: weighted like hearing, silent parts left out. Null for silence. */
export function loudnessOf(sound: Sound): number | null {
  const weighted = secondOrder(secondOrder(sound, 'highShelf', 1500, Math.SQRT1_2, 4), 'high', 38, 0.5)
  const count = weighted.channels[0]?.length ?? 0
  // Blocks last 0.4 seconds and start a quarter block apart, so they overlap. A shorter sound
  // counts as a single block, and an empty one gives none.
  const block = Math.min(count, Math.round(0.4 * sound.rate))
  const powers: number[] = []
  for (let start = 0; block > 0 && start + block <= count; start += Math.ceil(block / 4)) {
    let sum = 0
    // Powers of the channels are added, so two equal channels measure about 3 dB louder than one.
    for (const samples of weighted.channels) for (let at = start; at < start + block; at++) sum += samples[at]! ** 2
    powers.push(sum / block)
  }
  const level = (power: number) => -0.691 + 10 * Math.log10(power)
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
  const audible = powers.filter((power) => level(power) > -70)
  if (audible.length === 0) return null
  // A second, relative limit: blocks 10 dB or more below the mean of the audible ones do not
  // count, so pauses do not pull the loudness down.
  const floor = level(mean(audible)) - 10
  return level(mean(audible.filter((power) => level(power) > floor)))
}

function qualityOf(o: FilterOptions, type: string): number {
  // With "h" the width is in hertz: 1500 / 1200 gives a quality of 1.25. Other types take w as the
  // quality.
  return o.text(type) === 'h' ? o.number('f') / o.number('w') : o.number('w')
}

type Shape = 'low' | 'high' | 'band' | 'peak' | 'lowShelf' | 'highShelf'

/** The usual filters of second order, with the gain in dB. */
function secondOrder(sound: Sound, shape: Shape, frequency: number, quality: number, gain = 0): Sound {
  // Kept just under half the rate, where the sine, and with it alpha, would reach 0.
  const turn = (2 * Math.PI * Math.min(frequency, sound.rate * 0.49)) / sound.rate
  const cos = Math.cos(turn)
  const alpha = Math.sin(turn) / (2 * quality)
  // The square root of the gain as a factor, since it enters the peak shape twice: -20 dB gives
  // about 0.316, and its square 0.1 at the centre.
  const a = 10 ** (gain / 40)
  const root = 2 * Math.sqrt(a) * alpha
  const [b0, b1, b2, a0, a1, a2] = {
    low: () => [(1 - cos) / 2, 1 - cos, (1 - cos) / 2, 1 + alpha, -2 * cos, 1 - alpha],
    high: () => [(1 + cos) / 2, -1 - cos, (1 + cos) / 2, 1 + alpha, -2 * cos, 1 - alpha],
    band: () => [alpha, 0, -alpha, 1 + alpha, -2 * cos, 1 - alpha],
    peak: () => [1 + alpha * a, -2 * cos, 1 - alpha * a, 1 + alpha / a, -2 * cos, 1 - alpha / a],
    lowShelf: () => [
      a * (a + 1 - (a - 1) * cos + root),
      2 * a * (a - 1 - (a + 1) * cos),
      a * (a + 1 - (a - 1) * cos - root),
      a + 1 + (a - 1) * cos + root,
      -2 * (a - 1 + (a + 1) * cos),
      a + 1 + (a - 1) * cos - root,
    ],
    highShelf: () => [
      a * (a + 1 + (a - 1) * cos + root),
      -2 * a * (a - 1 + (a + 1) * cos),
      a * (a + 1 + (a - 1) * cos - root),
      a + 1 - (a - 1) * cos + root,
      2 * (a - 1 - (a + 1) * cos),
      a + 1 - (a - 1) * cos - root,
    ],
  }[shape]() as [number, number, number, number, number, number]
  return mapped(sound, (samples) => {
    // The last two inputs and outputs, separate for each channel. Below, the older value must be
    // replaced before the newer one moves on.
    let [x1, x2, y1, y2] = [0, 0, 0, 0]
    return samples.map((x) => {
      const y = (b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2) / a0
      x2 = x1
      x1 = x
      y2 = y1
      y1 = y
      return y
    })
  })
}
