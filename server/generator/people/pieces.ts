import type { Probe } from '@server/generator/models/photos'
import type { Body } from '@server/generator/people/body'
import type { Colour, Values } from '@server/generator/pixels/picture'
import { blurred, smooth } from '@server/generator/pixels/values'
import { pieceAt } from '@/engine/vision/trained/pieces'

/** One thing that the model sees on a body: a sleeve, a shirt, an arm, a lock. */
export interface Piece {
  inside: Uint8Array
  size: number
  colour: Colour
  kind: 'cloth' | 'skin' | 'hair'
  /** It lies on the chest, and whether it goes on to the neck. */
  onChest: boolean
  onNeck: boolean
  /** How far below the chin its middle is, in sizes of the face. */
  down: number
  /** Its size, counted less the further it is from the chest. */
  weight: number
  /** Shares of it that look like skin, in the light or also in the shade. */
  bare: number
  shady: number
}

/** Prints can be taken apart for ever; this many pieces hold all that is large. */
const mostPieces = 18

/** Takes a body apart, from the chest outwards, until everything on it belongs to something. */
export async function piecesOf(body: Body, probe: Probe, face: { x: number; y: number }): Promise<Piece[]> {
  const { width, height, unit, scale, open } = body
  const covered = new Uint8Array(open.length)
  const neck = [-0.3, -0.15, 0, 0.15, 0.3].map((side) => body.placeAt(side, 0.12))
  const isOnNeck = (inside: Uint8Array) => neck.filter((at) => inside[at]).length > 1
  const step = Math.max(3, Math.round(unit * 0.2))
  const pieces: Piece[] = []
  for (const tap of tapsOn(body, step)) {
    if (pieces.length >= mostPieces) break
    if (covered[tap]) continue
    covered[tap] = 1
    const [x, y] = [tap % width, Math.floor(tap / width)]
    const readings = await probe.ask([
      { x: x / scale, y: y / scale, inside: true },
      { ...face, inside: false },
    ])
    const fitting = readings.flatMap((values) => {
      const inside = insideOf(body, covered, tap, blurred(values, width, height, 0.8))
      return inside ? { inside, size: inside.reduce((sum, value) => sum + value, 0) } : []
    })
    const [first] = fitting
    if (!first || first.size < step * step * 0.5) continue
    // The whole body is a good reading, too, but then its clothes are a better one.
    const clothes = isOnNeck(first.inside)
      ? fitting.find(({ inside, size }) => !isOnNeck(inside) && size > first.size * 0.3)
      : first
    const piece = pieceAt((clothes ?? first).inside, width, height, [{ x, y }])
    for (let at = 0; at < covered.length; at++) covered[at]! |= piece[at]!
    pieces.push(judged(body, piece, isOnNeck(piece)))
  }
  return pieces
}

function tapsOn({ open, width, from }: Body, step: number): number[] {
  const taps: { at: number; away: number }[] = []
  for (const [at, isOpen] of open.entries()) {
    if (!isOpen || (at % width) % step !== step >> 1 || Math.floor(at / width) % step !== step >> 1) continue
    const { side, down } = from(at)
    taps.push({ at, away: Math.hypot(side, down - 0.9) })
  }
  return taps.sort((one, other) => one.away - other.away).map(({ at }) => at)
}

/** What a reading adds to the body, unless it is about the head or the room. */
function insideOf(
  { open, head, width }: Body,
  covered: Uint8Array,
  tap: number,
  values: Values,
): Uint8Array | undefined {
  const inside = new Uint8Array(width * (values.length / width))
  let [all, own, onHead] = [0, 0, 0]
  for (let at = 0; at < values.length; at++) {
    if (values[at]! <= 0) continue
    all++
    if (head[at]) onHead++
    if (open[at] && (!covered[at] || at === tap)) own += inside[at] = 1
  }
  return inside[tap] && onHead < all * 0.15 && own > all * 0.45 ? inside : undefined
}

function judged(body: Body, inside: Uint8Array, onNeck: boolean): Piece {
  const { unit, hairy, skinAway, bareAway } = body
  const colour: [number, number, number] = [0, 0, 0]
  let [size, down, aside, front, locks, bare, shady, weight] = [0, 0, 0, 0, 0, 0, 0, 0]
  for (let at = 0; at < inside.length; at++) {
    if (!inside[at]) continue
    const where = body.from(at)
    size++
    down += where.down
    aside += Math.abs(where.side)
    if (Math.abs(where.side) < 0.4 && where.down > 0.7 && where.down < 2) front++
    if (skinAway[at]! < 0.16) bare++
    if (bareAway[at]! < 0.16) shady++
    locks += hairy[at]!
    weight += smooth(1.7, 0.5, Math.hypot(where.side * 0.8, where.down - 1.1))
    for (const [index, value] of body.colourAt(at).entries()) colour[index]! += value
  }
  for (const index of [0, 1, 2]) colour[index]! /= size
  const onChest = front > unit * unit * 0.15
  const away = body.apart(colour, body.hairColour)
  // Locks hang beside the neck; over the chest they only count when the hair's own mask holds them.
  const isBeside = !onChest || onNeck
  const isLock =
    isBeside && (locks > size * 0.3 ? aside < size * 1.8 && away < 0.24 : aside < size * 0.75 && away < 0.18)
  const isHair =
    body.hasLongHair && (isLock || (locks > size * 0.6 && away < 0.26) || (locks > size * 0.25 && away < 0.12))
  const isSkin = onNeck ? bare > size * 0.6 && body.toSkin(colour) < 0.2 : bare > size * 0.5
  return {
    ...{ inside, size, colour, onChest, onNeck, weight },
    kind: isHair ? 'hair' : isSkin ? 'skin' : 'cloth',
    down: down / size,
    bare: bare / size,
    shady: shady / size,
  }
}
