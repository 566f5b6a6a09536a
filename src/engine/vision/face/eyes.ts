import {
  between,
  boundsOf,
  distanceOf,
  FaceFrame,
  type MeasuredFace,
  openingOf,
  type Point,
  roomAround,
  type Side,
  sides,
} from '@/engine/vision/face/geometry'
import { lightOf, skinNear } from '@/engine/vision/face/paint'
import { uncovered } from '@/engine/vision/face/surface'
import { irises } from '@/engine/vision/faceDetails'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

/** An open eye and its iris, the coloured ring. */
export interface Eye {
  readonly side: Side
  readonly opening: readonly Point[]
  readonly iris: Point & { readonly radius: number }
  /** How far inside the lids a place lies: 0 on them and outside, 1 well inside. */
  readonly inside: (x: number, y: number) => number
}

/**
 * An eye that is flatter than this share of its width is closed. Lashes on closed lids look like a narrow eye, so the one
 * that is nearer to the viewer has to be surely open.
 */
const leastOpen = { nearer: 0.175, each: 0.1 }
/** Corners of the eyes: outer and inner; and the lids, from the outer to the inner corner. */
export const lids = {
  right: { upper: [33, 246, 161, 160, 159, 158, 157, 173, 133], lower: [33, 7, 163, 144, 145, 153, 154, 155, 133] },
  left: { upper: [263, 466, 388, 387, 386, 385, 384, 398, 362], lower: [263, 249, 390, 373, 374, 380, 381, 382, 362] },
} as const

/** Where nothing of an eye can be seen, an answer drifts by so much of the way; the whites of an eye allow for more. */
const drifts = { covered: 0.4, whites: 0.2, doubt: 0.06 }

/** The eyes of a face that are open, turned to the viewer and uncovered. */
export const eyesOf = (picture: Pixels, face: MeasuredFace): Eye[] => {
  const frame = new FaceFrame(face.landmarks)
  const widthOf = (side: Side) => distanceOf(frame.at(lids[side].upper[0]), frame.at(lids[side].upper[8]))
  const openness = (side: Side) =>
    distanceOf(frame.at(lids[side].upper[4]), frame.at(lids[side].lower[4])) / widthOf(side)
  const seen = seenEyes(picture, face)
  const [nearer] = seen.toSorted((one, other) => frame.seen[other] - frame.seen[one])
  if (!nearer || openness(nearer) < leastOpen.nearer) return []
  return seen
    .filter((side) => widthOf(side) >= 4 && openness(side) > leastOpen.each)
    .map((side) => ({
      side,
      opening: openingOf(frame, side),
      inside: insideLids(frame, side),
      iris: irisOf(frame, side),
    }))
}

/** So much of an eye has to show. */
const leastSeen = 0.5

/** The eyes, open or closed, that are turned to the viewer and uncovered. */
export function seenEyes(picture: Pixels, face: MeasuredFace): Side[] {
  const frame = new FaceFrame(face.landmarks)
  const turned = sides.filter(frame.showsEye)
  const seen = turned.filter((side) => eyeShare(picture, face, frame, side) >= leastSeen)
  // Dark or mirroring glasses that hide one eye leave little of the other one.
  const isHidden = seen.length < turned.length && turned.some((side) => isBehindGlasses(face, frame, side))
  return isHidden ? [] : seen
}

function isBehindGlasses({ surface = uncovered }: MeasuredFace, frame: FaceFrame, side: Side): boolean {
  const middle = between(frame.at(lids[side].upper[0]), frame.at(lids[side].upper[8]))
  const reach = distanceOf(frame.at(lids[side].upper[0]), middle)
  let worn = 0
  for (let step = 0; step < 16; step++)
    for (const away of [0.6, 1, 1.4, 1.8, 2.2]) {
      const angle = (step * Math.PI) / 8
      const [u, v] = [Math.cos(angle) * away * reach, Math.sin(angle) * away * reach]
      worn += surface.wornAt(middle.x + u, middle.y + v) / 80
    }
  return worn > 0.1
}

/** How surely an eye, open or closed, can be seen: 0 behind hair, a hand or dark glasses. */
function eyeShare(picture: Pixels, face: MeasuredFace, frame: FaceFrame, side: Side): number {
  const { surface = uncovered } = face
  const bare = openingOf(frame, side).reduce((sum, { x, y }) => sum + surface.bareAt(x, y) / 16, 0)
  if (bare < leastSeen) return bare
  const drift = 1 - (face.clear?.[side] ?? 1)
  if (drift < drifts.covered - drifts.doubt) return 1
  const skin = Math.max(1, lightOf(skinNear(picture, frame, frame.at(lids[side].upper[4]))))
  const iris = irisOf(frame, side)
  const dark: number[] = []
  const pale: number[] = []
  for (let index = 1; index < 8; index += 0.25) {
    const [from, share] = [Math.floor(index), index % 1]
    const [top, bottom] = (['upper', 'lower'] as const).map((lid) =>
      between(frame.at(lids[side][lid][from]!), frame.at(lids[side][lid][from + 1]!), share),
    ) as [Point, Point]
    for (const down of [0.3, 0.5, 0.7]) {
      const place = between(top, bottom, down)
      const away = distanceOf(place, iris) / iris.radius
      if (away < 0.8) dark.push(lightAt(picture, place.x, place.y))
      else if (away > 1.15) pale.push(lightAt(picture, place.x, place.y))
    }
  }
  // A light that is reflected in the iris does not make it light.
  const white = pale.reduce((sum, light) => sum + light, 0) / Math.max(1, pale.length)
  const irisLight = dark.sort((one, other) => one - other)[Math.floor(dark.length / 3)] ?? white
  const limit = drifts.covered + drifts.whites * smoothStep((white - irisLight) / skin, 0.4, 0.5)
  return 1 - smoothStep(drift, limit - drifts.doubt, limit)
}

function insideLids(frame: FaceFrame, side: Side): Eye['inside'] {
  const { upper, lower } = lids[side]
  const [outer, inner] = [frame.at(upper[0]), frame.at(upper[8])]
  const width = distanceOf(outer, inner)
  const along = { x: (inner.x - outer.x) / width, y: (inner.y - outer.y) / width }
  const across = (point: Point) => (point.x - outer.x) * along.x + (point.y - outer.y) * along.y
  const below = (point: Point) => {
    const value = (point.y - outer.y) * along.x - (point.x - outer.x) * along.y
    return along.x > 0 ? value : -value
  }
  const lineOf = (landmarks: readonly number[]) =>
    landmarks.map((landmark) => [across(frame.at(landmark)), below(frame.at(landmark))] as const)
  const [top, bottom] = [lineOf(upper), lineOf(lower)]
  const heightAt = (line: typeof top, u: number) => {
    for (let index = 1; index < line.length; index++) {
      const [from, to] = [line[index - 1]!, line[index]!]
      if (u <= to[0]) return from[1] + ((to[1] - from[1]) * (u - from[0])) / Math.max(1e-3, to[0] - from[0])
    }
    return 0
  }
  return (x, y) => {
    const u = across({ x, y })
    if (u <= 0 || u >= width) return 0
    const [high, low, v] = [heightAt(top, u), heightAt(bottom, u), below({ x, y })]
    return smoothStep(Math.min(v - high, low - v) / (width * 0.07))
  }
}

function irisOf(frame: FaceFrame, side: Side): Eye['iris'] {
  const [middle, ...rim] = irises[side].map((landmark) => frame.at(landmark)) as [Point, ...Point[]]
  // A turned head makes it narrower, not smaller.
  return { ...middle, radius: Math.max(...rim.map((point) => distanceOf(point, middle))) }
}

/** Every pixel of an eye with how far it lies from the middle of the iris, in radii, and how far inside the lids. */
export function eachEyePixel(
  picture: Pixels,
  { opening, iris, inside }: Eye,
  use: (at: number, away: number, share: number) => void,
): void {
  const box = roomAround(boundsOf(opening), { left: 1, top: 1, right: 1, bottom: 1 }, picture)
  for (let y = box.y; y < box.y + box.height; y++)
    for (let x = box.x; x < box.x + box.width; x++) {
      const share = inside(x, y)
      if (share > 0) use((y * picture.width + x) * 4, Math.hypot(x - iris.x, y - iris.y) / iris.radius, share)
    }
}

function lightAt({ width, height, data }: Pixels, x: number, y: number): number {
  const at = (clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)) * 4
  return 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!
}
