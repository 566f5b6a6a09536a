import { type FittedText, fitText, lineHeight } from '@/engine/text/fitText'
import { fontFamilies } from '@/engine/text/fonts'
import type { Layer, Placement } from '@/engine/vision/visionEngine'
import { loadFontsFor } from '@/gui_editor/text/fonts'
import type { TextItem } from '@/gui_editor/text/textBoxes'

/** Room around a box for slanted letters, outlines and shadows, as a share of its height. */
const bleed = 0.25
/** What stays free inside the box. */
export const padding = 0.08
/** Widths grow with the font's size, so one size measures for all. */
const measuredSize = 100
const mostPixels = 16_000_000

const measuring = document.createElement('canvas').getContext('2d')!

/** How a text stands in its box, in the units of the box. */
export function fittedText(text: string, family: string | null, { width, height }: Placement): FittedText {
  measuring.font = `${measuredSize}px ${fontFamilies(text, family)}`
  const widthOf = (part: string) => measuring.measureText(part).width / measuredSize
  const free = padding * height * 2
  return fitText(text, widthOf, Math.max(width - free, width / 2), height - free)
}

/** The area that `paintText` fills for a box. */
export const paintedPlace = (place: Placement): Placement => ({
  ...place,
  width: place.width + 2 * bleed * place.height,
  height: place.height * (1 + 2 * bleed),
})

/** Draws a text for a picture whose longer side has so many pixels. Its fonts are loaded. */
export function paintText(canvas: HTMLCanvasElement, { text, style, place }: TextItem, longer: number): void {
  const painted = paintedPlace(place)
  const scale = Math.min(longer, Math.sqrt(mostPixels / (painted.width * painted.height)))
  canvas.width = Math.max(1, Math.round(painted.width * scale))
  canvas.height = Math.max(1, Math.round(painted.height * scale))
  const context = canvas.getContext('2d')!
  const fitted = fittedText(text, style?.name ?? null, place)
  const size = fitted.size * scale
  context.font = `${size}px ${fontFamilies(text, style?.name ?? null)}`
  context.textAlign = 'center'
  context.direction = /^[^\p{L}]*[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(text) ? 'rtl' : 'ltr'
  context.fillStyle = style?.primaryColour ?? '#fff'
  if (style?.outlineColour) {
    context.strokeStyle = style.outlineColour
    context.lineWidth = size * 0.16
    context.lineJoin = 'round'
  } else {
    context.shadowColor = 'rgb(0 0 0 / 54%)'
    context.shadowOffsetY = size / 30
    context.shadowBlur = size / 10
  }
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = context.measureText(text)
  const line = size * lineHeight
  const first = (canvas.height - line * fitted.lines.length) / 2 + (line - above - below) / 2 + above
  const draw = (paint: (text: string, x: number, y: number) => void) => {
    for (const [row, part] of fitted.lines.entries()) paint.call(context, part, canvas.width / 2, first + row * line)
  }
  // All outlines first: one line's must not cover the letters of the line above.
  if (style?.outlineColour) draw(context.strokeText)
  draw(context.fillText)
}

/** The text as a layer for a picture of this size. */
export async function layerOf(item: TextItem, longer: number): Promise<Layer> {
  await loadFontsFor(item.text, item.style?.name ?? null)
  const canvas = document.createElement('canvas')
  paintText(canvas, item, longer)
  return { image: await createImageBitmap(canvas), place: paintedPlace(item.place) }
}
