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
  premultiplied,
  straightness,
} from '@server/generator/hair/head'
import { showsShoulders } from '@server/generator/hair/shoulders'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { warped, warpFrom } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

type Hair = Picture & { alpha: Values }

/** All lengths are shares of the face's size. */
export interface Haircut {
  /** The ends, below the chin. */
  below?: number
  /** Half the width of the hair at its ends, and above them. */
  ends?: number
  body?: number
  /** How uneven cut ends are. */
  ragged?: number
  /** Own ends are drawn down instead of cut. */
  longer?: boolean
  /** How far strands swing to each side, and the way from one swing to the next. */
  wave?: { by: number; long: number }
  volume?: number
  sleek?: boolean
}

/** Every cut by the id that chat, editor and try-on know it by. */
export const haircuts = {
  'french-bob': { below: -0.1, ends: 0.62, body: 0.78, ragged: 0.05 },
  'classic-bob': { below: 0.16, ends: 0.7, body: 0.85, ragged: 0.1 },
  'long-bob': { below: 0.32, ends: 0.8, body: 0.9, ragged: 0.12 },
  'shoulder-length': { below: 0.6, ends: 0.95, body: 1, ragged: 0.14 },
  longer: { below: 0.75, longer: true },
  blowout: { volume: 0.24 },
  'beach-waves': { wave: { by: 0.045, long: 0.85 }, volume: 0.08 },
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
const leastWavy = 0.65

/** Of shoulders that hair hides more of, nothing is left to go on from. */
const mostHidden = 0.6

/**
 * Where hair hides much of a chest that is bare otherwise, clothes lie under it: without them people would be undressed.
 * And what stands before somebody would grow on to the shoulders.
 */
function isDressed({ chin }: Head, fall: Fall): boolean {
  const { hair, skin, cloth, other } = fall.below(chin + 0.5, 0.75)
  const seen = skin + cloth
  return (hair < 0.1 * (hair + seen) || skin < 0.5 * seen) && other < 0.12 * (hair + seen + other)
}

/** Somebody whose hair ends above this on one side is seen from the side or from behind, and so are the shoulders. */
const leastBothSides = -0.4
/** Blown further aside than this above the shoulders, hair leaves single locks in the air. */
const mostAside = 1.45
const farthestOf = ({ reach }: Fall) =>
  Math.max(...Array.from({ length: 20 }, (_, row) => Math.max(reach(-1, row / 20), reach(1, row / 20))))

export type Refusal = 'short' | 'tied' | 'hidden' | 'shoulders' | 'same' | 'curly' | 'crowded' | 'held'

/** Why this photo cannot carry the cut, if so; told before anything is paid. */
export function refusalOf(head: Head, cut: Haircut, fall: Fall = fallOf(head)): Refusal | null {
  if (fall.hanging < leastHanging) {
    // A few locks that hang far down belong to hair that is tied up.
    if (Math.max(...fall.ends) > head.chin) return 'tied'
    // Headphones or an arm can part long hair from its head.
    if (fall.apart > leastHanging) return 'hidden'
    if (!cut.volume || cut.wave || fall.crown < leastCrown) return 'short'
  }
  const line = head.chin + (cut.below ?? 0)
  const isCutOff = fall.cutOff.some((share) => share > leastCutOff)
  const longest = isCutOff ? 3 : Math.max(...fall.ends)
  // Hair that leaves the picture sideways has no outline to go by; below the frame no cut is seen.
  if (
    fall.beside(cut.below === undefined || cut.longer ? 3 : line) > 1 ||
    (cut.below !== undefined && !cut.longer && line > head.down.at(-1)! - 0.03)
  )
    return 'hidden'
  if (cut.volume && !cut.wave) return null
  if (cut.wave && straightness(head) < leastWavy) return 'same'
  if (straightness(head) < (cut.longer ? leastDrawn : cut.sleek ? leastCombed : leastStraight)) return 'curly'
  if (cut.longer) return Math.min(...fall.ends) < head.chin - 0.15 ? 'short' : longest > line - 0.15 ? 'same' : null
  if (cut.below !== undefined) {
    if (longest < line + 0.1) return 'same'
    if (Math.min(...fall.ends) < leastBothSides || farthestOf(fall) > mostAside) return 'hidden'
    // Between the new ends and the end of the photo a whole neckline would be made up from a strip of it.
    const strip = head.down.at(-1)! - line
    if (strip > 0.12 && strip < 0.25) return 'shoulders'
    const body = fall.below(head.chin, 1.3)
    const isHidden = body.hair > mostHidden * (body.hair + body.skin + body.cloth)
    return isHidden || !isDressed(head, fall) || !showsShoulders(head) ? 'shoulders' : null
  }
  return longest < head.chin - 0.2 ? 'short' : null
}

export async function withHaircut(head: Head, cut: Haircut, behind: () => Promise<BehindHair>): Promise<Picture> {
  const { picture, face, parts, across, down } = head
  const { width, height } = picture
  const { size } = face
  const fall = fallOf(head)
  const isCut = cut.below !== undefined
  const line = isCut ? head.chin + cut.below! : 3
  /** Above this height nothing moves. */
  const from = cut.volume || cut.sleek ? -2 : cut.longer ? -0.3 : Math.min(line - 0.95, -0.3)

  const isFuller = cut.volume && !cut.wave
  // Fuller hair covers the old one; for all else what was behind the hair has to be there.
  const thought = isFuller ? null : await behind()
  const ears = earsOf(head, thought?.hole)
  const own = behindEars(head, hairOf(head), ears)
  const moved = cut.sleek ? combed(head, own) : own
  const hair = shaped(head, moved, cut, fall, line)
  const ended = isCut && !cut.longer ? withEnds(head, hair, { line, ragged: cut.ragged ?? 0.05 }) : hair.alpha
  const free = combine(isFuller ? ended : besideFace(head, ended), ears, (value, ear) => value * (1 - ear))
  // Combed hair can hang below an ear by strands too thin to be seen.
  const alpha = cut.sleek ? free : withoutCrumbs(head, free, ears)
  const top = cut.wave ? shaded(head, hair, cut.wave) : hair

  const hole =
    thought && (isCut && !cut.longer ? uncovered(head, thought, alpha, line) : leftBehind(head, thought.hole, alpha))
  // The rest can have got another colour since.
  const bare = thought && hole ? blended(picture, thought.picture, hole) : picture

  // Hair throws a soft shade on neck and clothes, and its own ends lie in it.
  const cast = blurred(alpha, width, height, size * 0.09)
  const below = mapPlanes(copyOf(bare), (plane) =>
    plane.map((value, at) =>
      hole?.[at] ? value * (1 - 0.65 * hole[at] * cast[at]! * smoothStep(Math.abs(across[at]!), 0.8, 0.5)) : value,
    ),
  )
  const ends = mapPlanes(top, (plane) =>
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
const earsOf = ({ parts, down }: Head, hole?: Values): Values =>
  parts.allSkin.map((value, at) =>
    hole?.[at] ? 0 : value * (1 - parts.hair[at]!) * (down[at]! > -0.35 ? smoothStep(down[at]!, 0.4, 0.28) : 0),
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

/** One warp for all: for each place, where in the photo its hair comes from. */
function shaped(head: Head, hair: Hair, cut: Haircut, fall: Fall, line: number): Hair {
  const { width, height } = hair
  const { face } = head
  // Cut hair hangs where it hung; to get longer it is drawn down by so much.
  const drops = fall.ends.map((end, side) =>
    cut.longer && fall.cutOff[side]! <= leastCutOff ? clamp(end - line, -0.6, 0) : 0,
  )
  // An ear parts the hair beside the face: its gap must not be drawn down.
  const startAt = (across: number) => mix(0.22, -0.25, smoothStep(Math.abs(across), 0.58, 0.72))
  const swing = cut.wave && swingOf(cut.wave)
  // Shorn sides stay as they are.
  const isShort = fall.hanging < leastHanging
  const top = Math.max(head.down[0]!, head.down[width - 1]!)
  const layer = framed(premultiplied(hair))
  const warp = warpFrom(width, height, 2, (x, y) => {
    const [dx, dy] = [(x - face.centre.x) / face.size, (y - face.centre.y) / face.size]
    let across = dx * face.right.x + dy * face.right.y
    let down = dx * face.down.x + dy * face.down.y
    const side = Math.sign(across)
    if (swing) {
      const { angle, by } = swing(across, down)
      across += by * Math.sin(angle)
      down += by * 0.35 * Math.cos(angle)
    }
    if (cut.volume) {
      // Away from the head, which makes it rounder: risen in the middle alone, a crown gets pointed. The hairline stays.
      const high = Math.max(0, -0.15 - down)
      const away = Math.hypot(across, high) + 1e-6
      const corner = (2 * Math.abs(across) * high) / away ** 2
      const free = isShort ? smoothStep(high / away, 0.65, 0.95) : smoothStep(down, 1.6, 0.3)
      const out = cut.volume * mix(0.36, 0.5, corner) * smoothStep(away, 0.5, 0.95) * free
      // High hair must not run out of the picture.
      down += (out * high * smoothStep(down, top, top + 0.35)) / away
      across -= (out * across) / away
    }
    const drop = mix(drops[0]!, drops[1]!, smoothStep(across, -0.3, 0.3))
    const start = startAt(across)
    const source = drop ? down + drop * clamp((down - start) / (line - start), 0, 1.3) ** 1.5 : down
    const inner = beside(down)
    const away = Math.max(0, Math.abs(across) - inner)
    const kept = away && keptOf(cut, fall.reach(across, source), inner, down, line)
    return head.at(kept ? across + side * (away / kept - away) : across, source)
  })
  const result = warped(layer, warp) as Hair
  for (const plane of planesOf(result))
    for (let at = 0; at < plane.length; at++) plane[at] = clamp(plane[at]! / Math.max(0.02, result.alpha[at]!))
  result.alpha = result.alpha.map((value) => clamp(value))
  return result
}

/** How much of its way out a strand keeps, so that all hair gets the outline of the cut. */
function keptOf({ body, ends }: Haircut, reach: number, inner: number, down: number, line: number): number {
  if (!body || !ends) return 1
  const wanted = mix(body, ends, smoothStep(down, line - 0.45, line) ** 1.3)
  return mix(
    1,
    clamp((wanted - inner) / Math.max(0.1, reach - inner), 0.45, 1),
    smoothStep(down, line - 0.95, line - 0.3),
  )
}

/** Beyond the frame nothing is known; without this the last pixels would be drawn out. */
function framed(hair: Hair): Hair {
  const { width, height } = hair
  for (const plane of [...planesOf(hair), hair.alpha]) {
    plane.fill(0, 0, width)
    plane.fill(0, (height - 1) * width)
    for (let y = 0; y < height; y++) plane[y * width] = plane[y * width + width - 1] = 0
  }
  return hair
}

/** Each lock swings in its own time, away from the face and more towards the ends. */
function swingOf({ by, long }: NonNullable<Haircut['wave']>) {
  const noise = noiseFrom(21)
  return (across: number, down: number) => {
    const lock = noise(across / 0.22 + 60, down / 1.6 + 9) * 6 + noise(across / 0.1 + 20, down / 1.6 + 70) * 0.8
    const angle = ((down * 2 * Math.PI) / long) * (0.85 + 0.3 * noise(across / 0.3 + 7, 5)) + lock
    const inner = beside(down)
    const free =
      smoothStep(down, -0.35, 0.25) *
      smoothStep(Math.abs(across) + 0.4 * smoothStep(down, 0.5, 0.95), inner - 0.12, inner + 0.12)
    return { angle, by: by * free, free }
  }
}

/** Where a lock bends towards the light it shines. */
function shaded({ across, down }: Head, hair: Hair, wave: NonNullable<Haircut['wave']>): Hair {
  const swing = swingOf(wave)
  const light = hair.alpha.map((share, at) => {
    if (share < 0.02) return 1
    const { angle, free } = swing(across[at]!, down[at]!)
    return 1 + 0.13 * free * Math.cos(angle + 0.4)
  })
  return { ...mapPlanes(hair, (plane) => plane.map((value, at) => clamp(value * light[at]!))), alpha: hair.alpha }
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
