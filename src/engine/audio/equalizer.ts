import type { Step } from '@/engine/audio/blocks'

/** The gain in decibels that a shape has at its place, and how narrow it is. */
interface Bend {
  readonly decibels?: number
  readonly quality?: number
}

/**
 * A filter of second order: passes what lies below or above a frequency or around it, or lifts what does. Frequencies
 * that the rate cannot hold count as the highest one.
 */
export function equalizer(
  shape: 'below' | 'above' | 'around' | 'bell' | 'lowShelf' | 'highShelf',
  hertz: number,
  rate: number,
  { decibels = 0, quality = Math.SQRT1_2 }: Bend = {},
): Step {
  const turn = (2 * Math.PI * Math.min(hertz, rate * 0.49)) / rate
  const cos = Math.cos(turn)
  const alpha = Math.sin(turn) / (2 * quality)
  const a = 10 ** (decibels / 40)
  const root = 2 * Math.sqrt(a) * alpha
  const [b0, b1, b2, a0, a1, a2] = {
    below: () => [(1 - cos) / 2, 1 - cos, (1 - cos) / 2, 1 + alpha, -2 * cos, 1 - alpha],
    above: () => [(1 + cos) / 2, -1 - cos, (1 + cos) / 2, 1 + alpha, -2 * cos, 1 - alpha],
    around: () => [alpha, 0, -alpha, 1 + alpha, -2 * cos, 1 - alpha],
    bell: () => [1 + alpha * a, -2 * cos, 1 - alpha * a, 1 + alpha / a, -2 * cos, 1 - alpha / a],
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
  let [first, second] = [0, 0]
  return (x) => {
    const y = (b0 * x + first) / a0
    first = b1 * x - a1 * y + second
    second = b2 * x - a2 * y
    return y
  }
}
