import type { Study } from '@server/generator/faces/study'
import { cutSubject } from '@server/generator/found'
import { over } from '@server/generator/pixels/blend'
import { outOfFocus } from '@server/generator/pixels/lens'
import { type Picture, planesOf, resized, type Values } from '@server/generator/pixels/picture'
import { reducedValues } from '@server/generator/pixels/values'
import { horizonOf } from '@server/generator/repair/ground'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** What is out of focus needs few pixels. */
const softSide = 900
/** The largest discs, in shares of a face, and between which shares of the picture. */
const disc = { face: 0.11, least: 1 / 100, most: 1 / 52 }
/** Discs of these shares of the largest are drawn; all others are mixed of two. */
const shares = [0.25, 0.5, 1] as const
/** Somebody is so many faces tall. */
const tall = 7.5

/**
 * The photo as an open lens takes it that is set on `person`: the ground is sharp at their feet and gets softer towards the
 * horizon, and what stands there lies behind every loose hair.
 */
export async function softBehind(study: Pick<Study, 'picture' | 'person' | 'faces'>): Promise<Picture> {
  const { picture, person, faces } = study
  const { width, height } = picture
  const size = Math.max(width, height)
  const scale = Math.min(1, softSide / size)
  const [wide, high] = [Math.round(width * scale), Math.round(height * scale)]
  const face = Math.max(0, ...faces.map((one) => one.size))
  const radius = scale * (face ? clamp(face * disc.face, size * disc.least, size * disc.most) : size / 70)
  const small = await resized(picture, wide, high)
  const seen = reducedValues(person, width, height, wide, high).map((value) => 1 - smoothStep(value, 0.02, 0.4))
  const soft = await Promise.all(shares.map((share) => resized(outOfFocus(small, radius * share, seen), width, height)))
  const rows = softnessOfRows(study)
  const layers = [picture, ...soft].map(planesOf)
  const [red, green, blue] = [0, 1, 2].map((channel) => {
    const planes = layers.map((layer) => layer[channel]!)
    return planes[0]!.map((_, at) => {
      const wanted = rows[Math.floor(at / width)]!
      const upper = shares.findIndex((share) => share >= wanted)
      const lower = upper ? shares[upper - 1]! : 0
      return mix(planes[upper]![at]!, planes[upper + 1]![at]!, (wanted - lower) / (shares[upper]! - lower))
    })
  }) as [Values, Values, Values]
  return over({ ...picture, red, green, blue }, cutSubject(picture, person))
}

/** How soft each row is, from 0 to 1: ground lies the farther away the closer it comes to the horizon. */
function softnessOfRows(study: Pick<Study, 'picture' | 'person' | 'faces'>): number[] {
  const { picture, person, faces } = study
  const { width, height } = picture
  const horizon = horizonOf(study, width)
  const lowest = Math.floor(person.findLastIndex((value) => value > 0.6) / width)
  // The feet of who is cut off stand below the picture.
  const isCut = lowest > height * 0.975
  const face = Math.max(0, ...faces.map(({ size }) => size))
  const feet = isCut ? Math.max(height * 1.15, horizon + face * tall) : lowest
  const deep = Math.max(height * 0.05, feet - horizon)
  return Array.from({ length: height }, (_, y) => Math.min(1, Math.abs(feet - Math.max(y, horizon)) / deep))
}
