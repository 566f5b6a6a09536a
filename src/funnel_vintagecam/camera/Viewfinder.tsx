/*
 * Shows the live picture with what lies over it: progress ring, shutter blink, recording time,
 * notices and the exposure control. The device camera service holds the exposure; useExposureDrag
 * turns drags and arrow keys into calls of its setExposure, and the new value comes back through
 * useValue to the slider and the indicator. When the camera is neither ready nor opening, an
 * access notice replaces the whole frame.
 */
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from 'react'
import { CameraAccessNotice } from '@/funnel_vintagecam/camera/CameraAccessNotice'
import styles from '@/funnel_vintagecam/camera/CameraPage.module.css'
import { clockText, draggedExposure, warnSec } from '@/funnel_vintagecam/camera/captureSettings'
import { deviceCamera } from '@/funnel_vintagecam/camera/deviceCamera'
import { funnelIcon } from '@/funnel_vintagecam/FunnelIcon'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** So long the exposure can still be read after a finger has let go. */
const shownAfterMs = 1500
/** A finger that moves less than this does not mean it. */
const slop = 6

interface ViewfinderProps {
  shape: number
  /** Of the running recording. */
  seconds: number | null
  /**
   * Null fades the notice out; the words themselves stay in place meanwhile.
   */
  notice: string | null
  isLarge: boolean
  /** Each new number is a closed shutter. */
  blinks: number
}

export function Viewfinder({ shape, seconds, notice, isLarge, blinks }: ViewfinderProps) {
  const texts = useTexts('vintagecam')
  const { pleaseWait } = useTexts('common')
  const service = deviceCamera()
  const availability = useValue(service.availability)
  const camera = useValue(service.camera)
  const exposure = useValue(service.exposure)
  // Choosing another old camera sets hasLook to false, so the ring also returns over a camera that
  // is already open.
  const isSeen = useValue(service.hasLook) && availability === 'ready'
  // Empty while CameraAccessNotice stands in place of the frame. That is why the mount effect
  // checks it and runs anew when availability changes.
  const host = useRef<HTMLDivElement>(null)
  /** Stays while it fades. */
  const said = useRef(notice)
  if (notice !== null) said.current = notice
  const drag = useExposureDrag()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the host stands only while there is a picture
  useEffect(() => (camera && host.current ? camera.mount(host.current) : undefined), [camera, availability])

  // Must stay below all the hooks, since React needs the same ones in each render.
  if (availability !== 'ready' && availability !== 'opening') return <CameraAccessNotice availability={availability} />
  return (
    <div className={styles.frame} style={{ '--shape': shape } as CSSProperties}>
      <div ref={host} className={styles.live} data-ready={isSeen || undefined} />
      {!isSeen && <ProgressRing size={32} label={pleaseWait} className={styles.opening} />}
      {blinks > 0 && <span key={blinks} className={styles.blink} />}
      <div
        className={styles.drag}
        role="slider"
        tabIndex={0}
        aria-label={texts.exposure}
        aria-orientation="vertical"
        aria-valuemin={-2}
        aria-valuemax={2}
        aria-valuenow={exposure}
        aria-valuetext={exposure.toFixed(1)}
        {...drag.handlers}
      />
      {drag.point && <ExposureIndicator point={drag.point} exposure={exposure} />}
      {seconds !== null && (
        <span className={styles.time} data-warn={seconds >= warnSec || undefined}>
          <i />
          {clockText(seconds)}
        </span>
      )}
      <output className={styles.notice} data-large={isLarge || undefined} data-shown={notice !== null || undefined}>
        <span>{said.current}</span>
      </output>
    </div>
  )
}

/**
 * Where a drag began, measured from the corner of the drag surface, and the size of that surface.
 * The indicator stays there and does not follow the finger.
 */
interface Point {
  x: number
  y: number
  width: number
  height: number
}

/**
 * Each move is reckoned from the exposure at the start of the drag, not from the last step, so
 * rounding does not add up and going back to the start restores the old value. Only the pointer
 * that began the drag is heard.
 */
function useExposureDrag() {
  const service = deviceCamera()
  const [point, setPoint] = useState<Point | null>(null)
  const start = useRef<{ at: Point; exposure: number; pointer: number; moved: boolean } | null>(null)
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined)
  /** A camera that refuses is not asked again until the next drag. */
  const failed = useRef(false)
  useEffect(() => () => clearTimeout(hiding.current), [])
  const hideSoon = () => {
    clearTimeout(hiding.current)
    hiding.current = setTimeout(() => setPoint(null), shownAfterMs)
  }
  const set = (next: number) => {
    if (failed.current) return
    // Rounds to steps of 0.05: a drag of 50 px up from 0 gives 1.136, which is set as 1.15.
    service.setExposure(Math.round(next * 20) / 20).catch((error) => {
      // Several calls may be under way when the camera refuses; only the first refusal is shown.
      if (failed.current) return
      failed.current = true
      void errorPresenter().present(error)
    })
  }
  const down = (event: PointerEvent<HTMLElement>) => {
    // Two fingers want to come closer, not to change the light.
    if (!event.isPrimary) {
      // The first finger may have changed the light before the second came down, so the old
      // exposure returns. With start empty, its further moves are ignored.
      if (start.current?.moved) set(start.current.exposure)
      start.current = null
      setPoint(null)
      return
    }
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    const at = { x: event.clientX - left, y: event.clientY - top, width, height }
    // Moves keep arriving when the finger leaves the surface.
    event.currentTarget.setPointerCapture(event.pointerId)
    start.current = { at, exposure: service.exposure.value, pointer: event.pointerId, moved: false }
    failed.current = false
  }
  const move = (event: PointerEvent<HTMLElement>) => {
    const from = start.current
    if (from?.pointer !== event.pointerId) return
    const up = from.at.y - (event.clientY - event.currentTarget.getBoundingClientRect().top)
    // Counts only until the drag has begun; afterwards small distances matter too, or one could
    // not return to the start.
    if (!from.moved && Math.abs(up) < slop) return
    from.moved = true
    clearTimeout(hiding.current)
    setPoint(from.at)
    // 44 px up from 0 gives 44 / 176 * 4 = 1 stop.
    set(draggedExposure(from.exposure, up))
  }
  const up = (event: PointerEvent) => {
    if (start.current?.pointer !== event.pointerId) return
    start.current = null
    hideSoon()
  }
  const key = (event: React.KeyboardEvent<HTMLElement>) => {
    const by = { ArrowUp: 0.25, ArrowDown: -0.25 }[event.key]
    if (!by) return
    event.preventDefault()
    failed.current = false
    const { clientWidth: width, clientHeight: height } = event.currentTarget
    setPoint({ x: width / 2, y: height / 2 - 100, width, height })
    hideSoon()
    // Read from the service and not from the last render: setExposure writes it at once, so quick
    // presses add up.
    set(clamp(service.exposure.value + by, -2, 2))
  }
  return {
    point,
    handlers: { onPointerDown: down, onPointerMove: move, onPointerUp: up, onPointerCancel: up, onKeyDown: key },
  }
}

/**
 * The sun travels 176 px over the 4 stops, as far as the finger does: at exposure 0 it stands at
 * 88 px, at 1 at 44 px.
 */
function ExposureIndicator({ point: { x, y, width, height }, exposure }: { point: Point; exposure: number }) {
  // Keeps the indicator inside the frame: with a height of 480, a touch at y 400 puts its top at
  // 272. The inner Math.max keeps the upper bound from falling below the lower one in a tiny
  // frame.
  const place = {
    left: clamp(x, 20, Math.max(20, width - 20)) - 12,
    top: clamp(y, 8, Math.max(8, height - 208)),
  }
  return (
    <span className={styles.exposure} style={place} aria-hidden="true">
      <i style={{ transform: `translateY(${((2 - exposure) / 4) * 176}px)` }}>
        <AppIcon icon={funnelIcon('exposure_sun')} size={14} label="" />
      </i>
    </span>
  )
}
