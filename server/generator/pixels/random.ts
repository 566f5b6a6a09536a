import type { Values } from '@server/generator/pixels/picture'

/** Numbers from 0 to 1 that look random and are the same for the same seed. */
export type Random = () => number

export function seedOf(...parts: unknown[]): number {
  let hash = 2166136261
  for (const sign of parts.map(String).join('\n')) {
    hash ^= sign.codePointAt(0)!
    hash = Math.imul(hash, 16777619)
  }
  return hash >>> 0
}

export function randomFrom(seed: number): Random {
  let state = seed >>> 0 || 1
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let value = Math.imul(state ^ (state >>> 15), state | 1)
    value ^= value + Math.imul(value ^ (value >>> 7), value | 61)
    return ((value ^ (value >>> 14)) >>> 0) / 4294967296
  }
}

export const pick = <T>(random: Random, from: readonly T[]): T => from[Math.floor(random() * from.length)]!

/** Smooth noise without end: the same place gives the same value, from 0 to 1. */
export type Noise = (x: number, y: number) => number

const side = 256

export function noiseFrom(seed: number): Noise {
  const random = randomFrom(seed)
  const table = new Float32Array(side * side)
  for (let at = 0; at < table.length; at++) table[at] = random()
  return (x, y) => {
    const left = Math.floor(x)
    const top = Math.floor(y)
    const u = x - left
    const v = y - top
    const across = u * u * (3 - 2 * u)
    const down = v * v * (3 - 2 * v)
    const column = left & 255
    const next = (left + 1) & 255
    const row = (top & 255) << 8
    const below = ((top + 1) & 255) << 8
    const a = table[row + column]!
    const b = table[row + next]!
    const c = table[below + column]!
    const d = table[below + next]!
    return a + (b - a) * across + (c - a) * down + (a - b - c + d) * across * down
  }
}

/** Several sizes of noise on top of each other, each half as large and half as strong; from 0 to 1. */
export function layered(noise: Noise, x: number, y: number, octaves: number, roughness = 0.5): number {
  let [sum, strength, total] = [0, 1, 0]
  for (let octave = 0; octave < octaves; octave++) {
    sum += noise(x, y) * strength
    total += strength
    strength *= roughness
    // Turned a little at each size, or the grid would show.
    const turned = x * 1.6 - y * 1.2
    y = x * 1.2 + y * 1.6 + 17.3
    x = turned + 5.1
  }
  return sum / total
}

/** A plane of fine grain around 0 with a spread of 1, a little soft like film. */
export function grain(width: number, height: number, seed: number): Values {
  const random = randomFrom(seed)
  const fine = new Float32Array(width * height)
  for (let at = 0; at < fine.length; at++) fine[at] = (random() + random() + random() - 1.5) * 2
  const soft = new Float32Array(fine.length)
  for (let at = 0; at < fine.length; at++) {
    soft[at] =
      fine[at]! * 0.7 +
      (fine[at + 1 < fine.length ? at + 1 : at]! + fine[at + width < fine.length ? at + width : at]!) * 0.35
  }
  return soft
}
