import { sessions } from '@server/generator/models/sessions'
import {
  fromMask,
  fromPixels,
  type Picture,
  resized,
  toMask,
  toPixels,
  type Values,
} from '@server/generator/pixels/picture'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Box } from '@/engine/vision/seen'
import { deblurred, denoised, mostDetailPixels } from '@/engine/vision/trained/detail'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { lightOf, lit } from '@/engine/vision/trained/light'
import { matted } from '@/engine/vision/trained/matting'
import {
  answerSizeOf,
  answersTo,
  edgesOf,
  objectAt,
  type SeenPicture,
  seen,
  type TapPoint,
  worthOf,
} from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'

/** Several steps of one job ask about the same picture. */
const known = new WeakMap<Picture, Promise<SeenPicture>>()

/** What the tap model has seen in a picture. */
export function seenIn(picture: Picture, pixels?: Pixels): Promise<SeenPicture> {
  let look = known.get(picture)
  if (!look) {
    look = seen(pixels ?? toPixels(picture), sessions)
    known.set(picture, look)
  }
  return look
}

/** What lies under the points, the likeliest reading first; the others are smaller or larger. */
export async function objectMasks(picture: Picture, points: TapPoint[], box?: Box): Promise<Values[]> {
  const pixels = toPixels(picture)
  const look = await seenIn(picture, pixels)
  const found = await objectAt(pixels, look, points, sessions, box)
  return found.map(({ mask }) => fromMask(mask))
}

/**
 * What the mask shows, ready for a new background: loose hair comes along, the old background's colour does not. `reach`
 * is how far hair can stand off the mask, in pixels; for a person about a tenth of the face's height. `hair` tells where
 * that is, so that cloth and skin keep their firm edges.
 */
export async function cutOutOf(picture: Picture, mask: Values, reach: number, hair?: CoarseMask): Promise<Picture> {
  const pixels = toPixels(picture)
  const cut = cutOut(pixels, await matted(pixels, toMask(mask), reach, undefined, hair), reach)
  return { ...fromPixels(cut), alpha: mask.map((_, at) => cut.data[at * 4 + 3]! / 255) }
}

/** The mask with the soft edge and the loose hair that the photo shows there. */
export async function softened(picture: Picture, mask: Values, reach: number): Promise<Values> {
  return fromMask(await matted(toPixels(picture), toMask(mask), reach))
}

/** A coarse mask of `width` × `height` places, brought to the photo's own edges. */
export const fitted = (picture: Picture, mask: Values, width: number, height: number): Values =>
  fromMask(edgesOf(toPixels(picture))(mask, width, height))

/** Better light and colour; the strength goes from 0 to 1. */
export async function lightened(picture: Picture, strength?: number): Promise<Picture> {
  const pixels = toPixels(picture)
  return fromPixels(lit(pixels, await lightOf(pixels, sessions), strength))
}

/** Without light shake. A picture of more than two million pixels comes back smaller. */
export async function sharpened(picture: Picture, watch?: Watch): Promise<Picture> {
  const small = toPixels(await bounded(picture))
  return fromPixels(await deblurred(small, sessions, watch))
}

/** Without noise. A picture of more than two million pixels comes back smaller. */
export async function cleaned(picture: Picture, watch?: Watch): Promise<Picture> {
  const small = toPixels(await bounded(picture))
  return fromPixels(await denoised(small, sessions, watch))
}

function bounded(picture: Picture): Promise<Picture> {
  const scale = Math.min(1, Math.sqrt(mostDetailPixels / (picture.width * picture.height)))
  return resized(picture, Math.floor(picture.width * scale), Math.floor(picture.height * scale))
}

/** Coarse looks at a picture: many cheap questions. */
export interface Probe {
  /** The size of all coarse answers. */
  width: number
  height: number
  /** The readings of a tap, the likeliest first; above 0 is inside. */
  ask(points: TapPoint[]): Promise<Values[]>
}

export async function probeOf(picture: Picture): Promise<Probe> {
  const pixels = toPixels(picture)
  const look = await seenIn(picture, pixels)
  const { width, height } = answerSizeOf(look)
  return {
    width,
    height,
    ask: async (points) =>
      (await answersTo(look, points, sessions))
        .map((answer) => ({ values: answer.values, worth: worthOf(answer) }))
        .sort((one, other) => other.worth - one.worth)
        .map(({ values }) => values),
  }
}
