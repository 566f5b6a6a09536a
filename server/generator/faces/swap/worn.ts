import { bent } from '@server/generator/faces/bend'
import {
  leftBrow,
  leftEye,
  lips,
  mouth,
  nose as noseOutline,
  oval,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy, turnOf } from '@server/generator/faces/study'
import { fittedOnto, gazeOnto, keepsLaugh } from '@server/generator/faces/swap/fit'
import { type Head, inMirror } from '@server/generator/faces/swap/head'
import { inLightOf, inToneOf } from '@server/generator/faces/swap/light'
import { blended, joined } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import { type Point, readSharp, shiftAt, warpFrom } from '@server/generator/pixels/warp'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/**
 * The one's eyes, brows, nose and mouth on the other's head, which keeps its outline, skin, hair, glasses, beard, gaze and
 * laugh.
 */
export function worn(given: Head, target: Head): Picture {
  const { width, height } = target.picture
  const [from, to] = [turnOf(given.face), turnOf(target.face)]
  const source = Math.abs(from - to) > Math.abs(from + to) + 0.04 ? inMirror(given) : given
  const keepsMouth = keepsLaugh(source.face, target.face)
  const places = fittedOnto(source.face, target.face, ownShare, keepsMouth)
  // The head's own features make room first: each lies below the one that takes its place, and none looks out beside it.
  const own = laidOnto(target, target, places)
  const { face } = own
  const { nose, others } = featuresOf(face, width, height, keepsMouth)
  let { picture, seen } = litOn(own, laidOnto(source, target, places))
  const [left, right] = sidesOf(face, width, height)
  const hiddenOn = (side: Values) =>
    1 - sumOf(product(product(others, side), seen)) / (sumOf(product(others, side)) + 1e-3)
  const hiddenSide = hiddenOn(left) > hiddenOn(right) ? left : right
  if (hiddenOn(hiddenSide) > mostHidden) {
    const half = litOn(own, laidOnto(inMirror(source), target, places))
    picture = blended(picture, half.picture, hiddenSide)
    seen = seen.map((value, at) => mix(value, half.seen[at]!, hiddenSide[at]!))
  }
  const wished = combine(nose, others, (one, other) => Math.max(one * noseShare, other))
  const area = areaOf(face, width, height)
  const inside = area(oval, 0.95, 0.03)
  const mask = blurred(wished, width, height, face.size * 0.03).map(
    (value, at) => smoothStep(value, 0.05, 0.9) * inside[at]! * (1 - own.covered[at]!) * seen[at]!,
  )
  const whole = joined(own.picture, picture, blurred(mask, width, height, face.size * 0.006))
  // Coarse shapes join over a wide strip, which would reach the wall beside a bald head.
  return blended(own.picture, whole, area(oval, 1, 0.015))
}

/** The form of the nose is there already; shade that a lamp on the other side has made would be a stain. */
const noseShare = 0.45

/** If more of one side's eye and brow lies below a fringe or in deep shade, the other side tells what they are like. */
const mostHidden = 0.12

/** The two halves of a face, softly parted. */
function sidesOf({ at: placeOf, right, size }: FaceStudy, width: number, height: number): [Values, Values] {
  const { x, y } = placeOf(168)
  const beyond = Float32Array.from({ length: width * height }, (_, at) =>
    smoothStep((((at % width) - x) * right.x + (Math.floor(at / width) - y) * right.y) / size, -0.05, 0.05),
  )
  return [beyond.map((value) => 1 - value), beyond]
}

/** A face in the light of the head that it lies on, and where something of it shows. */
function litOn({ picture: like, face, covered }: Head, laid: Head): { picture: Picture; seen: Values } {
  const open = combine(laid.covered, covered, (one, other) => (1 - one) * (1 - other))
  const { picture, seen } = inLightOf(laid.picture, face, like, face, open)
  return {
    picture: inToneOf(picture, like, face, open),
    seen: combine(laid.covered, seen, (hidden, share) => smoothStep(hidden, 0.5, 0.1) * share),
  }
}

const outlines = new Set([...leftEye, ...rightEye, ...lips, ...mouth, ...leftBrow, ...rightBrow, ...oval])
/** Every place would take four times as long to bend and look the same. */
const anchors = Array.from({ length: 468 }, (_, index) => index).filter(
  (index) => index % 3 === 0 || outlines.has(index),
)

/** So much of a face's own proportions is left; the head's own ones fit its outline. */
const ownShare = 0.85

/** A face bent onto another head, or onto its own one with other features. */
function laidOnto(source: Head, target: Head, places: Point[]): Head {
  const { width, height } = target.picture
  const { size, centre } = target.face
  const gaze = gazeOnto(source.face, target.face, places)
  const pairs = [...anchors.map((index) => ({ from: source.face.at(index), to: places[index]! })), ...gaze]
  const bend = bent(
    pairs.map(({ to }) => ({ x: (to.x - centre.x) / size, y: (to.y - centre.y) / size })),
    pairs.map(({ from }) => from),
    0.0005,
  )
  // Around a face its own head stays as it is.
  const inside = source === target && filled(width, height, pointsAt(target.face.landmarks, oval), size * 0.04)
  const warp = warpFrom(width, height, 4, (x, y) => {
    const [u, v] = [(x - centre.x) / size, (y - centre.y) / size]
    if (Math.abs(u) > 0.9 || Math.abs(v) > 1.1) return inside ? { x, y } : { x: -1e5, y: -1e5 }
    const from = bend(u, v)
    if (!inside) return from
    const share = smoothStep(inside[Math.min(height - 1, y) * width + Math.min(width - 1, x)]!, 0.3, 0.9)
    return { x: mix(x, from.x, share), y: mix(y, from.y, share) }
  })
  const { width: lastX, height: lastY } = source.picture
  const planes = [...planesOf(source.picture), source.covered.map((value) => 1 - value)]
  const [red, green, blue, free] = planes.map(() => new Float32Array(width * height)) as [
    Values,
    Values,
    Values,
    Values,
  ]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const shift = shiftAt(warp, x, y)
      const [fromX, fromY] = [x + shift.x, y + shift.y]
      const isBeyond = fromX < 0 || fromY < 0 || fromX > lastX - 1 || fromY > lastY - 1
      if (isBeyond && !inside) continue
      readSharp(planes, lastX, lastY, fromX, fromY, [red, green, blue, free], y * width + x)
    }
  }
  const landmarks = target.face.landmarks.slice()
  for (const [index, { x, y }] of places.entries()) landmarks.set([x, y], index * 3)
  return {
    picture: { width, height, red, green, blue },
    face: faceStudy(landmarks),
    covered: free.map((value) => 1 - value),
  }
}

/** The inside of some landmarks, grown and softened by shares of the face's size. */
const areaOf =
  ({ landmarks, size }: FaceStudy, width: number, height: number) =>
  (indices: readonly number[], by: number, soft = 0.008): Values =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), size * soft)

/** The hollows of the eyes below the brows, with the shade that lies in them. */
const hollows = [
  [226, 31, 228, 229, 230, 231, 232, 233, 244, 189, 221, 222, 223, 224, 225, 113],
  [446, 261, 448, 449, 450, 451, 452, 453, 464, 413, 441, 442, 443, 444, 445, 342],
]
const betweenBrows = [107, 9, 336, 285, 417, 351, 6, 122, 193, 55]

/** All that gives a face its looks, with what lies around it, such as make-up and folds. */
function featuresOf(
  face: FaceStudy,
  width: number,
  height: number,
  keepsMouth: boolean,
): { nose: Values; others: Values } {
  const area = areaOf(face, width, height)
  const middle = merged(area(betweenBrows, 1.1), area(noseOutline, 1.15))
  const around = merged(
    // Brows are thin: hairs of bushy ones stand far above their outline.
    ...[leftBrow, rightBrow].map((brow) => area(brow, 1.3, 0.016).map((value) => smoothStep(value, 0.08, 0.5))),
    ...hollows.map((hollow) => area(hollow, 1.15)),
  )
  if (!keepsMouth) return { nose: middle, others: merged(around, area(lips, 1.3)) }
  const own = area(lips, 1.15, 0.015)
  const free = (values: Values) => combine(values, own, (value, lip) => value * (1 - lip))
  return { nose: free(middle), others: free(around) }
}
