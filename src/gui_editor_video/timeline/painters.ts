import { levelRate, type SoundLevels } from '@/engine/audio/soundLevels'
import { rulerTime, secondsText } from '@/gui_editor_video/timeline/timeTexts'
import type { Painter } from '@/gui_widgets/animated/Painting'
import { clamp } from '@/platform/numbers'

const labelFont = '400 10px Lexend, sans-serif'
const labelGap = 4

export interface TimeRuler {
  /** The seconds that show. */
  from: number
  to: number
  /** Pixels a second. */
  zoom: number
  /** Seconds between two ticks, and between two labelled ones. */
  step: number
  labelEvery: number
  height: number
}

/** Ticks along a timeline; those at whole label intervals are longer and bear their time. */
export function timeRuler(
  canvas: CanvasRenderingContext2D,
  { from, to, zoom, step, labelEvery, height }: TimeRuler,
  color: string,
): void {
  Object.assign(canvas, { strokeStyle: color, fillStyle: color, font: labelFont, textBaseline: 'top', lineWidth: 1 })
  canvas.beginPath()
  for (let index = Math.max(0, Math.ceil(from / step)); index * step <= to + step / 100; index++) {
    const [seconds, x] = [index * step, index * step * zoom]
    const isLabelled = Math.abs(seconds - Math.round(seconds / labelEvery) * labelEvery) <= step / 100
    canvas.moveTo(x, height)
    canvas.lineTo(x, height - (isLabelled ? 10 : 5))
    if (isLabelled) canvas.fillText(rulerTime(seconds), x + 3, 2)
  }
  canvas.stroke()
}

/** What an item is called, on its tile. */
export function tileText(
  canvas: CanvasRenderingContext2D,
  text: string,
  x: number,
  y: number,
  { font = 'Lexend', size = 12 } = {},
): void {
  const face = `400 ${size}px ${font}, Lexend, sans-serif`
  // Waves of a sound are nearly as light.
  const shadow = { shadowColor: 'rgb(0 0 0 / 80%)', shadowBlur: 4 }
  Object.assign(canvas, { fillStyle: '#fff', font: face, textBaseline: 'middle', ...shadow })
  canvas.fillText(text, x, y)
  canvas.shadowColor = 'transparent'
}

interface Box {
  readonly left: number
  readonly width: number
  readonly top: number
  readonly height: number
}

/** Shades where a sound grows loud at its start and quiet at its end, so many pixels long. */
export function fades(canvas: CanvasRenderingContext2D, box: Box, fadeIn: number, fadeOut: number): void {
  const { left, width, top, height } = box
  canvas.fillStyle = 'rgb(0 0 0 / 40%)'
  const shade = (edge: number, toward: number) => {
    canvas.beginPath()
    canvas.moveTo(edge, top)
    canvas.lineTo(edge + toward, top)
    canvas.bezierCurveTo(edge + toward * 0.85, top, edge, top + height * 0.85, edge, top + height)
    canvas.fill()
  }
  if (fadeIn > 0) shade(left, Math.min(fadeIn, width))
  if (fadeOut > 0) shade(left + width, -Math.min(fadeOut, width))
}

/** Marks the time in which a clip is animated, and says how long that is. */
export function animationBand(
  canvas: CanvasRenderingContext2D,
  { from, to }: { from: number; to: number },
  { left, top, height }: Box,
  secondWidth: number,
): void {
  const [start, width] = [left + from * secondWidth, (to - from) * secondWidth]
  canvas.fillStyle = 'rgb(0 0 0 / 45%)'
  canvas.fillRect(start, top, width, height)
  Object.assign(canvas, { fillStyle: '#fff', font: labelFont, textBaseline: 'middle' })
  // Below the button at the joint.
  canvas.fillText(secondsText(to - from), start + 6, top + height - 7)
}

/** A line with round corners about the left side of its place: from the film's start, and to the rows below. */
export function linkBracket(canvas: CanvasRenderingContext2D, { left, width, top, height }: Box, color: string): void {
  const corner = 4
  if (height < 2 * corner) return
  const [x, from, to] = [left + 0.5, top + 0.5, top + height - 0.5]
  canvas.beginPath()
  canvas.moveTo(0, from)
  canvas.arcTo(x, from, x, to, corner)
  canvas.arcTo(x, to, left + width, to, corner)
  canvas.lineTo(left + width, to)
  Object.assign(canvas, { strokeStyle: color, lineWidth: 1, lineCap: 'round' })
  canvas.stroke()
}

export function keyframeMark(canvas: CanvasRenderingContext2D, x: number, y: number): void {
  const reach = 5
  canvas.beginPath()
  for (const [dx, dy] of [
    [0, -reach],
    [reach, 0],
    [0, reach],
    [-reach, 0],
  ] as const)
    canvas.lineTo(x + dx, y + dy)
  canvas.closePath()
  Object.assign(canvas, { fillStyle: '#fff', strokeStyle: 'rgb(0 0 0 / 60%)', lineWidth: 1 })
  canvas.fill()
  canvas.stroke()
}

/**
 * A sound about its middle line, between two places on the screen. `secondAt` tells which second of its file is heard at
 * a place.
 */
export function waveform(
  canvas: CanvasRenderingContext2D,
  { values }: SoundLevels,
  { left, width, top, height }: Box,
  visible: { readonly from: number; readonly to: number },
  secondAt: (x: number) => number,
): void {
  const [from, to] = [Math.max(left, visible.from), Math.min(left + width, visible.to)]
  const moment = (x: number) => Math.floor(secondAt(x) * levelRate)
  const [up, down]: [Path2D, Path2D] = [new Path2D(), new Path2D()]
  const [middle, reach] = [top + height / 2, height * 0.42]
  for (const side of [up, down]) side.moveTo(from, middle)
  for (let x = from; x <= to; x++) {
    let [high, low] = [0, 0]
    for (let at = moment(x), end = Math.max(at + 1, moment(x + 1)); at < end; at++) {
      high = Math.max(high, values[at * 2] ?? 0)
      low = Math.max(low, values[at * 2 + 1] ?? 0)
    }
    // Quiet parts stay small, or all music would be a block.
    up.lineTo(x, middle - (high / 255) ** 3 * reach - 0.5)
    down.lineTo(x, middle + (low / 255) ** 3 * reach + 0.5)
  }
  canvas.fillStyle = 'rgb(255 255 255 / 55%)'
  for (const side of [up, down]) {
    side.lineTo(to, middle)
    canvas.fill(side)
  }
}

function bar(
  canvas: CanvasRenderingContext2D,
  from: number,
  to: number,
  y: number,
  thickness: number,
  color: string,
): void {
  if (to <= from) return
  canvas.beginPath()
  canvas.roundRect(from, y - thickness / 2, to - from, thickness, thickness / 2)
  canvas.fillStyle = color
  canvas.fill()
}

function playhead(canvas: CanvasRenderingContext2D, x: number): void {
  canvas.beginPath()
  canvas.moveTo(x, 5)
  canvas.lineTo(x, 20)
  Object.assign(canvas, { strokeStyle: '#fff', lineWidth: 2, lineCap: 'round' })
  canvas.stroke()
}

/** Those that find no room beside the others are left out; the first ones matter most. */
function times(
  canvas: CanvasRenderingContext2D,
  labels: readonly (readonly [text: string, x: number])[],
  width: number,
  color: string,
): void {
  Object.assign(canvas, { font: labelFont, fillStyle: color })
  const taken: { from: number; to: number }[] = []
  for (const [text, x] of labels) {
    const half = canvas.measureText(text).width / 2
    const from = clamp(x, half, width - half) - half
    const to = from + 2 * half + labelGap
    if (taken.some((one) => from < one.to && one.from < to)) continue
    taken.push({ from, to })
    canvas.fillText(text, from, 34)
  }
}

export interface TrimTimeline {
  duration: number
  start: number
  end: number
  /** Times that are written below, the most important first. */
  marks: readonly number[]
  position?: number
}
interface BarColors {
  track: string
  range: string
  text: string
}

/** What is kept of a clip, and where it plays. All times in seconds. */
export const trimTimeline =
  (
    { duration, start, end, marks, position }: TrimTimeline,
    colors: BarColors,
    label: (seconds: number) => string,
  ): Painter =>
  (canvas, width) => {
    const x = (seconds: number) => (duration > 0 ? clamp(seconds / duration) * width : 0)
    bar(canvas, 0, width, 12.5, 6, colors.track)
    bar(canvas, x(start), x(end), 12.5, 6, colors.range)
    if (position !== undefined) playhead(canvas, x(position))
    const said = marks.map(label)
    const ends = [0, duration].filter((seconds) => !said.includes(label(seconds)))
    times(
      canvas,
      [...marks, ...ends].map((seconds) => [label(seconds), x(seconds)] as const),
      width,
      colors.text,
    )
  }
