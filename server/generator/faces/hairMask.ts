import { place } from '@server/generator/faces/landmarks'
import { type FaceStudy, merged, partsOf, type Study } from '@server/generator/faces/study'
import { objectMasks, softened } from '@server/generator/models/photos'
import { scaled } from '@server/generator/pixels/colour'
import { type Colour, cropped, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import type { TapPoint } from '@/engine/vision/trained/tapModel'

/** The photo around one head: hair is asked for where it is large. */
interface Near {
  picture: Picture
  left: number
  top: number
  face: FaceStudy
}

/** Several steps of one job ask for the same head. */
const known = new WeakMap<FaceStudy, Promise<Values>>()

/** All the hair on the head of one person, down to its ends; no brows, beard or clothes. */
export function hairOf(study: Study, face: FaceStudy, contentFolder: string): Promise<Values> {
  let hair = known.get(face)
  if (!hair) {
    hair = found(study, face, contentFolder)
    known.set(face, hair)
  }
  return hair
}

async function found(study: Study, face: FaceStudy, contentFolder: string): Promise<Values> {
  const { picture, person } = study
  const parts = partsOf(study, face)
  const [left, right] = [-1.6, 1.6].map((by) => Math.round(face.centre.x + by * face.size)) as [number, number]
  const [top, bottom] = [-1.5, 3.2].map((by) => Math.round(face.centre.y + by * face.size)) as [number, number]
  const [x, y] = [Math.max(0, left), Math.max(0, top)]
  const [width, height] = [Math.min(picture.width, right) - x, Math.min(picture.height, bottom) - y]
  const part = (values: Values) => cutValues(values, picture.width, picture.height, x, y, width, height)
  const near: Near = { picture: cropped(picture, x, y, width, height), left: x, top: y, face }
  const guess = part(parts.hair)
  const inner = part(parts.face)
  const body = blurred(part(person), width, height, face.size * 0.04)

  const [red, green, blue] = planesOf(near.picture).map((plane) => blurred(plane, width, height, face.size * 0.01)) as [
    Values,
    Values,
    Values,
  ]
  // From the colour of this hair, 0, to that of this skin, 1.
  const toSkin = parts.skinColour.map((value, index) => value - parts.hairColour[index]!)
  const length = toSkin.reduce((sum, value) => sum + value * value, 0)
  const skinShare = (...colour: [number, number, number]) =>
    toSkin.reduce((sum, value, index) => sum + value * (colour[index]! - parts.hairColour[index]!), 0) / length
  // An ear in the shade passes for hair.
  if (length > 0.06)
    for (let at = 0; at < guess.length; at++)
      guess[at]! *= 1 - smooth(0.3, 0.55, skinShare(red[at]!, green[at]!, blue[at]!))

  const taps = tapsFor(near, guess)
  if (!taps.some(({ inside }) => inside)) return parts.hair
  const masks = (await objectMasks(near.picture, taps, contentFolder)).map((mask) => ({
    mask,
    like: agreement(mask, guess),
  }))
  const best = masks.sort((one, other) => other.like - one.like)[0]
  if (!best || best.like < 0.3) return parts.hair
  let hair = combine(best.mask, body, (value, inside) => value * smooth(0.1, 0.4, inside))
  const downs = hair.map((_, at) => downFrom(near, at % width, Math.floor(at / width)))
  const own = meanOf(
    near.picture,
    combine(hair, downs, (value, below) => (below < 0.2 ? value : 0)),
  )
  for (let at = 0; at < hair.length; at++) {
    const below = downs[at]!
    // Clothes that the model takes along have another tint.
    if (below > 0.3) hair[at]! *= smooth(0.26, 0.16, tintsApart([red[at]!, green[at]!, blue[at]!], own))
    // Above the jaw the first guess knows locks that the model takes for something else.
    hair[at] = Math.max(hair[at]!, guess[at]! * (1 - inner[at]!) * smooth(0.15, 0, below))
  }
  const bare = merged(part(parts.brows), part(parts.eyes))
  hair = grownOut(
    near,
    hair,
    product(
      body,
      bare.map((value) => 1 - value),
    ),
    inner,
    parts.skinColour,
  )
  const soft = await softened(near.picture, hair, face.size * 0.07)
  // Hair that goes on below the looked-at part fades out instead of ending in a line.
  const faded = combine(soft, downs, (value, below) => value * smooth(3.1, 2.5, below))
  // The mask reaches over the hairline a little, where skin would be dyed.
  if (length > 0.12) {
    const brow = blurred(inner, width, height, face.size * 0.03)
    const planes = planesOf(near.picture)
    for (let at = 0; at < faded.length; at++) {
      if (faded[at]! < 0.004 || brow[at]! < 0.02) continue
      const share = skinShare(planes[0][at]!, planes[1][at]!, planes[2][at]!)
      faded[at]! *= 1 - smooth(0.5, 0.95, share) * smooth(0.02, 0.2, brow[at]!)
    }
  }
  const whole = new Float32Array(person.length)
  for (let row = 0; row < height; row++)
    whole.set(faded.subarray(row * width, (row + 1) * width), (y + row) * picture.width + x)
  return whole
}

const downFrom = ({ face, left, top }: Near, x: number, y: number): number =>
  ((x + left - face.centre.x) * face.down.x + (y + top - face.centre.y) * face.down.y) / face.size

/** Points on what surely is hair, around the head, and on what hair is mistaken for. */
function tapsFor(near: Near, guess: Values): TapPoint[] {
  const { picture, face } = near
  const sure = blurred(guess, picture.width, picture.height, face.size * 0.04)
  const taps: TapPoint[] = []
  for (const degrees of [0, -35, 35, -70, 70, -100, 100, -135, 135]) {
    const angle = (degrees * Math.PI) / 180
    let best = { value: 0.85, tap: null as TapPoint | null }
    for (let away = 0.4; away < 1.1; away += 0.03) {
      const tap = inside(near, face.from(face.centre, Math.sin(angle) * away, -Math.cos(angle) * away * 1.2))
      const value = tap ? sure[Math.floor(tap.y) * picture.width + Math.floor(tap.x)]! : 0
      if (value > best.value + 0.01) best = { value, tap }
    }
    if (best.tap) taps.push(best.tap)
  }
  const others = [
    face.at(place.noseTip),
    face.at(place.leftCheek),
    face.at(place.rightCheek),
    face.from(place.chin, 0, -0.05),
    face.from(place.chin, 0, 0.13),
    face.from(place.chin, 0, 0.8),
  ]
  return [
    ...taps,
    ...others.flatMap((point) => {
      const tap = inside(near, point)
      return tap ? [{ ...tap, inside: false }] : []
    }),
  ]
}

function inside({ picture, left, top }: Near, point: Point): TapPoint | null {
  const [x, y] = [point.x - left, point.y - top]
  return x >= 0 && y >= 0 && x < picture.width && y < picture.height ? { x, y, inside: true } : null
}

function agreement(one: Values, other: Values): number {
  let [both, either] = [0, 1e-6]
  for (let at = 0; at < one.length; at++) {
    both += Math.min(one[at]!, other[at]!)
    either += Math.max(one[at]!, other[at]!)
  }
  return both / either
}

/** How many pixels of the small copy a face is wide on which hair is followed. */
const followedSize = 90

/**
 * Long ends and a fringe: what hangs on known hair and goes on in its colour, which may change on the way. `free` is where
 * hair can be. Over clothes of the same colour nobody can tell, so it stops there.
 */
function grownOut(near: Near, hair: Values, free: Values, inner: Values, skin: Colour): Values {
  const { face, picture } = near
  const scale = Math.min(1, followedSize / face.size)
  const [width, height] = [Math.ceil(picture.width * scale), Math.ceil(picture.height * scale)]
  const small = (values: Values) => reducedValues(values, picture.width, picture.height, width, height)
  const planes = planesOf(picture).map((plane) => blurred(small(plane), width, height, 0.8))
  const [known, open, oval] = [small(hair), small(free), small(inner)]
  const own = meanOf(picture, hair)
  const chest = [0.55, 0.8, 1.1].flatMap((down) => inside(near, face.from(place.chin, 0, down)) ?? [])
  const alike = chest.filter((tap) => apart(colourAround(picture, tap, face.size * 0.05), own) < 0.13)
  const stops = alike.length > 1 ? 0.45 : 3.1
  const isDistinct = apart(own, skin) > 0.3
  const mayGrow = known.map((_, at) => {
    const below = downFrom(near, (at % width) / scale, Math.floor(at / width) / scale)
    const isFringe = isDistinct && oval[at]! > 0.5 && below < -0.12
    const isEnd = oval[at]! < 0.1 && below > 0.1 && below < stops
    return open[at]! > 0.6 && (isFringe || isEnd) ? 1 : 0
  })
  const shades = [0.55, 0.75, 1, 1.2].map((by) => scaled(skin, by))
  const reach = followedSize * 0.07
  const current = known.map((value) => (value > 0.5 ? 1 : 0))
  for (let round = 0; round < 40; round++) {
    const weight = blurred(current, width, height, reach)
    const around = planes.map((plane) => blurred(product(plane, current), width, height, reach))
    let added = 0
    for (let at = 0; at < current.length; at++) {
      if (current[at] || !mayGrow[at] || weight[at]! < 0.12) continue
      const colour = planes.map((plane) => plane[at]!) as unknown as Colour
      const beside = around.map((plane) => plane[at]! / weight[at]!) as unknown as Colour
      // Steps from lock to lock may change the colour a little, but not lead over to skin or cloth.
      const away = Math.max(apart(colour, beside), apart(colour, own) * 0.8)
      if (away > 0.16 || tintsApart(colour, own) > 0.13 || shades.some((shade) => away > apart(colour, shade) * 0.7))
        continue
      current[at] = 1
      added++
    }
    if (added < 3) break
  }
  // Shine between the locks.
  const covered = blurred(current, width, height, reach / 2)
  const more = current.map((value, at) =>
    known[at]! > 0.5 ? 0 : value || (mayGrow[at]! && covered[at]! > 0.6 ? 1 : 0),
  )
  const size = (values: Values) => values.reduce((sum, value) => sum + value, 0)
  if (size(more) > size(known) * 1.1) return hair
  const soft = stretchedValues(blurred(more, width, height, 0.7), width, height, picture.width, picture.height)
  return merged(hair, soft)
}

function meanOf({ red, green, blue }: Picture, mask: Values): Colour {
  const sums = [0, 0, 0]
  let total = 1e-6
  for (let at = 0; at < mask.length; at++) {
    const share = mask[at]!
    total += share
    sums[0]! += red[at]! * share
    sums[1]! += green[at]! * share
    sums[2]! += blue[at]! * share
  }
  return [sums[0]! / total, sums[1]! / total, sums[2]! / total]
}

function colourAround(picture: Picture, { x, y }: Point, radius: number): Colour {
  const side = Math.max(1, Math.round(radius * 2))
  const part = cropped(picture, Math.round(x - radius), Math.round(y - radius), side, side)
  return meanOf(part, new Float32Array(side * side).fill(1))
}

const apart = (one: Colour, other: Colour): number =>
  Math.hypot(one[0] - other[0], one[1] - other[1], one[2] - other[2])

const tintsApart = (one: Colour, other: Colour): number =>
  Math.hypot(one[0] - one[1] - other[0] + other[1], one[1] - one[2] - other[1] + other[2])
