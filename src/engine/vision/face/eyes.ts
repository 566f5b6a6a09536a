import {
  boundsOf,
  distanceOf,
  type FaceFrame,
  openingOf,
  type Point,
  roomAround,
  type Side,
  sides,
} from '@/engine/vision/face/geometry'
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

/** The iris measures this much of the eye's width, from corner to corner. */
const irisShares = [0.17, 0.19, 0.21, 0.23, 0.25]
/** An eye that is flatter than this share of its width is closed. */
const leastOpen = 0.1
/** Corners of the eyes: outer and inner; and the lids, from the outer to the inner corner. */
const lids = {
  right: { upper: [33, 246, 161, 160, 159, 158, 157, 173, 133], lower: [33, 7, 163, 144, 145, 153, 154, 155, 133] },
  left: { upper: [263, 466, 388, 387, 386, 385, 384, 398, 362], lower: [263, 249, 390, 373, 374, 380, 381, 382, 362] },
} as const

/** The eyes of a face that are open and turned to the viewer. */
export const eyesOf = (picture: Pixels, frame: FaceFrame): Eye[] =>
  sides.flatMap((side) => (frame.shows(side) ? (eyeOf(picture, frame, side) ?? []) : []))

function eyeOf(picture: Pixels, frame: FaceFrame, side: Side): Eye | null {
  const { upper, lower } = lids[side]
  const [outer, inner] = [frame.at(upper[0]), frame.at(upper[8])]
  const width = distanceOf(outer, inner)
  const open = distanceOf(frame.at(upper[4]), frame.at(lower[4]))
  if (width < 4 || open < width * leastOpen) return null
  const inside = insideLids(frame, side)
  return { side, opening: openingOf(frame, side), inside, iris: irisOf(picture, frame, side, inside) }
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

/** Where the darkest disc of the right size lies between the lids, before what is pale. */
function irisOf(picture: Pixels, frame: FaceFrame, side: Side, inside: Eye['inside']): Eye['iris'] {
  const { upper, lower } = lids[side]
  const [outer, inner] = [frame.at(upper[0]), frame.at(upper[8])]
  // A turned head makes the eye narrower, not the iris smaller.
  const width = Math.max(distanceOf(outer, inner), frame.height * 0.16)
  const box = boundsOf([...upper, ...lower].map((landmark) => frame.at(landmark)))
  const step = Math.max(0.5, width / 44)
  const samples: { x: number; y: number; light: number }[] = []
  for (let y = box.y; y < box.y + box.height; y += step)
    for (let x = box.x; x < box.x + box.width; x += step)
      if (inside(x, y) > 0.3) samples.push({ x, y, light: lightAt(picture, x, y) })
  const middle = { x: (outer.x + inner.x) / 2, y: (frame.at(upper[4]).y + frame.at(lower[4]).y) / 2 }
  let best = { ...middle, radius: width * 0.21, score: -Infinity }
  for (const share of irisShares) {
    const radius = share * width
    for (let u = -0.26; u <= 0.26; u += 0.04) {
      for (let v = -0.12; v <= 0.12; v += 0.04) {
        const x = middle.x + width * (u * frame.across.x + v * frame.down.x)
        const y = middle.y + width * (u * frame.across.y + v * frame.down.y)
        let [dark, darkCount, pale, paleCount] = [0, 0, 0, 0]
        for (const sample of samples) {
          const away = Math.hypot(sample.x - x, sample.y - y) / radius
          if (away < 0.95) {
            dark += sample.light
            darkCount++
          } else if (away > 1.05 && away < 1.5) {
            pale += sample.light
            paleCount++
          }
        }
        if (darkCount < 4 || paleCount < 2) continue
        const score = pale / paleCount - dark / darkCount - 60 * (u * u + 2 * v * v)
        if (score > best.score) best = { x, y, radius, score }
      }
    }
  }
  return { x: best.x, y: best.y, radius: best.radius }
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
