import { centreOf } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { apply, fitted, type Point } from '@server/generator/pixels/warp'
import { irises } from '@/engine/vision/faceDetails'

/** Corners of each eye, and the middle and the rim of its iris. */
const eyes = [
  [33, 133, irises.right],
  [263, 362, irises.left],
] as const

/** How far an iris lies from the middle of its eye towards the nose, in widths of the eye. */
function asideIn({ at }: FaceStudy, [outer, inner, iris]: (typeof eyes)[number]): number {
  const [start, end, middle] = [at(outer), at(inner), centreOf(iris.map(at))]
  const [x, y] = [end.x - start.x, end.y - start.y]
  return ((middle.x - start.x) * x + (middle.y - start.y) * y) / (x * x + y * y) - 0.5
}

const hasIrises = ({ landmarks }: FaceStudy): boolean => landmarks.length >= 478 * 3

/** Half of such an iris lies behind a corner of the eye. */
const farAside = 0.2

export const looksAside = (face: FaceStudy): boolean =>
  hasIrises(face) && eyes.every((eye) => Math.abs(asideIn(face, eye)) > farAside)

/** Where the irises come from and where they go for eyes that look ahead, `places` being those of all other landmarks. */
export function lookingAhead(face: FaceStudy, places: readonly Point[]): { from: Point; to: Point }[] {
  if (!hasIrises(face)) return []
  return eyes.flatMap((eye) => {
    const [outer, inner, iris] = eye
    const [start, end] = [face.at(outer), face.at(inner)]
    const map = fitted([start, end], [places[outer]!, places[inner]!])
    const aside = asideIn(face, eye)
    const ahead = ({ x, y }: Point) => ({ x: x - (end.x - start.x) * aside, y: y - (end.y - start.y) * aside })
    return iris.map(face.at).map((from) => ({ from, to: apply(map, ahead(from)) }))
  })
}
