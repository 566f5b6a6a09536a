import { oval, pointsAt } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { smoothStep } from '@/platform/numbers'

/** Hair is followed in a picture where a face has this size. */
const faceSize = 60
/** From so much on, in squares of the face's size, hair that no way down leads to is another head's. */
const leastOther = 0.12
/** On its way down hair goes so many times as far aside. */
const aside = 3
/** What a step through hair costs: along a lock next to nothing, and most from one lock into another one. */
const steps = { down: 0.03, aslant: 0.1, aside: 1, up: 2, change: 12 }
/** Ways that go up again are found from round to round. */
const rounds = 6

interface Grid {
  width: number
  height: number
  hair: Uint8Array
  colours: Values[]
}

/**
 * Without the hair of somebody whose face the photo cuts off. Hair falls: what is this person's can be reached from the top
 * of the head without ever going up. What cannot, and goes on beyond the picture, hangs from another head. Where the two
 * touch, each place belongs to the one whose locks lead there. `faces` shows this face and any other.
 */
export function withoutCutHeads({ picture }: Study, face: FaceStudy, share: Values, faces: Values): Values {
  const { size, centre, landmarks } = face
  const scale = Math.min(1, faceSize / size)
  const [width, height] = [Math.ceil(picture.width * scale), Math.ceil(picture.height * scale)]
  const small = (plane: Values) => reducedValues(plane, picture.width, picture.height, width, height)
  const stranger = Uint8Array.from(small(faces), (value, at) => {
    const [x, y] = [(at % width) / scale - centre.x, Math.floor(at / width) / scale - centre.y]
    return value > 0.5 && Math.hypot(x, y) > 0.9 * size ? 1 : 0
  })
  const hair = Uint8Array.from(small(share), (value, at) => (value > 0.35 || stranger[at] ? 1 : 0))
  const head = small(filled(picture.width, picture.height, grown(pointsAt(landmarks, oval), 1.25)))
  const grid = {
    width,
    height,
    hair,
    colours: planesOf(picture).map((plane) => blurred(small(plane), width, height, 1)),
  }
  const roots = hair.map((value, at) => {
    const [x, y] = [((at % width) / scale - centre.x) / size, (Math.floor(at / width) / scale - centre.y) / size]
    const onTop =
      y < 0 && (Math.hypot(x / 0.6, y / 1.05) < 1 || (y > -1.5 && Math.abs(x * face.right.x + y * face.right.y) < 0.3))
    return value && (onTop || head[at]! > 0.5) ? 1 : 0
  })
  const others = beyondPicture(grid, fallenFrom(roots, grid), stranger)
  if (others.reduce((sum, value) => sum + value, 0) < leastOther * (size * scale) ** 2) return share
  const [own, theirs] = [wayFrom(roots, grid), wayFrom(others, grid)]
  const foreign = blurred(
    own.map((way, at) => (theirs[at]! < way ? 1 : 0)),
    width,
    height,
    0.7,
  )
  const away = stretchedValues(foreign, width, height, picture.width, picture.height)
  return share.map((value, at) => value * smoothStep(away[at]!, 0.6, 0.4))
}

/** All hair that hangs below the roots. */
function fallenFrom(roots: Uint8Array, { width, height, hair }: Grid): Uint8Array {
  const fallen = roots.slice()
  // Where the picture cuts off the top of the head, its hair falls from there.
  fallen.set(piecesOn(hair.subarray(0, width), roots.subarray(0, width), width, 1))
  for (let y = 1; y < height; y++)
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (!hair[at] || fallen[at]) continue
      for (let from = Math.max(0, x - aside); from <= Math.min(width - 1, x + aside); from++)
        if (fallen[at - width - x + from]) fallen[at] = 1
    }
  return fallen
}

/** What has not fallen from the head, or is another face, and hangs together with a side of the picture. */
function beyondPicture({ width, height, hair }: Grid, fallen: Uint8Array, stranger: Uint8Array): Uint8Array {
  const rest = hair.map((value, at) => (stranger[at] || (value && !fallen[at]) ? 1 : 0))
  const border = rest.map((_, at) => (at % width < 2 || at % width > width - 3 ? 1 : 0))
  return piecesOn(rest, border, width, height)
}

/** How far it is to each place through the hair, along its locks. */
function wayFrom(start: Uint8Array, { width, height, hair, colours }: Grid): Values {
  const way = Float32Array.from(start, (value) => (value ? 0 : Infinity))
  const change = (one: number, other: number) =>
    colours.reduce((sum, plane) => sum + Math.abs(plane[one]! - plane[other]!) / (plane[one]! + plane[other]! + 0.1), 0)
  const pass = (at: number, from: number, price: number, weight = steps.change) => {
    const before = way[from]! + price
    if (before < way[at]!) way[at] = Math.min(way[at]!, before + weight * change(at, from))
  }
  // Along a lock its colour may change.
  const [straight, slanting] = [0.1 * steps.change, 0.4 * steps.change]
  for (let round = 0; round < rounds; round++) {
    for (let y = 0; y < height; y++) {
      const row = y * width
      for (let at = row; y && at < row + width; at++) {
        if (!hair[at]) continue
        pass(at, at - width, steps.down, straight)
        if (at > row) pass(at, at - width - 1, steps.aslant, slanting)
        if (at < row + width - 1) pass(at, at - width + 1, steps.aslant, slanting)
      }
      for (let at = row + 1; at < row + width; at++) if (hair[at]) pass(at, at - 1, steps.aside)
      for (let at = row + width - 2; at >= row; at--) if (hair[at]) pass(at, at + 1, steps.aside)
    }
    for (let at = way.length - width - 1; at >= 0; at--) if (hair[at]) pass(at, at + width, steps.up)
  }
  return way
}
