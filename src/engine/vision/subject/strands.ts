import { type CoarseMask, coarsePart } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import { boxOf, within } from '@/engine/vision/subject/shape'
import {
  type Planes,
  planesOf,
  reducedMask,
  softMeans,
  stretched,
  windowMeans,
} from '@/engine/vision/trained/colourFit'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { evidence, type Side, sideOf, strangeness, unlikeliness } from '@/engine/vision/trained/sides'
import type { Pixels } from '@/platform/codec'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** Single hairs are looked for on so many pixels around the head. */
const mostSeen = 900_000
/** Hair is loose so far around its outline, in shares of its size. */
const loose = 0.07
/** Shares of hair in a pixel are tried in so many steps. */
const steps = 8
/** How much the known shape counts beside the colours, also where it was sure twice before a ground that varies so much. */
const [habit, sureHabit, unrest] = [14, 60, [0.01, 0.04]] as const
/** Skin between strands differs by less than this from that of the face, in deviations squared. */
const usualSkin = 8
/** A wall between locks has its usual colour, and is no hair by so much. */
const [usualWall, surelyWall] = [9, 20]
/** Colours that differ by more, in deviations squared, are of something else. */
const usual = 3
/** Where so much of all around is somebody, nothing shows through. */
const enclosed = [0.82, 0.92] as const
/** A breath of hair is none, and where there is nearly all of it no ground is seen. */
const [faint, nearlyAll] = [0.2, 0.86]

/**
 * The mask with the hair's own outline, down to single strands. There each pixel is part hair, part ground: both colours are
 * known from close by, and so its own one tells how much of each it holds. `shown` is what hides the hair, such as the face.
 */
export function withStrands(
  picture: Pixels,
  mask: Uint8ClampedArray,
  shape: CoarseMask,
  hair: CoarseMask,
  shown?: CoarseMask,
): Uint8ClampedArray {
  const box = boxOf(hair, 0.5)
  if (!box) return mask
  const room = 0.15 * Math.max(box.width, box.height)
  const part = within(picture, box, picture.width / hair.width, room, room)
  const scale = Math.min(1, Math.sqrt(mostSeen / (part.width * part.height)))
  const [width, height] = [part.width, part.height].map((side) => Math.max(1, Math.round(side * scale))) as [
    number,
    number,
  ]
  const locks = coarsePart(hair, picture, part, width, height)
  const share = coarsePart(shape, picture, part, width, height)
  const head: Head = {
    colours: planesOf(resized(picture, width, height, part)),
    ...{ share, locks, reach: Math.max(3, Math.round(loose * Math.sqrt(sumOf(locks)))) },
    before: reducedMask(mask, picture.width, part, width, height),
    hidden: shown && coarsePart(shown, picture, part, width, height),
  }
  const { found, zone } = strandsOf(head)
  const [strands, where] = [found, zone].map((values) => stretched(values, width, height, part.width, part.height))
  const result = mask.slice()
  for (let y = 0, from = 0; y < part.height; y++)
    for (let x = 0, at = (part.y + y) * picture.width + part.x; x < part.width; x++, at++, from++)
      result[at] = mix(mask[at]!, strands![from]! * 255, where![from]!)
  return result
}

interface Head {
  colours: Planes
  /** How much of each place belongs to somebody, by the known shape and by the mask that came before. */
  share: Float32Array
  before: Float32Array
  locks: Float32Array
  hidden?: Float32Array
  reach: number
}

/** How much of each pixel is somebody, and the zone in which that is told. */
function strandsOf(head: Head): Record<'found' | 'zone', Float32Array> {
  const { colours, share, locks, before, reach } = head
  const { width, height } = colours
  const soft: Soft = (values, far) => softMeans(values, width, height, Math.max(1, Math.round(far)))
  const isSolid = share.map((value, at) => (value > 0.9 ? locks[at]! : 0))
  const deepHair = windowMeans(isSolid, width, height, 2).map((value) => (value > 0.9 ? 1 : 0))
  const sides = sidesOf(head, deepHair)
  const outline = soft(share, reach / 6)
  const deep = soft(
    locks.map((value, at) => (Math.min(value, share[at]!) > 0.5 ? 1 : 0)),
    reach / 2,
  )
  const zone = zoneOf(head, soft, sides)
  const found = zone.map((value, at) => {
    if (!value) return 0
    const { ground, isNear, restless } = sides.groundAt(at)
    if (Math.min(sides.own.near[at]!, ground.near[at]!) < 0.002) {
      zone[at] = value * smoothStep(deep[at]!, 0.95, 0.99)
      return 1
    }
    if (!isNear && restless > 0.5) return before[at]!
    const said = clamp(outline[at]!, 0.01, 0.99)
    const expected = 1 / (1 + ((1 - said) / said) ** 2)
    const isSure = smoothStep(Math.min(expected, before[at]!), 0.8, 1)
    const trust = mix(habit, sureHabit, isSure * restless)
    const costs = Array.from({ length: steps + 1 }, (_, step) => {
      const part = step / steps
      return unlikeliness(colours, at, sides.own, ground, part) + trust * (part - expected) ** 2
    })
    // Far from the outline a thin dark line can as well be a shelf.
    const isLine = restless * smoothStep(outline[at]!, 0.15, 0.02)
    return clamp(lowestOf(costs) / steps) * (1 - isLine)
  })
  // Thin hairs are seen however little of a pixel they fill; the same all around is haze.
  const haze = soft(found, 1 + reach / 10)
  for (let at = 0; at < found.length; at++) {
    const least = Math.min(faint, 0.03 + 0.6 * haze[at]!)
    found[at] = clamp((found[at]! - least) / (nearlyAll - least))
  }
  // Shine on hair is a single streak, a gap between locks is wide.
  const open = soft(
    found.map((value, at) => zone[at]! * (1 - value)),
    reach / 3,
  )
  // Beyond the shape there are single hairs only: what is broad is something dark behind.
  const broad = soft(
    found.map((value, at) => (outline[at]! < 0.3 ? value : 0)),
    1 + reach / 10,
  )
  for (let at = 0; at < found.length; at++) {
    const filled = Math.max(found[at]!, smoothStep(deep[at]!, 0.97, 1) * smoothStep(open[at]!, 0.6, 0.4))
    found[at] = filled * (1 - smoothStep(outline[at]!, 0.3, 0.1) * smoothStep(broad[at]!, 0.4, 0.65))
  }
  const all = before.map((value, at) => mix(value, found[at]!, zone[at]!))
  // Deep inside nothing is seen through, whatever its colours look like; gaps between fingers were known before.
  const inside = soft(all, reach / 2).map((value, at) =>
    sides.isWall(at) ? 0 : smoothStep(value, ...enclosed) * smoothStep(before[at]!, 0.25, 0.55),
  )
  const whole = all.map((value, at) => mix(value, 1, inside[at]!))
  const linked = Uint8Array.from(windowMeans(whole, width, height, 1), (value) => (value > 0.07 ? 1 : 0))
  const solid = Uint8Array.from(share, (value, at) => (Math.min(value, before[at]!) > 0.95 ? 1 : 0))
  const joined = piecesOn(linked, solid, width, height)
  return {
    found: whole.map((value, at) => (joined[at] || !zone[at] ? value : 0)),
    zone: zone.map((value, at) => (value + inside[at]! > 0 ? 1 : 0)),
  }
}

type Soft = (values: Float32Array, far: number) => Float32Array

interface Sides {
  own: Side
  /** The ground around a place, whether it is close by, and how much it varies. */
  groundAt(at: number): { ground: Side; isNear: boolean; restless: number }
  isSkin(at: number): boolean
  isWall(at: number): boolean
}

/** What is known of the colours of hair, ground and skin. */
function sidesOf({ colours, share, hidden, reach }: Head, inside: Float32Array): Sides {
  const own = sideOf(colours, inside, 2 * reach)
  const outside = share.map((value) => (value < 0.03 ? 1 : 0))
  const around = sideOf(colours, outside, reach)
  // Loose hairs before a sky are none of its colours.
  const isLoose = (at: number) => strangeness(colours, at, around) > usual && evidence(colours, at, own, around) > 0
  const bare = outside.map((value, at) => (value && !isLoose(at) ? 1 : 0))
  const [beside, anywhere] = [sideOf(colours, bare, reach), sideOf(colours, bare, 5 * reach)]
  const skin = hidden && sideOf(colours, hidden, 2 * reach)
  const groundAt = (at: number) => {
    const isNear = beside.near[at]! > 0.003
    const ground = isNear ? beside : anywhere
    const varied = ground.spread[0]![at]! + ground.spread[3]![at]! + ground.spread[5]![at]!
    return { ground, isNear, restless: smoothStep(varied, ...unrest) }
  }
  return {
    own,
    groundAt,
    isSkin: (at) =>
      skin !== undefined && share[at]! > 0.5 && skin.near[at]! > 0.005 && strangeness(colours, at, skin) < usualSkin,
    isWall(at) {
      const { ground, restless } = groundAt(at)
      const isUsual = restless < 0.5 && strangeness(colours, at, ground) < usualWall
      return isUsual && evidence(colours, at, ground, own) > surelyWall
    },
  }
}

/** Where hair ends, and not skin or clothes; between locks a plain wall is known again. */
function zoneOf({ share, locks, hidden, reach }: Head, soft: Soft, { isSkin, isWall }: Sides): Float32Array {
  const hairy = soft(
    share.map((value, at) => value * locks[at]!),
    2 * reach,
  )
  const body = soft(share, 2 * reach)
  const [around, near] = [soft(locks, reach), soft(locks, reach / 8)]
  return share.map((value, at) => {
    const isHair = smoothStep(hairy[at]! / (body[at]! + 1e-4), 0.45, 0.7) * smoothStep(around[at]!, 0.01, 0.08)
    if (!isHair || isSkin(at)) return 0
    const isOther = smoothStep(value, 0.5, 0.9) * smoothStep(near[at]!, 0.5, 0.15)
    return isHair * (1 - Math.max(isOther && !isWall(at) ? isOther : 0, hidden?.[at] ?? 0))
  })
}

/** Where between its steps a smooth curve is lowest. */
function lowestOf(values: readonly number[]): number {
  const at = values.indexOf(Math.min(...values))
  const [before, here, after] = [values[at - 1], values[at]!, values[at + 1]]
  if (before === undefined || after === undefined) return at
  return at + (before - after) / (2 * (before + after - 2 * here) + 1e-6)
}
