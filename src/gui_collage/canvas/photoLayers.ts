import type { Collage } from '@/gui_collage/layout/collage'
import type { PaintContext } from '@/gui_collage/paint/painter'

/** Paints the frames from one place up to another one. */
type PaintRange = (context: PaintContext, range: [from: number, to: number]) => void

/** The only frame whose photo lies differently in the two; null when more has changed. */
function movedPhoto(kept: Collage, shown: Collage): number | null {
  if (kept.layout !== shown.layout || kept.ratio !== shown.ratio || kept.style !== shown.style) return null
  const moved = shown.photos.flatMap((photo, index) => (photo === kept.photos[index] ? [] : [index]))
  return moved.length === 1 ? moved[0]! : null
}

/** While one photo moves, what lies below and above its frame is painted once and stays. */
export class PhotoLayers {
  #kept: { collage: Collage; frame: number; layers: [below: OffscreenCanvas, above: OffscreenCanvas] } | null = null

  forget(): void {
    this.#kept = null
  }

  /** Answers false when the collage has to be painted as a whole. */
  paint(context: CanvasRenderingContext2D, kept: Collage, shown: Collage, paint: PaintRange): boolean {
    const frame = movedPhoto(kept, shown)
    if (frame === null) {
      this.#kept = null
      return false
    }
    const { width, height } = context.canvas
    const known = this.#kept
    const fits = known?.collage === kept && known.frame === frame && known.layers[0].width === width
    if (!fits) {
      const layerOf = (from: number, to: number) => {
        const layer = new OffscreenCanvas(width, height)
        const own = layer.getContext('2d')!
        own.setTransform(context.getTransform())
        own.imageSmoothingQuality = 'high'
        paint(own, [from, to])
        return layer
      }
      this.#kept = { collage: kept, frame, layers: [layerOf(0, frame), layerOf(frame + 1, shown.photos.length)] }
    }
    const [below, above] = this.#kept!.layers
    const draw = (layer: OffscreenCanvas) => {
      context.save()
      context.resetTransform()
      context.drawImage(layer, 0, 0)
      context.restore()
    }
    draw(below)
    paint(context, [frame, frame + 1])
    draw(above)
    return true
  }
}
