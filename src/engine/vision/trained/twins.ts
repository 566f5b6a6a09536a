import { windowMeans } from '@/engine/vision/trained/colourFit'
import { mostShared, type NamedThing } from '@/engine/vision/trained/namedThings'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import {
  boxAround,
  everywhere,
  isSame,
  joined,
  type Place,
  type Shape,
  shapesIn,
  shared,
} from '@/engine/vision/trained/shapes'
import { answerSizeOf, type SeenPicture } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { clamp, sumOf } from '@/platform/numbers'

/** Shapes are compared in so many cells across and down. Twins share so much of what both cover, and differ by so little. */
const [cells, sameForm, sameColour] = [12, 0.6, 0.2]
const mostLarger = 1.8
/** Of a row each one is nearly as much alike as the likest. */
const asAlike = 0.75
/** Legs are parts of such a share of a thing. */
const [leastLeg, mostLeg] = [0.005, 0.1]

/** Another one that looks like a thing, perhaps from its other side: of two chairs one may be told by its name alone. */
export async function twinOf(
  picture: Pixels,
  seenPicture: SeenPicture,
  thing: NamedThing,
  side: 'left' | 'right',
  sessions: Sessions,
): Promise<NamedThing | null> {
  const { width } = answerSizeOf(seenPicture)
  const box = boxAround(thing.inside, width)
  const scale = seenPicture.width / width
  const isBeside = ({ x, y }: Place) =>
    x < seenPicture.width / 2 === (side === 'left') && y > box.y * scale && y < (box.y + box.height) * scale
  const shapes = await shapesIn(seenPicture, sessions, everywhere(seenPicture).filter(isBeside))
  const [twin] = alike(shapes, thing, picture, width)
  if (!twin) return null
  const thin = await thinPartsLike(thing, twin, seenPicture, sessions)
  return thin.reduce((whole: NamedThing, part) => joined(whole, part), twin)
}

/** All others that look like one of the things: of a row of umbrellas some may be seen from where nobody knows them by name. */
export async function twinsOf(
  picture: Pixels,
  seenPicture: SeenPicture,
  things: readonly NamedThing[],
  sessions: Sessions,
): Promise<NamedThing[]> {
  const { width } = answerSizeOf(seenPicture)
  const scale = seenPicture.width / width
  const isFree = ({ x, y }: Place) =>
    things.every(({ inside }) => !inside[Math.floor(y / scale) * width + Math.floor(x / scale)])
  const shapes = await shapesIn(seenPicture, sessions, everywhere(seenPicture).filter(isFree))
  const found: NamedThing[] = []
  for (const thing of things) {
    const row = alike(shapes, thing, picture, width)
    for (const twin of row)
      if (twin.like > asAlike * row[0]!.like && [...things, ...found].every((one) => shared(one, twin) < mostShared))
        found.push(twin)
  }
  return found
}

/** The shapes that look like a thing, the likest first. */
function alike(shapes: readonly Shape[], thing: NamedThing, picture: Pixels, width: number): NamedThing[] {
  const own = formOf(picture, coreOf(thing.inside, width), width)
  return shapes
    .filter((shape) => {
      const larger = Math.max(shape.area / thing.area, thing.area / shape.area)
      return larger < mostLarger && shared(shape, thing) < mostShared
    })
    .map((shape) => {
      const other = formOf(picture, coreOf(shape.inside, width), width)
      return { ...shape, like: Math.max(...[false, true].map((isMirrored) => likenessOfForms(own, other, isMirrored))) }
    })
    .filter(({ like }) => like > sameForm)
    .sort((one, other) => other.like - one.like)
}

/** Legs that a twin has where the thing has its own, on the same side or the other one. */
async function thinPartsLike(thing: Shape, twin: Shape, seenPicture: SeenPicture, sessions: Sessions) {
  const { width, height } = answerSizeOf(seenPicture)
  const core = coreOf(thing.inside, width)
  const [own, theirs] = [boxAround(core, width), boxAround(coreOf(twin.inside, width), width)]
  const legs = piecesOf(
    thing.inside.map((value, at) => value & ~core[at]!),
    width,
    height,
  ).filter(({ length }) => length > leastLeg * thing.area)
  const isLeg = (shape: Shape) => {
    const box = boxAround(shape.inside, width)
    const isUnder = box.height > box.width && box.y > theirs.y + theirs.height / 2
    return isUnder && shape.area < mostLeg * twin.area && shared(shape, thing) < mostShared
  }
  const scale = seenPicture.width / width
  const found: Shape[] = []
  for (const leg of legs) {
    const box = boxOf(leg, width)
    const [x, y] = [box.x + box.width / 2 - own.x, box.y + box.height / 2 - own.y]
    for (const across of [x, own.width - x]) {
      const place = {
        x: (theirs.x + (across * theirs.width) / own.width) * scale,
        y: (theirs.y + (y * theirs.height) / own.height) * scale,
      }
      if (place.x < 0 || place.x >= seenPicture.width || place.y >= seenPicture.height) continue
      for (const shape of await shapesIn(seenPicture, sessions, aroundPlace(place, (theirs.width * scale) / 12)))
        if (isLeg(shape) && !found.some((one) => isSame(one, shape))) found.push(shape)
    }
  }
  return found
}

const aroundPlace = ({ x, y }: Place, step: number): Place[] => [-1, 0, 1].map((times) => ({ x: x + times * step, y }))

/** A shape without its thin parts, of which one reading has some and another none. */
function coreOf(inside: Uint8Array, width: number): Uint8Array {
  const depth = windowMeans(Float32Array.from(inside), width, inside.length / width, 4)
  const thick = inside.map((value, at) => (depth[at]! > 0.6 ? value : 0))
  const [largest] = piecesOf(thick, width, inside.length / width).sort((one, other) => other.length - one.length)
  if (!largest) return inside
  const core = new Uint8Array(inside.length)
  for (const at of largest) core[at] = 1
  return core
}

/** The colours of a shape in cells of its own box, and how much of each cell it fills. */
function formOf({ width: across, data }: Pixels, inside: Uint8Array, width: number): Float32Array {
  const box = boxAround(inside, width)
  const form = new Float32Array(cells * cells * 4)
  const counts = new Float32Array(cells * cells)
  for (let y = 0; y < box.height; y++)
    for (let x = 0; x < box.width; x++) {
      const cell = Math.floor((y * cells) / box.height) * cells + Math.floor((x * cells) / box.width)
      const at = (box.y + y) * width + box.x + x
      counts[cell]!++
      if (!inside[at]) continue
      form[cell * 4 + 3]!++
      const from =
        (Math.floor(((box.y + y) * across) / width) * across + Math.floor(((box.x + x) * across) / width)) * 4
      for (let c = 0; c < 3; c++) form[cell * 4 + c]! += data[from + c]! / 255
    }
  for (let cell = 0; cell < counts.length; cell++) {
    for (let c = 0; c < 3; c++) form[cell * 4 + c]! /= Math.max(1, form[cell * 4 + 3]!)
    form[cell * 4 + 3]! /= Math.max(1, counts[cell]!)
  }
  return form
}

function likenessOfForms(one: Float32Array, other: Float32Array, isMirrored: boolean): number {
  const places = Array.from({ length: cells * cells }, (_, cell) => {
    const x = cell % cells
    const [a, b] = [cell * 4, (isMirrored ? cell - x + cells - 1 - x : cell) * 4]
    return { a, b, common: Math.min(one[a + 3]!, other[b + 3]!), all: Math.max(one[a + 3]!, other[b + 3]!) }
  })
  const both = sumOf(places.map(({ common }) => common)) + 1e-6
  const lightOf = (form: Float32Array, from: 'a' | 'b') =>
    sumOf(places.map((place) => place.common * (form[place[from]]! + form[place[from] + 1]! + form[place[from] + 2]!)))
  // One of them may stand in the light of a window.
  const gain = clamp(lightOf(one, 'a') / (lightOf(other, 'b') + 1e-6), 0.5, 2)
  const away = places.map(
    ({ a, b, common }) =>
      (common * sumOf([0, 1, 2].map((c) => Math.abs(one[a + c]! - gain * other[b + c]!)))) / (3 * both),
  )
  return sumOf(away) < sameColour ? both / sumOf(places.map(({ all }) => all)) : 0
}
