import { isBuilt } from '@/engine/vision/fill/built'
import { detailed } from '@/engine/vision/fill/detail'
import { isDrawn } from '@/engine/vision/fill/drawn'
import { withLines } from '@/engine/vision/fill/lines'
import { type Scene, type Seen, type Shown, seenSide } from '@/engine/vision/fill/material'
import { plainGround } from '@/engine/vision/fill/plain'
import { shifted } from '@/engine/vision/fill/shifts'
import { strangersIn } from '@/engine/vision/fill/strangers'
import { type Ask, likelierThought, thoughtOver } from '@/engine/vision/fill/thoughts'
import { type Cells, cellsOf, closeView, type View, viewsOf } from '@/engine/vision/fill/views'
import { reducedMask, softMeans, stretchedRows } from '@/engine/vision/trained/colourFit'
import type { Session, Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

const count = seenSide * seenSide

/** In holes smaller than this, in shares of what is seen, the network's own detail is right where it sees all of it. */
const smallHole = 0.03
const sharply = 1.15

/** Of a photo a hole takes up so much when a person has gone; doubts about a smaller one weigh less. */
const usualShare = 0.15

/** Of leaves and waves no two thoughts are the same, and nobody minds. */
const inNature = 0.7

/** A first run also compiles, which takes as long as several later ones. */
export async function warmedUp(sessions: Sessions): Promise<void> {
  const network = await sessions('filler-512')
  await network({ x: { data: new Float32Array(4 * count), shape: [1, 4, seenSide, seenSide] } })
}

/** What is painted in a room is trusted more. */
const inRooms = 0.6

/** In pixels of a copy of 400. */
const hiddenRim = 5
/** What ends in the air is seen at once: doubts about cuts as long as the hole is wide, and the most of them. */
const [visibly, mostSevered] = [8, 2]
/** Pieces of the photo that show more things of their own, in shares of the hole, give way to what was painted. */
const mostStrangers = 0.12
/** What was looked at and shows none of them is less of a guess. */
const lookedAt = 0.8
/** How much of a guess a thought is that nobody doubted. */
const usualDoubt = 0.3

export interface FillWishes {
  /** What the network must not see, above 127: people beside the hole would go on in it. */
  hidden?: Uint8ClampedArray
  /** What nobody wants to see a second time, above 127: faces. */
  once?: Uint8ClampedArray
  /** Called between the steps: lets in other messages, or ends the work by an error. */
  breathe?: () => Promise<void>
  /** What lies half behind somebody needs no second thought, and what shows right beside them just one more. */
  isAside?: boolean
  isBeside?: boolean
  /** Whether what was made is looked at, and made in another way where it shows things that were never there. */
  looksAgain?: boolean
}

export interface Filled extends Pixels {
  /** How much of a guess the filling is: from 1 on it shows, and well above that nobody believes it. */
  doubt: number
}

/**
 * The picture with its hole filled as the rest goes on. `hole` says how much of each pixel is filled, from 0 to 255; nothing
 * under it is looked at.
 */
export async function filled(
  picture: Pixels,
  hole: Uint8ClampedArray,
  sessions: Sessions,
  { hidden, once, breathe = async () => {}, isAside, isBeside, looksAgain }: FillWishes = {},
): Promise<Filled> {
  const result: Filled = { ...picture, data: new Uint8ClampedArray(picture.data), doubt: 0 }
  const cells = cellsOf(hole, picture.width, picture.height)
  const views = viewsOf(cells, picture.width, picture.height)
  if (!views.length) return result
  const network = await sessions('filler-512')
  const open = hidden ? withSurroundings(hidden, picture) : new Uint8Array(hole.length)
  for (let at = 0; at < hole.length; at++) if (hole[at]) open[at] = 1
  const ask = async (seen: Shown) => {
    await breathe()
    return answerOf(network, seen)
  }
  for (const view of views) {
    const scene = { ...sceneIn(result, open, hole, view), once: once && partIn(once, picture.width, view) }
    const bare = seenIn(result, open, hole, view)
    const isSmall = sumOf(bare.wanted) < smallHole * count
    const plain = plainGround(scene, isSmall)
    if (plain?.isAll) {
      layBack(result, hole, open, cells, view, plain.colours)
      continue
    }
    const seen = isSmall ? bare : { ...bare, ...withLines(bare, bare.wanted) }
    const isSharp = Math.max(view.width, view.height) <= seenSide * sharply
    const isSure = isSmall || isAside === true || isBeside === true
    const quickly = isBeside && !isSmall ? likelierThought : (shown: Seen, ask: Ask) => ask(shown)
    const { colours, doubt } = isSure ? { colours: await quickly(seen, ask), doubt: 0 } : await thoughtOver(seen, ask)
    const share = (sumOf(seen.wanted) / count) * ((view.width * view.height) / hole.length)
    const hasLines = isBuilt(bare)
    let unsure = doubt * (hasLines ? 1 : inNature) * (share / usualShare) ** 0.3
    const painted = detailed(scene, bare, colours)
    const isDone = plain || (isSmall && isSharp && !isDrawn(seen.colours, seen.known))
    let made = painted
    if (!isDone) {
      const guess = (isSure ? usualDoubt : doubt) * (hasLines ? inRooms : 1)
      const laid = await shifted(withPainting(scene, painted), guess, breathe)
      made = laid.colours
      let severed = Math.min(mostSevered, laid.severed * visibly)
      if (looksAgain && !isSmall) {
        let strangers = await strangersIn(withPainting(scene, made), sessions, laid.seams)
        if (strangers > mostStrangers || severed > 1) {
          const inPainting = await strangersIn(withPainting(scene, painted), sessions)
          if (inPainting < (severed > 1 ? mostStrangers : strangers / 2))
            [made, severed, strangers] = [painted, 0, inPainting]
        }
        unsure *= strangers < mostStrangers / 2 ? lookedAt : 1
      }
      if (!isSure) result.doubt = Math.max(result.doubt, severed)
    }
    result.doubt = Math.max(result.doubt, unsure)
    layBack(result, hole, open, cells, view, plain ? plain.under(made) : made)
  }
  return result
}

function withPainting(scene: Scene, painted: Float32Array): Scene {
  const colours = scene.colours.map((value, at) => (scene.wanted[Math.floor(at / 3)] ? painted[at]! : value))
  return { ...scene, colours }
}

/** The same for a part of somebody's face, as the network thinks it: patches would mix lids and brows. */
export async function filledFace(picture: Pixels, hole: Uint8ClampedArray, sessions: Sessions): Promise<Pixels> {
  const result = { ...picture, data: new Uint8ClampedArray(picture.data) }
  const cells = cellsOf(hole, picture.width, picture.height)
  const view = closeView(cells, picture.width, picture.height)
  if (!view) return result
  const open = Uint8Array.from(hole, (value) => (value ? 1 : 0))
  const seen = seenIn(result, open, hole, view)
  const network = await sessions('filler-512')
  const thought = await likelierThought(seen, (shown) => answerOf(network, shown))
  layBack(result, hole, open, cells, view, detailed(sceneIn(result, open, hole, view), seen, thought))
  return result
}

/** 1 where somebody is hidden, and well around: a trace of them, or their outline alone, would be painted on. */
function withSurroundings(hidden: Uint8ClampedArray, { width, height }: Pixels): Uint8Array {
  const scale = Math.min(1, 400 / Math.max(width, height))
  const [across, down] = [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))]
  const whole = { x: 0, y: 0, width, height }
  const hard = reducedMask(hidden, width, whole, across, down).map((value) => (value > 0.3 ? 1 : 0))
  const near = softMeans(hard, across, down, hiddenRim)
  const result = new Uint8Array(hidden.length)
  stretchedRows(near, across, down, width, height, (row, y) => {
    for (let x = 0, at = y * width; x < width; x++, at++) if (row[x]! > 0.05) result[at] = 1
  })
  return result
}

/** The view in the network's size: each value is the mean of what is known of its part. */
function seenIn({ width, data }: Pixels, open: Uint8Array, hole: Uint8ClampedArray, view: View): Seen {
  const colours = [0, 1, 2].map(() => new Float32Array(count))
  const [known, wanted] = [new Uint8Array(count), new Uint8Array(count)]
  const [columns, rows] = [partsOf(view.width), partsOf(view.height)]
  for (const [y, row] of rows.entries()) {
    for (const [x, column] of columns.entries()) {
      let [red, green, blue, seen, missing] = [0, 0, 0, 0, 0]
      for (let down = row.first; down <= row.last; down++) {
        const high = Math.min(row.end, down + 1) - Math.max(row.start, down)
        const start = (view.y + down) * width + view.x
        for (let across = column.first; across <= column.last; across++) {
          const weight = high * (Math.min(column.end, across + 1) - Math.max(column.start, across))
          if (open[start + across]) {
            missing += weight
            continue
          }
          const from = (start + across) * 4
          seen += weight
          red += data[from]! * weight
          green += data[from + 1]! * weight
          blue += data[from + 2]! * weight
        }
      }
      const at = y * seenSide + x
      if (missing > seen * 0.1) {
        if (hole[(view.y + row.first) * width + view.x + column.first]) wanted[at] = 1
        continue
      }
      known[at] = 1
      colours[0]![at] = red / (seen * 255)
      colours[1]![at] = green / (seen * 255)
      colours[2]![at] = blue / (seen * 255)
    }
  }
  return { colours, known, wanted }
}

/** Which pixels each of the network's values stands for, the first and the last of them in part. */
const partsOf = (length: number) =>
  Array.from({ length: seenSide }, (_, at) => {
    const [start, end] = [(at * length) / seenSide, ((at + 1) * length) / seenSide]
    return { start, end, first: Math.floor(start), last: Math.min(length - 1, Math.ceil(end - 1e-6) - 1) }
  })

async function answerOf(network: Session, { colours, known }: Shown): Promise<Float32Array[]> {
  const data = new Float32Array(4 * count)
  for (let at = 0; at < count; at++) {
    data[at] = known[at]! - 0.5
    if (known[at])
      for (let channel = 0; channel < 3; channel++) data[(channel + 1) * count + at] = colours[channel]![at]! * 2 - 1
  }
  const [answer] = await network({ x: { data, shape: [1, 4, seenSide, seenSide] } })
  return colours.map((plane, channel) =>
    plane.map((value, at) => (known[at] ? value : Math.max(0, Math.min(1, answer![channel * count + at]! / 2 + 0.5)))),
  )
}

function sceneIn({ width, data }: Pixels, open: Uint8Array, hole: Uint8ClampedArray, view: View): Scene {
  const size = view.width * view.height
  const colours = new Float32Array(size * 3)
  const [known, wanted] = [new Uint8Array(size), new Uint8Array(size)]
  for (let y = 0, to = 0; y < view.height; y++)
    for (let x = 0, at = (view.y + y) * width + view.x; x < view.width; x++, at++, to++) {
      known[to] = open[at] ? 0 : 1
      wanted[to] = hole[at] && open[at] ? 1 : 0
      for (let channel = 0; channel < 3; channel++) colours[to * 3 + channel] = data[at * 4 + channel]!
    }
  return { width: view.width, height: view.height, colours, known, wanted }
}

const partIn = (mask: Uint8ClampedArray, across: number, { x, y, width, height }: View): Uint8Array =>
  Uint8Array.from({ length: width * height }, (_, at) =>
    mask[(y + Math.floor(at / width)) * across + x + (at % width)]! > 127 ? 1 : 0,
  )

function layBack(
  { width, data }: Pixels,
  hole: Uint8ClampedArray,
  open: Uint8Array,
  cells: Cells,
  view: View,
  made: Float32Array,
): void {
  for (let y = 0, from = 0; y < view.height; y++) {
    const row = Math.floor((view.y + y) / cells.size) * cells.across
    for (let x = 0, at = (view.y + y) * width + view.x; x < view.width; x++, at++, from += 3) {
      const share = hole[at]! / 255
      if (!share || !view.cells[row + Math.floor((view.x + x) / cells.size)]) continue
      for (let channel = 0; channel < 3; channel++) {
        const to = at * 4 + channel
        data[to] = data[to]! + (made[from + channel]! - data[to]!) * share
      }
      open[at] = 0
    }
  }
}
