import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { reliefOf } from '@server/generator/people/lighting'
import { cutValues, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface BareSkin {
  /** The part of the picture that the planes are of. */
  box: Box
  planes: [Values, Values, Values]
}

/**
 * What the lower face would look like without anything on it: the skin's own colour in the light that falls on the rest
 * of the face, as smooth as if it had no pores. `clean` is the skin that surely is bare.
 */
export function bareSkin(study: Study, face: FaceStudy, parts: SeenParts, clean: Values): BareSkin {
  const { picture } = study
  const { centre, size } = face
  const [x, y] = [Math.max(0, Math.floor(centre.x - size * 0.9)), Math.max(0, Math.floor(centre.y - size * 0.75))]
  const box = {
    x,
    y,
    width: Math.min(picture.width, Math.ceil(centre.x + size * 0.9)) - x,
    height: Math.min(picture.height, Math.ceil(centre.y + size * 1.3)) - y,
  }
  const count = box.width * box.height
  const { facing, inside } = facingIn(face, picture.width, picture.height, box)
  const known = new Float32Array(count)
  const sources = planesOf(picture).map(() => new Float32Array(count))
  for (let row = 0, at = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, at++) {
      const from = (y + row) * picture.width + x + column
      known[at] = clean[from]!
      for (const [index, plane] of planesOf(picture).entries()) sources[index]![at] = plane[from]!
    }
  }
  const even = (values: Values) => blurred(values, box.width, box.height, size * 0.13)
  // A throat has its own light: none of it may reach the chin.
  const [onFace, below] = [product(known, inside), combine(known, inside, (value, share) => value * (1 - share))]
  const [weights, weightsBelow] = [even(onFace), even(below)]
  const planes = sources.map((source, channel) => {
    const [mean, slopes] = lightOn(source, onFace, facing)
    const expected = source.map(
      (_, at) => mean * clamp(1 + slopes.reduce((sum, slope, index) => sum + slope * facing[index]![at]!, 0), 0.3, 1.2),
    )
    // Near bare skin its own light counts more than the rule.
    const rest = source.map((value, at) => value / (expected[at]! + 0.01) - 1)
    const [rests, restsBelow] = [even(product(rest, onFace)), even(product(rest, below))]
    const lowest = parts.skinColour[channel]! * 0.25
    return expected.map((value, at) => {
      const own = (rests[at]! / (weights[at]! + 0.04)) * smoothStep(weights[at]!, 0, 0.15)
      // Right below a chin it lies in the shade.
      const throat =
        Math.min(0.05, restsBelow[at]! / (weightsBelow[at]! + 0.02)) * smoothStep(weightsBelow[at]!, 0, 0.1)
      return Math.max(lowest, value * (1 + mix(throat, own, inside[at]!)))
    })
  }) as [Values, Values, Values]
  return { box, planes }
}

/** Where each place of the skin looks: to the right, up, and at the viewer. Beyond the face its edge goes on. */
function facingIn(
  face: FaceStudy,
  pictureWidth: number,
  pictureHeight: number,
  { x, y, width, height }: Box,
): { facing: readonly [Values, Values, Values]; inside: Values } {
  const { relief, cover } = reliefOf(face, pictureWidth, pictureHeight)
  const cut = (values: Values) => cutValues(values, pictureWidth, pictureHeight, x, y, width, height)
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const inside = even(cut(cover), 0.02)
  const heights = even(cut(relief), 0.02).map((value, at) => value / (inside[at]! + 1e-3))
  const sure = inside.map((value) => smoothStep(value, 0.9, 0.995))
  const facing = [new Float32Array(sure.length), new Float32Array(sure.length), new Float32Array(sure.length)] as const
  for (let at = width; at < sure.length - width; at++) {
    if (!sure[at]) continue
    const across = (heights[at - 1]! - heights[at + 1]!) / 2
    const upwards = (heights[at + width]! - heights[at - width]!) / 2
    const length = Math.sqrt(across * across + upwards * upwards + 1)
    facing[0][at] = (across / length) * sure[at]!
    facing[1][at] = (upwards / length) * sure[at]!
    facing[2][at] = (1 / length - usualFacing) * sure[at]!
  }
  const [near, far] = [even(sure, 0.03), even(sure, 0.16)]
  const extended = facing.map((values) => {
    const [close, wide] = [even(values, 0.03), even(values, 0.16)]
    return close.map((value, at) => {
      const beyond = wide[at]! / (far[at]! + 1e-3)
      return near[at]! > 1e-3 ? mix(beyond, value / near[at]!, smoothStep(near[at]!, 0.02, 0.3)) : beyond
    })
  }) as unknown as readonly [Values, Values, Values]
  return { facing: extended, inside }
}

type Slopes = readonly [right: number, up: number, front: number]

/** How bright the skin is, and by which share that changes where it faces right, up and the viewer. */
function lightOn(source: Values, known: Values, facing: readonly [Values, Values, Values]): [mean: number, Slopes] {
  let [weight, sum] = [1e-6, 0]
  for (let at = 0; at < source.length; at += 3) {
    weight += known[at]!
    sum += known[at]! * source[at]!
  }
  const mean = sum / weight
  // Sums over the whole skin, so that no round has to look at it again.
  const together = facing.map(() => [0, 0, 0])
  const light = [0, 0, 0]
  for (let at = 0; at < source.length; at += 3) {
    const share = known[at]!
    if (share < 0.01) continue
    const off = source[at]! / (mean + 1e-3) - 1
    for (let one = 0; one < 3; one++) {
      const own = share * facing[one]![at]!
      light[one]! += own * off
      for (let other = 0; other < 3; other++) together[one]![other]! += own * facing[other]![at]!
    }
  }
  const slopes = [...usualLight] as [number, number, number]
  // Each slope in turn takes what the others leave, drawn towards what light mostly does.
  for (let round = 0; round < 12; round++) {
    const before = slopes.slice()
    for (const [index, usual] of usualLight.entries()) {
      const others = before.reduce(
        (sum, slope, other) => (other === index ? sum : sum + slope * together[index]![other]!),
        0,
      )
      const rest = weight * habit * usual + light[index]! - others
      slopes[index] = clamp(rest / (weight * habit + together[index]![index]!), lowest[index]!, 1.1)
    }
  }
  return [mean, slopes]
}

/** Light comes from above, and skin that turns away from the viewer is darker. */
const usualLight: Slopes = [0, 0.22, 0.5]
const lowest: Slopes = [-1.1, 0.08, 0.15]
const habit = 0.02
/** Most of a face looks nearly at the viewer. */
const usualFacing = 0.85
