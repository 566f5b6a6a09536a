/*
 * Runs each voice effect over a synthetic vowel and measures what comes out: length, loudness,
 * middle line and, for three of them, pitch. `heard` feeds the vowel in blocks, flushes the effect
 * and joins the results, while the last test calls the de-esser directly with one block. Each run
 * makes its effect anew, so filters, delays and noise start from the same state and two runs can
 * be compared sample by sample.
 */
import { expect, test } from 'vitest'
import { loudnessMeter } from '@/engine/audio/loudness'
import { joined } from '@/engine/audio/resampler'
import { effectRate, type VoiceEffectName, voiceEffects } from '@/engine/audio/voiceEffects'

const seconds = 2
/** Half a second of a voice's vowel at a time, with pauses: 150 Hz and its overtones. */
const voice = Float32Array.from({ length: seconds * effectRate }, (_, at) => {
  const time = at / effectRate
  const tones = Array.from({ length: 30 }, (_, tone) => Math.sin(2 * Math.PI * 150 * (tone + 1) * time) / (tone + 1))
  // The first 0.6 of each second sounds, samples 0 to 28 799 and 48 000 to 76 799, and the rest is
  // silence.
  return (time % 1 < 0.6 ? 0.12 : 0) * tones.reduce((sum, tone) => sum + tone, 0)
})

async function heard(name: VoiceEffectName, ...sizes: number[]): Promise<Float32Array[]> {
  const step = await voiceEffects[name].make(1)
  let result: Float32Array[] = []
  const add = (more: Float32Array[]) => {
    // An effect may hold samples back until it has enough of them, so an empty block is no end.
    if (more[0]?.length) result = more.map((samples, channel) => joined(result[channel], samples))
  }
  for (let at = 0, turn = 0; at < voice.length; turn++) {
    const size = sizes[turn % sizes.length]!
    add(step([voice.subarray(at, at + size)]))
    at += size
  }
  // `null` draws out what the effect still holds; echoes and padding beyond the voice's own length
  // are cut off below.
  add(step(null))
  return result.map((samples) => samples.subarray(0, voice.length))
}

test.each(Object.keys(voiceEffects) as VoiceEffectName[])(
  '%s changes a voice and keeps its length and loudness',
  async (name) => {
    const [whole, pieces] = await Promise.all([heard(name, voice.length), heard(name, 4800, 17, 20_000)])
    expect(whole[0]).toHaveLength(voice.length)
    // Where a block ends must not be heard.
    const furthest = whole[0]!.reduce((most, sample, at) => Math.max(most, Math.abs(sample - pieces[0]![at]!)), 0)
    expect(furthest).toBeLessThan(1e-4)
    // It swings about its middle line.
    expect(Math.abs(whole[0]!.reduce((sum, sample) => sum + sample, 0) / voice.length)).toBeLessThan(1e-3)
    const loudness = (channels: Float32Array[]) => {
      const meter = loudnessMeter(effectRate)
      meter.add([channels[0]!, channels[1] ?? channels[0]!])
      return meter.value()!
    }
    expect(Math.abs(loudness(whole) + (voiceEffects[name].lost ?? 0) - loudness([voice]))).toBeLessThan(8)
  },
)

/** The strongest tone of 20 to 1000 Hz in a moment of the voice. */
function pitchOf([samples]: Float32Array[]): number {
  // Samples 7200 to 24 000 lie inside the first sounding stretch, away from its start and end.
  const part = samples!.subarray(0.15 * effectRate, 0.5 * effectRate)
  const strengths = Array.from({ length: 400 }, (_, at) => {
    let [cos, sin] = [0, 0]
    for (const [index, sample] of part.entries()) {
      const angle = (2 * Math.PI * (40 + at) * index) / effectRate
      cos += sample * Math.cos(angle)
      sin += sample * Math.sin(angle)
    }
    // Sine and cosine together give the strength of a tone wherever its wave begins.
    return Math.hypot(cos, sin)
  })
  return 40 + strengths.indexOf(Math.max(...strengths))
}

// Eight half-tones up make 150 × 2^(8/12) ≈ 238 Hz, seven down 150 × 2^(-7/12) ≈ 100 Hz. The robot
// hums at its piece rate, 48 000 / 436 ≈ 110 Hz, whatever the voice's pitch.
test.each([
  ['chipmunk', 238],
  ['deep', 100],
  ['robot', 110],
] as const)('%s is heard at %i Hz', async (name, hertz) => {
  expect(Math.abs(pitchOf(await heard(name, 4800)) - hertz)).toBeLessThan(4)
})

test('an "s" becomes softer and a vowel stays as it is', async () => {
  const hiss = voice.map((_, at) => 0.2 * Math.sin((2 * Math.PI * (6500 + 900 * Math.sin(at / 30)) * at) / effectRate))
  const power = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample ** 2, 0)
  const change = async (samples: Float32Array) => {
    const [made] = (await voiceEffects.deesser.make(1))([samples])
    return 10 * Math.log10(power(made!) / power(samples))
  }
  // At -4 dB less than 40 % of the power is left.
  expect(await change(hiss)).toBeLessThan(-4)
  expect(Math.abs(await change(voice))).toBeLessThan(0.2)
})
