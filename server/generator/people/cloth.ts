import type { Wearer } from '@server/generator/faces/study'
import { meanColour } from '@server/generator/found'
import { insideOut } from '@server/generator/people/edges'
import { calmWithin, exposureOf } from '@server/generator/people/folds'
import type { Garment } from '@server/generator/people/garment'
import { type Pattern, sequinTile, type Tile, tileOf } from '@server/generator/people/patterns'
import { type Fabric, shines, threadsOf } from '@server/generator/people/threads'
import { type Colour, copyOf, cropped, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { drawn } from '@server/generator/pixels/svg'
import {
  blurred,
  combine,
  curveOf,
  guided,
  luminanceOf,
  onCurve,
  product,
  reducedValues,
  stretchedValues,
} from '@server/generator/pixels/values'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

export interface Cloth {
  colour: Colour
  fabric?: Fabric
  pattern?: Pattern
  /** Of the pattern; else one that goes with the colour. */
  second?: Colour
}

/** So much of the old cloth's threads is seen in the new one. */
const woven = 0.8

/** Along the edge of a larger face's clothes a smaller copy shows the same colours. */
const mostUnit = 160

/** So much light the blackest cloth throws back. */
const blackest = 0.012

const toLinear = curveOf((value) => value ** 2.2)
const fromLinear = curveOf((value) => value ** (1 / 2.2))

/** New cloth in the cut, the folds and the light of the old. */
export async function dressed(picture: Picture, garment: Garment, cloth: Cloth): Promise<Picture> {
  const { area, mask, form, wearer } = garment
  const { width, height } = area
  const unit = wearer.size
  const fabric = cloth.fabric ?? 'cotton'
  const look = shines[fabric]
  const calm = (values: Values, spread: number) => calmWithin(values, mask, width, height, unit * spread)
  const shade = look.isSmooth ? calm(garment.light, 0.03) : garment.light
  // Ridges are brighter than what lies around them, folds darker.
  const around = calm(shade, 0.09)
  const relief = combine(shade, around, (value, usual) => value - usual)
  // Threads are seen in the brightest light and in the deepest fold, where the light itself hardly changes any more.
  const folded = calm(shade, 0.02)
  const weave = combine(shade, folded, (value, fold) => value - fold)
  const print = await printOf(tileOf(cloth.pattern ?? 'plain', cloth.colour, cloth.second ?? partnerOf(cloth)), unit)
  const sequins = fabric === 'sequins' ? await printOf(sequinTile(), unit) : null
  const { u, v } = surfaceOf(garment)
  const threads = threadsOf(fabric, unit)
  const part = cropped(picture, area.x, area.y, width, height)
  const old = carriedOn(part, mask, unit)
  const planes = planesOf(part)
  const result = copyOf(picture)
  const results = planesOf(result)
  const before = meanColour(part, mask)
  const tint = tintAround(part, mask)
  const lit = litFor(garment, before, cloth.colour, look.depth)
  const brighter = brightening(before, cloth.colour)
  // Black cloth hardly tells where it lies in the shade, and what is all in full light looks painted.
  const exposure = garment.exposure * mix(1, 0.72, brighter * (1 - linearLight(cloth.colour)))
  // The haze that makes the blackest folds grey lies on every colour; what is bluer than that is the cloth.
  const darkest = planes.map((plane) => rankedOn(plane, mask, 0.04))
  const least = Math.min(...darkest) * 1.4
  const haze = darkest.map(
    (value) => brighter * Math.max(0, onCurve(toLinear, Math.min(value, least)) - blackest * exposure),
  )
  // Another fabric has threads of its own.
  const threadsKept = fabric === 'cotton' || fabric === 'knit' ? woven : woven / 3
  // Dark cloth shows little of its small folds, and its noise lies as far apart as threads on a bright one.
  const small = combine(folded, around, (fold, usual) => fold - usual)
  const strength = calm(product(small, small), 0.2)
  const clearOn = (at: number) =>
    mix(1, clamp(smallFolds / (Math.sqrt(Math.max(0, strength[at]!)) + leastFolds), 0.4, 5), brighter)
  const fine = threadsKept * mix(1, 0.4, brighter * smoothStep(linearLight(before), 0.12, 0.04))
  // Near white a photo shows seams and small folds only faintly.
  const [oldLight, newLight] = [before, cloth.colour].map((one) => Math.max(...one))
  const clearer = 1.4 * smoothStep(oldLight!, 0.65, 0.85) * smoothStep(newLight!, 0.95, 0.7)
  for (let at = 0; at < mask.length; at++) {
    const share = mask[at]!
    if (share < 0.004) continue
    const [x, y] = [u[at]! * unit, v[at]! * unit]
    const thread = threads(x, y, relief[at]!)
    const spark = sequins ? sequins(0, x, y) : 1
    const fold =
      lit(around[at]!) +
      form[at]! * brighter +
      clamp(small[at]! * clearOn(at), -0.6, 0.25) +
      clamp(relief[at]!, -0.3, 0.3) * clearer
    const light = Math.exp(fold + weave[at]! * fine + thread.light) * exposure * spark
    const ridge = relief[at]! + thread.bump
    const shine = look.shine * smoothStep(ridge, look.from, look.to) * Math.min(1.2, light) * exposure
    const gleam = sequins ? sequins(1, x, y) * Math.min(1, light * 1.6) * exposure * 0.7 : shine
    // Between folds light falls from cloth to cloth and takes on more of its colour.
    const depth = 1 + 0.18 * clamp(-shade[at]!, 0, 1.5)
    const to = (Math.floor(at / width) + area.y) * picture.width + (at % width) + area.x
    // Cloth that hair hangs over lies in its shade: more light than a pixel has cannot come from there.
    const [seen, beside] = [planes, old].map((some) => some[0]![at]! + some[1]![at]! + some[2]![at]!)
    const part = share * Math.min(1, seen! / (share * beside! + 1e-3))
    for (let index = 0; index < 3; index++) {
      const own = onCurve(toLinear, print ? print(index, x, y) : cloth.colour[index]!) * tint[index]!
      const dyed = own + (thread.white - own) * thread.bare
      const fresh = onCurve(fromLinear, rolledOff(dyed ** depth * light + gleam + haze[index]!))
      const was = planes[index]![at]!
      // At the edge a pixel is part cloth, part what lies behind: only the cloth's part is exchanged.
      const exchanged = was + part * (fresh - old[index]![at]!)
      const value = mix(exchanged, mix(was, fresh, share), smoothStep(share, 0.6, 0.97))
      results[index]![to] = share > 0.97 ? fresh : clamp(value)
    }
  }
  return result
}

/** So much of the light on cloth comes from the things around it. */
const thrownBack = 0.16

/** How the colours of a room change those in it. */
function tintAround(part: Picture, mask: Values): Colour {
  const around = meanColour(
    part,
    mask.map((value) => 1 - value),
  ).map((value) => onCurve(toLinear, value) + 0.02)
  const mean = sumOf(around) / 3
  return around.map((value) => mix(1, Math.min(2, value / mean), thrownBack)) as unknown as Colour
}

const linearLight = (colour: Colour) => onCurve(toLinear, colour.reduce((sum, value) => sum + value, 0) / 3)

/** The colours of the cloth, carried on over its edge: as smooth there as a smaller copy shows them. */
function carriedOn(part: Picture, mask: Values, unit: number): Values[] {
  const scale = Math.min(1, mostUnit / unit)
  if (scale === 1) return planesOf(part).map((plane) => insideOut(plane, mask, part.width, part.height, unit))
  const [width, height] = [Math.ceil(part.width * scale), Math.ceil(part.height * scale)]
  const small = (values: Values) => reducedValues(values, part.width, part.height, width, height)
  const cloth = small(mask)
  return planesOf(part).map((plane) =>
    stretchedValues(
      insideOut(small(plane), cloth, width, height, unit * scale),
      width,
      height,
      part.width,
      part.height,
    ),
  )
}

/** How much brighter cloth gets, from 0 to 1. */
const brightening = (old: Colour, colour: Colour) =>
  smoothStep(Math.log((linearLight(colour) + 0.01) / (linearLight(old) + 0.01)), 0.2, 1.6)

/** How far the light on a cloth lies from its usual one in most photos. */
const usualFolds = 0.2
/** What was black tells its folds by its shine, and needs more of them. */
const clearFolds = 0.75
/** And how far that on small folds from what is around them. */
const smallFolds = 0.13
/** What differs less is noise. */
const leastFolds = 0.03

/** The value within a mask that this share of all others lie below. */
function rankedOn(values: Values, mask: Values, share: number): number {
  const some: number[] = []
  const step = Math.max(1, Math.floor(mask.length / 40_000))
  for (let at = 0; at < mask.length; at += step) if (mask[at]! > 0.95) some.push(values[at]!)
  some.sort((one, other) => one - other)
  return some[Math.floor(some.length * share)] ?? 0
}

/** How far the values within a mask lie from each other, but for the few that lie far out. */
const spreadOn = (values: Values, mask: Values): number =>
  (rankedOn(values, mask, 0.9) - rankedOn(values, mask, 0.1)) / 2.56

/**
 * The light on new cloth for that on the old: a white shirt in a studio hardly shows its folds, a black one in the sun
 * shines, and both would be seen in another colour. White folds light each other up, and nothing is whiter than white.
 */
function litFor({ light, mask }: Garment, old: Colour, colour: Colour, depth: number): (shade: number) => number {
  const spread = spreadOn(light, mask)
  const white = smoothStep(linearLight(colour), 0, 0.7)
  const brighter = brightening(old, colour)
  const usual = clamp(Math.sqrt(usualFolds / (spread + 0.01)), 0.8, 2)
  // Dark cloth shines where the same one in a light colour is only lit, so all its light counts less.
  const gain = depth * mix(usual, clamp(clearFolds / (spread + 0.01), 0.3, 1.5), brighter) * mix(1.3, 0.95, white)
  const [most, least] = [mix(mix(1, 0.25, white), 0.7, brighter), mix(2.2, mix(1.1, 0.85, brighter), white)]
  return (shade) => (shade > 0 ? most * Math.tanh((shade * gain) / most) : least * Math.tanh((shade * gain) / least))
}

/** Where the light is strongest, colours run out softly. */
const rolledOff = (value: number) => (value < 0.75 ? value : 0.75 + 0.25 * (1 - Math.exp(-(value - 0.75) / 0.25)))

function partnerOf({ colour: [red, green, blue], pattern }: Cloth): Colour {
  if (pattern === 'leopard' || pattern === 'camouflage') return [0.42, 0.26, 0.15]
  // Woven bands are darker than their ground.
  if (pattern === 'checks' && red + green + blue > 0.7) return [0.11, 0.11, 0.14]
  return red + green + blue > 1.5 ? [0.13, 0.15, 0.25] : [0.95, 0.93, 0.88]
}

/** Reads a tile without end, in pixels of the photo: it is drawn as large as it is seen. */
async function printOf(tile: Tile | null, unit: number) {
  if (!tile) return null
  const side = Math.max(4, Math.round(tile.span * unit))
  const planes = planesOf(await drawn(side, side, '0 0 100 100', tile.shapes))
  const wrap = (value: number) => ((value % side) + side) % side
  return (index: number, x: number, y: number) => {
    const plane = planes[index]!
    const [left, top] = [Math.floor(x), Math.floor(y - Math.floor(x / side) * side * (tile.drop ?? 0))]
    const [across, down] = [x - left, y - Math.floor(x / side) * side * (tile.drop ?? 0) - top]
    // Beyond its right edge a tile may go on lower down.
    const [column, row, next] = [wrap(left), wrap(top) * side, wrap(top + 1) * side]
    const beside = Math.min(column + 1, side - 1)
    return mix(
      mix(plane[row + column]!, plane[row + beside]!, across),
      mix(plane[next + column]!, plane[next + beside]!, across),
      down,
    )
  }
}

/** Where each pixel lies on the cloth, in sizes of the face: round the body, and pushed aside by the folds. */
function surfaceOf({ area, mask, light, wearer }: Garment): { u: Values; v: Values } {
  const { width, height } = area
  const { size } = wearer
  const [from, to] = sidesOf(mask, width, height, wearer, wearer.centre.x - area.x)
  const soft = blurred(light, width, height, size * 0.06)
  const [u, v] = [new Float32Array(mask.length), new Float32Array(mask.length)]
  const reach = Math.max(1, Math.round(size * 0.025))
  for (let y = 0; y < height; y++) {
    const half = Math.max(1, (to[y]! - from[y]!) / 2)
    const middle = (to[y]! + from[y]!) / 2
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (mask[at]! < 0.004) continue
      const side = (x - middle) / half
      // The cloth turns away at the sides; what stands out there, such as a wide sleeve, goes on flat.
      const round = Math.abs(side) < 0.85 ? Math.asin(side) : Math.sign(side) * (1.016 + (Math.abs(side) - 0.85) * 1.9)
      const slope = (step: number) =>
        mask[at - step]! > 0.5 && mask[at + step]! > 0.5
          ? clamp((soft[at + step]! - soft[at - step]!) * 0.12, -0.03, 0.03)
          : 0
      u[at] = (round * half) / size + slope(reach)
      v[at] = (y + area.y - wearer.chin.y) / size + Math.min(1, side * side) * 0.12 + slope(reach * width)
    }
  }
  return { u, v }
}

/** In each row the left and the right end of the cloth, evened out from row to row. */
function sidesOf(mask: Values, width: number, height: number, { size }: Wearer, middle: number): [Values, Values] {
  const [lefts, rights] = [new Float32Array(height), new Float32Array(height)]
  let last = { left: middle - size, right: middle + size }
  for (let y = 0; y < height; y++) {
    let [left, right] = [-1, -1]
    for (let x = 0; x < width; x++) {
      if (mask[y * width + x]! < 0.5) continue
      if (left < 0) left = x
      right = x
    }
    if (left >= 0 && right - left > size * 0.5) last = { left, right }
    lefts[y] = last.left
    rights[y] = last.right
  }
  const calm = (edge: Values) => blurred(edge, 1, height, size * 0.5)
  return [calm(lefts), calm(rights)]
}

/** Any thing in another colour, with the light and the shadows that lie on it. */
export function repainted(picture: Picture, mask: Values, colour: Colour): Picture {
  const light = luminanceOf(picture)
  const size = Math.sqrt(mask.reduce((sum, value) => sum + value, 0))
  const { shade, usual } = shadeOn(picture, light, size, mask)
  // Red and green on a dark sofa are deep ones; who asks for white wants it white.
  const chroma = Math.max(...colour) - Math.min(...colour)
  const wanted = colour.reduce((sum, value) => sum + onCurve(toLinear, value) / 3, 0)
  const deep = clamp((usual / wanted) ** 0.3, 0.55, 1)
  const bright = exposureOf(light) * mix(1, deep, smoothStep(chroma, 0.15, 0.4))
  const result = copyOf(picture)
  for (const [index, plane] of planesOf(result).entries()) {
    const base = onCurve(toLinear, colour[index]!) * bright
    for (let at = 0; at < mask.length; at++)
      if (mask[at]! > 0.004) plane[at]! += (onCurve(fromLinear, rolledOff(base * shade[at]!)) - plane[at]!) * mask[at]!
  }
  return result
}

/** The light on a thing without its own colour, about 1 where it is lit and less in the shade, and how light it usually is. */
function shadeOn({ width, height }: Picture, light: Values, size: number, mask: Values) {
  const values: number[] = []
  for (let at = 0; at < mask.length; at += 7) if (mask[at]! > 0.9) values.push(onCurve(toLinear, light[at]!))
  values.sort((one, other) => one - other)
  const usual = values[Math.floor(values.length * 0.6)] ?? 0.2
  // A black thing shows hardly more than shine and noise, which must not become deep shadows in white.
  const depth = mix(0.6, 1, smoothStep(usual, 0.01, 0.12))
  const calm = usual < 0.06 ? guided(light, light, width, height, Math.max(2, size * 0.02), 0.03) : light
  const floor = 0.002 + usual * 0.04
  const shade = calm.map((value) => clamp(((onCurve(toLinear, value) + floor) / (usual + floor)) ** depth, 0.02, 2.6))
  return { shade, usual }
}
