import { platform } from '@/app/environment'
import { find } from '@/gui_editor_video/film/timeline'
import { type Drag, type Edge, moving, ordering, trimming } from '@/gui_editor_video/timeline/drags'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import type { Point } from '@/gui_widgets/images/panZoom'
import type { Stop } from '@/platform/notifier'

/** A finger that rests so long on a tile lifts it. */
const holdMs = 350
/** Less is no movement. */
const slop = 8
const mouseSlop = 4
/** A finger that was still for so long before it left throws nothing. */
const stillMs = 60
/** A wheel that was still for so long has come to its end. */
const wheelMs = 200

/** What a tile and the ends of the chosen one tell of themselves, as attributes of their elements. */
export const itemMark = 'data-item'
export const edgeMark = 'data-edge'

/** All that fingers, mouse and wheel do on the timeline. Taps come as clicks of what they meet. */
export function followFingers(root: HTMLElement, view: TimelineView): Stop {
  const { session } = view
  const fingers = new Map<number, Point>()
  let first = { at: { x: 0, y: 0 }, target: root as Element, isMouse: false }
  /** What the fingers do; null while that is not clear. */
  let doing: 'drag' | 'scrub' | 'rows' | 'zoom' | null = null
  let drag: Drag | null = null
  /** The item that it holds. */
  let held: string | null = null
  let holding: ReturnType<typeof setTimeout> | undefined
  let zooming: ReturnType<typeof setTimeout> | undefined
  let isClick = true
  let scrubbed = { from: 0, speed: 0, x: 0, time: 0 }
  let pinch = { second: 0, zoom: 0, spread: 1, x: 0 }

  /** Where the timeline begins on the page. Asked for with each movement, it would lay the page out once more. */
  let corner: Pick<DOMRect, 'left' | 'top'> = { left: 0, top: 0 }
  const place = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX - corner.left, y: clientY - corner.top })
  const take = (what: typeof doing, pointer: number) => {
    clearTimeout(holding)
    doing = what
    isClick = false
    root.setPointerCapture(pointer)
  }
  const spread = () => {
    const [a, b] = [...fingers.values()] as [Point, Point]
    return { x: (a.x + b.x) / 2, spread: Math.max(20, Math.hypot(a.x - b.x, a.y - b.y)) }
  }

  /** The tile under the finger comes along from now on, where it can be moved. */
  const lift = (pointer: number) => {
    const id = first.target.closest(`[${itemMark}]`)?.getAttribute(itemMark) ?? null
    const found = find(session.shown.value, id)
    if (!id || !found || found.item.captionCues || view.isWorking) return false
    if (found.list === 'videoClips' && session.shown.value.videoClips.length < 2) return false
    view.hold()
    platform().device.vibrate('medium')
    if (found.list !== 'videoClips') session.selected.value = id
    held = id
    drag = found.list === 'videoClips' ? ordering(view, id, first.at.x) : moving(view, id)
    take('drag', pointer)
    return true
  }

  const down = (event: PointerEvent) => {
    if (event.button > 0 || fingers.size > 1 || doing === 'drag') return
    view.rest()
    corner = root.getBoundingClientRect()
    fingers.set(event.pointerId, place(event))
    if (fingers.size === 2) {
      const { x, spread: wide } = spread()
      pinch = { second: view.secondAt(x), zoom: session.zoom.value, spread: wide, x }
      for (const pointer of fingers.keys()) take('zoom', pointer)
      return
    }
    isClick = true
    doing = null
    const target = event.target as Element
    first = { at: place(event), target, isMouse: event.pointerType === 'mouse' }
    const edge = target.closest(`[${edgeMark}]`)?.getAttribute(edgeMark)
    const chosen = session.selected.value
    if (edge && chosen && !view.isWorking) {
      view.hold()
      held = chosen
      drag = trimming(view, chosen, edge as Edge)
      take('drag', event.pointerId)
    } else if (!first.isMouse) holding = setTimeout(() => lift(event.pointerId), holdMs)
  }

  const move = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return
    const at = place(event)
    fingers.set(event.pointerId, at)
    const by = { x: at.x - first.at.x, y: at.y - first.at.y }
    if (!doing) {
      if (Math.hypot(by.x, by.y) < (first.isMouse ? mouseSlop : slop)) return
      if (!(first.isMouse && lift(event.pointerId))) {
        take(Math.abs(by.y) > Math.abs(by.x) && view.mostUp > 0 ? 'rows' : 'scrub', event.pointerId)
        first = { ...first, at }
        scrubbed = { from: view.middle, speed: 0, x: at.x, time: event.timeStamp }
        return
      }
    }
    if (doing === 'drag') drag?.move(by, at.x)
    else if (doing === 'zoom' && fingers.size === 2) {
      const { x, spread: wide } = spread()
      pinch.x = x
      view.zoomTo((pinch.zoom * wide) / pinch.spread, pinch.second, x)
    } else if (doing === 'rows') {
      view.pushUp(first.at.y - at.y)
      first = { ...first, at }
    } else if (doing === 'scrub') {
      const ms = event.timeStamp - scrubbed.time
      const speed = ms > 0 ? (scrubbed.x - at.x) / ms : scrubbed.speed
      scrubbed = { ...scrubbed, speed: scrubbed.speed * 0.4 + speed * 0.6, x: at.x, time: event.timeStamp }
      view.scrub(scrubbed.from - by.x / session.zoom.value)
    }
  }

  const up = (event: PointerEvent) => {
    if (!fingers.delete(event.pointerId)) return
    clearTimeout(holding)
    if (doing === 'drag') {
      if (event.type === 'pointerup') drag?.end()
      else drag?.cancel()
      drag = null
    } else if (doing === 'zoom' && fingers.size === 1) view.endZoom(pinch.second, pinch.x)
    else if (doing === 'scrub' && event.type === 'pointerup' && event.timeStamp - scrubbed.time < stillMs)
      view.throw(scrubbed.speed)
    // The finger that is left after a zoom does nothing any more.
    if (doing !== 'zoom' || !fingers.size) doing = null
  }

  const wheel = (event: WheelEvent) => {
    event.preventDefault()
    corner = root.getBoundingClientRect()
    const { x, y } = place(event)
    view.rest()
    clearTimeout(zooming)
    if (event.ctrlKey || event.metaKey) {
      const second = view.secondAt(x)
      zooming = setTimeout(() => view.endZoom(second, x), wheelMs)
      return view.zoomTo(session.zoom.value * Math.exp(-event.deltaY / 200), second, x)
    }
    const isSideways = event.shiftKey || Math.abs(event.deltaX) > Math.abs(event.deltaY)
    // Where no rows can move it takes the film along.
    if (isSideways || view.mostUp === 0 || y < view.rowsFrom)
      view.scrub(view.middle + (event.deltaX + event.deltaY) / session.zoom.value)
    else view.pushUp(event.deltaY)
  }

  /** The end of a drag is no tap. */
  const click = (event: MouseEvent) => {
    if (!isClick && event.detail > 0) event.stopPropagation()
  }
  /** An undo may take away what a finger holds. */
  const stopLooking = session.changes.listen(() => {
    if (!drag || find(session.kept, held)) return
    drag.cancel()
    drag = null
  })
  const ending = new AbortController()
  const on = <K extends keyof HTMLElementEventMap>(types: K[], listener: (event: HTMLElementEventMap[K]) => void) => {
    for (const type of types) root.addEventListener(type, listener, { passive: false, signal: ending.signal })
  }
  on(['pointerdown'], down)
  on(['pointermove'], move)
  on(['pointerup', 'pointercancel'], up)
  on(['wheel'], wheel)
  // A finger that holds something wants no menu, and a mouse no focus that would keep the keys.
  on(['contextmenu', 'mousedown'], (event) => event.preventDefault())
  root.addEventListener('click', click, { capture: true, signal: ending.signal })
  return () => {
    clearTimeout(holding)
    clearTimeout(zooming)
    stopLooking()
    drag?.cancel()
    ending.abort()
  }
}
