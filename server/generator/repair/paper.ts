import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'

/** A margin takes at most this share of a side; what is wider belongs to the photo. */
const deepest = 0.14
/** Along an edge every third pixel tells enough. */
const step = 3

/**
 * The print inside its paper margin, or on the lid of the scanner; `null` when it reaches to the edges. Paper has one even,
 * bright tone that ends at once, while edges that air has bleached fade away slowly.
 */
export function printIn(picture: Picture): Box | null {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const left = marginOf(height, width, (away, along) => light[along * width + away]!)
  const right = marginOf(height, width, (away, along) => light[along * width + width - 1 - away]!)
  const top = marginOf(width, height, (away, along) => light[away * width + along]!)
  const bottom = marginOf(width, height, (away, along) => light[(height - 1 - away) * width + along]!)
  // A bright sky or wall touches one edge or two; paper goes all around.
  if ([left, right, top, bottom].filter(Boolean).length < 3) return null
  return { x: left, y: top, width: width - left - right, height: height - top - bottom }
}

/** How many lines are paper, from an edge of this length inwards. */
function marginOf(length: number, depth: number, lightAt: (away: number, along: number) => number): number {
  const tonesOf = (away: number) => {
    const tones: number[] = []
    for (let along = Math.floor(length * 0.1); along < length * 0.9; along += step) tones.push(lightAt(away, along))
    return tones
  }
  const paper = middleOf(tonesOf(Math.round(depth * 0.004)))
  if (paper < 0.7) return 0
  const shareOfPaper = (away: number) => {
    const tones = tonesOf(away)
    return tones.filter((tone) => Math.abs(tone - paper) < 0.07).length / tones.length
  }
  const most = Math.round(depth * deepest)
  let inner = 0
  while (inner < most && shareOfPaper(inner) > 0.93) inner++
  if (inner < 3 || inner === most) return 0
  // A print lies a little askew: the margin ends where hardly any of a line is paper.
  let end = inner
  const until = inner + Math.round(depth * 0.025)
  while (end < until && shareOfPaper(end) > 0.35) end++
  return end === until ? 0 : end + Math.max(1, Math.round(depth * 0.002))
}

/** The print back in its place, on clean paper of the tone that the old margin has. */
export function onPaper(print: Picture, { x: left, y: top, width: wide, height: high }: Box, old: Picture): Picture {
  const { width, height } = old
  const [right, bottom] = [width - left - wide, height - top - high]
  const isMargin = (x: number, y: number) =>
    x < left * 0.7 || y < top * 0.7 || x > width - right * 0.7 || y > height - bottom * 0.7
  const [red, green, blue] = planesOf(old).map((plane, index) => {
    const tones: number[] = []
    for (let at = 0; at < plane.length; at += 17)
      if (isMargin(at % width, Math.floor(at / width))) tones.push(plane[at]!)
    const result = new Float32Array(plane.length).fill(Math.min(0.97, middleOf(tones) * 1.04))
    const inner = planesOf(print)[index]!
    for (let y = 0; y < high; y++) result.set(inner.subarray(y * wide, (y + 1) * wide), (top + y) * width + left)
    return result
  }) as [Values, Values, Values]
  return { width, height, red, green, blue }
}

const middleOf = (values: number[]): number => values.sort((one, other) => one - other)[values.length >> 1]!
