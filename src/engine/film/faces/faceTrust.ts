import { findBody } from '@/engine/film/faces/bodyLooks'
import type { Chain } from '@/engine/film/faces/faceChains'
import { facesIn } from '@/engine/film/faces/faceFinder'
import type { Seen } from '@/engine/film/faces/faceLooks'
import type { FilmModels } from '@/engine/film/faces/filmModels'
import { personAround } from '@/engine/vision/personAround'
import { modelInput } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

// Found faces are doubted once: balls, knees and wheels look like some, too.

/** Seen again in squares so much larger than itself, a face is found again; a hand or a knee mostly isn't. */
const [rooms, againScore] = [[5, 8], 0.57] as const
const clearFeatures = 0.7
/** Dark faces and profiles are seen faintly: one above this share of the longer side is one where somebody is. */
const [largeFace, largeScore] = [0.15, 0.33]
/** So much of a face's place belongs to a person. */
export const somebody = 0.6
/** Skin is known in faces above this share of the picture's longer side. */
const [leastSkin, skinShare] = [0.4, 0.035]
/** What is fainter is judged by the finder alone. */
const leastScore = 0.4

/**
 * A face below this share of the longer side, or of so few pixels, is too small for a second look. What is found so clearly,
 * and on so many frames, is hardly a ball or a knee.
 */
const [smallFace, fewPixels, steadyScore, steadySights] = [0.07, 40, 0.57, 8]
/** So near to the middle of a face, in its size, a body has its head. */
const headReach = 0.3

export function isSmallAndSteady({ seen }: Chain, { width, height }: { width: number; height: number }): boolean {
  const most = Math.max(fewPixels, smallFace * Math.max(width, height))
  const small = seen.flatMap((one) => (one && one.size < most ? one.score : []))
  const best = Math.max(...small)
  // Whoever is known by the body only has no score.
  return small.length >= steadySights && (best > steadyScore || best === 0)
}

/** The frames on which a chain is judged: its best ones, the very best first. */
export function framesToJudge({ from, seen }: Chain): number[] {
  const sights = seen.flatMap((one, at) => (one ? [{ frame: from + at, score: one.score }] : []))
  sights.sort((one, two) => two.score - one.score)
  return [...new Set([0, 1, sights.length >> 2, sights.length >> 1])].flatMap((at) => sights[at]?.frame ?? [])
}

/** Whether the finder, asked again, still sees a face there, or the model of the features does. */
async function looksLikeFace(picture: Pixels, seen: Seen, models: FilmModels): Promise<boolean> {
  const { finder, mesh, people } = models
  let sum = 0
  for (const room of rooms) {
    const again = await facesIn(picture, { ...seen, size: seen.size * room }, finder, 0.1)
    const same = again.filter((one) => Math.hypot(one.x - seen.x, one.y - seen.y) < 0.4 * seen.size)
    sum += Math.max(0, ...same.map(({ score }) => score))
  }
  const again = sum / rooms.length
  if (again > againScore) return true
  if (seen.score < leastScore) return false
  const isLarge = seen.size > largeFace * Math.max(picture.width, picture.height)
  if (isLarge && again > largeScore && (await personAround(picture, { ...seen, angle: 0 }, people)) > somebody)
    return true
  const features = await mesh(modelInput(picture, { ...seen, size: seen.size * 1.5 }, 192, 0, 1), [1, 192, 192, 3])
  return 1 / (1 + Math.exp(-features.find(({ length }) => length === 1)![0]!)) > clearFeatures
}

/** Whether somebody's head is there: a face that is small, blurred or seen from the side still sits on a body. */
async function sitsOnBody(picture: Pixels, seen: Seen, { bodies }: FilmModels): Promise<boolean> {
  if (seen.score < leastScore) return false
  const body = await findBody(picture, seen, bodies)
  return body !== null && Math.hypot(body.head.x - seen.x, body.head.y - seen.y) < headReach * seen.size
}

const [partsSide, partsRoom, partsCount, faceSkin] = [256, 3.2, 6, 3]

/** Whether the place is the skin of a face. This takes as long as ten other looks. */
async function hasFaceSkin(picture: Pixels, seen: Seen, { parts }: FilmModels): Promise<boolean> {
  if (seen.score < leastScore || seen.size < skinShare * Math.max(picture.width, picture.height)) return false
  const region = { ...seen, size: seen.size * partsRoom, angle: 0 }
  const [mask] = await parts(modelInput(picture, region, partsSide, 0, 1), [1, partsSide, partsSide, 3])
  const half = Math.round((0.45 * partsSide) / partsRoom)
  const [from, to] = [partsSide / 2 - half, partsSide / 2 + half]
  let skin = 0
  for (let y = from; y < to; y++)
    for (let x = from; x < to; x++) {
      const at = (y * partsSide + x) * partsCount
      const values = mask!.subarray(at, at + partsCount)
      if (values.every((value) => value <= values[faceSkin]!)) skin++
    }
  return skin / (to - from) ** 2 > leastSkin
}

/**
 * People who are only a few pixels tall: whatever the finder sees counts as a face, however small, and so does a head that
 * stays on its body for long. A head that shows briefly, turned away or bowed, needs so many pixels: in a smaller one nobody
 * can be recognised, and nets and twigs look like some.
 */
const leastHead = 10

/** Between two people who stand close, a body can be seen that is nobody's. */
const isHeadOn = async (picture: Pixels, seen: Seen, { people }: FilmModels): Promise<boolean> =>
  seen.size >= leastHead && (await personAround(picture, { ...seen, angle: 0 }, people)) > somebody

/**
 * A ball in the air is taken for somebody's head. But hair and neck make a head larger than its face, and mostly it has a body:
 * so much of this region belongs to somebody, in sizes of the face.
 */
const [ballRoom, leastAround] = [3, 0.13]

/** Whether a small and faint face is a ball, as far as one frame tells. */
export async function isBallOn(picture: Pixels, seen: Seen, { people }: FilmModels): Promise<boolean> {
  const { width, height } = picture
  const reach = (ballRoom / 2) * seen.size
  const isInside = Math.min(seen.x, seen.y, width - seen.x, height - seen.y) > reach
  if (!isInside || seen.size > smallFace * Math.max(width, height) || seen.score > steadyScore) return false
  const belongs = (room: number) => personAround(picture, { ...seen, size: room * seen.size, angle: 0 }, people)
  return (await belongs(1)) > somebody && (await belongs(ballRoom)) < leastAround
}

/** Whether a face is one, by several questions: one yes is enough. Only the best sights are worth the last one. */
export const isFaceOn = async (picture: Pixels, seen: Seen, models: FilmModels, isBest: boolean): Promise<boolean> =>
  (!seen.score && (await isHeadOn(picture, seen, models))) ||
  (await looksLikeFace(picture, seen, models)) ||
  (await sitsOnBody(picture, seen, models)) ||
  (isBest && (await hasFaceSkin(picture, seen, models)))
