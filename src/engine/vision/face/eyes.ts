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

/** An eye that is flatter than this share of its width is closed. */
const leastOpen = 0.1
/** Corners of the eyes: outer and inner; and the lids, from the outer to the inner corner. */
const lids = {
  right: { upper: [33, 246, 161, 160, 159, 158, 157, 173, 133], lower: [33, 7, 163, 144, 145, 153, 154, 155, 133] },
  left: { upper: [263, 466, 388, 387, 386, 385, 384, 398, 362], lower: [263, 249, 390, 373, 374, 380, 381, 382, 362] },
} as const

/** Where nothing of an eye can be seen, an answer drifts by so much of the way; the whites of an eye allow for more. */
const drifts = { covered: 0.4, whites: 0.2, doubt: 0.06 }

/** The eyes of a face that are open, turned to the viewer and uncovered. */
export const eyesOf = (picture: Pixels, face: MeasuredFace): Eye[] => {
  const frame = new FaceFrame(face.landmarks)
  return sides.flatMap((side) => {
    if (!frame.showsEye(side) || eyeShare(picture, face, frame, side) < 0.5) return []
    const { upper, lower } = lids[side]
    const width = distanceOf(frame.at(upper[0]), frame.at(upper[8]))
    const open = distanceOf(frame.at(upper[4]), frame.at(lower[4]))
    if (width < 4 || open < width * leastOpen) return []
    return [{ side, opening: openingOf(frame, side), inside: insideLids(frame, side), iris: irisOf(frame, side) }]
  })
}

/** How surely an eye, open or closed, can be seen: 0 behind hair, a hand or dark glasses. */
export function eyeShare(picture: Pixels, face: MeasuredFace, frame: FaceFrame, side: Side): number {
  const drift = 1 - (face.clear?.[side] ?? 1)
  if (drift < drifts.covered - drifts.doubt) return 1
  const skin = Math.max(1, lightOf(skinNear(picture, frame, frame.at(lids[side].upper[4]))))
  const iris = irisOf(frame, side)
  const [dark, pale] = [
    { sum: 0, count: 1e-6 },
    { sum: 0, count: 1e-6 },
  ]
  for (let index = 1; index < 8; index += 0.25) {
    const [from, share] = [Math.floor(index), index % 1]
    const [top, bottom] = (['upper', 'lower'] as const).map((lid) =>
      between(frame.at(lids[side][lid][from]!), frame.at(lids[side][lid][from + 1]!), share),
    ) as [Point, Point]
    for (const down of [0.3, 0.5, 0.7]) {
      const place = between(top, bottom, down)
      const away = distanceOf(place, iris) / iris.radius
      const part = away < 0.8 ? dark : away > 1.15 ? pale : null
      if (!part) continue
      part.sum += lightAt(picture, place.x, place.y)
      part.count++
    }
  }
  const white = pale.sum / pale.count
  const contrast = (white - dark.sum / dark.count) / Math.max(1, white)
  const limit = drifts.covered + drifts.whites * smoothStep((contrast * white) / skin, 0.4, 0.5)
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
