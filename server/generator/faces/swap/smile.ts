import type { FaceStudy } from '@server/generator/faces/study'

export const awayIn = (face: FaceStudy) => (one: number, other: number) => {
  const [from, to] = [face.at(one), face.at(other)]
  return Math.hypot(from.x - to.x, from.y - to.y)
}

/** How far a mouth is open, in shares of the face, and how wide it is, in distances of the eyes' outer corners. */
export function mouthOf(face: FaceStudy): { open: number; wide: number } {
  const away = awayIn(face)
  return { open: away(13, 14) / face.size, wide: away(61, 291) / away(33, 263) }
}
