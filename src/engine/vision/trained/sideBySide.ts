import { reducedMask, softMeans, stretched, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { boxOf } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import { answerSizeOf, answersTo, type SeenPicture } from '@/engine/vision/trained/tapModel'

/** Two people have their middles in the upper part of what they cover, here or so far beside, in shares of its height and width. */
const [upper, middles, aside] = [0.6, [0.25, 0.75], 0.2]
/** Each is nearly as tall as both, and has so much of what they cover. */
const [leastTall, leastShare] = [0.7, 0.25]
/** So much of both is somebody's, and so little is claimed by both. */
const [leastClaimed, mostShared] = [0.8, 0.12]

/** Two people who touch and show neither face nor hair, each with their own mask; or the mask as it is, when it is of one. */
export async function sideBySide(
  mask: Uint8ClampedArray,
  picture: { width: number; height: number },
  seenPicture: SeenPicture,
  sessions: Sessions,
): Promise<Uint8ClampedArray[]> {
  const { width, height } = answerSizeOf(seenPicture)
  const body = reducedMask(mask, picture.width, wholeOf(picture), width, height).map((value) => (value > 0.5 ? 1 : 0))
  const places = Array.from(body.keys()).filter((at) => body[at])
  if (!places.length) return [mask]
  const box = boxOf(places, width)
  const depth = windowMeans(body, width, height, Math.max(1, Math.round(box.width / 10)))
  const torsos = places.filter((at) => Math.floor(at / width) < box.y + upper * box.height)
  const scale = seenPicture.width / width
  const taps = middles.map((middle) => {
    const away = (at: number) => Math.abs(((at % width) - box.x) / box.width - middle)
    const own = torsos.filter((at) => away(at) < aside)
    const worth = (at: number) => depth[at]! - away(at)
    const at = own.reduce((one, other) => (worth(other) > worth(one) ? other : one), own[0] ?? 0)
    return { x: ((at % width) + 0.5) * scale, y: (Math.floor(at / width) + 0.5) * scale }
  })
  const torsoOf = ({ x, y }: { x: number; y: number }) => Math.floor(y / scale) * width + Math.floor(x / scale)
  const claims = await Promise.all(
    taps.map(async (own) => {
      const points = taps.map((tap) => ({ ...tap, inside: tap === own }))
      const other = torsoOf(taps.find((tap) => tap !== own)!)
      const readings = await answersTo(seenPicture, points, sessions)
      const sizeOf = (claim: Float32Array) => places.filter((at) => claim[at]! > 0).length
      return readings
        .map(({ values }) => values)
        .filter((values) => !(values[other]! > 0))
        .reduce((one, next) => (sizeOf(next) > sizeOf(one) ? next : one), readings[0]!.values)
    }),
  )
  const [left, right] = claims as [Float32Array, Float32Array]
  const isTall = (claim: Float32Array) => {
    const own = places.filter((at) => claim[at]! > 0)
    return own.length > leastShare * places.length && boxOf(own, width).height > leastTall * box.height
  }
  const shareOf = (isMeant: (at: number) => boolean) => places.filter(isMeant).length / places.length
  const isBoth = (at: number) => left[at]! > 0 && right[at]! > 0
  const isAny = (at: number) => left[at]! > 0 || right[at]! > 0
  if (!claims.every(isTall) || shareOf(isBoth) > mostShared || shareOf(isAny) < leastClaimed) return [mask]
  const lead = stretched(
    softMeans(
      left.map((value, at) => value - right[at]!),
      width,
      height,
      2,
    ),
    width,
    height,
    picture.width,
    picture.height,
  )
  return [1, -1].map((sign) => mask.map((value, at) => (sign * lead[at]! > 0 ? value : 0)))
}
