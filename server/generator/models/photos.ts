import { visionModels } from '@server/generator/faces/study'
import { sessionsIn } from '@server/generator/models/sessions'
import { fromPixels, type Picture, resized, toPixels, type Values } from '@server/generator/pixels/picture'
import type { Box } from '@/engine/vision/models'
import { deblurred, denoised, mostDetailPixels } from '@/engine/vision/trained/detail'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { lightOf, lit } from '@/engine/vision/trained/light'
import { matted } from '@/engine/vision/trained/matting'
import { peopleApart, withoutNeighbours } from '@/engine/vision/trained/people'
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

function seenIn(picture: Picture, pixels: Pixels, contentFolder: string): Promise<SeenPicture> {
  let look = known.get(picture)
  if (!look) {
    look = seen(pixels, sessionsIn(contentFolder))
    known.set(picture, look)
  }
  return look
}

export interface PersonMask {
  mask: Values
  /** Forehead to chin. */
  face: Box
}

/** Everybody with a face, from left to right, each with an own mask; `nobody` is the rest of the picture. */
export async function personMasks(
  picture: Picture,
  contentFolder: string,
): Promise<{ people: PersonMask[]; nobody: Values }> {
  const models = visionModels(contentFolder)
  const pixels = toPixels(picture)
  const faces = await models.findFaces(pixels)
  const person = await models.findPerson(pixels, faces)
  const { people, nobody } =
    faces.length > 1
      ? await peopleApart(
          pixels,
          await seenIn(picture, pixels, contentFolder),
          faces,
          person,
          sessionsIn(contentFolder),
        )
      : withoutNeighbours(faces, person)
  return {
    people: people.map((mask, index) => ({ mask: valuesOf(mask), face: faces[index]!.box })),
    nobody: valuesOf(nobody),
  }
}

/** What lies under the points, the likeliest reading first; the others are smaller or larger. */
export async function objectMasks(
  picture: Picture,
  points: TapPoint[],
  contentFolder: string,
  box?: Box,
): Promise<Values[]> {
  const pixels = toPixels(picture)
  const look = await seenIn(picture, pixels, contentFolder)
  const found = await objectAt(pixels, look, points, sessionsIn(contentFolder), box)
  return found.map(({ mask }) => valuesOf(mask))
}

/**
 * What the mask shows, ready for a new background: loose hair comes along, the old background's colour does not. `reach`
 * is how far hair can stand off the mask, in pixels; for a person about a tenth of the face's height.
 */
export async function cutOutOf(picture: Picture, mask: Values, reach: number): Promise<Picture> {
  const pixels = toPixels(picture)
  const cut = cutOut(pixels, await matted(pixels, bytesOf(mask), reach), reach)
  return { ...fromPixels(cut), alpha: Float32Array.from(mask, (_, at) => cut.data[at * 4 + 3]! / 255) }
}

/** The mask with the soft edge and the loose hair that the photo shows there. */
export async function softened(picture: Picture, mask: Values, reach: number): Promise<Values> {
  return valuesOf(await matted(toPixels(picture), bytesOf(mask), reach))
}

/** A coarse mask of `width` × `height` places, brought to the photo's own edges. */
export const fitted = (picture: Picture, mask: Values, width: number, height: number): Values =>
  valuesOf(edgesOf(toPixels(picture))(mask, width, height))

/** Better light and colour; the strength goes from 0 to 1. */
export async function lightened(picture: Picture, contentFolder: string, strength?: number): Promise<Picture> {
  const pixels = toPixels(picture)
  return fromPixels(lit(pixels, await lightOf(pixels, sessionsIn(contentFolder)), strength))
}

/** Without light shake. A picture of more than two million pixels comes back smaller. */
export async function sharpened(picture: Picture, contentFolder: string, watch?: Watch): Promise<Picture> {
  const small = toPixels(await bounded(picture))
  return fromPixels(await deblurred(small, sessionsIn(contentFolder), watch))
}

/** Without noise. A picture of more than two million pixels comes back smaller. */
export async function cleaned(picture: Picture, contentFolder: string, watch?: Watch): Promise<Picture> {
  const small = toPixels(await bounded(picture))
  return fromPixels(await denoised(small, sessionsIn(contentFolder), watch))
}

function bounded(picture: Picture): Promise<Picture> {
  const scale = Math.min(1, Math.sqrt(mostDetailPixels / (picture.width * picture.height)))
  return resized(picture, Math.floor(picture.width * scale), Math.floor(picture.height * scale))
}

// Typed arrays' own `from` takes seconds for some megapixels.
function valuesOf(mask: Uint8ClampedArray): Values {
  const values = new Float32Array(mask.length)
  for (let at = 0; at < values.length; at++) values[at] = mask[at]! / 255
  return values
}

function bytesOf(mask: Values): Uint8ClampedArray {
  const bytes = new Uint8ClampedArray(mask.length)
  for (let at = 0; at < bytes.length; at++) bytes[at] = mask[at]! * 255
  return bytes
}

/** Coarse looks at a picture: many cheap questions. */
export interface Probe {
  /** The size of all coarse answers. */
  width: number
  height: number
  /** The readings of a tap, the likeliest first; above 0 is inside. */
  ask(points: TapPoint[]): Promise<Values[]>
}

export async function probeOf(picture: Picture, contentFolder: string): Promise<Probe> {
  const pixels = toPixels(picture)
  const look = await seenIn(picture, pixels, contentFolder)
  const sessions = sessionsIn(contentFolder)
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
