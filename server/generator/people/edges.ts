import { type Picture, planesOf as picturePlanes, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf, product, reducedValues, statisticsOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { resized } from '@/engine/vision/sampling'
import { fittedMask, type Planes, planesOf } from '@/engine/vision/trained/colourFit'
import { solvedByColours } from '@/engine/vision/trained/colourSolution'
import { evidence, type Side, shareOfSide, sideOf, strangeness, unlikeliness } from '@/engine/vision/trained/sides'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** What else is seen of the person beside a garment, and which pixels are the person at all. */
export interface Around {
  person: Values
  skin: Values
  hair: Values
}

/** The equations are solved on at most this many pixels; what they say about colours then holds for the full picture. */
const mostSolved = 300_000
const rounds = 25
/** How much a place counts that is known, one where only the rough mask speaks, and one where its colour does. */
const [certainty, habit, hint] = [100, 0.3, 0.06]
/** How far from the rough edge the real one lies, and how far hair hangs over a garment, in sizes of the face. */
const [firm, loose] = [0.035, 0.3]
/** What stands out less than this from the edge of cloth, in sizes of the face, is chance. */
const lineSpread = 0.014
/** How far a soft edge reaches, in sizes of the face. */
const softEdge = 0.024
/** Less of a side is too far away to tell its colours. */
const known = 0.002

/**
 * How much of each pixel is the garment: with its soft edges, and with what is seen of it between strands of hair. Each
 * pixel there is a mixture of the cloth nearby and of hair, skin or what lies behind, and its colour tells how much of
 * each.
 */
export async function shareOfCloth(
  part: Picture,
  rough: Values,
  around: Around,
  { unit, chin }: { unit: number; chin: Point },
): Promise<Values> {
  const scale = Math.min(1, Math.sqrt(mostSolved / (part.width * part.height)))
  const [width, height] = [Math.round(part.width * scale), Math.round(part.height * scale)]
  const pixels = toPixels(part)
  const small = (values: Values) => reducedValues(values, part.width, part.height, width, height)
  const guide = planesOf(resized(pixels, width, height))
  const { wanted, weights } = guessed({
    guide,
    rough: small(rough),
    around: { person: small(around.person), skin: small(around.skin), hair: small(around.hair) },
    unit: unit * scale,
    chin: { x: chin.x * scale, y: chin.y * scale },
  })
  const { solved, fitted } = await solvedByColours(guide, wanted, weights, rounds, async () => {})
  const shares = Float32Array.from(fittedMask(pixels, fitted(solved), 0.08, 0.92), (value) => value / 255)
  // White cloth gets darker towards its edge, which looks like a mixture.
  const whole = mix(1, 0.62, smoothStep(statisticsOf(luminanceOf(part), rough).mean, 0.25, 0.55))
  // A seam along the edge, and a white print before a white wall, are no gaps.
  const closed = blurred(shares, part.width, part.height, unit * 0.015)
  const strands = blurred(around.hair, part.width, part.height, unit * 0.03)
  const filled = shares.map((value, at) =>
    strands[at]! > 0.04 ? value : Math.max(clamp(value / whole), smoothStep(closed[at]!, 0.55, 0.75)),
  )
  // Each pixel was judged by itself, and cloth is cut along a line; but a lens draws soft lines.
  const line = blurred(filled, part.width, part.height, unit * lineSpread).map((value) => smoothStep(value, 0.28, 0.72))
  const firmShare = mixtureOn(part, line, unit)
  return filled.map((value, at) => mix(firmShare[at]!, value, smoothStep(strands[at]!, 0.01, 0.04)))
}

/** Along the edge of a mask how much of each pixel has the colours inside, as far as those outside are others. */
function mixtureOn(part: Picture, mask: Values, unit: number): Values {
  const { width, height } = part
  const soft = (values: Values, spread: number) => blurred(values, width, height, Math.max(1, unit * spread))
  const [cloth, other] = [mask, mask.map((value) => 1 - value)].map((side) => {
    // The edge itself tells nothing of either side.
    const solid = soft(side, softEdge).map((value) => smoothStep(value, 0.92, 0.99))
    return {
      weight: soft(solid, softEdge * 2),
      sums: picturePlanes(part).map((plane) => soft(product(plane, solid), softEdge * 2)),
    }
  }) as [SoftSide, SoftSide]
  const near = soft(mask, lineSpread)
  return mask.map((value, at) => {
    const edge = smoothStep(Math.abs(near[at]! - 0.5), 0.49, 0.42)
    const [inside, outside] = [cloth.weight[at]!, other.weight[at]!]
    if (!edge || Math.min(inside, outside) < known) return value
    let [along, all] = [0, 0]
    for (const [index, plane] of picturePlanes(part).entries()) {
      const beyond = other.sums[index]![at]! / outside
      const way = cloth.sums[index]![at]! / inside - beyond
      along += (plane[at]! - beyond) * way
      all += way * way
    }
    return Math.max(value, clamp(along / (all + 1e-6)) * edge * smoothStep(Math.sqrt(all), 0.1, 0.25))
  })
}

/** The colours on one side of an edge, added up, and how many they are. */
interface SoftSide {
  weight: Values
  sums: Values[]
}

interface Seen {
  guide: Planes
  rough: Values
  around: Around
  unit: number
  chin: Point
}

/** What each pixel says by itself, and how much that counts. */
function guessed(seen: Seen): { wanted: Values; weights: Values } {
  const { guide, rough, around, unit } = seen
  const soft = softly(seen)
  const hard = rough.map((value) => (value > 0.5 ? 1 : 0))
  const [near, far, hairy] = [soft(hard, firm / 2), soft(hard, loose / 2), soft(around.hair, 0.03)]
  const reach = (spread: number) => Math.max(2, Math.round(unit * spread))
  const cloth = clothSide(guide, near, hairy, reach)
  // Where hair hangs over the garment, what is seen between strands passes for hair, too.
  const pure = (at: number) => (far[at]! < known ? 1 : 0.1 * smoothStep(strangeness(guide, at, cloth), 6, 20))
  const where = (is: (at: number) => number) => near.map((_, at) => is(at))
  const hair = where((at) => (around.hair[at]! > 0.6 ? around.hair[at]! * pure(at) : 0))
  const skin = where((at) => (around.skin[at]! > 0.7 && near[at]! < 0.02 ? 1 : 0))
  // A shirt below a jacket, a tie, a scarf.
  const isOther = (at: number) => around.person[at]! > 0.6 && around.skin[at]! < 0.3 && around.hair[at]! < 0.3
  const other = where((at) => (isOther(at) && near[at]! < 0.02 ? 1 : 0))
  const behind = where((at) => (around.person[at]! < 0.1 && near[at]! < 0.02 ? 1 : 0))
  const sides = {
    cloth,
    hair: sideOf(guide, hair, reach(0.25)),
    skin: sideOf(guide, skin, reach(0.08)),
    other: sideOf(guide, other, reach(0.08)),
    ground: sideOf(guide, behind, reach(0.08)),
  }
  const collar = soft(collarOn(seen, sides, hard, near), 0.012)
  /** What may lie beside or before the cloth at a place; only one of them is mixed with it. */
  const besides = (at: number): Side[] => {
    const [isPerson, isSkin] = [around.person[at]! > 0.5, around.skin[at]! > 0.3]
    const worn = sides.other.near[at]! > known ? sides.other : sides.hair
    const likely = isPerson ? (isSkin ? sides.skin : worn) : sides.ground
    const all = hairy[at]! > 0.04 ? [sides.hair, ...(isSkin ? [sides.skin] : []), likely] : [likely]
    const seen = all.filter((side) => side.near[at]! > known)
    return seen.length ? seen : Object.values(sides).filter((side) => side !== cloth && side.near[at]! > known)
  }
  const weights = new Float32Array(near.length).fill(certainty)
  const wanted = near.map((value, at) => {
    const isLoose = hairy[at]! > 0.04 && far[at]! > 0.004
    if (!isLoose && collar[at]! < 0.1 && Math.abs(value - 0.5) > 0.48) return Math.round(value)
    const before = smoothStep(rough[at]!, 0.3, 0.7)
    weights[at] = habit
    if (cloth.near[at]! < known) return before
    const guesses = besides(at).map((side) => {
      const share = shareOfSide(guide, at, cloth, side)
      const costOf = (amount: number) => unlikeliness(guide, at, cloth, side, amount)
      return { share, cost: costOf(share), gain: costOf(before) - costOf(share) }
    })
    const best = guesses.reduce((one, other) => (other.cost < one.cost ? other : one), guesses[0]!)
    if (!best) return before
    const { share, gain } = best
    const telling = smoothStep(gain, 1, isLoose ? 3 : 8)
    weights[at] = mix(habit, hint, telling)
    return mix(before, share, telling)
  })
  return { wanted, weights }
}

const softly =
  ({ guide, unit }: Seen) =>
  (values: Values, spread: number) =>
    blurred(values, guide.width, guide.height, Math.max(0.6, unit * spread))

function clothSide(guide: Planes, near: Values, hairy: Values, reach: (spread: number) => number): Side {
  const sure = near.map((value, at) => (value > 0.98 ? (hairy[at]! < 0.1 ? 1 : 0.01) : 0))
  // A bit of wall between arm and body is strange on the cloth as a whole, though not to what lies next to it.
  const whole = sideOf(guide, sure, reach(0.5))
  const own = sure.map((value, at) => (value ? value * smoothStep(strangeness(guide, at, whole), 9, 5) : 0))
  return sideOf(guide, own, reach(0.12))
}

/** Where the collar goes on beyond the rough mask, behind the neck. */
function collarOn(
  seen: Seen,
  { cloth, skin, other, ground }: Record<'cloth' | 'skin' | 'other' | 'ground', Side>,
  hard: Values,
  near: Values,
): Values {
  const { guide, around, chin, unit } = seen
  const beside = softly(seen)(hard, 0.03)
  const isRather = (other: Side, at: number) => other.near[at]! <= known || evidence(guide, at, cloth, other) > 8
  const isAtNeck = (at: number) =>
    Math.hypot((at % guide.width) - chin.x, (Math.floor(at / guide.width) - chin.y) * 1.3) < unit * 0.85
  return near.map((value, at) => {
    if (value > 0.02 || beside[at]! < 0.01 || around.skin[at]! > 0.75 || !isAtNeck(at)) return 0
    return cloth.near[at]! > known && [ground, skin, other].every((side) => isRather(side, at)) ? 1 : 0
  })
}

/**
 * Values within a mask, carried on over its edge and between strands of hair: near by those of the last pixels, further
 * out by those of all around. What nothing reaches stays as it is. The last pixels, as many as the `rim` has sizes of the
 * face, hold something of what lies beside them.
 */
export function insideOut(
  plane: Values,
  mask: Values,
  width: number,
  height: number,
  unit: number,
  rim = 0.012,
): Values {
  const solid = blurred(mask, width, height, Math.max(0.7, unit * rim)).map((value) => smoothStep(value, 0.92, 0.99))
  const inside = product(plane, solid)
  let result = plane
  for (const spread of [0.16, 0.05, 0.014]) {
    const [sum, weight] = [inside, solid].map((values) => blurred(values, width, height, Math.max(1, unit * spread)))
    result = result.map((value, at) => {
      const share = weight![at]!
      return share < 0.004 ? value : mix(value, sum![at]! / share, smoothStep(share, 0.004, 0.12))
    })
  }
  return result.map((value, at) => mix(value, plane[at]!, solid[at]!))
}
