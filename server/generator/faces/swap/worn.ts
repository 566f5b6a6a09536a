import { canon } from '@server/generator/characters/face'
import { bent } from '@server/generator/faces/bend'
import { leftBrow, leftEye, lips, mouth, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy, turnOf } from '@server/generator/faces/study'
import { areaOf, belowOf, browsOf, fadingUp, newFaceArea, skinOf } from '@server/generator/faces/swap/areas'
import { calmed, withoutNoseShadow } from '@server/generator/faces/swap/calm'
import { fittedOnto, stiffAroundEyes } from '@server/generator/faces/swap/fit'
import { lookingAs } from '@server/generator/faces/swap/gaze'
import { asFine } from '@server/generator/faces/swap/grain'
import { closely, type Head, inMirror } from '@server/generator/faces/swap/head'
import { withJawOf } from '@server/generator/faces/swap/jaw'
import { inLightOf, openEyes } from '@server/generator/faces/swap/light'
import { onOwnSkin } from '@server/generator/faces/swap/ownSkin'
import { besideLocks, wholeOf, withNearHalf } from '@server/generator/faces/swap/sides'
import { unlikeSmiles } from '@server/generator/faces/swap/smile'
import { withoutSpecks } from '@server/generator/faces/swap/specks'
import { blended, stamp } from '@server/generator/pixels/blend'
import { areaOf as areaOfTriangle } from '@server/generator/pixels/mesh'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import { type Point, readSharp, shiftAt, type Warp, warpFrom } from '@server/generator/pixels/warp'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/**
 * The one's face on the other's head, which takes on its jaw, but keeps hair, ears, neck, glasses and gaze, and the light that
 * falls on it. `irises` is their colour in white light.
 */
export function worn(given: Head, wearer: Head, irises: Colour): Picture {
  const result = copyOf(wearer.picture)
  const { head, x, y } = closely(wearer)
  stamp(result, faceOn(closely(given).head, head, irises), x, y)
  return result
}

function faceOn(given: Head, wearer: Head, irises: Colour): Picture {
  const { width, height } = wearer.picture
  const [from, to] = [turnOf(given.face), turnOf(wearer.face)]
  const source = Math.abs(from - to) > Math.abs(from + to) + 0.04 ? inMirror(given) : given
  // Another mouth in a beard would stand there like a sticker: it all stays below the nose, unless a thicker beard comes.
  const keepsMouth = beardOn(wearer) > leastBeard && beardOn(given) < beardOn(wearer) * 0.7
  const target = keepsMouth ? wearer : withJawOf(wearer, source.face)
  const shaped = fittedOnto(source.face, target.face, keepsMouth)
  const places = sumOf(source.glasses) ? stiffAroundEyes(source.face, shaped) : shaped
  const [here, mirror] = bothSides(source, target, places)
  const [own, there] = [turnOf(source.face), turnOf(target.face)]
  const whole =
    Math.abs(own) - Math.abs(there) > mostTurned
      ? withNearHalf(here(), mirror, Math.sign(own))
      : wholeOf(here(), mirror)
  const { face } = whole
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)

  // Eyes that neither side shows better are seen through thin hair.
  const eyes = merged(...[leftEye, rightEye].map((eye) => areaOf(face, width, height)(eye, 1.9, 0.02)))
  const covered = combine(whole.covered, eyes, (value, eye) => value * (1 - eye))
  const isBearded = beardOn(whole) > leastBeard
  const hidden = isBearded ? covered : merged(covered, besideLocks(whole))
  const brows = browsOf(face, width, height)
  // Nobody knows a brow below a fringe, and two of a kind belong together.
  const keepsBrows = brows.some((brow) => sumOf(product(brow, hidden)) > sumOf(brow) * 0.4)
  const stays = keptFeatures(whole, target, keepsBrows, keepsMouth)
  const leftOut = keepsBrows ? merged(stays, ...brows) : stays
  // Strong brows pass for hair: half of them would be none.
  const features = keepsBrows ? eyes : merged(eyes, ...brows)
  // Right beside locks lie bright single hairs. Where hair begins to hide it, the face goes over into the skin below.
  const beside = even(hidden, 0.015)
  const seen = beside.map((value) => smoothStep(value, 0.4, 0.04))
  const near = even(seen, 0.03)
  // A beard covers the jaw up to its very edge.
  const hairs = even(whole.beard, 0.01).map(
    (value, at) => smoothStep(value, 0.2, 0.6) * smoothStep(beside[at]!, 0.8, 0.4),
  )
  // Strands on a forehead would be scratches on another one.
  const inside = areaOf(face, width, height)(oval, 0.8, 0.035)
  const isFringed = sumOf(product(inside, hidden)) > sumOf(inside) * 0.02
  const fading = fadingUp(face, width, isFringed ? 0.17 : undefined)
  const area = areaOf(face, width, height)(oval, 0.92, 0.035).map((value, at) => value && value * fading(at))
  const uncovered = even(
    merged(area, ...(isBearded && !keepsMouth ? [beardArea(whole)] : [])).map(
      (value, at) =>
        value *
        (1 - leftOut[at]!) *
        Math.max(features[at]!, hairs[at]!, Math.min(seen[at]!, smoothStep(near[at]!, 0.5, 1))) *
        (1 - target.covered[at]!),
    ),
    0.006,
  )
  // Frames lie over hair, too, but their arms end where those of this head would.
  const onHead = areaOf(face, width, height)(oval, 1, 0.01)
  const mask = merged(uncovered, product(whole.glasses, onHead))

  // Skin between the hairs of a beard tells no light.
  const skinOn = (hides: Values, beard: Values) =>
    combine(hides, even(beard, 0.03), (value, hairs) => (1 - value) * smoothStep(hairs, 0.15, 0.02))
  // The old lips and brows lie elsewhere than the new ones: as skin they would colour what is around them.
  const oldLips = areaOf(target.face, width, height)(lips, 1.3, 0.02)
  const oldSkin = combine(skinOf(target.face, width, height), oldLips, (value, lip) => value * (1 - lip))
  const calm = calmed(target)
  const brought = merged(whole.beard, whole.glasses)
  const meeting = {
    ...{ old: target.picture, calm, brought, irises, eyes: openEyes(target.face, width, height) },
    shown: skinOn(covered, brought),
    there: product(skinOn(target.covered, target.beard), oldSkin),
  }
  const bare = product(meeting.shown, meeting.there)
  const clean = withoutSpecks(whole, meeting.shown, target.picture, meeting.there)
  const lit = inLightOf(clean, face, meeting, mask)
  // What glasses hid there is seen here.
  const known = blended(lit, target.picture, product(even(whole.guessed, 0.02), bare))
  const skin = blended(calm, keepsMouth ? withoutNoseShadow(target) : target.picture, stays)
  const newSkin = product(meeting.shown, skinOf(face, width, height))
  const both = product(bare, newFaceArea(face, width, height))
  const fine = asFine(known, target.picture, face, { old: meeting.there, skin: newSkin, both })
  const ownHead = laidOnto(target, target, places)
  const real = onOwnSkin(fine, whole, ownHead, calm, unlikeSmiles(source.face, target.face))
  return blended(skin, real, mask)
}

/** The face as it is and as a mirror shows it, which takes as long again: only for whoever needs it. */
function bothSides(source: Head, target: Head, places: Point[]): [() => Head, () => Head] {
  const laid: (Head | undefined)[] = []
  return [
    () => (laid[0] ??= laidOnto(source, target, places)),
    () => (laid[1] ??= laidOnto(inMirror(source), target, places)),
  ]
}

/** How much beard a head has, in shares of its face. */
const beardOn = ({ beard, face }: Head): number => sumOf(beard) / face.size ** 2

const leastBeard = 0.01
/** The far half of a face that is turned by so much more than the head is better seen in the near one. */
const mostTurned = 0.3

/** Features of its own that a head keeps: its brows, and its beard with the mouth. */
function keptFeatures({ face, beard }: Head, target: Head, keepsBrows: boolean, keepsMouth: boolean): Values {
  const { width, height } = target.picture
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const brows = keepsBrows ? browsOf(target.face, width, height) : []
  const sharp = brows.map((brow) => brow.map((value) => smoothStep(value, 0.3, 0.7)))
  const kept = even(merged(new Float32Array(width * height), ...sharp), 0.01)
  if (!keepsMouth) return kept
  // A mouth and its beard in pieces among new cheeks would be dirt: all below the nose stays.
  const below = belowOf(target.face, 2, width)
  const hairs = even(merged(beard, target.beard), 0.04)
  return kept.map((value, at) => Math.max(value, smoothStep(hairs[at]!, 0.08, 0.35), smoothStep(below(at), 0.01, 0.06)))
}

/** Lets each landmark come from another place, and everything between follow. */
function warpOnto(
  width: number,
  height: number,
  { centre, size }: FaceStudy,
  indices: readonly number[],
  to: (index: number) => Point,
  from: (index: number) => Point,
): Warp {
  const places = indices.map(to)
  const bend = bent(
    places.map(({ x, y }) => ({ x: (x - centre.x) / size, y: (y - centre.y) / size })),
    indices.map(from),
    0.0005,
  )
  return warpFrom(width, height, Math.max(4, Math.round(size / 80)), (x, y) => {
    const [u, v] = [(x - centre.x) / size, (y - centre.y) / size]
    return Math.abs(u) > 0.9 || Math.abs(v) > 1.1 ? { x: -1e5, y: -1e5 } : bend(u, v)
  })
}

/** A beard comes as a whole, skin between its hairs included, up to the ears. */
function beardArea({ picture: { width, height }, face, beard }: Head): Values {
  const area = areaOf(face, width, height)
  const hanging = area(oval, 1.06, 0.01)
  const below = belowOf(face, 168, width)
  const hairs = blurred(beard, width, height, face.size * 0.03)
  return area(oval, 1, 0.015).map(
    (jaw, at) => Math.max(jaw, hanging[at]! * smoothStep(hairs[at]!, 0.08, 0.3)) * smoothStep(below(at), 0.05, 0.2),
  )
}

const outlines = new Set([...leftEye, ...rightEye, ...lips, ...mouth, ...leftBrow, ...rightBrow, ...oval])
/** Every place would take four times as long to bend and look the same. */
const anchors = Array.from({ length: 468 }, (_, index) => index).filter(
  (index) => index % 3 === 0 || outlines.has(index),
)

/** Places that the nose or a cheek hides on either head: whatever lies there belongs to something nearer. */
function foldedIn(places: readonly Point[], from: (index: number) => Point): Set<number> {
  const result = new Set<number>()
  for (let at = 0; at < canon.triangles.length; at += 3) {
    const corners = canon.triangles.slice(at, at + 3) as [number, number, number]
    const [there, here] = [corners.map((index) => places[index]!), corners.map(from)] as [Triangle, Triangle]
    const plain = corners.map((index) => ({ x: canon.points[index]![0], y: -canon.points[index]![1] })) as Triangle
    const way = Math.sign(areaOfTriangle(...plain))
    if (areaOfTriangle(...there) * way <= 0 || areaOfTriangle(...here) * way <= 0)
      for (const index of corners) result.add(index)
  }
  return result
}

type Triangle = [Point, Point, Point]

/** A face bent onto another head. */
function laidOnto(source: Head, target: Head, places: Point[]): Head {
  const { width, height } = target.picture
  const { size } = target.face
  const outline = pointsAt(target.face.landmarks, oval)
  const folded = foldedIn(places, source.face.at)
  // Right beside the outline, which moves less, the plate would fold.
  const isFree = (index: number) => {
    const { x, y } = target.face.at(index)
    return (
      !folded.has(index) &&
      (oval.includes(index) || outline.every((one) => Math.hypot(one.x - x, one.y - y) > size * 0.08))
    )
  }
  const warp = warpOnto(width, height, target.face, anchors.filter(isFree), (index) => places[index]!, source.face.at)
  const { width: lastX, height: lastY } = source.picture
  const planes = [
    ...planesOf(source.picture),
    source.covered.map((value) => 1 - value),
    ...[source.beard, source.guessed, source.glasses],
  ]
  const results = planes.map(() => new Float32Array(width * height))
  const [red, green, blue, free, beard, guessed, glasses] = results as [
    Values,
    Values,
    Values,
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
      readSharp(planes, lastX, lastY, fromX, fromY, results, y * width + x)
    }
  }
  const landmarks = target.face.landmarks.slice()
  for (const [index, { x, y }] of places.entries()) landmarks.set([x, y], index * 3)
  const face = faceStudy(landmarks)
  return {
    picture: lookingAs({ width, height, red, green, blue }, face, source.face, target.face),
    face,
    covered: free.map((value) => clamp(1 - value)),
    beard: beard.map((value) => clamp(value)),
    guessed: guessed.map((value) => clamp(value)),
    glasses: glasses.map((value) => clamp(value)),
  }
}
