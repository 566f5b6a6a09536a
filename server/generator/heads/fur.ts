import {
  area,
  behind,
  columns,
  distanceTo,
  groundOf,
  nowhere,
  placeOf,
  read,
  rows,
  skull,
  skullReach,
} from '@server/generator/heads/cells'
import type { HairTone } from '@server/generator/heads/groom'
import { coilOn, type Lock, locksOf } from '@server/generator/heads/locks'
import type { Sculpture } from '@server/generator/heads/sculpture'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { blend } from '@server/generator/render/colour'
import { type Mesh, meshOf } from '@server/generator/render/mesh'
import { cross, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** Something hairy on a head: where it grows, how far in front it lies, and which way its strands run. */
export interface Fur {
  cover: Values
  /** Light and shade of the locks in the photo. */
  tone: Values
  height: Values
  right: Values
  up: Values
}

/** How far in front the hair lies: as far as it stands off the head at its outline, and flat where it begins. */
export function heightOf(cover: Values, head: Sculpture, most?: number): Values {
  const ground = groundOf(head)
  const isHair = (at: number) => cover[at]! > 0.5
  const isHead = (at: number) => ground[at]! > nowhere
  const outer = distanceTo((at) => !isHair(at) && !isHead(at))
  const inner = distanceTo((at) => !isHair(at) && isHead(at))
  const steps = 40
  const stands = Array.from({ length: steps + 1 }, (_, index) => {
    const way = ((index / steps) * 2 - 1) * 1.73
    const skin = skullReach(way)
    let reach = skin + 9
    while (reach > skin && read(cover, Math.sin(way) * reach, skull.y + Math.cos(way) * reach) < 0.5) reach -= 0.15
    return reach - skin
  })
  const height = Float32Array.from(cover, (_, at) => {
    const [x, y] = placeOf(at)
    const edge = 1 - Math.min(1, outer[at]! / 5.5)
    // Further down it lies on the chest.
    const chest = 2.5 * smoothStep(y, -11, -15)
    const rim = behind + chest + mix(9, 6.5, smoothStep(y, 0, -8)) * Math.sqrt(1 - edge * edge)
    if (most !== undefined) {
      // A beard hangs from the jaw, in front of the throat.
      const hangs = head.front(0, head.chin + 0.9) + most * 0.4 - 0.035 * x * x - 0.3 * Math.max(0, head.chin - y)
      return isHead(at) ? ground[at]! + most * smoothStep(inner[at]!, -0.3, 2.4) : hangs
    }
    if (!isHead(at)) return rim
    const turn = clamp((Math.atan2(x, y - skull.y) / 1.73 + 1) * 0.5 * steps, 0, steps - 0.01)
    const off = mix(stands[turn | 0]!, stands[(turn | 0) + 1]!, turn % 1)
    // A fringe lies on the forehead; where hair begins it is flat.
    const hangs = smoothStep(y, 7.4, 5.6) * smoothStep(Math.abs(x), 6.5, 5)
    const thick = (0.15 + clamp(off, 0.2, 5)) * smoothStep(inner[at]!, -0.6 - 1.5 * hangs, 1.6 + off * 0.35)
    const skin = ground[at]! + thick
    return clamp(mix(skin, Math.max(skin, rim), smoothStep(inner[at]!, 0, 2)), skin, skin + 2.5)
  })
  for (let round = 0; round < 30; round++)
    for (let at = columns; at < height.length - columns; at++) {
      if (!isHair(at)) continue
      let [sum, count] = [0, 0]
      for (const near of [at - 1, at + 1, at - columns, at + columns])
        if (isHair(near)) {
          sum += height[near]!
          count++
        }
      if (count) height[at] = Math.max(ground[at]! + 0.12, mix(height[at]!, sum / count, 0.6))
    }
  // What hangs falls straight to its tips instead of curling under like a paw.
  if (most === undefined)
    for (let at = columns; at < height.length; at++)
      if (isHair(at) && isHair(at - columns) && !isHead(at))
        height[at] = Math.max(
          height[at]!,
          mix(height[at]!, height[at - columns]!, 0.97 * smoothStep(placeOf(at)[1], -1, -4)),
        )
  return height
}

/** A skin over some cells, in one colour; `cut` leaves its exact edge. */
function skinOver(
  isIn: (at: number) => boolean,
  depth: (at: number) => number,
  colour: readonly [number, number, number],
  cut?: (x: number, y: number) => boolean,
): Mesh {
  const index = new Int32Array(columns * rows).fill(-1)
  const places: Vec[] = []
  const triangles: number[] = []
  const corner = (at: number) => {
    if (index[at]! < 0) {
      index[at] = places.length
      places.push([...placeOf(at), depth(at)])
    }
    return index[at]!
  }
  for (let at = 0; at < index.length - columns - 1; at++) {
    const corners = [at, at + 1, at + columns, at + columns + 1]
    if (!corners.some(isIn) || at % columns === columns - 1) continue
    const [a, b, c, d] = corners.map(corner) as [number, number, number, number]
    triangles.push(a, c, b, b, c, d)
  }
  return meshOf(
    places,
    places.map(([x, y]) => [x, y]),
    triangles,
    {
      cut,
      strands: true,
      paint(spot) {
        ;[spot.red, spot.green, spot.blue] = colour
      },
    },
  )
}

/** The shaded depth below all strands. */
export const depthOf = ({ cover, height }: Fur, tone: HairTone): Mesh => {
  const isHair = (at: number) => cover[at]! > 0.5
  return skinOver(
    isHair,
    (at) => {
      // Beyond its edge nothing is known: it goes on as it ends, without steps.
      const near = isHair(at) ? [at] : [-1, 0, 1].flatMap((row) => [-1, 0, 1].map((by) => at + row * columns + by))
      const seen = near.filter(isHair).map((place) => height[place]!)
      return sumOf(seen) / seen.length - 0.12
    },
    blend(tone.dark, tone.light, 0.38),
    // Its tips are strands alone.
    (x, y) => read(cover, x, y) < mix(0.55, 0.85, smoothStep(y, -2, -5)),
  )
}

interface Cut {
  /** 0 is smooth, 1 are small curls. */
  curl: number
  /** Length and width of its strands; 1 is usual on a head. */
  long: number
  wide: number
  /** Soft waves, from 0 to 1. */
  waves?: number
}

const outwards = ({ height }: Fur, x: number, y: number): Vec =>
  unit([
    (read(height, x - 0.3, y) - read(height, x + 0.3, y)) / 0.6,
    (read(height, x, y - 0.3) - read(height, x, y + 0.3)) / 0.6,
    1,
  ])

/** Small curls that run nowhere. */
export function coilsOf(fur: Fur, tone: HairTone, seed: number): Mesh {
  const random = randomFrom(seed)
  const coils: Lock[] = []
  const spacing = 0.42
  for (let y0 = area.top; y0 > area.low; y0 -= spacing)
    for (let x0 = area.left; x0 < -area.left; x0 += spacing) {
      const [x, y] = [x0 + random() * spacing, y0 + random() * spacing]
      if (read(fur.cover, x, y) < 0.5) continue
      const up = outwards(fur, x, y)
      coils.push(coilOn(plus([x, y, read(fur.height, x, y)], times(up, 0.5 * random())), up, 0.5, random))
    }
  return locksOf(coils, tone, 4)
}

export function strandsOf(fur: Fur, tone: HairTone, { curl, long, wide, waves = 0 }: Cut, seed: number): Mesh {
  const { cover, height } = fur
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const locks: Lock[] = []
  const step = 0.35 * Math.min(1, mix(1, long, 0.8))
  const spacing = 0.62 * mix(1, wide, 0.8)
  for (let y0 = area.top; y0 > area.low; y0 -= spacing)
    for (let x0 = area.left; x0 < -area.left; x0 += spacing) {
      let [x, y] = [x0 + random() * spacing, y0 + random() * spacing]
      if (read(cover, x, y) < mix(0.42, 0.6, random())) continue
      // Hair from the other side of a parting covers the skin.
      const back = unit([read(fur.right, x, y), read(fur.up, x, y), 0])
      const before: [number, number] = [x - back[0] * 1.1, y - back[1] * 1.1]
      if (!curl && read(cover, ...before) > 0.6) [x, y] = before
      const layer = random()
      const hangs = smoothStep(y, 3, -6)
      const count = Math.max(
        5,
        Math.round(mix(mix(8, 16, random()), mix(16, 30, random()), hangs) * long * mix(1, 1.5, curl)),
      )
      const line: Vec[] = []
      const out: Vec[] = []
      const phase = noise(x * 0.5, y * 0.5) * 12 + random() * 1.5
      for (let index = 0; index < count; index++) {
        const up = outwards(fur, x, y)
        const share = index / (count - 1)
        const lift = 0.02 + 0.22 * layer * Math.sin(Math.PI * clamp(share * 0.9 + 0.08))
        let place: Vec = plus([x, y, read(height, x, y)], times(up, lift))
        const way = unit([read(fur.right, x, y), read(fur.up, x, y), 0])
        if (curl) {
          const angle = phase + index * mix(0.5, 0.85, curl)
          const side = unit(cross(way, up))
          const size = curl * mix(1, wide, 0.7)
          place = plus(
            place,
            plus(times(side, Math.cos(angle) * 0.5 * size), times(up, (Math.sin(angle) + 0.8) * 0.42 * size)),
          )
        }
        if (waves) {
          const swing = Math.sin(place[1] * 2 + noise(place[0] * 0.35, 3) * 9) * waves * smoothStep(place[1], 5, -1)
          place = [place[0] + 0.14 * swing, place[1], place[2] + 0.12 * swing]
        }
        line.push(place)
        out.push(up)
        const far = step * mix(1, 0.38, curl)
        ;[x, y] = [x + way[0] * far, y + way[1] * far]
        // Single hairs are longer than the others, so that hanging hair runs out thin.
        if (read(cover, x, y) < mix(0.42, 0.2, layer * smoothStep(y, -1, -5))) break
      }
      if (line.length < 4) continue
      locks.push({
        ...{ line, out, shade: clamp(0.6 * random() + read(fur.tone, line[0]![0], line[0]![1]) - 0.2) },
        half: (share) => wide * 0.5 * Math.sin(Math.PI * clamp(share * 0.86 + 0.1)) ** 0.6,
      })
    }
  return locksOf(locks, tone)
}
