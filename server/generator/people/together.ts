import type { Somebody } from '@server/generator/models/people'
import { cutOutOf } from '@server/generator/models/photos'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { merged } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { clamp } from '@/platform/numbers'

/** Whoever is smaller than this beside the largest head passes by. */
const passing = 0.55
/** Somebody who is seen whole is so many heads tall. */
const whole = 5
/** From this share of a photo's height on, a head belongs to a bust. */
const bust = 0.25

/** Everybody whom a photo of several people is of. */
export async function togetherIn(picture: Picture, people: readonly Somebody[]): Promise<Values> {
  const largest = Math.max(...people.map(({ head }) => head.height))
  const meant = people.filter(({ head, faceless }) => !faceless && head.height > largest * passing)
  const { alpha } = await cutOutOf(picture, merged(...meant.map(({ mask }) => mask)), largest * 0.05)
  const heads = meant.map(({ head }) => head)
  // Of large heads a photo shows no legs, between which the new place would be seen.
  const chins = Math.max(...heads.map(({ y, height }) => y + height))
  return largest > picture.height * bust
    ? withFront(withoutHoles(alpha!, picture, chins), picture)
    : withTable(alpha!, picture, heads)
}

/** Dark sleeves before a dark room get holes: below all chins a short gap in a column is none. */
function withoutHoles(mask: Values, { width, height }: Picture, from: number): Values {
  const result = mask.slice()
  for (let x = 0; x < width; x++) {
    let last = height
    for (let row = Math.ceil(from); row < height; row++) {
      if (mask[row * width + x]! < 0.9) continue
      if (row - last < height * 0.15) for (let gap = last + 1; gap < row; gap++) result[gap * width + x] = 1
      last = row
    }
  }
  return result
}

/** People with the table that they sit at: without it they would end in the air. */
export function withTable(mask: Values, picture: Picture, heads: readonly Box[]): Values {
  const { width, height } = picture
  const ends = heads.flatMap(({ x, y, width: wide, height: tall }) => {
    const column = Math.round(clamp(x + wide / 2, 0, width - 1))
    let end = Math.round(clamp(y + tall, 0, height - 1))
    // A necklace or a phone is no end.
    for (let row = end; row < height && row < end + height * 0.03; row++)
      if (mask[row * width + column]! > 0.5) end = row
    const below = Math.min(height - 1, Math.round(end + height * 0.03)) * width
    const goesOn = (from: number, to: number) =>
      mask
        .subarray(below + Math.max(0, Math.round(from)), below + Math.min(width, Math.round(to)))
        .some((value) => value > 0.5)
    // Between two legs nobody ends.
    return end < height * 0.94 &&
      end - y < tall * whole &&
      !(goesOn(column - wide, column) && goesOn(column, column + wide))
      ? [end]
      : []
  })
  return ends.length ? withFront(mask, picture, Math.max(...ends) + height * 0.03) : mask
}

/** All that the photo shows below people, who end above `lowest`; between them the front goes on at the same height. */
function withFront(mask: Values, { width, height }: Picture, lowest = height): Values {
  const ends = Array.from({ length: width }, (_, x) => {
    for (let row = Math.min(height, Math.ceil(lowest)) - 1; row >= 0; row--)
      if (mask[row * width + x]! > 0.5) return row
    return null
  })
  const endAt = (x: number): number => {
    if (ends[x] !== null) return ends[x]!
    const before = ends.findLastIndex((end, at) => at < x && end !== null)
    const after = ends.findIndex((end, at) => at > x && end !== null)
    // A table goes on beside people, but shoulders don't.
    if (before < 0 || after < 0) return lowest < height ? ends[Math.max(before, after)]! : height
    return ends[before]! + ((ends[after]! - ends[before]!) * (x - before)) / (after - before)
  }
  const front = ends.map((_, x) => endAt(x))
  return mask.map((value, at) => (Math.floor(at / width) > front[at % width]! - 1 ? 1 : value))
}
