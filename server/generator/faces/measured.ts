import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { peopleSeen } from '@server/generator/faces/seenPeople'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { boundsOf, type MeasuredFace } from '@/engine/vision/face/geometry'
import { clamp } from '@/platform/numbers'

/** A face as the editor's tools want it, with what lies before it. */
export async function measuredFace(study: Study, { landmarks, clear, right }: FaceStudy): Promise<MeasuredFace> {
  const { width, height } = study.picture
  const seen = await peopleSeen(study)
  const valueIn = (values: Values) => (x: number, y: number) =>
    values[clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)]!
  return {
    ...{ landmarks, clear, score: 1 },
    ...{ box: boundsOf(pointsAt(landmarks, oval)), angle: Math.atan2(right.y, right.x) },
    surface: { bareAt: valueIn(seen.face), wornAt: valueIn(seen.things) },
  }
}
