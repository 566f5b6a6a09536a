import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { peopleSeen } from '@server/generator/faces/seenPeople'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import { boundsOf, type MeasuredFace } from '@/engine/vision/face/geometry'
import { clamp } from '@/platform/numbers'

/** What is bare skin of a face, and what lies before it. */
export type SeenFace = Pick<BodyKinds, 'face' | 'things'>

/** A face as the editor's tools want it, with what lies before it. */
export const measuredFace = async (study: Study, face: FaceStudy): Promise<MeasuredFace> =>
  measuredWith(study, face, await peopleSeen(study))

/** The same without `seen`, which takes a while, for whoever only looks. */
export function measuredWith(study: Study, { landmarks, clear, right }: FaceStudy, seen?: SeenFace): MeasuredFace {
  const { width, height } = study.picture
  const valueIn = (values: Values) => (x: number, y: number) =>
    values[clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)]!
  return {
    ...{ landmarks, clear, score: 1 },
    ...{ box: boundsOf(pointsAt(landmarks, oval)), angle: Math.atan2(right.y, right.x) },
    ...(seen && { surface: { bareAt: valueIn(seen.face), wornAt: valueIn(seen.things) } }),
  }
}
