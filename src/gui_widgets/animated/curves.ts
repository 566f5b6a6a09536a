import { clamp } from '@/platform/numbers'

export type Curve = (share: number) => number

export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share

/** A cubic Bézier from (0, 0) to (1, 1) by its two inner control points. 0 and 1 stay exactly what they are. */
export function cubic(x1: number, y1: number, x2: number, y2: number): Curve {
  const along = (a: number, b: number, t: number) => 3 * a * (1 - t) ** 2 * t + 3 * b * (1 - t) * t ** 2 + t ** 3
  return (share) => {
    if (share <= 0 || share >= 1) return clamp(share)
    let [low, high] = [0, 1]
    // x grows with t, so halving finds the place; 24 halvings are finer than a pixel on any screen.
    for (let step = 0; step < 24; step++) {
      const middle = (low + high) / 2
      if (along(x1, x2, middle) < share) low = middle
      else high = middle
    }
    return along(y1, y2, (low + high) / 2)
  }
}

export const linear: Curve = (share) => share
export const ease = cubic(0.25, 0.1, 0.25, 1)
export const easeOut = cubic(0, 0, 0.58, 1)
export const easeInOut = cubic(0.42, 0, 0.58, 1)
/** Leaves quickly and settles slowly: moves between places. */
export const standard = cubic(0.4, 0, 0.2, 1)
export const settle = cubic(0.2, 0.8, 0.2, 1)
export const arrive = cubic(0.22, 1, 0.36, 1)
export const overshoot = cubic(0.22, 1.15, 0.36, 1)

/** The share at which a rising curve reaches `value`. */
export function inverse(curve: Curve, value: number): number {
  let [low, high] = [0, 1]
  for (let step = 0; step < 24; step++) {
    const middle = (low + high) / 2
    if (curve(middle) < value) low = middle
    else high = middle
  }
  return (low + high) / 2
}
