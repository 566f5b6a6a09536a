/*
 * Draws the crop box over the picture and turns drags and key presses into new crop rectangles. A
 * press remembers where it began and which crop it found; moves measure from there and report
 * through onChange; release or cancel forgets it. The component holds no crop of its own: the box
 * is drawn from the record its parent hands back.
 */
import { type CSSProperties, type PointerEvent, useRef } from 'react'
import {
  aspectOf,
  cropCorners,
  movedCrop,
  resizedCrop,
  type VintageCamCropCorner,
} from '@/funnel_vintagecam/edit/cropBox'
import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import type { VintageCamCropRect, VintageCamEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { useTexts } from '@/l10n/useTexts'

interface CropLayerProps {
  record: VintageCamEditRecord
  /** The whole picture's width over its height. */
  shape: number
  onChange: (part: Pick<VintageCamEditRecord, 'cropRect'>) => void
}

/** Lies over the whole picture: a finger moves what stays of it, or drags a corner. */
export function CropLayer({ record: { cropRect }, shape, onChange }: CropLayerProps) {
  const { cropArea } = useTexts('vintagecam')
  const layer = useRef<HTMLDivElement>(null)
  // The crop is the one from the moment of the press, not the latest. Since moves are measured
  // from it in full, a finger that overshoots an edge and comes back finds the box where it left
  // it.
  const start = useRef<{ x: number; y: number; crop: VintageCamCropRect; corner: VintageCamCropCorner | null } | null>(
    null,
  )
  const drag = (corner: VintageCamCropCorner | null) => ({
    onPointerDown(event: PointerEvent) {
      // The corners lie inside the box, which has the same handlers. Without this the box would
      // handle the press too and store null as the corner, so a resize would become a move.
      event.stopPropagation()
      event.currentTarget.setPointerCapture(event.pointerId)
      start.current = { x: event.clientX, y: event.clientY, crop: cropRect, corner }
    },
    onPointerMove(event: PointerEvent) {
      const from = start.current
      if (!from) return
      const { width, height } = layer.current!.getBoundingClientRect()
      // Pixels become shares of the layer: 40 px to the right on a layer 400 px wide is 0.1.
      const [x, y] = [(event.clientX - from.x) / width, (event.clientY - from.y) / height]
      onChange({
        cropRect: from.corner ? resizedCrop(from.crop, from.corner, x, y, shape) : movedCrop(from.crop, x, y),
      })
    },
    onPointerUp: () => {
      start.current = null
    },
    onPointerCancel: () => {
      start.current = null
    },
  })
  const press = (event: React.KeyboardEvent) => {
    const step = event.shiftKey ? 0.05 : 0.01
    const ways: Record<string, readonly [number, number]> = {
      ArrowLeft: [-step, 0],
      ArrowRight: [step, 0],
      ArrowUp: [0, -step],
      ArrowDown: [0, step],
    }
    const way = ways[event.key]
    const grows = { '+': step, '-': -step }[event.key]
    // Other keys keep what they do in the browser, so Tab still leads out of the box.
    if (!way && !grows) return
    event.preventDefault()
    // The height step is scaled to keep the ratio, so the width changes by exactly one step unless
    // a limit stops it. For a square crop in a picture of shape 1.5, 0.01 of the width goes with
    // 0.015 of the height.
    onChange({
      cropRect: way
        ? movedCrop(cropRect, ...way)
        : resizedCrop(cropRect, 'bottomRight', grows!, (grows! * shape) / aspectOf(cropRect, shape), shape),
    })
  }
  const place = {
    left: `${cropRect.left * 100}%`,
    top: `${cropRect.top * 100}%`,
    width: `${(cropRect.right - cropRect.left) * 100}%`,
    height: `${(cropRect.bottom - cropRect.top) * 100}%`,
  } satisfies CSSProperties
  return (
    <div ref={layer} className={styles.cropLayer}>
      <span className={styles.shade}>
        <i style={place} />
      </span>
      {/* biome-ignore lint/a11y/useSemanticElements: no element of the page is moved about */}
      <div
        role="group"
        aria-label={cropArea}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move it
        tabIndex={0}
        className={styles.cropBox}
        style={place}
        onKeyDown={press}
        {...drag(null)}
      >
        {cropCorners.map((corner) => (
          <span key={corner} className={styles.corner} data-corner={corner} {...drag(corner)} />
        ))}
      </div>
    </div>
  )
}
