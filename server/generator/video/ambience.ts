/*
 * Builds a stereo track from filtered noise, shaped by the place, weather and hour of a scene.
 * ambienceOf fills both channels, addChord and addBirds then add to the same arrays in place, and
 * a last pass fades the ends and limits the sum. New layers have to come before that pass.
 */
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import type { ScenePlan } from '@server/generator/scenes/scene'

export const ambienceRate = 44_100

/** Wind, waves, rain, birds or a quiet chord: what a scene sounds like, in stereo. */
export function ambienceOf({ place, daylight, seed }: ScenePlan, seconds: number): [Float32Array, Float32Array] {
  const length = Math.ceil(seconds * ambienceRate)
  const [left, right] = [new Float32Array(length), new Float32Array(length)]
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const water = place === 'sea' || place === 'coast' || place === 'beach'
  const rain = daylight.weather === 'rain' || daylight.weather === 'storm'
  const quiet = place === 'space' || place === 'abstract' || place === 'studio' || place === 'room' || place === 'moon'
  let [low, soft, high] = [0, 0, 0]
  for (let at = 0; at < length; at++) {
    const time = at / ambienceRate
    const hiss = random() * 2 - 1
    // Both follow the noise with a delay, carried from sample to sample; the smaller factor
    // follows more slowly and keeps only the deeper rumble. high is what soft leaves over.
    low += (hiss - low) * 0.012
    soft += (hiss - soft) * 0.06
    high = hiss - soft
    const gust = 0.4 + noise(time * 0.45, 1) * 0.9
    // Cutting off the negative half leaves a pause between waves, which come about every 6.6
    // seconds, shifted by the noise.
    const swell = Math.max(0, Math.sin(time * 0.95 + noise(time * 0.2, 5) * 2)) ** 2
    let value = quiet ? low * 0.5 : low * 2.2 * gust
    // Water replaces the wind, while rain is added on top, so a storm at sea has both.
    if (water) value = low * 1.3 + soft * (0.16 + swell * 0.85) + high * swell * 0.05
    if (rain) value += high * 0.09 + soft * 0.14
    left[at] = value * (0.9 + 0.2 * noise(time * 0.7, 8))
    right[at] = value * (0.9 + 0.2 * noise(time * 0.7, 12))
  }
  if (quiet || daylight.time === 'sunset' || daylight.time === 'dusk') addChord(left, right, seed)
  if (!quiet && !rain && !water && daylight.time !== 'night') addBirds(left, right, seed)
  // 0.6 seconds, but never more than half the track, so that both fades fit: one second of sound
  // fades over 22050 samples each way.
  const fade = Math.min(length / 2, ambienceRate * 0.6)
  for (let at = 0; at < length; at++) {
    const gain = Math.min(1, at / fade, (length - at) / fade) * 0.5
    // Keeps the sum of all layers between -1 and 1 without hard clipping.
    left[at] = Math.tanh(left[at]! * gain)
    right[at] = Math.tanh(right[at]! * gain)
  }
  return [left, right]
}

function addChord(left: Float32Array, right: Float32Array, seed: number): void {
  // The seed has to be a whole number from 0 up, or no root is found.
  const root = [130.81, 146.83, 164.81, 110][seed % 4]!
  for (const [index, interval] of [1, 1.5, 2, 2.5, 3].entries()) {
    const step = (root * interval * 2 * Math.PI) / ambienceRate
    for (let at = 0; at < left.length; at++) {
      const wave =
        (Math.sin(at * step) + 0.3 * Math.sin(at * step * 2.003)) *
        (0.6 + 0.4 * Math.sin((at / ambienceRate) * (0.5 + index * 0.17)))
      // Notes lean to the left and right in turn, which spreads the chord.
      left[at]! += wave * 0.06 * (index % 2 ? 0.6 : 1)
      right[at]! += wave * 0.06 * (index % 2 ? 1 : 0.6)
    }
  }
}

function addBirds(left: Float32Array, right: Float32Array, seed: number): void {
  const random = randomFrom(seed + 9)
  // Stops half a second before the end, as a chirp of up to 0.14 seconds must still fit into the
  // arrays.
  for (let start = random() * 0.8; start < left.length / ambienceRate - 0.5; start += 0.25 + random() * 1.3) {
    const [pitch, long, side] = [2600 + random() * 2200, 0.05 + random() * 0.09, random()]
    let phase = 0
    for (let at = 0; at < long * ambienceRate; at++) {
      const share = at / (long * ambienceRate)
      // The pitch changes within a chirp, so the phase is summed up step by step; working it out
      // from the time alone would bend the tone wrongly.
      phase += ((pitch + Math.sin(share * 9) * 700) * 2 * Math.PI) / ambienceRate
      const value = Math.sin(phase) * Math.sin(share * Math.PI) * 0.07
      const to = Math.floor(start * ambienceRate) + at
      left[to]! += value * (1 - side)
      right[to]! += value * side
    }
  }
}
