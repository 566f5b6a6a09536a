/** The few parts of a vector animation that ours are made of. Colours as in a style sheet, times in frames of 60 a second. */
export type Shape = Record<string, unknown>

type Value = number | readonly number[]
/** One value, or the values at several frames. */
type Track<T extends Value = Value> = T | { readonly [frame: number]: T }

const rgba = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255).concat(1)

function track(value: Track): Shape {
  if (typeof value === 'number' || Array.isArray(value)) return { a: 0, k: value }
  const keys = Object.entries(value as Record<string, Value>)
  // A whole turn goes on evenly, everything else starts and stops softly.
  const whole = keys.length === 2 && keys.every(([, at]) => typeof at === 'number' && at % 360 === 0)
  const bend = whole
    ? { i: { x: [1], y: [1] }, o: { x: [0], y: [0] } }
    : { i: { x: [0.5], y: [1] }, o: { x: [0.5], y: [0] } }
  return {
    a: 1,
    k: keys.map(([frame, at], index) => ({
      ...{ t: Number(frame), s: typeof at === 'number' ? [at] : at },
      ...(index < keys.length - 1 ? bend : {}),
    })),
  }
}

interface Move {
  at?: Track<readonly number[]>
  size?: Track<readonly number[]>
  turn?: Track<number>
  opacity?: Track<number>
  anchor?: readonly [number, number]
}

const placed = ({ at = [0, 0], size = [100, 100], turn = 0, opacity = 100, anchor = [0, 0] }: Move): Shape => ({
  ...{ p: track(at), s: track(size), r: track(turn), o: track(opacity), a: track(anchor) },
})

export const fill = (color: string, opacity: Track<number> = 100): Shape => ({
  ty: 'fl',
  c: track(rgba(color)),
  o: track(opacity),
  r: 1,
})
export const stroke = (color: string, width: Track<number>, opacity: Track<number> = 100): Shape => ({
  ty: 'st',
  c: track(rgba(color)),
  o: track(opacity),
  w: track(width),
  lc: 2,
  lj: 2,
})
/** Shows the part of a line from `start` to `end`, in hundredths. */
export const part = (start: Track<number>, end: Track<number>, offset: Track<number> = 0): Shape => ({
  ty: 'tm',
  s: track(start),
  e: track(end),
  o: track(offset),
  m: 1,
})

export const disc = (x: number, y: number, size: number, high = size): Shape => ({
  ty: 'el',
  p: track([x, y]),
  s: track([size, high]),
})
export const box = (x: number, y: number, width: number, height: number, round = 0): Shape => ({
  ty: 'rc',
  p: track([x, y]),
  s: track([width, height]),
  r: track(round),
})

/** A line through points; each may carry its two handles: [x, y, inX, inY, outX, outY]. */
export function path(points: readonly (readonly number[])[], closed = false): Shape {
  return {
    ty: 'sh',
    ks: track_([
      points.map(([x, y]) => [x, y]),
      points.map(([, , x = 0, y = 0]) => [x, y]),
      points.map(([, , , , x = 0, y = 0]) => [x, y]),
      closed,
    ]),
  }
}
const track_ = ([v, i, o, c]: readonly unknown[]): Shape => ({ a: 0, k: { v, i, o, c } })

export const together = (shapes: readonly Shape[], move: Move = {}): Shape => ({
  ty: 'gr',
  it: [...shapes, { ty: 'tr', ...placed(move) }],
})

export interface Layer extends Move {
  shapes: readonly Shape[]
}

/** Layers from front to back. */
export const animation = (width: number, height: number, frames: number, layers: readonly Layer[]) => ({
  ...{ v: '5.7.0', fr: 60, ip: 0, op: frames, w: width, h: height, nm: '', ddd: 0, assets: [] },
  layers: layers.map(({ shapes, ...move }, index) => ({
    ...{ ddd: 0, ind: index + 1, ty: 4, nm: '', sr: 1, ao: 0, ip: 0, op: frames, st: 0, bm: 0 },
    ks: placed(move),
    shapes: [together(shapes)],
  })),
})
