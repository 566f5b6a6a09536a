/*
 * Works out the shapes of a frame's border: its outer edge and, for some styles, a torn edge of
 * the photo. A frame's name is hashed into a seed, the seed drives a repeatable random sequence,
 * and that sequence shifts points sampled along the outline. An outer edge without roughness skips
 * the sampling and gets straight sides moved outwards.
 */
import { turned } from '@/gui_collage/layout/cells'
import type { Point } from '@/gui_collage/layout/collageLayout'
import { signedArea, withSidesMoved } from '@/gui_collage/layout/outlines'
import type { FrameStyle, Sides } from '@/gui_collage/paint/frameStyles'
import { clamp } from '@/platform/numbers'

/** Keeps the torn edges of a frame the same at every painting, and unlike its neighbours'. */
export function frameCardSeed(name: string): number {
  let hash = 0x811c9dc5
  for (let index = 0; index < name.length; index++) hash = Math.imul(hash ^ name.charCodeAt(index), 16777619)
  return hash & 0x7fffffff
}

/**
 * Gives numbers from 0 up to but not including 1. The same seed gives the same sequence, so the
 * order of the calls decides the shape of a tear.
 */
function randomFrom(seed: number): () => number {
  let state = seed | 0
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

interface Sample {
  readonly at: Point
  /** Points out of the outline. */
  readonly normal: Point
}

/** Points along an outline, one in each of its corners. */
function samplesOf(outline: readonly Point[]): Sample[] {
  const sides = outline.map((from, index) => {
    const to = outline[(index + 1) % outline.length]!
    return { from, x: to.x - from.x, y: to.y - from.y, length: Math.hypot(to.x - from.x, to.y - from.y) }
  })
  const total = sides.reduce((sum, { length }) => sum + length, 0)
  // Gives at least 48 points in all: an outline 96 long is sampled about every 2 units, one longer
  // than 120 about every 2.5.
  const step = Math.min(2.5, total / 48)
  const outwards = signedArea(outline) >= 0 ? 1 : -1
  return sides.flatMap(({ from, x, y, length }) => {
    // A side without length gets no points, so its normal, divided by zero, is not used.
    const count = length > 0 ? Math.ceil(length / step) : 0
    const normal = { x: (y / length) * outwards, y: (-x / length) * outwards }
    return Array.from({ length: count }, (_, index) => ({
      at: { x: from.x + (x * index) / count, y: from.y + (y * index) / count },
      normal,
    }))
  })
}

type OffsetOf = (normal: Point, jitter: number) => number

/** A torn copy of an outline. `offsetOf` tells how far a place moves outwards. */
function tearPath(
  outline: readonly Point[],
  seed: number,
  roughness: number,
  offsetOf: OffsetOf,
  fillsCorners: boolean,
): Point[] {
  const samples = samplesOf(outline)
  const random = randomFrom(Math.imul(seed, 31))
  const noise = Array.from({ length: Math.max(samples.length >> 3, 6) }, () => 2 * random() - 1)
  const jitters = samples.map((_, index) => {
    // Blends coarse values smoothly and adds finer noise, within plus or minus `roughness`. With
    // 160 samples and 20 values, sample 12 lies at 1.5, halfway between values 1 and 2. The last
    // value blends into the first, so the outline closes without a jump.
    const place = (index / samples.length) * noise.length
    const t = place % 1
    const smooth = t * t * (3 - 2 * t)
    const [before, after] = [noise[Math.floor(place)]!, noise[(Math.floor(place) + 1) % noise.length]!]
    return roughness * (0.65 * (before * (1 - smooth) + after * smooth) + 0.35 * (2 * random() - 1))
  })
  const moved = ({ x, y }: Point, normal: Point, jitter: number): Point => {
    const by = offsetOf(normal, jitter)
    return { x: x + normal.x * by, y: y + normal.y * by }
  }
  return samples.flatMap(({ at, normal }, index) => {
    const before = samples.at(index - 1)!.normal
    const angle = Math.atan2(before.x * normal.y - before.y * normal.x, before.x * normal.x + before.y * normal.y)
    // A sharp corner is filled with points fanned between both normals: a right angle, 1.57, takes
    // 7 steps, so 6 extra points.
    const steps = fillsCorners && Math.abs(angle) > 0.3 ? Math.ceil(Math.abs(angle) / 0.25) : 1
    const corner = Array.from({ length: steps - 1 }, (_, step) =>
      moved(at, turned(before, (angle * (step + 1)) / steps), jitters[index]!),
    )
    return [...corner, moved(at, normal, jitters[index]!)]
  })
}

const scaled = ({ left, top, right, bottom }: Sides, by: number): Sides => ({
  left: left * by,
  top: top * by,
  right: right * by,
  bottom: bottom * by,
})

const facing = ({ left, top, right, bottom }: Sides, { x, y }: Point) => [x >= 0 ? right : left, y >= 0 ? bottom : top]

/** The outside of a frame's border. */
export function cardOutline(outline: readonly Point[], style: FrameStyle, scale: number, seed: number): Point[] {
  const padding = scaled(style.padding, scale)
  if (style.roughness === 0)
    return withSidesMoved(outline, (normal) => {
      const [across, along] = facing(padding, normal) as [number, number]
      // A slanted side blends both paddings: normal (0.6, 0.8) with right 2 and bottom 6 gives 1.2
      // + 4.8 = 6.
      return Math.abs(normal.x) * across + Math.abs(normal.y) * along
    })
  const offsetOf: OffsetOf = (normal, jitter) => {
    const [across, along] = facing(padding, normal) as [number, number]
    const distance = Math.hypot(across * normal.x, along * normal.y)
    // A tear leaves at least a third of the border: at a distance of 6, a jitter of -5 gives 2,
    // not 1.
    return Math.max(distance + jitter, distance / 3)
  }
  return tearPath(outline, seed, style.roughness * scale, offsetOf, true)
}

/** The torn edge of the photo itself; null for a style that leaves it whole. */
export function tornPhotoEdges(
  outline: readonly Point[],
  { innerRoughness }: FrameStyle,
  scale: number,
  seed: number,
): Point[] | null {
  const depth = innerRoughness * scale
  if (depth <= 0) return null
  // Points move inwards only, by 0 to twice the depth. The shifted seed keeps this tear from
  // repeating that of the border.
  return tearPath(outline, seed + 7919, depth, (_, jitter) => -clamp(depth + jitter, 0, 2 * depth), false)
}
