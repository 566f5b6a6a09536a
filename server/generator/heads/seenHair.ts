import { look, piecesOf } from '@server/generator/characters/growth'
import type { OwnHair } from '@server/generator/characters/ownHair'
import { area, cell, columns, type IntoPhoto, placeOf, read, rows, skull } from '@server/generator/heads/cells'
import { coilsOf, depthOf, type Fur, heightOf, strandsOf } from '@server/generator/heads/fur'
import type { HairTone } from '@server/generator/heads/groom'
import { simplyOutlined } from '@server/generator/heads/hairOutline'
import { type HairForm, longHair } from '@server/generator/heads/hairstyle'
import { ropesOf } from '@server/generator/heads/ropes'
import type { Sculpture } from '@server/generator/heads/sculpture'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import type { Mesh } from '@server/generator/render/mesh'
import { unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

interface SeenHair {
  form: HairForm
  isMan: boolean
  /** No hair is seen above. */
  top: number
  seed: number
}

/** Small curls and braids as a photo shows them: in its outline, and running as they do there. */
export function seenHair(
  { hair, straight }: OwnHair,
  into: IntoPhoto,
  head: Sculpture,
  tone: HairTone,
  { form, isMan, top: highest, seed }: SeenHair,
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
  const curl = curlOf(form)
  const isCurly = curl > 0.5
  withoutCrumbs(cover)
  const { right, up, sure, bends } = flowOf(light, blurred(cover, columns, rows, 0.9), form)
  const least = isLong ? chin - Math.min(7.5, 11 * form.length) : null
  simplyOutlined(cover, { isCurly, isRound: isCurly && !isLong, tips: tipsOf(cover, straight, least), noise })
  withoutPieces(cover)
  const ends = blurred(cover, columns, rows, 3)
  const soft = blurred(cover, columns, rows, 0.9).map((value, at) =>
    mix(value, ends[at]!, smoothStep(placeOf(at)[1], -1, -5)),
  )
  const fur: Fur = { cover: soft, tone: light, height: heightOf(soft, head), right, up }
  // Small curls run nowhere, but many thin braids all run down.
  const isBraided = form.length > 0.5 && form.straight < 0.45 && sure > 0.47 && bends < 0.7
  // Long black hair of men is mostly dreadlocks.
  const isRoped = tone.light[1] < 0.09 && isLong && (isBraided || isMan)
  const waves = isLong ? smoothStep(bends, 0.24, 0.42) : 0
  // Between ropes that hang there is air.
  const scalp = (at: number) => {
    const [x, y] = placeOf(at)
    return smoothStep(y, -1, 1) * Math.max(smoothStep(y, 5, 7), smoothStep(Math.abs(x), 8.4, 7.8))
  }
  const dense = isRoped ? { ...fur, cover: soft.map((value, at) => value * scalp(at)) } : fur
  return {
    meshes: [
      depthOf(dense, tone),
      ...backOf(fur, head, tone, seed),
      ...(isRoped
        ? ropesOf(fur, tone, seed)
        : [isCurly ? coilsOf(fur, tone, seed) : strandsOf(fur, tone, { curl, long: 1, wide: 1, waves }, seed)]),
    ],
    covers: (x, y) => read(soft, x, y),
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

/** As high as the hips of a little body. */
const waist = -18

/**
 * Where hair ends that hangs beside the head. On an upright one it falls as far as it was seen to, whether it hung straight
 * down or aside from a head that leans; `least` says where long hair surely ends. Null for hair that hangs nowhere.
 */
function tipsOf(cover: Values, straight: readonly Vec[], least: number | null): number | null {
  const far: number[] = []
  let isCut = false
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    const side = Math.abs(x)
    if (cover[at]! < 0.5 || y > 4 || side < 5.5) continue
    far.push(Math.hypot(Math.max(0, side - 8), 4 - y))
    if (side > -area.left - 0.6) isCut = true
  }
  if (least === null && far.length * cell * cell < 12) return null
  const [top, low] = [straight[10]!, straight[152]!]
  // What leaves the picture of a leaning head falls to the waist.
  if (isCut && Math.abs(top[0] - low[0]) > 0.3 * (top[1] - low[1])) return waist
  const seen = 4 - (far.sort((one, other) => one - other)[Math.floor(far.length * 0.96)] ?? 0)
  return Math.min(seen, least ?? seen)
}

const curlOf = ({ style, straight }: HairForm): number =>
  style === 'afro' || style === 'puff' ? 1 : smoothStep(straight, 0.52, 0.4)

/** The direction of locks, from the light on them; where it tells nothing, hair falls away from the crown. */
function flowOf(
  tone: Values,
  cover: Values,
  { straight, part, length }: HairForm,
): { right: Values; up: Values; sure: number; bends: number } {
  const isLong = length > longHair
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
    const usual = unit([(x - (isLong ? part * 4 : 0)) * 0.5, -Math.max(2.5, 11 - y) * 0.35 - 0.2, 0])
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
