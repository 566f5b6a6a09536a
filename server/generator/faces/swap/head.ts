import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { leftBrow, leftEye, lips, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { belowOf, browsOf, widened } from '@server/generator/faces/swap/areas'
import { mirrored } from '@server/generator/faces/swap/fit'
import { withoutStubble } from '@server/generator/faces/swap/specks'
import { bareSkinBehind } from '@server/generator/faces/swap/spectacles'
import { blended } from '@server/generator/pixels/blend'
import { cropped, cutValues, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/** What a swap has to know of a head, whether its face is taken or makes room for another one. */
export interface Head {
  picture: Picture
  face: FaceStudy
  /** Where nothing of the face can be taken or changed: hair, hands, glasses. */
  covered: Values
  /** Hairs of the beard, which a face takes along. */
  beard: Values
  /** Skin that glasses or a beard hid: nobody knows its folds and gleams. */
  guessed: Values
  /** Glasses that a face takes along. */
  glasses: Values
}

/** All masks of a head, each changed in the same way. */
export const masksOf = ({ covered, beard, guessed, glasses }: Head, work: (mask: Values) => Values) => ({
  ...{ covered: work(covered), beard: work(beard), guessed: work(guessed), glasses: work(glasses) },
})

/** What covers less of a face, in shares of its size, has gaps: on other skin such a beard would be dirt. */
const leastBeard = 0.13

/** A face comes with its beard, and with its glasses where no others are in their place. */
export async function takenHead(person: KnownPerson, withGlasses: boolean): Promise<Head> {
  const [parts, { eyeWear, beard: own }] = [await person.parts(), await person.appearance()]
  const beard = own && sumOf(own.hairs) > leastBeard * person.face.size ** 2 ? own : null
  if (eyeWear && withGlasses) {
    const picture = beard ? person.study.picture : await withoutStubble(person, person.study.picture)
    const head = takenFrom(picture, person.face, parts, eyeWear.mask, beard)
    const { width, height } = picture
    const frame = blurred(eyeWear.mask, width, height, person.face.size * 0.006).map((value) =>
      smoothStep(value, 0.05, 0.4),
    )
    return { ...head, picture: blended(head.picture, picture, frame), guessed: nothingIn(picture), glasses: frame }
  }
  const unframed = await person.withoutGlasses()
  const filled = beard ? unframed : await withoutStubble(person, unframed)
  const { picture, guessed } = eyeWear
    ? bareSkinBehind(filled, person.face, eyeWear.mask, parts.facial)
    : { picture: filled, guessed: nothingIn(filled) }
  return { ...takenFrom(picture, person.face, parts, eyeWear?.mask, beard), guessed, glasses: nothingIn(filled) }
}

/** Lips and teeth between cheeks are as much of the face as these, whatever a laugh is taken for. */
function withMouth({ width, height }: Picture, { landmarks, size }: FaceStudy, facial: Values): Values {
  const part = (by: number) => filled(width, height, grown(pointsAt(landmarks, lips), by), size * 0.01)
  const mouth = part(1.15)
  const around = combine(part(1.7), mouth, (wide, inner) => wide * (1 - inner))
  return sumOf(product(around, facial)) > sumOf(around) * 0.75 ? merged(facial, mouth) : facial
}

function takenFrom(
  picture: Picture,
  face: FaceStudy,
  { facial, hair, things }: Shown,
  glasses?: Values,
  beard?: Pick<OwnBeard, 'hairs'> | null,
): Omit<Head, 'guessed' | 'glasses'> {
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
      beard.hairs,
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
  const covered = blurred(whole, width, height, face.size * 0.015).map((value, at) => {
    const bare = Math.min(whole[at]!, smoothStep(value, 0.5, 0.9)) * (1 - worn[at]!)
    const hairy = bearded?.[at] ?? 0
    return 1 - Math.max(bare, behindGlasses?.[at] ?? 0, hairy) * (1 - locks[at]! * (1 - hairy))
  })
  return {
    picture: withoutStrands(picture, face, onlyLocks, beard?.hairs),
    face,
    covered,
    beard: beard?.hairs ?? nothingIn(picture),
  }
}

const nothingIn = ({ red }: Picture): Values => new Float32Array(red.length)

/** Single hairs that hang from locks over the skin would be scratches on another head. */
function withoutStrands(picture: Picture, face: FaceStudy, hair: Values, beard = nothingIn(picture)): Picture {
  const { landmarks, size } = face
  const { width, height } = picture
  const part = (outline: readonly number[], by: number) =>
    filled(width, height, grown(pointsAt(landmarks, outline), by), size * 0.01)
  const rest = [...browsOf(face, width, height), part(lips, 1.1)]
  const hairs = blurred(beard, width, height, size * 0.03).map((value) => smoothStep(value, 0.02, 0.2))
  const features = merged(part(leftEye, 1.2), part(rightEye, 1.2), hairs, ...rest)
  // Lashes and the lines around an eye would darken its lids.
  const skin = merged(part(leftEye, 1.6), part(rightEye, 1.6), hair, features).map((value) => 1 - value)
  const beside = blurred(hair, width, height, size * 0.05).map(
    (value, at) => smoothStep(value, 0.06, 0.25) * (1 - features[at]!),
  )
  const even = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const [near, wide] = [even(skin, 0.035), even(skin, 0.08)]
  return mapPlanes(picture, (plane) => {
    const known = product(plane, skin)
    const [close, broad] = [even(known, 0.035), even(known, 0.08)]
    return plane.map((value, at) => {
      // Between brow and eye there is hardly any skin that tells its light.
      const closely = smoothStep(near[at]!, 0.02, 0.2)
      const bare = mix(broad[at]! / (wide[at]! + 1e-4), close[at]! / (near[at]! + 1e-4), closely)
      return mix(value, bare, beside[at]! * closely)
    })
  })
}

/**
 * Glasses and beard belong to a head as its hair does: nobody has seen the chin below a beard. `picture` may show its skin in
 * another colour.
 */
export async function wearingHead(person: KnownPerson, picture: Picture): Promise<Head> {
  const { eyeWear, beard } = await person.appearance()
  return wearingFrom(picture, person.face, await person.parts(), eyeWear?.mask, beard?.hairs)
}

function wearingFrom(
  picture: Picture,
  face: FaceStudy,
  parts: Shown,
  glasses?: Values,
  beard = nothingIn(picture),
): Head {
  const { width, height } = picture
  const frame = glasses && blurred(glasses, width, height, face.size * 0.006)
  const things = besideEyes(picture, face, parts.things)
  // Loose hairs of a brow reach the temple, and what is left of a single lock above one would look cut off.
  const brows = merged(...browsOf(face, width, height).map((brow) => widened(brow, face, width, height, 0.045)))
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
  return { picture, face, covered, beard, guessed: nothingIn(picture), glasses: nothingIn(picture) }
}

/** Brows pass for hair: of what `hides` a face, only thick locks of `hair` hide them. */
function besideBrows(
  hides: Values,
  hair: Values,
  brows: Values,
  { size }: FaceStudy,
  { width, height }: Picture,
): Values {
  const thick = blurred(hair, width, height, size * 0.035)
  return hides.map((value, at) => mix(value, hair[at]! * smoothStep(thick[at]!, 0.38, 0.5), brows[at]!))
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
