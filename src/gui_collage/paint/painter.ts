import { type Cell, fitFrameImage, roundedCells } from '@/gui_collage/layout/cells'
import type { Collage, FramePhoto } from '@/gui_collage/layout/collage'
import type { Point } from '@/gui_collage/layout/collageLayout'
import { canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { cardOutline, frameCardSeed, tornPhotoEdges } from '@/gui_collage/paint/frameCard'
import type { FrameStyle } from '@/gui_collage/paint/frameStyles'

export type PaintContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** What a collage is painted with beside what it holds itself. */
export interface PaintMaterial {
  readonly frameStyle: FrameStyle | null
  readonly texture: ImageBitmap | null
  readonly background: ImageBitmap | null
  /** What matters in each photo, in shares of it. */
  readonly focus: { readonly [file: string]: Point }
}

/** Stands for a photo that cannot be shown. */
const emptyColor = '#b8bdc6'
/** Pixels of a texture for each unit of a border's padding. */
const texturePixels = 32

/** A frame with all the shapes that its painting needs. */
export interface PaintedCell extends Cell {
  /** The outside of its border; null with a plain line. */
  readonly card: readonly Point[] | null
  readonly photoEdge: readonly Point[]
}

const shapesOf = (collage: Collage, style: FrameStyle | null): PaintedCell[] =>
  roundedCells(collage, (style?.innerRoughness ?? 0) > 0).map((cell) => {
    const scale = collage.style.borderWidth
    if (!style || scale <= 0) return { ...cell, card: null, photoEdge: cell.outline }
    const seed = frameCardSeed(cell.name)
    return {
      ...cell,
      card: cardOutline(cell.outline, style, scale, seed),
      photoEdge: tornPhotoEdges(cell.outline, style, scale, seed) ?? cell.outline,
    }
  })

let last: { collage: Collage; style: FrameStyle | null; cells: PaintedCell[] } | null = null

/** The frames in the order in which they are painted. Moving a photo changes none of them. */
export function paintedCells(collage: Collage, style: FrameStyle | null): PaintedCell[] {
  const known = last
  const same = (key: 'layout' | 'ratio' | 'style') => known?.collage[key] === collage[key]
  if (!known || known.style !== style || !same('layout') || !same('ratio') || !same('style'))
    last = { collage, style, cells: shapesOf(collage, style) }
  return last!.cells
}

export function trace(context: PaintContext, ...outlines: (readonly Point[])[]): void {
  context.beginPath()
  for (const outline of outlines) {
    for (const [index, { x, y }] of outline.entries())
      if (index) context.lineTo(x, y)
      else context.moveTo(x, y)
    context.closePath()
  }
}

/** Paints what lies behind the frames. Units of the canvas are `scale` pixels long. */
export function paintBackground(context: PaintContext, { ratio, style }: Collage, image: ImageBitmap | null): void {
  const { width, height } = canvasSizeFor(ratio)
  context.fillStyle = style.backgroundColor ?? '#ffffff'
  context.fillRect(0, 0, width, height)
  if (!image) return
  const scale = Math.max(width / image.width, height / image.height)
  const [wide, high] = [image.width * scale, image.height * scale]
  context.drawImage(image, (width - wide) / 2, (height - high) / 2, wide, high)
}

/** Lets `paint` draw around the middle of a frame, in the frame's own direction and size. */
export function inCell(context: PaintContext, { ratio, style }: Collage, cell: Cell, paint: () => void): void {
  const { width, height } = canvasSizeFor(ratio)
  context.save()
  context.translate(width / 2, height / 2)
  context.scale(style.canvasZoom, style.canvasZoom)
  context.translate(cell.centre.x - width / 2, cell.centre.y - height / 2)
  context.rotate(cell.turn)
  paint()
  context.restore()
}

export function paintCell(
  context: PaintContext,
  collage: Collage,
  cell: PaintedCell,
  photo: FramePhoto,
  picture: ImageBitmap | null,
  { frameStyle, texture, focus }: PaintMaterial,
): void {
  const { borderWidth, borderColor } = collage.style
  inCell(context, collage, cell, () => {
    if (frameStyle && cell.card)
      paintCard(context, cell.card, cell.outline, frameStyle, borderWidth, borderColor, texture)
    context.save()
    trace(context, cell.photoEdge)
    context.clip()
    if (picture) paintPhoto(context, cell, photo, picture, focus[photo.file])
    else {
      context.fillStyle = emptyColor
      context.fill()
    }
    if (!frameStyle && borderWidth > 0) {
      trace(context, cell.outline)
      context.lineWidth = borderWidth
      context.strokeStyle = borderColor
      context.stroke()
    }
    context.restore()
  })
}

function paintPhoto(context: PaintContext, cell: Cell, photo: FramePhoto, picture: ImageBitmap, focus?: Point): void {
  const { x, y, scale } = fitFrameImage(cell, photo, focus)
  context.save()
  context.translate(x, y)
  context.rotate(photo.rotation)
  context.scale(photo.mirrored ? -scale : scale, scale)
  context.drawImage(picture, -photo.width / 2, -photo.height / 2, photo.width, photo.height)
  context.restore()
}

/** Paints the border of a frame style with its shadow; the photo lies on it. */
export function paintCard(
  context: PaintContext,
  card: readonly Point[],
  outline: readonly Point[],
  { shadow, roughness }: FrameStyle,
  scale: number,
  color: string,
  texture: ImageBitmap | null,
): void {
  context.save()
  if (shadow && shadow.opacity > 0) {
    // Shadows count in pixels, whatever the scale.
    const { a, b } = context.getTransform()
    const pixels = Math.hypot(a, b) * scale
    context.shadowColor = `rgb(0 0 0 / ${shadow.opacity})`
    context.shadowBlur = 2 * shadow.blur * pixels
    context.shadowOffsetX = shadow.dx * pixels
    context.shadowOffsetY = shadow.dy * pixels
  }
  // A tear may come close to the frame, which must stay covered.
  trace(context, card, ...(roughness > 0 ? [outline] : []))
  context.fillStyle = color
  context.fill()
  context.restore()
  if (!texture) return
  context.save()
  context.clip()
  tileTexture(context, card, texture, scale)
  context.restore()
}

/** Tints the border with a texture. Its tiles fit the border, so that both ends of it look alike. */
function tileTexture(context: PaintContext, card: readonly Point[], texture: ImageBitmap, scale: number): void {
  const [xs, ys] = [card.map(({ x }) => x), card.map(({ y }) => y)]
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  const [width, height] = [Math.max(...xs) - left, Math.max(...ys) - top]
  const fitting = (length: number, tile: number) => length / Math.max(1, Math.round(length / tile)) / tile
  const unit = scale / texturePixels
  const pattern = context.createPattern(texture, 'repeat')!
  pattern.setTransform(
    new DOMMatrix([
      unit * fitting(width, texture.width * unit),
      0,
      0,
      unit * fitting(height, texture.height * unit),
      left,
      top,
    ]),
  )
  context.globalCompositeOperation = 'multiply'
  context.fillStyle = pattern
  context.fillRect(left, top, width, height)
}

/**
 * Paints a collage, or only the frames from one place up to another one; the background belongs to the first. `pictureOf`
 * gives each photo in whatever size it is at hand.
 */
export function paintCollage(
  context: PaintContext,
  collage: Collage,
  material: PaintMaterial,
  pictureOf: (photo: FramePhoto) => ImageBitmap | null,
  [from, to] = [0, collage.photos.length],
): void {
  if (from === 0) paintBackground(context, collage, material.background)
  for (const [index, cell] of paintedCells(collage, material.frameStyle).entries()) {
    const photo = collage.photos[index]
    if (photo && index >= from && index < to) paintCell(context, collage, cell, photo, pictureOf(photo), material)
  }
}
