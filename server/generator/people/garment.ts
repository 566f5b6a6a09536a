import type { Study, Wearer } from '@server/generator/faces/study'
import { fitted, type Probe, probeOf } from '@server/generator/models/photos'
import { clothDistance, type Worn, wornBy } from '@server/generator/people/worn'
import { type Colour, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, reducedValues } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

/** Colours no further apart are the same cloth in another light. */
const sameCloth = 0.3
/** A cloth of so many colours has no one colour that others could differ from. */
const motley = 0.35
/** Below so many sizes of the face trousers begin. */
const hip = 3.3

/** Which of several clothes is meant: the one most like a colour, what is worn on top, or what is seen below that. */
export interface Meant {
  colour?: Colour
  layer?: 'outer' | 'inner'
}

/** Several changes to one photo ask for the same clothes. */
const known = new WeakMap<Values, Promise<Worn>>()

/**
 * What one person wears on the upper body, without other clothes over or under it. Of several clothes it is the
 * largest one, unless another is meant.
 */
export async function garmentOf(study: Study, face: Wearer, person: Values, meant: Meant = {}): Promise<Values | null> {
  let all = known.get(person)
  if (!all) {
    all = wornBy(study, face, person)
    known.set(person, all)
  }
  const worn = await all
  const { area, mask } = worn
  if (mask.reduce((sum, value) => sum + value, 0) < face.size ** 2 * 0.03) return null
  const shape = await garmentAmong(worn, study, face, meant)
  const whole = new Float32Array(study.picture.red.length)
  for (let from = 0; from < mask.length; from++) {
    const at = (Math.floor(from / area.width) + area.y) * study.picture.width + (from % area.width) + area.x
    whole[at] = mask[from]! * (shape ? shape[from]! : 1)
  }
  return whole
}

/** The clothes on a coarse grid. */
interface Grid {
  width: number
  height: number
  inside: Uint8Array
  colourAt(at: number): Colour
  /** How far a place lies below the chin, beside it, and from the middle of the chest, in sizes of the face. */
  down(at: number): number
  aside(at: number): number
  away(at: number): number
}

interface Piece {
  inside: Uint8Array
  size: number
  colour: Colour
  /** How far its colours lie from their mean. */
  variety: number
  down: number
  aside: number
  weight: number
}

/** One garment's share of each place of the area; `null` when there is only one. */
async function garmentAmong(
  { area, picture, mask }: Worn,
  _study: Study,
  face: Wearer,
  meant: Meant = {},
): Promise<Values | null> {
  const scale = Math.min(1, 256 / Math.max(area.width, area.height))
  const [width, height] = [Math.max(1, Math.round(area.width * scale)), Math.max(1, Math.round(area.height * scale))]
  const coarse = (values: Values) => reducedValues(values, area.width, area.height, width, height)
  const [red, green, blue] = planesOf(picture).map(coarse) as [Values, Values, Values]
  const share = coarse(mask)
  const inside = Uint8Array.from(share, (value) => (value > 0.6 ? 1 : 0))
  const chin = face.chin
  const from = (at: number) => {
    const [x, y] = [(at % width) / scale + area.x - chin.x, Math.floor(at / width) / scale + area.y - chin.y]
    return [x / face.size, y / face.size] as const
  }
  const grid: Grid = {
    ...{ width, height, inside },
    colourAt: (at) => [red[at]!, green[at]!, blue[at]!],
    down: (at) => from(at)[1],
    aside: (at) => Math.abs(from(at)[0]),
    away: (at) => Math.hypot(from(at)[0], from(at)[1] - 0.9),
  }
  if (
    !meant.colour &&
    isOneCloth(grid, softColours([red, green, blue], share, width, height, face.size * scale * 0.16))
  )
    return null
  const probe = await probeOf(picture)
  const middle = { x: face.centre.x - area.x, y: face.centre.y - area.y, inside: false }
  const pieces = await piecesOf(grid, probe, middle, scale, face.size * scale)
  if (pieces.length < 2) return null
  const main = mainOf(pieces, meant)
  const garment = Float32Array.from(main.inside)
  const others = new Set(pieces.filter((piece) => piece !== main))
  for (let isGrowing = true; isGrowing; ) {
    const near = blurred(garment, width, height, face.size * scale * 0.15)
    const next = [...others].filter((piece) => belongs(piece, main, near, sizeOf(pieces)))
    for (const piece of next) {
      others.delete(piece)
      for (let at = 0; at < garment.length; at++) garment[at]! += piece.inside[at]!
    }
    isGrowing = next.length > 0
  }
  // Beyond the clothes' edge the garment beside it goes on, so that the edge stays the photo's own.
  const all = blurred(Float32Array.from(inside), width, height, 2)
  const own = blurred(garment, width, height, 2)
  const shape = garment.map((value, at) => (inside[at] ? value : own[at]! > all[at]! * 0.5 ? 1 : 0))
  return fitted(picture, blurred(shape, width, height, 0.7), width, height)
}

/** Prints and stripes seen from afar: one colour again. */
function softColours(planes: Values[], share: Values, width: number, height: number, spread: number) {
  const weight = blurred(share, width, height, spread)
  const soft = planes.map((plane) =>
    blurred(
      combine(plane, share, (value, own) => value * own),
      width,
      height,
      spread,
    ),
  )
  return (at: number) => soft.map((plane) => plane[at]! / (weight[at]! + 0.001)) as unknown as Colour
}

/** A shirt in one colour needs no closer look; where trousers may begin, one colour tells nothing. */
function isOneCloth({ inside, down }: Grid, colourAt: Grid['colourAt']): boolean {
  const places: number[] = []
  for (let at = 0; at < inside.length; at++) if (inside[at]) places.push(at)
  const some = places.filter((_, index) => index % Math.ceil(places.length / 400) === 0)
  if (some.filter((at) => down(at) > hip).length > some.length * 0.04) return false
  const colours = some.map(colourAt)
  const alike = colours.map((one) => colours.filter((other) => clothDistance(one, other) < sameCloth * 0.75).length)
  return Math.max(...alike) > colours.length * 0.95
}

/** Taps the clothes from the chest outwards, until every place belongs to something. */
async function piecesOf(
  grid: Grid,
  probe: Probe,
  face: { x: number; y: number; inside: boolean },
  scale: number,
  unit: number,
): Promise<Piece[]> {
  const { width, inside } = grid
  const covered = new Uint8Array(inside.length)
  const step = Math.max(3, Math.round(unit * 0.25))
  const deep = blurred(Float32Array.from(inside), width, grid.height, Math.max(1, unit * 0.05))
  const taps = [...inside.keys()]
    .filter((at) => deep[at]! > 0.9 && (at % width) % step === step >> 1 && Math.floor(at / width) % step === step >> 1)
    .sort((one, other) => grid.away(one) - grid.away(other))
  const pieces: Piece[] = []
  for (const tap of taps) {
    if (pieces.length >= mostPieces) break
    if (covered[tap]) continue
    const [x, y] = [(tap % width) / scale, Math.floor(tap / width) / scale]
    const readings = await probe.ask([{ x, y, inside: true }, face])
    const found = readings.flatMap((values) => {
      let [all, own] = [0, 0]
      for (let at = 0; at < values.length; at++) {
        if (values[at]! <= 0) continue
        all++
        if (inside[at] && !covered[at]) own++
      }
      // The person with arms and head is a good reading, too, but not of clothes.
      return values[tap]! > 0 && own > all * 0.65 ? values : []
    })
    const [reading] = found
    covered[tap] = 1
    if (!reading) continue
    const own = inside.map((value, at) => (value && reading[at]! > 0 && (!covered[at] || at === tap) ? 1 : 0))
    for (let at = 0; at < own.length; at++) covered[at]! |= own[at]!
    pieces.push(judged(grid, own))
  }
  if (!pieces.length) return []
  // What no reading held goes with the clothes of its colour.
  const grown = pieces.map((piece) => piece.inside.slice())
  for (let at = 0; at < inside.length; at++) {
    if (!inside[at] || pieces.some((piece) => piece.inside[at])) continue
    const away = pieces.map((piece) => clothDistance(piece.colour, grid.colourAt(at)))
    grown[away.indexOf(Math.min(...away))]![at] = 1
  }
  return grown.map((piece) => judged(grid, piece))
}

const mostPieces = 8

function judged(grid: Grid, inside: Uint8Array): Piece {
  const places = [...inside.keys()].filter((at) => inside[at])
  const size = places.length
  const mean = (value: (at: number) => number) => places.reduce((sum, at) => sum + value(at), 0) / size
  const colour = [0, 1, 2].map((index) => mean((at) => grid.colourAt(at)[index]!)) as unknown as Colour
  return {
    ...{ inside, size, colour },
    variety: mean((at) => clothDistance(grid.colourAt(at), colour)),
    down: mean(grid.down),
    aside: mean(grid.aside),
    weight: size * mean((at) => smoothStep(grid.away(at), 2.2, 0.6)),
  }
}

const sizeOf = (pieces: Piece[]): number => pieces.reduce((sum, { size }) => sum + size, 0)

function mainOf(pieces: Piece[], { colour, layer }: Meant): Piece {
  const large = pieces.filter(({ size }) => size > sizeOf(pieces) * 0.08)
  const worth = (piece: Piece) =>
    colour
      ? -clothDistance(piece.colour, colour)
      : layer
        ? piece.aside * (layer === 'outer' ? 1 : -1)
        : pieces.reduce(
            (sum, other) => sum + (clothDistance(piece.colour, other.colour) < sameCloth ? other.weight : 0),
            0,
          ) +
          piece.weight * 0.2
  return large.reduce((best, piece) => (worth(piece) > worth(best) ? piece : best))
}

/** Whether a piece is of the same garment as the main one: a sleeve, a print, a collar. */
function belongs(piece: Piece, main: Piece, near: Values, total: number): boolean {
  const isLower = piece.down > hip !== main.down > hip
  const beside = near.reduce((sum, value, at) => sum + (piece.inside[at] ? value : 0), 0) / piece.size
  const isPrinted = piece.variety > motley * 0.8
  if (main.variety > motley) return isPrinted || (beside > 0.02 && (!isLower || piece.size < total * 0.08))
  if (clothDistance(piece.colour, main.colour) < sameCloth + main.variety * 0.5) return !isLower
  return piece.size < total * 0.08 && beside > 0.35
}
