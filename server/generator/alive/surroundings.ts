import type { Study } from '@server/generator/faces/study'
import { subjectOf } from '@server/generator/found'
import { objectMasks } from '@server/generator/models/photos'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { skyOf } from '@server/generator/repair/sky'
import { smoothStep } from '@/platform/numbers'

/** What moves around people and things, and what the photo is of. Plain data, so that the next film has it at once. */
export interface Surroundings {
  /** People, else the animal or thing that the photo shows. */
  subject: Values
  sky: Values | null
  leaves: Values
  /** Begins in the row `top`. */
  water: { mask: Values; top: number } | null
}

export async function lookAround(study: Study): Promise<Surroundings> {
  const { picture, light } = study
  const { width, height } = picture
  const unit = Math.max(width, height)
  const subject = await nearest(study)
  const sky = mayShowSky(picture, subject) ? await skyOf(study) : null
  const beside = (mask: Values) =>
    blurred(mask, width, height, unit * 0.006).map((value) => smoothStep(value, 0.3, 0.02))
  return {
    ...{ subject, sky },
    // A photo can be of a tree.
    leaves: leavesIn(picture, light, beside(study.person)),
    water: await waterOf(study, beside(subject), sky),
  }
}

async function nearest({ picture, person, faces }: Study): Promise<Values> {
  const share = person.reduce((sum, value) => sum + value, 0) / person.length
  if (faces.length && share > 0.01) return person
  return (await subjectOf(picture)) ?? new Float32Array(person.length)
}

/** Green and rough, beside people and animals. */
function leavesIn(picture: Picture, light: Values, free: Values): Values {
  const { width, height } = picture
  const unit = Math.max(width, height)
  const [red, green, blue] = planesOf(picture)
  const fine = blurred(light, width, height, 2)
  const rough = blurred(
    light.map((value, at) => Math.abs(value - fine[at]!)),
    width,
    height,
    unit * 0.012,
  )
  const leaves = red.map((value, at) => {
    const greener = green[at]! - Math.max(value * 0.97, blue[at]!)
    return smoothStep(greener, 0.03, 0.08) * smoothStep(rough[at]!, 0.008, 0.022) * free[at]!
  })
  return blurred(leaves, width, height, unit * 0.012)
}

/** Finding the sky takes seconds: the upper edge must be bright or blue, and smooth. */
function mayShowSky({ width, height, red, green, blue }: Picture, subject: Values): boolean {
  let [count, light, bluer, rough] = [1e-6, 0, 0, 0]
  for (let at = 0; at < width * Math.floor(height * 0.08); at++) {
    if (subject[at]! > 0.1) continue
    count++
    light += green[at]!
    bluer += blue[at]! - red[at]!
    rough += Math.abs(green[at]! - green[at + 2]!)
  }
  return count > width * height * 0.02 && rough / count < 0.02 && (light / count > 0.6 || bluer / count > 0.12)
}

/**
 * A sea is what lies under a straight horizon and is neither green nor warm. A lake is bluish, below the sky, and as wide
 * as the photo where it begins: that tells it from a road.
 */
async function waterOf(study: Study, free: Values, sky: Values | null): Promise<Surroundings['water']> {
  const { picture } = study
  const { width, height, red, green, blue } = picture
  const unit = Math.max(width, height)
  const none = sky ?? new Float32Array(red.length)
  const bluish = red.map(
    (value, at) => smoothStep(blue[at]! - value, 0.02, 0.07) * smoothStep(blue[at]! - green[at]! * 0.86, -0.05, 0),
  )
  const sea = sky && (await seaUnder(study, sky, free))
  const low = bluish.subarray(Math.floor(height * 0.55) * width)
  if (!sea && low.reduce((sum, value) => sum + value, 0) / low.length < 0.25) return null
  // A faded print of a room is bluish as well.
  if (!sky && study.faces.length) return null
  // A blue boat is no water.
  const thing = study.faces.some(({ size }) => size > height * 0.12) ? null : await subjectOf(picture)
  const firm = thing && blurred(thing, width, height, unit * 0.004)
  if (firm) for (let at = 0; at < free.length; at++) free[at]! *= smoothStep(firm[at]!, 0.3, 0.03)
  const mask = blurred(
    (sea ?? bluish).map((value, at) => value * (1 - none[at]!) * free[at]!),
    width,
    height,
    unit * 0.006,
  ).map((value, at) => smoothStep(value, 0.35, 0.8) * free[at]!)
  const rows = Array.from({ length: height }, (_, y) => {
    let [sum, open] = [0, 1]
    for (let x = 0; x < width; x++) {
      sum += mask[y * width + x]!
      open += free[y * width + x]!
    }
    return sum / open
  })
  const begins = rows.findIndex((share, y) => share > 0.12 && y > height * 0.1)
  if (begins < 0) return null
  const first = rows.slice(begins, begins + Math.ceil(height * 0.08))
  if (Math.max(...first) < (sea ? 0.3 : 0.55)) return null
  for (let at = 0; at < begins * width; at++) mask[at] = 0
  return { mask, top: begins }
}

async function seaUnder(study: Study, sky: Values, free: Values): Promise<Values | null> {
  const { width, height, red, green, blue } = study.picture
  const ends: { x: number; y: number }[] = []
  for (let x = 4; x < width; x += 8) {
    let y = height - 1
    while (y > 0 && sky[y * width + x]! < 0.5) y--
    // Only where the sky meets what is behind everybody.
    if (y > height * 0.1 && y < height * 0.8 && free[Math.min(height - 1, y + 12) * width + x]! > 0.9)
      ends.push({ x, y })
  }
  if (ends.length < width / 8 / 5) return null
  const level = ends.map(({ y }) => y).sort((one, other) => other - one)[Math.floor(ends.length * 0.15)]!
  const straight = ends.filter(({ y }) => Math.abs(y - level) < height * 0.008)
  if (straight.length < (width / 8) * 0.2) return null
  const sea = new Float32Array(sky.length)
  // Somebody who stands before it parts the sea.
  const sides = [straight[straight.length >> 1]!.x, Math.round(width * 0.06), Math.round(width * 0.94)]
  for (const [x, below] of sides.flatMap((x) => [0.12, 0.24].map((below) => [x, below] as const))) {
    const y = Math.round(Math.min(height * 0.95, level + height * below))
    const at = y * width + x
    const isWater = green[at]! - Math.max(red[at]!, blue[at]!) < 0.03 && red[at]! - blue[at]! < 0.08
    if (free[at]! < 0.5 || sea[at]! > 0.5 || !isWater) continue
    const [region] = await objectMasks(study.picture, [{ x, y, inside: true }])
    if (region) for (let at = 0; at < sea.length; at++) sea[at] = Math.max(sea[at]!, region[at]!)
  }
  return sea.some((value) => value > 0.5) ? sea : null
}
