import { type Feet, feetOf } from '@server/generator/feet'
import { hueDistance, meanColour, middleOf, smallCopy } from '@server/generator/found'
import { objectMasks } from '@server/generator/models/photos'
import { restsBeside } from '@server/generator/people/rests'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { partOf } from '@/engine/vision/trained/colourFit'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'
import { clamp, sumOf } from '@/platform/numbers'

/** A thing may go on beyond what was found of it by so much of its size, to each side. */
const beyond = 0.3
/** The whole thing holds so much of what was found, and is larger by less than this. */
const [holds, mostMore] = [0.92, 0.4]

/** Behind what stands before it a thing goes on in line with its thin end: so far, in shares of its length, and so often looked for. */
const [furthest, looks] = [2.5, 9]
/** What is seen there is its other end when it is so much thinner than the thing, lies so near its line, and has so nearly its colour. */
const [thinner, inLine, alike] = [0.5, 0.12, 0.3]

/** The end of a thing that shows on the other side of what hides its middle, such as the handle of a spoon beside a cup. */
async function otherEnd(picture: Picture, thing: Values): Promise<Values | null> {
  const { width, height } = picture
  const places = Array.from(thing.keys()).filter((at) => thing[at]! > 0.5)
  if (!places.length) return null
  const pointOf = (at: number) => ({ x: at % width, y: Math.floor(at / width) })
  const middle = middleOf(thing, width)
  const far = (at: number) => Math.hypot(pointOf(at).x - middle.x, pointOf(at).y - middle.y)
  const tip = places.reduce((one, other) => (far(other) > far(one) ? other : one))
  const long = far(tip)
  const [right, down] = [(pointOf(tip).x - middle.x) / long, (pointOf(tip).y - middle.y) / long]
  const along = (at: number) => (pointOf(at).x - middle.x) * right + (pointOf(at).y - middle.y) * down
  const aside = (at: number) => (pointOf(at).x - middle.x) * down - (pointOf(at).y - middle.y) * right
  const extentOf = (some: number[], way: (at: number) => number) => {
    const [least, most] = some.reduce(
      ([low, high], at) => [Math.min(low, way(at)), Math.max(high, way(at))],
      [1e9, -1e9],
    )
    return most! - least! + 1
  }
  const widthOf = (some: number[]) => extentOf(some, aside)
  const most = thinner * widthOf(places)
  const end = places.filter((at) => along(at) > 0.7 * long)
  // Only what ends in something thin goes on like that.
  if (widthOf(end) > most) return null
  const colour = meanColour(picture, thing)
  for (let look = 1; look <= looks; look++) {
    const reach = long * (1 + (furthest * look) / looks)
    const tap = { x: middle.x + right * reach, y: middle.y + down * reach, inside: true }
    if (tap.x < 1 || tap.y < 1 || tap.x >= width - 1 || tap.y >= height - 1) break
    for (const reading of await objectMasks(picture, [tap])) {
      const seen = Array.from(reading.keys()).filter((at) => reading[at]! > 0.5)
      if (!seen.length || seen.length > thinner * places.length || widthOf(seen) > most) continue
      const isInLine = Math.abs(sumOf(seen.map(aside)) / seen.length) < inLine * reach
      const isLong = extentOf(seen, along) > widthOf(seen)
      if (isInLine && isLong && hueDistance(meanColour(picture, reading), colour) < alike) return reading
    }
  }
  return null
}

/** The thin part of a thing is no wider than this, in pixels, and stands out by so much, from 0 to 1. */
const [thinHalf, outstanding] = [5, 0.3]
/** It is so many times longer than thick, at least so long beside the thing, has nearly its colour, and hardly touches it. */
const [slender, leastLong, ofItsColour, mostBeside] = [10, 0.2, 0.22, 0.2]
/** From end to end it is at least such a share of its length. */
const unbranched = 0.6

/** What is thin and leads away from a thing goes with it: the arm of a lamp, a strap, whiskers. */
export function stemsOf(picture: Picture, thing: Values, ofAnyColour = false): Values {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const extreme = (values: Values, of: (...values: number[]) => number) => {
    const along = (from: Values, step: number, place: (at: number) => number, length: number) =>
      from.map((value, at) => {
        let result = value
        const [before, after] = [Math.min(thinHalf, place(at)), Math.min(thinHalf, length - 1 - place(at))]
        for (let away = -before; away <= after; away++) result = of(result, from[at + away * step]!)
        return result
      })
    const rows = along(values, 1, (at) => at % width, width)
    return along(rows, width, (at) => Math.floor(at / width), height)
  }
  const [closed, opened] = [extreme(extreme(light, Math.max), Math.min), extreme(extreme(light, Math.min), Math.max)]
  const thin = Uint8Array.from(light, (value, at) =>
    thing[at]! < 0.5 && Math.max(closed[at]! - value, value - opened[at]!) > outstanding ? 1 : 0,
  )
  const near = blurred(thing, width, height, 3)
  const around = blurred(thing, width, height, 2 * thinHalf)
  const stems = new Float32Array(thing.length)
  const size = Math.sqrt(sumOf(thing))
  for (const piece of piecesOf(thin, width, height, true)) {
    const starts = piece.filter((at) => near[at]! > 0.02)
    const { width: wide, height: high } = boxOf(piece, width)
    const long = Math.hypot(wide, high)
    // What runs along a thing is the rim of another one.
    if (!starts.length || starts.length > mostBeside * piece.length) continue
    if (long < leastLong * size || piece.length * slender > long * long) continue
    // Edges of many things hang together like branches.
    const isIn = new Set(piece)
    const border = piece.filter((at) => [at - 1, at + 1, at - width, at + width].some((next) => !isIn.has(next)))
    if (long < unbranched * (border.length / 2)) continue
    const shape = new Float32Array(thing.length)
    for (const at of piece) shape[at] = 1
    const start = blurred(shape, width, height, 2 * thinHalf)
    const beside = thing.map((value, at) => (around[at]! < 0.95 ? value * start[at]! : 0))
    const [own, theirs] = [meanColour(picture, shape), meanColour(picture, beside)]
    const away = Math.max(...own.map((value, c) => Math.abs(value - theirs[c]!)))
    if (!ofAnyColour && (away > ofItsColour || hueDistance(own, theirs) > ofItsColour)) continue
    for (const at of piece) stems[at] = 1
  }
  return blurred(stems, width, height, 1.5).map((value) => (value > 0.1 ? 1 : 0))
}

/** Whiskers are looked for at so many places around an animal, in such directions from its outline, in radians. */
const [starts, leaning] = [400, [0, 0.3, -0.3, 0.6, -0.6, 0.9, -0.9]]
/** They are lighter or darker than what is on both sides of them by so much, from 0 to 1; so many pixels away it is seen. */
const [faint, besides] = [0.022, 3]
/** Nothing shorter than this is one, in pixels and in shares of the animal's size, and none is longer. */
const [shortest, leastReach, mostReach] = [18, 0.05, 0.4]
const mostWhiskers = 0.25

/** The whiskers of an animal: thin, nearly straight, and too faint for any other look. */
export function whiskersOf(picture: Picture, animal: Values): Values {
  const { width, height } = picture
  const light = blurred(luminanceOf(picture), width, height, 0.7)
  const soft = blurred(animal, width, height, 4)
  const outline = Array.from(soft.keys()).filter((at) => Math.abs(soft[at]! - 0.06) < 0.02)
  const size = Math.sqrt(sumOf(animal))
  const whiskers = new Float32Array(animal.length)
  const lightAt = (x: number, y: number) =>
    light[clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)]!
  const follow = (from: number, angle: number, sign: 1 | -1): [number, number][] => {
    let [x, y, way, missed] = [from % width, Math.floor(from / width), angle, 0]
    const line: [number, number][] = []
    while (line.length < mostReach * size && missed < 3) {
      const [right, down] = [Math.cos(way), Math.sin(way)]
      const standsOut = (aside: number) => {
        const [column, row] = [x - down * aside, y + right * aside]
        const around =
          lightAt(column - down * besides, row + right * besides) +
          lightAt(column + down * besides, row - right * besides)
        return sign * (lightAt(column, row) - around / 2)
      }
      const aside = [0, 1, -1].reduce((best, one) => (standsOut(one) > standsOut(best) ? one : best))
      missed = standsOut(aside) > faint ? 0 : missed + 1
      ;[x, y, way] = [x + right - down * aside * 0.5, y + down + right * aside * 0.5, way + aside * 0.02]
      line.push([x, y])
    }
    return line.slice(0, line.length - missed)
  }
  const every = Math.max(1, Math.floor(outline.length / starts))
  for (let index = 0; index < outline.length; index += every) {
    const at = outline[index]!
    const outwards = Math.atan2(soft[at - width]! - soft[at + width]!, soft[at - 1]! - soft[at + 1]!)
    for (const lean of leaning)
      for (const sign of [1, -1] as const) {
        const line = follow(at, outwards + lean, sign)
        if (line.length < Math.max(shortest, leastReach * size)) continue
        const [right, down] = [Math.cos(outwards + lean), Math.sin(outwards + lean)]
        // They hang on the animal.
        for (let back = 0; back < 12; back++)
          line.push([(at % width) - right * back, Math.floor(at / width) - down * back])
        for (const [x, y] of line) {
          const [column, row] = [Math.round(x), Math.round(y)]
          if (column >= 0 && row >= 0 && column < width && row < height) whiskers[row * width + column] = 1
        }
      }
  }
  const all = blurred(whiskers, width, height, 1.5).map((value) => (value > 0.08 ? 1 : 0))
  // Curtains and boards are full of such lines.
  return sumOf(all) < mostWhiskers * sumOf(animal) ? all : all.fill(0)
}

/** What a thing may have beside its body. */
interface Build {
  whiskers?: boolean
  stands?: Feet
  /** Its middle may be hidden, and its other end show beside what hides it. */
  isLong?: boolean
  /** It stands on a saucer. */
  isServed?: boolean
}

/** A saucer reaches so far around what was found of it and its cup, in shares of their size, and is no more times as large. */
const [aroundCup, mostSaucer] = [0.16, 2.2]

/** White on white a saucer is only told by where it must be: under its cup. */
async function saucerUnder(picture: Picture, cup: Values, { x, y, width, height }: Box): Promise<Values | null> {
  const [left, top] = [Math.max(0, x - aroundCup * width), Math.max(0, y - aroundCup * height)]
  const right = Math.min(picture.width, x + (1 + aroundCup) * width)
  const bottom = Math.min(picture.height, y + (1 + aroundCup) * height)
  const middle = { ...middleOf(cup, picture.width), inside: true }
  const readings = await objectMasks(picture, [middle], { x: left, y: top, width: right - left, height: bottom - top })
  const holdsCup = (one: Values) => sumOf(one.map((value, at) => Math.min(value, cup[at]!))) > holds * sumOf(cup)
  const saucer = readings
    .filter((one) => holdsCup(one) && sumOf(one) < mostSaucer * sumOf(cup))
    .reduce((one: Values | null, other) => (one && sumOf(one) > sumOf(other) ? one : other), null)
  return saucer && withoutBays(saucer, picture.width)
}

/** An outline is followed in so many directions. */
const directions = 48

/** Nothing is missing from the rim of a plate: all that lies between two places of it is a part of it. */
export function withoutBays(plate: Values, width: number): Values {
  const places = Array.from(plate.keys()).filter((at) => plate[at]! > 0.5)
  const result = new Float32Array(plate.length).fill(1)
  for (let direction = 0; direction < directions; direction++) {
    const angle = (2 * Math.PI * direction) / directions
    const [right, down] = [Math.cos(angle), Math.sin(angle)]
    const along = (at: number) => (at % width) * right + Math.floor(at / width) * down
    const end = places.reduce((most, at) => Math.max(most, along(at)), -Infinity)
    for (let at = 0; at < result.length; at++) if (along(at) > end) result[at] = 0
  }
  return result
}

/** All of a thing that is to go: what was found of a glass may lack its foot, and of a spoon the handle. */
export async function allOf(
  picture: Picture,
  found: Values,
  { whiskers, stands, isLong, isServed }: Build = {},
): Promise<Values> {
  const small = await smallCopy(picture)
  const { width, height } = small
  const known = reducedValues(found, picture.width, picture.height, width, height)
  const box = partOf(
    Uint8ClampedArray.from(known, (value) => (value > 0.5 ? 255 : 0)),
    width,
    height,
    0,
  )
  if (!box) return found
  const size = sumOf(known)
  const whole = known.slice()
  for (const [left, top, right, bottom] of [
    [0, 0, 0, 1],
    [0, 1, 0, 0],
    [1, 0, 0, 0],
    [0, 0, 1, 0],
  ] as const) {
    const x = Math.max(0, box.x - left * beyond * box.width)
    const y = Math.max(0, box.y - top * beyond * box.height)
    const until = Math.min(width, box.x + box.width * (1 + right * beyond))
    const end = Math.min(height, box.y + box.height * (1 + bottom * beyond))
    for (const reading of await objectMasks(small, [], { x, y, width: until - x, height: end - y })) {
      const both = reading.reduce((sum, value, at) => sum + Math.min(value, known[at]!), 0)
      if (both < holds * size || sumOf(reading) - both > mostMore * size) continue
      for (let at = 0; at < whole.length; at++) whole[at] = Math.max(whole[at]!, reading[at]!)
      break
    }
  }
  const saucer = isServed ? await saucerUnder(small, known, box) : null
  if (saucer) for (let at = 0; at < whole.length; at++) whole[at] = Math.max(whole[at]!, saucer[at]!)
  const feet = stands && (await feetOf(small, whole, stands))
  // Animals are known as a whole: what else a tap takes in with them is what they lie on.
  const isAnimal = stands === 'feet'
  const { rests } = await restsBeside(small, whole, isAnimal ? new Float32Array(whole.length) : undefined)
  for (let at = 0; at < whole.length; at++) whole[at] = Math.max(whole[at]!, rests?.[at] ?? 0, feet?.[at] ?? 0)
  const stems = whiskers ? whiskersOf(small, whole) : stemsOf(small, whole, stands === 'pole')
  for (let at = 0; at < whole.length; at++) whole[at] = Math.max(whole[at]!, stems[at]!)
  const end = isLong ? await otherEnd(small, whole) : null
  if (end) for (let at = 0; at < whole.length; at++) whole[at] = Math.max(whole[at]!, end[at]!)
  const all = stretchedValues(whole, width, height, picture.width, picture.height)
  return found.map((value, at) => Math.max(value, all[at]!))
}
