import { sessions } from '@server/generator/models/sessions'
import { copyOf, type Picture, planesOf, toMask, toPixels, type Values } from '@server/generator/pixels/picture'
import { GenerationError } from '@server/jobs/generator'
import { filled, filledBody } from '@/engine/vision/fill/fill'
import { holeOf } from '@/engine/vision/fill/hole'
import type { Pixels } from '@/platform/codec'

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

/** From such a doubt on nobody would take the result for a photo. */
const unbelievable = 1.25

export interface Filling {
  picture: Picture
  /** How much of a guess it is: from 1 on nobody believes it. */
  doubt: number
}

/** Fills the marked part as the rest of the picture goes on. */
export const filledIn = async (picture: Picture, mask: Values, wishes: Wishes = {}): Promise<Picture> =>
  (await filledHole(picture, holeFrom(mask), wishes)).picture

/** Fills a part of somebody's body; `avoid` hides what must not go on there. */
export async function bodyFilledIn(picture: Picture, mask: Values, avoid: Values): Promise<Picture> {
  const hole = holeFrom(mask)
  return laidIn(picture, hole, await filledBody(toPixels(picture), hole, sessions, toMask(avoid)))
}

function holeFrom(mask: Values): Uint8ClampedArray {
  const hole = new Uint8ClampedArray(mask.length)
  for (let at = 0; at < hole.length; at++) if (mask[at]! > leastMark) hole[at] = 255
  return hole
}

/** Takes away what the mask shows as a whole, with its soft edge and its shadow. */
export const without = async (picture: Picture, mask: Values, wishes: Wishes = {}): Promise<Picture> =>
  (await takenAway(picture, mask, wishes)).picture

/** The same for whoever asks how well it went. */
export function takenAway(picture: Picture, mask: Values, wishes: Wishes = {}): Promise<Filling> {
  const marked = { width: picture.width, height: picture.height, values: mask }
  const staying = wishes.staying && toMask(wishes.staying)
  return filledHole(picture, holeOf(toPixels(picture), marked, { shadow: true, staying }), wishes)
}

/** The filled picture, where one can believe it. */
export function believed({ picture, doubt }: Filling, most = unbelievable): Picture {
  if (doubt > most) throw new GenerationError(422, 'too_much_hidden', 'Nobody can tell what this photo hides there.')
  return picture
}

async function filledHole(
  picture: Picture,
  hole: Uint8ClampedArray,
  { staying, avoid = staying, signal, isAside }: Wishes,
): Promise<Filling> {
  const { doubt, ...filling } = await filled(toPixels(picture), hole, sessions, {
    hidden: avoid && toMask(avoid),
    breathe: async () => signal?.throwIfAborted(),
    isAside,
  })
  return { picture: laidIn(picture, hole, filling), doubt }
}

/** The rest keeps its finer steps. */
function laidIn(picture: Picture, hole: Uint8ClampedArray, { data }: Pixels): Picture {
  const result = copyOf(picture)
  for (const [channel, plane] of planesOf(result).entries())
    for (let at = 0; at < hole.length; at++) if (hole[at]) plane[at] = data[at * 4 + channel]! / 255
  return result
}
