import { peopleOf } from '@server/generator/models/people'
import { sessions } from '@server/generator/models/sessions'
import { copyOf, type Picture, planesOf, toMask, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { GenerationError } from '@server/jobs/generator'
import { filled, filledFace } from '@/engine/vision/fill/fill'
import { holeOf } from '@/engine/vision/fill/hole'
import { piecesOf } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** What counts as marked: soft masks end in values that mean nothing. */
const leastMark = 0.02

interface Wishes {
  /** People in and beside the hole: they would go on in it. */
  avoid?: Values
  /** The same, and nothing of them may be taken away. */
  staying?: Values
  signal?: AbortSignal
  /** What lies half behind somebody is found sooner, and what shows right beside them nearly as soon. */
  isAside?: boolean
  isBeside?: boolean
}

/** Of a piece of somebody so many columns end above the end of a thing that stands before them. */
const mostlyBehind = 0.5
/** Who is seen on so much of what is right around a thing is behind it, wherever they end. */
const allAround = 0.4

/**
 * Of the people in a photo those who stand before a thing or beside it. Behind it their clothes have to go on when it is taken
 * away: what stands nearer ends lower in a photo.
 */
export function notBehind(people: Values, thing: Values, width: number, height: number): Values {
  const endOf = (mask: Values, x: number) => {
    let y = height - 1
    while (y >= 0 && mask[y * width + x]! < 0.5) y--
    return y
  }
  const ends = Int32Array.from({ length: width }, (_, x) => endOf(thing, x))
  const reach = Math.max(2, Math.sqrt(sumOf(thing)) / 20)
  const near = blurred(thing, width, height, reach)
  const isBeside = (at: number) => thing[at]! < 0.5 && near[at]! > 0.05
  // What lies outside of the photo shows nobody.
  const isLast = (at: number) =>
    at % width === 0 || at % width === width - 1 || at < width || at >= thing.length - width
  const beside = thing.reduce((sum, value, at) => sum + (isBeside(at) ? 1 : value > 0.5 && isLast(at) ? reach : 0), 0)
  const others = people.slice()
  const shown = Uint8Array.from(people, (value) => (value > 0.5 ? 1 : 0))
  for (const piece of piecesOf(shown, width, height)) {
    const lowest = new Map<number, number>()
    for (const at of piece) lowest.set(at % width, Math.max(lowest.get(at % width) ?? 0, Math.floor(at / width)))
    const behind = [...lowest].filter(([x, y]) => y < ends[x]!).length
    const isAround = piece.filter(isBeside).length > allAround * beside
    if (isAround || behind > mostlyBehind * lowest.size) for (const at of piece) others[at] = 0
  }
  return others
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

/** Fills a part of somebody's face. */
export async function faceFilledIn(picture: Picture, mask: Values): Promise<Picture> {
  const hole = holeFrom(mask)
  return laidIn(picture, hole, await filledFace(toPixels(picture), hole, sessions))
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
  return filledHole(picture, holeOf(toPixels(picture), marked, { shadow: true, staying }), wishes, true)
}

/** The filled picture, where one can believe it. */
export function believed({ picture, doubt }: Filling, most = unbelievable): Picture {
  if (doubt > most) throw new GenerationError(422, 'too_much_hidden', 'Nobody can tell what this photo hides there.')
  return picture
}

async function filledHole(
  picture: Picture,
  hole: Uint8ClampedArray,
  { staying, avoid = staying, signal, isAside, isBeside }: Wishes,
  looksAgain = false,
): Promise<Filling> {
  const { doubt, ...filling } = await filled(toPixels(picture), hole, sessions, {
    hidden: avoid && toMask(avoid),
    once: looksAgain ? await facesIn(picture) : undefined,
    breathe: async () => signal?.throwIfAborted(),
    isAside,
    isBeside,
    looksAgain,
  })
  return { picture: laidIn(picture, hole, filling), doubt }
}

async function facesIn(picture: Picture): Promise<Uint8ClampedArray> {
  const { width, height } = picture
  const faces = new Uint8ClampedArray(width * height)
  for (const { box } of await peopleOf(picture).faces())
    for (let y = Math.max(0, Math.floor(box.y)); y < Math.min(height, box.y + box.height); y++)
      faces.fill(
        255,
        y * width + Math.max(0, Math.floor(box.x)),
        y * width + Math.min(width, Math.ceil(box.x + box.width)),
      )
  return faces
}

/** The rest keeps its finer steps. */
function laidIn(picture: Picture, hole: Uint8ClampedArray, { data }: Pixels): Picture {
  const result = copyOf(picture)
  for (const [channel, plane] of planesOf(result).entries())
    for (let at = 0; at < hole.length; at++) if (hole[at]) plane[at] = data[at * 4 + channel]! / 255
  return result
}
