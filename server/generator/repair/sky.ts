import { peopleSeen } from '@server/generator/faces/seenPeople'
import type { Study } from '@server/generator/faces/study'
import { smallCopy } from '@server/generator/found'
import { greeneryIn } from '@server/generator/looks/season'
import { cutOutOf, objectMasks } from '@server/generator/models/photos'
import { whereaboutsOf } from '@server/generator/models/whereabouts'
import { stamp } from '@server/generator/pixels/blend'
import { graded, mixed } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import {
  blurred,
  combine,
  luminanceOf,
  product,
  reducedValues,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import type { Daylight } from '@server/generator/scenes/daylight'
import { paintSky } from '@server/generator/scenes/sky'
import { GenerationError } from '@server/jobs/generator'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

const warmest = -0.04

/** Where the open sky is, from 0 to 1; `null` when the picture shows none. */
export async function skyOf(study: Study): Promise<Values | null> {
  const { width, height } = study.picture
  const small = await smallCopy(study.picture)
  const person = reducedValues(study.person, width, height, small.width, small.height)
  const sky = new Float32Array(person.length)
  const grow = async (x: number, y: number, belongs: (region: Values) => boolean) => {
    const [region] = await objectMasks(small, [{ x, y, inside: true }])
    if (region && belongs(region)) for (let at = 0; at < sky.length; at++) sky[at] = Math.max(sky[at]!, region[at]!)
  }
  for (const across of [0.5, 0.08, 0.92, 0.3, 0.7]) {
    const [x, y] = [Math.round(small.width * across), Math.round(small.height * 0.05)]
    if (person[y * small.width + x]! < 0.2 && sky[y * small.width + x]! < 0.5)
      await grow(x, y, (region) => isAir(small, region, person))
  }
  const isKnown = isSky(small, sky, person)
  if (!isKnown && !isOverLand(small, sky, person) && !isClouded(small, sky, person)) return null
  // A bright wall is warm, and so are few skies but those of an evening.
  const looks = looksOf(small, sky, person)
  const isSure = isKnown && (looks.blue > warmest || isEvening(looks))
  if (!isSure && (await whereaboutsOf(study.picture, study.person)) === 'inside') return null
  // A trunk, an arm or a wire parts the sky: what has its colour on the other side belongs to it.
  for (let tries = 0; tries < 3; tries++) {
    const alike = alikeTo(small, sky, 0.28)
    const place = likeliest(alike, sky, person, small)
    if (!place) break
    await grow(place.x, place.y, (region) => meanOf(alike, region) > 0.6)
    sky[place.y * small.width + place.x] = 1
  }
  const seen = stretchedValues(sky, small.width, small.height, width, height)
  return withGaps(study, seen)
}

/** How much each place looks like the sky nearby, from 0 to 1; `reach` is the difference that is too much. */
function alikeTo(picture: Picture, sky: Values, reach = 0.14): Values {
  const { width, height } = picture
  const spreads = [width / 16, width / 4]
  const nearby = (values: Values) => {
    const [near, far] = spreads.map((spread) => blurred(values, width, height, spread)) as [Values, Values]
    return near.map((value, at) => value + far[at]! * 0.02)
  }
  const share = nearby(sky)
  const away = new Float32Array(sky.length)
  for (const plane of planesOf(picture)) {
    const own = nearby(combine(plane, sky, (value, inside) => value * inside))
    for (let at = 0; at < away.length; at++) away[at]! += (plane[at]! - own[at]! / (share[at]! + 1e-6)) ** 2
  }
  return away.map((value) => smoothStep(Math.sqrt(value), reach, reach * 0.43))
}

const lowestOf = (sky: Values, width: number): number => Math.floor(sky.findLastIndex((value) => value > 0.9) / width)

/** The middle of the widest place that looks like sky and is not known as such; land below the sky's end is no sky. */
function likeliest(alike: Values, sky: Values, person: Values, { width, height }: Picture): Point | null {
  const lowest = lowestOf(sky, width)
  const open = alike.map((value, at) => (at < lowest * width ? value * (1 - sky[at]!) * (1 - person[at]!) : 0))
  const wide = blurred(open, width, height, width / 50)
  let best = 0
  for (let at = 1; at < wide.length; at++) if (wide[at]! > wide[best]!) best = at
  return wide[best]! > 0.8 ? { x: best % width, y: Math.floor(best / width) } : null
}

const meanOf = (values: Values, mask: Values): number => {
  let [all, count] = [0, 1e-6]
  for (let at = 0; at < mask.length; at++) {
    all += values[at]! * mask[at]!
    count += mask[at]!
  }
  return all / count
}

/** Through branches, fences and loose hair the same sky is seen. */
async function withGaps(study: Study, sky: Values): Promise<Values> {
  const { picture, person, faces } = study
  const { width, height } = picture
  const alike = alikeTo(picture, sky, 0.19)
  const near = blurred(sky, width, height, width / 20)
  const lowest = lowestOf(sky, width)
  const firm = person.slice()
  if (faces.length) {
    const { hair, background } = await peopleSeen(study)
    const colour = planesOf(picture).map((plane) => meanOf(plane, sky))
    for (const { centre, size } of faces) {
      const isNear = (at: number) => Math.hypot((at % width) - centre.x, Math.floor(at / width) - centre.y) < size * 1.3
      const own = hair.map((value, at) => (value > 0.9 && isNear(at) ? 1 : 0))
      // White hair before a white sky cannot be told from it.
      if (Math.hypot(...planesOf(picture).map((plane, index) => colour[index]! - meanOf(plane, own))) < 0.35) continue
      for (let at = 0; at < firm.length; at++)
        if (hair[at]! > 0.3 || isNear(at)) firm[at] = Math.min(firm[at]!, 1 - Math.max(hair[at]!, background[at]!))
    }
  }
  return sky.map((value, at) =>
    at > lowest * width ? value : Math.max(value, alike[at]! * smoothStep(near[at]!, 0.08, 0.25) * (1 - firm[at]!)),
  )
}

/** Bright or blue, and without the fine grain of walls and leaves. */
function isAir(picture: Picture, region: Values, person: Values): boolean {
  const looks = looksOf(picture, region, person)
  const { light, blue, texture, others, top, land } = looks
  const isCloudy = blue > -0.06 && light > Math.max(0.4, others * 1.1) && top > 0.8 && land > 0.8
  return texture < 0.015 && (light > 0.62 || (blue > 0.15 && light > 0.3) || isCloudy || isEvening(looks))
}

/** A grey sky could be a wall; above a land where much grows it is none. */
function isOverLand(picture: Picture, region: Values, person: Values): boolean {
  const { top, bottom, land, texture, light, others } = looksOf(picture, region, person)
  if (top < 0.8 || bottom > 0.02 || land < 0.8 || texture > 0.015 || light < others * 1.1) return false
  const rest = region.map((value, at) => (1 - value) * (1 - person[at]!))
  return sumOf(product(greeneryIn(picture, person, 0), rest)) > sumOf(rest) * 0.15
}

/** Grey clouds over a dark land: no wall is that soft and that uneven at once. */
function isClouded(picture: Picture, region: Values, person: Values): boolean {
  const { top, bottom, land, texture, light, others } = looksOf(picture, region, person)
  if (top < 0.9 || bottom > 0.02 || land < 0.9 || texture > 0.004 || light < Math.max(0.4, others * 1.2)) return false
  const { width, height } = picture
  const size = Math.max(width, height)
  const all = luminanceOf(picture)
  const [fine, broad] = [blurred(all, width, height, size / 90), blurred(all, width, height, size / 14)]
  const inner = blurred(region, width, height, size / 20).map((value) => (value > 0.97 ? 1 : 0))
  const { spread } = statisticsOf(
    combine(fine, broad, (one, other) => one - other),
    inner,
  )
  return spread > 0.012 && spread < 0.09
}

/** From the horizon upwards an evening sky goes through many colours; a wall has one. */
const isEvening = ({ texture, top, bottom, land, colours }: ReturnType<typeof looksOf>): boolean =>
  texture < 0.006 && top > 0.75 && bottom < 0.05 && land > 0.8 && colours > 0.1

/**
 * Sky lies above land, is mostly the brightest part and rather blue than warm. A wall that goes down to the floor of the
 * picture, or that only a person stands before, is none.
 */
export function isSky(picture: Picture, region: Values, person: Values): boolean {
  const looks = looksOf(picture, region, person)
  const { light, others, blue, top, bottom, land } = looks
  if (isEvening(looks)) return true
  // Without colours a wall has less to tell it by.
  const isGrey = Math.abs(blue) < 0.002
  if (top < 0.1 || bottom > 0.05 || land < (isGrey || light < 0.75 ? 0.15 : 0.05)) return false
  return 5 * blue + 1.5 * (light - others) + top + 2 * (light - 0.7) > (isGrey ? 1.5 : 1.43)
}

export function looksOf(picture: Picture, region: Values, person: Values) {
  const { width, height, red, blue } = picture
  const light = luminanceOf(picture)
  const fine = blurred(light, width, height, 1)
  const sums = { count: 1e-6, light: 0, blue: 0, blues: 0, texture: 0, others: 0, otherCount: 1e-6 }
  let [top, open, bottom, columns, land] = [0, 1e-6, 0, 1e-6, 0]
  for (let x = 0; x < width; x++) {
    let [ends, below] = [-1, 0]
    for (let y = 0; y < height; y++) {
      const at = y * width + x
      const free = person[at]! < 0.3
      if (region[at]! > 0.5) {
        ends = y
        below = 0
      } else if (free) below++
      if (region[at]! > 0.9) {
        sums.count++
        sums.light += light[at]!
        sums.blue += blue[at]! - red[at]!
        sums.blues += (blue[at]! - red[at]!) ** 2
        sums.texture += Math.abs(light[at]! - fine[at]!)
      } else if (region[at]! < 0.1 && free) {
        sums.otherCount++
        sums.others += light[at]!
      }
    }
    if (person[width + x]! < 0.3) open++
    if (region[width + x]! > 0.5) top++
    if (ends > height - 4) bottom++
    if (ends < 0) continue
    columns++
    if (below > height * 0.06) land++
  }
  return {
    light: sums.light / sums.count,
    blue: sums.blue / sums.count,
    /** How much its colours differ. */
    colours: Math.sqrt(Math.max(0, sums.blues / sums.count - (sums.blue / sums.count) ** 2)),
    texture: sums.texture / sums.count,
    others: sums.others / sums.otherCount,
    top: top / open,
    bottom: bottom / width,
    land: land / columns,
  }
}

/** What an hour makes of white ground in the sun and in the shade, in linear light; by day it stays as it is. */
const groundLights: Record<Daylight['time'], { lit: Colour; shade: Colour; saturation: number }> = {
  day: { lit: [1, 1, 1], shade: [1, 1, 1], saturation: 1 },
  dawn: { lit: [1.08, 0.8, 0.66], shade: [0.6, 0.56, 0.68], saturation: 0.95 },
  sunset: { lit: [1.16, 0.7, 0.34], shade: [0.56, 0.4, 0.36], saturation: 0.95 },
  dusk: { lit: [0.34, 0.32, 0.48], shade: [0.15, 0.16, 0.28], saturation: 0.75 },
  night: { lit: [0.13, 0.215, 0.42], shade: [0.035, 0.07, 0.18], saturation: 0.3 },
}
/** Under clouds there is neither sun nor shade. */
const overcast: Partial<Record<Daylight['weather'], number>> = {
  cloudy: 0.85,
  fog: 0.85,
  rain: 0.62,
  snow: 0.85,
  storm: 0.4,
}

/** Another sky, and a land that lies a little in its light. */
export async function withSky(study: Study, daylight: Daylight, seed: number): Promise<Picture | null> {
  const mask = await skyOf(study)
  return mask && underSky(study, mask, daylight, seed)
}

/** No border of the photo cuts through the moon. */
function withWholeMoon(daylight: Daylight, { width, focal, horizon }: Record<'width' | 'focal' | 'horizon', number>) {
  const border = focal * 0.1
  const aside = Math.atan((width / 2 - border) / focal)
  const sunSide = clamp(daylight.sunSide, -aside, aside)
  const highest = Math.atan((Math.max(border, horizon - border) * Math.cos(sunSide)) / focal)
  return { ...daylight, sunSide, sunHeight: Math.min(daylight.sunHeight, highest) }
}

/** The same where it is known already where the sky is. */
export async function underSky(study: Study, mask: Values, daylight: Daylight, seed: number): Promise<Picture> {
  const { picture, person, faces } = study
  const { width, height } = picture
  let horizon = 0
  for (let y = 0; y < height; y++) {
    let row = 0
    for (let x = 0; x < width; x += 4) row += mask[y * width + x]!
    if (row > width / 4 / 5) horizon = y
  }
  // Hair, leaves and ropes keep nothing of the old sky's colour.
  const reach = Math.max(Math.max(width, height) / 90, ...faces.map(({ size }) => size * 0.13))
  const ground = mask.map((value) => 1 - value)
  const land = inLightOf(await cutOutOf(picture, ground, reach), daylight, person)
  const sky = emptyPicture(width, height)
  const view = { width, height, focal: Math.max(width, height) * 0.8, horizon: Math.max(height * 0.35, horizon * 1.03) }
  paintSky(sky, view, daylight.time === 'night' ? withWholeMoon(daylight, view) : daylight, seed)
  stamp(sky, land, 0, 0)
  return sky
}

/** What lies under a sky, in its light. */
export function inLightOf(land: Picture, daylight: Daylight, person: Values): Picture {
  const { lit, shade, saturation } = groundLights[daylight.time]
  const dull = overcast[daylight.weather]
  const [sunny, shady] = [lit, shade].map((colour) => (dull ? mixed(colour, flat(colour, dull), 0.6) : colour))
  const light = luminanceOf(land)
  const calm = blurred(light, land.width, land.height, Math.max(land.width, land.height) / 250)
  const result = graded(land, { saturation: dull ? saturation * 0.85 : saturation })
  const isNight = daylight.time === 'night'
  const lamp = isNight ? lampOver(person, land.width, land.height) : null
  const own = planesOf(land)
  // Between trees a bright sky shines through, which is as dark as the rest by night.
  const open = isNight ? skylightIn(land, light, person) : null
  for (const [index, plane] of planesOf(result).entries()) {
    const [high, low] = [sunny![index]! ** (1 / 2.2), shady![index]! ** (1 / 2.2)]
    for (let at = 0; at < plane.length; at++) {
      const reached = lamp ? mix(darkness, warmth[index]!, lamp[at]!) : 1
      const factor = mix(low, high, smoothStep(calm[at]!, 0.12, 0.6)) * reached
      // People are what the photo is of: the new light only touches them.
      const seen = isNight ? mix(plane[at]!, own[index]![at]!, 0.6 * person[at]!) : plane[at]!
      const value = clamp(seen * mix(factor, Math.sqrt(factor), person[at]!))
      const most = mix(1, nightSky[index]!, open?.[at] ?? 0)
      plane[at] = value > most ? most + (value - most) * 0.15 : value
    }
  }
  return result
}

const nightSky: Colour = [0.07, 0.1, 0.185]

/** What is bright and has no colour in the upper half of a photo. */
function skylightIn({ width, height, red, blue }: Picture, light: Values, person: Values): Values {
  const open = light.map((value, at) => {
    const tint = Math.abs(red[at]! - blue[at]!) / (value + 0.05)
    return smoothStep(value, 0.55, 0.75) * smoothStep(tint, 0.4, 0.2) * smoothStep(at / light.length, 0.55, 0.4)
  })
  return combine(blurred(open, width, height, Math.max(width, height) / 500), person, (value, own) => value * (1 - own))
}

/** What a street lamp sends to those below it, and what it leaves of the rest. */
const [darkness, warmth] = [0.42, [1.2, 1.08, 0.95] as const]

/** Nobody is photographed in full darkness: around people the light of a lamp falls off in all directions. */
function lampOver(person: Values, width: number, height: number): Values | null {
  const all = sumOf(person)
  if (all < person.length * 0.004) return null
  let [x, y] = [0, 0]
  for (let at = 0; at < person.length; at++) {
    x += (person[at]! * (at % width)) / all
    y += (person[at]! * Math.floor(at / width)) / all
  }
  const reach = clamp(Math.sqrt(all) * 1.1, Math.max(width, height) * 0.15, Math.max(width, height) * 0.5)
  return person.map((_, at) => {
    const [dx, dy] = [(at % width) - x, Math.floor(at / width) - y]
    return Math.exp(-((dx / reach) ** 2) - (dy / (reach * 1.3)) ** 2)
  })
}

/** The same amount of light without a colour. */
function flat(colour: Colour, share: number): Colour {
  const mean = ((colour[0] + colour[1] + colour[2]) / 3) * share
  return [mean * 0.97, mean, mean * 1.05]
}

export const noSky = () =>
  new GenerationError(415, 'no_sky', 'No sky can be seen in this photo; use one that was taken outdoors.')
