import { sessions } from '@server/generator/models/sessions'
import { copyOf, type Picture, planesOf, toMask, toPixels, type Values } from '@server/generator/pixels/picture'
import { filled } from '@/engine/vision/fill/fill'
import { holeOf } from '@/engine/vision/fill/hole'

/** What counts as marked: soft masks end in values that mean nothing. */
const leastMark = 0.02

interface Wishes {
  /** People in and beside the hole: they would go on in it. */
  avoid?: Values
  /** The same, and nothing of them may be taken away. */
  staying?: Values
  signal?: AbortSignal
  /** What lies half behind somebody is found sooner. */
  isAside?: boolean
}

/** Fills the marked part as the rest of the picture goes on. */
export function filledIn(picture: Picture, mask: Values, wishes: Wishes = {}): Promise<Picture> {
  const hole = new Uint8ClampedArray(mask.length)
  for (let at = 0; at < hole.length; at++) if (mask[at]! > leastMark) hole[at] = 255
  return filledHole(picture, hole, wishes)
}

/** Takes away what the mask shows as a whole, with its soft edge and its shadow. */
export function without(picture: Picture, mask: Values, wishes: Wishes = {}): Promise<Picture> {
  const marked = { width: picture.width, height: picture.height, values: mask }
  const staying = wishes.staying && toMask(wishes.staying)
  return filledHole(picture, holeOf(toPixels(picture), marked, { shadow: true, staying }), wishes)
}

async function filledHole(
  picture: Picture,
  hole: Uint8ClampedArray,
  { staying, avoid = staying, signal, isAside }: Wishes,
): Promise<Picture> {
  const { data } = await filled(toPixels(picture), hole, sessions, {
    hidden: avoid && toMask(avoid),
    breathe: async () => signal?.throwIfAborted(),
    isAside,
  })
  // The rest keeps its finer steps.
  const result = copyOf(picture)
  for (const [channel, plane] of planesOf(result).entries())
    for (let at = 0; at < hole.length; at++) if (hole[at]) plane[at] = data[at * 4 + channel]! / 255
  return result
}
