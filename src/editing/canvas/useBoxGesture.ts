import { type PointerEvent, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { type Guide, sameAngle, scaledBox, snapped, snappedSize, twist, withinReach } from '@/editing/canvas/boxes'
import { useStage } from '@/editing/canvas/stage'
import type { Placement } from '@/engine/vision/visionEngine'
import type { Point } from '@/gui_widgets/images/panZoom'

/** How near a box snaps, in pixels of the screen. */
const snapReach = 6
/** A finger that moves less than this has tapped. */
const tapReach = 4

export interface BoxGestures {
  /** The box that the fingers hold, as it is now. */
  box: () => Placement
  onChange: (box: Placement) => void
  /** The person has let go. */
  onEnd?: () => void
  /** It was touched, but not moved. Places are shares of the picture's sides, and the time is that of the finger. */
  onTap?: (at: Point, ms: number) => void
  /** Of the longer side, in shares of the picture's. */
  limits?: () => { least?: number; most?: number }
  mayTurn?: boolean
  /** The first finger is beside the box: it takes a second one to do something. */
  takesTwo?: () => boolean
  /** What it snaps to beside the picture itself. */
  others?: () => readonly Placement[]
}

/** One finger moves a box, two turn and scale it, and so does a handle at its corner. */
export function useBoxGesture(gestures: BoxGestures) {
  const { box, onChange, onEnd, onTap, limits, mayTurn = true, takesTwo, others } = gestures
  const { overlay } = useStage()
  const [guides, setGuides] = useState<readonly Guide[]>([])
  const fingers = useRef(new Map<number, Point>())
  const start = useRef<{ box: Placement; places: Point[] } | null>(null)
  /**
   * The handle turns and scales the box around its middle, which then is the second finger. Here is how far the handle lies
   * from the finger, which can have met it nearly in the middle of a small box.
   */
  const byHandle = useRef<Point | null>(null)
  const touched = useRef<Point | null>(null)

  const layer = () => overlay!.getBoundingClientRect()
  const placesFrom = ({ x, y }: Placement): Point[] => {
    const all = [...fingers.current.values()]
    const [grip, finger] = [byHandle.current, all[0]]
    if (!grip || !finger) return all.slice(0, 2)
    const { left, top, width, height } = layer()
    return [
      { x: left + x * width, y: top + y * height },
      { x: finger.x + grip.x, y: finger.y + grip.y },
    ]
  }
  const restart = () => {
    const from = box()
    start.current = { box: from, places: placesFrom(from) }
  }

  const down = (event: PointerEvent, handle = false) => {
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    touched.current = fingers.current.size || handle ? null : { x: event.clientX, y: event.clientY }
    if (!fingers.current.size) byHandle.current = handle ? wayToMiddle(event) : null
    fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
    restart()
  }
  const move = (event: PointerEvent) => {
    if (!fingers.current.has(event.pointerId) || !start.current) return
    event.stopPropagation()
    if (touched.current) {
      if (Math.hypot(event.clientX - touched.current.x, event.clientY - touched.current.y) < tapReach) return
      touched.current = null
    }
    fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
    if (fingers.current.size < 2 && !byHandle.current && takesTwo?.()) return
    const { box: from, places: before } = start.current
    const now = placesFrom(from)
    const { width, height } = layer()
    const { least = 0.03, most = 10 } = limits?.() ?? {}
    const by = now.length > 1 ? twist([before[0]!, before[1]!], [now[0]!, now[1]!]) : { scale: 1, angle: 0 }
    const [one, other] = [middleOf(before), middleOf(now)]
    const moved = byHandle.current
      ? from
      : { ...from, x: from.x + (other.x - one.x) / width, y: from.y + (other.y - one.y) / height }
    const next = { ...scaledBox(moved, by.scale, least, most), angle: from.angle + (mayTurn ? by.angle : 0) }

    const shape = width / height
    const { angle } = box()
    const ground = { shape, reach: snapReach / Math.max(width, height), others: others?.(), held: guides, angle }
    const result = (byHandle.current ? snappedSize : snapped)(next, ground)
    const isNew = ({ axis, at }: Guide) => !guides.some((held) => held.axis === axis && held.at === at)
    const isCaught = result.box.angle !== next.angle && Math.abs(result.box.angle - angle) > sameAngle
    if (isCaught) platform().device.vibrate('medium')
    else if (result.guides.some(isNew)) platform().device.vibrate('light')
    setGuides(result.guides)
    onChange(withinReach(result.box, shape))
  }
  const up = (event: PointerEvent) => {
    if (!fingers.current.delete(event.pointerId)) return
    event.stopPropagation()
    if (fingers.current.size) return restart()
    byHandle.current = null
    setGuides([])
    const at = touched.current
    const { left, top, width, height } = layer()
    if (at && event.type === 'pointerup')
      onTap?.({ x: (at.x - left) / width, y: (at.y - top) / height }, event.timeStamp)
    else onEnd?.()
  }
  return {
    guides,
    down,
    /** What an element gets that was touched. */
    ends: {
      onPointerMove: move,
      onPointerUp: up,
      onPointerCancel: up,
      // Browsers take a touch to the nearest thing that listens to clicks: without this a finger in a box gets its handle.
      onClick() {},
    },
  }
}

/** From a finger to the middle of what it touches. */
function wayToMiddle({ currentTarget, clientX, clientY }: PointerEvent): Point {
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  return { x: left + width / 2 - clientX, y: top + height / 2 - clientY }
}

const middleOf = (points: readonly Point[]): Point => ({
  x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
  y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
})
