import { place } from '@server/generator/faces/landmarks'
import type { LooseParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import {
  fromPixels,
  mapPlanes,
  type Picture,
  planesOf,
  toMask,
  toPixels,
  type Values,
} from '@server/generator/pixels/picture'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { type Point, type Warp, warped } from '@server/generator/pixels/warp'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** One person in a close-up, with what all haircuts measure by. Lengths are shares of the face's size. */
export interface Head extends Pick<Study, 'picture' | 'light'> {
  face: FaceStudy
  parts: Pick<LooseParts, 'hair' | 'allHair' | 'face' | 'facial' | 'allSkin' | 'clothes' | 'things'>
  /** For each pixel its way from the middle of the face, to the head's right and down. */
  across: Values
  down: Values
  at(across: number, down: number): Point
  chin: number
  brows: number
  eyes: number
  /** How far the face itself reaches to the left and to the right. */
  sides: [number, number]
}

export function headOf(
  { picture, light }: Pick<Study, 'picture' | 'light'>,
  face: FaceStudy,
  parts: Head['parts'],
): Head {
  const { width, height } = picture
  const { centre, right, down, size } = face
  const way = ({ x, y }: Point, { x: dx, y: dy }: Point) => ((x - centre.x) * dx + (y - centre.y) * dy) / size
  const [acrossAll, downAll] = [new Float32Array(width * height), new Float32Array(width * height)]
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      acrossAll[at] = way({ x, y }, right)
      downAll[at] = way({ x, y }, down)
    }
  }
  const heightOf = (...points: number[]) =>
    points.reduce((sum, point) => sum + way(face.at(point), down), 0) / points.length
  const head: Head = {
    picture,
    light,
    face,
    parts,
    across: acrossAll,
    down: downAll,
    at: (toRight, toDown) => face.from(centre, toRight, toDown),
    chin: heightOf(place.chin),
    brows: heightOf(105, 334),
    eyes: heightOf(place.leftEyeOuter, place.rightEyeOuter),
    sides: [-way(face.at(place.leftSide), right), way(face.at(place.rightSide), right)],
  }
  return { ...head, parts: { ...parts, hair: withLocks(head) } }
}

/** Where ears are: beside the face, whichever way the head looks. */
export function isBesideFace({ across, down, sides }: Pick<Head, 'across' | 'down' | 'sides'>, at: number): boolean {
  const away = Math.abs(across[at]!)
  return down[at]! > -0.35 && down[at]! < 0.32 && away < 0.85 && away > Math.max(0.42, sides[across[at]! < 0 ? 0 : 1])
}

/** What hangs together with this head, up to the last thin lock. */
function withLocks({ picture: { width, height }, face, parts, across, down }: Head): Values {
  const beside = blurred(parts.hair, width, height, face.size * 0.15)
  const hair = parts.allHair.map((value, at) => Math.max(parts.hair[at]!, value * smoothStep(beside[at]!, 0.005, 0.03)))
  const near = Uint8Array.from(blurred(hair, width, height, face.size * 0.03), (value) => (value > 0.08 ? 1 : 0))
  const crown = near.map((_, at) => (Math.abs(across[at]!) < 0.7 && down[at]! > -1.2 && down[at]! < 0.2 ? 1 : 0))
  const own = piecesOn(near, crown, width, height)
  return hair.map((value, at) => (own[at] ? value : 0))
}

const layers = new WeakMap<Head, Picture & { alpha: Values }>()

/** The hair alone, in its own colours up to the last loose end. */
export function hairOf(head: Head): Picture & { alpha: Values } {
  const { picture, face, parts } = head
  const known = layers.get(head)
  if (known) return known
  const layer = fromPixels(cutOut(toPixels(picture), toMask(parts.hair), face.size * 0.1)) as Picture & {
    alpha: Values
  }
  layers.set(head, withOwnEdges(layer, face.size))
  return layers.get(head)!
}

/** Specks of a bright wall or a dark shade that passed for hair at its edge would move along with it. */
function withOwnEdges(hair: Picture & { alpha: Values }, size: number): Picture & { alpha: Values } {
  const { width, height, alpha } = hair
  const near = (values: Values) => blurred(values, width, height, size * 0.06)
  const inner = blurred(alpha, width, height, size * 0.025).map((value) => smoothStep(value, 0.8, 0.98))
  const share = near(inner)
  return {
    ...mapPlanes(hair, (plane) => {
      const usual = near(product(plane, inner))
      return plane.map((value, at) => {
        if (!alpha[at] || share[at]! < 0.01) return value
        const mean = usual[at]! / share[at]!
        return mix(clamp(value, mean * 0.55, mean * 1.3 + 0.06), value, inner[at]!)
      })
    }),
    alpha,
  }
}

const steps = 40
const rows = 240

/** Less than this share of a side's hair may leave the frame, or its ends are unknown. */
export const leastCutOff = 0.12

export interface Fall {
  /** Where the hair ends on the left and on the right. */
  ends: [number, number]
  /** How much of each side's lower hair the picture's frame cuts off. */
  cutOff: [number, number]
  /** How much of it, down to a height, leaves the picture on the left or right. */
  beside(until: number): number
  /** What the photo shows of a body from a height on, and so far to each side, in pixels. */
  below(from: number, beside: number): Record<'hair' | 'skin' | 'cloth' | 'other', number>
  /** How much there is of it below the eyes, in squares of the face's size: hair that is tied up leaves a few strands. */
  hanging: number
  /** The same above the eyes, where combed-back hair lies flat on the head. */
  crown: number
  /** How much of such hair hangs below the eyes, but not from this head as far as the photo shows. */
  apart: number
  /** How far it reaches sideways at a height. */
  reach(across: number, down: number): number
}

/** Whether hair can be cut is mostly asked for all cuts in a row, and measured once. */
function once<T extends object | number>(measure: (head: Head) => T): (head: Head) => T {
  const known = new WeakMap<Head, { value: T }>()
  return (head) => {
    const found = known.get(head) ?? { value: measure(head) }
    known.set(head, found)
    return found.value
  }
}

export const fallOf = once(measuredFall)

function measuredFall({
  picture: { width, height, red, green, blue },
  face,
  parts: { hair, allHair, clothes, allSkin },
  across,
  down,
}: Head): Fall {
  const reach = [0, 1].map(() => new Float32Array(rows))
  const amount = [0, 1].map(() => new Float32Array(rows))
  const cutOff: [number, number] = [0, 0]
  const leaving = new Float32Array(rows)
  let [hanging, crown, apart] = [0, 0, 0]
  for (let at = 0; at < hair.length; at++) {
    if (hair[at]! < 0.45) {
      if (allHair[at]! > 0.45 && down[at]! > 0.1 && Math.abs(across[at]!) < 1.2) apart += 1 / face.size ** 2
      continue
    }
    if (down[at]! > 0.1) hanging += 1 / face.size ** 2
    if (down[at]! < -0.1) crown += 1 / face.size ** 2
    const side = across[at]! < 0 ? 0 : 1
    const row = Math.round(clamp((down[at]! + 2) * steps, 0, rows - 1))
    const away = Math.abs(across[at]!)
    reach[side]![row] = Math.max(reach[side]![row]!, away)
    if (away > 0.2) amount[side]![row]!++
    const [x, y] = [at % width, Math.floor(at / width)]
    const isBeside = x < 2 || x > width - 3
    if (isBeside) leaving[row]! += 1 / (2 * face.size)
    // A white margin, straight or slanted, ends the photo as its frame does.
    const next = Math.min(hair.length - 1, at + 3 * width)
    const isMargin = red[next]! + green[next]! + blue[next]! > 2.985
    if (isBeside || isMargin || y > height - 4) cutOff[side]! += 1 / (3 * face.size)
  }
  const soft = reach.map((side) => blurred(side, 1, rows, 4))
  // A lock of 0.15 faces still counts, single hairs below it don't.
  const least = (face.size ** 2 / steps) * 0.15
  const ends = amount.map((side) => side.findLastIndex((count) => count > least) / steps - 2) as [number, number]
  return {
    ends,
    cutOff,
    hanging,
    crown,
    apart,
    beside: (until) => leaving.reduce((sum, count, row) => (row / steps - 2 < until ? sum + count : sum), 0),
    below: (from, aside) => {
      const sum = { hair: 0, skin: 0, cloth: 1, other: 0 }
      for (let at = 0; at < hair.length; at++) {
        if (down[at]! < from || down[at]! > from + 1.3 || Math.abs(across[at]!) > aside) continue
        sum.hair += hair[at]!
        sum.skin += allSkin[at]!
        sum.cloth += clothes[at]!
        sum.other += Math.max(0, 1 - hair[at]! - allSkin[at]! - clothes[at]!)
      }
      return sum
    },
    reach: (toSide, toDown) => {
      const row = clamp((toDown + 2) * steps, 0, rows - 1.01)
      const side = soft[toSide < 0 ? 0 : 1]!
      return mix(side[Math.floor(row)]!, side[Math.floor(row) + 1]!, row % 1)
    },
  }
}

/** Which way the strands run at each place: across the change of light, always downwards. */
export function flowOf(
  { face: { down, size } }: Head,
  hair: Picture & { alpha: Values },
): { x: Values; y: Values; even: Values; strength: Values } {
  const { width, height, alpha } = hair
  const light = hair.green
  const [xx, yy, xy] = [0, 1, 2].map(() => new Float32Array(light.length)) as [Values, Values, Values]
  for (let at = width + 1; at < light.length - width - 1; at++) {
    if (alpha[at]! < 0.6) continue
    const [dx, dy] = [light[at + 1]! - light[at - 1]!, light[at + width]! - light[at - width]!]
    xx[at] = dx * dx
    yy[at] = dy * dy
    xy[at] = dx * dy
  }
  const [a, b, c] = [xx, yy, xy].map((plane) => blurred(plane, width, height, size * 0.045)) as [Values, Values, Values]
  const [x, y, even] = [0, 1, 2].map(() => new Float32Array(light.length)) as [Values, Values, Values]
  for (let at = 0; at < x.length; at++) {
    const angle = 0.5 * Math.atan2(2 * c[at]!, a[at]! - b[at]!) + Math.PI / 2
    const way = Math.cos(angle) * down.x + Math.sin(angle) * down.y < 0 ? -1 : 1
    x[at] = Math.cos(angle) * way
    y[at] = Math.sin(angle) * way
    even[at] = Math.hypot(a[at]! - b[at]!, 2 * c[at]!) / (a[at]! + b[at]! + 1e-6)
  }
  return { x, y, even, strength: combine(a, b, (one, other) => one + other) }
}

/** Below this hair is frizzy or curly: straight strands and cut ends look glued on. */
export const leastStraight = 0.52

/** Locks hang straight, but between them it is dark: so much does the light change there, in shares of their own. */
const mostRough = 0.22

/** The grain of a photo does not fade with its light: darker hair is taken for this light, or grain would pass for gaps. */
const leastLight = 0.07

/** 0 for frizz, curls and matted locks, towards 1 the straighter the hair. */
export const straightness = once((head) => {
  const hair = hairOf(head)
  const { width, height } = hair
  // In black hair the grain of the photo runs in all directions.
  const green = blurred(hair.green, width, height, head.face.size * 0.007)
  const { even, strength } = flowOf(head, { ...hair, green })
  let [sum, total, light, count] = [0, 1e-9, 1e-9, 0]
  for (let at = 0; at < even.length; at += 3) {
    if (hair.alpha[at]! < 0.97) continue
    const weight = Math.sqrt(strength[at]!)
    sum += even[at]! * weight
    total += weight
    light += green[at]!
    count++
  }
  const rough = ((total / Math.max(light, count * leastLight)) * head.face.size) / 300
  return rough > mostRough ? 0 : sum / total
})

function premultiplied(picture: Picture & { alpha: Values }): Picture & { alpha: Values } {
  const [red, green, blue] = planesOf(picture).map((plane) => plane.map((value, at) => value * picture.alpha[at]!)) as [
    Values,
    Values,
    Values,
  ]
  return { ...picture, red, green, blue, alpha: picture.alpha.slice() }
}

/** Hair on its way to another place; what it looks like beyond its edge is not asked for. */
export function movedHair(hair: Picture & { alpha: Values }, warp: Warp): Picture & { alpha: Values } {
  const result = warped(framed(premultiplied(hair)), warp) as Picture & { alpha: Values }
  for (const plane of planesOf(result))
    for (let at = 0; at < plane.length; at++) plane[at] = clamp(plane[at]! / Math.max(0.02, result.alpha[at]!))
  result.alpha = result.alpha.map((value) => clamp(value))
  return result
}

/** Beyond the frame nothing is known; without this the last pixels would be drawn out. */
function framed(hair: Picture & { alpha: Values }): Picture & { alpha: Values } {
  const { width, height } = hair
  for (const plane of [...planesOf(hair), hair.alpha]) {
    plane.fill(0, 0, width)
    plane.fill(0, (height - 1) * width)
    for (let y = 0; y < height; y++) plane[y * width] = plane[y * width + width - 1] = 0
  }
  return hair
}
