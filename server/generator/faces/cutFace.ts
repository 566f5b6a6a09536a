import { mirrorPlaces } from '@server/generator/characters/fitted'
import { eyeWearOf, frameOf } from '@server/generator/faces/bareEyes'
import { oval, place, pointsAt } from '@server/generator/faces/landmarks'
import { peopleSeen } from '@server/generator/faces/seenPeople'
import { type FaceStudy, faceStudy, outlinesOf, type Study } from '@server/generator/faces/study'
import { cropped, cutValues, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import { irises } from '@/engine/vision/faceDetails'
import { clamp, smoothStep } from '@/platform/numbers'

/** A head and a little around it: a group photo has many faces, and most of it stays as it is. */
export interface CutFace {
  picture: Picture
  face: FaceStudy
  outlines: ReturnType<typeof outlinesOf>
  /** What hides the face: hair, hands, leaves. Glasses belong to who wears them. */
  covered: Values
  /** The frame of glasses, or dark ones as a whole. */
  glasses?: Values
  /** Nothing of the eyes can be seen behind them. */
  isDark: boolean
  left: number
  top: number
}

/** All that comes onto another head; where the picture is clear, nothing does. */
export type TakenFace = Pick<CutFace, 'picture' | 'face' | 'glasses'>

/** `isPlace`: another face comes onto it, and hands or a hat stay before that. */
export async function cutFace(whole: Study, wholeFace: FaceStudy, isPlace: boolean): Promise<CutFace> {
  const { width: fullWidth, height: fullHeight } = whole.picture
  const { centre, size } = wholeFace
  const left = Math.max(0, Math.floor(centre.x - size * 1.1))
  const top = Math.max(0, Math.floor(centre.y - size * 1.2))
  const width = Math.min(fullWidth, Math.ceil(centre.x + size * 1.1)) - left
  const height = Math.min(fullHeight, Math.ceil(centre.y + size * 1.2)) - top
  const part = (values: Values) => cutValues(values, fullWidth, fullHeight, left, top, width, height)
  const face = faceStudy(
    wholeFace.landmarks.map((value, index) => (index % 3 === 0 ? value - left : index % 3 === 1 ? value - top : value)),
  )
  const study: Study = {
    picture: cropped(whole.picture, left, top, width, height),
    person: part(whole.person),
    light: part(whole.light),
    faces: [face],
  }
  const all = await peopleSeen(whole)
  const seen = Object.fromEntries(Object.entries(all).map(([kind, values]) => [kind, part(values)])) as BodyKinds
  const { loose, held } = overFace(seen, study.picture, face)
  const outlines = outlinesOf(face, width, height)
  const parts = { ...outlines, things: seen.things, facial: seen.face }
  const worn = eyeWearOf(study, face, parts, 0.008)
  const brow = face.at(place.betweenBrows)
  const frame = worn && frameOf(study, face, worn, parts)
  // A brim close above the frame is no part of it.
  const glasses = frame?.map((value, at) => {
    const below = ((at % width) - brow.x) * face.down.x + (Math.floor(at / width) - brow.y) * face.down.y
    return value * smoothStep(below / size, -0.07, -0.03)
  })
  const base = { picture: study.picture, face, outlines, left, top }
  const isDark = !!worn?.isDark
  return { ...base, covered: isPlace ? held : loose, glasses, isDark }
}

/** What lies over a face, such as hair, glasses, hands and leaves; a beard belongs to it. */
function overFace({ hair, things, body, background }: BodyKinds, { width, height }: Picture, face: FaceStudy) {
  const outline = pointsAt(face.landmarks, oval)
  const [whole, middle] = [1.05, 1].map((by) => filled(width, height, grown(outline, by), face.size * 0.02)) as [
    Values,
    Values,
  ]
  const nose = face.at(place.noseBase)
  // Hair that goes on beside the jaw hangs there and is no beard.
  const beside = grown(outline, 1.2)
  const hanging = jaw.map((places) => {
    const found = places.map((index) => {
      const { x, y } = beside[oval.indexOf(index)]!
      return hair[clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)]!
    })
    return smoothStep(found.reduce((sum, value) => sum + value, 0) / found.length, 0.3, 0.6)
  })
  const loose = hair.map((value, at) => {
    const leaf = background[at]! * middle[at]!
    if (!value || !whole[at]) return Math.max(value, leaf)
    const [x, y] = [((at % width) - nose.x) / face.size, (Math.floor(at / width) - nose.y) / face.size]
    const [across, below] = [x * face.right.x + y * face.right.y, x * face.down.x + y * face.down.y]
    const lock = hanging[across < 0 ? 0 : 1]! * smoothStep(Math.abs(across), 0.12, 0.25)
    return Math.max(leaf, value * (1 - whole[at]! * smoothStep(below, -0.08, 0.02) * (1 - lock)))
  })
  // A hand before the mouth is not taken along, but the throat below the chin does no harm.
  const inner = filled(width, height, grown(outline, 0.92), face.size * 0.02)
  return {
    loose: loose.map((value, at) => Math.min(1, value + body[at]! * inner[at]!)),
    held: loose.map((value, at) => Math.min(1, value + things[at]! + body[at]!)),
  }
}

/** The sides of the jaw, below the ears. */
const jaw = [
  [132, 58, 172],
  [361, 288, 397],
]

/** Seen in a mirror; each place of the face changes with the one across its middle. */
export function mirrored({ picture, face, glasses }: TakenFace): TakenFace {
  const { width } = picture
  const turn = (values: Values) => values.map((_, at) => values[at + width - 1 - 2 * (at % width)]!)
  const landmarks = face.landmarks.slice()
  for (const [index, other] of [...mirrorPlaces, ...irises.left, ...irises.right].entries()) {
    if (index * 3 >= landmarks.length) break
    landmarks[index * 3] = width - 1 - face.landmarks[other * 3]!
    landmarks[index * 3 + 1] = face.landmarks[other * 3 + 1]!
    landmarks[index * 3 + 2] = face.landmarks[other * 3 + 2]!
  }
  return {
    picture: { ...mapPlanes(picture, turn), alpha: picture.alpha && turn(picture.alpha) },
    face: faceStudy(landmarks),
    glasses: glasses && turn(glasses),
  }
}
