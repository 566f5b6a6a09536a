import { type CoarseMask, coarsePart } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import { boxOf, unlikeGround, within } from '@/engine/vision/subject/shape'
import { planesOf, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { filledHoles } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Place } from '@/engine/vision/trained/shapes'
import { answerSizeOf, answersTo, pieceUnder, seen, worthOf } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { clamp, sumOf } from '@/platform/numbers'

/** So much around a subject is looked at, in shares of its longer side: room for legs, handles and feet. */
const room = 0.15
/** A closer look needs no more pixels than this on its longer side. */
const lookedSide = 1024
/** Half believed is what lies between these shares; an edge is no wider than this, in places of an answer. */
const [ground, subject, edge] = [0.06, 0.94, 3]
/** So often is asked what a doubtful place belongs to, and so much around it is settled by that. */
const [mostTaps, settled] = [14, 5]
/** Before that so many places of the subject itself are asked for, so far apart in shares of its size. */
const [sureTaps, apart] = [3, 0.35]
const leastDeep = 0.75
/** Ground differs from the ground around it by so much, and a colour that differs more tells so much. */
const [usual, telling] = [0.15, 15]
/** So much more an answer claims that is sure of itself. */
const trusted = 8
/** From such a claim on a place surely belongs to a part. */
const leastSure = 2
/** So far around hair its own colours tell more, in places of an answer. */
const hairRoom = 10
/** What is held has between these shares of whoever holds it, and is claimed so surely. */
const [leastCarried, mostCarried, surely] = [0.01, 0.4, 10]
/** A part is told surely, is believed in by so much, and holds hardly any ground. */
const [leastWorth, leastBelieved, mostGround] = [0.6, 0.42, 0.12]
/** What only the finder of people sees has so much of its outline in common with the subject: a stranger behind has less. */
const leastJoined = 0.35

interface Known {
  /** Where somebody is, in the size of the shape. */
  bodies?: Float32Array | null
  hair?: CoarseMask | null
  /** Places right before fingers, in pixels of the picture: what lies there is held. */
  held?: readonly Place[]
}

interface Part {
  values: Float32Array
  piece: Uint8Array
}

/**
 * The shape with its parts as wholes: a black seat before a dark floor, or a top between arm and back, of which the network saw
 * a haze or nothing. Each is asked for by a tap and then belongs to the subject from edge to edge.
 * `sure` tells which places of the shape belong to a part that was found so.
 */
export async function withWholeParts(
  picture: Pixels,
  shape: CoarseMask,
  sessions: Sessions,
  { bodies, hair, held = [] }: Known,
): Promise<{ shape: CoarseMask; sure?: Float32Array }> {
  const box = boxOf(shape, 0.3)
  if (!box) return { shape }
  const beside = room * Math.max(box.width, box.height)
  const part = within(picture, box, picture.width / shape.width, beside, beside)
  const zoom = Math.min(1, lookedSide / Math.max(part.width, part.height))
  const look = await seen(
    resized(picture, Math.round(part.width * zoom), Math.round(part.height * zoom), part),
    sessions,
  )
  const { width, height } = answerSizeOf(look)
  const shown = coarsePart(shape, picture, part, width, height)
  const seenBodies = bodies && coarsePart({ ...shape, data: bodies }, picture, part, width, height)
  const believed = seenBodies ? shown.map((value, at) => Math.max(value, seenBodies[at]!)) : shown
  const locks = hair && windowMeans(coarsePart(hair, picture, part, width, height), width, height, hairRoom)
  const claims = new Float32Array(shown.length)
  const readingsAt = async (...places: number[]): Promise<Part[]> => {
    const points = places.map((place) => ({
      x: (((place % width) + 0.5) * look.width) / width,
      y: ((Math.floor(place / width) + 0.5) * look.height) / height,
      inside: true,
    }))
    const answers = await answersTo(look, points, sessions)
    // The first answer is for questions of several points; the others go from a part to the whole thing.
    return (points.length > 1 ? answers : answers.slice(1))
      .filter((reading) => worthOf(reading) > leastWorth)
      .map((reading) => {
        const trust = (worthOf(reading) - leastWorth) * trusted
        return { values: reading.values.map((value) => value + trust), piece: pieceUnder(reading, look, points) }
      })
  }
  const askAt = async (...places: number[]): Promise<Part[]> => {
    const found = (await readingsAt(...places)).filter(({ piece }) => belongs(piece, believed, shown, width, height))
    for (const { values, piece } of found)
      for (let at = 0; at < claims.length; at++) if (piece[at]) claims[at] = Math.max(claims[at]!, values[at]!)
    return found
  }
  // What is known already leads to shoes and legs that nobody saw.
  const sure = believed.map((value) => (value > subject ? 1 : 0))
  const size = Math.sqrt(sumOf(sure))
  const known: number[] = []
  while (known.length < sureTaps) {
    const place = deepestIn(sure, width, height, size * 0.06)
    if (place === undefined) break
    known.push(place)
    clear(sure, width, place, size * apart)
  }
  for (let count = 1; count <= known.length; count++) await askAt(...known.slice(0, count))
  const open = believed.map((value, at) => ((value > ground && value < subject) || value - shown[at]! > 0.5 ? 1 : 0))
  for (let tap = 0; tap < mostTaps; tap++) {
    const place = deepestIn(open, width, height, edge)
    if (place === undefined) break
    const found = await askAt(place)
    for (const { piece } of found) for (let at = 0; at < open.length; at++) if (piece[at]) open[at] = 0
    clear(open, width, place, settled)
  }
  const empty = windowMeans(
    believed.map((value) => (value < 0.5 ? 1 : 0)),
    width,
    height,
    hairRoom,
  )
  // The answers fill the loop of a lace, of which the network knows.
  const inside = Uint8Array.from(believed, (value) => (value > 0.5 ? 1 : 0))
  const closed = filledHoles(inside, width, height, inside.length)
  for (let at = 0; at < claims.length; at++) {
    const isLoop = closed[at]! > inside[at]! && believed[at]! < 0.3
    // Around hair the wall is seen between the strands.
    if (isLoop || (locks && locks[at]! > 0.03 && empty[at]! > 0.02)) claims[at] = 0
  }
  for (const { x, y } of held) {
    const [column, row] = [((x - part.x) * width) / part.width, ((y - part.y) * height) / part.height].map(Math.floor)
    const place = row! * width + column!
    if (column! < 0 || column! >= width || row! < 0 || row! >= height || believed[place]! > 0.5) continue
    const things = (await readingsAt(place)).filter(({ piece }) => isCarried(piece, shown, width, height))
    for (const { piece } of things) for (let at = 0; at < claims.length; at++) if (piece[at]) claims[at] = surely
  }
  const colours = planesOf(resized(picture, width, height, part))
  const strange = unlikeGround({ width, height, data: shown }, believed, colours)
  const place = (values: Float32Array) => placed(shape, picture, part, values, { width, height })
  const more = place(missingOf(claims, believed, shown, strange, width, height))
  return {
    shape: { ...shape, data: shape.data.map((value, at) => Math.max(value, more[at]!)) },
    sure: place(claims.map((claim) => (claim > leastSure ? 1 : 0))),
  }
}

/** The place that lies deepest in a shape, when that is no edge. */
function deepestIn(shape: Float32Array, width: number, height: number, reach: number): number | undefined {
  const deep = windowMeans(shape, width, height, Math.max(1, Math.round(reach)))
  const place = deep.reduce((most, value, at) => (value > deep[most]! ? at : most), 0)
  return deep[place]! < leastDeep ? undefined : place
}

function clear(shape: Float32Array, width: number, place: number, reach: number): void {
  const [x, y] = [place % width, Math.floor(place / width)]
  for (let at = 0; at < shape.length; at++)
    if (Math.hypot((at % width) - x, Math.floor(at / width) - y) <= reach) shape[at] = 0
}

/** What somebody holds is smaller than they are, and ends in the photo, unlike a table or a wall behind a hand. */
function isCarried(piece: Uint8Array, shown: Float32Array, width: number, height: number): boolean {
  const area = sumOf(piece)
  const isLast = (at: number) =>
    at % width === 0 || at % width === width - 1 || at < width || at >= width * (height - 1)
  const cut = piece.reduce((sum, value, at) => sum + (value && isLast(at) ? 1 : 0), 0)
  const share = area / sumOf(shown)
  return share > leastCarried && share < mostCarried && cut < 0.1 * Math.sqrt(area)
}

function belongs(
  piece: Uint8Array,
  believed: Float32Array,
  shown: Float32Array,
  width: number,
  height: number,
): boolean {
  let [area, belief, own, empty, rim, joined] = [0, 0, 0, 0, 0, 0]
  for (let at = 0; at < piece.length; at++) {
    if (!piece[at]) continue
    area++
    belief += believed[at]!
    own += shown[at]!
    if (believed[at]! < ground) empty++
    const [x, y] = [at % width, Math.floor(at / width)]
    if (x < edge || y < edge || x >= width - edge || y >= height - edge) continue
    const around = [at - edge, at + edge, at - edge * width, at + edge * width].filter((near) => !piece[near])
    if (!around.length) continue
    rim++
    if (around.some((near) => shown[near]! > 0.5)) joined++
  }
  const isBelieved = belief > leastBelieved * area && empty < mostGround * area
  return isBelieved && (own > leastBelieved * area || joined > leastJoined * rim)
}

/** What a shape lacks of its parts, without what is only an edge: there the colours tell more. */
function missingOf(
  claims: Float32Array,
  believed: Float32Array,
  shown: Float32Array,
  strange: Float32Array,
  width: number,
  height: number,
): Float32Array {
  // Before dark ground a part runs out into it: what nobody else believes in has to be claimed surely, or look unlike the ground.
  const odds = (share: number) => Math.log(clamp(share, 0.01, 0.99) / clamp(1 - share, 0.01, 0.99))
  const missing = claims.map((claim, at) =>
    claim > 0 &&
    claim + odds(believed[at]!) + clamp((strange[at]! - usual) * telling, -2, 3) > 0 &&
    shown[at]! < subject
      ? 1
      : 0,
  )
  const thick = windowMeans(missing, width, height, 1).map((value) => (value > 0.7 ? 1 : 0))
  const near = windowMeans(thick, width, height, 2)
  return missing.map((value, at) => (near[at]! > 0 ? value : 0))
}

/** Values of a part of the picture in the places of a shape. */
function placed(
  { width, height }: CoarseMask,
  picture: Pixels,
  part: Box,
  values: Float32Array,
  size: { width: number; height: number },
): Float32Array {
  const scale = width / picture.width
  const [left, top] = [Math.round(part.x * scale), Math.round(part.y * scale)]
  const across = Math.min(width - left, Math.round(part.width * scale))
  const down = Math.min(height - top, Math.round(part.height * scale))
  const fine = stretched(values, size.width, size.height, across, down)
  const all = new Float32Array(width * height)
  for (let y = 0; y < down; y++) all.set(fine.subarray(y * across, (y + 1) * across), (top + y) * width + left)
  return all
}
