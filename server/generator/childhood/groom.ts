import { bands } from '@server/generator/characters/hair'
import { hash } from '@server/generator/characters/hash'
import type { Strand } from '@server/generator/characters/strands'
import type { Sculpture } from '@server/generator/childhood/sculpture'
import { noiseFrom, randomFrom, seedOf } from '@server/generator/pixels/random'
import { blend, type Light } from '@server/generator/render/colour'
import type { Mesh, Surface } from '@server/generator/render/mesh'
import { type Distance, egg, joined } from '@server/generator/render/solid'
import { cross, dot, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/*
 * Hair that grows: every strand starts on the skull, is combed somewhere, falls, and lies on the head, the shoulders and
 * the hair below it. Neighbours run together into locks. Lengths are centimetres of the drawn head.
 */

export interface Groom {
  /** Where it parts at the forehead, from the middle to the picture's right. */
  part: number
  /** On top and at the sides; long hair ends at a height instead. */
  top: number
  sides: number
  tips: number | null
  /** All hair is drawn to this place, where something holds it. */
  tie: Vec | null
  /** Where the lower edge of the fringe lies at a place of the forehead; null leaves the forehead free. */
  fringe: ((x: number) => number) | null
  /** Combed to the sides, forwards and up. */
  comb: Vec
  /** How far it stands off the head. */
  lift: number
  /** 0 is smooth, 1 are small curls. */
  curl: number
  strands: number
}

export interface HairTone {
  dark: Light
  light: Light
}

/** Lower edge of the hair on the front half of the head. */
export const hairlineAt = (x: number): number => {
  const side = Math.abs(x)
  return 7.9 - 0.035 * side ** 2 - 2.4 * smoothStep(side, 4.6, 7) - 2.6 * smoothStep(side, 6.6, 7.6)
}

/** How surely hair grows at a place of the head: soft at its edge. */
function densityAt([x, y, z]: Vec, lowest: number): number {
  if (z > -1.2) return smoothStep(y - hairlineAt(x), -0.1, 0.5)
  // Around the ears, and behind them down to the neck.
  const ear = smoothStep(Math.hypot((z + 2.3) / 2.2, (y - 0.6) / 2.6), 0.95, 1.1)
  return Math.min(
    ear,
    smoothStep(y, lowest - 0.4, lowest + 0.4),
    Math.max(smoothStep(y, 1, 2), smoothStep(z, -4.6, -5.6)),
  )
}

export function groomed(head: Sculpture, groom: Groom, tone: HairTone, seed: number): Mesh {
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const shoulders = head.chin - 2.6
  const below: Distance = (x, y, z) =>
    y > -2
      ? head.skull(x, y, z)
      : joined(head.skull(x, y, z), egg(x, y - shoulders + 10.5, z + 5.5, 11.2, 10.5, 5.6), 2)
  const { every, size: swings } = waveOf(groom.curl)
  // Only small curls begin at the skin.
  const smooth = mix(7, 0, smoothStep(groom.curl, 0.15, 0.6))
  const step = Math.min(0.85, every / 9)
  const locks = new Map<string, { sum: Vec; count: number }[]>()
  const grown: { line: Vec[]; out: Vec[]; edge: number; lock: string; own: number }[] = []
  // A third of the head is face.
  const all = Math.round(groom.strands * 1.6)
  for (let index = 0; index < all; index++) {
    // Even steps around a golden turn cover the head without rows.
    const up = mix(-0.95, 1, (index + 0.5) / all)
    const turn = index * 2.399963
    const flat = Math.sqrt(1 - up * up)
    const root = onSkin(head.skull, [Math.sin(turn) * flat, up, Math.cos(turn) * flat])
    // Of the back of the head only what hangs below the ears is ever seen.
    if (root[2] < -7 && random() < 0.5) continue
    if (random() > densityAt(root, groom.tips === null ? 0.4 : -4.2)) continue
    const strand = strandFrom(root, below, groom, shoulders, step, random(), noise)
    if (strand.line.length < 4) continue
    const size = mix(2.1, 1.15, smoothStep(groom.curl, 0.1, 0.6))
    // What lies before a shoulder never runs together with what lies behind it.
    const [endX, endY, endZ] = strand.line.at(-1)!
    const where = endY < shoulders ? (endZ > -4.5 ? 3 : 1) * Math.sign(endX) : 0
    const lock = `${where + 5 * strand.side},${Math.round(root[0] / size)},${Math.round(root[1] / size)},${Math.round(root[2] / size)}`
    const rows = locks.get(lock) ?? []
    locks.set(lock, rows)
    strand.line.forEach((place, at) => {
      rows[at] ??= { sum: [0, 0, 0], count: 0 }
      rows[at].sum = plus(rows[at].sum, place)
      rows[at].count++
    })
    grown.push({ ...strand, lock, own: random() })
  }
  // A few strands alone on the chest look lost.
  const dense = grown.filter(({ lock, line }) => line.at(-1)![1] > shoulders || locks.get(lock)![0]!.count > 4)
  const strands = dense.map(({ line, out, lock, own }): Strand => {
    const rows = locks.get(lock)!
    // Waves run through all of the hair, small curls are each their own.
    const [x, y, z] = times(rows[0]!.sum, 1 / rows[0]!.count)
    const phase = mix(
      noise(x * 0.13 + 7, z * 0.13 + y * 0.05) * 7,
      lockHash(lock) * 6.28,
      smoothStep(groom.curl, 0.3, 0.7),
    )
    const last = line.length - 1
    const loose = own > 0.97 ? 0.3 : 1
    const gathered = line.map((place, at): Vec => {
      const share = at / last
      const { sum, count } = rows[at]!
      // Locks end in a point.
      const tip = groom.tips === null ? 0 : 0.2 * smoothStep(share, 0.6, 1)
      const much = loose * (tip + mix(0.6, 0.78, smoothStep(groom.curl, 0, 0.5)) * smoothStep(share, 0.05, 0.95))
      return plus(times(place, 1 - much), times(sum, much / count))
    })
    if (!swings) return { step, line: gathered, out }
    return {
      step,
      out,
      line: gathered.map((place, at): Vec => {
        const along = unit(minus(gathered[Math.min(last, at + 1)]!, gathered[Math.max(0, at - 1)]!))
        const side = unit(cross(along, out[at]!))
        const angle = phase + (at * step * 6.28) / every + own * 0.3 * groom.curl
        const swing = swings * smoothStep(at * step, smooth, smooth + 3)
        return plus(
          place,
          plus(times(side, Math.cos(angle) * swing), times(out[at]!, (0.8 + Math.sin(angle)) * swing * 0.7)),
        )
      }),
    }
  })
  const wide = mix(0.165, 0.19, groom.curl) * Math.sqrt(9000 / groom.strands)
  return bands(
    strands,
    (index, share) =>
      wide *
      Math.max(0.75 * dense[index]!.edge, smoothStep(share * dense[index]!.line.length * step, -0.2, 0.9)) *
      (1 - 0.85 * smoothStep(share, 0.6, 1)),
    undefined,
    strandsOf(
      tone,
      dense.map(({ lock, own }) => [own, lockHash(lock)]),
    ),
    seed,
  )
}

/** Hair wound into a ball on top of the head. */
export function bunOf(tone: HairTone, seed: number): Mesh {
  const random = randomFrom(seed)
  const middle: Vec = [0, 14.4, -5.6]
  const tints = Array.from({ length: 900 }, (): [number, number] => [random(), random()])
  const strands = tints.map((): Strand => {
    // Most of it runs around the tie.
    const axis = unit([(random() - 0.5) * 0.9, 1, (random() - 0.5) * 0.9])
    const one = unit(cross(axis, [random() - 0.5, 0.2, 1]))
    const other = cross(axis, one)
    const [high, start, size] = [random() * 1.9 - 0.95, random() * 6.28, 2.85 + random() * 0.35]
    const flat = Math.sqrt(1 - high * high)
    const out = Array.from({ length: 16 }, (_, index): Vec => {
      const turn = start + index * 0.19
      return plus(times(axis, high), plus(times(one, Math.cos(turn) * flat), times(other, Math.sin(turn) * flat)))
    })
    return { step: 0.5, out, line: out.map(([x, y, z]) => plus(middle, [x * size, y * size * 0.82, z * size])) }
  })
  return bands(
    strands,
    (_, share) => 0.24 * smoothStep(Math.abs(share - 0.5), 0.5, 0.2),
    undefined,
    strandsOf(tone, tints),
    seed,
  )
}

/** Each strand differs a little from the others of its lock, and locks from each other. */
function strandsOf(tone: HairTone, tints: readonly (readonly [own: number, lock: number])[]): Surface {
  // Fair hair is light enough without shine.
  const fair = mix(1, 0.6, smoothStep(tone.light[1], 0.12, 0.4))
  return {
    strands: true,
    paint(spot) {
      const [own, lock] = tints[Math.floor(spot.u)]!
      const lightness = clamp(0.22 + own * 0.16 + lock * 0.26 + 0.38 * smoothStep(spot.v, 0, 0.8))
      ;[spot.red, spot.green, spot.blue] = blend(tone.dark, tone.light, lightness)
      spot.gloss = (0.4 + 0.22 * own) * fair
      spot.tight = 44
    },
  }
}

/** How long the waves are, and how far they swing. */
const waveOf = (curl: number) => ({
  every: mix(10, 2.9, curl ** 0.7),
  size: 0.75 * smoothStep(curl, 0.02, 0.16) - 0.1 * curl,
})

const lockHash = (lock: string) => hash(seedOf(lock) % 9973)

/** The place of the skin in a direction from the middle of the skull. */
function onSkin(skull: Distance, way: Vec): Vec {
  let reach = 12
  for (let round = 0; round < 12; round++)
    reach -= skull(way[0] * reach, 4.2 + way[1] * reach, -3.6 + way[2] * reach) * 0.9
  return [way[0] * reach, 4.2 + way[1] * reach, -3.6 + way[2] * reach]
}

function outwards(body: Distance, [x, y, z]: Vec): Vec {
  const near = 0.15
  return unit([
    body(x + near, y, z) - body(x - near, y, z),
    body(x, y + near, z) - body(x, y - near, z),
    body(x, y, z + near) - body(x, y, z - near),
  ])
}

function strandFrom(
  root: Vec,
  body: Distance,
  { part, top, sides, tips, tie, fringe, comb, lift, curl }: Groom,
  shoulders: number,
  step: number,
  chance: number,
  noise: (x: number, y: number) => number,
): { line: Vec[]; out: Vec[]; side: number; edge: number } {
  const [x, y, z] = root
  const ahead = smoothStep(z, -3, 4)
  // Only the front parts; on the crown hair turns from one side to the other without a gap.
  const away = x - part * smoothStep(z, -7, 1)
  const side = away + (chance - 0.5) * 0.5 < 0 ? -1 : 1
  const towards = mix(Math.tanh(x / 2.5), side * clamp(0.35 + Math.abs(away) * 0.7), smoothStep(z, -2.5, 1))
  const high = smoothStep(y, 5.5, 10.5)
  const normal = outwards(body, root)
  const lean = (noise(x * 0.55 + 9, z * 0.55) - 0.5) * 0.9
  // From the parting to the sides, at the back straight down.
  const way: Vec = [
    (comb[0] * towards + lean) * mix(0.35, 1, ahead) * mix(0.45, 1, high),
    comb[1] * high - (1 - high),
    comb[2] * ahead * high - 0.55 * (1 - ahead) + lean * 0.3,
  ]
  const combed = unit(minus(way, times(normal, dot(way, normal))))
  // A fringe grows from the front of the head, and its ends meet the hair beside the face.
  const isFringe = fringe !== null && z > 0.8 && Math.abs(x) < 4.6 + 1.8 * chance && y > 6.4
  const long = isFringe
    ? 14
    : tips !== null || tie
      ? 60
      : mix(sides, top, high) * (0.8 + 0.4 * noise(x * 0.8, y * 0.8 + z)) + chance * 0.4
  const count = Math.max(5, Math.ceil(long / step))
  const size = isFringe || tips !== null || tie ? step : long / count
  const end =
    tips === null
      ? -99
      : tips -
        chance * 1.6 +
        (noise(x * 0.9, z * 0.9) - 0.5) * 2.6 -
        (z < -3 ? 0.8 : 0) +
        1.8 * smoothStep(z, -1, 4) * chance
  const falls = isFringe || tips !== null ? 0.3 : 0.1
  // At the parting and along the forehead it lies down.
  const edge = z > -1.2 ? mix(0.15, 1, smoothStep(y - hairlineAt(x), 0.2, 1.8)) : 1
  // Where the parting meets the forehead there is no room for a lock.
  if (!tie && !isFringe && z > 0 && edge < 0.5 && Math.abs(away) < 1) return { line: [], out: [], side, edge }
  const parted = mix(0.6, 1, smoothStep(Math.abs(away), 0, 2))
  const layer = 0.12 + lift * parted * (0.2 + 0.8 * high) * (0.55 + 0.45 * chance)
  let place = plus(root, times(normal, 0.02))
  const start = tie && !isFringe ? unit(minus(tie, root)) : combed
  let heading = unit(plus(start, times(normal, isFringe ? 0.5 : (0.45 + 0.25 * curl) * parted * edge)))
  const line = [place]
  const out = [normal]
  for (let index = 1; index <= count; index++) {
    const far = index * size
    const hold = Math.exp(-far / (tips === null ? 4 : 5))
    const pull = ((tie ? 0.5 : falls) * size) / 0.8
    const wish: Vec =
      tie && !isFringe
        ? minus(tie, place)
        : isFringe
          ? [combed[0] * 0.5 * hold + 0.25 * lean, -1, 0.35 * hold]
          : [combed[0] * hold * 1.6, combed[1] * hold * 1.6 - 1, combed[2] * hold * 1.6]
    heading = unit(plus(times(heading, 1 - pull), times(unit(wish), pull)))
    let next = plus(place, times(heading, size))
    const away = outwards(body, next)
    const gap = body(...next)
    const room = layer * smoothStep(far, 0, 2.2) + 0.06
    // On the shoulders it lies before or behind them.
    if (next[1] < shoulders + 1 && gap < room + 0.3)
      next = [next[0], next[1], next[2] + (next[2] > -4.5 ? 1 : -1) * Math.min(1.2, room + 0.3 - gap)]
    else if (gap < room) next = plus(next, times(away, room - gap))
    // It clings to the head as long as it lies on it.
    else if (next[1] > 1 && gap > room + 0.3) next = plus(next, times(away, (room + 0.3 - gap) * 0.35))
    // The face stays free.
    const [across, height, depth] = next
    const over = isFringe ? 0 : smoothStep(depth, 0, 2) * smoothStep(height, 7.6, 5.5)
    if (over) next = [side * Math.max(side * across, mix(side * across, 6.4, over * 0.5)), height, depth]
    // Below the ears it comes back to the neck.
    if (tips !== null && next[1] < 0)
      next = [next[0] * (1 - 0.003 * size * smoothStep(next[1], 0, -5)), next[1], next[2]]
    heading = unit(minus(next, place))
    place = next
    if (isFringe && place[1] < fringe(place[0]) + chance * 0.35) break
    if (place[1] < end || (tie && Math.hypot(...minus(tie, place)) < 1.5)) break
    line.push(place)
    out.push(away)
  }
  return { line, out, side: z > 0 ? side : 0, edge }
}
