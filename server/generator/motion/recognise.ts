import { type Colours, colourEvidence, coloursOf } from '@server/generator/motion/colours'
import type { Lights } from '@server/generator/motion/flow'
import { type Claim, claimSide, claimsOn, type Glance, glancesAt } from '@server/generator/motion/glances'
import { type Looks, likenessIn, looksIn } from '@server/generator/motion/memory'
import {
  type Coarse,
  extentOf,
  lightsIn,
  type StripFrame,
  smallSide,
  squareAround,
  sureness,
} from '@server/generator/motion/strip'
import { reduced } from '@/engine/vision/sampling'
import { reducedMask, stretched, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { filledHoles, mainPieces, piecesOf } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** What is added to a shape belongs to somebody else if it resembles the subject less than this, in shares of the rest. */
const mostStrange = 0.7
/** Likeness that tells subject and surroundings apart by less than this hardly counts. */
const leastTelling = 0.08
/** The model's view of the mark is taken if it agrees with it so well. */
const leastAgreed = 0.85

/** What was marked on one frame, and what that frame teaches about it. */
export interface Marked {
  mask: Coarse
  small: Pixels
  lights: Lights
  looks: Looks[]
  colours: Colours
  /** How much the subject resembles itself and not its surroundings, as a mean over its cells. */
  usual: number
}

/** What has been seen since. */
export interface Recent {
  looks: Looks[]
  /** How large the subject usually is, in pixels of a small frame. */
  area: number
}

/** Studies a marked frame. `mask` has one byte for each of its pixels. */
export async function marked(full: Pixels, mask: Uint8ClampedArray, sessions: Sessions): Promise<Marked> {
  const small = reduced(full, smallSide)
  const shares = reducedMask(mask, full.width, wholeOf(full), small.width, small.height)
  const rough = shares.map((share) => clamp((share - 0.5) * 20, -sureness, sureness))
  const own = await seenCloser(full, small, rough, sessions)
  return { mask: own, small, lights: lightsIn(small), ...(await lessonsOf(full, small, own, sessions)) }
}

/** The mark as the model sees it from near: all other frames lean on it. */
async function seenCloser(full: Pixels, small: Pixels, mask: Coarse, sessions: Sessions): Promise<Coarse> {
  const square = squareAround(mask, small, full, 0)
  const [glance] = await glancesAt([{ picture: full, square }], 1, sessions)
  const side = claimSide(glance!)
  const unit = square.size / side
  const shape = toTile(mask, glance!, small, full)
  let best: Claim | undefined
  for (let look = 0; look < 2; look++) {
    const before: Float32Array = best?.values ?? shape
    const { left, top, right, bottom, area } = extentOf(before, side)
    if (!area) return mask
    const claims = await claimsOn(
      glance!,
      {
        points: [{ ...placeIn(glance!, deepestOf(before, side, area)), inside: true }],
        box: {
          x: square.x + (left - 2) * unit,
          y: square.y + (top - 2) * unit,
          width: (right - left + 4) * unit,
          height: (bottom - top + 4) * unit,
        },
        before,
      },
      sessions,
    )
    const worths = claims.map((claim) => claim.quality * agreement(claim.values, shape))
    if (Math.max(...worths) < leastAgreed) return mask
    best = claims[worths.indexOf(Math.max(...worths))]!
  }
  const fine = best!.values.map((value) => clamp(value, -sureness, sureness))
  return fromTile(fine, glance!, small, full)
}

/** The marked frame is studied in several sizes, since the subject may come nearer or be looked for everywhere. */
async function lessonsOf(full: Pixels, small: Pixels, mask: Coarse, sessions: Sessions) {
  const near = squareAround(mask, small, full, 2)
  const whole = { x: 0, y: 0, size: Math.max(full.width, full.height) }
  const size = Math.min(whole.size, near.size * 2.2)
  const placed = (start: number, side: number) => clamp(start + (near.size - size) / 2, 0, Math.max(0, side - size))
  const wider = { x: placed(near.x, full.width), y: placed(near.y, full.height), size }
  const glances = await glancesAt(
    [near, wider, whole].map((square) => ({ picture: full, square })),
    2,
    sessions,
  )
  const shapes = glances.map((glance) => toTile(mask, glance, small, full))
  const looks = glances.map((glance, index) => looksIn(glance, shapes[index]!, [90, 50, 40][index]!))
  const { first, side } = likenessIn(glances[0]!, looks.slice(1))
  return {
    looks,
    colours: coloursOf(full, wider, shapes[1]!, claimSide(glances[1]!)),
    usual: meanInside(spread(first, side, claimSide(glances[0]!)), shapes[0]!),
  }
}

/** Finds the subject in one look. `expected` is where movement has carried it. */
export async function recognised(
  glance: Glance,
  { full, small }: StripFrame,
  expected: Coarse,
  memory: Marked,
  recent: Recent,
  sessions: Sessions,
): Promise<Coarse> {
  const picture = full!
  const { square } = glance
  const side = claimSide(glance)
  /** One value of an answer covers so many pixels of a small frame along each side. */
  const cell = (square.size / side) * (small.width / picture.width)
  const alike = likenessIn(glance, memory.looks, recent.looks)
  const likeness = spread(alike.all, alike.side, side)
  const colours = colourEvidence(memory.colours, picture, square, side)
  const moved = toTile(expected, glance, small, picture)
  const isLost = extentOf(moved, side).area < 12
  const isFar = isLost ? [] : farFrom(moved, side)
  // Where the subject hardly differs from things around it, its look says little.
  const usual = Math.max(leastTelling, memory.usual)
  const resembles = likeness.map((value, at) => 1.6 * clamp(value / usual, -1.5, 1.5) + 0.6 * colours[at]!)
  // Movement, look and colour together say where it should be.
  const prior = moved.map((value, at) => {
    if (isLost) return resembles[at]! - 1.2
    // A likeness alone doesn't make a neighbour a part of the subject.
    const like = value > 0 ? resembles[at]! : Math.min(1.2, resembles[at]!)
    return 0.45 * clamp(value, -4, 4) - (isFar[at] ? 4 : 0) + like
  })
  const likely = isLost ? likeliestPiece(shapeOf(prior, side), prior, side) : shapeOf(prior, side)
  let before: Float32Array = prior.map((value, at) => (likely[at] ? Math.max(0.1, value) : Math.min(-0.1, value)))
  let isFound = false
  let stranger = -1
  for (let look = 0; look < 2; look++) {
    const { left, top, right, bottom, area } = extentOf(before, side)
    if (area < 12) break
    const unit = square.size / side
    const room = 0.03 * Math.max(right - left, bottom - top) + 0.5
    const claims = await claimsOn(
      glance,
      {
        points: [
          { ...placeIn(glance, deepestOf(before, side, area)), inside: true },
          ...(stranger < 0 ? [] : [{ ...placeIn(glance, stranger), inside: false }]),
        ],
        box: {
          x: square.x + (left - room) * unit,
          y: square.y + (top - room) * unit,
          width: (right - left + 2 * room) * unit,
          height: (bottom - top + 2 * room) * unit,
        },
        before: before.map((value) => value * 2),
      },
      sessions,
    )
    const worths = claims.map((claim) => claim.quality * agreement(claim.values, prior))
    isFound = true
    // Only what speaks clearly against the model's answer changes it: the memory is coarser than the answer.
    before = claims[worths.indexOf(Math.max(...worths))]!.values.map((value, at) => {
      const doubt = prior[at]!
      return clamp(value, -5, 5) + (doubt < -1.5 ? 2 * (doubt + 1.5) : doubt > 2 ? 2 * (doubt - 2) : 0)
    })
    const strange = isLost ? [] : strangersIn(before, moved, resembles, side, recent.area / cell ** 2)
    stranger = strange[0] ? middleOf(strange[0], side) : -1
    for (const piece of strange) for (const at of piece) before[at] = Math.min(-3, before[at]!)
  }
  const nothing = () => new Float32Array(expected.length).fill(-sureness)
  if (!isFound) return nothing()
  // Gaps under an arm are finer than the answer: there this frame's own colours decide.
  const here = colourEvidence(coloursOf(picture, square, before, side), picture, square, side, 1)
  before = before.map((value, at) => value + 1.3 * here[at]!)
  const shape = withoutStrangers(shapeOf(before, side), resembles, side, isLost)
  const values = before.map((value, at) =>
    clamp(shape[at] ? Math.max(0.5, value) : Math.min(-0.5, value), -sureness, sureness),
  )
  const [own, tint] = [meanInside(likeness, values) / usual, meanInside(colours, values)]
  const leastTint = memory.usual < leastTelling / 2 ? 0.2 : 0.5
  if (isLost ? own < 0.4 || tint < 0.2 : own < 0.1 && tint < leastTint) return nothing()
  // Only what the marked frame also speaks for is remembered, or one mistake would teach the next.
  const first = spread(alike.first, alike.side, side)
  const certain = values.map((value, at) => {
    const isCertain = value > 0 ? first[at]! > 0.3 * usual && prior[at]! > 0 : prior[at]! < 0
    return isCertain ? value : 0
  })
  recent.looks = [looksIn(glance, certain, 50)]
  recent.area += 0.1 * (extentOf(values, side).area * cell ** 2 - recent.area)
  return fromTile(values, glance, small, picture)
}

/** Something alike further away is somebody else. */
function farFrom(moved: Float32Array, side: number): Uint8Array {
  const { left, top, right, bottom } = extentOf(moved, side)
  const reach = Math.round(2 + 0.05 * Math.max(right - left, bottom - top))
  const shape = moved.map((value) => (value > 0 ? 1 : 0))
  const around = windowMeans(windowMeans(shape, side, side, reach), side, side, reach)
  return Uint8Array.from(around, (value) => (value < 0.01 ? 1 : 0))
}

function shapeOf(values: Float32Array, side: number): Uint8Array {
  const inside = Uint8Array.from(windowMeans(values, side, side, 1), (value) => (value > 0 ? 1 : 0))
  return filledHoles(mainPieces(inside, side, side), side, side, inside.length / 1000)
}

/** The largest piece, and with it those that resemble the subject as much. */
function withoutStrangers(shape: Uint8Array, resembles: Float32Array, side: number, isLost: boolean): Uint8Array {
  const pieces = piecesOf(shape, side, side).sort((one, other) => other.length - one.length)
  const meanOf = (piece: number[]) => piece.reduce((sum, at) => sum + resembles[at]!, 0) / piece.length
  for (const piece of pieces.slice(1))
    if (isLost || meanOf(piece) < mostStrange * meanOf(pieces[0]!)) for (const at of piece) shape[at] = 0
  return shape
}

/** The one connected piece that speaks most for itself. */
function likeliestPiece(shape: Uint8Array, prior: Float32Array, side: number): Uint8Array {
  const kept = new Uint8Array(shape.length)
  const worthOf = (piece: number[]) => piece.reduce((sum, at) => sum + prior[at]!, 0)
  const [best] = piecesOf(shape, side, side).sort((one, other) => worthOf(other) - worthOf(one))
  for (const at of best ?? []) kept[at] = 1
  return kept
}

/** What an answer adds to the expected shape without resembling the subject: somebody beside it, or what it lies on. */
function strangersIn(
  values: Float32Array,
  expected: Float32Array,
  resembles: Float32Array,
  side: number,
  usualArea: number,
): number[][] {
  let area = extentOf(values, side).area
  const added = values.map((value, at) => (value > 0 && expected[at]! <= 0 ? 1 : 0))
  const cores = Uint8Array.from(windowMeans(added, side, side, 1), (value) => (value > 0.99 ? 1 : 0))
  const own = meanInside(
    resembles,
    values.map((value, at) => (expected[at]! > 0 ? value : 0)),
  )
  const strange = piecesOf(cores, side, side).filter((piece) => {
    if (piece.length < 4) return false
    // Something just like it that comes close makes it too large at once.
    const isTwin = piece.length > 0.2 * usualArea && area > 1.4 * usualArea
    if (isTwin) area -= piece.length
    return isTwin || piece.reduce((sum, at) => sum + resembles[at]!, 0) / piece.length < mostStrange * own
  })
  return strange
    .sort((one, other) => other.length - one.length)
    .map((piece) => {
      const grown = new Set<number>()
      for (const at of piece)
        for (let y = -2; y <= 2; y++)
          for (let x = -2; x <= 2; x++) if (added[at + y * side + x]) grown.add(at + y * side + x)
      return [...grown]
    })
}

/** The place of a piece that is nearest to its middle. */
function middleOf(piece: number[], side: number): number {
  const mean = (of: (at: number) => number) => piece.reduce((sum, at) => sum + of(at), 0) / piece.length
  const [x, y] = [mean((at) => at % side), mean((at) => Math.floor(at / side))]
  const away = (at: number) => Math.hypot((at % side) - x, Math.floor(at / side) - y)
  return piece.reduce((nearest, at) => (away(at) < away(nearest) ? at : nearest))
}

function deepestOf(values: Float32Array, side: number, area: number): number {
  const inside = values.map((value) => (value > 0 ? 1 : 0))
  const depth = windowMeans(inside, side, side, Math.max(1, Math.round(Math.sqrt(area) / 5)))
  return depth.reduce((best, value, at) => (inside[at]! && value > (inside[best]! ? depth[best]! : -1) ? at : best), 0)
}

/** How well a shape keeps to what is likely, from 0 to 1; sure places count most. */
function agreement(values: Float32Array, prior: Float32Array): number {
  let [kept, missed, wrong] = [0, 0, 0]
  for (let at = 0; at < values.length; at++) {
    const likely = prior[at]!
    if (likely > 0) {
      if (values[at]! > 0) kept += likely
      else missed += likely
    } else if (values[at]! > 0) wrong -= likely
  }
  return kept / (kept + missed + wrong || 1)
}

const spread = (values: Float32Array, side: number, to: number) => stretched(values, side, side, to, to)

function meanInside(values: Float32Array, shape: Float32Array): number {
  let [sum, count] = [0, 0]
  for (let at = 0; at < shape.length; at++)
    if (shape[at]! > 0) {
      sum += values[at]!
      count++
    }
  return count ? sum / count : 0
}

/** The middle of one value of an answer, in pixels of the frame. */
function placeIn(glance: Glance, at: number): { x: number; y: number } {
  const { square } = glance
  const side = claimSide(glance)
  const unit = square.size / side
  return { x: square.x + ((at % side) + 0.5) * unit, y: square.y + (Math.floor(at / side) + 0.5) * unit }
}

/** A small frame's values as the model sees them in its square. */
function toTile(values: Coarse, glance: Glance, small: Pixels, full: Pixels): Float32Array {
  const scale = small.width / full.width
  const { x, y, size } = glance.square
  const side = claimSide(glance)
  return sampled(values, small, { width: side, height: side }, (size / side) * scale, x * scale, y * scale)
}

function fromTile(values: Float32Array, glance: Glance, small: Pixels, full: Pixels): Coarse {
  const { x, y, size } = glance.square
  const side = claimSide(glance)
  const step = (full.width / small.width) * (side / size)
  return sampled(values, { width: side, height: side }, small, step, (-x * side) / size, (-y * side) / size)
}

/** Values read at regular places; beyond their border nothing is there. */
function sampled(
  values: Float32Array,
  from: { width: number; height: number },
  to: { width: number; height: number },
  step: number,
  left: number,
  top: number,
): Float32Array {
  const result = new Float32Array(to.width * to.height).fill(-sureness)
  for (let y = 0; y < to.height; y++) {
    const v = top + (y + 0.5) * step - 0.5
    if (v < -0.5 || v > from.height - 0.5) continue
    const v0 = clamp(Math.floor(v), 0, from.height - 1)
    const below = Math.min(from.height - 1, v0 + 1) * from.width
    const tv = clamp(v - v0)
    for (let x = 0; x < to.width; x++) {
      const u = left + (x + 0.5) * step - 0.5
      if (u < -0.5 || u > from.width - 0.5) continue
      const u0 = clamp(Math.floor(u), 0, from.width - 1)
      const u1 = Math.min(from.width - 1, u0 + 1)
      const tu = clamp(u - u0)
      const above = v0 * from.width
      result[y * to.width + x] =
        (values[above + u0]! * (1 - tu) + values[above + u1]! * tu) * (1 - tv) +
        (values[below + u0]! * (1 - tu) + values[below + u1]! * tu) * tv
    }
  }
  return result
}
