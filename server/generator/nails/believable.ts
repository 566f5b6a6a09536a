import { ends } from '@server/generator/nails/finder'
import type { Hand } from '@server/generator/nails/hands'
import { sizeOf } from '@server/generator/nails/redness'
import { type Nail, turned } from '@server/generator/nails/shape'
import type { Point } from '@server/generator/pixels/warp'
import type { Face } from '@/engine/vision/seen'
import { clamp } from '@/platform/numbers'

export const isNear = (place: Point, hands: Hand[], joints: readonly number[], reach: number): boolean =>
  hands.some((hand) =>
    joints.some((index) => {
      const { x, y } = hand.joints[index]!
      return Math.hypot(x - place.x, y - place.y) < hand.size * reach
    }),
  )

/** Lips can be as red as nails. */
export const isOnLips = (place: Point, faces: Face[]): boolean =>
  faces.some(({ landmarks, box }) => {
    if (!landmarks) return Math.hypot(place.x - box.x - box.width / 2, place.y - box.y - box.height / 2) < box.width
    const [right, left] = [61, 291].map((corner) => ({ x: landmarks[corner * 3]!, y: landmarks[corner * 3 + 1]! }))
    const wide = Math.hypot(left!.x - right!.x, left!.y - right!.y)
    return Math.hypot(place.x - (left!.x + right!.x) / 2, place.y - (left!.y + right!.y) / 2) < wide * 0.75
  })

/** With the hair around it. */
export const isOnFace = (place: Point, faces: Face[]): boolean =>
  faces.some(
    ({ box }) =>
      Math.abs(place.x - box.x - box.width / 2) < box.width * 1.3 &&
      Math.abs(place.y - box.y - box.height / 2) < box.height * 1.2,
  )

/**
 * At a fingertip of a found hand nails are welcome; elsewhere on it they can only belong to another hand that is folded with
 * it. On faces there are none, and where a hand may have been overlooked, they must be beyond doubt.
 */
export function isSure(nail: Nail, hands: Hand[], faces: Face[]): boolean {
  if (isNear(nail, hands, tips, 0.22)) return nail.worth > 0.78
  if (isNear(nail, hands, allJoints, 0.4)) return nail.worth > 0.93
  return !isOnFace(nail, faces) && nail.worth > 0.82
}

/** With fewer in sight there is no hand to try polish on. */
const leastNails = 3

/** Half the length in pixels of a nail that may be the only one. */
const leastAlone = 9

/** Most nails of a hand are longer than wide. */
const roundest = 0.95

/** Nails of one photo resemble each other in size, and few are alone. */
export function believable(nails: Nail[], hands: Hand[], faces: Face[]): Nail[] {
  const fitting = nails.filter((nail) => onFinger(nail, hands))
  const usual = usualSize(fitting) || largerSize(nails)
  const shapes = nails.map(({ long, wide }) => wide / long).sort((one, other) => one - other)
  const usualShape = shapes[shapes.length >> 1] ?? 0
  // Knuckles of bent fingers are as smooth and as bright as nails, but round.
  if (usualShape > roundest) return []
  const largest = faces.length ? 0.28 * Math.max(...faces.map(({ box }) => box.width)) : Number.POSITIVE_INFINITY
  const left = nails.filter((nail) => {
    const share = Math.sqrt(nail.long * nail.wide) / usual
    const slim = nail.wide / nail.long
    // Smaller polish looks like a spot, and a badge is larger than any nail beside that face.
    if (nail.long < 3.5 || nail.long > largest) return false
    if (slim > 1.5 || slim < 0.15 || share < 0.4 || share > 1.75) return false
    // The stone of a ring is as smooth as a nail, but round.
    if (slim > usualShape * 1.75) return false
    if (isNear(nail, hands, tips, 0.22)) return true
    const beside = nails.some(
      (other) => other !== nail && other.worth > 0.82 && Math.hypot(other.x - nail.x, other.y - nail.y) < usual * 8,
    )
    return share > 0.5 && beside
  })
  const found = left.filter((nail) => fitting.includes(nail))
  const sizes = sizesOf(found)
  if (found.length && sizes.at(-1)! > 2.4 * sizes[0]!) return []
  if (found.length >= leastNails && found.filter(({ worth }) => worth > 0.88).length > 1) return found
  // A hand that holds something may show its thumb alone, whatever other hands there are.
  const isClear = (nail: Nail) => found.includes(nail) && nail.worth > 0.94 && nail.long > leastAlone
  const alone = found.filter((nail) =>
    hands.some((hand) => {
      const isOwn = (other: Nail) => isNear(other, [hand], tips, 0.3)
      return isOwn(nail) && nails.every((other) => !isOwn(other) || isClear(other))
    }),
  )
  if (alone.length) return alone
  return !found.length && left.length >= leastNails && areSideBySide(left) ? left : []
}

const sizesOf = (nails: readonly Nail[]): number[] =>
  nails.map(({ long, wide }) => Math.sqrt(long * wide)).sort((one, other) => one - other)

function usualSize(nails: readonly Nail[]): number {
  const sizes = sizesOf(nails)
  return sizes[sizes.length >> 1] ?? 0
}

/** Without a hand large ones count more: there is much that looks like a tiny nail. */
function largerSize(nails: readonly Nail[]): number {
  const sizes = sizesOf(nails)
  const all = sizes.reduce((sum, size) => sum + size, 0)
  let below = 0
  return (
    sizes.find((size) => {
      below += size
      return below >= all / 2
    }) ?? 0
  )
}

/** Fingers alone make no hand that could be found, but all of them point the same way. */
function areSideBySide(nails: readonly Nail[]): boolean {
  const [right, down] = [Math.sin, Math.cos].map((part) => nails.reduce((sum, { angle }) => sum + part(angle), 0))
  const way = Math.atan2(right!, down!)
  return nails.every(({ angle, worth }) => Math.cos(angle - way) > 0.75 && worth > 0.85)
}

/**
 * The hand has to agree: a nail lies at the end of a finger, points along it and is not wider than it. Round nails hardly
 * tell their own way, so they take that of the finger. Null for what is on no finger.
 */
export function onFinger(nail: Nail, hands: Hand[]): Nail | null {
  for (const hand of hands)
    for (const [from, to] of ends) {
      const [joint, tip] = [hand.joints[from]!, hand.joints[to]!]
      const size = sizeOf(hand)
      if (Math.hypot(tip.x - nail.x, tip.y - nail.y) > size * 0.16) continue
      if (nail.wide > size * 0.15 || nail.long > size * 0.22) continue
      const way = Math.atan2(tip.x - joint.x, joint.y - tip.y)
      const turn = Math.atan2(Math.sin(nail.angle - way), Math.cos(nail.angle - way))
      const isLongish = nail.long > nail.wide * 1.35
      if (isLongish && Math.cos(turn) < 0.4) continue
      return turned(nail, way + clamp(turn, -1, 1) * (isLongish ? 1 : 0.3))
    }
  return null
}

export const tips = ends.map(([, tip]) => tip)
export const allJoints = Array.from({ length: 21 }, (_, index) => index)
