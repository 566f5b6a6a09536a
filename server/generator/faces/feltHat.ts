import { straightnessOf } from '@server/generator/faces/appearance'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { sessions } from '@server/generator/models/sessions'
import { toPixels, type Values } from '@server/generator/pixels/picture'
import { likenessAlone } from '@/engine/vision/trained/naming'

/** Hats and caps among the kinds of the naming network. */
const hats: ReadonlySet<number> = new Set([433, 439, 452, 515, 667, 793, 808])
/** What is above the brows is named for what it is, but never surely. */
const leastNamed = 0.12
/** Felt is smoother than any hair. */
const leastSmooth = 0.86

/** Whether what passes for hair is a hat: black felt often does. */
export async function isFeltHat(study: Study, face: FaceStudy, hair: () => Values): Promise<boolean> {
  const { picture } = study
  const { centre, size } = face
  const above = new Uint8Array(picture.red.length)
  const [left, right] = [-1, 1].map((side) => Math.round(centre.x + side * size)) as [number, number]
  for (let y = Math.max(0, Math.round(centre.y - 1.2 * size)); y < Math.min(picture.height, centre.y - 0.1 * size); y++)
    above.fill(1, y * picture.width + Math.max(0, left), y * picture.width + Math.min(picture.width, right))
  if (!above.includes(1)) return false
  const like = await likenessAlone(toPixels(picture), above, picture.width, hats, sessions)
  return like > leastNamed && straightnessOf(study, face, hair()) > leastSmooth
}
