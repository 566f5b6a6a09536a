import { ends } from '@server/generator/nails/finder'
import type { Hand } from '@server/generator/nails/hands'
import { fitted, type Oval, outOf } from '@server/generator/nails/oval'
import { isSkin, type Redness, rednessIn, sizeOf, violetOf } from '@server/generator/nails/redness'
import { type Nail, type Paint, placeOn, rays, reachOf } from '@server/generator/nails/shape'
import { blurred } from '@server/generator/pixels/values'
import { filledHoles, piecesOf } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { mix, smoothStep } from '@/platform/numbers'

interface Place {
  x: number
  y: number
}

/** All pixels that hang together and are as red as polish. */
interface Spot extends Place {
  pixels: number[]
  /** How much redder it is than the skin around it. */
  value: number
}

const middleOf = (values: number[], share = 0.5): number =>
  values.sort((one, other) => one - other)[Math.floor(values.length * share)]!

/** The redness of bright polish is at least this far from that of the skin; dark or pale polish comes closer. */
const [leastRed, leastBright] = [0.95, 1.3]
/** A red pattern beside a hand has more spots than any hands have nails. */
const mostTries = 30
/** In the shade and from the side it is less: so many shares of the usual are looked for one after the other. */
const levels = [0.8, 0.65, 0.52, 0.42, 0.34, 0.27]

/**
 * Nothing else on a hand is as red as red nails, so each spot of it is one, however little of it shows; `cutAt` gives what
 * looks like a nail at a place, and has the last word on doubtful ones. Null where no hand has any.
 */
export async function redNails(
  picture: Pixels,
  hands: readonly Hand[],
  mayBeThere: (place: Place) => boolean,
  cutAt: (oval: Oval) => Promise<Nail | null>,
): Promise<Nail[] | null> {
  const { width, height, data } = picture
  const redness = rednessIn(picture, hands)
  const { over } = redness
  const strong: number[] = []
  // A red flower elsewhere says nothing about the nails.
  const isByHand = (at: number) =>
    !hands.length ||
    hands.some((hand) => {
      const { x, y } = hand.joints[9]!
      return Math.hypot(x - (at % width), y - at / width) < 2 * sizeOf(hand)
    })
  for (const [at, value] of over.entries())
    if (value > 0.9 && violetOf(data[at * 4 + 1]!, data[at * 4 + 2]!) > 0.2 && isByHand(at)) strong.push(value)
  const usual = strong.length < 20 ? 0 : middleOf(strong, 0.6)
  if (usual < leastRed) return null

  const owners = new Uint8Array(over.length)
  const isBeside = (at: number) => owners[at - 1] || owners[at + 1] || owners[at - width] || owners[at + width]
  const shaped = async (pixels: number[]): Promise<Shape> => {
    const spot = spotOf(picture, over, pixels)
    const oval = ovalOf(picture, over, spot, hands)
    const cut = await cutAt(oval)
    return { spot, oval, isSeen: cut !== null, whole: cut && isAround(cut, spot, width) ? cut : null }
  }
  const shapes: Shape[] = []
  let tries = 0
  const nails: Nail[] = []
  for (const level of levels) {
    const open = new Uint8Array(over.length)
    for (const [at, value] of over.entries()) if (value > level * usual && !owners[at]) open[at] = 1
    for (const pixels of piecesOf(open, width, height).sort((one, other) => other.length - one.length)) {
      if (pixels.length < 12 || tries > mostTries || pixels.some(isBeside)) continue
      const spot = spotOf(picture, over, pixels)
      const isHalf = shapes.some(({ oval }) => outOf(oval, spot.x, spot.y) < 1.6)
      const sure = sureness(picture, redness, spot, hands, usual, isHalf)
      if (sure < 0.1 || !mayBeThere(spot)) continue
      // A broad shine can part a nail in two.
      const half = shapes.findIndex((other, at) => {
        const out = outOf(other.oval, spot.x, spot.y)
        if (Math.min(sure, nails[at]!.worth) < 0.7)
          return out < 2.4 || Math.hypot(other.oval.x - spot.x, other.oval.y - spot.y) < 1.3 * other.oval.long
        return out < (pixels.length < other.spot.pixels.length * 0.6 ? 1.6 : 1.3)
      })
      tries++
      const shape = await shaped(half < 0 ? pixels : [...shapes[half]!.spot.pixels, ...pixels])
      const index = half < 0 ? nails.length : half
      const { oval, isSeen } = shape
      // A red drink grows without end below what looked like the edge of a nail.
      if (oval.long * oval.wide > 9 * shape.spot.pixels.length) continue
      if (
        oval.wide < oval.long * 0.15 ||
        (index === nails.length && sure < 0.32 && !(isSeen && isAtTip(spot, hands, 0.15)))
      )
        continue
      shapes[index] = shape
      const nail = nailOf(picture, over, shape)
      nails[index] = { ...nail, worth: Math.max(sure, nails[index]?.worth ?? 0) }
      const { left, top, width: across, places } = nail.paint
      for (const [at, place] of places.entries())
        if (place) owners[(top + Math.floor(at / across)) * width + left + (at % across)] = 1
    }
  }
  // A red cord behind the hand is no nail: those are about as long as each other.
  const longest = 2.2 * middleOf(nails.map(({ long }) => long))
  const alike = nails.filter(({ long, worth }) => worth > 0.7 || long < longest)
  return (await areOfHand(alike, hands, usual, cutAt)) ? alike : null
}

interface Shape {
  spot: Spot
  oval: Oval
  isSeen: boolean
  /** What the cutter shows there, if it means the same nail: it knows where that ends below a broad shine. */
  whole: Nail | null
}

function nailOf(picture: Pixels, over: Float32Array, { spot, oval, whole }: Shape): Nail & { paint: Paint } {
  const nail = whole ?? { ...oval, edge: new Float32Array(rays).fill(1), worth: 0 }
  const outAt = (x: number, y: number) => (whole ? reachOf(whole, ...placeOn(whole, x, y)) : outOf(oval, x, y))
  return { ...nail, paint: paintOf(picture, likenessTo(picture, over, spot), nail, outAt) }
}

function isAround(nail: Nail, { pixels }: Spot, width: number): boolean {
  const inside = pixels.filter((at) => reachOf(nail, ...placeOn(nail, (at % width) + 0.5, at / width)) < 1.15)
  const larger = (Math.PI * nail.long * nail.wide) / pixels.length
  return nail.worth > 0.9 && inside.length > pixels.length * 0.8 && larger < 4
}

/** A checked shirt beside a hand has many red spots, but none that looks like a nail. */
async function areOfHand(
  nails: readonly Nail[],
  hands: readonly Hand[],
  usual: number,
  cutAt: (oval: Oval) => Promise<Nail | null>,
): Promise<boolean> {
  const isBright = usual > leastBright && hands.length > 0
  const areSure = (least: number, count: number) => nails.filter(({ worth }) => worth > least).length >= count
  const areAtTips = nails.filter((nail) => nail.worth > 0.7 && isAtTip(nail, hands, 0.25)).length > 1
  if (!areAtTips && !(isBright ? areSure(1, 1) || areSure(0.6, 3) : areSure(0.95, 3))) return false
  if (hands.length && !nails.some((nail) => isAtTip(nail, hands, 0.45))) return false
  let seen = 0
  for (const nail of nails) if (await cutAt(nail)) seen++
  return seen >= nails.length / (hands.length ? 3 : 2)
}

const isAtTip = ({ x, y }: Place, hands: readonly Hand[], reach: number): boolean =>
  hands.some((hand) =>
    ends.some(([, tip]) => Math.hypot(hand.joints[tip]!.x - x, hand.joints[tip]!.y - y) < sizeOf(hand) * reach),
  )

function spotOf({ width }: Pixels, over: Float32Array, pixels: number[]): Spot {
  let [x, y] = [0, 0]
  for (const at of pixels) {
    x += ((at % width) + 0.5) / pixels.length
    y += (Math.floor(at / width) + 0.5) / pixels.length
  }
  return { x, y, pixels, value: middleOf(pixels.map((at) => over[at]!)) }
}

/**
 * How surely a spot is polish, from about 0 to 2. Red things beside a hand are larger than its nails or have no skin around
 * them. The shade between fingers is red as well, but it fades into the skin, and it has less blue.
 */
function sureness(
  { width, data }: Pixels,
  { over, onHand }: Redness,
  spot: Spot,
  hands: readonly Hand[],
  usual: number,
  isHalf: boolean,
): number {
  const { x, y, pixels, value } = spot
  const closest = hands
    .flatMap((hand) => {
      const size = sizeOf(hand)
      return hand.joints.map((joint) => ({ size, far: Math.hypot(joint.x - x, joint.y - y) / size }))
    })
    .reduce((one, other) => (other.far < one.far ? other : one), {
      // Fingers may be all that a photo shows of a hand.
      size: Math.max(width, over.length / width) * 0.35,
      far: hands.length ? 9 : 0.5,
    })
  const share = pixels.length / closest.size ** 2
  if (closest.far > 1.5 || share < 0.0002 || share > (value > 0.9 * usual ? 0.35 : 0.08)) return 0

  const own = new Set(pixels)
  const gap = Math.max(3, Math.round(Math.sqrt(pixels.length) * 0.3))
  const around = new Set(pixels.flatMap((at) => [at - gap, at + gap, at - gap * width, at + gap * width]))
  const beside = [...around].filter((at) => !own.has(at) && at >= 0 && at < over.length)
  const skin = beside.filter((at) => isSkin(data[at * 4]!, data[at * 4 + 1]!, data[at * 4 + 2]!))
  const belongs = isAtTip(spot, hands, 0.22) ? 2 : skin.reduce((most, at) => Math.max(most, onHand[at]!), 0)
  if (!belongs) return 0
  // Right at a fingertip a nail is to be expected; red things in a picture or on a table have no skin around them.
  const isExpected = isAtTip(spot, hands, 0.12)
  if (skin.length < beside.length * (isAtTip(spot, hands, 0.22) ? 0.25 : 0.5)) return 0
  const [red, green, blue] = [0, 1, 2].map((channel) => middleOf(pixels.map((at) => data[at * 4 + channel]!)))
  // Where hardly any light is left, the tint tells nothing.
  const violet = Math.max(green!, blue!) < 6 ? -0.2 : violetOf(green!, blue!)
  // No shade of skin is violet, dark polish is.
  if (red! < (violet > 0.25 ? 0.3 : 0.5) * middleOf(skin.map((at) => data[at * 4]!))) return 0
  const fading = middleOf(
    beside.map((at) => Math.max(0, over[at]!)),
    0.75,
  )
  const plain = value / usual + violet - (0.5 * fading) / value
  // Food can be red and beside the colours of skin, but hardly as clearly as a nail. The other half of a nail is one anyway.
  if (belongs < 2 && plain < 0.45 && !isHalf) return 0
  return isExpected && violet > -0.1 ? Math.max(plain, plain + 0.42 - (0.5 * fading) / value) : plain
}

/** Shine at its edge bites into the red of a nail, and the shade beside it can be red as well: the nail itself is an oval. */
function ovalOf(picture: Pixels, over: Float32Array, { x, y, pixels, value }: Spot, hands: readonly Hand[]): Oval {
  const { width, height } = picture
  let [xx, yy, xy] = [0, 0, 0]
  for (const at of pixels) {
    const [right, down] = [(at % width) + 0.5 - x, Math.floor(at / width) + 0.5 - y]
    xx += (right * right) / pixels.length
    yy += (down * down) / pixels.length
    xy += (right * down) / pixels.length
  }
  const spread = Math.hypot((xx - yy) / 2, xy)
  const [longer, shorter] = [1, -1].map((sign) => 2 * Math.sqrt(Math.max(0.3, (xx + yy) / 2 + sign * spread)))
  const axis = 0.5 * Math.atan2(2 * xy, xx - yy) + Math.PI / 2
  const way = wayAt(picture, { x, y }, longer!, hands)
  // The longer side of a longish nail is its own direction; on a round one the finger tells more.
  const angle = way + Math.atan(Math.tan(axis - way)) * smoothStep(longer! / shorter!, 1.2, 1.6)
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  const long = 2 * Math.sqrt(Math.max(0.3, xx * sin * sin - 2 * xy * sin * cos + yy * cos * cos))
  const wide = 2 * Math.sqrt(Math.max(0.3, xx * cos * cos + 2 * xy * sin * cos + yy * sin * sin))
  const likeness = likenessTo(picture, over, { pixels, value })
  return fitted({ x, y, long, wide, angle }, (column, row) => {
    if (column < 0 || row < 0 || column >= width || row >= height) return 0
    const share = likeness(row * width + column)
    if (share > 0.3) return smoothStep(share, 0.3, 0.6)
    // A little redder than the skin can be a shine on the nail.
    return -mix(0.3, 1, smoothStep(share, 0.12, 0.04))
  })
}

/**
 * How much a pixel is like the polish of a spot, from 0 to 1. Where a nail mirrors the sky it is paler, but brighter as well,
 * and unlike skin not yellow.
 */
function likenessTo({ data }: Pixels, over: Float32Array, { pixels, value }: Pick<Spot, 'pixels' | 'value'>) {
  const usual = middleOf(pixels.map((at) => data[at * 4]!))
  return (at: number): number => {
    const share = over[at]! / value
    const [red, green, blue] = [data[at * 4]!, data[at * 4 + 1]!, data[at * 4 + 2]!]
    return share > 0.14 && red > usual * 1.1 && violetOf(green, blue) > -0.03 ? Math.max(0.6, share) : share
  }
}

/** All of the oval but what hides it, and the red that goes on beside it. */
function paintOf(
  { width, height, data }: Pixels,
  likeness: (at: number) => number,
  oval: Oval,
  outAt: (x: number, y: number) => number,
): Paint {
  const reach = Math.ceil(Math.max(oval.long, oval.wide) * 1.8 + 4)
  const [left, top] = [Math.max(0, Math.round(oval.x) - reach), Math.max(0, Math.round(oval.y) - reach)]
  const across = Math.min(width, Math.round(oval.x) + reach) - left
  const down = Math.min(height, Math.round(oval.y) + reach) - top
  const places = Uint8Array.from({ length: across * down }, (_, here) => {
    const [column, row] = [left + (here % across), top + Math.floor(here / across)]
    const [at, out] = [row * width + column, outAt(column + 0.5, row + 0.5)]
    const share = likeness(at)
    // Beyond a long shine the other half of a nail is as red as this one; shade is not.
    if (out > 1) return out < 2.4 && share > (out < 1.25 ? 0.45 : 0.7) ? 1 : 0
    const isDark = data[at * 4]! < 45 && share < 0.25
    return isDark || (out > 0.8 && share < 0.03) ? 0 : 1
  })
  const smooth = blurred(Float32Array.from(places), across, down, oval.wide * 0.25).map((share) =>
    share > 0.5 ? 1 : 0,
  )
  const pieces = piecesOf(Uint8Array.from(smooth), across, down).sort((one, other) => other.length - one.length)
  const whole = new Uint8Array(places.length)
  for (const at of pieces[0] ?? []) whole[at] = 1
  return {
    left,
    top,
    width: across,
    height: down,
    scale: 1,
    places: Float32Array.from(filledHoles(whole, across, down, whole.length)),
  }
}

/** Behind a nail is skin, before it mostly not; the closest finger helps, as far as its joints can be trusted. */
function wayAt(picture: Pixels, { x, y }: Place, long: number, hands: readonly Hand[]): number {
  const { width, height, data } = picture
  let [right, down] = [0, 0]
  for (const far of [1.5, 2.1, 2.7])
    for (let turn = 0; turn < 32; turn++) {
      const [u, v] = [Math.cos((turn * Math.PI) / 16), Math.sin((turn * Math.PI) / 16)]
      const [column, row] = [Math.floor(x + u * long * far), Math.floor(y + v * long * far)]
      const at = (row * width + column) * 4
      if (column < 0 || row < 0 || column >= width || row >= height) continue
      if (!isSkin(data[at]!, data[at + 1]!, data[at + 2]!)) continue
      right -= u / 2
      down -= v / 2
    }
  const fingers = hands.flatMap((hand) =>
    ends.map(([from, to]) => {
      const [joint, tip] = [hand.joints[from]!, hand.joints[to]!]
      const finger = Math.hypot(tip.x - joint.x, tip.y - joint.y) || 1
      return {
        far: Math.hypot(tip.x - x, tip.y - y) / sizeOf(hand),
        // Where a nail is larger than its hand can have it, the joints are wrong.
        isSmall: long > 0.25 * sizeOf(hand),
        right: (tip.x - joint.x) / finger,
        down: (tip.y - joint.y) / finger,
      }
    }),
  )
  const [closest] = fingers.sort((one, other) => one.far - other.far)
  if (!closest) return Math.atan2(right, -down)
  const trust = closest.isSmall ? 0 : closest.far < 0.12 ? 10 : closest.far < 0.25 ? 4 : 0
  return Math.atan2(right + trust * closest.right, -(down + trust * closest.down))
}
