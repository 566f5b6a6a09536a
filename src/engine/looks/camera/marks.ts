import { type DateStyle, oldCameras } from '@/engine/looks/camera/cameras'
import { chance } from '@/engine/looks/camera/chance'
import { laterTime } from '@/engine/looks/camera/clock'
import type { Taken } from '@/engine/looks/looks'

/** The strokes of a digit in a small display: top, right above and below, bottom, left below and above, middle. */
const strokes = [
  [0.1, 0, 0.9, 0],
  [1, 0.1, 1, 0.9],
  [1, 1.1, 1, 1.9],
  [0.1, 2, 0.9, 2],
  [0, 1.1, 0, 1.9],
  [0, 0.1, 0, 0.9],
  [0.1, 1, 0.9, 1],
] as const
const digits = ['012345', '12', '01346', '01236', '1256', '02356', '023456', '012', '0123456', '012356']

/** Sizes are shares of the longer side; a digit is as wide as one `size` and twice as high. */
const dates: Readonly<
  Record<DateStyle, { size: number; color: string; shine: string; width: number; atStart?: boolean }>
> = {
  film: { size: 0.013, color: '#ff8a2a', shine: '#ff4a10', width: 0.22 },
  tape: { size: 0.012, color: '#f4f6ff', shine: '#101018', width: 0.3, atStart: true },
  sensor: { size: 0.011, color: '#ffd23c', shine: '#c86400', width: 0.26 },
}

/** What the clock of this camera writes so many seconds after the start; nothing where it has none. */
export function shownDate({ camera, on }: Taken, seconds: number): string {
  const { date: style } = oldCameras[camera]
  if (!style) return ''
  const [, year = '', month = '', day = '', time = ''] =
    /^(\d+)-(\d+)-(\d+)T(\d+:\d+)/.exec(laterTime(on, seconds)) ?? []
  if (style === 'film') return `’${year.slice(-2)} ${Number(month)} ${Number(day)}`
  return style === 'tape' ? `${day}.${month}.${year}  ${time}` : `${year}.${month}.${day}`
}

/** The strokes of a text one after the other, in widths of a digit, and how long it is. */
function written(text: string): { lines: (readonly [number, number, number, number])[]; length: number } {
  const lines: (readonly [number, number, number, number])[] = []
  let x = 0
  for (const sign of text) {
    const digit = digits[Number(sign)]
    if (sign !== ' ' && digit) {
      // A 1 has only its right strokes, and needs no room for others.
      if (sign === '1') x -= 0.7
      for (const stroke of digit) {
        const [left, top, right, bottom] = strokes[Number(stroke)]!
        lines.push([x + left, top, x + right, bottom])
      }
      x += 1.6
      continue
    }
    if (sign === '’') lines.push([x + 0.2, 0, x + 0.2, 0.4])
    if (sign === '.') lines.push([x + 0.1, 1.95, x + 0.1, 2.05])
    if (sign === ':') lines.push([x + 0.1, 0.6, x + 0.1, 0.7], [x + 0.1, 1.3, x + 0.1, 1.4])
    x += sign === ' ' ? 1.5 : 0.7
  }
  return { lines, length: x - 0.6 }
}

type Context = OffscreenCanvasRenderingContext2D

function drawDate(context: Context, style: DateStyle, text: string): void {
  const { width, height } = context.canvas
  const side = Math.max(width, height)
  const { size, color, shine, width: thick, atStart } = dates[style]
  const { lines, length } = written(text)
  const unit = size * side
  context.save()
  context.translate(atStart ? 0.05 * side : width - 0.05 * side - length * unit, height - 0.05 * side - 2 * unit)
  context.scale(unit, unit)
  context.lineCap = 'round'
  const way = new Path2D()
  for (const [x, y, toX, toY] of lines) {
    way.moveTo(x, y)
    way.lineTo(toX, toY)
  }
  // Light spreads in the film around it, wider and fainter.
  context.strokeStyle = shine
  for (const [share, alpha] of [
    [4.2, 0.07],
    [3, 0.12],
    [2, 0.22],
  ] as const) {
    context.globalAlpha = alpha
    context.lineWidth = thick * share
    context.stroke(way)
  }
  context.globalAlpha = 0.95
  context.strokeStyle = color
  context.lineWidth = thick
  context.stroke(way)
  context.restore()
}

function drawDust(context: Context, { camera, seed, strength }: Taken, moment: number): void {
  const { specks, hairs, dark } = oldCameras[camera].dust!
  const { width, height } = context.canvas
  const side = Math.max(width, height)
  const random = chance(seed * 31 + moment)
  context.fillStyle = context.strokeStyle = dark ? '#120c08' : '#f6efe2'
  context.lineWidth = Math.max(0.8, side * 0.0007)
  for (let count = 0; count < specks; count++) {
    const [x, y, turn, big] = [random() * width, random() * height, random() * Math.PI, random() ** 3]
    context.globalAlpha = strength * (0.45 + 0.4 * big)
    context.beginPath()
    context.ellipse(x, y, side * (0.0006 + 0.0014 * big), side * (0.0005 + 0.0007 * big), turn, 0, 2 * Math.PI)
    context.fill()
  }
  context.globalAlpha = strength * 0.55
  for (let count = 0; count < hairs; count++) {
    const [x, y] = [random() * width, random() * height]
    const [a, b, c] = [0, 0, 0].map(() => (random() - 0.5) * 0.05 * side) as [number, number, number]
    context.beginPath()
    context.moveTo(x, y)
    context.bezierCurveTo(x + a, y + b, x + b, y + c, x + c * 1.5, y + a * 1.5)
    context.stroke()
  }
}

/** What lies on a picture of this size: the date, or dust and hairs, which on moving film are others at each `moment`. */
export function drawnMarks(taken: Taken, text: string, width: number, height: number, moment: number): OffscreenCanvas {
  const { date, dust } = oldCameras[taken.camera]
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  if (dust) drawDust(context, taken, moment)
  if (date) drawDate(context, date, text)
  return canvas
}
