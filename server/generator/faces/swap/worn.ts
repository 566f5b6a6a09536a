import { bent } from '@server/generator/faces/bend'
import { leftBrow, leftEye, lips, mouth, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import { faceStudy, turnOf } from '@server/generator/faces/study'
import { areaOf, belowOf, browsOf, newFaceArea } from '@server/generator/faces/swap/areas'
import { calmed } from '@server/generator/faces/swap/calm'
import { fittedOnto, gazeOnto } from '@server/generator/faces/swap/fit'
import { asFine } from '@server/generator/faces/swap/grain'
import { type Head, inMirror } from '@server/generator/faces/swap/head'
import { inLightOf } from '@server/generator/faces/swap/light'
import { besideLocks, evenlyLit, wholeOf } from '@server/generator/faces/swap/sides'
import { blended } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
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
  const { face } = own
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const laid = laidOnto(source, target, places)
  let other: Head | undefined
  const mirror = () => (other ??= laidOnto(inMirror(source), target, places))
  const whole = wholeOf(evenlyLit(laid, mirror), () => evenlyLit(mirror(), () => laid))
  const { beard } = whole
  // Eyes that neither side shows better are seen through thin hair.
  const eyes = merged(...[leftEye, rightEye].map((eye) => areaOf(face, width, height)(eye, 1.9, 0.02)))
  const covered = combine(whole.covered, eyes, (value, eye) => value * (1 - eye))

  // A beard goes on up to the ears.
  const hidden = sumOf(beard) > face.size ** 2 * 0.01 ? covered : merged(covered, besideLocks(whole))
  // Right beside locks lie bright single hairs.
  const seen = even(hidden, 0.015).map((value) => smoothStep(value, 0.4, 0.04))
  const shown = combine(covered, beard, (hides, hairs) => (1 - hides) * (1 - hairs))
  // What is left of a beard that went is no light, and has its own outline.
  const grew = even(own.beard, 0.03).map((value) => smoothStep(value, 0.03, 0.2))
  const bare = shown.map((value, at) => value * (1 - own.covered[at]!) * (1 - grew[at]!))
  const inner = newFaceArea(face, width, height)
  const brows = browsOf(face, width, height).map((brow) => brow.map((value) => smoothStep(value, 0.08, 0.5)))
  // Below a fringe nobody knows what they are like: the head keeps its own.
  const kept = brows.filter((brow) => sumOf(product(brow, hidden)) > sumOf(brow) * 0.4)
  const stays = kept.length ? even(merged(...kept), 0.01) : new Float32Array(width * height)
  const bearded = beardArea(whole)
  const jaw = product(grew, areaOf(face, width, height)(oval, 1, 0.012))
  // Where hair begins to hide it, the face goes over into the skin below without an edge.
  const near = even(seen, 0.03)
  const area = merged(areaOf(face, width, height)(upToForehead, 0.92, 0.035), bearded, jaw)
  const mask = even(
    area.map(
      (value, at) =>
        value *
        (1 - stays[at]!) *
        Math.max(eyes[at]!, Math.min(seen[at]!, smoothStep(near[at]!, 0.5, 1))) *
        (1 - own.covered[at]!),
    ),
    0.006,
  )

  const lit = inLightOf(whole.picture, face, own.picture, { shown, bare }, mask, beard)
  // What glasses hid there is seen here.
  const known = blended(lit, own.picture, product(even(whole.guessed, 0.02), bare))
  const skin = blended(calmed(own), own.picture, stays)
  return blended(skin, asFine(known, own.picture, product(bare, inner)), mask)
}

/** A beard comes as a whole, skin between its hairs included. Beside the ears, where other hair begins, it ends softly. */
function beardArea({ picture: { width, height }, face, beard }: Head): Values {
  const jaw = areaOf(face, width, height)(oval, 1.06, 0.01)
  const below = belowOf(face, 1, width)
  return blurred(beard, width, height, face.size * 0.03).map(
    (value, at) => smoothStep(value, 0.08, 0.3) * jaw[at]! * smoothStep(below(at), -0.35, -0.2),
  )
}

/** Foreheads are much alike, and hair throws its own shade on each. */
const upToForehead = [
  ...oval.slice(oval.indexOf(356), oval.indexOf(127) + 1),
  ...[71, 68, 104, 69, 108, 151, 337, 299, 333, 298, 301],
]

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
  const inside = source === target && merged(area(oval, 1, 0.04), newFaceArea(target.face, width, height, 1.15, 0.1))
  const warp = warpFrom(width, height, 4, (x, y) => {
    const [u, v] = [(x - centre.x) / size, (y - centre.y) / size]
    if (Math.abs(u) > 0.9 || Math.abs(v) > 1.1) return inside ? { x, y } : { x: -1e5, y: -1e5 }
    const from = bend(u, v)
    if (!inside) return from
    const share = smoothStep(inside[Math.min(height - 1, y) * width + Math.min(width - 1, x)]!, 0.02, 0.7)
    return { x: mix(x, from.x, share), y: mix(y, from.y, share) }
  })
  const { width: lastX, height: lastY } = source.picture
  const planes = [...planesOf(source.picture), source.covered.map((value) => 1 - value), source.beard, source.guessed]
  const results = planes.map(() => new Float32Array(width * height))
  const [red, green, blue, free, beard, guessed] = results as [Values, Values, Values, Values, Values, Values]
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
    guessed: guessed.map((value) => clamp(value)),
  }
}
