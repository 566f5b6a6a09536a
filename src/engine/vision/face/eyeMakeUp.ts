import {
  between,
  distanceOf,
  type FaceFrame,
  openingOf,
  type Point,
  rounded,
  type Side,
} from '@/engine/vision/face/geometry'
import { chance, type LightAt, type Look, on } from '@/engine/vision/face/makeUpShapes'
import { colorOf, type Paint } from '@/engine/vision/face/paint'
import { clamp, smoothStep } from '@/platform/numbers'

// Make-up for eyes. All lines run from the outer to the inner corner.
const lidLines = {
  right: {
    lash: [33, 246, 161, 160, 159, 158, 157, 173, 133],
    fold: [130, 247, 30, 29, 27, 28, 56, 190, 243],
    under: [33, 7, 163, 144, 145, 153, 154, 155, 133],
  },
  left: {
    lash: [263, 466, 388, 387, 386, 385, 384, 398, 362],
    fold: [359, 467, 260, 259, 257, 258, 286, 414, 463],
    under: [263, 249, 390, 373, 374, 380, 381, 382, 362],
  },
} as const

interface Lid {
  readonly lash: readonly Point[]
  readonly under: readonly Point[]
  readonly opening: Point[]
  readonly width: number
  /** A place moved outwards and up by shares of the eye's width. */
  readonly moved: (point: Point, out: number, up: number) => Point
  /** From the lashes to the fold above them. */
  readonly lift: (index: number, share: number) => Point
  /** Inside the open eye: what is to be full at its edge begins there. */
  readonly within: (index: number) => Point
}

/** How high a lid is at each of its places, in widths of the eye, when it is not hidden. */
const openLid = [0.1, 0.2, 0.25, 0.27, 0.27, 0.25, 0.2, 0.13, 0.08]

function lidOf(frame: FaceFrame, side: Side): Lid {
  const [lash, fold, under] = (['lash', 'fold', 'under'] as const).map((line) =>
    lidLines[side][line].map((landmark) => frame.at(landmark)),
  ) as [Point[], Point[], Point[]]
  const width = distanceOf(lash[0]!, lash[8]!)
  const sign = side === 'right' ? -1 : 1
  const moved: Lid['moved'] = (point, out, up) =>
    frame.moved(point, (out * sign * width) / frame.width, (-up * width) / frame.height)
  return {
    lash,
    under,
    opening: rounded(openingOf(frame, side)),
    width,
    moved,
    lift: (index, share) => {
      // A hooded or narrowed eye hides its lid: there the colour shows on what hangs over it.
      const hidden = Math.max(0, openLid[index]! - distanceOf(lash[index]!, fold[index]!) / width)
      return between(lash[index]!, moved(fold[index]!, 0, hidden), share)
    },
    within: (index) => between(lash[index]!, under[index]!, 0.5),
  }
}

const lidIndexes = [0, 1, 2, 3, 4, 5, 6, 7, 8]

interface LinerOptions {
  thick?: number
  wing?: number
  under?: boolean
  smudged?: boolean
}

/** Who wears a wing already gets the new one on top of it, not beside it: how steep that is. */
function wornWing({ lash, moved }: Lid, lightAt: LightAt): number | null {
  let longest = 0.16
  let way: number | null = null
  for (let angle = -0.2; angle < 1; angle += 0.1) {
    const light = (far: number, beside: number) =>
      lightAt(
        moved(
          lash[0]!,
          far * Math.cos(angle) - beside * Math.sin(angle),
          far * Math.sin(angle) + beside * Math.cos(angle),
        ),
      )
    let far = 0.1
    while (far < 0.6 && light(far, 0) < 0.65 * Math.min(light(far, 0.1), light(far, -0.1))) far += 0.02
    if (far > longest) [longest, way] = [far, angle]
  }
  return way
}

function lidLine(
  lid: Lid,
  hex: string,
  { thick = 1, wing = 0, under = false, smudged = false }: LinerOptions,
  worn: number | null = null,
): Paint[] {
  const edge = (index: number) => lid.moved(lid.lash[index]!, 0, 0.045 * thick * (1 - index / 11))
  const [out, up] = [0.06 + 0.26 * wing, 0.03 + 0.17 * wing]
  const [long, steep] = [Math.hypot(out, up), worn ?? Math.atan2(up, out)]
  const tip = lid.moved(lid.lash[0]!, long * Math.cos(steep), long * Math.sin(steep))
  const upper = rounded(
    [
      ...lidIndexes.toReversed().map((index) => lid.moved(lid.lash[index]!, 0, -0.008)),
      tip,
      // A wing grows out of the line without a waist.
      ...lidIndexes.slice(wing ? 2 : 1).map(edge),
    ],
    4,
  )
  const line: Paint = {
    shapes: [upper],
    soft: lid.width * (smudged ? 0.07 : 0.018),
    color: colorOf(hex),
    strength: smudged ? 0.8 : 0.92,
    cover: 0.85,
  }
  if (!under) return [line]
  const lower = lid.under.slice(0, 7)
  const shape = [...lower, ...lower.map((point, index) => lid.moved(point, 0, -0.035 * (1 - index / 8))).toReversed()]
  return [
    line,
    { ...line, shapes: [shape], soft: lid.width * (smudged ? 0.06 : 0.02), strength: 0.65, free: lid.opening },
  ]
}

export const eyeliner =
  (hex: string, options: LinerOptions = {}): Look =>
  (frame, lightAt) =>
    on(
      frame,
      (side) => {
        const lid = lidOf(frame, side)
        return lidLine(lid, hex, options, options.wing ? wornWing(lid, lightAt) : null)
      },
      frame.showsEye,
    )

interface LashOptions {
  length?: number
  count?: number
  /** Where they are longest: 0 at the outer corner, 1 at the inner one. */
  peak?: number
  uneven?: boolean
  under?: boolean
  color?: string
}

export const eyelashes =
  ({ length = 1, count = 20, peak = 0.25, uneven = false, under = false, color = '#0d0a0a' }: LashOptions = {}): Look =>
  (frame) =>
    on(
      frame,
      (side) => {
        const lid = lidOf(frame, side)
        const along = (line: readonly Point[], place: number) => {
          const index = Math.min(7, Math.floor(place * 8))
          return between(line[index]!, line[index + 1]!, place * 8 - index)
        }
        // Under a lowered lid they point down; those of narrowed eyes are seen shortened.
        const opened = distanceOf(lid.lash[4]!, lid.under[4]!) / lid.width
        const lifted = clamp((opened - 0.08) / 0.12, -0.5, 1)
        const seen = 0.6 + 0.4 * smoothStep(opened, 0.12, 0.28)
        const hairs = (line: readonly Point[], up: number, size: number, total: number) => {
          const hair = (index: number) => {
            const place = 0.02 + (0.68 * (index + 0.9 * (chance(index + 20) - 0.5))) / (total - 1)
            return { root: along(line, place), fan: 0.95 - 1.55 * place, peaks: Math.abs(place - peak) / 0.75, place }
          }
          return Array.from({ length: total }, (_, index) => {
            const { root, fan, peaks, place } = hair(index)
            const even = uneven && index % 3 ? 0.5 : 0.55 + 0.6 * chance(index)
            // Towards the inner corner they end: there only short ones grow.
            const long = size * seen * (1 - 0.62 * Math.min(1, peaks)) * even * smoothStep(place, 0.74, 0.4)
            // They fan out; three neighbours each lean together at their tips.
            const middle = hair(Math.floor(index / 3) * 3 + 1)
            const tip = between(
              lid.moved(root, long * fan, long * up),
              lid.moved(middle.root, long * middle.fan, long * up),
              0.55,
            )
            // They bend upwards.
            const bend = lid.moved(between(root, tip, 0.5), long * 0.12 * Math.sign(fan), -long * 0.1 * up)
            const half = 0.006
            return [
              lid.moved(root, -half, 0),
              lid.moved(bend, -half * 0.6, 0),
              tip,
              lid.moved(bend, half * 0.6, 0),
              lid.moved(root, half, 0),
            ]
          })
        }
        // Of a small face one sees no single hairs, but a dark line.
        const single = smoothStep(lid.width, 25, 60)
        const lashes: Paint = {
          shapes: hairs(lid.lash, lifted, 0.2 * length, count),
          soft: lid.width * 0.01,
          color: colorOf(color),
          strength: 0.85 * single,
          cover: 0.85,
        }
        const roots = lidLine(lid, color, { thick: 0.45 + 0.3 * (1 - single) })
        const all = [...roots.map((line) => ({ ...line, strength: 0.9 - 0.4 * single })), lashes]
        return under ? [...all, { ...lashes, shapes: hairs(lid.under, -1, 0.085 * length, 16), strength: 0.55 }] : all
      },
      frame.showsEye,
    )

/** Towards the corners of the eye the colour ends lower. */
const lidTaper = [0.7, 0.95, 1, 1, 1, 1, 0.9, 0.65, 0.3]

interface ShadowOptions {
  /** How far it goes: 1 to the fold, 2 nearly to the brow. */
  height?: number
  wing?: number
  /** A second colour in the outer corner, and one in the middle of the lid. */
  outer?: string
  middle?: string
  /** A third one that is densest at the lashes and fades out towards the fold. */
  lashes?: string
  under?: boolean
  shine?: number
  strength?: number
}

export const eyeShadow =
  (
    hex: string,
    { height = 1.3, wing = 0, outer, middle, lashes, under = false, shine = 1, strength = 0.52 }: ShadowOptions = {},
  ): Look =>
  (frame) =>
    on(
      frame,
      (side) => {
        const lid = lidOf(frame, side)
        const coat = (shape: Point[], color: string, soft: number, share = strength): Paint => ({
          shapes: [shape],
          soft: lid.width * soft,
          free: lid.opening,
          color: colorOf(color),
          strength: share,
          cover: 0.5,
          shine,
        })
        const part = (from: number, to: number, top: number) => {
          const indexes = lidIndexes.slice(from, to + 1)
          return [
            ...indexes.map(lid.within),
            ...indexes.toReversed().map((index) => lid.lift(index, top * lidTaper[index]!)),
          ]
        }
        const tip = lid.moved(lid.lash[0]!, 0.1 + 0.2 * wing, 0.1 + 0.14 * wing)
        const coats = [coat([...part(0, 8, height), tip], hex, 0.12)]
        if (outer) coats.push(coat([...part(0, 3, height * 1.05), tip], outer, 0.15, strength * 0.95))
        if (middle) coats.push(coat(part(3, 6, 0.95), middle, 0.06, strength * 0.9))
        if (lashes)
          for (const [top, soft] of [
            [0.6, 0.09],
            [0.25, 0.05],
          ] as const)
            coats.push(coat(part(0, 6, top), lashes, soft, strength * 0.7))
        if (under) {
          const indexes = lidIndexes.slice(0, 6)
          const edge = indexes.toReversed().map((index) => lid.moved(lid.under[index]!, 0, -0.09))
          const shape = [...indexes.map(lid.within), ...edge]
          coats.push(coat(shape, outer ?? hex, 0.07, strength * 0.55))
        }
        return coats
      },
      frame.showsEye,
    )
