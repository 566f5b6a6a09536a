import { ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}

/** Where the picture stands: its middle measured from the middle of the view, and its scale. */
export interface PanZoomValue {
  position: Point
  scale: number
}

/** Draws with one finger, or with the mouse, instead of moving the picture. */
export interface Strokes {
  begin(event: PointerEvent): void
  move(event: PointerEvent): void
  end(): void
  /** A second finger came to zoom: what was begun was none. */
  cancel(): void
}

/** The state of one view. Code outside may set it; the view follows. */
export class PanZoomController extends ValueNotifier<PanZoomValue> {
  /** Who gets the movements of one finger; without it they move the picture. Two fingers always zoom. */
  strokes: Strokes | null = null

  constructor() {
    super({ position: { x: 0, y: 0 }, scale: 1 })
  }
}

export type ZoomScaleState = 'initial' | 'covering' | 'originalSize' | 'zoomedIn' | 'zoomedOut'

/** 1 is the picture's own size; "contained" shows all of it, "covered" fills the view with it. */
export type ScaleSetting = number | 'contained' | 'covered'

export interface ScaleBounds {
  min: number
  max: number
  contained: number
  covered: number
}

export function scaleBounds(child: Size, view: Size, min: ScaleSetting, max: ScaleSetting): ScaleBounds {
  const across = view.width / child.width
  const down = view.height / child.height
  const contained = Math.min(across, down)
  const covered = Math.max(across, down)
  const scaleOf = (setting: ScaleSetting) =>
    setting === 'contained' ? contained : setting === 'covered' ? covered : setting
  const lowest = scaleOf(min)
  return { min: lowest, max: Math.max(lowest, scaleOf(max)), contained, covered }
}

export const clampScale = (scale: number, { min, max }: ScaleBounds) => clamp(scale, min, max)

export function scaleOfState(state: ZoomScaleState, bounds: ScaleBounds): number {
  const scale = state === 'covering' ? bounds.covered : state === 'originalSize' ? 1 : bounds.contained
  return clampScale(scale, bounds)
}

/** Keeps the picture's edges out of the view; a picture that is smaller than the view stays in its middle. */
export function clampPosition(position: Point, scale: number, child: Size, view: Size): Point {
  const along = (value: number, size: number, room: number) => {
    const reach = Math.max(0, (size * scale - room) / 2)
    return clamp(value, -reach, reach) + 0
  }
  return { x: along(position.x, child.width, view.width), y: along(position.y, child.height, view.height) }
}

const afterDoubleTap: Record<ZoomScaleState, ZoomScaleState> = {
  initial: 'covering',
  covering: 'originalSize',
  originalSize: 'initial',
  zoomedIn: 'initial',
  zoomedOut: 'initial',
}

/** Where a double tap leads: the next state of the round that changes the scale, else the same state. */
export function stateAfterDoubleTap(state: ZoomScaleState, scale: number, bounds: ScaleBounds): ZoomScaleState {
  let next = afterDoubleTap[state]
  for (let step = 0; step < 3; step++) {
    if (next === state) break
    if (Math.abs(scaleOfState(next, bounds) - scale) > 1e-6) return next
    next = afterDoubleTap[next]
  }
  return state
}
