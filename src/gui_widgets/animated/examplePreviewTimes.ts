import { ease, easeOut, lerp } from '@/gui_widgets/animated/curves'
import { clamp } from '@/platform/numbers'

/** A value that goes through segments one after another; each takes its share of the whole by its weight. */
function through(t: number, segments: readonly (readonly [from: number, to: number, weight: number])[]): number {
  let left = t * segments.reduce((sum, [, , weight]) => sum + weight, 0)
  for (const [from, to, weight] of segments) {
    if (left <= weight) return from === to ? from : lerp(from, to, ease(left / weight))
    left -= weight
  }
  return segments.at(-1)![1]
}

export const wipeMs = 4000

/** The share of the width that shows the first medium. A video is held twice as long as a picture. */
export function wipeShare(t: number, fromFullReveal: boolean, firstIsVideo: boolean, secondIsVideo: boolean): number {
  const [a, b] = fromFullReveal ? [1, 0.2] : [0, 0.8]
  return through(t, [
    [a, b, 40],
    [b, b, firstIsVideo ? 30 : 15],
    [b, a, 40],
    [a, a, secondIsVideo ? 30 : 15],
  ])
}

export const splitMs = 3000

/** The share of the width into which the first medium has pushed itself. */
export const splitShare = (t: number): number =>
  through(t, [
    [0, 0.7, 40],
    [0.7, 0.7, 5],
    [0.7, 0, 40],
    [0, 0, 15],
  ])

export const pulseMs = 800

/** Zoom and white flash at `t` of the way to the peak of a pulse. */
export function pulseAt(t: number): { zoom: number; flash: number } {
  const zoom = lerp(1, 1.2, easeOut(t))
  return { zoom, flash: ((clamp(zoom, 1.17, 1.2) - 1.17) / 0.03) ** 3 }
}

/** How many pulses have passed their peak, where the next picture takes over under the white. */
export const peaksAfter = (elapsedMs: number): number => Math.floor((elapsedMs + pulseMs) / (2 * pulseMs))
