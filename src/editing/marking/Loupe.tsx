/*
 * Draws a square cut of the picture with its marks on a canvas under the body. MarksLayer steers
 * it through the handle, `show` as a stroke starts and moves and `hide` afterwards, and both
 * change the canvas element directly, without a render.
 */
import { type Ref, useImperativeHandle, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useMarkable } from '@/editing/marking/markable'
import styles from '@/editing/marking/mask.module.css'
import { clamp } from '@/platform/numbers'

const side = 160
const markOpacity = 0.5

export interface LoupeHandle {
  show(event: PointerEvent, marks: HTMLCanvasElement | null): void
  hide(): void
}

/** Shows beside the finger what it covers, as large as it is there. A mouse hides nothing and gets none. */
export function Loupe({ ref }: { ref: Ref<LoupeHandle> }) {
  const { picture, overlay } = useMarkable()
  const canvas = useRef<HTMLCanvasElement>(null)
  useImperativeHandle(ref, () => ({
    show({ pointerType, clientX: x, clientY: y }, marks) {
      const [lens, image] = [canvas.current, picture.shown.value?.image]
      if (!lens || !image || !overlay || pointerType === 'mouse') return
      const ratio = devicePixelRatio
      // Goes to the left of the finger where the right has no room: at x = 250 in a window 400
      // wide, 440 is too far, so it starts at 60.
      const left = x + 30 + side > innerWidth ? x - 30 - side : x + 30
      lens.style.translate = `${clamp(left, 0, innerWidth - side)}px ${Math.max(0, y - side - 30)}px`
      lens.hidden = false
      const context = lens.getContext('2d')!
      const box = overlay.getBoundingClientRect()
      // Brings the place under the pointer to the middle of the lens, with the overlay's corner as
      // origin.
      context.setTransform(ratio, 0, 0, ratio, (side / 2 - x + box.left) * ratio, (side / 2 - y + box.top) * ratio)
      context.globalAlpha = 1
      // Covers what the last call drew, and stays visible where the lens reaches past the picture.
      context.fillRect(x - box.left - side, y - box.top - side, 2 * side, 2 * side)
      context.drawImage(image, 0, 0, box.width, box.height)
      context.globalAlpha = markOpacity
      if (marks) context.drawImage(marks, 0, 0, box.width, box.height)
    },
    hide() {
      if (canvas.current) canvas.current.hidden = true
    },
  }))
  const pixels = Math.round(side * devicePixelRatio)
  return createPortal(
    <canvas ref={canvas} width={pixels} height={pixels} className={styles.loupe} hidden aria-hidden />,
    document.body,
  )
}
