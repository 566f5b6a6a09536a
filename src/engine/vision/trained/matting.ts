import { type CoarseMask, coarsePart } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import {
  fittedMask,
  partOf,
  planesOf,
  reducedMask,
  softMeans,
  stretched,
  windowMeans,
} from '@/engine/vision/trained/colourFit'
import { solvedByColours } from '@/engine/vision/trained/colourSolution'
import { evidence, shareOfSide, sideOf, strangeness } from '@/engine/vision/trained/sides'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

/** The equations are solved on at most this many pixels; what they say about colours then holds for the full picture. */
const mostSolved = 250_000
const rounds = 25
/** How much more a place counts that is known already. */
const certainty = 100
/** From here on a place lies so far inside that it is known. */
const sure = 0.99
/** How much it counts what the colours around say about a single pixel, and what the mask says where they say nothing. */
const hint = 0.05
const habit = 0.3
/** Cloth and skin end this much more sharply than hair. */
const firmness = 0.2

/**
 * Loose hair and soft edges. Of a mask everything near its edge is thought over: each pixel there is the mixture of the
 * colours of person and background around it. `reach` is how far loose hair can stand off the mask, in pixels of the
 * picture; for a person about a tenth of the face's height. `hair` tells where in the picture that is; cloth and skin then keep their
 * firm edges.
 */
export async function matted(
  picture: Pixels,
  mask: Uint8ClampedArray,
  reach: number,
  breathe: () => Promise<void> = async () => {},
  hair?: CoarseMask,
): Promise<Uint8ClampedArray> {
  const result = new Uint8ClampedArray(mask.length)
  const part = partOf(mask, picture.width, picture.height, Math.ceil(reach * 2))
  if (!part) return result

  const scale = Math.min(1, Math.sqrt(mostSolved / (part.width * part.height)))
  const width = Math.max(1, Math.round(part.width * scale))
  const height = Math.max(1, Math.round(part.height * scale))
  const guide = planesOf(resized(picture, width, height, part))
  const old = reducedMask(mask, picture.width, part, width, height)
  const around = Math.max(1, Math.round((reach * scale) / 3))
  const hard = old.map((value) => (value > 0.5 ? 1 : 0))
  const blurred = (values: Float32Array, wide: number) => softMeans(values, width, height, wide)
  const near = blurred(hard, around)
  const locks = hair && coarsePart(hair, picture, part, width, height)
  if (locks) {
    const firm = blurred(hard, Math.max(1, Math.round(around * firmness)))
    const loose = blurred(locks, around)
    for (let at = 0; at < near.length; at++)
      near[at] = firm[at]! + (near[at]! - firm[at]!) * Math.min(1, loose[at]! * 5)
  }

  const inside = near.map((value, at) => (value > sure ? (locks ? locks[at]! + 0.02 : 1) : 0))
  const person = sideOf(guide, inside, around * 6)
  const ground = sideOf(
    guide,
    near.map((value) => (value < 1 - sure ? 1 : 0)),
    around * 4,
  )
  const isTold = (at: number) => person.near[at]! > 0.005 && ground.near[at]! > 0.005
  if (locks) {
    // Between curls the wall is seen, too far inside for the edge to reach it.
    const isGap = (at: number) =>
      near[at]! > sure &&
      locks[at]! > 0.2 &&
      isTold(at) &&
      strangeness(guide, at, person) > 3 &&
      evidence(guide, at, ground, person) > 8
    const beside = windowMeans(
      Float32Array.from(near, (_, at) => (isGap(at) ? 1 : 0)),
      width,
      height,
      2,
    )
    for (let at = 0; at < near.length; at++) if (beside[at]! > 0) near[at] = Math.min(near[at]!, 0.5)
  }
  const weights = new Float32Array(near.length)
  const wanted = near.map((value, at) => {
    weights[at] = certainty
    if (value > sure) return 1
    if (value < 1 - sure) return 0
    const before = smoothStep(old[at]!, 0.3, 0.7)
    const share = isTold(at) ? shareOfSide(guide, at, person, ground) : before
    // Against the mask speaks only a colour that is strange where the mask puts it.
    const telling = isTold(at) ? smoothStep(strangeness(guide, at, share < before ? person : ground), 1.5, 6) : 0
    weights[at] = hint + (habit - hint) * (1 - telling)
    return before + (share - before) * telling
  })

  const { solved, fitted } = await solvedByColours(guide, wanted, weights, rounds, breathe)
  // The solution leaves a haze over the background and over the person.
  const fine = fittedMask(picture, fitted(solved), 0.1, 0.9, part)
  const border = stretched(near, width, height, part.width, part.height)
  for (let y = 0, from = 0; y < part.height; y++) {
    for (let x = 0, at = (part.y + y) * picture.width + part.x; x < part.width; x++, at++, from++) {
      // Fades into what was known, or steps would show where band and mask disagree.
      const [low, high] = [border[from]! * 12, (1 - border[from]!) * 12]
      result[at] = low < 1 ? fine[from]! * low : high < 1 ? 255 - (255 - fine[from]!) * high : fine[from]!
    }
  }
  return result
}
