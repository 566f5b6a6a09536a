// The paint of a thing, such as a car: without its windows, lamps and tyres.
import { smallCopy } from '@server/generator/found'
import { fitted, probeOf } from '@server/generator/models/photos'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, reducedValues } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { smoothStep, sumOf } from '@/platform/numbers'

/** Taps lie so close together on a thing, in shares of its width. */
const tapDistance = 1 / 13
/** So large parts of a thing can be a window or a lamp. */
const [leastPart, mostPart] = [0.003, 0.5]
/** A window can mirror the sky, but not all over. */
const mostlyOther = 0.45
/** So much of its outline at least has the paint's colour. */
const leastRim = 0.2
/** What is darker than this share of the lit paint is none, or lies in shade. */
const shaded = 0.62

/**
 * Coloured paint is told by its hue. White and silver have none, and there it is the shapes that tell it from glass. What
 * holds nothing, such as a bus with a white roof, has its paint wherever it is coloured.
 */
export async function paintIn(picture: Picture, thing: Values, isVessel = true): Promise<Values> {
  const coloured = colouredPart(picture, thing, isVessel ? 0.25 : 0.08)
  if (coloured && (!isVessel || isOnOutline(coloured, thing, picture))) return coloured
  const contents = coloured && spannedBy(coloured, picture)
  const body = contents ? combine(thing, contents, (own, other) => own * (1 - other)) : thing
  const fittings = await fittingsOf(picture, thing)
  const light = luminanceOf(picture)
  const lit = percentile(light, thing, 0.8)
  const calm = blurred(light, picture.width, picture.height, Math.max(picture.width, picture.height) / 500)
  const strength = strengthsOf(planesOf(picture))
  const paint = body.map((value, at) => {
    const own = smoothStep(calm[at]!, lit * 0.3, lit * 0.42) * smoothStep(strength[at]!, 0.6, 0.45)
    return value * own * smoothStep(fittings[at]!, 0.7, 0.3)
  })
  return withoutFloor(paint, picture)
}

/** Between wheels the floor is seen: small pieces at the foot of a thing, beside all of its paint. */
const floor = { share: 0.02, from: 0.7 }

function withoutFloor(paint: Values, { width, height }: Picture): Values {
  const pieces = piecesOf(
    Uint8Array.from(paint, (value) => (value > 0.05 ? 1 : 0)),
    width,
    height,
  )
  const largest = Math.max(0, ...pieces.map((piece) => piece.length))
  const top = Math.floor(paint.findIndex((value) => value > 0.5) / width)
  const foot = Math.floor(paint.findLastIndex((value) => value > 0.5) / width)
  const clean = paint.slice()
  for (const piece of pieces)
    if (piece.length < largest * floor.share && Math.floor(piece[0]! / width) > top + (foot - top) * floor.from)
      for (const at of piece) clean[at] = 0
  return clean
}

/** Nothing when a thing has no colour of its own. */
function colouredPart(picture: Picture, mask: Values, least: number): Values | undefined {
  const { width, height } = picture
  const inside = Array.from({ length: Math.ceil(mask.length / 5) }, (_, index) => index * 5).filter(
    (at) => mask[at]! > 0.9,
  )
  const colourAt = (at: number): Colour => [picture.red[at]!, picture.green[at]!, picture.blue[at]!]
  const strong = inside.filter((at) => strengthOf(colourAt(at)) > 0.3)
  if (strong.length <= inside.length * least) return undefined
  const hues = new Float64Array(24)
  for (const at of strong) hues[Math.floor(hueOf(colourAt(at)) * 24) % 24]! += strengthOf(colourAt(at))
  const near = hues.map((count, at) => count + 0.5 * (hues[(at + 1) % 24]! + hues[(at + 23) % 24]!))
  const own = (near.indexOf(Math.max(...near)) + 0.5) / 24
  const like = (colour: Colour) => {
    const away = Math.abs(((hueOf(colour) - own + 1.5) % 1) - 0.5)
    return smoothStep(away, 0.095, 0.06) * smoothStep(strengthOf(colour), 0.12, 0.28)
  }
  const paint = mask.map((value, at) => (value > 0.02 ? value * like(colourAt(at)) : 0))
  // Shine and small letters belong to the paint around them, single bright spots on glass do not.
  const calm = blurred(paint, width, height, Math.max(width, height) / 300)
  return calm.map((value, at) => smoothStep(value, 0.3, 0.6) * mask[at]!)
}

/** A thing's own colour is seen along its outline: the coffee in a cup is none. */
function isOnOutline(paint: Values, thing: Values, { width, height }: Picture): boolean {
  const inner = blurred(thing, width, height, Math.max(width, height) / 150)
  const rim = paint.filter((_, at) => thing[at]! > 0.9 && inner[at]! < 0.9)
  return sumOf(rim) >= rim.length * leastRim
}

/** All that lies between the ends of a part, across and down: milk on coffee belongs to it. */
function spannedBy(part: Values, { width, height }: Picture): Values {
  const inside = Uint8Array.from(part, (value) => (value > 0.5 ? 1 : 0))
  const [largest] = piecesOf(inside, width, height).sort((one, other) => other.length - one.length)
  const ends = (count: number) => Array.from({ length: count }, () => ({ from: Number.POSITIVE_INFINITY, to: -1 }))
  const [rows, columns] = [ends(height), ends(width)]
  for (const at of largest ?? []) {
    const [x, y] = [at % width, Math.floor(at / width)]
    rows[y] = { from: Math.min(rows[y]!.from, x), to: Math.max(rows[y]!.to, x) }
    columns[x] = { from: Math.min(columns[x]!.from, y), to: Math.max(columns[x]!.to, y) }
  }
  const isIn = ({ from, to }: { from: number; to: number }, place: number) => place >= from && place <= to
  const whole = part.map((_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return isIn(rows[y]!, x) && isIn(columns[x]!, y) ? 1 : 0
  })
  return blurred(whole, width, height, 1)
}

/** Windows, lamps and wheels: parts of a thing that mostly are darker than its paint, or coloured. */
async function fittingsOf(picture: Picture, thing: Values): Promise<Values> {
  const small = await smallCopy(picture)
  const { width, height, ask } = await probeOf(small)
  const coarse = (values: Values) => reducedValues(values, picture.width, picture.height, width, height)
  const body = coarse(thing)
  const light = coarse(luminanceOf(picture))
  const strength = strengthsOf(planesOf(picture).map(coarse))
  const lit = percentile(light, body, 0.8)
  /** Shade comes over a door from one side; around a window all is brighter. */
  const isSunk = (part: Values) => {
    const near = blurred(part, width, height, 1.5)
    const around = light.filter((_, at) => !part[at] && near[at]! > 0.1 && body[at]! > 0.6).sort()
    const own = light.filter((_, at) => near[at]! > 0.95).sort()
    return around.length > 8 && around[around.length >> 2]! > own[own.length >> 1]! + lit * 0.07
  }
  const isFitting = (part: Values) => {
    const places = Array.from(part.keys()).filter((at) => part[at])
    const count = (isMeant: (at: number) => boolean) => places.filter(isMeant).length / places.length
    const share = places.length / sumOf(body)
    if (share < leastPart || share > mostPart || count((at) => body[at]! > 0.5) < 0.8) return false
    return count((at) => light[at]! < lit * shaded || strength[at]! > 0.42) > mostlyOther || isSunk(part)
  }
  const columns = Array.from(body.keys()).flatMap((at) => (body[at]! > 0.6 ? at % width : []))
  const across =
    columns.reduce((most, x) => Math.max(most, x), 0) - columns.reduce((least, x) => Math.min(least, x), width)
  const step = Math.max(3, Math.round(across * tapDistance))
  const found = new Float32Array(body.length)
  for (let y = step >> 1; y < height; y += step)
    for (let x = step >> 1; x < width; x += step) {
      const tapped = y * width + x
      if (body[tapped]! < 0.6 || found[tapped]) continue
      // The likeliest reading alone: the others are ragged, or hold paint as well.
      const place = { x: (x * small.width) / width, y: (y * small.height) / height, inside: true }
      const [reading] = await ask([place])
      const part = reading!.map((value) => (value > 0 ? 1 : 0))
      if (isFitting(part)) for (let at = 0; at < found.length; at++) if (part[at]) found[at] = 1
    }
  return fitted(picture, found, width, height)
}

/** The value that this share of a shape stays below. */
function percentile(values: Values, shape: Values, share: number): number {
  const inside = values.filter((_, at) => shape[at]! > 0.8).sort()
  return inside[Math.floor(inside.length * share)] ?? 1
}

/** From grey to a pure colour. */
const strengthOf = (colour: Colour): number => {
  const most = Math.max(...colour)
  return (most - Math.min(...colour)) / (most + 0.08)
}
const strengthsOf = ([red, green, blue]: Values[]): Values =>
  red!.map((value, at) => strengthOf([value, green![at]!, blue![at]!]))

function hueOf([red, green, blue]: Colour): number {
  const hue = Math.atan2(Math.sqrt(3) * (green - blue), 2 * red - green - blue) / (2 * Math.PI)
  return (hue + 1) % 1
}
