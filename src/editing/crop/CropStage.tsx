import { type CSSProperties, type PointerEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { OverStage } from '@/editing/canvas/OverPicture'
import styles from '@/editing/crop/CropStage.module.css'
import {
  angleOf,
  type Cut,
  dragged,
  type Frame,
  fitted,
  type Handle,
  moved,
  type Sides,
  scaled,
} from '@/editing/crop/frame'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import type { Point } from '@/gui_widgets/images/panZoom'
import { useTexts } from '@/l10n/useTexts'

/** What stays free around the frame, for the fingers at its corners. */
const margin = 28

const handles: readonly Handle[] = ([-1, 0, 1] as const)
  .flatMap((y) => ([-1, 0, 1] as const).map((x) => ({ x, y })))
  .filter(({ x, y }) => x !== 0 || y !== 0)

interface CropStageProps {
  /** The whole picture, as large as its place. */
  children: ReactNode
  hidden?: boolean
  sides: Sides
  cut: Cut
  /** The frame's width over its height; null when it is free. */
  ratio: number | null
  /** The shortest side of the frame. */
  least: number
  onChange: (cut: Cut) => void
}

/** Which part of the picture stands in the middle of the stage, and how many pixels its longer side takes there. */
interface View extends Point {
  readonly scale: number
}

/** The picture beneath its frame. The frame stands still: the picture is moved, turned and scaled until it shows the right part. */
export function CropStage({ children, hidden, sides, cut, ratio, least, onChange }: CropStageProps) {
  const texts = useTexts('editor')
  const stage = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  const angle = angleOf(cut)
  const frame = fitted(sides, cut.frame, angle)
  const fingers = useRef(new Map<number, Point>())
  /** While a side is dragged, the picture waits. */
  const [held, setHeld] = useState<View | null>(null)
  const [moving, setMoving] = useState(false)

  useLayoutEffect(() => {
    const { current } = stage
    if (!current) return
    const measure = () => setSize({ width: current.clientWidth, height: current.clientHeight })
    // The picture beneath is covered: the first frame has to show it in its place already.
    measure()
    const watch = new ResizeObserver(measure)
    watch.observe(current)
    return () => watch.disconnect()
  }, [])

  const room = { width: Math.max(1, size.width - 2 * margin), height: Math.max(1, size.height - 2 * margin) }
  const view = held ?? { x: frame.x, y: frame.y, scale: Math.min(room.width / frame.width, room.height / frame.height) }
  const change = (next: Frame) => onChange({ ...cut, frame: next })

  const latest = useLatest({ frame, angle, view, change })
  useLayoutEffect(() => {
    const { current } = stage
    // React listens to the wheel without being able to keep the page from scrolling.
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      const { frame, angle, change } = latest.current
      change(scaled(sides, frame, Math.exp(event.deltaY / 600), angle, least))
    }
    current?.addEventListener('wheel', turn, { passive: false })
    return () => current?.removeEventListener('wheel', turn)
  })

  const down = (event: PointerEvent) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
    setMoving(true)
  }
  const spread = () => {
    const [one, other] = [...fingers.current.values()]
    return one && other ? Math.hypot(one.x - other.x, one.y - other.y) : 0
  }
  const move = (event: PointerEvent) => {
    const before = fingers.current.get(event.pointerId)
    if (!before) return
    const far = spread()
    const now = { x: event.clientX, y: event.clientY }
    fingers.current.set(event.pointerId, now)
    const count = fingers.current.size
    const next = count > 1 && far > 0 ? scaled(sides, frame, far / Math.max(1, spread()), angle, least) : frame
    // The picture goes with the fingers, so the frame goes the other way.
    const [x, y] = [(before.x - now.x) / view.scale / count, (before.y - now.y) / view.scale / count]
    change(moved(sides, next, x, y, angle))
  }
  const up = (event: PointerEvent) => {
    fingers.current.delete(event.pointerId)
    if (!fingers.current.size) setMoving(false)
  }

  const start = useRef<{ at: Point; frame: Frame } | null>(null)
  const take = (event: PointerEvent) => {
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    start.current = { at: { x: event.clientX, y: event.clientY }, frame }
    setHeld(view)
    setMoving(true)
  }
  const drag = (event: PointerEvent, handle: Handle) => {
    event.stopPropagation()
    if (!start.current) return
    const { at, frame: from } = start.current
    const by = { x: (event.clientX - at.x) / view.scale, y: (event.clientY - at.y) / view.scale }
    change(dragged(sides, from, handle, by, { angle, ratio, least }))
  }
  const release = (event: PointerEvent) => {
    event.stopPropagation()
    start.current = null
    setHeld(null)
    setMoving(false)
  }

  const press = (event: React.KeyboardEvent) => {
    const step = event.shiftKey ? 0.05 : 0.005
    const keys: Record<string, () => Frame> = {
      ArrowLeft: () => moved(sides, frame, -step, 0, angle),
      ArrowRight: () => moved(sides, frame, step, 0, angle),
      ArrowUp: () => moved(sides, frame, 0, -step, angle),
      ArrowDown: () => moved(sides, frame, 0, step, angle),
      '+': () => scaled(sides, frame, 1 + step * 4, angle, least),
      '-': () => scaled(sides, frame, 1 / (1 + step * 4), angle, least),
    }
    const next = keys[event.key]
    if (!next) return
    event.preventDefault()
    change(next())
  }

  const place = {
    '--frame-width': `${frame.width * view.scale}px`,
    '--frame-height': `${frame.height * view.scale}px`,
    '--frame-x': `${(frame.x - view.x) * view.scale}px`,
    '--frame-y': `${(frame.y - view.y) * view.scale}px`,
  } as CSSProperties
  const picture = {
    inlineSize: sides.width * view.scale,
    blockSize: sides.height * view.scale,
    transform: `translate(${-view.x * view.scale}px, ${-view.y * view.scale}px) rotate(${angle}rad) scaleX(${cut.mirrored ? -1 : 1})`,
  }
  return (
    <OverStage>
      <div
        ref={stage}
        className={styles.stage}
        hidden={hidden}
        data-moving={moving || undefined}
        onPointerDown={down}
        onPointerMove={move}
        onPointerUp={up}
        onPointerCancel={up}
      >
        {size.width > 0 && (
          <div className={styles.picture} style={picture}>
            {children}
          </div>
        )}
        {/* biome-ignore lint/a11y/useSemanticElements: no element of the page is moved about */}
        <div
          role="group"
          aria-label={texts.cropFrame}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move it
          tabIndex={0}
          className={styles.frame}
          style={place}
          hidden={size.width === 0}
          onKeyDown={press}
        >
          <i className={styles.thirds} />
          {handles.map((handle) => (
            <span
              key={`${handle.x} ${handle.y}`}
              title={texts.cropSide}
              className={styles.handle}
              data-x={handle.x}
              data-y={handle.y}
              onPointerDown={take}
              onPointerMove={(event) => drag(event, handle)}
              onPointerUp={release}
              onPointerCancel={release}
            />
          ))}
        </div>
      </div>
    </OverStage>
  )
}
