/*
 * Turns fingers, mouse and wheel on the canvas into changes of the collage that the session shows.
 * A press notes the collage and the fingers, and later moves are reckoned from that state, so that
 * rounding and clamping do not pile up. Depending on where the press began, a move carries a
 * lifted photo, pulls a side, or changes a free frame or a photo. When the last finger leaves, the
 * session keeps the result; only then does a swap or a tap follow.
 */
import {
  cellsOf,
  fitFrameImage,
  frameIndexAt,
  offsetFor,
  placeInCell,
  placeOnCanvas,
  turned,
} from '@/gui_collage/layout/cells'
import { type Collage, withPhoto, zoomFrameImage } from '@/gui_collage/layout/collage'
import type { FreeLayout, Point } from '@/gui_collage/layout/collageLayout'
import { canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { edgeNormal, isMovable, moveFrameSide } from '@/gui_collage/layout/dividers'
import type { CollageSession } from '@/gui_collage/session/CollageSession'
import type { Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** In pixels of the screen. */
const [slop, sideReach] = [6, 15]
const longPressMs = 380
/** A pinch reaches at most so far; buttons go further. */
const [leastPinch, mostPinch] = [0.1, 4]

/** The photo that a finger carries to another frame. */
export interface Lifted {
  readonly frame: number
  readonly point: Point
}

interface Fingers {
  readonly focus: Point
  /**
   * In canvas units; 0 with a single finger, which then neither enlarges nor turns.
   */
  readonly spread: number
  readonly angle: number
}

interface Gesture {
  readonly collage: Collage
  readonly fingers: Fingers
  readonly frame: number | null
}

function measure(points: readonly Point[]): Fingers {
  // One finger stands in for both, so its spread and angle are 0. With three or more, the two that
  // have lain there longest count. An empty list would fail here, so callers register a finger
  // first.
  const [first, second = first] = points as [Point, Point?]
  const [dx, dy] = [second.x - first.x, second.y - first.y]
  return {
    focus: { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 },
    spread: Math.hypot(dx, dy),
    angle: Math.atan2(dy, dx),
  }
}

/** The pinch acts twice as strongly as the fingers, so that small frames need no large movements. */
const pinched = (share: number): number => 1 + 2 * (share - 1)

/** Moves, enlarges and turns a photo with the fingers that lie on it. */
export function pinchPhoto({ collage, fingers, frame }: Gesture, now: Fingers, focus?: Point): Collage {
  const [cell, photo] = [cellsOf(collage, collage.style.cellScale)[frame!]!, collage.photos[frame!]!]
  const spread = fingers.spread ? now.spread / fingers.spread : 1
  const turn = fingers.spread ? now.angle - fingers.angle : 0
  // Fingers at half their first distance give a factor of 0, and closer ones a negative one, which
  // the lower limit catches. A photo that buttons brought to 7 has 7 as its upper limit instead of
  // dropping to 4.
  const scale = clamp(photo.scale * pinched(spread), leastPinch, Math.max(mostPinch, photo.scale))
  const next = { ...photo, rotation: photo.rotation + turn, scale: spread === 1 ? photo.scale : scale }
  const before = fitFrameImage(cell, photo, focus)
  // Turning also changes the scale that covers the frame, so the real growth is measured: a square
  // photo in a square frame grows by about 1.41 when turned from 0 to 45 degrees.
  const enlarged = fitFrameImage(cell, next, focus).scale / before.scale
  const [from, to] = [placeInCell(collage, cell, fingers.focus), placeInCell(collage, cell, now.focus)]
  // The arm from the fingers' middle to the photo's middle turns and grows with the photo, which
  // keeps the same spot under the fingers. An arm of 10, a growth of 1.4 and fingers now at 5 put
  // the middle at 5 + 14 = 19.
  const arm = turned({ x: before.x - from.x, y: before.y - from.y }, turn)
  const place = { x: to.x + arm.x * enlarged, y: to.y + arm.y * enlarged }
  return withPhoto(collage, frame!, { ...next, offset: offsetFor(cell, next, place, focus) })
}

/** Moves, enlarges and turns a free frame. */
function pinchFrame({ collage, fingers, frame }: Gesture, now: Fingers): Collage {
  const layout = collage.layout as FreeLayout
  const old = layout.frames[frame!]!
  const { width, height } = canvasSizeFor(collage.ratio)
  const spread = fingers.spread ? now.spread / fingers.spread : 1
  const turn = fingers.spread ? now.angle - fingers.angle : 0
  const { canvasZoom } = collage.style
  // The centre counts in shares of the canvas before its zoom: 100 units on a canvas 1000 wide,
  // zoomed by 2, move it by 0.05.
  const next = {
    ...old,
    frameScale: clamp(old.frameScale * pinched(spread), 0.5, 4),
    rotation: old.rotation + turn,
    centre: {
      x: clamp(old.centre.x + (now.focus.x - fingers.focus.x) / canvasZoom / width),
      y: clamp(old.centre.y + (now.focus.y - fingers.focus.y) / canvasZoom / height),
    },
  }
  return { ...collage, layout: { ...layout, frames: layout.frames.with(frame!, next) } }
}

/** Where the movable sides of a frame stand on the canvas. */
export function movableSides(collage: Collage, frame: number): { side: number; from: Point; to: Point }[] {
  const { layout, style } = collage
  if (layout.isFree) return []
  const cell = cellsOf(collage, style.cellScale)[frame]!
  // An outline without curves has a corner for each side: the one in which the side ends.
  const corner = (side: number) => placeOnCanvas(collage, cell, cell.outline.at(side)!)
  return layout.frames[frame]!.edges.flatMap((edge, side) =>
    isMovable(layout, edge) ? [{ side, from: corner(side - 1), to: corner(side) }] : [],
  )
}

function distanceToSide({ x, y }: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  // The nearest place on the side, as a share of its length: from (0, 0) to (10, 0), the place (4,
  // 3) gives 0.4 and the distance 3. A side without length divides by 1 instead of 0.
  const along = clamp(((x - from.x) * dx + (y - from.y) * dy) / (dx * dx + dy * dy || 1))
  return Math.hypot(x - from.x - along * dx, y - from.y - along * dy)
}

/** Brings a side nearer to `distance` from where it stood. A step too far for the canvas is taken in part. */
function pullSide(collage: Collage, start: Collage, frame: number, side: number, distance: number): Collage {
  const { layout } = collage
  if (layout.isFree || start.layout.isFree) return collage
  const edge = layout.frames[frame]!.edges[side]!
  const normal = edgeNormal(edge, layout.vertices)
  const old = start.layout.vertices[start.layout.frames[frame]!.edges[side]!.vertices[0]]!
  const now = layout.vertices[edge.vertices[0]]!
  if (!normal) return collage
  // How far earlier moves of this gesture have already brought the side along its normal; only the
  // rest remains to be done.
  const done = (now.x - old.x) * normal.x + (now.y - old.y) * normal.y
  // An unchanged layout means that the step was refused, and half of it is tried: 0.06, 0.03,
  // 0.015 and so on, until it falls below 0.001.
  for (let step = distance - done; Math.abs(step) >= 0.001; step /= 2) {
    const next = moveFrameSide(layout, frame, side, step)
    if (next !== layout) return { ...collage, layout: next }
  }
  return collage
}

/** A tap chooses a frame, or gives it the photo that waits to be swapped. */
export function tapFrame(session: CollageSession, frame: number | null): void {
  const source = session.swapSource.value
  if (source !== null && frame !== null) session.swap(source, frame)
  else session.selected.value = frame === session.selected.value ? null : frame
}

interface Surface {
  /** Takes the touches. */
  readonly element: HTMLElement
  /** The place of the canvas on the screen. */
  readonly bounds: () => DOMRect
  readonly lift: (lifted: Lifted | null) => void
}

/** Follows fingers and mouse on the canvas and around it. */
export function followGestures(session: CollageSession, { element, bounds, lift }: Surface): Stop {
  // Places in canvas units, in the order of touching. Setting a known finger again keeps its rank
  // in a Map, so `measure` sees the same pair on each move.
  const down = new Map<number, Point>()
  let gesture: Gesture | null = null
  let side: number | null = null
  let lifted: Lifted | null = null
  // Also true after a second finger or a long press, so that letting go is no tap.
  let moved = false
  let timer = 0
  /** What the gesture began with. */
  let kept = session.kept

  const unit = () => bounds().width / canvasSizeFor(session.shown.value.ratio).width
  const placeOf = ({ clientX, clientY }: MouseEvent): Point => {
    const { left, top } = bounds()
    return { x: (clientX - left) / unit(), y: (clientY - top) / unit() }
  }
  const begin = (frame: number | null) => {
    kept = session.kept
    gesture = { collage: session.shown.value, fingers: measure([...down.values()]), frame }
  }
  const carry = (next: Lifted | null) => {
    lifted = next
    lift(next)
  }
  const end = () => {
    clearTimeout(timer)
    gesture = null
    side = null
    carry(null)
    session.keep()
  }

  const onDown = (event: PointerEvent) => {
    if (event.button > 0 || (event.target as Element).closest('button')) return
    element.setPointerCapture(event.pointerId)
    const place = placeOf(event)
    down.set(event.pointerId, place)
    clearTimeout(timer)
    const { value: collage } = session.shown
    if (down.size > 1) {
      moved = true
      // A second finger joins the first one's frame.
      if (side === null && !lifted) begin(gesture?.frame ?? frameIndexAt(collage, place))
      return
    }
    moved = false
    const chosen = session.selected.value
    const near = chosen === null ? [] : movableSides(collage, chosen)
    const reach = sideReach / unit()
    const nearest = near.toSorted(
      (a, b) => distanceToSide(place, a.from, a.to) - distanceToSide(place, b.from, b.to),
    )[0]
    // A side of the chosen frame goes before the frame under the finger, which may be a neighbour;
    // the gesture then belongs to the chosen frame.
    side = nearest && distanceToSide(place, nearest.from, nearest.to) <= reach ? nearest.side : null
    const frame = frameIndexAt(collage, place)
    begin(side === null ? frame : chosen)
    // Both stages share `timer`, so one `clearTimeout` stops whichever is pending.
    if (side === null && frame !== null && !collage.layout.isFree)
      timer = window.setTimeout(() => {
        // After a busy moment the movements that wait come first: then it was no long press.
        timer = window.setTimeout(() => {
          moved = true
          carry({ frame, point: place })
        }, 40)
      }, longPressMs)
  }

  const onMove = (event: PointerEvent) => {
    if (!down.has(event.pointerId) || !gesture) return
    // An edited photo has come meanwhile, and stays.
    if (kept !== session.kept) begin(gesture.frame)
    const place = placeOf(event)
    down.set(event.pointerId, place)
    const now = measure([...down.values()])
    const { focus } = gesture.fingers
    if (!moved && Math.hypot(now.focus.x - focus.x, now.focus.y - focus.y) * unit() < slop) return
    if (!moved) {
      moved = true
      clearTimeout(timer)
      // From here on, so that nothing jumps.
      begin(gesture.frame)
    }
    const { frame, collage } = gesture
    if (lifted) carry({ ...lifted, point: place })
    else if (frame === null) return
    else if (side !== null) {
      const { layout, ratio, style } = collage
      const normal = !layout.isFree && edgeNormal(layout.frames[frame]!.edges[side]!, layout.vertices)
      if (!normal) return
      const { width, height } = canvasSizeFor(ratio)
      const by = { x: (now.focus.x - focus.x) / width, y: (now.focus.y - focus.y) / height }
      const distance = (by.x * normal.x + by.y * normal.y) / style.canvasZoom
      session.show(pullSide(session.shown.value, collage, frame, side, distance))
    } else if (collage.layout.isFree && collage.photos[frame]!.scale <= 1.5) {
      // Up to a photo scale of 1.5 the fingers move the free frame; beyond that they move the
      // photo within it.
      if (session.selected.value !== frame) session.selected.value = null
      session.show(pinchFrame(gesture, now))
    } else session.show(pinchPhoto(gesture, now, session.pictures.focus[collage.photos[frame]!.file]))
  }

  const onUp = (event: PointerEvent) => {
    if (!down.delete(event.pointerId)) return
    // The finger that stays starts anew from where it lies, so that losing the other one causes no
    // jump.
    if (down.size) return begin(gesture?.frame ?? null)
    const place = placeOf(event)
    const frame = frameIndexAt(session.shown.value, place)
    // Read before `end`, which clears `lifted`. A cancelled pointer neither swaps nor taps, though
    // `end` still keeps what is shown.
    const [source, tapped] = [lifted, !moved && event.type === 'pointerup']
    end()
    if (source && frame !== null && event.type === 'pointerup') session.swap(source.frame, frame)
    else if (tapped) tapFrame(session, frame)
  }

  const onWheel = (event: WheelEvent) => {
    const frame = frameIndexAt(session.shown.value, placeOf(event))
    if (frame === null) return
    event.preventDefault()
    // Equal turns back and forth cancel out within the limits of the scale: a `deltaY` of -100
    // gives a factor of 1.22, and 100 gives 0.82.
    session.show(zoomFrameImage(Math.exp(-event.deltaY / 500))(session.shown.value, frame))
    session.keepSoon()
  }

  const listeners = new AbortController()
  const { signal } = listeners
  element.addEventListener('pointerdown', onDown, { signal })
  element.addEventListener('pointermove', onMove, { signal })
  element.addEventListener('pointerup', onUp, { signal })
  element.addEventListener('pointercancel', onUp, { signal })
  // Without `passive: false` the browser could ignore `preventDefault` and scroll the page.
  element.addEventListener('wheel', onWheel, { signal, passive: false })
  // A long press lifts the photo and opens no menu.
  element.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
  return () => {
    // A pending long press would otherwise still call `lift` after the stop.
    clearTimeout(timer)
    listeners.abort()
  }
}
