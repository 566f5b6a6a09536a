import type { FaceStudy } from '@server/generator/faces/study'
import { smoothStep } from '@/platform/numbers'

export const awayIn = (face: FaceStudy) => (one: number, other: number) => {
  const [from, to] = [face.at(one), face.at(other)]
  return Math.hypot(from.x - to.x, from.y - to.y)
}

/** How far a mouth is open, in shares of the face, and how wide it is, in distances of the eyes' outer corners. */
export function mouthOf(face: FaceStudy): { open: number; wide: number } {
  const away = awayIn(face)
  return { open: away(13, 14) / face.size, wide: away(61, 291) / away(33, 263) }
}

/** How much two smiles differ: 1 when one face laughs and the other doesn't. */
export function unlikeSmiles(one: FaceStudy, other: FaceStudy): number {
  const [from, to] = [mouthOf(one), mouthOf(other)]
  return smoothStep(Math.abs(from.open - to.open) / 0.05 + Math.abs(from.wide - to.wide) / 0.16, 0.4, 1.2)
}
