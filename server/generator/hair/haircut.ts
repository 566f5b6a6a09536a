import type { BehindHair } from '@server/generator/hair/behind'
import {
  type Fall,
  fallOf,
  flowOf,
  type Head,
  hairOf,
  isBesideFace,
  leastStraight,
  premultiplied,
  straightness,
} from '@server/generator/hair/head'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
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

export const haircuts = {
  'french-bob': { below: -0.2, ends: 0.6, body: 0.76, ragged: 0.05 },
  'classic-bob': { below: -0.06, ends: 0.62, body: 0.8, ragged: 0.05 },
  'long-bob': { below: 0.25, ends: 0.72, body: 0.85, ragged: 0.07 },
  'shoulder-length': { below: 0.55, ends: 0.8, body: 0.92, ragged: 0.1 },
  longer: { below: 0.75, longer: true },
  blowout: { volume: 0.2 },
  'beach-waves': { wave: { by: 0.023, long: 0.48 }, volume: 0.06 },
  sleek: { sleek: true },
} satisfies Record<string, Haircut>

/** Less than this share of a side's hair may leave the frame, or its ends are unknown. */
const leastCutOff = 0.12

const leastHanging = 0.4

/** Drawn out, curls become strings. */
const leastDrawn = 0.55

export type Refusal = 'short' | 'hidden' | 'same' | 'curly' | 'crowded'

/** Why this photo cannot carry the cut, if so; told before anything is paid. */
export function refusalOf(
  head: Head,
  cut: Haircut,
  fall: Fall = fallOf(head),
  isStraight = (least: number) => straightness(head) >= least,
): Refusal | null {
  const line = head.chin + (cut.below ?? 0)
  const isCutOff = fall.cutOff.some((share) => share > leastCutOff)
  const longest = isCutOff ? 3 : Math.max(...fall.ends)
  // Hair that leaves the picture sideways has no outline to go by; below the frame no cut is seen.
  if (fall.beside > 1 || (cut.below !== undefined && !cut.longer && line > head.down.at(-1)! - 0.03)) return 'hidden'
  if (cut.volume && !cut.wave) return null
  if (fall.hanging < leastHanging) return 'short'
  if (!isStraight(cut.longer ? leastDrawn : leastStraight)) return 'curly'
  if (cut.longer) return Math.min(...fall.ends) < head.chin - 0.15 ? 'short' : longest > line - 0.15 ? 'same' : null
  if (cut.below !== undefined) return longest < line + 0.12 ? 'same' : null
  return longest < head.chin - 0.2 ? 'short' : null
}

export async function withHaircut(head: Head, cut: Haircut, behind: () => Promise<BehindHair>): Promise<Picture> {
  const { picture, face, across, down } = head
  const { width, height } = picture
  const { size } = face
  const fall = fallOf(head)
  const isCut = cut.below !== undefined
  const line = isCut ? head.chin + cut.below! : 3
  /** Above this height nothing moves. */
  const from = cut.volume || cut.sleek ? -2 : cut.longer ? -0.3 : Math.min(line - 0.95, -0.3)

  // Fuller hair covers the old one; for all else what was behind the hair has to be there.
  const isFuller = cut.volume && !cut.wave
  const thought = isFuller ? null : await behind()
  // Hair that keeps its length uncovers only what it lay on: the dark between it and the neck stays.
  const hole =
    thought &&
    (isCut && !cut.longer
      ? thought.hole
      : combine(thought.hole, head.parts.hair, (open, hair) => open * smoothStep(hair, 0.15, 0.5)))
  // The rest can have got another colour since.
  const bare = thought && hole ? blended(picture, thought.picture, hole) : picture

  const ears = earsOf(head)
  const own = isFuller ? hairOf(head) : behindEars(head, hairOf(head), ears)
  const moved = cut.sleek ? combed(head, own) : own
  const hair = shaped(head, moved, cut, fall, line)
  const ended = isCut && !cut.longer ? withoutSpikes(head, withEnds(head, hair, cut, fall, line), line) : hair.alpha
  const alpha = isFuller ? ended : combine(besideFace(head, ended), ears, (value, ear) => value * (1 - ear))
  const top = cut.wave ? shaded(head, hair, cut.wave) : hair

  // Hair throws a soft shade on neck and clothes, and its own ends lie in it.
  const cast = blurred(alpha, width, height, size * 0.06)
  const below = mapPlanes(copyOf(bare), (plane) =>
    plane.map((value, at) =>
      hole?.[at] ? value * (1 - 0.4 * cast[at]! * smoothStep(Math.abs(across[at]!), 0.8, 0.5)) : value,
    ),
  )
  const ends = mapPlanes(top, (plane) =>
    plane.map((value, at) => value * (1 - 0.25 * smoothStep(down[at]!, line - 0.3, line))),
  )
  const result = blended(below, ends, alpha)
  return blended(
    picture,
    result,
    down.map((value) => smoothStep(value, from, from + 0.06)),
  )
}

/** Drawn in, the outermost lock ends in a thorn. */
function withoutSpikes(
  { picture: { width, height }, face: { size }, down }: Head,
  alpha: Values,
  line: number,
): Values {
  const around = blurred(alpha, width, height, size * 0.045)
  return alpha.map((value, at) => (down[at]! > line - 0.3 ? value * smoothStep(around[at]!, 0.15, 0.42) : value))
}

/** Ears stand before the hair. */
const earsOf = ({ parts, across, down }: Head): Values =>
  parts.allSkin.map((value, at) => (isBesideFace(across[at]!, down[at]!) ? value * (1 - parts.hair[at]!) : 0))

/** Their gap would move with the hair: behind them it goes on. */
function behindEars({ picture: { width, height }, face: { size }, parts }: Head, hair: Hair, ears: Values): Hair {
  const near = blurred(hair.alpha, width, height, size * 0.07)
  const beside = blurred(ears, width, height, size * 0.04)
  const gap = hair.alpha.map((value, at) =>
    parts.face[at]! < 0.5 ? (1 - value) * smoothStep(near[at]!, 0.12, 0.35) * smoothStep(beside[at]!, 0.03, 0.15) : 0,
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
    Math.min(value, mix(1, smoothStep(near[at]!, 0.1, 0.6), smoothStep(inner[at]!, 0.75, 0.98))),
  )
}

/** Ears and face keep their place: hair moves only outside of them. */
const beside = (down: number) => mix(0.6, 0.42, smoothStep(down, 0.2, 0.5))

/** One warp for all: for each place, where in the photo its hair comes from. */
function shaped(head: Head, hair: Hair, cut: Haircut, fall: Fall, line: number): Hair {
  const { width, height } = hair
  const { face } = head
  const lifts = fall.ends.map((end, side) => liftOf(end, fall.cutOff[side]! > leastCutOff, cut, line))
  // An ear parts the hair beside the face: its gap must not be drawn down.
  const startAt = (across: number) =>
    cut.longer ? mix(0.22, -0.25, smoothStep(Math.abs(across), 0.58, 0.72)) : line - 0.75
  const swing = cut.wave && swingOf(cut.wave)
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
      // The crown rises, the sides widen, the hairline stays.
      across -=
        side * Math.max(0, Math.abs(across) - 0.5) * (1 - 1 / (1 + cut.volume * 1.7 * smoothStep(down, 1.5, 0.4)))
      down += Math.max(0, -down - 0.72) * (1 - 1 / (1 + cut.volume * 1.6))
    }
    const lift = mix(lifts[0]!, lifts[1]!, smoothStep(across, -0.3, 0.3))
    const start = startAt(across)
    const source = cut.below === undefined ? down : down + lift * clamp((down - start) / (line - start), 0, 1.3) ** 1.5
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

/** Ends that the photo shows are better than cut ones: they are moved, by so much. */
function liftOf(end: number, isCutOff: boolean, { longer }: Haircut, line: number): number {
  if (isCutOff) return 0
  return longer ? clamp(end - line, -0.6, 0) : clamp(end - line, 0, 0.55)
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
    const lock = noise(across / 0.17 + 60, down / 1.3 + 9) * 9 + noise(across / 0.07 + 20, down / 1.2 + 70) * 2
    const angle = ((down * 2 * Math.PI) / long) * (0.85 + 0.3 * noise(across / 0.3 + 7, 5)) + lock
    const inner = beside(down)
    const free =
      smoothStep(down, -0.35, 0.25) * smoothStep(Math.abs(across) + (down > 0.6 ? 0.4 : 0), inner - 0.12, inner + 0.12)
    return { angle, by: by * free, free }
  }
}

/** Where a lock bends towards the light it shines. */
function shaded({ across, down }: Head, hair: Hair, wave: NonNullable<Haircut['wave']>): Hair {
  const swing = swingOf(wave)
  const light = hair.alpha.map((share, at) => {
    if (share < 0.02) return 1
    const { angle, free } = swing(across[at]!, down[at]!)
    return 1 + 0.2 * free * Math.cos(angle + 0.4)
  })
  return { ...mapPlanes(hair, (plane) => plane.map((value, at) => clamp(value * light[at]!))), alpha: hair.alpha }
}

/** New ends: thousands of thin lines run down the hair, each as far as its lock and its own length let it. */
function withEnds(head: Head, hair: Hair, cut: Haircut, fall: Fall, line: number): Values {
  const { width, height } = hair
  const { face, across, down } = head
  const { size } = face
  const ragged = cut.ragged ?? 0.05
  // Sides whose own ends were moved up need no new ones.
  const spare = fall.ends.map((end, side) => (fall.cutOff[side]! > leastCutOff || end - line > 0.59 ? 0 : 0.25))
  const endAt = (toSide: number) =>
    line + mix(spare[0]!, spare[1]!, smoothStep(toSide, -0.3, 0.3)) - 0.07 * smoothStep(Math.abs(toSide), 0.45, 1)
  const flow = flowOf(head, hair)
  const [random, noise] = [randomFrom(7), noiseFrom(7)]
  const open = new Float32Array(hair.alpha.length).fill(1)
  for (let strand = size * 110; strand > 0; strand--) {
    const place = (random() * 2 - 1) * 1.7
    const lock = noise(place * 7 + 50, 3) * 0.5 + noise(place * 26 + 9, 7) * 0.5 - 0.5
    const last = endAt(place) + ragged * (lock * 1.6 + (random() - 0.5) * 0.7 - random() ** 5 * 2)
    let { x, y } = head.at(place, endAt(place) - 0.25 * (0.9 + random() * 0.6))
    for (let step = 0; step < size; step++) {
      if (!(x > 1 && y > 1 && x < width - 2 && y < height - 2)) break
      const at = Math.round(y) * width + Math.round(x)
      const left = last - down[at]!
      if (left < 0) break
      const [dx, dy] = [mix(flow.x[at]!, face.down.x, 0.45), mix(flow.y[at]!, face.down.y, 0.45)]
      const way = 0.8 / (Math.hypot(dx, dy) || 1)
      x += dx * way
      y += dy * way
      const cover = 0.3 * smoothStep(left, 0, ragged * 0.8)
      const [leftmost, top] = [Math.floor(x), Math.floor(y)]
      const [u, v, to] = [x - leftmost, y - top, top * width + leftmost]
      open[to]! *= 1 - cover * (1 - u) * (1 - v)
      open[to + 1]! *= 1 - cover * u * (1 - v)
      open[to + width]! *= 1 - cover * (1 - u) * v
      open[to + width + 1]! *= 1 - cover * u * v
    }
  }
  return hair.alpha.map((value, at) => {
    const end = endAt(across[at]!)
    return value * Math.max(smoothStep(down[at]!, end - 0.12, end - 0.24), smoothStep(1 - open[at]!, 0.05, 0.85))
  })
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
