/*
 * Draws a choosable tile with a frame style around a sample photo, or a simple outline when the
 * style is null. The texture is decoded apart from the drawing, so the tile is first painted
 * without it and again once it is there.
 */
import { platform } from '@/app/environment'
import { cardOutline, frameCardSeed, tornPhotoEdges } from '@/gui_collage/paint/frameCard'
import type { FrameStyle } from '@/gui_collage/paint/frameStyles'
import { paintCard, trace } from '@/gui_collage/paint/painter'
import { Choice } from '@/gui_collage/panels/Choice'
import styles from '@/gui_collage/panels/collagePanels.module.css'
import { type Painter, Painting } from '@/gui_widgets/animated/Painting'
import { useLoaded } from '@/gui_widgets/useLoaded'

const groundColor = '#b8bdc6'
/**
 * The index of each colour is its place in the gradient, 0 and 1. A third colour would land at 2,
 * which addColorStop refuses.
 */
const photoColors = ['#9cc7ea', '#4f7fae'] as const

interface FrameStyleTileProps {
  /** Null is a plain line. */
  style: FrameStyle | null
  label: string
  color: string
  selected: boolean
  onTap: () => void
}

/** Shows a frame style around a small picture. */
export function FrameStyleTile({ style, label, color, selected, onTap }: FrameStyleTileProps) {
  const path = style?.texture
  const texture = useLoaded(path ? () => platform().codec.decode(path) : null, [path])
  return (
    <Choice checked={selected} label={label} className={styles.tile} onClick={onTap}>
      <Painting paint={tilePainter(style, color, texture ?? null)} />
    </Choice>
  )
}

const tilePainter =
  (style: FrameStyle | null, color: string, texture: ImageBitmap | null): Painter =>
  (context, width, height) => {
    context.fillStyle = groundColor
    context.fillRect(0, 0, width, height)
    const side = Math.min(width, height)
    const { left, top, right, bottom } = style?.padding ?? { left: 0, top: 0, right: 0, bottom: 0 }
    const widest = Math.max(left, top, right, bottom) + (style?.roughness ?? 0)
    // The widest side of the card may take 16 percent of the tile. On a side of 80 that is 12.8,
    // so a widest value of 16 gives a scale of 0.8. Thin frames stop at 2, and 0.1 keeps the
    // division away from zero.
    const scale = style ? Math.min(2, (0.16 * side) / Math.max(widest, 0.1)) : 2
    // Moves the photo up when the card is deeper below, so that the card as a whole is centred:
    // top 4 and bottom 16 at scale 0.8 give 4.8 pixels.
    context.translate(width / 2, height / 2 - ((bottom - top) * scale) / 2)
    const half = side / 4
    const square = [
      { x: -half, y: -half },
      { x: half, y: -half },
      { x: half, y: half },
      { x: -half, y: half },
    ]
    const seed = frameCardSeed(style?.name ?? '')
    // The card goes first because the photo is painted on top of it. Its outline and the torn
    // edges share one seed.
    if (style) paintCard(context, cardOutline(square, style, scale, seed), square, style, scale, color, texture)
    const photo = context.createLinearGradient(-half, -half, half, half)
    for (const [at, stop] of photoColors.entries()) photo.addColorStop(at, stop)
    context.fillStyle = photo
    trace(context, (style && tornPhotoEdges(square, style, scale, seed)) ?? square)
    context.fill()
    if (style) return
    context.lineWidth = 2
    context.strokeStyle = color
    // Strokes the path that trace left behind after the fill.
    context.stroke()
  }
