import { leftEye, lips, mouth, nostrils, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, betweenBrows, browsOf, eyeRegion, widened } from '@server/generator/faces/swap/areas'
import { brightness } from '@server/generator/pixels/colour'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, statisticsOf } from '@server/generator/pixels/values'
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
/** So much its own lines are drawn out where the head is sharper, and its eyes where that photo has more depth. */
const mostCrisp = 1.2
const mostDeep = 1.4
/** In soft light the shades of a face get as soft; what differs more than this from the skin around it has a colour of its own. */
const leastForm = 0.35
const deepestShade = 0.4
/** Skin is no redder and no bluer than this beside the skin around it: more is a coloured lamp. */
const mostTint = 0.09
/** Painted lids are; but lids without paint only lie in a shade. */
const mostOnLids = 0.18
/** Skin shines no more than this above the skin around it, as a logarithm. */
const mostShine = 0.35
/** Nor is it darker by more: a hard lamp threw that shade. */
const mostShade = 0.32
/** No forehead goes on with the furrows between the brows: of their shade, as a logarithm, no more than this comes along. */
const mostFrown = 0.06
/** What has so much less colour than the skin around it is none. */
const paleSkin = 0.85

/**
 * A face in the light and the colour of the skin there: of its own it keeps only features, forms and fine lines, so that it
 * ends without a step wherever it ends. What has less colour than skin, as teeth and the white of an eye, stays as pale beside
 * it, and what has more, as lips and shades, stays as much redder.
 */
export function inLightOf(own: Lit, there: Lit, face: FaceStudy): Picture {
  const { width, height } = own.picture
  const [from, to] = [own, there].map(({ picture }) => takenApart(picture)) as [Apart, Apart]
  const around = (planes: Apart, skin: Values) => planes.map((plane) => aroundOn(plane, skin, face, width, height))
  const [largeHere, largeThere] = [around(from, own.skin), around(to, there.skin)] as [Apart, Apart]
  const forms = combine(from[0], largeHere[0], (value, all) => value - all)
  const formsThere = combine(to[0], largeThere[0], (value, all) => value - all)
  const softer = clamp(
    statisticsOf(formsThere, there.skin).spread / (statisticsOf(forms, own.skin).spread + 1e-3),
    leastForm,
    1,
  )
  const part = areaOf(face, width, height)
  // A photo whose black is grey would lie on the head like a veil.
  const eyes = merged(...[leftEye, rightEye].map((eye) => part(eye, 1.5, 0.02)))
  // Pores are about as sharp as those of the head, and lashes and beard as its lashes: skin in a flash has none.
  const [fine, like] = [from[0], to[0]].map((light) => fineIn(light, face, width, height)) as [Values, Values]
  const crispOn = (there: Values, here: Values): number => {
    const sharper = statisticsOf(like, there).spread / statisticsOf(fine, here).spread
    return clamp(sharper < 1 ? Math.min(1, sharper * mostFine) : Math.max(1, sharper / mostFine), 0.4, mostCrisp)
  }
  const [onSkin, onLashes] = [crispOn(there.skin, own.skin), crispOn(eyes, eyes)]
  const deeper = clamp(depthIn(to[0], largeThere[0], eyes) / depthIn(from[0], largeHere[0], eyes), 1, mostDeep) - 1
  const brows = part(betweenBrows, 1.1, 0.018)
  // Only in eyes and mouth is anything white by itself: pale skin is none the less skin.
  const white = merged(part(leftEye, 1.25), part(rightEye, 1.25), part(mouth, 1.1))
  const lids = combine(eyeRegion(face, width, height), white, (value, eye) => value * (1 - eye))
  // Brows and nostrils are dark by themselves, up to their last hair.
  const hairs = merged(...browsOf(face, width, height))
  const dark = widened(merged(part(nostrils, 1.5), hairs), face, width, height, 0.012)
  const bare = combine(own.skin, dark, (value, other) => value * (1 - other))
  const besideLips = skinBesideLips(own.skin, face, width, height)
  const light = largeThere[0].map((value, at) => {
    // In a bright light there is little room for more.
    const room = clamp(-value - 0.1, 0.08, mostShine)
    const gleam = beyond(Math.max(0, forms[at]!), room) * (1 - white[at]!)
    const shade = Math.min(0, forms[at]!)
    const gloom = Math.min(
      beyond(shade, mostFrown) * brows[at]!,
      beyond(shade, mostShade) * Math.max(bare[at]!, besideLips[at]!),
    )
    const form = forms[at]! - gleam - gloom
    const soft = own.skin[at]! * (1 - softer) * deepestShade * Math.tanh(form / deepestShade)
    // Without its single hairs a brow is a smear.
    const crisp = Math.max(mix(onLashes, onSkin, own.skin[at]!), hairs[at]!)
    return value + form - soft + Math.min(0, form) * deeper * eyes[at]! + (crisp - 1) * fine[at]!
  })
  const [reds, blues] = ([1, 2] as const).map((channel) => {
    // A grey photo stays grey.
    const vivid = smoothStep(Math.abs(statisticsOf(to[channel], there.skin).mean), 0.02, 0.08)
    return from[channel].map((value, at) => {
      const [usual, wanted] = [largeHere[channel][at]!, largeThere[channel][at]!]
      const pale = clamp(value / (paleSkin * (Math.abs(usual) > 0.02 ? usual : Math.sign(usual || 1) * 0.02)), 0, 1)
      const share = mix(1, pale, white[at]!)
      const tint = value - usual * share
      const skin = Math.max(own.skin[at]!, besideLips[at]!)
      const most = mix(mostOnLids, mostTint, skin)
      const result = wanted * share + (tint - beyond(tint, most) * Math.max(skin, lids[at]!)) * vivid
      // White hairs and what shines turn grey at most, not blue.
      const side = Math.sign(usual) || 1
      return side * Math.max(side * result, Math.min(0, side * value, side * wanted))
    })
  }) as [Values, Values]
  return putTogether(width, height, [light, reds, blues])
}

/** The folds at the corners of a mouth are skin, too, unless there is a beard. */
function skinBesideLips(skin: Values, face: FaceStudy, width: number, height: number): Values {
  const part = areaOf(face, width, height)
  const near = blurred(skin, width, height, face.size * 0.05)
  const inner = part(lips, 1.04)
  return part(lips, 1.5, 0.02).map((value, at) => value * (1 - inner[at]!) * smoothStep(near[at]!, 0.1, 0.3))
}

/** What of a value lies beyond a limit that it comes near softly. */
const beyond = (value: number, limit: number): number => value - limit * Math.tanh(value / limit)

/** How far the darkest of a part lies below the light on the skin. */
function depthIn(light: Values, large: Values, part: Values): number {
  const shades = combine(large, light, (all, value) => all - value)
    .filter((_, at) => part[at]! > 0.5)
    .sort()
  return Math.max(0.2, shades[Math.floor(shades.length * 0.95)] ?? 0)
}

/** The finest lines of a picture. */
const fineIn = (light: Values, { size }: FaceStudy, width: number, height: number): Values =>
  combine(light, blurred(light, width, height, size * 0.006), (value, soft) => value - soft)

/** Values of the skin around each place: from right beside it, or else from farther away. */
function aroundOn(values: Values, skin: Values, { size }: FaceStudy, width: number, height: number): Values {
  const known = combine(values, skin, (value, weight) => value * weight)
  const result = new Float32Array(values.length)
  for (const [step, spread] of [0.3, 0.14].entries()) {
    const [sum, weight] = [known, skin].map((plane) => blurred(plane, width, height, size * spread)) as [Values, Values]
    for (let at = 0; at < result.length; at++) {
      const trust = step ? smoothStep(weight[at]!, 0.02, 0.3) : 1
      result[at]! += (sum[at]! / (weight[at]! + 1e-5) - result[at]!) * trust
    }
  }
  return result
}
