/*
 * Shows content or a picture and turns pointer and wheel input into a scale and a position held by
 * a controller. Both sizes must be known before gestures work: the view is measured, the picture
 * reports its size on load, and together they give the scale bounds. An effect then hands these to
 * the gesture code, which writes the controller's value; a listener draws each value straight into
 * the element's transform. The zoom state lives in a ref, so it outlasts every new start of the
 * gesture code. Animations write to the same controller, so new input stops them first.
 */
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import styles from '@/gui_widgets/images/PanZoomView.module.css'
import {
  clampPosition,
  clampScale,
  PanZoomController,
  type PanZoomValue,
  type Point,
  type ScaleSetting,
  type Size,
  type Strokes,
  scaleBounds,
  scaleOfState,
  stateAfterDoubleTap,
  type ZoomScaleState,
} from '@/gui_widgets/images/panZoom'

interface PanZoomViewProps {
  /** What is zoomed, as large as the view; or `image`. */
  children?: ReactNode
  /** Width over height of the picture that the children show as large as it fits: its edges stay out of the view. */
  shape?: number
  /** Address of a picture that is zoomed in its own size. */
  image?: string
  label?: string
  minScale?: ScaleSetting
  maxScale?: ScaleSetting
  controller?: PanZoomController
  disabled?: boolean
  onTapUp?: () => void
  className?: string
}

/**
 * Pixels per second that the last finger needs for a throw; the lengths below are in pixels, the
 * times in milliseconds.
 */
const throwSpeed = 400
const throwLength = 100
const tapMs = 250
const tapReach = 10
const doubleTapMs = 300

/**
 * A picture or any content that two fingers, the wheel or a double tap zoom and move. What lies in an element with the
 * attribute `data-own-touches` and takes touches keeps them to itself.
 */
export function PanZoomView(props: PanZoomViewProps) {
  const {
    children,
    shape,
    image,
    label,
    minScale = 'contained',
    maxScale = Number.POSITIVE_INFINITY,
    className = '',
  } = props
  // The initializer runs once, so the view keeps one controller of its own over all renders; a
  // controller from the props goes before it.
  const [own] = useState(() => new PanZoomController())
  const controller = props.controller ?? own
  const view = useRef<HTMLDivElement>(null)
  const child = useRef<HTMLElement>(null)
  const [viewSize, setViewSize] = useState<Size>()
  const [imageSize, setImageSize] = useState<Size>()
  // Undefined until the view is measured or the picture has loaded. The memo keeps the same object
  // between renders, as a new one would restart the gesture effect and drop the fingers that are
  // down.
  const childSize = useMemo(
    () => (image === undefined ? viewSize && fitted(viewSize, shape) : imageSize),
    [image, viewSize, shape, imageSize],
  )
  const state = useRef<ZoomScaleState>('initial')
  // Lets the gesture handlers read the current `disabled` and `onTapUp` without being attached
  // anew when these props change.
  const latest = useRef(props)
  latest.current = props

  useLayoutEffect(() => {
    const element = view.current!
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element
      // An unchanged size returns the old object, so nothing renders and the gestures go on.
      setViewSize((old) => (old?.width === width && old.height === height ? old : { width, height }))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  // Drawn without React: a gesture changes the value sixty times a second.
  useLayoutEffect(() => {
    const draw = ({ position, scale }: PanZoomValue) => {
      // Transforms apply from right to left: the scale comes first and the position last, so the
      // position stays in pixels of the view whatever the scale.
      const centre = image === undefined ? '' : 'translate(-50%, -50%) '
      if (child.current)
        child.current.style.transform = `translate(${position.x}px, ${position.y}px) ${centre}scale(${scale})`
    }
    // Draws the present value at once, so that the element is right before the first change.
    draw(controller.value)
    return controller.listen(draw)
  }, [controller, image])

  useEffect(() => {
    // A size of zero would make the scales infinite or NaN.
    if (!view.current || !viewSize?.width || !viewSize.height || !childSize?.width || !childSize.height) return
    const bounds = scaleBounds(childSize, viewSize, minScale, maxScale)
    // Code outside may have zoomed in, too.
    const set = image === undefined && controller.value.scale > bounds.contained && state.current === 'initial'
    const kept = set || state.current === 'zoomedIn' || state.current === 'zoomedOut'
    const scale = kept ? controller.value.scale : scaleOfState(state.current, bounds)
    // After a change of size, a zoomed picture keeps its scale and any other takes the scale of
    // its state; the position is clamped to the new sizes in both cases.
    controller.value = { scale, position: clampPosition(controller.value.position, scale, childSize, viewSize) }
    return followGestures({ element: view.current, controller, state, bounds, childSize, viewSize, latest })
  }, [controller, viewSize, childSize, minScale, maxScale, image])

  return (
    <div ref={view} className={`${styles.view} ${className}`}>
      {image === undefined ? (
        <div ref={child as React.RefObject<HTMLDivElement>} className={styles.child}>
          {children}
        </div>
      ) : (
        <img
          ref={child as React.RefObject<HTMLImageElement>}
          className={styles.image}
          src={image}
          alt={label ?? ''}
          draggable={false}
          style={{ visibility: imageSize ? undefined : 'hidden' }}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
            setImageSize({ width, height })
          }
          onError={() => setImageSize(undefined)}
        />
      )}
    </div>
  )
}

/**
 * Shape 2 in a view of 400 by 800 gives 400 by 200. Without a shape the view's own ratio is taken,
 * so the result is the whole view.
 */
const fitted = ({ width, height }: Size, shape = width / height): Size => ({
  width: Math.min(width, height * shape),
  height: Math.min(height, width / shape),
})

interface GestureSetting {
  element: HTMLElement
  controller: PanZoomController
  state: React.RefObject<ZoomScaleState>
  bounds: ReturnType<typeof scaleBounds>
  childSize: Size
  viewSize: Size
  latest: React.RefObject<PanZoomViewProps>
}

function followGestures({ element, controller, state, bounds, childSize, viewSize, latest }: GestureSetting) {
  // Holds just the pointers that `onDown` accepted, by id and measured from the middle of the
  // view; moves and lifts of others are ignored.
  const fingers = new Map<number, Point>()
  const clamp = (position: Point, scale: number) => clampPosition(position, scale, childSize, viewSize)
  let stopMoving = () => {}
  /** Where the gesture stood when a finger was last put down or lifted. */
  let start = { focus: { x: 0, y: 0 }, spread: 0, value: controller.value }
  let speed: Point = { x: 0, y: 0 }
  let last = { time: 0, focus: { x: 0, y: 0 } }
  let pressed: { time: number; at: Point; alone: boolean } | null = null
  let lastTapTime = Number.NEGATIVE_INFINITY
  let firstScale = 1
  /** Gets the movements of the first finger until a second one comes. */
  let stroke: Strokes | null = null

  /** Middle of the fingers, from the middle of the view, and their mean distance from it. */
  const measure = () => {
    // Needs at least one finger, else it divides by zero. Fingers at x -100 and 100 give focus 0
    // and spread 100; one finger has spread 0.
    const points = [...fingers.values()]
    const focus = {
      x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
      y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
    }
    const spread = points.reduce((sum, { x, y }) => sum + Math.hypot(x - focus.x, y - focus.y), 0) / points.length
    return { focus, spread }
  }
  const place = (event: { clientX: number; clientY: number }): Point => {
    const box = element.getBoundingClientRect()
    return { x: event.clientX - box.left - box.width / 2, y: event.clientY - box.top - box.height / 2 }
  }
  const noteZoom = (before: number, scale: number) => {
    // A step that begins at the contained scale still counts as 'initial'; steps from any other
    // scale are judged by where they lead.
    state.current = before === bounds.contained ? 'initial' : scale > bounds.contained ? 'zoomedIn' : 'zoomedOut'
  }
  const moveTo = (target: PanZoomValue, arrived = () => {}) => {
    stopMoving()
    const from = controller.value
    stopMoving = spring((share) => {
      const between = (a: number, b: number) => a + (b - a) * share
      controller.value = {
        scale: between(from.scale, target.scale),
        position: { x: between(from.position.x, target.position.x), y: between(from.position.y, target.position.y) },
      }
    }, arrived)
  }
  const restart = () => {
    // A finger more or less shifts focus and spread at a stroke; measuring from here on keeps the
    // picture from jumping.
    if (fingers.size) start = { ...measure(), value: controller.value }
  }

  const onDown = (event: PointerEvent) => {
    if (latest.current.disabled || event.button > 0) return
    if ((event.target as Element).closest('[data-own-touches]')) return
    stopMoving()
    // Moves and the lift keep coming here even when the finger leaves the element.
    element.setPointerCapture(event.pointerId)
    fingers.set(event.pointerId, place(event))
    // A second finger sets `alone` to false, so the end of a pinch does not pass for a tap.
    pressed = { time: event.timeStamp, at: place(event), alone: fingers.size === 1 }
    restart()
    last = { time: event.timeStamp, focus: start.focus }
    speed = { x: 0, y: 0 }
    if (fingers.size === 1) {
      firstScale = controller.value.scale
      stroke = controller.strokes
      stroke?.begin(event)
    } else {
      // The stroke stays null until all fingers are up, so the finger left after a pinch moves the
      // picture and does not draw.
      stroke?.cancel()
      stroke = null
    }
  }
  const onMove = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return
    fingers.set(event.pointerId, place(event))
    if (stroke) return stroke.move(event)
    const { focus, spread } = measure()
    const seconds = (event.timeStamp - last.time) / 1000
    if (seconds > 0) speed = { x: (focus.x - last.focus.x) / seconds, y: (focus.y - last.focus.y) / seconds }
    last = { time: event.timeStamp, focus }
    const spreadBy = fingers.size > 1 && start.spread > 0 ? spread / start.spread : 1
    const before = controller.value.scale
    const scale = start.value.scale * spreadBy
    // Keeps the same point of the picture under the fingers. With focus 50, position 10 and a
    // doubled spread, the point 40 from the picture's middle is then 80 from it: 50 - 40 * 2 =
    // -30.
    const position = {
      x: focus.x - (start.focus.x - start.value.position.x) * spreadBy,
      y: focus.y - (start.focus.y - start.value.position.y) * spreadBy,
    }
    // The scale may leave its bounds while fingers are down; `onUp` brings it back.
    controller.value = { scale, position: clamp(position, scale) }
    if (fingers.size > 1) noteZoom(before, scale)
  }
  const onUp = (event: PointerEvent) => {
    const at = fingers.get(event.pointerId)
    if (!at) return
    fingers.delete(event.pointerId)
    if (fingers.size) return restart()
    // A finger that draws ends here, so it causes no tap, double tap or throw.
    if (stroke) {
      if (event.type === 'pointerup') stroke.end()
      else stroke.cancel()
      stroke = null
      return
    }
    if (event.type === 'pointerup' && pressed?.alone && event.timeStamp - pressed.time < tapMs) {
      if (Math.hypot(at.x - pressed.at.x, at.y - pressed.at.y) < tapReach) {
        // Called for both taps of a double tap, as the first does not wait for a second.
        latest.current.onTapUp?.()
        if (event.timeStamp - lastTapTime < doubleTapMs) return doubleTap()
        lastTapTime = event.timeStamp
      }
    }
    const { scale, position } = controller.value
    const allowed = clampScale(scale, bounds)
    if (allowed !== scale) {
      // Shrinks the offset with the scale, so the same point stays in the middle of the view: from
      // scale 4 to 2, an offset of 100 becomes 50.
      const shrunk = { x: (position.x * allowed) / scale, y: (position.y * allowed) / scale }
      moveTo({ scale: allowed, position: clamp(shrunk, allowed) }, settle)
      return
    }
    const pace = Math.hypot(speed.x, speed.y)
    // No throw after a zoom. Speed (300, 400) has pace 500 and throws by (60, 80), as far as the
    // edges allow.
    if (scale !== firstScale || pace < throwSpeed) return
    const thrown = {
      x: position.x + (speed.x / pace) * throwLength,
      y: position.y + (speed.y / pace) * throwLength,
    }
    moveTo({ scale, position: clamp(thrown, scale) })
  }
  const settle = () => {
    if (controller.value.scale === bounds.contained) state.current = 'initial'
  }
  const doubleTap = () => {
    // Forgets the tap, so a third quick one begins a new pair.
    lastTapTime = Number.NEGATIVE_INFINITY
    const next = stateAfterDoubleTap(state.current, controller.value.scale, bounds)
    if (next === state.current) return
    state.current = next
    moveTo({ scale: scaleOfState(next, bounds), position: { x: 0, y: 0 } }, settle)
  }
  const onWheel = (event: WheelEvent) => {
    if (latest.current.disabled) return
    event.preventDefault()
    stopMoving()
    const { scale: before, position } = controller.value
    // The exponent makes equal turns back and forth cancel out: a delta of 100 multiplies by about
    // 0.78, -100 by about 1.28. With ctrl, which browsers also set for a trackpad pinch, the
    // exponent is four times as large.
    const scale = clampScale(before * Math.exp(-event.deltaY / (event.ctrlKey ? 100 : 400)), bounds)
    const at = place(event)
    const by = scale / before
    controller.value = {
      scale,
      position: clamp({ x: at.x - (at.x - position.x) * by, y: at.y - (at.y - position.y) * by }, scale),
    }
    // NaN equals nothing, so a wheel step that changed the scale is never taken for 'initial'.
    noteZoom(before === scale ? before : Number.NaN, scale)
  }

  element.addEventListener('pointerdown', onDown)
  element.addEventListener('pointermove', onMove)
  element.addEventListener('pointerup', onUp)
  element.addEventListener('pointercancel', onUp)
  // `preventDefault` works only in a listener that is not passive.
  element.addEventListener('wheel', onWheel, { passive: false })
  return () => {
    // An animation left running would go on writing values made for the old sizes.
    stopMoving()
    stroke?.cancel()
    element.removeEventListener('pointerdown', onDown)
    element.removeEventListener('pointermove', onMove)
    element.removeEventListener('pointerup', onUp)
    element.removeEventListener('pointercancel', onUp)
    element.removeEventListener('wheel', onWheel)
  }
}

/** Runs from 0 to 1 as a thrown thing comes to rest, in about a third of a second. */
function spring(step: (share: number) => void, arrived: () => void): () => void {
  const stiffness = Math.sqrt(500)
  const firstSpeed = 0.4
  const begin = performance.now()
  let frame = requestAnimationFrame(function next(now) {
    // A frame's time can lie slightly before `begin`, hence the floor of 0.
    const seconds = Math.max(0, now - begin) / 1000
    // The part of the way still to go: 1 at the start, about 0.34 after a tenth of a second.
    const left = Math.exp(-stiffness * seconds) * (1 + (stiffness - firstSpeed) * seconds)
    if (left > 0.001) {
      step(1 - left)
      frame = requestAnimationFrame(next)
    } else {
      // Lands on the target before `arrived` reads the value; a cancelled run never calls it.
      step(1)
      arrived()
    }
  })
  return () => cancelAnimationFrame(frame)
}
