import { type CoarseMask, coarsePart } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import { boxOf, within } from '@/engine/vision/subject/shape'
import { stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { filledHoles, piecesOn } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import { type Answer, answersTo, seen, type TapPoint, worthOf } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** So much around a thing is looked at, in shares of its longer side: room for legs, handles and feet. */
const room = 0.25
/** A closer look needs no more pixels than this on its longer side. */
const lookedSide = 1024
/** The thing is given back in at least this size, else its legs are lost in it; the picture never in more than the second. */
const [thingSide, pictureSide] = [420, 1600]
/** So many taps on the thing, so far apart in shares of its size. */
const [mostTaps, apart] = [5, 0.35]
/** Only answers count that mean the same thing, and that are sure of themselves. */
const [sameThing, sureOfIt] = [0.75, 0.6]
/** Where no answer sees more of it than this there is ground. */
const surelyGround = 0.15
/** What is added one answer has to believe in, and the others at least so much on the average. */
const mostlySeen = 0.3

/**
 * The shape of a thing with what only a closer look shows of it: thin legs, a handlebar, an arm of its own colour on the
 * wall. Where the closer look is sure of the ground, the ground goes.
 */
export async function seenCloser(picture: Pixels, shape: CoarseMask, sessions: Sessions): Promise<CoarseMask> {
  const box = boxOf(shape, 0.5)
  if (!box) return shape
  const scale = picture.width / shape.width
  const beside = room * Math.max(box.width, box.height)
  const part = within(picture, box, scale, beside, beside)
  const zoom = Math.min(1, lookedSide / Math.max(part.width, part.height))
  const [width, height] = [Math.round(part.width * zoom), Math.round(part.height * zoom)]
  const look = await seen(resized(picture, width, height, part), sessions)
  const known = coarsePart(shape, picture, part, width, height)
  const taps = tapsOn(known, width, height)
  if (!taps.length) return shape
  const inLook: Box = {
    x: (box.x * scale - part.x) * zoom,
    y: (box.y * scale - part.y) * zoom,
    width: box.width * scale * zoom,
    height: box.height * scale * zoom,
  }
  const answers = (
    await Promise.all([
      answersTo(look, taps, sessions),
      answersTo(look, taps, sessions, inLook),
      answersTo(look, [], sessions, inLook),
    ])
  ).flat()
  const small = stretched(known, width, height, answers[0]!.width, answers[0]!.height)
  const same = answers.filter((answer) => worthOf(answer) > sureOfIt && overlap(answer, small) > sameThing)
  if (same.length < 2) return shape
  const shares = same.map(({ values }) => values.map((value) => 1 / (1 + Math.exp(-2 * value))))
  const mean = small.map((_, at) => sumOf(shares.map((share) => share[at]!)) / shares.length)
  const most = small.map((_, at) => Math.max(...shares.map((share) => share[at]!)))
  const { width: across, height: down } = answers[0]!
  const inside = Uint8Array.from(small, (value) => (value > 0.5 ? 1 : 0))
  // The tap model fills the loop of a lace; the first shape knows such holes.
  const closed = filledHoles(inside, across, down, inside.length)
  const more = Uint8Array.from(most, (value, at) =>
    inside[at] || (!closed[at] && value > 0.5 && mean[at]! > mostlySeen) ? 1 : 0,
  )
  const joined = piecesOn(more, inside, across, down)
  const told = (value: number, at: number) => {
    if (inside[at]) return most[at]! < surelyGround ? Math.min(value, 0.5) : value
    // Where the answers differ, the colours decide.
    return joined[at] ? Math.max(value, 0.3 + 0.7 * mean[at]!) : value
  }
  return changed(picture, shape, part, told, { width: across, height: down })
}

/** The shape with what was told of a part of it, in a size that holds thin things. */
function changed(
  picture: Pixels,
  shape: CoarseMask,
  part: Box,
  told: (value: number, at: number) => number,
  size: { width: number; height: number },
): CoarseMask {
  const finer = Math.min(
    pictureSide / Math.max(picture.width, picture.height),
    Math.max(shape.width / picture.width, thingSide / Math.max(part.width, part.height)),
  )
  const [width, height] = [picture.width, picture.height].map((side) => Math.round(side * finer)) as [number, number]
  const data = stretched(shape.data, shape.width, shape.height, width, height)
  const [left, top] = [Math.round(part.x * finer), Math.round(part.y * finer)]
  const [across, down] = [
    Math.min(width - left, Math.round(part.width * finer)),
    Math.min(height - top, Math.round(part.height * finer)),
  ]
  const small = new Float32Array(size.width * size.height)
  const inPart = new Float32Array(across * down)
  for (let y = 0; y < down; y++)
    inPart.set(data.subarray((top + y) * width + left, (top + y) * width + left + across), y * across)
  const reduced = stretched(inPart, across, down, size.width, size.height)
  for (let at = 0; at < small.length; at++) small[at] = told(reduced[at]!, at) - reduced[at]!
  const change = stretched(small, size.width, size.height, across, down)
  for (let y = 0; y < down; y++)
    for (let x = 0; x < across; x++) {
      const at = (top + y) * width + left + x
      data[at] = Math.min(1, Math.max(0, data[at]! + change[y * across + x]!))
    }
  return { width, height, data }
}

/** Places deep inside of a shape, far from each other. */
function tapsOn(shape: Float32Array, width: number, height: number): TapPoint[] {
  const size = Math.sqrt(shape.reduce((sum, value) => sum + (value > 0.5 ? 1 : 0), 0))
  const deep = windowMeans(shape, width, height, Math.max(1, Math.round(size * 0.06)))
  return deepest(deep, width, { apart: apart * size, most: mostTaps })
}

/** The places that lie deepest inside, so far `apart` from each other. `deep` is changed by the search. */
export function deepest(deep: Float32Array, width: number, limits: { apart: number; most: number }): TapPoint[] {
  const taps: TapPoint[] = []
  while (taps.length < limits.most) {
    const best = deep.reduce((most, value, at) => (value > deep[most]! ? at : most), 0)
    if (deep[best]! < 0.9) break
    const [x, y] = [best % width, Math.floor(best / width)]
    taps.push({ x, y, inside: true })
    for (let at = 0; at < deep.length; at++)
      if (Math.hypot((at % width) - x, Math.floor(at / width) - y) < limits.apart) deep[at] = 0
  }
  return taps
}

/** How much an answer and a shape share of what either covers. */
function overlap({ values }: Answer, shape: Float32Array): number {
  let [both, either] = [0, 0]
  for (const [at, value] of values.entries()) {
    const inside = value > 0 ? 1 : 0
    both += Math.min(inside, shape[at]!)
    either += Math.max(inside, shape[at]!)
  }
  return either ? both / either : 0
}
