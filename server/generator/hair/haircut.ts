import { turnOf } from '@server/generator/faces/study'
import type { BehindHair } from '@server/generator/hair/behind'
import { withEnds, withoutCrumbs, withStrays } from '@server/generator/hair/ends'
import {
  type Fall,
  fallOf,
  flowOf,
  type Head,
  hairOf,
  leastCutOff,
  leastStraight,
  movedHair,
  straightness,
} from '@server/generator/hair/head'
import { type Restyling, restyled } from '@server/generator/hair/restyled'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { type Warp, warpFrom } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

type Hair = Picture & { alpha: Values }

/** All lengths are shares of the face's size. */
export interface Haircut extends Restyling {
  /** The ends, below the chin. */
  below?: number
  /** Half the width of the hair at its ends, and above them. */
  ends?: number
  body?: number
  /** How uneven cut ends are. */
  ragged?: number
  /** Own ends are drawn down instead of cut. */
  longer?: boolean
  sleek?: boolean
}

/** Every cut by the id that chat, editor and try-on know it by. */
export const haircuts = {
  'french-bob': { below: -0.1, ends: 0.62, body: 0.78, ragged: 0.05 },
  'classic-bob': { below: -0.03, ends: 0.7, body: 0.85, ragged: 0.1 },
  'long-bob': { below: 0.32, ends: 0.8, body: 0.9, ragged: 0.12 },
  'shoulder-length': { below: 0.6, ends: 0.95, body: 1, ragged: 0.14 },
  longer: { below: 0.75, longer: true },
  blowout: { volume: 0.13 },
  'beach-waves': { wave: { by: 0.085, long: 0.75 }, volume: 0.02 },
  sleek: { sleek: true },
} satisfies Record<string, Haircut>

const leastHanging = 0.4
/** Cropped or tied back, hair that lies flat on the head gets no fuller. */
const leastCrown = 0.42

/** Drawn out, curls become strings. */
const leastDrawn = 0.6
/** Combing takes frizz away, but bends no wave straight. */
const leastCombed = 0.76

/** Hair less straight than this has waves of its own. */
const leastWavy = 0.58
/** Behind the shoulders most of long hair is hidden: so much of it is enough for waves. */
const leastWaved = 0.2

/**
 * Where hair hides much of a chest that is bare otherwise, clothes lie under it: without them people would be undressed.
 * And what stands before somebody would grow on to the shoulders.
 */
function isDressed({ chin }: Head, fall: Fall): boolean {
  const { hair, skin, cloth, other } = fall.below(chin + 1.25, 0.75)
  const seen = skin + cloth
  return (hair < 0.1 * (hair + seen) || skin < 0.7 * seen) && other < 0.2 * (hair + seen + other)
}

/** Of a head that is turned farther, the body is mostly seen from the side: nobody could tell how its neckline goes on. */
const mostTurned = 0.3
/** Blown further aside than this, hair leaves single locks in the air; so much of it, in squares of the face's size. */
const [aside, mostAside] = [1.45, 0.15]
const hairAside = ({ face: { size }, parts, across }: Head): number =>
  parts.hair.reduce((sum, value, at) => (Math.abs(across[at]!) > aside ? sum + value : sum), 0) / size ** 2

export type Refusal = 'short' | 'tied' | 'hidden' | 'shoulders' | 'same' | 'curly' | 'crowded' | 'held'

/** Why this photo cannot carry the cut, if so; told before anything is paid. */
export function refusalOf(head: Head, cut: Haircut, fall: Fall = fallOf(head)): Refusal | null {
  const isCutOff = fall.cutOff.some((share) => share > leastCutOff)
  const least = cut.wave ? leastWaved : leastHanging
  // Of hair that goes on below the photo only a part is seen.
  if (fall.hanging < (isCutOff ? least / 2 : least)) {
    // A few locks that hang far down belong to hair that is tied up.
    if (Math.max(...fall.ends) > head.chin) return 'tied'
    // Headphones or an arm can part long hair from its head.
    if (fall.apart > leastHanging) return 'hidden'
    if (!cut.volume || cut.wave || fall.crown < leastCrown) return 'short'
  }
  // Fuller hair needs no more than what there is.
  if (cut.volume && !cut.wave) return null
  if (cut.wave) return straightness(head) < leastWavy ? 'same' : null
  const line = head.chin + (cut.below ?? 0)
  // Below the chin itself: a head that leans has another height in each corner.
  const bottom = head.chin + (head.picture.height - head.face.chin.y) / head.face.size
  const longest = isCutOff ? 3 : Math.max(...fall.ends)
  // Hair that leaves the picture sideways has no outline to go by; below the frame no cut is seen.
  if (
    fall.beside(cut.below === undefined || cut.longer ? 3 : line) > 1 ||
    (cut.below !== undefined && !cut.longer && line > bottom - 0.03)
  )
    return 'hidden'
  if (straightness(head) < (cut.longer ? leastDrawn : cut.sleek ? leastCombed : leastStraight)) return 'curly'
  if (cut.longer) return Math.min(...fall.ends) < head.chin - 0.15 ? 'short' : longest > line - 0.15 ? 'same' : null
  if (cut.below !== undefined) {
    if (longest < line + 0.1) return 'same'
    if (Math.abs(turnOf(head.face)) > mostTurned) return 'shoulders'
    if (hairAside(head) > mostAside) return 'hidden'
    // Between the new ends and the end of the photo a whole neckline would be made up from a strip of it.
    const strip = bottom - line
    if (strip > 0.12 && strip < 0.25) return 'shoulders'
    return isDressed(head, fall) ? null : 'shoulders'
  }
  return longest < head.chin - 0.2 ? 'short' : null
}

export async function withHaircut(head: Head, cut: Haircut, behind: () => Promise<BehindHair>): Promise<Picture> {
  if (cut.volume || cut.wave) return restyled(head, cut)
  const { picture, face, parts, down } = head
  const { width, height } = picture
  const { size } = face
  const fall = fallOf(head)
  const isCut = cut.below !== undefined
  const line = isCut ? head.chin + cut.below! : 3
  /** Above this height nothing moves. */
  const from = cut.sleek ? -2 : cut.longer ? -0.3 : Math.min(line - 0.95, -0.3)

  const thought = await behind()
  const ears = earsOf(head, thought.hole)
  const own = behindEars(head, hairOf(head), ears)
  const moved = cut.sleek ? combed(head, own) : own
  const warp = warpOf(head, cut, fall, line)
  const hair = movedHair(moved, warp)
  const ended = isCut && !cut.longer ? withEnds(head, hair, { line, ragged: cut.ragged ?? 0.05 }) : hair.alpha
  const free = combine(besideFace(head, ended), ears, (value, ear) => value * (1 - ear))
  // Combed hair can hang below an ear by strands too thin to be seen.
  const alpha = cut.sleek ? free : withoutCrumbs(head, free, ears)

  const hole = isCut && !cut.longer ? uncovered(head, thought, alpha, line) : leftBehind(head, thought.hole, alpha)
  // The rest can have got another colour since.
  const bare = blended(picture, thought.picture, hole)

  // Hair throws a soft shade on neck and clothes, and its own ends lie in it.
  const cast = blurred(alpha, width, height, size * 0.09)
  const below = mapPlanes(copyOf(bare), (plane) =>
    plane.map((value, at) => (hole[at] ? value * (1 - 0.65 * hole[at] * cast[at]! * thought.onBody[at]!) : value)),
  )
  const ends = mapPlanes(hair, (plane) =>
    plane.map((value, at) => value * (1 - 0.25 * smoothStep(down[at]!, line - 0.3, line))),
  )
  const laid = blended(below, ends, alpha)
  const result = isCut && !cut.longer ? withStrays(head, laid, { ...ends, alpha }, line) : laid
  // Combed hair still begins with single hairs.
  const forehead = cut.sleek && blurred(parts.face, width, height, size * 0.05)
  return blended(
    picture,
    result,
    down.map((value, at) =>
      forehead && value < -0.1 ? smoothStep(forehead[at]!, 0.3, 0.03) : smoothStep(value, from, from + 0.06),
    ),
  )
}

/** What a shorter cut uncovers. Where hair has stayed, so does all beside it, and what is seen of neck and clothes. */
function uncovered(
  { picture: { width, height }, face: { size }, parts, down }: Head,
  { hole, hair }: BehindHair,
  alpha: Values,
  line: number,
): Values {
  const gone = combine(hair, alpha, (before, after) =>
    before < 0.02 ? 0 : (clamp(before - after) / before) * smoothStep(before, 0.02, 0.1),
  )
  const left = blurred(gone, width, height, size * 0.02)
  const near = blurred(alpha, width, height, size * 0.03)
  return hole.map((open, at) => {
    const isPlace = 1 - Math.max(parts.allSkin[at]!, parts.clothes[at]!)
    const isBelow = smoothStep(down[at]!, line - 0.03, line + 0.06)
    return open * Math.max(smoothStep(left[at]!, 0.05, 0.3), isBelow, isPlace * smoothStep(near[at]!, 0.06, 0))
  })
}

/**
 * Hair that keeps its length uncovers only what it lay on and has wholly left: the dark between it and the neck stays, and
 * no pale rim shows where a strand has moved by its own width.
 */
function leftBehind(head: Head, hole: Values, alpha: Values): Values {
  const { picture, face, parts, across, down, chin } = head
  const near = blurred(alpha, picture.width, picture.height, face.size * 0.02)
  return hole.map((open, at) => {
    // Beside the neck there is more hair behind it.
    const isFree = Math.max(smoothStep(Math.abs(across[at]!), 0.5, 0.7), smoothStep(down[at]!, chin + 0.45, chin + 0.7))
    return open * isFree * smoothStep(parts.hair[at]!, 0.15, 0.5) * smoothStep(near[at]!, 0.25, 0.03)
  })
}

/** Ears stand before the hair, and cheeks at their height: what is bare there stays so. */
const earsOf = ({ parts, down }: Head, hole: Values): Values =>
  parts.allSkin.map((value, at) =>
    hole[at] ? 0 : value * (1 - parts.hair[at]!) * (down[at]! > -0.35 ? smoothStep(down[at]!, 0.4, 0.28) : 0),
  )

/** Their gap would move with the hair: behind them it goes on. */
function behindEars({ picture: { width, height }, face: { size }, parts, down }: Head, hair: Hair, ears: Values): Hair {
  const near = blurred(hair.alpha, width, height, size * 0.07)
  const beside = blurred(ears, width, height, size * 0.04)
  const gap = hair.alpha.map((value, at) =>
    parts.face[at]! < 0.5
      ? (1 - value) *
        smoothStep(near[at]!, 0.12, 0.35) *
        smoothStep(beside[at]!, 0.03, 0.15) *
        smoothStep(down[at]!, 0.3, 0.18)
      : 0,
  )
  const filled = mapPlanes(copyOf(hair), (plane) => {
    const around = blurred(product(plane, hair.alpha), width, height, size * 0.07)
    return plane.map((value, at) => mix(value, (0.8 * around[at]!) / (near[at]! + 1e-4), gap[at]!))
  })
  return { ...filled, alpha: combine(hair.alpha, gap, (value, more) => value + more) }
}

/** Locks that move must not come to lie over the eyes or the mouth. */
function besideFace({ picture: { width, height }, face: { size }, parts }: Head, alpha: Values): Values {
  const inner = blurred(parts.face, width, height, size * 0.05)
  const near = blurred(parts.hair, width, height, size * 0.012)
  return alpha.map((value, at) =>
    Math.min(value, mix(1, smoothStep(near[at]!, 0.1, 0.6), smoothStep(inner[at]!, 0.45, 0.7))),
  )
}

/** Ears and face keep their place: hair moves only outside of them. */
const beside = (down: number) => mix(0.6, 0.42, smoothStep(down, 0.2, 0.5))

/** So much farther the hair of a head reaches that is turned to the side, in shares of the face's size. */
const behindEar = 0.8

/** Cut ends bend towards the neck by so much. */
const inwards = 0.09

/** One warp for all: for each place, where in the photo its hair comes from. */
function warpOf(head: Head, cut: Haircut, fall: Fall, line: number): Warp {
  const {
    picture: { width, height },
    face,
  } = head
  // Cut hair hangs where it hung; to get longer it is drawn down by so much.
  const drops = fall.ends.map((end, side) =>
    cut.longer && fall.cutOff[side]! <= leastCutOff ? clamp(end - line, -0.6, 0) : 0,
  )
  const turn = turnOf(face)
  // An ear parts the hair beside the face: its gap must not be drawn down.
  const startAt = (across: number) => mix(0.22, -0.25, smoothStep(Math.abs(across), 0.58, 0.72))
  return warpFrom(width, height, 2, (x, y) => {
    const [dx, dy] = [(x - face.centre.x) / face.size, (y - face.centre.y) / face.size]
    const across = dx * face.right.x + dy * face.right.y
    const down = dx * face.down.x + dy * face.down.y
    const side = Math.sign(across)
    const drop = mix(drops[0]!, drops[1]!, smoothStep(across, -0.3, 0.3))
    const start = startAt(across)
    const source = drop ? down + drop * clamp((down - start) / (line - start), 0, 1.3) ** 1.5 : down
    const inner = beside(down)
    const away = Math.max(0, Math.abs(across) - inner)
    // Of a turned head one sees more behind the averted ear.
    const back = Math.max(0, -side * turn) * behindEar
    if (!away) return head.at(across, source)
    const kept = keptOf(cut, fall.reach(across, source), inner, down, line, back)
    const bent = cut.ends ? inwards * smoothStep(down, line - 0.35, line + 0.1) ** 2 * smoothStep(away, 0, 0.15) : 0
    return head.at(across + side * (away / kept - away + bent), source)
  })
}

/** How much of its way out a strand keeps, so that all hair gets the outline of the cut. */
function keptOf(
  { body, ends }: Haircut,
  reach: number,
  inner: number,
  down: number,
  line: number,
  back: number,
): number {
  if (!body || !ends) return 1
  const wanted = back + mix(body, ends, smoothStep(down, line - 0.45, line) ** 1.3)
  return mix(
    1,
    clamp((wanted - inner) / Math.max(0.1, reach - inner), 0.45, 1),
    smoothStep(down, line - 0.95, line - 0.3),
  )
}

/** Evened along the strands: frizz goes, locks and shine stay. */
function combed(head: Head, hair: Hair): Hair {
  const { width, height, alpha } = hair
  const flow = flowOf(head, hair)
  const reach = Math.round(head.face.size * 0.07)
  const result = { ...copyOf(hair), alpha: alpha.map((value) => smoothStep(value, 0.35, 0.85)) }
  const [old, even] = [planesOf(hair), planesOf(result)]
  for (let at = 0; at < alpha.length; at++) {
    if (alpha[at]! < 0.02) continue
    const sum = [0, 0, 0]
    let weight = 0
    for (const way of [-1, 1]) {
      let [x, y] = [at % width, Math.floor(at / width)]
      for (let step = 0; step <= reach; step++) {
        const place = Math.round(y) * width + Math.round(x)
        if (x < 0 || y < 0 || x > width - 1 || y > height - 1 || alpha[place]! < 0.4) break
        const share = 1 - step / (reach + 1)
        for (let channel = 0; channel < 3; channel++) sum[channel]! += old[channel]![place]! * share
        weight += share
        x += flow.x[place]! * way
        y += flow.y[place]! * way
      }
    }
    if (weight)
      for (let channel = 0; channel < 3; channel++)
        even[channel]![at] = mix(old[channel]![at]!, sum[channel]! / weight, 0.75)
  }
  return result
}
