import type { Study } from '@server/generator/faces/study'
import { cutSubject, subjectOf } from '@server/generator/found'
import { greeneryIn, leastGreenery } from '@server/generator/looks/season'
import { whereaboutsOf } from '@server/generator/models/whereabouts'
import { blended, over } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, combine, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { horizonOf, landBelow } from '@server/generator/repair/ground'
import { skyOf, underSky } from '@server/generator/repair/sky'
import { type Daylight, daylightOf } from '@server/generator/scenes/daylight'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** In the shade snow is blue. */
const [lit, shaded] = [
  [0.95, 0.965, 0.985],
  [0.6, 0.69, 0.82],
] as const

/** One calm light grey. */
const winterDay: Daylight = {
  ...daylightOf('day', 'snow', Math.PI),
  ...{ zenith: [0.77, 0.8, 0.85], middle: [0.83, 0.855, 0.89], horizon: [0.89, 0.905, 0.925] },
  ...{ sun: [0.34, 0.35, 0.36], clouds: 0 },
}

/**
 * The photo in deep winter: snow lies white and even on the ground, on twigs and along roofs; all
 * else is cooler and a little darker, below one grey cloud. What the photo is of stays as it is. `null` where there is nothing that it
 * could lie on.
 */
export async function inWinter(study: Study, seed: number): Promise<Picture | null> {
  const { picture } = study
  const { width, height } = picture
  const size = Math.max(width, height)
  const subject = await subjectOf(picture)
  // No snow lies on whoever walks about in it, be it a cow.
  const isPlant =
    subject !== null &&
    sumOf(greeneryIn(picture, study.person, 0).map((value, at) => value * subject[at]!)) > sumOf(subject) / 2
  const person = subject && !isPlant ? withOthers(subject, study.person, width, height) : study.person
  const sky = await skyOf(study)
  const leaves = greeneryIn(picture, study.person, 0.02)
  // In a wood no sky may be seen, but it is outdoors as well.
  const place = await whereaboutsOf(picture, study.person)
  const light = luminanceOf(picture)
  const hasWall = !sky && isBeforeWall(study, person)
  const brown = hasWall ? new Float32Array(person.length) : earthIn(picture, person)
  const isByWater = place === 'by water'
  // Dark brown by the water is the water itself.
  const earth = isByWater ? brown.map((value, at) => value * smoothStep(light[at]!, 0.5, 0.65)) : brown
  const isOutside =
    sky !== null ||
    place === 'outside' ||
    place === 'by water' ||
    (place === 'unknown' && sumOf(product(greeneryIn(picture, person, 0), earth)) > person.length * leastGreenery)
  if (!isOutside) return null
  const inner = blurred(person, width, height, size / 350)
  const flat = await landBelow(picture, person, {
    // Where nobody stands, what is brown can be water as well.
    earthy: hasWall
      ? greeneryIn(picture, person, 0)
      : study.faces.length
        ? merged(earth, greeneryIn(picture, person, -0.4))
        : earth,
    ...{ horizon: horizonOf(study, width), isByWater },
    paths: place !== 'outside' || hasWall ? 0 : study.faces.length ? 1 : sky ? 0.75 * statisticsOf(light, sky).mean : 0,
  })
  // It goes on up to the shoes of those who stand on it, and to the grass before an animal's legs.
  const beside = blurred(flat, width, height, size / 100)
  const ground = flat.map((value, at) =>
    Math.max(value, smoothStep(beside[at]!, 0.15, 0.4) * Math.max(smoothStep(inner[at]!, 0.55, 0.3), leaves[at]!)),
  )
  const others = merged(ground, person, ...(sky ? [sky] : []))
  const grown = merged(leaves, earth)
  // Between leaves it can be too dark to tell a colour.
  const among = blurred(grown, width, height, size / 90).map((value) => smoothStep(value, 0.3, 0.55))
  const growing = combine(merged(grown, among), others, (value, other) => value * (1 - other))
  const tops = sky && ledgesBelow(sky, merged(person, leaves), width, height)
  // Between houses it is the sky and the cold that tell of winter; before a wall only the cold.
  if (!sky && sumOf(ground) + sumOf(growing) < ground.length * leastGreenery)
    return place === 'outside' ? inColdAir(picture, person) : null
  const cold = sky ? await underSky(study, sky, winterDay, seed) : picture
  // Under clouds all colours are quiet, but for what the photo is of.
  const result = blended(graded(cold, { saturation: 0.5 }), graded(cold, { saturation: 0.85 }), person)
  const planes = planesOf(result)
  const rim = greeneryIn(picture, new Float32Array(person.length), -0.1)
  const frosted = snowOnTwigs(light, growing, width, height)
  const snow = evenSnow(light, ground, person, width, height, seed)
  for (let at = 0; at < light.length; at++) {
    // No leaf is green or yellow any more.
    const old = rim[at]! * smoothStep(inner[at]!, 0.995, 0.85) * 0.9
    if (old > 0.01) for (const plane of planes) plane[at] = mix(plane[at]!, light[at]!, old)
    const ledge = tops?.[at] ?? 0
    for (const [index, plane] of planes.entries()) {
      const white = (form: number) => Math.min(1, mix(shaded[index]!, lit[index]!, form))
      let value = plane[at]!
      // On trees and bushes snow lies in soft grey, and white where light falls on them.
      if (growing[at]! > 0.01) {
        const bare = light[at]! * shaded[index]! * 1.1
        value = mix(value, mix(bare, white(frosted[at]!), 0.4 + 0.5 * frosted[at]!), 0.92 * growing[at]!)
      }
      if (ledge > 0.01) value = mix(value, white(0.8), ledge * 0.9)
      if (ground[at]! > 0.01) value = mix(value, white(snow[at]!), ground[at]!)
      plane[at] = value
    }
  }
  // Around people nothing of the old lawn's colour stays.
  return over(result, { ...graded(cutSubject(picture, person), { saturation: 0.85 }), alpha: person })
}

/** Somebody who is cut off below, with no sky above: what is behind them can be a wall as well as the ground. */
function isBeforeWall({ picture: { width, height }, faces }: Study, person: Values): boolean {
  return faces.length > 0 && Math.floor(person.findLastIndex((value) => value > 0.6) / width) > height * 0.97
}

const inColdAir = (picture: Picture, person: Values): Picture =>
  blended(
    graded(picture, { saturation: 0.55, warmth: -0.55 }),
    graded(picture, { saturation: 0.85, warmth: -0.25 }),
    person,
  )

/** Snow evens out what lies below it: only broad shadows stay, soft drifts, and the shade at somebody's feet. */
function evenSnow(light: Values, ground: Values, person: Values, width: number, height: number, seed: number): Values {
  const size = Math.max(width, height)
  const near = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const seen = product(light, ground)
  const cover = near(ground, 0.03)
  const broad = near(seen, 0.03).map((value, at) => value / (cover[at]! + 1e-3))
  const usual = sumOf(seen) / (sumOf(ground) + 1e-6)
  const beside = near(person, 0.014)
  const foot = person.findLastIndex((value) => value > 0.6) / width
  const noise = noiseFrom(seed)
  const first = ground.findIndex((value) => value > 0.5) / width
  return ground.map((value, at) => {
    if (value < 0.01) return 0
    const [x, y] = [at % width, Math.floor(at / width)]
    // Drifts get smaller with the distance, and flatter; one side of each lies in the light.
    const deep = 0.1 + (y - first) / Math.max(1, height - first)
    const [u, v] = [x / (size * 0.13 * deep), y / (size * 0.04 * deep) + 7]
    const drift = layered(noise, u, v, 4) - layered(noise, u + 0.28, v + 0.2, 4)
    const fine = noise(x / (size * 0.0014), y / (size * 0.0011)) - 0.5
    const shade = clamp(broad[at]! / (usual + 0.02), 0.35, 1.25)
    // Whoever stands in it keeps the light away from there.
    const standing =
      smoothStep(y, foot - height * 0.05, foot - height * 0.01) * smoothStep(y, foot + height * 0.05, foot)
    const touched = smoothStep(beside[at]!, 0.01, 0.35) * standing
    return clamp(0.88 + (shade - 1) * 0.6 + drift * 0.55 + fine * 0.05 - touched * 0.75, 0.08, 1.02)
  })
}

/** How white each place of what grows is: twigs that are lighter than those around them look up. */
function snowOnTwigs(light: Values, growing: Values, width: number, height: number): Values {
  const size = Math.max(width, height)
  const share = blurred(growing, width, height, size / 25)
  const around = blurred(product(light, growing), width, height, size / 25)
  return light.map((value, at) => smoothStep(value / (around[at]! / (share[at]! + 0.02) + 0.03), 0.35, 1.7))
}

/** The subject as finely as it is known, and whoever else is there. */
function withOthers(subject: Values, people: Values, width: number, height: number): Values {
  const spread = Math.max(width, height) / 80
  const [near, around] = [blurred(subject, width, height, spread), blurred(people, width, height, spread)]
  // Dark specks between leaves are nobody.
  const isOther = (at: number) => smoothStep(near[at]!, 0.2, 0.02) * smoothStep(around[at]!, 0.3, 0.6)
  return subject.map((value, at) => Math.max(value, people[at]! * isOther(at)))
}

/** Grass, leaves, soil and rock, from green to brown. Bricks are redder, and panes that mirror them paler. */
export function earthIn({ width, height, red, green, blue }: Picture, person: Values): Values {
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

/** Roofs carry snow where they end straight against the sky; what grows there has its own. */
function ledgesBelow(sky: Values, others: Values, width: number, height: number): Values {
  const size = Math.max(width, height)
  const tops = new Float32Array(sky.length)
  // The last row of sky in each column.
  const edge = Float32Array.from({ length: width }, (_, x) => {
    for (let y = height - 1; y > 0; y--) if (sky[y * width + x]! > 0.5) return y
    return 0
  })
  const [reach, deep] = [Math.max(3, Math.round(size / 60)), size / 60]
  const straight = new Uint8Array(width)
  for (let x = reach; x < width - reach; x++) {
    const [left, right] = [edge[x - reach]!, edge[x + reach]!]
    const slope = Math.abs(left - right) / (2 * reach)
    // A mountain's rim is rough, and the horizon is level.
    if (!edge[x] || slope < 0.25 || slope > 1.2) continue
    const strays = (by: number) => Math.abs(edge[x + by]! - mix(left, right, (by + reach) / (2 * reach)))
    const isStraight = Array.from({ length: 2 * reach + 1 }, (_, at) => strays(at - reach)).every(
      (value) => value < 1 + size / 900,
    )
    if (isStraight) straight.fill(1, x - reach, x + reach + 1)
  }
  for (let x = 0; x < width; x++) {
    if (!straight[x]) continue
    const foot = edge[x]!
    for (let y = foot; y < Math.min(height, foot + deep); y++)
      tops[y * width + x] = smoothStep((y - foot) / deep, 1, 0.6) * (1 - others[y * width + x]!)
  }
  return blurred(tops, width, height, size / 700)
}
