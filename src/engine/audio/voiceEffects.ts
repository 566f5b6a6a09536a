import { each, inOrder, type Step } from '@/engine/audio/blocks'
import { choir, echo, flanger, inRoom, phaser } from '@/engine/audio/delays'
import { compressor, deesser, driven, gate } from '@/engine/audio/dynamics'
import { equalizer } from '@/engine/audio/equalizer'
import type { Blocks } from '@/engine/audio/resampler'
import { voiceless } from '@/engine/audio/spectrum'
import { stretcher } from '@/engine/audio/stretcher'

/** All effects are made for this rate, and for a sound of this loudness in LUFS. */
export const effectRate = 48_000
export const effectLoudness = -20
const rate = effectRate

/** Two filters in a row whose edge is steep and has no hump. */
const steep = (shape: 'below' | 'above', hertz: number): Blocks =>
  inOrder(...[0.54, 1.31].map((quality) => each(() => equalizer(shape, hertz, rate, { quality }))))
const band = (from: number, to: number): Blocks => inOrder(steep('above', from), steep('below', to))
const bent = (shape: 'bell' | 'lowShelf' | 'highShelf', hertz: number, decibels: number): Blocks =>
  each(() => equalizer(shape, hertz, rate, { decibels }))
/** The same on both sides but for its channel, also for a sound that has only one. */
function wide(make: (channel: number) => Step): Blocks {
  const both = each(make)
  return (channels) => both(channels?.length === 1 ? [channels[0]!, channels[0]!] : channels)
}

/** Noise that is the same each time. */
function noise(): () => number {
  let state = 1
  return () => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    return state / 2 ** 31
  }
}

/** Hiss while somebody speaks, and a burst of it when the key is let go. */
function radioKey(): Step {
  const [hiss, colour] = [noise(), equalizer('around', 1800, rate)]
  let [level, burst] = [0, 0]
  let isOpen = false
  return (sample) => {
    level = Math.max(Math.abs(sample), level * (1 - 5 / rate))
    const wasOpen = isOpen
    isOpen = level > (isOpen ? 0.02 : 0.06)
    if (wasOpen && !isOpen) burst = 0.1 * rate
    return sample + colour(hiss()) * (burst-- > 0 ? 0.3 : isOpen ? 0.02 : 0)
  }
}

/** From far away through the night: hiss, a crackle now and then, and a signal that comes and goes. */
function farStation(): Step {
  const [hiss, colour] = [noise(), equalizer('around', 1500, rate)]
  let [at, crackle] = [0, 0]
  return (sample) => {
    const strength = 0.8 + 0.2 * Math.sin((2 * Math.PI * at++) / rate / 5)
    const value = hiss()
    if (Math.abs(value) > 0.9999) crackle = 1
    crackle *= 0.97
    return sample * strength + colour(value * (0.03 + crackle)) * (1.3 - strength)
  }
}

/** Fewer samples, and fewer steps of loudness, as the first computers had. */
function coarse(hold: number, steps: number): Step {
  let [at, held] = [0, 0]
  return (sample) => {
    if (at++ % hold === 0) held = Math.sign(sample) * (Math.round(Math.sqrt(Math.abs(sample)) * steps) / steps) ** 2
    return held
  }
}

/** Adds highs that a dull recording lacks, made from those that it has. */
function crystal(): Step {
  const [high, made] = [equalizer('above', 2800, rate), equalizer('above', 5500, rate)]
  return (sample) => {
    const treble = high(sample)
    return sample + treble * 0.5 + made(Math.abs(treble)) * 0.9
  }
}

function swelling(): Step {
  let at = 0
  return (sample) => sample * (0.6 + 0.4 * Math.sin((2 * Math.PI * 5 * at++) / rate))
}

function breathing(): Blocks {
  const random = noise()
  return voiceless(512, 128, () => random() * Math.PI)
}

/** How other voices follow: behind, wavering, so often. */
const others = [
  { ms: 17, wavers: 2.6, hertz: 0.7 },
  { ms: 26, wavers: 3.1, hertz: 0.9 },
  { ms: 35, wavers: 2.2, hertz: 1.3 },
]

interface VoiceEffect {
  readonly make: (channels: number) => Blocks | Promise<Blocks>
  /** Decibels that a voice lacks after it, measured. */
  readonly lost?: number
  /** It ends at this loudness, in LUFS; without it at the loudness that the recording had. */
  readonly endsAt?: number
}

/** What a person can make of a voice, by the names that films know. The last eight mend a recording. */
const effects = {
  chipmunk: { make: (channels) => stretcher(rate, channels, 1, 8) },
  deep: {
    make: async (channels) => inOrder(await stretcher(rate, channels, 1, -7), bent('highShelf', 1800, 5)),
    lost: -0.3,
  },
  robot: {
    make: () =>
      inOrder(
        // Pulses that swing up as far as down.
        voiceless(1024, 436, () => Math.PI / 2),
        each(() => echo(rate, 7, 0.6, 0.9)),
      ),
    lost: -0.2,
  },
  telephone: { make: () => inOrder(band(320, 3300), compressor(rate, -26, 4), driven(rate, 3)), lost: 4.3 },
  megaphone: {
    make: () =>
      inOrder(
        band(480, 4200),
        bent('bell', 1900, 9),
        driven(rate, 9),
        each(() => echo(rate, 85, 0.2, 0.3)),
      ),
    lost: -5.5,
  },
  whisper: {
    make: () => inOrder(breathing(), steep('above', 500), bent('highShelf', 2500, 8)),
    lost: 7.2,
  },
  walkieTalkie: {
    make: () =>
      inOrder(band(650, 2700), compressor(rate, -24, 6), driven(rate, 8), each(radioKey), steep('below', 3000)),
    lost: 1.6,
  },
  muffled: { make: () => inOrder(steep('below', 480), inRoom(rate, 0.5, 0.2)), lost: 2.8 },
  cave: {
    make: () =>
      inOrder(
        each(() => echo(rate, 420, 0.5, 0.7)),
        inRoom(rate, 4.5, 0.16),
      ),
    lost: -2.9,
  },
  chorus: { make: () => wide((channel) => choir(rate, others, 0.9, channel)), lost: -0.7 },
  flanger: { make: () => wide((channel) => flanger(rate, 0.6, 0.75, channel)), lost: -1.5 },
  phaser: { make: () => wide((channel) => phaser(rate, 1.2, 0.7, channel)) },
  tremolo: { make: () => each(swelling), lost: 3.4 },
  loFi: {
    make: () =>
      inOrder(
        steep('below', 3800),
        each(() => coarse(6, 12)),
        steep('below', 7000),
      ),
    lost: 0.3,
  },
  dreamy: {
    make: () =>
      inOrder(
        bent('highShelf', 5000, -4),
        wide((channel) => choir(rate, others.slice(1), 0.6, channel)),
        inRoom(rate, 3.2, 0.17),
      ),
  },
  amRadio: {
    make: () =>
      inOrder(bent('bell', 1400, 5), compressor(rate, -28, 5), driven(rate, 3), each(farStation), band(350, 3400)),
    lost: 9.3,
  },
  deesser: { make: () => deesser(rate) },
  crystalizer: { make: () => each(crystal), lost: -0.4 },
  limiter: { make: () => inOrder(), endsAt: -14 },
  bassBoost: { make: () => bent('lowShelf', 220, 8), lost: -1.1 },
  trebleBoost: { make: () => bent('highShelf', 3800, 7), lost: -1.1 },
  normalize: { make: () => compressor(rate, -40, 2, { rise: 400, fall: 1500 }), lost: 7.7, endsAt: -16 },
  compressor: { make: () => compressor(rate, -30, 3.5, { rise: 8, fall: 180 }), lost: 9.3 },
  noiseGate: { make: () => gate(rate, -38) },
} satisfies Record<string, VoiceEffect>

export type VoiceEffectName = keyof typeof effects
export const voiceEffects: Readonly<Record<VoiceEffectName, VoiceEffect>> = effects
