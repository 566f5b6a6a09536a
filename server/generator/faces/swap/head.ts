import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { leftBrow, leftEye, lips, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { belowOf, browsOf, widened } from '@server/generator/faces/swap/areas'
import { beardless } from '@server/generator/faces/swap/beardless'
import { mirrored } from '@server/generator/faces/swap/fit'
import { cropped, cutValues, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import { shiftAt, type Warp, warped, warpedValues } from '@server/generator/pixels/warp'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/** What a swap has to know of a head, whether its face is taken or makes room for another one. */
export interface Head {
  picture: Picture
  face: FaceStudy
  /** Where nothing of the face can be taken or changed: hair, hands, glasses. */
  covered: Values
  /** Hairs of the beard, also of a few days: a face takes them along, but they tell nothing of its skin. */
  beard: Values
  /** Glasses that a face takes along. */
  glasses: Values
}

/** How much of a face its beard covers, in shares of its size. */
export const beardOn = (hairs: Values, { size }: FaceStudy): number => sumOf(hairs) / size ** 2

/** Less is a shadow. */
export const leastBeard = 0.06

export const isFull = (hairs: Values, face: FaceStudy): boolean => beardOn(hairs, face) > 0.25

/** All masks of a head, each changed in the same way. */
export const masksOf = ({ covered, beard, glasses }: Head, work: (mask: Values) => Values) => ({
  ...{ covered: work(covered), beard: work(beard), glasses: work(glasses) },
})

/** A face comes with its beard, and with its glasses where no others are in their place. */
export async function takenHead(person: KnownPerson, withGlasses: boolean): Promise<Head> {
  const { study, face } = person
  const { eyeWear, beard } = await person.appearance()
  const picture = withGlasses ? study.picture : await person.withoutGlasses()
  const { hairs } = await person.beard()
  const frame =
    eyeWear && withGlasses
      ? blurred(eyeWear.mask, picture.width, picture.height, face.size * 0.006).map((value) =>
          smoothStep(value, 0.05, 0.4),
        )
      : nothingIn(picture)
  const covered = coveredOn(picture, face, await person.parts(), eyeWear?.mask, beard?.hairs)
  return { picture, face, covered, beard: hairs, glasses: frame }
}

/** Lips and teeth between cheeks are as much of the face as these, whatever a laugh is taken for. */
function withMouth({ width, height }: Picture, { landmarks, size }: FaceStudy, facial: Values): Values {
  const part = (by: number) => filled(width, height, grown(pointsAt(landmarks, lips), by), size * 0.01)
  const mouth = part(1.15)
  const around = combine(part(1.7), mouth, (wide, inner) => wide * (1 - inner))
  return sumOf(product(around, facial)) > sumOf(around) * 0.75 ? merged(facial, mouth) : facial
}

/** Where hair, hands and other things hide a face; neither its own glasses nor its beard do. */
function coveredOn(
  picture: Picture,
  face: FaceStudy,
  { facial, hair, things }: Shown,
  glasses?: Values,
  beard?: Values,
): Values {
  const { width, height } = picture
  const worn = glasses ? combine(things, glasses, (value, own) => value * (1 - own)) : besideEyes(picture, face, things)
  const inside = (outline: readonly number[]) =>
    filled(width, height, pointsAt(face.landmarks, outline), face.size * 0.01)
  // Beside locks lie single hairs and the shade that they throw.
  const near = blurred(hair, width, height, face.size * 0.045).map((value, at) =>
    Math.max(hair[at]!, smoothStep(value, 0.02, 0.15)),
  )
  // Strands at the temple are no brow, though as thin.
  const brows = merged(inside(leftBrow), inside(rightBrow))
  const locks = besideBrows(near, hair, brows, face, picture)
  // A thick beard passes for hair, up to the ears.
  const below = belowOf(face, 168, width)
  const bearded =
    beard &&
    merged(
      beard,
      inside(lips),
      inside(oval).map((value, at) => value * smoothStep(below(at), 0.12, 0.2)),
    )
  // Right beside its outline a face has the colour of what lies behind it.
  const onlyLocks = besideBrows(hair, hair, brows, face, picture)
  const ownBrows = browsIn(hair, onlyLocks)
  const seen = merged(withMouth(picture, face, facial), ownBrows)
  const whole = glasses ? merged(seen, glasses) : seen
  // What took the place of a frame is as good as seen.
  const behindGlasses =
    glasses && blurred(glasses, width, height, face.size * 0.02).map((value) => smoothStep(value, 0.02, 0.1))
  return blurred(whole, width, height, face.size * 0.015).map((value, at) => {
    const bare = Math.min(whole[at]!, smoothStep(value, 0.5, 0.9)) * (1 - worn[at]!)
    const hairy = bearded?.[at] ?? 0
    return 1 - Math.max(bare, behindGlasses?.[at] ?? 0, hairy) * (1 - locks[at]! * (1 - hairy))
  })
}

const nothingIn = ({ red }: Picture): Values => new Float32Array(red.length)

/**
 * Glasses belong to a head as its hair does. A beard goes where the new face comes with less of one: `taken` tells. Its skin is
 * seen as `toned` shows it.
 */
export async function wearingHead(
  person: KnownPerson,
  taken: Head,
  toned: (picture: Picture) => Picture,
): Promise<Head> {
  const { study, face } = person
  const [{ eyeWear }, parts, beard] = [await person.appearance(), await person.parts(), await person.beard()]
  const own = beardOn(beard.hairs, face)
  const goes = own > leastBeard && beardOn(taken.beard, taken.face) < own * 0.7
  const picture = goes ? beardless(study, face, parts, beard, toned) : toned(study.picture)
  const head = wearingFrom(picture, face, parts, beard.hairs, eyeWear?.mask)
  return goes ? { ...head, beard: nothingIn(picture) } : head
}

function wearingFrom(picture: Picture, face: FaceStudy, parts: Shown, beard: Values, glasses?: Values): Head {
  const { width, height } = picture
  const frame = glasses && blurred(glasses, width, height, face.size * 0.006)
  const things = besideEyes(picture, face, parts.things)
  // A brow that passes for hair reaches the temple with its loose ends; what crosses another one are strands of the fringe.
  const taken = browsOf(face, width, height).filter((brow) => sumOf(product(brow, parts.hair)) > sumOf(brow) * 0.3)
  const brows = merged(nothingIn(picture), ...taken.map((brow) => widened(brow, face, width, height, 0.045)))
  const hair = besideBrows(parts.hair, parts.hair, brows, face, picture)
  const seen = merged(withMouth(picture, face, parts.facial), browsIn(parts.hair, hair))
  const bare = merged(
    combine(seen, hair, (value, hides) => value * (1 - hides)),
    beard,
  )
  const covered = bare.map((value, at) => {
    const rim = frame ? smoothStep(frame[at]!, 0.05, 0.4) : 0
    return 1 - value * (1 - things[at]!) * (1 - rim)
  })
  return { picture, face, covered, beard, glasses: nothingIn(picture) }
}

/** Brows pass for hair: of what `hides` a face, only thick locks of `hair` hide them. */
function besideBrows(
  hides: Values,
  hair: Values,
  brows: Values,
  { size }: FaceStudy,
  { width, height }: Picture,
): Values {
  // Single strands would end in mid-air like the teeth of a comb.
  const [thick, even] = [0.035, 0.012].map((spread) => blurred(hair, width, height, size * spread)) as [Values, Values]
  return hides.map((value, at) => mix(value, even[at]! * smoothStep(thick[at]!, 0.38, 0.5), brows[at]!))
}

/** What passed for hair and is none. */
const browsIn = (hair: Values, locks: Values): Values =>
  combine(hair, locks, (value, lock) => Math.max(0, value - lock))

type Shown = Pick<SeenParts, 'facial' | 'hair' | 'things'>

/** Dark make-up passes for glasses. */
function besideEyes({ width, height }: Picture, face: FaceStudy, values: Values): Values {
  const eyes = [leftEye, rightEye].map((eye) =>
    filled(width, height, grown(pointsAt(face.landmarks, eye), 1.6), face.size * 0.015),
  )
  return combine(values, merged(...eyes), (value, eye) => value * (1 - eye))
}

/** As much of a head as a new face, its jaw and the light on them reach: the rest of its picture would only take time. */
export function closely(whole: Head): { head: Head; x: number; y: number } {
  const { picture, face } = whole
  const { centre, size } = face
  const [x, y] = [Math.max(0, Math.floor(centre.x - size)), Math.max(0, Math.floor(centre.y - size * 0.95))]
  const width = Math.min(picture.width, Math.ceil(centre.x + size)) - x
  const height = Math.min(picture.height, Math.ceil(centre.y + size * 1.2)) - y
  const cut = (values: Values) => cutValues(values, picture.width, picture.height, x, y, width, height)
  const landmarks = face.landmarks.map((value, at) => value - [x, y, 0][at % 3]!)
  const head = {
    picture: cropped(picture, x, y, width, height),
    face: faceStudy(landmarks, face.clear),
    ...masksOf(whole, cut),
  }
  return { head, x, y }
}

/** A head bent with all that is known of it. */
export function bentBy(head: Head, warp: Warp): Head {
  const { picture, face } = head
  const { width, height } = picture
  const landmarks = face.landmarks.slice()
  for (let index = 0; index * 3 < landmarks.length; index++) {
    const { x, y } = face.at(index)
    // The grid tells where a colour comes from: a place goes the other way.
    let place = { x, y }
    for (let round = 0; round < 4; round++) {
      const shift = shiftAt(warp, place.x, place.y)
      place = { x: x - shift.x, y: y - shift.y }
    }
    landmarks.set([place.x, place.y], index * 3)
  }
  return {
    picture: warped(picture, warp),
    face: faceStudy(landmarks, face.clear),
    ...masksOf(head, (values) => warpedValues(values, width, height, warp)),
  }
}

/** Seen in a mirror, a head that looks to the other side looks to this one. */
export function inMirror(head: Head): Head {
  const { picture, face } = head
  const { width } = picture
  const flip = (values: Values) => values.map((_, at) => values[at + width - 1 - 2 * (at % width)]!)
  return {
    picture: mapPlanes(picture, flip),
    face: mirrored(face, width),
    ...masksOf(head, flip),
  }
}
