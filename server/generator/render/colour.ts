/*
 * Converts between eight-bit screen signal and linear light through two tables filled once on
 * loading, so that the sums on colours happen in light. Text colours enter through `hex` and leave
 * through `css`.
 */
import { clamp, mix } from '@/platform/numbers'

/** Amounts of light, not of screen signal: they may be added and multiplied. */
export type Light = readonly [red: number, green: number, blue: number]

const fromSignal = new Float32Array(256)
for (let value = 0; value < 256; value++) {
  const share = value / 255
  fromSignal[value] = share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
}
/**
 * Fine enough for the darkest signals: one step of light is already signal 1.
 */
const steps = 4096
const toSignalTable = new Uint8Array(steps + 1)
for (let index = 0; index <= steps; index++) {
  const value = index / steps
  toSignalTable[index] = Math.round(255 * (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055))
}

export const lightOfSignal = (value: number) => fromSignal[value]!
/**
 * Clamps first, so light above 1 gives 255; 0.5 looks up entry 2048 and gives 188.
 */
export const signalOf = (light: number) => toSignalTable[(clamp(light) * steps) | 0]!

/** The light of a colour as it stands in a style sheet: `#f0a070`. */
export function hex(text: string): Light {
  // Expects six digits; `#fff` would be read as 0, 15, 255.
  const value = Number.parseInt(text.slice(1), 16)
  return [fromSignal[value >> 16]!, fromSignal[(value >> 8) & 255]!, fromSignal[value & 255]!]
}

export function css([red, green, blue]: Light): string {
  return `#${[red, green, blue].map((part) => signalOf(part).toString(16).padStart(2, '0')).join('')}`
}

export const blend = (a: Light, b: Light, share: number): Light => [
  mix(a[0], b[0], share),
  mix(a[1], b[1], share),
  mix(a[2], b[2], share),
]
export const scaled = (a: Light, by: number): Light => [a[0] * by, a[1] * by, a[2] * by]
