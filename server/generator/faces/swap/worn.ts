import { bent } from '@server/generator/faces/bend'
import {
  leftBrow,
  leftEye,
  lips,
  mouth,
  nose,
  oval,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy, turnOf } from '@server/generator/faces/study'
import { fittedOnto, gazeOnto, keepsLaugh } from '@server/generator/faces/swap/fit'
import { type Head, inMirror } from '@server/generator/faces/swap/head'
import { inLightOf } from '@server/generator/faces/swap/light'
import { joined } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, merged } from '@server/generator/pixels/values'
import { readSharp, shiftAt, warpFrom } from '@server/generator/pixels/warp'
import { smoothStep } from '@/platform/numbers'

/**
 * The one's eyes, brows, nose and mouth on the other's head, which keeps its outline, skin, hair, glasses, beard, gaze and
 * laugh.
 */
export function worn(given: Head, target: Head): Picture {
  const { picture, face } = target
  const { width, height } = picture
  const [from, to] = [turnOf(given.face), turnOf(face)]
  const source = Math.abs(from - to) > Math.abs(from + to) + 0.04 ? inMirror(given) : given
  const keepsMouth = keepsLaugh(source.face, face)
  const laid = laidOnto(source, target, keepsMouth)
  const open = combine(laid.covered, target.covered, (one, other) => (1 - one) * (1 - other))
  const { picture: lit, seen } = inLightOf(laid.picture, laid.face, picture, face, open)
  const features = merged(
    ...[laid.face, face].map((one) => featuresOf(one, width, height, keepsMouth, one === face ? 1.3 : 1.15)),
  )
  const inside = areaOf(face, width, height)(oval, 0.95, 0.03)
  const mask = blurred(features, width, height, face.size * 0.03).map(
    (value, at) =>
      smoothStep(value, 0.05, 0.7) *
      inside[at]! *
      (1 - target.covered[at]!) *
      smoothStep(laid.covered[at]!, 0.5, 0.1) *
      seen[at]!,
  )
  return joined(picture, lit, blurred(mask, width, height, face.size * 0.006))
}

const outlines = new Set([...leftEye, ...rightEye, ...lips, ...mouth, ...leftBrow, ...rightBrow, ...oval])
/** Every place would take four times as long to bend and look the same. */
const anchors = Array.from({ length: 468 }, (_, index) => index).filter(
  (index) => index % 3 === 0 || outlines.has(index),
)

/** So much of a face's own proportions is left; the head's own ones fit its outline. */
const ownShare = 0.75

/** A face bent onto another head. */
function laidOnto(source: Head, target: Head, keepsMouth: boolean): Head {
  const { width, height } = target.picture
  const { size, centre } = target.face
  const places = fittedOnto(source.face, target.face, ownShare, keepsMouth)
  const gaze = gazeOnto(source.face, target.face, places)
  const pairs = [...anchors.map((index) => ({ from: source.face.at(index), to: places[index]! })), ...gaze]
  const bend = bent(
    pairs.map(({ to }) => ({ x: (to.x - centre.x) / size, y: (to.y - centre.y) / size })),
    pairs.map(({ from }) => from),
    0.0005,
  )
  const warp = warpFrom(width, height, 4, (x, y) => {
    const [u, v] = [(x - centre.x) / size, (y - centre.y) / size]
    return Math.abs(u) > 0.9 || Math.abs(v) > 1.1 ? { x: -1e5, y: -1e5 } : bend(u, v)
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
      if (fromX < 0 || fromY < 0 || fromX > lastX - 1 || fromY > lastY - 1) continue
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

/** All that gives a face its looks; `by` takes in what lies around eyes and nose, such as make-up and folds. */
function featuresOf(face: FaceStudy, width: number, height: number, keepsMouth: boolean, by: number): Values {
  const area = areaOf(face, width, height)
  const upper = [
    ...[leftBrow, rightBrow].map((brow) => area(brow, 1.4)),
    ...hollows.map((hollow) => area(hollow, by)),
    ...[area(betweenBrows, 1.1), area(nose, by)],
  ]
  if (!keepsMouth) return merged(...upper, area(lips, 1.3))
  const own = area(lips, 1.15, 0.015)
  return merged(...upper).map((value, at) => value * (1 - own[at]!))
}
