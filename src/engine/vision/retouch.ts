import { resized } from '@/engine/vision/sampling'
import { stretchedRows, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** Photos are compared in this size: what was shifted, turned or mirrored has its edges elsewhere there. */
const side = 64
/** The least likeness of the edges in two copies of one photo: others have next to none. */
const leastAlike = 0.5
/** A backend may round the sides: that is no other shape yet. */
const sameShape = 0.02
/** How often the fit looks again. What then stands out by several times as much as most places was painted over. */
const [rounds, standingOut] = [4, 4]
/** Holds the fit to "nothing has changed" where a photo has too few colours to tell. */
const steadiness = 5
/** In steps of a colour: less is noise of the way there and back. */
const noise = 4

/** How far around a place the rest is evened out, in that size: single things must not show in it. */
const restReach = 3

/** What edits of light and colour have made of a photo. */
export interface Retouch {
  /** For red, green, blue and 1 what they add to each channel. */
  readonly colours: readonly (readonly number[])[]
  /** What else was added at each place, channel by channel: a vignette makes the same colour darker in the corners. */
  readonly rest: readonly Float32Array[]
}

export const hasShapeOf = (one: Size, other: Size): boolean =>
  Math.abs(Math.log((one.width * other.height) / (one.height * other.width))) < sameShape

interface Size {
  readonly width: number
  readonly height: number
}

/** How the colours of a photo have changed since a copy was taken of it; null when it shows something else by now. */
export function retouchSince(copy: Pixels, photo: Pixels): Retouch | null {
  if (!hasShapeOf(copy, photo)) return null
  const [before, now] = [copy, photo].map((one) => resized(one, side, side).data) as [ColourData, ColourData]
  return alike(edgesOf(before), edgesOf(now)) > leastAlike ? fitted(before, now) : null
}

/** The same edits of another picture, which shows the same places unless it `goesOn` around them. */
export function retouched(picture: Pixels, { colours, rest }: Retouch, goesOn = false): Pixels {
  const hasRest = !goesOn && rest.some((plane) => plane.some((value) => Math.abs(value) > noise))
  if (isNothing(colours) && !hasRest) return picture
  const { width, height } = picture
  const data = picture.data.slice()
  for (let at = 0; at < data.length; at += 4) {
    const [red, green, blue] = [picture.data[at]!, picture.data[at + 1]!, picture.data[at + 2]!]
    for (let channel = 0; channel < 3; channel++) data[at + channel]! += added(colours, channel, red, green, blue)
  }
  if (hasRest)
    for (const [channel, plane] of rest.entries())
      stretchedRows(plane, side, side, width, height, (row, y) => {
        for (let x = 0, at = y * width * 4 + channel; x < width; x++, at += 4) data[at]! += row[x]!
      })
  return { width, height, data }
}

const added = (colours: Retouch['colours'], channel: number, red: number, green: number, blue: number): number =>
  colours[0]![channel]! * red + colours[1]![channel]! * green + colours[2]![channel]! * blue + colours[3]![channel]!

/** Whether even the corners of all colours stay where they are. */
function isNothing(colours: Retouch['colours']): boolean {
  const ends = [0, 255]
  const corners = ends.flatMap((red) => ends.flatMap((green) => ends.map((blue) => [red, green, blue] as const)))
  return corners.every((corner) => [0, 1, 2].every((channel) => Math.abs(added(colours, channel, ...corner)) < noise))
}

type ColourData = Uint8ClampedArray

/** How much lighter each place is than what is around it, which edits of light and colour hardly change. */
function edgesOf(data: ColourData): Float32Array {
  const light = Float32Array.from(
    { length: side * side },
    (_, at) => data[at * 4]! * 0.3 + data[at * 4 + 1]! * 0.59 + data[at * 4 + 2]! * 0.11,
  )
  const edges = new Float32Array(side * side)
  for (let y = 1; y < side - 1; y++)
    for (let x = 1; x < side - 1; x++) {
      const at = y * side + x
      edges[at] = light[at]! - (light[at - 1]! + light[at + 1]! + light[at - side]! + light[at + side]!) / 4
    }
  return edges
}

/** From 0 to 1. An effect may turn light into dark: the edges stay. */
function alike(one: Float32Array, other: Float32Array): number {
  let [both, first, second] = [0, 0, 0]
  for (let at = 0; at < one.length; at++) {
    both += one[at]! * other[at]!
    first += one[at]! ** 2
    second += other[at]! ** 2
  }
  // Two pictures without any edge are alike.
  return (Math.abs(both) + 1) / (Math.sqrt(first * second) + 1)
}

/** Least squares, in which what was painted over comes to count for nothing. */
function fitted(before: ColourData, now: ColourData): Retouch {
  const places = Array.from({ length: side * side }, (_, place) => {
    const [red, green, blue] = [0, 1, 2].map((channel) => before[place * 4 + channel]!) as [number, number, number]
    const changes = [0, 1, 2].map((channel) => now[place * 4 + channel]! - before[place * 4 + channel]!)
    return { colour: [red, green, blue] as const, changes }
  })
  let colours: Retouch['colours'] = []
  let weights = places.map(() => 1)
  for (let round = 0; round < rounds; round++) {
    // Of colours as shares: the offset then weighs as much as the others.
    const equations = Array.from({ length: 4 }, (_, row) =>
      Array.from({ length: 7 }, (_, column) => (row === column ? steadiness : 0)),
    )
    for (const [place, { colour, changes }] of places.entries()) {
      const input = [...colour.map((value) => value / 255), 1]
      for (let row = 0; row < 4; row++)
        for (let column = 0; column < 7; column++)
          equations[row]![column]! +=
            weights[place]! * input[row]! * (column < 4 ? input[column]! : changes[column - 4]!)
    }
    colours = solve(equations)!.map((row, input) => row.slice(4).map((value) => (input < 3 ? value / 255 : value)))
    const off = places.map(({ colour, changes }) =>
      Math.hypot(...changes.map((change, channel) => change - added(colours, channel, ...colour))),
    )
    const most = noise + standingOut * off.toSorted((one, other) => one - other)[off.length >> 1]!
    weights = off.map((one) => 1 / (1 + (one / most) ** 4))
  }
  const left = (channel: number) =>
    places.map(({ colour, changes }, at) => weights[at]! * (changes[channel]! - added(colours, channel, ...colour)))
  const rest = [0, 1, 2].map((channel) => windowMeans(Float32Array.from(left(channel)), side, side, restReach))
  return { colours, rest }
}

/** Gauss-Jordan elimination in place; null for equations that depend on each other. */
function solve(rows: number[][]): number[][] | null {
  for (let column = 0; column < rows.length; column++) {
    let pivot = column
    for (let row = column + 1; row < rows.length; row++) {
      if (Math.abs(rows[row]![column]!) > Math.abs(rows[pivot]![column]!)) pivot = row
    }
    const top = rows[pivot]!
    // The comparison is this way round so that a value that is no number fails too.
    if (!(Math.abs(top[column]!) >= 1e-12)) return null
    rows[pivot] = rows[column]!
    rows[column] = top.map((value) => value / top[column]!)
    for (let row = 0; row < rows.length; row++) {
      const factor = rows[row]![column]!
      if (row !== column) rows[row] = rows[row]!.map((value, at) => value - factor * rows[column]![at]!)
    }
  }
  return rows
}
