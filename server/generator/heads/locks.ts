import { hash } from '@server/generator/characters/hash'
import type { HairTone } from '@server/generator/heads/groom'
import type { Random } from '@server/generator/pixels/random'
import { blend, scaled } from '@server/generator/render/colour'
import type { Mesh, Surface } from '@server/generator/render/mesh'
import { cross, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Hair that lies together as one smooth form, like a leaf with a round back. */
export interface Lock {
  line: readonly Vec[]
  /** Away from what it lies on. */
  out: readonly Vec[]
  /** Half its width along the line: 0 is its root, 1 its tip. */
  half(share: number): number
  /** Its own shade, from 0 to 1. */
  shade: number
}

/** One small curl that lies on a head, wound around its own middle. */
export function coilOn(place: Vec, up: Vec, size: number, random: Random): Lock {
  const along = unit(cross(up, [random() - 0.5, random() - 0.5, random() - 0.5]))
  const side = cross(up, along)
  const [start, turns, steps] = [random() * 6.28, 1.3, 12]
  const out: Vec[] = []
  const line = Array.from({ length: steps + 1 }, (_, at): Vec => {
    const angle = start + (at / steps) * turns * 6.28
    const away = plus(times(up, Math.sin(angle)), times(side, Math.cos(angle)))
    out.push(away)
    return plus(place, plus(times(away, size * 0.62), times(along, (at / steps - 0.5) * size * 1.5)))
  })
  return {
    line,
    out,
    shade: random(),
    half: (share) => size * 0.62 * Math.sin(Math.PI * clamp(share * 0.9 + 0.05)) ** 0.5,
  }
}

/** `columns` are the sides of each round back. */
export function locksOf(locks: readonly Lock[], tone: HairTone, columns = 8): Mesh {
  const rows = locks.reduce((sum, { line }) => sum + line.length, 0)
  const wide = columns + 1
  const mesh = {
    points: new Float32Array(rows * wide * 3),
    normals: new Float32Array(rows * wide * 3),
    along: new Float32Array(rows * wide * 3),
    uv: new Float32Array(rows * wide * 2),
    triangles: new Uint32Array((rows - locks.length) * columns * 6),
    surface: combed(locks, tone),
  }
  let [corner, triangle] = [0, 0]
  locks.forEach(({ line, out, half }, index) => {
    const last = line.length - 1
    for (let at = 0; at <= last; at++) {
      const share = at / last
      const along = unit(minus(line[Math.min(last, at + 1)]!, line[Math.max(0, at - 1)]!))
      const side = unit(cross(along, out[at]!))
      const up = cross(side, along)
      const reach = half(share)
      for (let column = 0; column <= columns; column++) {
        const turn = (column / columns - 0.5) * Math.PI
        const [across, high] = [Math.sin(turn), Math.cos(turn)]
        const to = corner + column
        mesh.points.set(plus(line[at]!, plus(times(side, across * reach), times(up, high * reach * bulge))), to * 3)
        mesh.normals.set(unit(plus(times(side, across * 0.8), times(up, high + 0.25))), to * 3)
        mesh.along.set(along, to * 3)
        mesh.uv.set([index + 0.01 + 0.98 * (column / columns), share], to * 2)
        if (at === last || column === columns) continue
        const below = to + wide
        mesh.triangles.set([to, below, to + 1, to + 1, below, below + 1], triangle)
        triangle += 6
      }
      corner += wide
    }
  })
  return mesh
}

/** How thick a lock is beside its width. */
const bulge = 0.42

/** Fine lines along each lock, which is darker where it meets its neighbours and lighter towards its tip. */
function combed(locks: readonly Lock[], { dark, light, ends }: HairTone): Surface {
  // Fair hair is light enough without shine.
  const fair = mix(1, 0.6, smoothStep(light[1], 0.12, 0.4))
  return {
    strands: true,
    paint(spot) {
      const index = Math.floor(spot.u)
      const across = (spot.u - index) * 2 - 1
      const own = hash(index * 7 + 3) * 40
      const bent = across + 0.12 * Math.sin(spot.v * 4 + own)
      const fine =
        Math.sin(bent * 7 + own) * 0.4 + Math.sin(bent * 17 + own * 3) * 0.35 + Math.sin(bent * 31 + own * 7) * 0.25
      const edge = smoothStep(Math.abs(across), 0.55, 1)
      const lightness = clamp(
        0.42 + 0.24 * (locks[index]!.shade - 0.5) + 0.1 * fine + 0.34 * smoothStep(spot.v, 0, 0.8) - 0.3 * edge,
      )
      const root = blend(dark, light, lightness)
      const hair = ends ? blend(root, ends, (0.6 + 0.4 * lightness) * smoothStep(spot.v + 0.1 * fine, 0.3, 0.8)) : root
      ;[spot.red, spot.green, spot.blue] = scaled(hair, 1 - 0.35 * edge)
      spot.gloss = (0.42 + 0.16 * fine) * fair * (1 - edge)
      spot.tight = 24
    },
  }
}
