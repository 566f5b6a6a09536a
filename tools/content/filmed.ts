import type { Look } from '@server/generator/looks/looks'
import { photoWork } from '@server/generator/newFilms'
import { fromPixels, resized } from '@server/generator/pixels/picture'
import { frameMaker } from '@server/generator/video/frameWork'
import { smoothStep } from '@/platform/numbers'
import { pictureFrom, plateFrom } from './grounds'
import { styled } from './looks'
import { type Frame, type Model, type Pose, photoOf, posed, triedOn } from './people'
import { masked, type Plate, stacked } from './plate'
import type { Setting } from './scene'

/** A film, by its share that has passed; its end leads back to its start. */
export type Film = (share: number) => Promise<Plate>

interface Size {
  width: number
  height: number
}

/** A ground or a place of its own. */
export type Before = Pick<Setting, 'colours' | 'form' | 'view' | 'soft'>

/** Somebody in a photo, as the films need it. */
export interface Sitter extends Partial<Frame> {
  who: Model
  pose?: Pose
  /** Entries of the try-on that they wear. */
  wears?: readonly string[]
  /** Else the photo keeps what it shows. */
  before?: Before
}

export async function photographed({ who, pose = 'selfie', wears = [], before, ...frame }: Sitter, size: Size) {
  const whole = { ...size, ...frame }
  const photo = await (before ? posed(who, pose, { ...before, ...whole }) : photoOf(who, pose, whole))
  return wears.length ? triedOn(photo, ...wears) : photo
}

/** Photos are brought to life so much larger than they are shown, which keeps eyes and hair clear. */
const finer = 2
export const fine = ({ width, height }: Size): Size => ({ width: width * finer, height: height * finer })

/** The generator's own film of these photos. It must understand the sentence: nobody is promised more than they get. */
export async function filmed(
  photos: readonly Plate[],
  prompt: string,
  { width, height }: Size,
  wishes: Parameters<typeof photoWork>[2] = {},
): Promise<Film> {
  const side = Math.min(photos[0]!.width, photos[0]!.height)
  const { work, missing } = await photoWork(photos.map(pictureFrom), prompt, wishes, side)
  if (missing.length) throw new Error(`The generator does not understand "${prompt}"`)
  const make = frameMaker(work)
  return async (share) =>
    plateFrom(await resized(fromPixels(await make({ seconds: share * work.length })), width, height))
}

/** The film as it was taken, and then in one of the generator's looks, which comes in from the left and leaves again. */
export const inLook =
  (film: Film, look: Look): Film =>
  async (share) => {
    const plain = await film(share)
    const [arrived, left] = [smoothStep(share, 0.12, 0.24), smoothStep(share, 0.9, 1)]
    if (!arrived) return plain
    const changed = await styled(plain, look)
    if (arrived === 1 && !left) return changed
    const { width, height } = plain
    const [from, to] = [left * width, arrived * width]
    const shown = await masked(
      plain,
      changed,
      `<rect x="${from}" width="${to - from}" height="${height}" fill="#fff"/>`,
    )
    return stacked(shown, [`<rect x="${(left ? from : to) - 2}" width="4" height="${height}" fill="#fff"/>`])
  }
