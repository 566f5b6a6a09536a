import { type CSSProperties, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import styles from '@/editing/canvas/BoxHandles.module.css'
import { type Guide, scaledBox, snapped, twist } from '@/editing/canvas/boxes'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { useStage } from '@/editing/canvas/stage'
import type { Placement } from '@/engine/vision/visionEngine'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { Point } from '@/gui_widgets/images/panZoom'
import { useTexts } from '@/l10n/useTexts'

/** How near a box snaps, in pixels of the screen. */
const snapReach = 6
/** A finger that moves less than this has tapped. */
const tapReach = 4

interface BoxHandlesProps {
  box: Placement
  onChange: (box: Placement) => void
  /** The person has let go. */
  onEnd?: () => void
  /** It was touched, but not moved. */
  onTap?: () => void
  /** The longer side, in shares of the picture's. */
  least?: number
  most?: number
  mayTurn?: boolean
  /** Whether the frame and the handles show; without them it can still be dragged. */
  selected?: boolean
  label: string
  /** What lies in the box, without touches of its own; it ends where the picture ends. */
  content?: ReactNode
  /** What stands in the box above that. */
  children?: ReactNode
}

/**
 * Something on the picture that is moved with one finger, and turned and scaled with two or by its handle. It snaps to the
 * middle and the edges of the picture and to right angles.
 */
export function BoxHandles({
  box,
  onChange,
  onEnd,
  onTap,
  least = 0.03,
  most = 10,
  mayTurn = true,
  selected = true,
  label,
  content,
  children,
}: BoxHandlesProps) {
  const { overlay } = useStage()
  const texts = useTexts('editor')
  const [guides, setGuides] = useState<readonly Guide[]>([])
  const fingers = useRef(new Map<number, Point>())
  const start = useRef<{ box: Placement; places: Point[] }>({ box, places: [] })
  /** The handle turns and scales the box around its middle, which then is the second finger. */
  const byHandle = useRef(false)
  const touched = useRef<Point | null>(null)

  const layer = () => overlay!.getBoundingClientRect()
  const places = (): Point[] => {
    const all = [...fingers.current.values()]
    if (!byHandle.current) return all.slice(0, 2)
    const { left, top, width, height } = layer()
    return [{ x: left + start.current.box.x * width, y: top + start.current.box.y * height }, ...all.slice(0, 1)]
  }
  const restart = (from: Placement) => {
    start.current = { box: from, places: [] }
    start.current.places = places()
  }
  const place = (next: Placement) => {
    const { width, height } = layer()
    const result = snapped(next, width / height, snapReach / Math.max(width, height), guides)
    if (result.guides.some(({ axis, at }) => !guides.some((one) => one.axis === axis && one.at === at)))
      platform().device.vibrate('light')
    setGuides(result.guides)
    onChange(result.box)
  }

  const down = (event: PointerEvent, handle: boolean) => {
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    touched.current = fingers.current.size || handle ? null : { x: event.clientX, y: event.clientY }
    if (!fingers.current.size) byHandle.current = handle
    fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
    restart(box)
  }
  const move = (event: PointerEvent) => {
    if (!fingers.current.has(event.pointerId)) return
    event.stopPropagation()
    if (touched.current) {
      if (Math.hypot(event.clientX - touched.current.x, event.clientY - touched.current.y) < tapReach) return
      touched.current = null
    }
    fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
    const { box: from, places: before } = start.current
    const now = places()
    const { width, height } = layer()
    const middle = (points: Point[]) => ({
      x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
      y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
    })
    const by = now.length > 1 ? twist([before[0]!, before[1]!], [now[0]!, now[1]!]) : { scale: 1, angle: 0 }
    const [one, other] = [middle(before), middle(now)]
    const moved = byHandle.current
      ? from
      : { ...from, x: from.x + (other.x - one.x) / width, y: from.y + (other.y - one.y) / height }
    place({ ...scaledBox(moved, by.scale, least, most), angle: from.angle + (mayTurn ? by.angle : 0) })
  }
  const up = (event: PointerEvent) => {
    if (!fingers.current.delete(event.pointerId)) return
    event.stopPropagation()
    if (fingers.current.size) return restart(box)
    byHandle.current = false
    setGuides([])
    if (touched.current && event.type === 'pointerup') onTap?.()
    else onEnd?.()
  }
  const ends = { onPointerMove: move, onPointerUp: up, onPointerCancel: up }

  const press = (event: React.KeyboardEvent) => {
    const step = event.shiftKey ? 0.05 : 0.005
    const changes: Record<string, () => Placement> = {
      ArrowLeft: () => ({ ...box, x: box.x - step }),
      ArrowRight: () => ({ ...box, x: box.x + step }),
      ArrowUp: () => ({ ...box, y: box.y - step }),
      ArrowDown: () => ({ ...box, y: box.y + step }),
      '+': () => scaledBox(box, 1 + step * 4, least, most),
      '-': () => scaledBox(box, 1 / (1 + step * 4), least, most),
    }
    const change = changes[event.key]
    if (!change) return
    event.preventDefault()
    onChange(change())
    onEnd?.()
  }

  const style = {
    '--x': box.x,
    '--y': box.y,
    '--width': box.width,
    '--height': box.height,
    rotate: `${box.angle}rad`,
  } as CSSProperties
  return (
    <OverPicture>
      {content && (
        <div className={styles.clip}>
          <div className={styles.place} style={style}>
            {content}
          </div>
        </div>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: no element of the page is moved about */}
      <div
        role="group"
        aria-label={label}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move it
        tabIndex={0}
        className={`${styles.place} ${styles.box}`}
        data-selected={selected || undefined}
        style={style}
        onPointerDown={(event) => down(event, false)}
        onKeyDown={press}
        {...ends}
      >
        {children}
        {selected && (
          <span
            className={styles.handle}
            data-turns={mayTurn || undefined}
            title={mayTurn ? texts.turnAndScale : texts.scale}
            onPointerDown={(event) => down(event, true)}
            {...ends}
          >
            <AppIcon
              icon={{ path: `assets/icons/${mayTurn ? 'rotate' : 'sizeScaller'}.svg`, package: 'gui_editor' }}
              size={18}
              label=""
            />
          </span>
        )}
      </div>
      {guides.map(({ axis, at }) => (
        <i key={axis} className={styles.guide} data-axis={axis} style={{ '--at': at } as CSSProperties} />
      ))}
    </OverPicture>
  )
}
