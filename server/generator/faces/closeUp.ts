import { faceAt, noFace } from '@server/generator/faces/chosen'
import { type FaceStudy, faceStudy, headsIn, mainFace, type Study, studied } from '@server/generator/faces/study'
import { copyOf, cropped, type Picture, planesOf, resized, within } from '@server/generator/pixels/picture'
import { blurred, stretchedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { smoothStep } from '@/platform/numbers'

/** How far a look reaches from the middle of the face, in shares of its size. */
export interface Reach {
  beside: number
  above: number
  below: number
}

/** Faces are looked for in a photo of at most this many pixels on the longer side. */
const searchSide = 1280

/** A look is made on at most this many pixels: enough for a face that fills a phone. */
const mostPixels = 1_200_000

/**
 * Makes a look on the part of the photo around one face, and puts it back. In a large photo the part is worked on in
 * small, and whatever does not change keeps the photo's own detail.
 */
export async function closeUp<Made extends { picture: Picture }>(
  picture: Picture,
  point: Point | undefined,
  reach: Reach,
  make: (study: Study, face: FaceStudy) => Promise<Made>,
): Promise<Made> {
  const { centre, size } = await faceIn(picture, point)
  const left = Math.max(0, Math.floor(centre.x - size * reach.beside))
  const top = Math.max(0, Math.floor(centre.y - size * reach.above))
  const width = Math.min(picture.width, Math.ceil(centre.x + size * reach.beside)) - left
  const height = Math.min(picture.height, Math.ceil(centre.y + size * reach.below)) - top
  const part = cropped(picture, left, top, width, height)
  const scale = Math.min(1, Math.sqrt(mostPixels / (width * height)))
  const small = await resized(part, Math.round(width * scale), Math.round(height * scale))
  const study = await studied(small)
  const face = faceAt(study, { x: (centre.x - left) * scale, y: (centre.y - top) * scale })
  if (!face) throw noFace()
  const made = await make(study, face)
  const result = copyOf(picture)
  const changed = scale < 1 ? enlarged(part, small, made.picture, face.size) : made.picture
  for (const [channel, plane] of planesOf(result).entries()) {
    const values = planesOf(changed)[channel]!
    for (let row = 0; row < height; row++)
      plane.set(values.subarray(row * width, (row + 1) * width), (top + row) * picture.width + left)
  }
  return { ...made, picture: result }
}

/** The face that was tapped, or else the largest one, in the pixels of the whole photo. */
export async function faceIn(picture: Picture, point: Point | undefined): Promise<FaceStudy> {
  const small = await within(picture, searchSide)
  const found = await headsIn(small)
  const face = point ? faceAt(found, { x: point.x * small.width, y: point.y * small.height }) : mainFace(found)
  if (!face) throw noFace()
  const scale = picture.width / small.width
  return scale === 1 ? face : faceStudy(face.landmarks.map((value) => value * scale))
}

/** What changed in small, on the large photo: the more a place changed, the less of its old detail may stay. */
function enlarged(part: Picture, before: Picture, after: Picture, size: number): Picture {
  const { width, height } = part
  const [olds, news] = [planesOf(before), planesOf(after)]
  const change = new Float32Array(before.red.length)
  for (const [channel, old] of olds.entries())
    for (let at = 0; at < change.length; at++) change[at]! += Math.abs(news[channel]![at]! - old[at]!) / 3
  const around = blurred(change, before.width, before.height, Math.max(1, size * 0.006))
  const large = (values: Float32Array) => stretchedValues(values, before.width, before.height, width, height)
  const kept = large(around.map((value) => smoothStep(value, 0.12, 0.02)))
  const planes = planesOf(part).map((plane, channel) => {
    const [old, made] = [large(olds[channel]!), large(news[channel]!)]
    return made.map((value, at) => value + (plane[at]! - old[at]!) * kept[at]!)
  })
  return { ...part, red: planes[0]!, green: planes[1]!, blue: planes[2]! }
}
