import { leftEye, mouth, oval, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf } from '@server/generator/faces/swap/areas'
import { brightness } from '@server/generator/pixels/colour'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import {
  blurred,
  combine,
  luminanceOf,
  merged,
  product,
  reducedValues,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** The light of a picture, and how red and how blue it is beside green: as logarithms, so that lamps add up. */
type Apart = [light: Values, reds: Values, blues: Values]

const least = 0.01

const takenApart = (picture: Picture): Apart => [
  luminanceOf(picture).map((value) => Math.log(value + least)),
  combine(picture.red, picture.green, (red, green) => Math.log((red + least) / (green + least))),
  combine(picture.blue, picture.green, (blue, green) => Math.log((blue + least) / (green + least))),
]

function putTogether(width: number, height: number, [light, reds, blues]: Apart): Picture {
  const [red, green, blue] = [light.slice(), light.slice(), light.slice()]
  for (let at = 0; at < light.length; at++) {
    const [warm, cold] = [Math.exp(reds[at]!), Math.exp(blues[at]!)]
    const own = Math.max(0, Math.exp(light[at]!) - least) / brightness([warm, 1, cold])
    // Nothing burns out.
    const top = Math.max(warm, 1, cold) * own
    const dull =
      top > brightest ? (brightest + (1 - brightest) * Math.tanh((top - brightest) / (1 - brightest))) / top : 1
    red[at] = clamp(warm * own * dull)
    green[at] = clamp(own * dull)
    blue[at] = clamp(cold * own * dull)
  }
  return { width, height, red, green, blue }
}
const brightest = 0.85

/** A face as the light of another photo shows it. */
export interface Lit {
  picture: Picture
  /** Bare skin: brows, eyes, lips and beard tell no light. */
  skin: Values
}

/** So much the fine lines of a face may stand out beyond those of the head that wears it. */
const mostFine = 1.3
/** So much its own lines are drawn out where the head is sharper, and its eyes where that photo has more depth. */
const mostCrisp = 1.2
const mostDeep = 1.4
/** How far the light on one part of a face may change beside that on all of it. */
const mostBeside = 0.2
/** In soft light the shades of a face get as soft; what differs more than this from the skin around it has a colour of its own. */
const leastForm = 0.45
const deepestShade = 0.3
/** What has so much less colour than the skin around it is none. */
const paleSkin = 0.85

/**
 * A face in the light and the colour of the skin there. What has less colour than skin, as teeth and the white of an eye, stays
 * as pale beside it, and what has more, as lips and shades, stays as much redder.
 */
export function inLightOf(own: Lit, there: Lit, face: FaceStudy): Picture {
  const { width, height } = own.picture
  const [from, to] = [own, there].map(({ picture }) => takenApart(picture)) as [Apart, Apart]
  const large = (planes: Apart, skin: Values) => planes.map((plane) => largeLight(plane, skin, face, width, height))
  const [largeHere, largeThere] = [large(from, own.skin), large(to, there.skin)] as [Apart, Apart]
  // Below hair and hands nobody knows the light: what both show tells how much brighter it is.
  const common = product(own.skin, there.skin)
  const compared = sumOf(common) > sumOf(own.skin) * 0.2 ? common : own.skin
  const mean = statisticsOf(largeThere[0], compared).mean - statisticsOf(largeHere[0], compared).mean
  const forms = combine(from[0], largeHere[0], (value, all) => value - all)
  const formsThere = combine(to[0], largeThere[0], (value, all) => value - all)
  const softer = clamp(
    statisticsOf(formsThere, there.skin).spread / (statisticsOf(forms, own.skin).spread + 1e-3),
    leastForm,
    1,
  )
  // Pores and lashes are about as sharp as those of the head.
  const [fine, like] = [fineIn(from[0], own.skin, face, width, height), fineIn(to[0], there.skin, face, width, height)]
  const sharper = like.spread / fine.spread
  const crisp = clamp(sharper < 1 ? Math.min(1, sharper * mostFine) : Math.max(1, sharper / mostFine), 0.4, mostCrisp)
  // A photo whose black is grey would lie on the head like a veil.
  const eyes = merged(...[leftEye, rightEye].map((eye) => areaOf(face, width, height)(eye, 1.5, 0.02)))
  const deeper = clamp(depthIn(to[0], largeThere[0], eyes) / depthIn(from[0], largeHere[0], eyes), 1, mostDeep) - 1
  const light = from[0].map((value, at) => {
    const beside = largeThere[0][at]! - largeHere[0][at]! - mean
    const form = forms[at]!
    const soft = (1 - eyes[at]!) * (1 - softer) * deepestShade * Math.tanh(form / deepestShade)
    const lit = value + mean + mostBeside * Math.tanh(beside / mostBeside) - soft
    return lit + Math.min(0, form) * deeper * eyes[at]! + (crisp - 1) * fine.values[at]!
  })
  // Only in eyes and mouth is anything white by itself: pale skin is none the less skin.
  const part = areaOf(face, width, height)
  const white = merged(part(leftEye, 1.25), part(rightEye, 1.25), part(mouth, 1.1))
  const [reds, blues] = ([1, 2] as const).map((channel) => {
    // A grey photo stays grey.
    const vivid = smoothStep(Math.abs(statisticsOf(to[channel], there.skin).mean), 0.02, 0.08)
    return from[channel].map((value, at) => {
      const [usual, wanted] = [largeHere[channel][at]!, largeThere[channel][at]!]
      const pale = clamp(value / (paleSkin * (Math.abs(usual) > 0.02 ? usual : Math.sign(usual || 1) * 0.02)), 0, 1)
      const share = mix(1, pale, white[at]!)
      return wanted * share + (value - usual * share) * vivid
    })
  }) as [Values, Values]
  return putTogether(width, height, [light, reds, blues])
}

/** How far the darkest of a part lies below the light on the skin. */
function depthIn(light: Values, large: Values, part: Values): number {
  const shades = combine(large, light, (all, value) => all - value)
    .filter((_, at) => part[at]! > 0.5)
    .sort()
  return Math.max(0.2, shades[Math.floor(shades.length * 0.95)] ?? 0)
}

/** The finest lines of a picture, and how much they stand out on the skin. */
function fineIn(light: Values, skin: Values, { size }: FaceStudy, width: number, height: number) {
  const values = combine(light, blurred(light, width, height, size * 0.006), (value, soft) => value - soft)
  return { values, spread: statisticsOf(values, skin).spread }
}

/** The farthest that light and colours of a whole face move to meet those beside it. */
const farthest = [0.2, 0.06, 0.06]
/** A shade beside the rim is none of the whole face: what is left of a step in the light gives way there alone. */
const nearRim = 0.035

/**
 * What is `laid` onto a head takes on the colours of the skin `below` it where it ends: `region` is where it lies, and `free`
 * where nothing hides that skin. What it gives way there goes on over all of it, as evenly as it can.
 */
export function closedOnto(laid: Lit, below: Picture, region: Values, free: Values, face: FaceStudy): Picture {
  const { width, height } = below
  const near = blurred(laid.skin, width, height, face.size * 0.04)
  const rim = region.map((value, at) =>
    value > 0.05 && value < 0.8 ? free[at]! * smoothStep(near[at]!, 0.03, 0.2) : 0,
  )
  const [here, there] = [takenApart(laid.picture), takenApart(below)]
  const inside = areaOf(face, width, height)(oval, 1)
  const steps = here.map((plane, channel) => {
    const own = aroundOn(plane, laid.skin, face, width, height, [0.1, 0.05, 0.025])
    const other = aroundOn(there[channel]!, inside, face, width, height, [0.1, 0.05, 0.025])
    return combine(other, own, (value, before) => value - before)
  })
  const limited = steps.map((plane, channel) =>
    plane.map((step) => farthest[channel]! * Math.tanh(step / farthest[channel]!)),
  )
  const moves = spanned(limited, rim, width, height)
  const shades = combine(steps[0]!, limited[0]!, (step, most) => step - most)
  const [left, known] = [product(shades, rim), rim].map((values) =>
    blurred(values, width, height, face.size * nearRim),
  ) as [Values, Values]
  moves[0] = moves[0]!.map((move, at) => move + left[at]! / (known[at]! + 0.15))
  return putTogether(
    width,
    height,
    here.map((plane, channel) => combine(plane, moves[channel]!, (value, more) => value + more)) as Apart,
  )
}

/** Values of the skin around each place: from right beside it, or else from farther away. */
function aroundOn(
  values: Values,
  skin: Values,
  { size }: FaceStudy,
  width: number,
  height: number,
  spreads: readonly number[],
): Values {
  const known = combine(values, skin, (value, weight) => value * weight)
  const result = new Float32Array(values.length)
  for (const [step, spread] of spreads.entries()) {
    const [sum, weight] = [known, skin].map((plane) => blurred(plane, width, height, size * spread)) as [Values, Values]
    for (let at = 0; at < result.length; at++) {
      const trust = step ? smoothStep(weight[at]!, 0.02, 0.3) : 1
      result[at]! += (sum[at]! / (weight[at]! + 1e-5) - result[at]!) * trust
    }
  }
  return result
}

/** So many pixels of a face tell its light. */
const lightSize = 60
/** What differs more from the light around it is a fold or a gleam, as a logarithm. */
const usualForm = 0.12

/** How light rises and falls over a whole face, without any of its forms. */
function largeLight(plane: Values, skin: Values, face: FaceStudy, width: number, height: number): Values {
  const { centre, size, right, down } = face
  const step = Math.max(1, size / lightSize)
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const [weights, sums] = [skin, combine(plane, skin, (value, weight) => value * weight)].map((values) =>
    reducedValues(values, width, height, w, h),
  ) as [Values, Values]
  const terms = Array.from(weights, (_, at) => {
    const [x, y] = [((at % w) + 0.5) * step - centre.x, (Math.floor(at / w) + 0.5) * step - centre.y]
    // Beyond the face it goes on as at its rim.
    const across = clamp((x * right.x + y * right.y) / size, -0.55, 0.55)
    const along = clamp((x * down.x + y * down.y) / size, -0.7, 0.7)
    return [1, across, along, across * across, across * along, along * along]
  })
  const valueAt = (at: number) => terms[at]!.reduce((sum, term, index) => sum + term * found[index]!, 0)
  const places = [...weights.keys()].filter((at) => weights[at]! > 0.5)
  let found = [0, 0, 0, 0, 0, 0]
  for (let round = 0; round < 4; round++) {
    const rows = found.map((_, index) =>
      [0, 0, 0, 0, 0, 0, 0].map((_, at) => (at === index && at ? places.length * 2e-3 : 0)),
    )
    for (const at of places) {
      const [own, value] = [terms[at]!, sums[at]! / weights[at]!]
      const weight = round ? 1 / (1 + ((value - valueAt(at)) / usualForm) ** 2) : 1
      for (const [index, row] of rows.entries()) {
        for (let other = 0; other < 6; other++) row[other]! += own[index]! * own[other]! * weight
        row[6]! += own[index]! * value * weight
      }
    }
    found = solved(rows)
  }
  return stretchedValues(
    Float32Array.from(terms.keys(), (at) => valueAt(at)),
    w,
    h,
    width,
    height,
  )
}

/** The answers of as many equations, each with its result at the end. */
function solved(rows: number[][]): number[] {
  for (const [index, row] of rows.entries())
    for (const other of rows) {
      if (other === row) continue
      const share = other[index]! / row[index]!
      for (let at = index; at < other.length; at++) other[at]! -= row[at]! * share
    }
  return rows.map((row, index) => row.at(-1)! / row[index]!)
}
