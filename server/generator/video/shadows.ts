import type { Film } from '@server/generator/video/film'
import type { FilmedPeople, Part } from '@server/generator/video/filmedPeople'
import { shadowOf } from '@/engine/vision/fill/shadow'
import type { Box } from '@/engine/vision/seen'

/** A shadow goes along with its thing: what is seen of it shortly before and after counts as well. */
const nearSeconds = 0.25
/** What fewer looks than this share see is a dark place that the thing passes. */
const leastSeen = 0.4

/** Adds the shadows that things cast to their masks. */
export async function withShadows(
  film: Film,
  things: FilmedPeople,
  [from, until]: Part,
  signal: AbortSignal,
): Promise<FilmedPeople> {
  const { width, height, seconds, boxes } = things
  const masks = new Uint8Array(new SharedArrayBuffer(things.masks.length))
  masks.set(things.masks)
  const size = width * height
  const maskOf = (index: number) => masks.subarray(index * size, (index + 1) * size)
  const indexes = new Map(Array.from(seconds, (second, index) => [second, index]))
  const shadows = new Map<number, Float32Array>()
  for await (const frame of film.frames(width, height, from, until)) {
    signal.throwIfAborted()
    const index = indexes.get(frame.seconds)
    if (index === undefined || !boxes[index]) continue
    const values = Float32Array.from(maskOf(index), (value) => value / 255)
    const shadow = shadowOf(frame.pixels, { width, height, values })
    if (shadow) shadows.set(index, shadow)
  }
  for (const [index, box] of boxes.entries()) {
    if (!box) continue
    const seen = new Float32Array(size)
    let looks = 0
    for (const [other, there] of boxes.entries()) {
      if (!there || Math.abs(seconds[other]! - seconds[index]!) > nearSeconds) continue
      looks++
      const shadow = shadows.get(other)
      if (shadow) addMoved(seen, shadow, width, footOf(box, there))
    }
    const mask = maskOf(index)
    for (let at = 0; at < size; at++) if (seen[at]! > leastSeen * looks) mask[at] = 255
  }
  return { ...things, masks }
}

/** How far a thing's foot has come since another moment. */
function footOf(now: Box, then: Box): { x: number; y: number } {
  const foot = ({ x, y, width, height }: Box) => ({ x: x + width / 2, y: y + height })
  const [here, there] = [foot(now), foot(then)]
  return { x: Math.round(here.x - there.x), y: Math.round(here.y - there.y) }
}

function addMoved(to: Float32Array, values: Float32Array, width: number, by: { x: number; y: number }): void {
  for (let at = 0; at < values.length; at++) {
    const x = (at % width) + by.x
    const place = at + by.y * width + by.x
    if (values[at] && x >= 0 && x < width && place >= 0 && place < to.length) to[place]! += values[at]!
  }
}
