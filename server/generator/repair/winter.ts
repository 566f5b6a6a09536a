import type { Study } from '@server/generator/faces/study'
import { smallCopy, subjectOf } from '@server/generator/found'
import { greeneryIn, leastGreenery } from '@server/generator/looks/season'
import { objectMasks } from '@server/generator/models/photos'
import { blended } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import {
  blurred,
  combine,
  luminanceOf,
  merged,
  product,
  reducedValues,
  stretchedValues,
} from '@server/generator/pixels/values'
import { skyOf, underSky } from '@server/generator/repair/sky'
import { daylightOf } from '@server/generator/scenes/daylight'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** In the shade snow is blue. */
const [lit, shaded] = [
  [0.95, 0.965, 0.985],
  [0.6, 0.69, 0.82],
] as const

/**
 * The photo in deep winter: snow lies on the ground, on grass and on all that ends against the sky, below heavy clouds.
 * What the photo is of stays as it is. `null` where there is nothing that it could lie on.
 */
export async function inWinter(study: Study, seed: number): Promise<Picture | null> {
  const { picture } = study
  const { width, height } = picture
  const subject = await subjectOf(picture)
  // No snow lies on whoever walks about in it, be it a cow.
  const isPlant =
    subject !== null &&
    sumOf(greeneryIn(picture, study.person, 0).map((value, at) => value * subject[at]!)) > sumOf(subject) / 2
  const person = subject && !isPlant ? merged(study.person, subject) : study.person
  const sky = await skyOf(study)
  // Grass before an animal's legs, and its green on the fur's edge, belong to the ground.
  const blades = greeneryIn(picture, study.person, 0.02)
  const earth = merged(earthIn(picture, person), blades)
  // In a wood no sky may be seen, but it is outdoors as well.
  const isOutside = sky !== null || sumOf(product(greeneryIn(picture, person, 0), earth)) > earth.length * leastGreenery
  if (!isOutside) return null
  const inner = blurred(person, width, height, Math.max(width, height) / 350)
  const flat = await groundOf(picture, person, 0.4, blades)
  // It goes on up to the shoes of those who stand on it.
  const beside = blurred(flat, width, height, Math.max(width, height) / 100)
  const ground = flat.map((value, at) =>
    Math.max(value, smoothStep(beside[at]!, 0.15, 0.4) * smoothStep(inner[at]!, 0.55, 0.3)),
  )
  const tops = sky && topsBelow(sky, person, width, height, seed)
  // Of leaves from close by nothing would be left: they only get hoar frost.
  const isNear = !sky && sumOf(ground) < ground.length * 0.06
  const cover = earth.map((value, at) => Math.max(value, ground[at]!, tops?.[at] ?? 0) * (isNear ? 0.4 : 1))
  if (sumOf(cover) < cover.length * leastGreenery) return null
  const cold = sky ? await underSky(study, sky, daylightOf('day', 'snow', 0.3), seed) : picture
  const light = luminanceOf(picture)
  const around = blurred(light, width, height, Math.max(width, height) / 50)
  const usual = sumOf(combine(light, cover, (value, share) => value * share)) / sumOf(cover)
  // On a black outline against the sun nothing is seen of it.
  const seen = smoothStep(usual, 0.04, 0.12)
  // Under clouds all colours are quiet, but for what the photo is of.
  const result = blended(graded(cold, { saturation: 0.42 }), graded(cold, { saturation: 0.8 }), person)
  const planes = planesOf(result)
  // Around people a rim of the old lawn would stay.
  const rim = greeneryIn(picture, new Float32Array(person.length), 0.02)
  for (let at = 0; at < cover.length; at++) {
    const old = rim[at]! * smoothStep(inner[at]!, 0.995, 0.85)
    if (old > 0.01) for (const plane of planes) plane[at] = mix(plane[at]!, light[at]!, old)
    if (cover[at]! < 0.01) continue
    // It lies on what the light falls on: between leaves and below ledges it stays dark, on flat ground hardly anywhere.
    const [least, most] = [mix(0.4, -0.6, ground[at]!), mix(1.05, 0.3, ground[at]!)]
    const share = cover[at]! * seen * smoothStep(light[at]! / (around[at]! + 0.03), least, most)
    // Snow evens out what lies below, but keeps its forms; a shadow stays one.
    const detail = (light[at]! - around[at]!) * mix(1.1, 0.3, ground[at]!)
    const form = clamp(0.86 + detail + (around[at]! - usual) * 0.7, 0.25, 1.04)
    for (const [index, plane] of planes.entries())
      plane[at] = mix(
        // The air between is full of snow: nothing is black.
        mix(plane[at]!, shaded[index]!, cover[at]! * seen * 0.22),
        Math.min(1, mix(shaded[index]!, lit[index]!, form)),
        share * 0.94,
      )
  }
  return result
}

/** Grass, leaves, soil and rock, from green to brown. Bricks are redder, and panes that mirror them paler. */
function earthIn({ width, height, red, green, blue }: Picture, person: Values): Values {
  const [r, g, b] = [red, green, blue].map((plane) => blurred(plane, width, height, Math.max(width, height) / 500)) as [
    Values,
    Values,
    Values,
  ]
  return g.map((value, at) => {
    const most = Math.max(value, r[at]!, b[at]!, 0.02)
    const isBrown = smoothStep((value - r[at]!) / most, -0.32, -0.17)
    const isVivid = smoothStep((Math.min(value, most) - b[at]!) / most, 0.11, 0.27)
    return isBrown * isVivid * (1 - smoothStep(person[at]!, 0.1, 0.5))
  })
}

/**
 * The ground in front: what lies flat along the lower edge, be it a street, a yard or a field. A lawn, as `grass` shows
 * it, may reach higher up than a street: no wall is green.
 */
export async function groundOf(picture: Picture, person: Values, highest = 0.4, grass?: Values): Promise<Values> {
  const small = await smallCopy(picture)
  const { width, height } = small
  const people = reducedValues(person, picture.width, picture.height, width, height)
  const ground = new Float32Array(people.length)
  const green = grass && reducedValues(grass, picture.width, picture.height, width, height)
  const isLawn = (region: Values) => green !== undefined && sumOf(product(green, region)) > sumOf(region) * 0.4
  for (const across of [0.5, 0.12, 0.88]) {
    const [x, y] = [Math.round(width * across), Math.round(height * 0.97)]
    if (people[y * width + x]! > 0.2 || ground[y * width + x]! > 0.5) continue
    const [region] = await objectMasks(small, [{ x, y, inside: true }])
    if (region && isFlat(region, width, height, isLawn(region) ? highestLawn : highest))
      for (let at = 0; at < ground.length; at++) ground[at] = Math.max(ground[at]!, region[at]! * (1 - people[at]!))
  }
  return stretchedValues(ground, width, height, picture.width, picture.height)
}

const highestLawn = 0.7

/** Ground reaches far to the sides and not far up; a wall, a car or a bush does not. */
function isFlat(region: Values, width: number, height: number, highest: number): boolean {
  let [lowest, columns] = [0, 0]
  for (let x = 0; x < width; x++) {
    let top = height
    for (let y = height - 1; y >= 0 && region[y * width + x]! > 0.5; y--) top = y
    if (top < height) columns++
    lowest += height - top
  }
  return columns > width * 0.4 && lowest / Math.max(1, columns) < height * highest
}

/** Roofs, walls and branches carry snow where the sky is right above them. */
function topsBelow(sky: Values, person: Values, width: number, height: number, seed: number): Values {
  const noise = noiseFrom(seed)
  const tops = new Float32Array(sky.length)
  const size = Math.max(width, height)
  for (let x = 0; x < width; x++) {
    let since = size
    for (let y = 1; y < height; y++) {
      const at = y * width + x
      if (sky[at]! > 0.5) since = 0
      else since++
      const deep = (size / 90) * (0.35 + layered(noise, (x / size) * 40, (y / size) * 8, 3))
      if (since && since < deep * 1.3) tops[at] = smoothStep(since / deep, 1.25, 0.8) * (1 - person[at]!)
    }
  }
  return blurred(tops, width, height, size / 900)
}
