import { leftEye, lips, mouth, oval, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, belowOf } from '@server/generator/faces/swap/areas'
import { brightness } from '@server/generator/pixels/colour'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import {
  blurred,
  combine,
  luminanceOf,
  merged,
  reducedValues,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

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
/** So much their own lines are drawn out where the head is sharper, and their shades where its photo has more depth. */
const mostCrisp = 1.2
const mostDeep = 1.3
/** How far cheekbones and folds stand out in soft light, and how deep the lines of a forehead are, as logarithms. */
const mostBright = 0.15
const mostShady = 0.4
const deepestLine = 0.1
/** How far the light on one part of a face may change beside that on all of it. */
const mostBeside = 0.35
/** How far the colour of a place on the skin differs from the skin around it. */
const mostTint = 0.12

/**
 * A face in the large light and the colour of the skin there: what is finer stays its own. Whatever has no colour, as teeth and
 * the white of an eye, has none there either.
 */
export function inLightOf(own: Lit, there: Lit, face: FaceStudy): Picture {
  const { width, height } = own.picture
  const [from, to] = [own, there].map(({ picture }) => takenApart(picture)) as [Apart, Apart]
  const large = (planes: Apart, skin: Values) => planes.map((plane) => largeLight(plane, skin, face, width, height))
  const [largeHere, largeThere] = [large(from, own.skin), large(to, there.skin)]
  const mean = statisticsOf(largeThere[0]!, own.skin).mean - statisticsOf(largeHere[0]!, own.skin).mean
  const gain = combine(largeThere[0]!, largeHere[0]!, (value, before) => {
    const beside = value - before - mean
    return mean + mostBeside * Math.tanh(beside / mostBeside)
  })
  // Pores and lashes are about as sharp as those of the head.
  const [fine, like] = [fineIn(from[0], own.skin, face, width, height), fineIn(to[0], there.skin, face, width, height)]
  const sharper = like.spread / fine.spread
  const crisp = clamp(sharper < 1 ? Math.min(1, sharper * mostFine) : Math.max(1, sharper / mostFine), 0.4, mostCrisp)
  // A photo whose black is grey would lie on the head like a veil.
  const part = areaOf(face, width, height)
  const eyes = merged(part(leftEye, 1.3), part(rightEye, 1.3))
  const deeper = clamp(depthIn(to[0], largeThere[0]!, eyes) / depthIn(from[0], largeHere[0]!, eyes), 1, mostDeep) - 1
  // Nothing gleams more than the head's own skin.
  const gleam = gleamOn(to[0], there.skin)
  const strays = straysOn(from[0], largeHere[0]!, own.skin, face, width, height)
  const light = from[0].map((value, at) => {
    const shade = Math.min(0, value - largeHere[0]![at]!)
    const lit = value + gain[at]! - strays[at]! + shade * deeper + (crisp - 1) * fine.values[at]!
    return lit - Math.log1p(Math.exp((lit - gleam) * 8)) / 8
  })
  // Hairs, lashes and most irises are brown, whatever sky or sunset they mirror.
  const lipped = part(lips, 1.1)
  const dark = combine(from[0], largeHere[0]!, (value, all) => smoothStep(all - value, 0.25, 0.9)).map(
    (value, at) => value * (1 - 0.5 * eyes[at]!) * (1 - lipped[at]!),
  )
  // No lips are violet by themselves, either.
  const inner = part(mouth, 1.05)
  const cold = dark.map((value, at) => Math.max(value, lipped[at]! * (1 - inner[at]!) * 0.6))
  const [reds, blues] = ([1, 2] as const).map((channel) => {
    const bound = channel === 2 ? cold : dark
    const [mean, wanted] = [statisticsOf(from[channel], own.skin).mean, statisticsOf(to[channel], there.skin).mean]
    // What has no colour in white light takes on a little of the lamp there; what has more than the skin, as lips, keeps it.
    const scale = 0.8 * clamp(Math.abs(mean) > 0.02 ? wanted / mean : 1, 0, 1.15)
    // A grey photo stays grey.
    const vivid = 0.85 * smoothStep(Math.abs(wanted), 0.02, 0.08)
    return from[channel].map((value, at) => {
      const beside = value - largeHere[channel]![at]!
      const tint = beside * (beside * mean > 0 ? Math.max(vivid, scale) : scale)
      const there = largeThere[channel]![at]!
      // Only lips are much redder than skin.
      const plain = Math.max(own.skin[at]!, beside * mean > 0 ? 1 - lipped[at]! : 0)
      const seen = there + mix(tint, mostTint * Math.tanh(tint / mostTint), plain)
      // Skin that is grey or blue is painted.
      const colour = (seen - there * 0.6) * there < 0 ? mix(seen, there * 0.6, own.skin[at]!) : seen
      const brown = there * mix(0.6, 0.9, own.skin[at]!)
      return mix(colour, brown, bound[at]! * ((colour - brown) * there < 0 ? 1 : 0.7))
    })
  }) as [Values, Values]
  return putTogether(width, height, [light, reds, blues])
}

/** What a face brings along that is none of it: patches of a hard light, and single curls on its forehead. */
function straysOn(light: Values, large: Values, skin: Values, face: FaceStudy, width: number, height: number): Values {
  const left = combine(light, large, (value, all) => value - all)
  const forms = aroundOn(left, skin, face, width, height, [0.08, 0.04])
  const even = blurred(light, width, height, face.size * 0.025)
  const below = belowOf(face, 9, width)
  return forms.map((form, at) => {
    const most = form > 0 ? mostBright : mostShady
    const curl = Math.min(0, light[at]! - even[at]! + deepestLine)
    return form - most * Math.tanh(form / most) + (curl && curl * skin[at]! * smoothStep(below(at), 0.04, 0))
  })
}

/** How far the darkest of a part lies below the light on the skin. */
function depthIn(light: Values, large: Values, part: Values): number {
  const shades = combine(large, light, (all, value) => all - value)
    .filter((_, at) => part[at]! > 0.5)
    .sort()
  return Math.max(0.2, shades[Math.floor(shades.length * 0.95)] ?? 0)
}

function gleamOn(light: Values, skin: Values): number {
  const seen = light.filter((_, at) => skin[at]! > 0.8).sort()
  return (seen[Math.floor(seen.length * 0.98)] ?? 0) + 0.04
}

/** The finest lines of a picture, and how much they stand out on the skin. */
function fineIn(light: Values, skin: Values, { size }: FaceStudy, width: number, height: number) {
  const values = combine(light, blurred(light, width, height, size * 0.006), (value, soft) => value - soft)
  return { values, spread: statisticsOf(values, skin).spread }
}

/** The farthest that light and colours move to meet those beside them. */
const farthest = [0.4, 0.06, 0.06]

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
    const most = farthest[channel]!
    return combine(other, own, (value, before) => most * Math.tanh((value - before) / most))
  })
  const moves = spanned(steps, rim, width, height)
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
