import { insideOut } from '@server/generator/people/edges'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import {
  blurred,
  combine,
  guided,
  luminanceOf,
  product,
  reducedValues,
  stretchedValues,
} from '@server/generator/pixels/values'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** Of a larger face a smaller copy tells the same folds. */
const mostUnit = 240
/** Threads of two tones lie so close together, in sizes of the face. */
const grain = 0.015
/** So much of them is kept: they are finer than folds, but not all that new cloth needs. */
const threads = 0.55
/** And so much of a cloth's own grain, which folds do not need. */
const texture = 0.7
/** A cloth is taken to be printed in at most so many colours. */
const inks = 6

/**
 * The logarithm of the light on a cloth, without its own colours and prints: 0 where it is usual. `unit` is the size of the
 * face.
 */
export function lightOn(picture: Picture, mask: Values, unit: number): Values {
  const { width, height } = picture
  const scale = Math.min(1, mostUnit / unit)
  if (scale === 1) return foldsIn(picture, mask, unit).light
  const [w, h] = [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))]
  const small = (values: Values) => reducedValues(values, width, height, w, h)
  const large = (values: Values) => stretchedValues(values, w, h, width, height)
  const [red, green, blue] = planesOf(picture).map(small) as [Values, Values, Values]
  const { light, printed } = foldsIn({ width: w, height: h, red, green, blue }, small(mask), unit * scale)
  // What the smaller copy does not hold, such as seams and ribs.
  const bright = luminanceOf(picture)
  const [coarse, print] = [large(small(bright)), large(printed)]
  return large(light).map((value, at) => {
    const detail = 2.2 * Math.log((bright[at]! + 0.05) / (coarse[at]! + 0.05))
    return value + detail * threads * mask[at]! ** 4 * (1 - print[at]!)
  })
}

/**
 * Light changes slowly and a print has edges, so both are found in turns: colours that lie near each other under the light
 * known so far are one ink, and the light is what is left when each place is divided by its ink.
 */
function foldsIn(picture: Picture, mask: Values, unit: number): { light: Values; printed: Values } {
  const { width, height } = picture
  const count = mask.length
  // The grain of mottled wool is finer than any print.
  const calm = planesOf(picture).map((plane) => blurred(plane, width, height, Math.max(1, unit * grain)))
  const [red, green, blue] = calm as [Values, Values, Values]
  const brightOf = ([red, green, blue]: readonly Values[]) =>
    red!.map((value, at) => Math.log(0.25 * value ** 2.2 + 0.65 * green![at]! ** 2.2 + 0.1 * blue![at]! ** 2.2 + 0.004))
  const bright = brightOf(calm)
  const solid = mask.map((value) => (value > 0.8 ? 1 : 0))
  const within = (values: Values, spread: number) => calmWithin(values, solid, width, height, spread)
  const places: number[] = []
  for (let at = 0; at < count; at++) if (solid[at]) places.push(at)
  if (places.length < 50) return { light: new Float32Array(count), printed: new Float32Array(count) }
  const step = Math.ceil(places.length / 20000)
  const samples = places.filter((_, index) => index % step === 0)
  const tintOf = (at: number, light: Values): Tint => {
    const sum = red[at]! + green[at]! + blue[at]! + 0.2
    return [(red[at]! / sum) * 4, (blue[at]! / sum) * 4, (bright[at]! - light[at]!) * 0.5]
  }
  let light = within(bright, unit * 0.22)
  const ink = new Uint8Array(count)
  let levels: number[] = []
  for (const spread of [0.14, 0.08, 0.05]) {
    const centres = clustered(samples.map((at) => tintOf(at, light)))
    const sums = centres.map(() => [0, 1e-6])
    for (const at of places) {
      ink[at] = nearest(tintOf(at, light), centres)
      sums[ink[at]!]![0]! += bright[at]! - light[at]!
      sums[ink[at]!]![1]!++
    }
    levels = sums.map(([sum, many]) => sum! / many!)
    const even = bright.map((value, at) => value - (solid[at] ? levels[ink[at]!]! : 0))
    light = within(even, unit * spread)
  }
  // A plain jacket can be worn over a printed blouse, and both be one black thing: each place is judged by itself.
  const motley = offLine([red, green, blue], samples)
  const tinted = smoothStep(motley, 0.2, 0.3)
  // Few bright places of the same colour on a dark cloth are shine on leather, or the ribs of a jumper.
  const lit = samples.filter((at) => green[at]! > 0.45).length / samples.length
  const shiny = smoothStep(motley, 0.11, 0.07) * smoothStep(lit, 0.12, 0.05)
  const borders = bordersOf(ink, levels, solid, width, Math.max(1, Math.round(unit * 0.012)))
  const dense = within(borders, unit * 0.2).map((value) =>
    Math.max(tinted, smoothStep(value, 0.27, 0.35) * (1 - shiny)),
  )
  // Where much of it is printed, the calmer places between are the same print.
  const everywhere = smoothStep(sumOf(places.map((at) => dense[at]!)) / places.length, 0.5, 0.75)
  const printed = dense.map((value) => Math.max(value, everywhere))
  const strange = strangeOn(solid, [red, green, blue], places, width, Math.max(1, unit * 0.025))
  // A cloth of one colour shows its light as it is, but for the finest grain.
  const own = combine(bright, brightOf(planesOf(picture)), (value, rough) => mix(value, rough, threads))
  // Mottled wool is rough everywhere, a fold or a seam only here and there.
  const wide = within(own, unit * 0.03)
  const roughs = samples.map((at) => Math.abs(own[at]! - wide[at]!)).sort((one, other) => one - other)
  const rough = roughs[samples.length >> 1]!
  const radius = Math.max(1, unit * 0.012)
  const clear = guided(own, own, width, height, radius, 0.12)
  const calmer = guided(own, own, width, height, radius * 2, Math.max(0.12, rough * 4))
  const mottled = 0.6 * smoothStep(rough, 0.11, 0.22)
  const folds = combine(clear, calmer, (value, calm) => mix(value, calm, mottled))
  // Jersey and knitted cloth are known by their threads: without them everything looks like satin.
  const brightest = Math.max(
    ...[red, green, blue].map((plane) => sumOf(samples.map((at) => plane[at]!)) / samples.length),
  )
  const woven = texture * smoothStep(brightest, 0.1, 0.3)
  const plain = combine(folds, own, (value, all) => value + woven * clamp(all - value, -0.25, 0.25))
  const usualOf = (values: Values) =>
    samples.map((at) => values[at]!).sort((one, other) => one - other)[Math.floor(samples.length * 0.6)]!
  // What is left of a dense print looks like stains, so less of it is kept.
  const middle = usualOf(light)
  const even = plain.map((own, at) => own + (mix(middle, light[at]!, 0.6) - own) * printed[at]! * 0.6)
  const ours = combine(solid, strange, (value, other) => value - other)
  const beside = calmWithin(even, ours, width, height, unit * 0.15)
  const soft = even.map((value, at) => mix(value, beside[at]!, strange[at]!))
  const usual = usualOf(soft)
  // On dark cloth a trace of a bright arm or wall is a bright light.
  const dark = smoothStep(brightest, 0.35, 0.15)
  const carried = insideOut(soft, mask, width, height, unit, mix(0.012, 0.035, dark))
  return { light: carried.map((value, at) => (mask[at]! > 0.004 ? clamp(value - usual, -3.2, 2.2) : 0)), printed }
}

/** A green lining in a blue shirt is no light on it. White shine lies nearer to the cloth's own colour than that. */
function strangeOn(solid: Values, planes: readonly Values[], places: number[], width: number, spread: number): Values {
  const own = planes.map((plane) => sumOf(places.map((at) => plane[at]!)) / places.length)
  const long = Math.hypot(...own) + 1e-6
  const strange = solid.map((value, at) => {
    if (!value) return 0
    const [colour, bright] = [planes.map((plane) => plane[at]!), Math.hypot(...planes.map((plane) => plane[at]!))]
    const alike = colour.reduce((sum, part, index) => sum + part * own[index]!, 0) / (bright * long + 1e-6)
    return smoothStep(alike, 0.8, 0.7) * smoothStep(bright, 0.12, 0.3)
  })
  // Its rim is a mixture, and a button on it belongs to it.
  const near = blurred(strange, width, solid.length / width, spread)
  return solid.map((value, at) => value * smoothStep(near[at]!, 0.04, 0.16))
}

/** Blurred without what lies beside the cloth. */
export function calmWithin(values: Values, solid: Values, width: number, height: number, spread: number): Values {
  const [sum, weight] = [product(values, solid), solid].map((one) => blurred(one, width, height, spread))
  return combine(sum!, weight!, (value, share) => value / (share + 1e-4))
}

type Tint = readonly [number, number, number]

function nearest(tint: Tint, centres: readonly Tint[]): number {
  let [best, least] = [0, Number.POSITIVE_INFINITY]
  for (const [index, centre] of centres.entries()) {
    const away = (tint[0] - centre[0]) ** 2 + (tint[1] - centre[1]) ** 2 + (tint[2] - centre[2]) ** 2
    if (away < least) [best, least] = [index, away]
  }
  return best
}

function clustered(samples: Tint[]): Tint[] {
  const sorted = [...samples].sort((one, other) => one[2] - other[2])
  let centres = Array.from({ length: inks }, (_, index) => sorted[Math.floor(((index + 0.5) / inks) * sorted.length)]!)
  for (let round = 0; round < 7; round++) {
    const sums = centres.map(() => [0, 0, 0, 0])
    for (const tint of samples) {
      const sum = sums[nearest(tint, centres)]!
      for (let index = 0; index < 3; index++) sum[index]! += tint[index]!
      sum[3]!++
    }
    centres = sums.map(([a, b, c, many], index) => (many ? [a! / many, b! / many, c! / many] : centres[index]!))
  }
  return centres
}

/**
 * Light and shade on one colour lie on a line from black through that colour: how far from it the colours lie, from 0
 * to 1.
 */
function offLine(planes: [Values, Values, Values], samples: number[]): number {
  const colours = samples.map((at) => planes.map((plane) => plane[at]! ** 2.2))
  const mean = [0, 1, 2].map((index) => colours.reduce((sum, colour) => sum + colour[index]!, 0))
  const long = Math.hypot(...mean) || 1
  const away = colours.map((colour) => {
    const along = colour.reduce((sum, value, index) => sum + (value * mean[index]!) / long, 0)
    return Math.hypot(...colour.map((value, index) => value - (along * mean[index]!) / long)) / (along + 0.04)
  })
  return away.reduce((sum, value) => sum + value, 0) / away.length
}

/** Folds make few borders between light and dark, a print makes many: how many there are at each place, from 0 to 1. */
function bordersOf(ink: Uint8Array, levels: number[], solid: Values, width: number, step: number): Values {
  const borders = new Float32Array(ink.length)
  for (let at = step * width; at < borders.length - step * width; at++) {
    if (!solid[at]) continue
    for (const way of [step, step * width])
      if (solid[at - way] && solid[at + way] && Math.abs(levels[ink[at - way]!]! - levels[ink[at + way]!]!) > 0.35)
        borders[at]! += 0.5
  }
  return borders
}

/**
 * How bright white is in this light: on people eyes, teeth and shine on the skin show it, whatever the skin's colour.
 */
export function exposureOf(light: Values, person?: Values): number {
  const counts = new Float64Array(64)
  let total = 0
  for (let at = 0; at < light.length; at += 3) {
    if (person && person[at]! < 0.8) continue
    counts[Math.min(63, Math.floor(light[at]! * 64))]!++
    total++
  }
  let [step, above] = [63, 0]
  while (step > 0 && above < total * 0.02) above += counts[step--]!
  return clamp(((step + 1) / 64 / 0.84) ** 2.2, 0.3, 1.02)
}
