import { onFinger } from '@server/generator/nails/believable'
import { cutOut } from '@server/generator/nails/cutter'
import { ends } from '@server/generator/nails/finder'
import type { Hand } from '@server/generator/nails/hands'
import { isOn, type Nail } from '@server/generator/nails/shape'
import { isSkinTone, medianAt } from '@server/generator/nails/skin'
import type { Model } from '@/engine/vision/runtime'
import type { Pixels } from '@/platform/codec'
import { mix } from '@/platform/numbers'

/** What was overlooked at first has to look more like a nail than the others. */
const leastSure = 0.87
const beyondDoubt = 0.95

/**
 * A hand that shows some of its nails shows those of all stretched fingers. What was overlooked is looked for once more, as
 * large as the others; where half of them stay without and none is beyond doubt, that hand has none.
 */
export async function onAllFingers(
  picture: Pixels,
  nails: readonly Nail[],
  hands: readonly Hand[],
  cutter: Model,
): Promise<Nail[]> {
  let all = [...nails]
  for (const hand of hands) {
    const own = nails.filter((nail) => onFinger(nail, [hand]))
    if (!own.length) continue
    const long = own.map((nail) => nail.long).sort((one, other) => one - other)[own.length >> 1]!
    let lacking = 0
    for (const [finger, [from, to]] of ends.entries()) {
      const [joint, tip] = [hand.joints[from]!, hand.joints[to]!]
      const isTaken = all.some(({ x, y }) => Math.hypot(tip.x - x, tip.y - y) < Math.max(long * 1.3, hand.size * 0.1))
      if (isTaken) continue
      const nail = await nailAtTip(picture, hand, finger, long, cutter)
      const along = [0, 0.3, 0.6].map((share) => [mix(joint.x, tip.x, share), mix(joint.y, tip.y, share)] as const)
      // Of folded hands the same nail lies at two tips.
      if (nail && all.some(({ x, y }) => isOn(nail, x, y, 1))) continue
      if (nail && nail.worth > leastSure) all.push(nail)
      else if (finger && isStretched(hand, finger) && isSkinTone(medianAt(picture, along))) lacking++
    }
    // A single thumb holds something before the other fingers.
    const isDoubtful = own.length > 1 && own.every(({ worth }) => worth < beyondDoubt)
    if (isDoubtful && lacking >= own.length) all = all.filter((nail) => !onFinger(nail, [hand]))
  }
  return all
}

async function nailAtTip(
  picture: Pixels,
  hand: Hand,
  finger: number,
  usual: number,
  cutter: Model,
): Promise<Nail | null> {
  const [from, to] = ends[finger]!
  const [joint, tip] = [hand.joints[from]!, hand.joints[to]!]
  const way = Math.atan2(tip.x - joint.x, joint.y - tip.y)
  let best: Nail | null = null
  for (const size of [1, 0.75])
    for (const back of [0.2, -0.4, 0.9]) {
      const [x, y] = [tip.x - back * usual * Math.sin(way), tip.y + back * usual * Math.cos(way)]
      const nail = await cutOut(picture, { x, y, long: usual * size, angle: way, worth: 0 }, cutter)
      const fitting = nail && onFinger(nail, [hand])
      const isUsual = fitting && fitting.long > usual * 0.45 && fitting.long < usual * 1.7
      if (isUsual && fitting.worth > (best?.worth ?? 0)) best = fitting
    }
  return best
}

/** The tip of a bent finger is closer to the wrist than its middle joint. */
function isStretched({ joints }: Hand, finger: number): boolean {
  const [wrist, middle, tip] = [joints[0]!, joints[finger * 4 + 2]!, joints[finger * 4 + 4]!]
  return Math.hypot(tip.x - wrist.x, tip.y - wrist.y) > 1.1 * Math.hypot(middle.x - wrist.x, middle.y - wrist.y)
}
