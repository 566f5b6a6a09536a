import { type FaceStudy, turnOf } from '@server/generator/faces/study'
import { type Head, isBesideFace } from '@server/generator/hair/head'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** In shares of the face's size: half a neck, how far below the chin it stands free, and the end of a hidden shoulder. */
const neck = { out: 0.32, below: 0.2 }
const shoulder = { out: 1.08, below: 0.65 }

/** The column of the neck: a head leans on it, and the chin of a turned one stands beside it. */
export const middleOf = (face: FaceStudy): number => {
  const down = face.down.x * ((face.chin.y - face.centre.y) / face.size + 0.2)
  return face.centre.x + face.size * (down - turnOf(face) * 0.5)
}

/** 1 for neck, shoulders and what is below them, as the photo shows them or, behind the hair, as they go on. */
export function bodyBehind(head: Head, hole: Values): Values {
  const { picture, face, parts } = head
  const { width, height } = picture
  const { size, chin } = face
  const seen = parts.hair.map((hair, at) =>
    isBesideFace(head, at) ? 0 : Math.max(parts.clothes[at]!, parts.allSkin[at]!) * (1 - hair),
  )
  const middle = middleOf(face)
  const sides = [-1, 1].map((side) => lineSeen(side))
  const free = freeBelow(seen, hole, width, height, size)
  const body = new Float32Array(hole.length)
  for (const [index, side] of [-1, 1].entries()) {
    // Shoulders are alike: what one side hides, the other may show.
    const own = sides[index]!
    const points = own.length ? own : sides[1 - index]!
    const first = points[0] ?? shoulder
    for (let x = Math.round(middle); x >= 0 && x < width; x += side) {
      const out = Math.abs(x - middle) / size
      const isFree = free[x]! > 0.5
      if (isFree && out > neck.out + 0.1) continue
      const from = chin.y + size * heightAt(out, first, points)
      // Of somebody who turns away only the neck is sure.
      const until = isFree ? Math.min(height, chin.y + 0.3 * size) : height
      for (let y = Math.max(0, Math.round(from)); y < until; y++) body[y * width + x] = 1
    }
  }
  // Where the outline comes out from behind the hair it is met; only further in the usual shape counts.
  const known = hole.map((value, at) => (value || parts.face[at]! > 0.05 ? 0 : 1))
  const [goingOn] = spanned([seen], known, width, height)
  const [beside, usual] = [blurred(known, width, height, size * 0.1), blurred(body, width, height, size * 0.05)]
  const first = hole.map((value, at) => {
    if (!value) return seen[at]! > 0.5 && !parts.face[at] ? 1 : 0
    return mix(usual[at]!, goingOn![at]!, smoothStep(beside[at]!, 0.01, 0.2)) > 0.5 ? 1 : 0
  })
  return straightened(first, hole, parts, picture, size)

  /** Places of a shoulder's line that no hair hides, from the neck outwards. */
  function lineSeen(side: number) {
    const points: (typeof neck)[] = []
    for (let out = 0.5; out < 1.7; out += 0.03) {
      const x = Math.round(middle + side * out * size)
      if (x < 0 || x >= width) break
      // Above the chin only cloth is a shoulder; skin is a hand.
      const isBody = (y: number) =>
        (y < chin.y + 0.1 * size ? parts.clothes[y * width + x]! : seen[y * width + x]!) > 0.6 && !hole[y * width + x]
      let y = Math.max(0, Math.round(chin.y - 0.2 * size))
      while (y < height && !isBody(y)) y++
      const above = (y - Math.round(size * 0.05)) * width + x
      const below = (y - chin.y) / size
      if (y < height && above >= 0 && !hole[above] && seen[above]! < 0.3 && below < 1.3) points.push({ out, below })
    }
    // Towards the neck shoulders only rise; what lies lower is a gap beside the hair.
    for (let index = points.length - 2; index >= 0; index--)
      points[index]!.below = Math.min(points[index]!.below, points[index + 1]!.below)
    return points
  }
}

/** Outlines take the shortest way between the places where they are seen: steps and bumps go. */
function straightened(
  body: Values,
  hole: Values,
  parts: Head['parts'],
  { width, height }: Picture,
  size: number,
): Values {
  // Where the head is, nothing is known of the line.
  const counts = hole.map((value, at) => (value || (parts.face[at]! < 0.05 && parts.hair[at]! < 0.3) ? 1 : 0))
  const reach = size * 0.05
  const all = blurred(counts, width, height, reach)
  let result = body
  for (let round = 0; round < 14; round++) {
    const near = blurred(product(result, counts), width, height, reach)
    result = result.map((value, at) => (hole[at] ? (near[at]! > all[at]! * 0.5 ? 1 : 0) : value))
  }
  return result
}

/** Nobody's shoulder hangs above the open place: 1 for columns that show it below the hair. */
function freeBelow(seen: Values, hole: Values, width: number, height: number, size: number): Values {
  const free = new Float32Array(width)
  for (let x = 0; x < width; x++) {
    let y = height - 1
    while (y > 0 && !hole[y * width + x]) y--
    const under = (y + Math.round(size * 0.03)) * width + x
    if (y > 0 && under < hole.length && seen[under]! < 0.4) free[x] = 1
  }
  return blurred(free, width, 1, size * 0.05)
}

/** From the neck the line falls steeply, then runs out to the shoulder, and down over an arm. */
function heightAt(out: number, first: typeof neck, points: (typeof neck)[]): number {
  if (out < neck.out) return -0.35
  if (out < first.out)
    return mix(
      Math.min(neck.below, first.below),
      first.below,
      ((out - neck.out) / Math.max(0.05, first.out - neck.out)) ** 0.6,
    )
  const next = points.findIndex((point) => point.out >= out)
  if (next > 0) {
    const [one, other] = [points[next - 1]!, points[next]!]
    return mix(one.below, other.below, (out - one.out) / (other.out - one.out))
  }
  const last = points.at(-1) ?? first
  const round = clamp((out - Math.max(last.out, shoulder.out)) / 0.25)
  return out < shoulder.out
    ? last.below + 0.25 * (out - last.out)
    : last.below + 0.25 * Math.max(0, shoulder.out - last.out) + (round < 1 ? 0.5 * (1 - Math.sqrt(1 - round ** 2)) : 4)
}
