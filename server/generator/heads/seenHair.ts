import { look, piecesOf } from '@server/generator/characters/growth'
import type { OwnHair } from '@server/generator/characters/ownHair'
import {
  area,
  cell,
  columns,
  type IntoPhoto,
  placeOf,
  read,
  rows,
  skull,
  skullReach,
} from '@server/generator/heads/cells'
import { depthOf, type Fur, heightOf, strandsOf } from '@server/generator/heads/fur'
import type { HairTone } from '@server/generator/heads/groom'
import { type HairForm, hasFringe, longHair } from '@server/generator/heads/hairstyle'
import { bunOf } from '@server/generator/heads/knots'
import type { Sculpture } from '@server/generator/heads/sculpture'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import type { Mesh } from '@server/generator/render/mesh'
import { unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

interface SeenHair {
  form: HairForm
  /** Black curls, so small that a photo shows none. */
  isDense: boolean
  /** The photo shows the head from the side: how far short hair stands off it is a guess. */
  isAside: boolean
  /** No hair is seen above. */
  top: number
  seed: number
}

/** Hair as a photo shows it: it has the photo's outline, and its strands run as they do there. */
export function seenHair(
  { hair, straight }: OwnHair,
  into: IntoPhoto,
  head: Sculpture,
  tone: HairTone,
  { form, isDense, isAside, top: highest, seed }: SeenHair,
): { meshes: Mesh[]; covers: (x: number, y: number) => number } {
  const { eye, chin } = head
  const noise = noiseFrom(seed)
  const [cover, light] = [new Float32Array(columns * rows), new Float32Array(columns * rows)]
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    // Tips end unevenly.
    const place = into(x, y + (noise(x * 1.3, 5) - 0.5) * 1.8 * smoothStep(y, -3, -7))
    // A lock before eyes or brows would hide who it is.
    const free =
      smoothStep(Math.hypot(x / 5.9, (y - eye.centre[1] + 2) / 6.8), 1.04, 0.96) *
      smoothStep(y, eye.centre[1] + eye.upper + 1.9, eye.centre[1] + eye.upper + 1.4)
    // Under a hat it lies close.
    const isUnderHat =
      y > highest || (highest < 50 && y > 7 && Math.hypot(x / skull.wide, (y - skull.y) / skull.tall) > 1.1)
    // Nor does hair cross the throat.
    const throat = smoothStep(y, chin + 1.5, chin) * smoothStep(Math.abs(x), 4.2, 3.4)
    cover[at] = isUnderHat ? 0 : look(hair.cover, ...place) * (1 - free) * (1 - throat)
    light[at] = look(hair.tone, ...place)
  }
  const isLong = form.length > longHair
  const knot = isLong || isAside || curlOf(form, isDense) > 0.4 ? null : knotIn(cover)
  if (isAside && !isLong && curlOf(form, isDense) < 0.5) closeToHead(cover)
  withoutCrumbs(cover)
  const { right, up, sure, bends } = flowOf(light, blurred(cover, columns, rows, 0.9), form)
  // Of a head that leans far aside all hair falls to that side; a hand or the light can hide the other one as well.
  const [top, low] = [straight[10]!, straight[152]!]
  const leans = Math.abs(top[0] - low[0]) > 0.3 * (top[1] - low[1])
  if (isLong && (leans || isOneSided(cover))) alikeOnBothSides(cover)
  if (isLong && curlOf(form, isDense) < 0.5) upright(cover, leans, chin - 8 * Math.min(1.2, form.length), noise)
  if (isLong) {
    overEars(cover)
    withoutPieces(cover)
  } else alikeBesideEyes(cover)
  const isCurly = curlOf(form, isDense) > 0.5
  if (isCurly) {
    asBall(cover, isLong)
    withoutPieces(cover)
  }
  if (isCurly || isLong) rounded(cover, isCurly ? 4 : 2.5, isCurly ? 99 : 10.6)
  const ends = blurred(cover, columns, rows, 3)
  const soft = blurred(cover, columns, rows, 0.9).map((value, at) =>
    mix(value, ends[at]!, smoothStep(placeOf(at)[1], -1, -5)),
  )
  const fur: Fur = { cover: soft, tone: light, height: heightOf(soft, head), right, up }
  // Small curls run nowhere, but many thin braids all run down.
  const isBraided = form.length > 0.5 && form.straight < 0.45 && sure > 0.47 && bends < 0.7 && tone.light[1] < 0.09
  const waves = isLong && !isBraided ? smoothStep(bends, 0.24, 0.42) * smoothStep(form.straight, 0.82, 0.76) : 0
  const curl = isBraided || knot ? 0 : curlOf(form, isDense)
  return {
    meshes: [
      depthOf(fur, tone),
      ...backOf(fur, head, tone, seed),
      ...(knot && highest > 50 ? [bunOf(tone, seed, knot)] : []),
      strandsOf(fur, tone, { curl, long: isBraided ? 7 : 1, wide: isBraided ? 2.6 : 1, isBraided, waves }, seed),
    ],
    covers: (x, y) => read(soft, x, y),
  }
}

/** Hair is known by a simple outline, whatever wind and curls make of it in a photo. It gets no wider than `most`. */
function rounded(cover: Values, size: number, most: number): void {
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    cover[at]! *= smoothStep(Math.abs(x), most + 1, most + 0.2 - 0.2 * smoothStep(y, 4, 0))
  }
  const soft = blurred(blurred(cover, columns, rows, size), columns, rows, size)
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    // The face keeps its own edge.
    const outside = smoothStep(Math.hypot(x / skull.wide, (y - skull.y) / skull.tall), 0.95, 1.05)
    cover[at] = mix(cover[at]!, smoothStep(soft[at]!, 0.42, 0.58), outside)
  }
}

/**
 * Curls stand around a head like a ball, alike on both sides: gaps, corners and single locks are the photo's. Long ones hang
 * below it as they are seen.
 */
function asBall(cover: Values, isLong: boolean): void {
  const steps = 48
  const turnOf = (step: number) => (step / (steps - 1)) * Math.PI
  const reaches = [-1, 1].map((side) =>
    Array.from({ length: steps }, (_, step) => {
      const [x, y] = [Math.sin(turnOf(step)) * side, Math.cos(turnOf(step))]
      let away = 22
      while (away > 0 && read(cover, x * away, skull.y + y * away) < 0.5) away -= 0.25
      return away
    }),
  ) as [number[], number[]]
  const isHair = (reach: number) => reach > 6
  const end = (reaches[0].findLastIndex(isHair) + reaches[1].findLastIndex(isHair)) / 2
  // The middle of what is seen near a direction on both sides.
  const usual = reaches[0].map((_, step) => {
    const near = reaches.flatMap((side) =>
      [-10, -8, -6, -4, -2, 0, 2, 4, 6, 8, 10].map((by) => side[clamp(Math.abs(step + by), 0, steps - 1)]!),
    )
    const seen = near.filter(isHair).sort((one, other) => one - other)
    return seen[seen.length >> 1] ?? 0
  })
  const even = usual.map((_, step) => {
    const near = [-6, -4, -2, 0, 2, 4, 6].map((by) => usual[clamp(Math.abs(step + by), 0, steps - 1)]!)
    return sumOf(near) / near.length
  })
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    const away = Math.hypot(x, y - skull.y)
    const step = (Math.abs(Math.atan2(x, y - skull.y)) / Math.PI) * (steps - 1)
    const from = Math.min(steps - 2, step | 0)
    const reach = mix(even[from]!, even[from + 1]!, step - from) * smoothStep(step, end + 1, end)
    // The face stays free, and so does the throat.
    const outside = smoothStep(Math.hypot(x / skull.wide, (y - skull.y) / skull.tall), 0.95, 1.05)
    const beside = Math.max(smoothStep(Math.abs(x), 5, 6), smoothStep(y, 0, 2)) * (isLong ? smoothStep(y, -3, 1) : 1)
    cover[at] = mix(cover[at]!, smoothStep(away, reach + 0.3, reach - 0.3), outside * beside)
  }
}

/** Long hair leaves no holes where ears are, and no bays beside the cheeks. */
function overEars(cover: Values): void {
  const soft = (values: Values) => blurred(values, columns, rows, 4)
  const closed = soft(soft(cover).map((value) => smoothStep(value, 0.2, 0.3))).map((value) =>
    smoothStep(value, 0.75, 0.85),
  )
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    const side = Math.abs(x)
    const bay = closed[at]! * smoothStep(side, 5.8, 6.4) * smoothStep(y, 6, 4)
    // Also where it is tucked behind them in life: an ear alone would float in it.
    const ear =
      smoothStep(side, 6.3, 6.8) * smoothStep(side, 9.2, 8.7) * smoothStep(y, 6, 5) * smoothStep(y, -5.5, -4.5)
    cover[at] = Math.max(cover[at]!, bay, ear)
  }
}

/** Smooth hair, which stands nowhere off the head. */
function closeToHead(cover: Values): void {
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    const away = Math.hypot(x / skull.wide, Math.max(0, y - skull.y) / skull.tall)
    cover[at]! *= smoothStep(away, 1.16, 1.1) * smoothStep(y, -9, -7.8)
  }
}

/** Tips beside an ear that belong to no lock, and thin things that stick out: fingers, or somebody else's hair. */
function withoutCrumbs(cover: Values): void {
  const core = blurred(cover, columns, rows, 3).map((value) => smoothStep(value, 0.55, 0.65))
  const near = blurred(core, columns, rows, 3)
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    const isBeside = y > -2 && Math.hypot(x / skull.wide, Math.max(0, y - skull.y) / skull.tall) > 1.12
    if (isBeside) cover[at]! *= smoothStep(near[at]!, 0.03, 0.12)
  }
  withoutPieces(cover)
}

/** What hangs together in less than seven square centimetres is no hair of its own. */
function withoutPieces(cover: Values): void {
  for (const piece of piecesOf((at) => cover[at]! > 0.4, columns, rows))
    if (piece.length * cell * cell < 7) for (const at of piece) cover[at] = 0
}

/** Long hair that is clearly shorter on one side. */
function isOneSided(cover: Values): boolean {
  const [left, right] = [-1, 1].map((side) =>
    sumOf(cover.filter((_, at) => placeOf(at)[0] * side > 5.5 && placeOf(at)[1] < 0)),
  ) as [number, number]
  return Math.min(left, right) < 0.75 * Math.max(left, right)
}

/** As high as the hips of a little body. */
const waist = -18

/**
 * From a head that leans long hair hangs aside, and often out of the photo: on an upright one it falls as far along the
 * cheeks, at least to where it was seen.
 */
function upright(cover: Values, leans: boolean, seen: number, noise: (x: number, y: number) => number): void {
  let [long, low] = [4 - seen, 4]
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    if (cover[at]! < 0.5 || y > 4) continue
    // What leaves the picture of the head falls to the waist.
    long = Math.max(long, Math.hypot(x, y - 4), leans && Math.abs(x) > -area.left - 0.6 ? 4 - waist : 0)
    if (Math.abs(Math.abs(x) - 7.5) < 0.5) low = Math.min(low, y)
  }
  if (!leans && low < seen + 3) return
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    if (y > 4) {
      const away = Math.hypot(x / skull.wide, (y - skull.y) / skull.tall)
      if (leans) cover[at]! *= smoothStep(away, 1.24, 1.16)
      continue
    }
    const side = Math.abs(x)
    const tips = 4 - long + 1.6 * noise(x * 1.3, 3) + 0.25 * Math.abs(side - 8) ** 2
    const falls = smoothStep(side, 6.2, 6.9) * smoothStep(side, 10.6, 9.8) * smoothStep(y, tips, tips + 0.6)
    cover[at] = Math.max(falls, cover[at]! * smoothStep(side, 10.6, 9.8))
  }
}

function alikeOnBothSides(cover: Values): void {
  for (let at = 0; at < cover.length; at++) {
    const other = at - 2 * (at % columns) + columns - 1
    const most = Math.max(cover[at]!, cover[other]!) * smoothStep(placeOf(at)[1], 7, 1)
    cover[at] = Math.max(cover[at]!, most)
    cover[other] = Math.max(cover[other]!, most)
  }
}

/** A knot on top stands out of the outline like a ball: it is taken out of it. */
function knotIn(cover: Values): Vec | null {
  const reachAt = (turn: number) => {
    let reach = skullReach(turn) + 7
    while (reach > skullReach(turn) - 1 && read(cover, Math.sin(turn) * reach, skull.y + Math.cos(turn) * reach) < 0.5)
      reach -= 0.15
    return reach - skullReach(turn)
  }
  const steps = Array.from({ length: 41 }, (_, index) => (index - 20) * 0.05)
  const stands = steps.map(reachAt)
  const usual = Math.max(0.3, stands.toSorted((one, other) => one - other)[14]!)
  const out = steps.filter((_, index) => stands[index]! > usual + 0.7)
  const wide = out.length * 0.05 * 10
  // A tuft or a quiff rises less.
  if (wide < 1 || wide > 8.5 || usual > 0.9 || Math.max(...stands) < usual + 1.3) return null
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    const turn = Math.atan2(x, y - skull.y)
    if (Math.abs(turn) < 1.1 && Math.hypot(x, y - skull.y) > skullReach(turn) + usual + 0.25) cover[at] = 0
  }
  const middle = sumOf(out) / out.length
  return [Math.sin(middle) * 9.5, skull.y + Math.cos(middle) * 10, -5]
}

/** Short hair beside the eyes is often lost on the side that lies in the light or turns away: it grows as on the other. */
function alikeBesideEyes(cover: Values): void {
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns >> 1; column++) {
      const [one, other] = [row * columns + column, row * columns + columns - 1 - column]
      const [x, y] = placeOf(one)
      const near =
        smoothStep(-x, 5, 5.8) * smoothStep(y, 0.5, 1.5) * smoothStep(Math.hypot(x / 8.9, (y - 4.5) / 9.6), 1.02, 0.98)
      const most = Math.max(cover[one]!, cover[other]!) * near
      cover[one] = Math.max(cover[one]!, most)
      cover[other] = Math.max(cover[other]!, most)
    }
}

/** Black curls are so small that their shade looks smooth, and short smooth hair lies this way and that. */
const curlOf = ({ style, straight, length, volume }: HairForm, isDense: boolean): number =>
  style === 'afro' || style === 'puff'
    ? 1
    : isDense && style === 'fade'
      ? smoothStep(straight, 0.68, 0.52)
      : smoothStep(straight, 0.52, 0.4) * (length > longHair ? 1 : smoothStep(volume, 0.05, 0.3))

/** The direction of locks, from the light on them; where it tells nothing, hair falls away from the crown. */
function flowOf(
  tone: Values,
  cover: Values,
  { straight, part, length, edge }: HairForm,
): { right: Values; up: Values; sure: number; bends: number } {
  const isLong = length > longHair
  const isForward = hasFringe({ edge })
  const [xx, xy, yy] = [0, 1, 2].map(() => new Float32Array(tone.length)) as [Values, Values, Values]
  for (let at = columns + 1; at < tone.length - columns - 1; at++) {
    if (cover[at]! < 0.75) continue
    const [dx, dy] = [tone[at + 1]! - tone[at - 1]!, tone[at - columns]! - tone[at + columns]!]
    xx[at] = dx * dx
    xy[at] = dx * dy
    yy[at] = dy * dy
  }
  const [a, b, c] = [xx, xy, yy].map((plane) => blurred(plane, columns, rows, 3)) as [Values, Values, Values]
  const [right, up] = [new Float32Array(tone.length), new Float32Array(tone.length)]
  let [all, count] = [0, 1]
  const turns: [number[], number[]] = [[], []]
  for (let at = 0; at < tone.length; at++) {
    const [x, y] = placeOf(at)
    // Short hair is combed up and over from one side, or down into a fringe.
    const over = isLong || isForward ? 0 : smoothStep(y, 6.5, 9) * smoothStep(Math.abs(x), 7, 4.5)
    const falls = unit([(x - (isLong ? part * 4 : 0)) * 0.5, -Math.max(2.5, 11 - y) * 0.35 - 0.2, 0])
    const usual = [mix(falls[0], part < 0 ? 0.8 : -0.8, over), mix(falls[1], 0.6, over)] as const
    const [p, q, r] = [a[at]!, b[at]!, c[at]!]
    const apart = Math.sqrt((p - r) ** 2 + 4 * q * q)
    let [u, v] = [(r - p + apart) / 2, -q]
    const long = Math.hypot(u, v)
    if (long > 1e-9) [u, v] = [u / long, v / long]
    else [u, v] = p > r ? [0, 1] : [1, 0]
    const along = (u * usual[0] + v * usual[1]) / Math.hypot(...usual)
    if (along < 0) [u, v] = [-u, -v]
    const own = p + r > 1e-7 ? apart / (p + r) : 0
    if (cover[at]! > 0.9) {
      all += own
      count++
      if (Math.abs(x) > 4 && y < 2) turns[x < 0 ? 0 : 1].push(Math.atan2(u, -v))
    }
    // Locks that lie across could run either way: strands that turn back would leave a seam.
    const sure = clamp(own * smoothStep(straight, 0.35, 0.6) * 1.6) * smoothStep(Math.abs(along), 0.02, 0.4)
    right[at] = mix(usual[0], u, sure)
    up[at] = mix(usual[1], v, sure)
  }
  const spread = turns.map((side) => {
    const middle = sumOf(side) / (side.length || 1)
    return sumOf(side.map((turn) => (turn - middle) ** 2)) / (side.length || 1)
  })
  return { right, up, sure: all / count, bends: Math.sqrt(sumOf(spread) / 2) }
}

/** Hair that hangs on both sides of the neck hangs behind it as well. */
function backOf({ cover }: Fur, { chin }: Sculpture, tone: HairTone, seed: number): Mesh[] {
  const lowest = [-1, 1].map((side) => {
    let y = chin + 4
    while (y > chin - 5 && [4, 5.5, 7, 8.5, 10].some((x) => read(cover, x * side, y) > 0.5)) y -= 0.25
    return y
  })
  const end = Math.max(...lowest, chin - 2.4)
  if (end > chin) return []
  // Its tips lie in a bow, like those at the sides.
  const noise = noiseFrom(seed)
  const within = Float32Array.from(cover, (_, at) => {
    const [x, y] = placeOf(at)
    const low = end + 0.045 * x * x + 0.8 * noise(x * 1.2, 2)
    return smoothStep(y, low - 0.2, low + 0.2) * smoothStep(y, 3, 2) * smoothStep(Math.abs(x), 7.6, 7)
  })
  const fur: Fur = {
    ...{ cover: within, tone: cover.map(() => 0.3), height: cover.map(() => -7) },
    ...{ right: cover.map(() => 0), up: cover.map(() => -1) },
  }
  return [depthOf(fur, tone), strandsOf(fur, tone, { curl: 0, long: 1, wide: 1.2 }, seed)]
}
