import {
  centreOf,
  leftBrow,
  leftEye,
  lips,
  mouth,
  oval,
  place,
  pointAt,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import { peopleOf } from '@server/generator/models/people'
import { type Colour, fromMask, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { luminanceOf, merged } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import type { Box, Clearness } from '@/engine/vision/seen'
import type { Head } from '@/engine/vision/trained/people'
import { smoothStep } from '@/platform/numbers'

/** What clothes are measured by; a head seen from the side tells as much. */
export interface Wearer {
  /** From ear to ear; wrinkles, brushes and shifts are shares of it. */
  size: number
  centre: Point
  chin: Point
}

/** One face with the measures that all work on it is sized by. */
export interface FaceStudy extends Wearer {
  landmarks: Float32Array
  clear?: Clearness
  /** Unit vectors to the picture's right and down, leaning with the head. */
  right: Point
  down: Point
  at(index: number): Point
  /** A place by its way from another one, in shares of `size` along the head's own directions. */
  from(start: number | Point, right: number, down: number): Point
}

/** A picture of people, taken apart: who is in it, and where skin, hair and clothes are. */
export interface Study {
  picture: Picture
  faces: FaceStudy[]
  /** Heads seen from the side or from behind: only their clothes can be changed, and a tap on one means nobody else. */
  profiles?: Box[]
  person: Values
  light: Values
}

export async function studied(picture: Picture): Promise<Study> {
  const people = peopleOf(picture)
  const heads = headsOf(await people.heads())
  return { picture, ...heads, person: fromMask(await people.everybody()), light: luminanceOf(picture) }
}

export type Heads = Pick<Study, 'faces' | 'profiles'>

/** Only who is in the picture, which takes a fraction of the time. */
export const headsIn = async (picture: Picture): Promise<Heads> => headsOf(await peopleOf(picture).faces())

const headsOf = (heads: Head[]): Heads => ({
  faces: heads.flatMap(({ landmarks, clear }) => (landmarks ? [faceStudy(landmarks, clear)] : [])),
  profiles: heads.flatMap(({ landmarks, box }) =>
    // Long hair goes on below the head.
    landmarks ? [] : [{ ...box, height: Math.min(box.height, box.width * 1.3) }],
  ),
})

export function faceStudy(landmarks: Float32Array, clear?: Clearness): FaceStudy {
  const at = (index: number) => pointAt(landmarks, index)
  const [leftOuter, rightOuter] = [at(place.leftEyeOuter), at(place.rightEyeOuter)]
  const eyes = Math.hypot(rightOuter.x - leftOuter.x, rightOuter.y - leftOuter.y)
  const right = { x: (rightOuter.x - leftOuter.x) / eyes, y: (rightOuter.y - leftOuter.y) / eyes }
  const down = { x: -right.y, y: right.x }
  const outline = pointsAt(landmarks, oval)
  const [top, chin] = [at(place.top), at(place.chin)]
  const tall = Math.hypot(chin.x - top.x, chin.y - top.y)
  const wide = Math.hypot(at(place.rightSide).x - at(place.leftSide).x, at(place.rightSide).y - at(place.leftSide).y)
  // A turned head is narrow; its height tells its size then.
  const size = Math.max(wide, tall * 0.72)
  const from = (start: number | Point, toRight: number, toDown: number): Point => {
    const point = typeof start === 'number' ? at(start) : start
    return {
      x: point.x + (right.x * toRight + down.x * toDown) * size,
      y: point.y + (right.y * toRight + down.y * toDown) * size,
    }
  }
  return { landmarks, clear, size, centre: centreOf(outline), chin, right, down, at, from }
}

/** Whether a place belongs to somebody's head and hair, roughly. */
export const isOnHead = ({ centre, size }: FaceStudy, x: number, y: number): boolean =>
  Math.hypot((x - centre.x) / 0.85, (y - centre.y) / 1.1) < size

/** The largest face; the others stand behind or beside. */
export const mainFace = ({ faces }: Pick<Study, 'faces'>): FaceStudy | undefined =>
  [...faces].sort((one, other) => other.size - one.size)[0]

/** How far a head is turned: 0 seen from the front, 0.5 and −0.5 where one cheek is hidden. */
export function turnOf(face: FaceStudy): number {
  const along = (from: number, to: number) => {
    const [one, other] = [face.at(from), face.at(to)]
    return (other.x - one.x) * face.right.x + (other.y - one.y) * face.right.y
  }
  const left = along(place.leftSide, 1)
  return left / (left + along(1, place.rightSide)) - 0.5
}

/** How much of one half of the face is seen, the left one in the picture below 0: from 0 to 1. */
export function halfSeen(face: FaceStudy, side: number): number {
  const turn = turnOf(face)
  return smoothStep(side < 0 ? 0.5 + turn : 0.5 - turn, 0.08, 0.4)
}

export interface FaceParts {
  /** Everything inside the outline of the face, with what grows or lies on it. */
  face: Values
  skin: Values
  eyes: Values
  brows: Values
  lips: Values
  /** Between the lips: teeth, tongue. */
  mouth: Values
  /** Also neck and ears. */
  allSkin: Values
  hair: Values
  clothes: Values
  skinColour: Colour
  hairColour: Colour
}

/** What the landmarks alone tell. */
export function outlinesOf(
  { landmarks, size }: FaceStudy,
  width: number,
  height: number,
): Pick<FaceParts, 'face' | 'eyes' | 'brows' | 'lips' | 'mouth'> {
  const soft = Math.max(0.8, size * 0.008)
  const mask = (indices: readonly number[], by = 1, feather = soft) =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), feather)
  return {
    face: mask(oval, 1.02, soft * 2),
    eyes: merged(mask(leftEye, 1.12), mask(rightEye, 1.12)),
    brows: merged(mask(leftBrow, 1.12), mask(rightBrow, 1.12)),
    lips: mask(lips, 1.03),
    mouth: mask(mouth),
  }
}

/** The middle value of each part, which a few wrong places do not move. */
export function medianOf(colours: Colour[]): Colour {
  return [0, 1, 2].map(
    (index) => colours.map((colour) => colour[index]!).sort((a, b) => a - b)[colours.length >> 1]!,
  ) as unknown as Colour
}
