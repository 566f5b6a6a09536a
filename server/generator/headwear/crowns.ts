// Crowns and tiaras for heads in photos.
import type { Ring } from '@server/generator/headwear/headFit'
import { gem, pearl, polished, type Surroundings } from '@server/generator/headwear/materials'
import { hex, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { times, type Vec } from '@server/generator/render/vector'

/** What lies before the head, and what its hair may hide. */
export interface Made {
  front: Mesh[]
  back: Mesh[]
}

const points = 10
/** Where the halves meet: a little behind the ears. */
const half = Math.PI / 2 + 0.12

export function crown(ring: Ring, metal: Light, stone: Light, around: Surroundings): Made {
  const gold = polished(metal, around, 0.16)
  const edge = polished(metal, around, 0.05)
  const white = pearl(around)
  const rise = (turn: number) => (0.5 + 0.5 * Math.cos(turn * points)) ** 1.5
  const high = (turn: number) => 2 + 3 * rise(turn)
  /** Crowns open upwards. */
  const at = (turn: number, up: number, out = 0): Vec => ring.at(turn, out + up * 0.16, up)
  const part = (from: number, to: number): Mesh[] => {
    const steps = Math.round((to - from) * 48)
    const turnAt = (share: number) => from + (to - from) * share
    const line = (height: (turn: number) => number, thick: number, surface: Surface) =>
      tube(
        Array.from({ length: steps + 1 }, (_, index) => at(turnAt(index / steps), height(turnAt(index / steps)), 0.05)),
        () => thick,
        surface,
        8,
      )
    const meshes = [
      sheet(steps, 12, (u, v) => at(turnAt(u), v * high(turnAt(u))), gold),
      line(() => 0.1, 0.24, edge),
      line(() => 1.75, 0.13, edge),
      line(high, 0.13, edge),
    ]
    for (let index = 0; index < points; index++) {
      const turn = (index / points) * 2 * Math.PI
      const [tip, between] = [turn > half ? turn - 2 * Math.PI : turn, turn + Math.PI / points]
      const inside = (one: number) => one >= from && one < to
      const place = [tip, turn].find(inside)
      if (place !== undefined) {
        meshes.push(ball(at(place, high(place) + 0.35, 0.05), [0.42, 0.42, 0.42], white, 12))
        meshes.push(...set(at(place, 0.95, 0.12), 0.62, gem(stone, around), edge, place))
        meshes.push(ball(at(place, 2.9, 0.12), [0.24, 0.34, 0.2], gem(stone, around), 8))
      }
      const gap = [between, between - 2 * Math.PI].find(inside)
      if (gap !== undefined) meshes.push(ball(at(gap, 0.95, 0.12), [0.3, 0.3, 0.3], white, 10))
    }
    return meshes
  }
  return { front: part(-half, half), back: part(half, 2 * Math.PI - half) }
}

/** A stone in its bezel, which faces away from the head. */
function set(place: Vec, size: number, stone: Surface, metal: Surface, turn: number): Mesh[] {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const rim = Array.from({ length: 25 }, (_, index): Vec => {
    const way = (index / 24) * 2 * Math.PI
    const [across, up] = [Math.cos(way) * size, Math.sin(way) * size * 1.15]
    return [place[0] + across * cos, place[1] + up, place[2] - across * sin]
  })
  return [ball(place, [size, size * 1.1, size * 0.75], stone, 12), tube(rim, () => 0.1, metal, 6, true)]
}

/** How far it goes around the head before it ends in the hair. */
const tiaraReach = 1.3
const arches = 9

export function tiara(ring: Ring, metal: Light, stone: Light, around: Surroundings): Made {
  // Thin wire shines more than it mirrors.
  const silver = polished(scaled(metal, 1.7), around, 0.04)
  const clear = gem(hex('#f4f7fb'), around)
  const at = (share: number, up: number): Vec => ring.at(share * tiaraReach, 0.1, up)
  const high = (share: number) => 0.75 + 2.5 * Math.cos((share * Math.PI) / 2) ** 1.5
  const line = (height: (share: number) => number, thick: number) =>
    tube(
      Array.from({ length: 181 }, (_, index) => at(index / 90 - 1, height(index / 90 - 1))),
      () => thick,
      silver,
      8,
    )
  const arch = (share: number) => high(share) * Math.abs(Math.cos((share * arches * Math.PI) / 2)) ** 0.7
  const stones = Array.from({ length: arches }, (_, index) => {
    const share = (index * 2 + 1) / arches - 1
    const size = 0.2 + 0.2 * Math.cos((share * Math.PI) / 2)
    return [
      ball(
        at(share, high(share) * 0.5),
        [size * 0.95, size * 1.5, size * 0.8],
        index % 2 ? clear : gem(stone, around),
        9,
      ),
      ball(at(share, high(share) + size * 0.5), times([1, 1, 1], size * 0.7), clear, 8),
    ]
  }).flat()
  const row = Array.from({ length: 45 }, (_, index) => ball(at(index / 22 - 1, 0.3), [0.15, 0.15, 0.15], clear, 6))
  return {
    front: [line(() => 0, 0.13), line(() => 0.6, 0.07), line((share) => arch(share), 0.1), ...row, ...stones],
    back: [],
  }
}
