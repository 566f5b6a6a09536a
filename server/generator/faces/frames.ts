import type { Point } from '@server/generator/pixels/warp'

export type Frame = 'round' | 'square' | 'aviator' | 'cat' | 'heart' | 'sport'

export interface FrameForm {
  /** Half the size of a lens, in centimetres. */
  wide: number
  tall: number
  /** The rim seen from the front, and how deep it is. */
  rim: number
  deep: number
  /** How strongly the front bends around the face. */
  wrap: number
  /** How far the middle of the lens lies below the eye. */
  below: number
  outline: readonly Point[]
}

type Bow = readonly [x1: number, y1: number, x2: number, y2: number, x: number, y: number]

/** Points along cubic curves. x grows away from the nose, y down; a lens reaches from −1 to 1. */
function drawnBy(start: readonly [number, number], ...bows: Bow[]): Point[] {
  const points: Point[] = []
  let [x0, y0] = start
  for (const [x1, y1, x2, y2, x3, y3] of bows) {
    for (let step = 0; step < 14; step++) {
      const t = step / 14
      const [a, b, c, d] = [(1 - t) ** 3, 3 * t * (1 - t) ** 2, 3 * t * t * (1 - t), t ** 3]
      points.push({ x: a * x0 + b * x1 + c * x2 + d * x3, y: a * y0 + b * y1 + c * y2 + d * y3 })
    }
    ;[x0, y0] = [x3, y3]
  }
  return points
}

/** An ellipse for power 1, with corners below. */
const rounded = (power: number, narrowBelow = 0): Point[] =>
  Array.from({ length: 56 }, (_, index) => {
    const turn = (index / 56) * 2 * Math.PI
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
    const y = Math.sign(sin) * Math.abs(sin) ** power
    return { x: Math.sign(cos) * Math.abs(cos) ** power * (1 - Math.max(0, y) * narrowBelow), y }
  })

export const frameForms: Record<Frame, FrameForm> = {
  round: { wide: 2.35, tall: 2.25, rim: 0.13, deep: 0.12, wrap: 0.022, below: 0.3, outline: rounded(1) },
  square: { wide: 2.6, tall: 1.95, rim: 0.3, deep: 0.4, wrap: 0.026, below: 0.32, outline: rounded(0.5, 0.07) },
  aviator: {
    wide: 2.85,
    tall: 2.4,
    rim: 0.12,
    deep: 0.12,
    wrap: 0.034,
    below: 0.35,
    outline: drawnBy(
      [-0.94, -0.66],
      [-0.86, -1, 0.7, -1.04, 0.98, -0.76],
      [1.2, -0.1, 0.8, 1.02, 0.16, 1.02],
      [-0.55, 1.02, -1.0, 0.1, -0.94, -0.66],
    ),
  },
  cat: {
    wide: 2.6,
    tall: 1.95,
    rim: 0.3,
    deep: 0.38,
    wrap: 0.026,
    below: 0.2,
    outline: drawnBy(
      [-0.96, -0.5],
      [-0.85, -0.95, 0.4, -0.8, 1.1, -1.1],
      [1.3, -1.05, 1.1, 0.95, 0, 0.95],
      [-0.8, 0.95, -1.04, 0.2, -0.96, -0.5],
    ),
  },
  heart: {
    wide: 2.85,
    tall: 2.5,
    rim: 0.26,
    deep: 0.35,
    wrap: 0.028,
    below: 0.35,
    outline: drawnBy(
      [0, -0.55],
      [0.25, -1.1, 1.1, -1.05, 1, -0.2],
      [0.92, 0.35, 0.4, 0.7, 0, 1.05],
      [-0.4, 0.7, -0.92, 0.35, -1, -0.2],
      [-1.1, -1.05, -0.25, -1.1, 0, -0.55],
    ),
  },
  sport: {
    wide: 3.05,
    tall: 1.95,
    rim: 0.22,
    deep: 0.3,
    wrap: 0.055,
    below: 0.2,
    outline: drawnBy(
      [-0.98, -0.55],
      [-0.4, -0.95, 0.75, -0.98, 1.08, -0.62],
      [1.16, 0.1, 0.8, 0.86, 0.05, 0.95],
      [-0.45, 1, -0.85, 0.35, -0.98, -0.55],
    ),
  },
}
