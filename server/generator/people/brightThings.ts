import { calmWithin } from '@server/generator/people/folds'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** Of a larger face a smaller copy shows the same chains. */
const mostUnit = 240
/** Only dark cloth is so much darker than what lies on it, as the brightest of a pixel's colours. */
const darkCloth = 0.4
/** What is shorter than this, in sizes of the face, is a glint. */
const shortest = 0.12

/** So far from the middle of the body, in sizes of the face, hardly anything but shine is so bright. */
const mostAside = 0.65

/** Chains, cables and letters are far brighter than the dark cloth around them, and keep their colours. */
export function withoutBrightThings(part: Picture, mask: Values, unit: number, middle: number): Values {
  const scale = Math.min(1, mostUnit / unit)
  const [width, height] = [Math.ceil(part.width * scale), Math.ceil(part.height * scale)]
  const small = (values: Values) =>
    scale === 1 ? values : reducedValues(values, part.width, part.height, width, height)
  const [red, green, blue] = planesOf(part).map(small) as [Values, Values, Values]
  const light = red.map((value, at) => Math.max(value, green[at]!, blue[at]!))
  const things = thingsOn(light, small(mask), width, height, unit * scale, middle * scale)
  if (!things) return mask
  const shares = scale === 1 ? things : stretchedValues(things, width, height, part.width, part.height)
  return combine(mask, shares, (value, share) => value * (1 - share))
}

function thingsOn(
  light: Values,
  mask: Values,
  width: number,
  height: number,
  unit: number,
  middle: number,
): Values | null {
  const soft = (values: Values, spread: number) => blurred(values, width, height, Math.max(1, unit * spread))
  const solid = mask.map((value) => (value > 0.8 ? 1 : 0))
  const step = Math.ceil(mask.length / 40_000)
  const some = light.filter((_, at) => at % step === 0 && solid[at]).sort()
  const [usual = 1, lit = 1] = [0.5, 0.85].map((share) => some[Math.floor(some.length * share)])
  if (usual > darkCloth) return null
  // Where the sun shines on a part of the cloth, its folds are bright lines, too.
  const shine = lit + (lit - usual) * 1.5
  // The darkest places count most, so that large letters do not pass for the cloth between them.
  const dark = light.map((value) => 1 / (value ** 2 + 0.005))
  const darkness = calmWithin(dark, solid, width, height, Math.max(1, unit * 0.15))
  const brighter = combine(light, darkness, (value, dark) => Math.max(0, value - Math.sqrt(1 / (dark + 1e-3))))
  // Along its edge dark cloth is mixed with what lies beside it.
  const inside = soft(mask, 0.025).map((value) => smoothStep(value, 0.96, 0.995))
  const lines = linesIn(light, width, Math.max(2, Math.round(unit * 0.035)))
  // Sun on a part of the cloth is neither so bright nor so thin, and lies on more of it.
  const sure = brighter.map((value, at) => {
    const thing = Math.max(smoothStep(value, 0.5, 0.6), smoothStep(Math.min(value, lines[at]!), 0.15, 0.25))
    return inside[at]! * thing * smoothStep(light[at]! - shine, 0.08, 0.16)
  })
  // A shirt in a jacket is bright as far as it goes, not only in its middle.
  const bright = Uint8Array.from(brighter, (value, at) => (solid[at] && value > 0.2 && light[at]! > shine ? 1 : 0))
  for (const piece of piecesOf(bright, width, height))
    if (piece.some((at) => sure[at]! > 0.5)) for (const at of piece) sure[at] = 1
  const near = soft(sure, 0.02).map((value) => smoothStep(value, 0.01, 0.06))
  const things = combine(brighter, near, (value, share) => clamp((value - 0.04) / 0.12) * share)
  const seen = Uint8Array.from(things, (value) => (value > 0.1 ? 1 : 0))
  for (const piece of piecesOf(seen, width, height)) {
    const long = Math.max(spanOf(piece.map((at) => at % width)), spanOf(piece.map((at) => Math.floor(at / width))))
    const aside = Math.abs(sumOf(piece.map((at) => at % width)) / piece.length - middle)
    // A spot of the old colour would be a stain.
    if (long < unit * shortest || aside > unit * mostAside) for (const at of piece) things[at] = 0
  }
  return things
}

function spanOf(values: readonly number[]): number {
  let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const value of values) {
    least = Math.min(least, value)
    most = Math.max(most, value)
  }
  return most - least
}

/** How much brighter each place is than those `reach` pixels away on both sides of it, in the clearest direction. */
function linesIn(light: Values, width: number, reach: number): Values {
  const aslant = Math.max(1, Math.round(reach * 0.7))
  const ways = [reach, reach * width, aslant * (width + 1), aslant * (width - 1)]
  const last = light.length - 1
  return light.map((value, at) =>
    Math.max(...ways.map((way) => value - Math.max(light[Math.max(0, at - way)]!, light[Math.min(last, at + way)]!))),
  )
}
