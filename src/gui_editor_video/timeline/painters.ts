import type { Painter } from '@/gui_widgets/animated/Painting'
import { clamp } from '@/platform/numbers'

const labelFont = '400 10px Lexend, sans-serif'

export interface TimeRuler {
  seconds: number
  pixelsPerSecond: number
  /** Seconds between two ticks, and between two labelled ones. */
  step: number
  labelEvery: number
}

/** Ticks along a timeline; those at whole label intervals are longer and bear their time. */
export const timeRuler =
  (
    { seconds, pixelsPerSecond, step, labelEvery }: TimeRuler,
    color: string,
    label: (seconds: number) => string,
  ): Painter =>
  (canvas) => {
    Object.assign(canvas, { strokeStyle: color, fillStyle: color, font: labelFont, textAlign: 'center', lineWidth: 1 })
    canvas.beginPath()
    for (let index = 0; index * step <= seconds + step / 100; index++) {
      const [time, x] = [index * step, index * step * pixelsPerSecond]
      const off = Math.abs(time - Math.round(time / labelEvery) * labelEvery)
      const labelled = off <= step / 100
      canvas.moveTo(x, 0)
      canvas.lineTo(x, labelled ? 10 : 5)
      // The first label stays inside.
      if (labelled) canvas.fillText(label(time), Math.max(x, canvas.measureText(label(time)).width / 2), 22)
    }
    canvas.stroke()
  }

/** Pictures side by side, each cropped to cover its slot. */
export const thumbnails =
  (images: readonly (ImageBitmap | undefined)[], slotWidth: number, background = '#000', offset = 0): Painter =>
  (canvas, width, height) => {
    canvas.fillStyle = background
    canvas.fillRect(0, 0, width, height)
    for (const [index, image] of images.entries()) {
      const x = index * slotWidth - offset
      if (!image || x + slotWidth < 0 || x > width) continue
      const scale = Math.max(slotWidth / image.width, height / image.height)
      const [across, down] = [slotWidth / scale, height / scale]
      canvas.drawImage(
        image,
        (image.width - across) / 2,
        (image.height - down) / 2,
        across,
        down,
        x,
        0,
        slotWidth,
        height,
      )
    }
  }

/** A sound about its middle line, from the largest and the smallest samples (0 to 1) along it. */
export const waveform =
  (upper: readonly number[], lower: readonly number[], color: string): Painter =>
  (canvas, width, height) => {
    if (upper.length < 2) return
    const reach = (sample = 0) => clamp(sample) ** 3 * height * 0.4
    const x = (index: number) => (index / (upper.length - 1)) * width
    canvas.beginPath()
    canvas.moveTo(0, height / 2)
    for (const [index, sample] of upper.entries()) canvas.lineTo(x(index), height / 2 - reach(sample))
    for (let index = upper.length - 1; index >= 0; index--) canvas.lineTo(x(index), height / 2 + reach(lower[index]))
    canvas.closePath()
    canvas.fillStyle = color
    canvas.fill()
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

function times(
  canvas: CanvasRenderingContext2D,
  labels: readonly (readonly [text: string, x: number])[],
  width: number,
  color: string,
): void {
  Object.assign(canvas, { font: labelFont, fillStyle: color })
  for (const [text, x] of labels) {
    const half = canvas.measureText(text).width / 2
    canvas.fillText(text, clamp(x, half, width - half) - half, 34)
  }
}

export interface TrimTimeline {
  duration: number
  start: number
  end: number
  position?: number
}
interface BarColors {
  track: string
  range: string
  text: string
}

/** What is kept of a clip, and where it plays. All times in seconds. */
export const trimTimeline =
  ({ duration, start, end, position }: TrimTimeline, colors: BarColors, label: (seconds: number) => string): Painter =>
  (canvas, width) => {
    const x = (seconds: number) => (duration > 0 ? clamp(seconds / duration) * width : 0)
    bar(canvas, 0, width, 12.5, 6, colors.track)
    bar(canvas, x(start), x(end), 12.5, 6, colors.range)
    if (position !== undefined) playhead(canvas, x(position))
    const marks = new Set([0, start, end, duration])
    times(
      canvas,
      [...marks].map((seconds) => [label(seconds), x(seconds)] as const),
      width,
      colors.text,
    )
  }

export const playbackBar =
  (position: number, duration: number, colors: BarColors, label: (seconds: number) => string): Painter =>
  (canvas, width) => {
    const x = duration > 0 ? clamp(position / duration) * width : 0
    bar(canvas, 0, width, 12.5, 6, colors.track)
    bar(canvas, 0, x, 12.5, 6, colors.range)
    playhead(canvas, x)
    times(
      canvas,
      [
        [label(position), 0],
        [label(duration), width],
      ],
      width,
      colors.text,
    )
  }

const handleWidth = 28

/** A track with one or two handles, each labelled with its time. Shares of the duration. */
export const trimRangeSlider =
  (start: number | null, end: number | null, duration: number, colors: BarColors): Painter =>
  (canvas, width, height) => {
    const y = height / 2
    bar(canvas, 0, width, y, 4, colors.track)
    bar(canvas, start === null ? 0 : start * width, end === null ? width : end * width, y, 4, colors.range)
    Object.assign(canvas, { font: labelFont, textAlign: 'center', textBaseline: 'middle' })
    for (const share of [start, end]) {
      if (share === null) continue
      const x = clamp(share * width, handleWidth / 2, width - handleWidth / 2)
      bar(canvas, x - handleWidth / 2, x + handleWidth / 2, y, handleWidth, colors.range)
      canvas.fillStyle = colors.text
      canvas.fillText(`${(share * duration).toFixed(1)}s`, x, y)
    }
  }
