import { bent } from '@server/generator/faces/bend'
import {
  centreOf,
  leftBrow,
  leftEye,
  lips,
  mouth,
  oval,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy, turnOf } from '@server/generator/faces/study'
import { fittedOnto, gazeOnto } from '@server/generator/faces/swap/fit'
import { type Head, inMirror } from '@server/generator/faces/swap/head'
import { inLightOf } from '@server/generator/faces/swap/light'
import { blended } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import { type Point, readSharp, shiftAt, warpFrom } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/**
 * The one's face on the other's head, which keeps its hair, ears, neck, glasses and gaze, and the light that falls on it; its
 * cheeks and jaw take the form of the face that they get.
 */
export function worn(given: Head, target: Head): Picture {
  const { width, height } = target.picture
  const [from, to] = [turnOf(given.face), turnOf(target.face)]
  const source = Math.abs(from - to) > Math.abs(from + to) + 0.04 ? inMirror(given) : given
  const places = fittedOnto(source.face, target.face)
  const own = laidOnto(target, target, places)
  const litOn = (head: Head): Head => {
    const laid = laidOnto(head, target, places)
    const bare = laid.covered.map(
      (value, at) => (1 - value) * (1 - own.covered[at]!) * (1 - laid.beard[at]!) * (1 - own.beard[at]!),
    )
    return { ...laid, picture: inLightOf(laid.picture, own.face, own.picture, bare, laid.beard) }
  }
  const { picture, covered, beard } = wholeOf(litOn(source), () => litOn(inMirror(source)))
  const area = areaOf(own.face, width, height)
  // Brows are thin: hairs of bushy ones stand far above their outline.
  const brows = [leftBrow, rightBrow].map((brow) => area(brow, 1.3, 0.016).map((value) => smoothStep(value, 0.08, 0.5)))
  // Where hair begins to hide it, the face goes over into the skin below without an edge.
  const seen = covered.map((value) => smoothStep(value, 0.5, 0.1))
  const near = blurred(seen, width, height, own.face.size * 0.03)
  const mask = merged(area(belowForehead, 0.94, 0.03), ...brows, beard).map(
    (value, at) => value * Math.min(seen[at]!, smoothStep(near[at]!, 0.5, 1)) * (1 - own.covered[at]!),
  )
  return blended(own.picture, picture, blurred(mask, width, height, own.face.size * 0.006))
}

/** Foreheads are much alike, and hair throws its own shade on each: a face ends at its brows. */
const belowForehead = [
  ...oval.slice(oval.indexOf(356), oval.indexOf(127) + 1),
  ...[70, 63, 105, 66, 107, 8, 336, 296, 334, 293, 300],
]

/** If more of one side's eye and brow lies below a fringe or in deep shade, the other side tells what they are like. */
const mostHidden = 0.12

/** What hair hides on one side of a face is seen on the other one. */
function wholeOf(laid: Head, mirror: () => Head): Head {
  const { picture, face, covered } = laid
  const { width, height } = picture
  const area = areaOf(face, width, height)
  const inside = area(oval, 0.93, 0.01)
  if (sumOf(product(inside, covered)) < sumOf(inside) * 0.01) return laid
  const other = mirror()
  const [worse] = [
    [leftEye, leftBrow],
    [rightEye, rightBrow],
  ]
    .map(([eye, brow]) => {
      const features = merged(area(eye!, 1.3), area(brow!, 1.2))
      return { hidden: sumOf(product(features, covered)) / sumOf(features), around: [...eye!, ...brow!] }
    })
    .sort((one, two) => two.hidden - one.hidden)
  // Half an eye would meet half of another one.
  const eye =
    worse!.hidden > mostHidden ? filled(width, height, placeAround(face, worse!.around), face.size * 0.03) : null
  const near = blurred(covered, width, height, face.size * 0.02).map(
    (value, at) => Math.max(smoothStep(value, 0.02, 0.3), eye?.[at] ?? 0) * (1 - other.covered[at]!),
  )
  return {
    picture: blended(picture, other.picture, near),
    face,
    covered: covered.map((value, at) => mix(value, other.covered[at]!, near[at]!)),
    beard: combine(laid.beard, other.beard, Math.max),
  }
}

const outlines = new Set([...leftEye, ...rightEye, ...lips, ...mouth, ...leftBrow, ...rightBrow, ...oval])
/** Every place would take four times as long to bend and look the same. */
const anchors = Array.from({ length: 468 }, (_, index) => index).filter(
  (index) => index % 3 === 0 || outlines.has(index),
)

/** A face bent onto another head, or onto its own one with other features. */
function laidOnto(source: Head, target: Head, places: Point[]): Head {
  const { width, height } = target.picture
  const { size, centre } = target.face
  const gaze = gazeOnto(source.face, target.face, places)
  const outline = pointsAt(target.face.landmarks, oval)
  // Right beside the outline, which moves less, the plate would fold.
  const isFree = (index: number) => {
    const { x, y } = target.face.at(index)
    return oval.includes(index) || outline.every((one) => Math.hypot(one.x - x, one.y - y) > size * 0.08)
  }
  const pairs = [
    ...anchors.filter(isFree).map((index) => ({ from: source.face.at(index), to: places[index]! })),
    ...gaze,
  ]
  const bend = bent(
    pairs.map(({ to }) => ({ x: (to.x - centre.x) / size, y: (to.y - centre.y) / size })),
    pairs.map(({ from }) => from),
    0.0005,
  )
  // Ears and neck follow a little; farther from the face its own head stays as it is.
  const area = areaOf(target.face, width, height)
  const inside = source === target && merged(area(oval, 1, 0.04), area(belowForehead, 1.15, 0.1))
  const warp = warpFrom(width, height, 4, (x, y) => {
    const [u, v] = [(x - centre.x) / size, (y - centre.y) / size]
    if (Math.abs(u) > 0.9 || Math.abs(v) > 1.1) return inside ? { x, y } : { x: -1e5, y: -1e5 }
    const from = bend(u, v)
    if (!inside) return from
    const share = smoothStep(inside[Math.min(height - 1, y) * width + Math.min(width - 1, x)]!, 0.02, 0.7)
    return { x: mix(x, from.x, share), y: mix(y, from.y, share) }
  })
  const { width: lastX, height: lastY } = source.picture
  const planes = [...planesOf(source.picture), source.covered.map((value) => 1 - value), source.beard]
  const results = planes.map(() => new Float32Array(width * height))
  const [red, green, blue, free, beard] = results as [Values, Values, Values, Values, Values]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const shift = shiftAt(warp, x, y)
      const [fromX, fromY] = [x + shift.x, y + shift.y]
      const isBeyond = fromX < 0 || fromY < 0 || fromX > lastX - 1 || fromY > lastY - 1
      if (isBeyond && !inside) continue
      readSharp(planes, lastX, lastY, fromX, fromY, results, y * width + x)
    }
  }
  const landmarks = target.face.landmarks.slice()
  for (const [index, { x, y }] of places.entries()) landmarks.set([x, y], index * 3)
  return {
    picture: { width, height, red, green, blue },
    face: faceStudy(landmarks),
    covered: free.map((value) => clamp(1 - value)),
    beard: beard.map((value) => clamp(value)),
  }
}

/** The inside of some landmarks, grown and softened by shares of the face's size. */
const areaOf =
  ({ landmarks, size }: FaceStudy, width: number, height: number) =>
  (indices: readonly number[], by: number, soft = 0.008): Values =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), size * soft)

/** The place of an eye with its brow. */
function placeAround({ at: placeOf, from }: FaceStudy, indices: readonly number[]): Point[] {
  const middle = centreOf(indices.map(placeOf))
  return Array.from({ length: 24 }, (_, step) => {
    const angle = (step * Math.PI) / 12
    return from(middle, Math.cos(angle) * 0.2, Math.sin(angle) * 0.17)
  })
}
