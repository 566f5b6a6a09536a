import { type FilmedPeople, maskAt } from '@server/generator/video/filmedPeople'
import { resized } from '@/engine/vision/sampling'
import { colourWindows, fittedMask, planesOf, stretched } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** Edges are fitted on at most so many pixels around the subject, and the fit is then applied to every pixel. */
const mostFitted = 230_000
/** How far a coarse edge may lie from the real one, in shares of the frame's longer side. */
const reach = 0.008
/** What the fit leaves this close to nothing or all becomes nothing or all. */
const haze = 0.15

/** A frame's mask in the frame's own size: the coarse one takes on the picture's edges, only where somebody is. */
export function outlineOn(picture: Pixels, people: FilmedPeople, index: number): Uint8ClampedArray {
  const whole = new Uint8ClampedArray(picture.width * picture.height)
  const box = people.boxes[index] // none for a frame in which nothing was found
  if (!box) return whole
  const mask = maskAt(people, index)
  const longest = Math.max(picture.width, picture.height)
  // The part begins and ends with a value of the coarse mask.
  const scale = picture.width / mask.width
  const room = 2 + Math.ceil((longest * reach * 2) / scale)
  const [left, top] = [Math.max(0, box.x - room), Math.max(0, box.y - room)]
  const across = Math.min(mask.width, box.x + box.width + room) - left
  const down = Math.min(mask.height, box.y + box.height + room) - top
  const coarse = new Float32Array(across * down)
  for (let row = 0; row < down; row++) {
    const from = (top + row) * mask.width + left
    coarse.set(mask.data.subarray(from, from + across), row * across)
  }
  const [x, y] = [Math.round(left * scale), Math.round(top * scale)]
  const part = {
    x,
    y,
    width: Math.min(picture.width, Math.round((left + across) * scale)) - x,
    height: Math.min(picture.height, Math.round((top + down) * scale)) - y,
  }
  const shrink = Math.min(1, Math.sqrt(mostFitted / (part.width * part.height)))
  const [w, h] = [Math.max(1, Math.round(part.width * shrink)), Math.max(1, Math.round(part.height * shrink))]
  const windows = colourWindows(planesOf(resized(picture, w, h, part)), Math.max(2, longest * reach * shrink) | 0, 1e-4)
  const fine = fittedMask(picture, windows(stretched(coarse, across, down, w, h)), haze, 1 - haze, part)
  for (let row = 0; row < part.height; row++)
    whole.set(fine.subarray(row * part.width, (row + 1) * part.width), (y + row) * picture.width + x)
  return whole
}
