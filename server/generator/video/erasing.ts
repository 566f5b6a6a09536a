import { cropped, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import { clamp } from '@/platform/numbers'

/** So often a film is filled anew; each frame between is a mixture. Filled one by one, frames would flicker. */
const pace = 0.5
/** With a camera that stands still one filling is enough: the surroundings differ by less than this. */
const sameView = 0.015

interface Part {
  left: number
  top: number
  width: number
  height: number
}

/** What stands in the marked part of a film instead, with some of its surroundings. Plain data, since it goes to threads. */
export interface Erasing {
  part: Part
  /** How much of each pixel is replaced. */
  shares: Values
  keys: { seconds: number; picture: Picture }[]
}

export async function erasingOf(
  frameAt: (seconds: number) => Promise<Picture>,
  mask: Values,
  [from, until]: [number, number],
  avoid?: Values,
): Promise<Erasing> {
  const first = await frameAt(from)
  const { width, height } = first
  const wide = blurred(mask, width, height, Math.max(2, Math.max(width, height) / 120))
  const part = partOf(wide, width, height)
  const cut = (values: Values) => cutValues(values, width, height, part.left, part.top, part.width, part.height)
  const shares = cut(wide.map((value) => clamp(value * 6)))
  const hole = wide.map((value) => (value > 0.02 ? 1 : 0))
  const count = Math.max(1, Math.ceil((until - from) / pace))
  const keys: Erasing['keys'] = []
  let seen = first
  for (let index = 0; index <= count; index++) {
    const seconds = from + ((until - from) * index) / count
    const frame = index ? await frameAt(seconds) : first
    const before = keys.at(-1)
    if (before && changeBetween(seen, frame, wide) < sameView) {
      keys.push({ seconds, picture: before.picture })
      continue
    }
    seen = frame
    const filled = await filledIn(frame, hole, { avoid })
    keys.push({ seconds, picture: cropped(filled, part.left, part.top, part.width, part.height) })
  }
  return { part, shares, keys }
}

/** The frame with the filling of that moment, in the light that the frame has around it. */
export function erasedFrame(frame: Picture, { part, shares, keys }: Erasing, seconds: number): Picture {
  const next = Math.max(
    1,
    keys.findIndex((key) => key.seconds >= seconds),
  )
  const [one, other] = [keys[next - 1]!, keys[next] ?? keys[next - 1]!]
  const mix = other === one ? 0 : clamp((seconds - one.seconds) / (other.seconds - one.seconds))
  const { left, top, width, height } = part
  const around = shares.map((share) => (share ? 0 : 1))
  const reach = Math.max(width, height) / 6
  const weights = blurred(around, width, height, reach)
  for (const [channel, plane] of planesOf(frame).entries()) {
    const [a, b] = [planesOf(one.picture)[channel]!, planesOf(other.picture)[channel]!]
    const filling = a.map((value, at) => value + (b[at]! - value) * mix)
    const own = cutValues(plane, frame.width, frame.height, left, top, width, height)
    const light = blurred(
      own.map((value, at) => (value - filling[at]!) * around[at]!),
      width,
      height,
      reach,
    )
    for (let y = 0, at = 0; y < height; y++) {
      for (let x = 0, to = (top + y) * frame.width + left; x < width; x++, at++, to++) {
        if (!shares[at]) continue
        const value = clamp(filling[at]! + light[at]! / (weights[at]! + 0.02))
        plane[to]! += (value - plane[to]!) * shares[at]!
      }
    }
  }
  return frame
}

function partOf(wide: Values, width: number, height: number): Part {
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let at = 0; at < wide.length; at++) {
    if (wide[at]! < 0.004) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    left = Math.min(left, x)
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y + 1)
  }
  const room = Math.round(Math.max(right - left, bottom - top) / 5)
  left = Math.max(0, left - room)
  top = Math.max(0, top - room)
  return { left, top, width: Math.min(width, right + room) - left, height: Math.min(height, bottom + room) - top }
}

function changeBetween(one: Picture, other: Picture, wide: Values): number {
  let [sum, count] = [0, 1]
  for (let at = 0; at < wide.length; at += 7) {
    if (wide[at]! > 0.004) continue
    sum += Math.abs(one.red[at]! - other.red[at]!) + Math.abs(one.blue[at]! - other.blue[at]!)
    count += 2
  }
  return sum / count
}
