import type { Place } from '@/engine/film/faces/faceLooks'

/** An ellipse that hides a head: its middle, half its width and height, and its lean. */
export interface Cover {
  readonly x: number
  readonly y: number
  readonly across: number
  readonly down: number
  readonly angle: number
}

/** From the hairline to the chin and from ear to ear. */
export function coverOf({ x, y, size, angle, room }: Place & { readonly angle: number; readonly room: number }): Cover {
  const up = 0.07 * size
  // The less is known, the rounder it is.
  const round = Math.min(1, (room - 1) * 2)
  return {
    x: x + Math.sin(angle) * up,
    y: y - Math.cos(angle) * up,
    across: size * (0.72 + 0.16 * round) * room,
    down: size * 0.88 * room,
    angle,
  }
}
