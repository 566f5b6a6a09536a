/*
 * Runs whole filter chains over generated sounds and judges the outcome mainly by peak, pitch,
 * length or loudness instead of comparing it with stored samples. The tones have a single channel,
 * and the helpers pitchOf and peakOf look at the first one. The last test calls resampled
 * directly, without a chain.
 */
import { describe, expect, test } from 'vitest'
import { filtered } from '@/engine/audio/filterChain'
import { loudnessOf } from '@/engine/audio/filters'
import { resampled, type Sound } from '@/engine/audio/sound'

const rate = 44_100
const tone = (frequency: number, level = 0.5, seconds = 1): Sound => ({
  rate,
  channels: [
    Float32Array.from({ length: seconds * rate }, (_, at) => level * Math.sin((2 * Math.PI * frequency * at) / rate)),
  ],
})
/** Full waves in each second. */
function pitchOf({ rate, channels: [samples = new Float32Array()] }: Sound): number {
  // A full wave rises through zero once, so a second of 440 Hz gives about 440.
  let rises = 0
  for (let at = 1; at < samples.length; at++) if (samples[at - 1]! < 0 && samples[at]! >= 0) rises++
  return (rises * rate) / samples.length
}
const peakOf = ({ channels }: Sound, from = 0) =>
  channels[0]!.subarray(from * rate).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)

describe('a filter chain', () => {
  test('raises the voice and keeps the rate', () => {
    // The samples are first declared to run at 66,150 a second and then converted to 44,100:
    // 44,100 / 1.5 leaves 29,400 of them, and 440 Hz becomes 660.
    const high = filtered(tone(440), 'asetrate=44100*1.5,aresample=44100')
    expect(high.rate).toBe(44_100)
    expect(high.channels[0]).toHaveLength(Math.round(rate / 1.5))
    expect(pitchOf(high)).toBeCloseTo(660, -1)
  })

  test.each([
    ['highpass=f=2000', 200, 0, 0.1],
    ['highpass=f=2000', 8000, 0.45, 0.55],
    ['lowpass=f=600', 8000, 0, 0.05],
    ['bandpass=f=1500:width_type=h:w=1200', 1500, 0.45, 0.55],
    ['equalizer=f=2000:t=h:w=500:g=-20', 2000, 0, 0.1],
    ['bass=g=6:f=500:w=0.6', 60, 0.9, 1.05],
    ['treble=g=-6:f=1000:w=0.6', 10_000, 0.2, 0.3],
    ['volume=-6dB', 440, 0.24, 0.26],
    ['alimiter=limit=0.3', 440, 0.29, 0.3001],
    ['acompressor=threshold=-20dB:ratio=10', 440, 0.05, 0.25],
    ['agate=threshold=0.9', 440, 0, 0.35],
    ['tremolo=f=4:d=0.7', 440, 0.45, 0.5001],
  ])('%s leaves a tone of %i Hz at %f to %f', (chain, frequency, least, most) => {
    // The first half second is skipped, since filters and level followers need time to settle.
    const peak = peakOf(filtered(tone(frequency), chain), 0.5)
    expect(peak).toBeGreaterThanOrEqual(least)
    expect(peak).toBeLessThanOrEqual(most)
  })

  test('repeats a sound as an echo and lets it ring out', () => {
    const click = { rate, channels: [new Float32Array(rate)] }
    click.channels[0]![0] = 1
    const [echo] = filtered(click, 'aecho=0.8:0.9:1000|1800:0.3|0.25').channels
    // The longest delay, 1800 ms or 79,380 samples, is added to the 44,100. The click comes out as
    // 0.8 * 0.9 = 0.72, its echoes as 0.3 * 0.9 and 0.25 * 0.9.
    expect(echo).toHaveLength(123_480)
    expect([echo![0], echo![rate], echo![79_380]].map((value) => value!.toFixed(3))).toEqual([
      '0.720',
      '0.270',
      '0.225',
    ])
  })

  test('brings quiet and loud sounds to one loudness', () => {
    const [quiet, loud] = [0.01, 0.9].map((level) => loudnessOf(filtered(tone(1000, level), 'loudnorm')))
    expect(quiet).toBeCloseTo(-24, 0)
    expect(loud).toBeCloseTo(-24, 0)
  })

  test.each([
    'flanger=delay=0:depth=2:regen=0:width=71:speed=0.5:shape=triangular:phase=25',
    'aphaser=type=t:speed=2:decay=0.6',
    'chorus=0.5:0.9:50|60|70:0.4|0.3|0.2:0.25|0.4|0.3:2|2.3|1.3',
    'acrusher=bits=8:mode=log:aa=1:samples=4',
    'deesser=i=1:m=0.5:f=0.5:s=o',
    'crystalizer=i=4',
  ])('%s changes a sound and keeps it audible and in bounds', (chain) => {
    const before = tone(3000, 0.3)
    const after = filtered(before, chain)
    expect(after.channels[0]).not.toEqual(before.channels[0])
    expect(peakOf(after)).toBeGreaterThan(0.05)
    expect(peakOf(after)).toBeLessThanOrEqual(1)
  })

  // In order: an unknown filter, a text that is no number, an unknown option name, and a fifth
  // unnamed value where aecho has four options.
  test.each(['rumble=3', 'volume=loud', 'highpass=q=3', 'aecho=1:1:1:1:1'])('refuses %s', (chain) => {
    expect(() => filtered(tone(440), chain)).toThrow(expect.objectContaining({ code: 'invalid-argument' }))
  })
})

test('going down in rate keeps low tones and drops those it cannot hold', () => {
  expect(pitchOf(resampled(tone(440), 8000))).toBeCloseTo(440, -1)
  expect(peakOf(resampled(tone(440), 8000))).toBeCloseTo(0.5, 1)
  // A rate of 8000 holds tones below 4000 Hz. The outer 100 samples at both ends are left out,
  // where the abrupt start and stop of the tone may show.
  const [high] = resampled(tone(9000), 8000).channels
  expect(Math.max(...high!.subarray(100, -100))).toBeLessThan(0.05)
})
