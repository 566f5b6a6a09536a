import { clamp } from '@/platform/numbers'

/** Shifts are known for one place each `step` pixels; what lies between goes along. */
export const step = 4

export interface Size {
  width: number
  height: number
}

/** How far each place goes at full strength, and how strong that is in each frame. All movements of a photo add up. */
export interface Movement {
  /** All four in steps. */
  left: number
  top: number
  columns: number
  rows: number
  across: Float32Array
  down: Float32Array
  curve: Float32Array
}

interface Area extends Size {
  x: number
  y: number
}

export function movementOf(
  { width, height }: Size,
  curve: Float32Array,
  move: (x: number, y: number) => readonly [across: number, down: number],
  area: Area = { x: 0, y: 0, width, height },
): Movement {
  const [left, top] = [Math.max(0, Math.floor(area.x / step)), Math.max(0, Math.floor(area.y / step))]
  const until = (whole: number, end: number) => Math.min(Math.ceil(whole / step), Math.ceil(end / step)) + 1
  const columns = Math.max(0, until(width, area.x + area.width) - left)
  const rows = Math.max(0, until(height, area.y + area.height) - top)
  const [across, down] = [new Float32Array(columns * rows), new Float32Array(columns * rows)]
  for (let row = 0, at = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++, at++) {
      const [x, y] = move((column + left) * step, (row + top) * step)
      across[at] = x
      down[at] = y
    }
  }
  return { left, top, columns, rows, across, down, curve }
}

/** A wave that runs: two that stand, a quarter apart. It comes `turns` times in the film, so that the end meets the start. */
export function waveOf(
  size: Size,
  frames: number,
  turns: number,
  move: (x: number, y: number) => readonly [across: number, down: number, phase: number],
): Movement[] {
  const swing = (shift: number) => curveOf(frames, (share) => Math.sin((share * turns + shift) * Math.PI * 2))
  return [
    movementOf(size, swing(0), (x, y) => {
      const [across, down, phase] = move(x, y)
      return [across * Math.cos(phase), down * Math.cos(phase)]
    }),
    movementOf(size, swing(0.25), (x, y) => {
      const [across, down, phase] = move(x, y)
      return [-across * Math.sin(phase), -down * Math.sin(phase)]
    }),
  ]
}

/** `share` is how much of the film has passed. */
export const curveOf = (frames: number, work: (share: number) => number): Float32Array =>
  Float32Array.from({ length: frames }, (_, frame) => work(frame / frames))

/** Moments are told in seconds of a film that lasts so long; in a shorter one all goes a little quicker. */
export const usualSeconds = 5

/** From target to target; each is reached between two moments and then held. */
export const held = (frames: number, ways: readonly (readonly [start: number, end: number, to: number])[]) =>
  curveOf(frames, (share) => {
    let value = 0
    for (const [start, end, to] of ways) value += (to - value) * eased((share * usualSeconds - start) / (end - start))
    return value
  })

/** Starts and ends at rest and is quickest in the middle, as muscles move. */
function eased(share: number): number {
  const t = clamp(share)
  return t * t * t * (10 - 15 * t + 6 * t * t)
}
