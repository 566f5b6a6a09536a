import { type Planes, windowMeans } from '@/engine/vision/trained/colourFit'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { evidence, sideOf, strangeness } from '@/engine/vision/trained/sides'

/** How often gaps between locks are looked for. */
const gapRounds = 3

/**
 * Lights out of focus beside hair are taken for hair. Where nobody is seen, what has not the colours of the
 * hair goes.
 */
export function dropLights(
  guide: Planes,
  share: Float32Array,
  { locks, nobody }: Record<'locks' | 'nobody', Float32Array>,
  side: number,
): void {
  const { width, height } = guide
  const hair = sideOf(
    guide,
    share.map((value, at) => (value > 0.96 && nobody[at]! < 0.1 ? locks[at]! : 0)),
    Math.round(side * 0.08),
  )
  const strange = share.map((value, at) => {
    const isDoubtful = value > 0.04 && nobody[at]! > 0.9 && hair.near[at]! > 0.005
    return isDoubtful && strangeness(guide, at, hair) > 5 ? 1 : 0
  })
  const crowd = windowMeans(strange, width, height, Math.max(1, Math.round(side * 0.004)))
  for (let at = 0; at < share.length; at++) if (crowd[at]! > 0.4 && nobody[at]! > 0.9) share[at] = 0
}

/**
 * Between locks the wall is seen, too far inside for the edge to reach it: what has the colour of the background there, and
 * not that of hair. What was found spoils the colour of hair no longer in the next round. What is darker than the hair can
 * be its shadow: that stays.
 */
export function openGaps(
  guide: Planes,
  share: Float32Array,
  hair: Float32Array,
  peace: Float32Array,
  side: number,
): void {
  const outside = sideOf(
    guide,
    share.map((value) => (value < 0.04 ? 1 : 0)),
    Math.round(side * 0.08),
  )
  const gaps = new Float32Array(share.length)
  for (let round = 0; round < gapRounds; round++) {
    const locks = sideOf(
      guide,
      share.map((value, at) => (value > 0.96 && !gaps[at] ? hair[at]! : 0)),
      Math.round(side * 0.08),
    )
    for (let at = 0; at < share.length; at++) {
      if (gaps[at] || hair[at]! < 0.2 || peace[at]! < 0.5 || share[at]! < 0.6) continue
      if (locks.near[at]! < 0.005 || outside.near[at]! < 0.005) continue
      const planes = [guide.red, guide.green, guide.blue]
      const lighter = planes.reduce((sum, plane, index) => sum + plane[at]! - locks.mean[index]![at]!, 0)
      if (lighter > 0 && strangeness(guide, at, locks) > 3 && evidence(guide, at, outside, locks) > 6) gaps[at] = 1
    }
  }
  // Lights on hair are single streaks, in a gap many such places lie together.
  const { width, height } = guide
  const crowd = windowMeans(gaps, width, height, 3)
  const seeds = Uint8Array.from(crowd, (value) => (value > 0.3 ? 1 : 0))
  const joined = Uint8Array.from(crowd, (value) => (value > 0.04 ? 1 : 0))
  const found = piecesOn(joined, seeds, width, height)
  for (let at = 0; at < share.length; at++) if (found[at] && hair[at]! > 0.2) share[at] = Math.min(share[at]!, 0.5)
}
