import { type Planes, softMeans, windowMeans } from '@/engine/vision/trained/colourFit'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { evidence, sideOf, strangeness } from '@/engine/vision/trained/sides'
import { clamp, smoothStep } from '@/platform/numbers'

/** How often gaps between locks are looked for. */
const gapRounds = 3
/** Along the hairline a forehead is seen between strands: its colours differ by less than this from the rest of a face. */
const usualSkin = 8
/** So far from a face, in shares of the solved side. */
const besideFace = 0.08

/** Whether a place close to a face has its colours. */
function skinBeside(guide: Planes, face: Float32Array | undefined, side: number): (at: number) => boolean {
  const skin = face && sideOf(guide, face, Math.round(side * besideFace))
  return (at) => skin !== undefined && skin.near[at]! > 0.005 && strangeness(guide, at, skin) < usualSkin
}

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
 * not that of hair or of a `face`. What was found spoils the colour of hair no longer in the next round. What is darker than
 * the hair can be its shadow: that stays.
 */
export function openGaps(
  guide: Planes,
  share: Float32Array,
  hair: Float32Array,
  face: Float32Array | undefined,
  peace: Float32Array,
  side: number,
): void {
  const isSkin = skinBeside(guide, face, side)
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
      if (lighter <= 0 || isSkin(at)) continue
      if (strangeness(guide, at, locks) > 3 && evidence(guide, at, outside, locks) > 6) gaps[at] = 1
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

/** So far from an edge the background shows between strands, in shares of the solved side. */
const loose = 0.05
/** Two hues tell different things from such an angle on, as the sine squared. */
const [alike, unlike] = [0.025, 0.08]
/** A background whose colours vary by more than this, in shares of themselves, has no hue. */
const motley = [0.38, 0.2] as const
/** The background is seen where there is more of its hue than usual, by so many deviations. */
const unusual = [1.5, 3] as const

/**
 * How much of the background's colour is in that of the hair before it, from 0 to 1. Strands are lighter and darker than each
 * other, but of one hue; a frizzy edge that passes for hair carries the hue of the wall.
 */
export function seenThroughHair(
  guide: Planes,
  share: Float32Array,
  hair: Float32Array,
  face: Float32Array | undefined,
  side: number,
): Float32Array {
  const { width, height } = guide
  const reach = Math.max(2, Math.round(loose * side))
  const planes = [guide.red, guide.green, guide.blue]
  const outside = share.map((value) => (value < 0.04 ? 1 : 0))
  const open = softMeans(outside, width, height, reach)
  const deep = share.map((value, at) => (value > 0.96 && open[at]! < 0.05 && hair[at]! > 0.8 ? 1 : 0))
  const coloursOf = (weights: Float32Array, far: number) => {
    const near = softMeans(weights, width, height, far)
    const sums = planes.map((plane) =>
      softMeans(
        plane.map((value, at) => value * weights[at]!),
        width,
        height,
        far,
      ),
    )
    const squares = softMeans(
      weights.map((weight, at) => weight * planes.reduce((sum, plane) => sum + plane[at]! ** 2, 0)),
      width,
      height,
      far,
    )
    return { near, sums, squares }
  }
  const [strands, wall] = [coloursOf(deep, 3 * reach), coloursOf(outside, reach)]
  const hairy = windowMeans(hair, width, height, 2)
  const isSkin = skinBeside(guide, face, side)
  const behind = share.map((_, at) => {
    const [inside, beyond] = [strands.near[at]!, wall.near[at]!]
    if (hairy[at]! < 0.2 || inside < 1e-3 || beyond < 1e-3 || isSkin(at)) return 0
    let [hh, bb, hb, hc, bc] = [1e-5, 1e-5, 0, 0, 0]
    for (const [index, plane] of planes.entries()) {
      const [own, behind] = [strands.sums[index]![at]! / inside, wall.sums[index]![at]! / beyond]
      hh += own * own
      bb += behind * behind
      hb += own * behind
      hc += own * plane[at]!
      bc += behind * plane[at]!
    }
    const apart = 1 - (hb * hb) / (hh * bb)
    const varied = Math.sqrt(Math.max(0, wall.squares[at]! / beyond / bb - 1))
    const sure = smoothStep(apart, alike, unlike) * smoothStep(varied, ...motley)
    return sure && clamp((bc * hh - hc * hb) / (hh * bb * apart)) * sure
  })
  // What shows deep in the hair as well is its own shine.
  const soft = (power: number) =>
    softMeans(
      behind.map((value, at) => deep[at]! * value ** power),
      width,
      height,
      3 * reach,
    )
  const [shine, squares] = [soft(1), soft(2)]
  return behind.map((value, at) => {
    if (!value) return 0
    const usual = shine[at]! / strands.near[at]!
    const varied = Math.sqrt(Math.max(0, squares[at]! / strands.near[at]! - usual ** 2)) + 0.02
    const isSeen = smoothStep((value - usual) / varied, ...unusual) * smoothStep(wall.near[at]!, 0.002, 0.03)
    return value * isSeen
  })
}
