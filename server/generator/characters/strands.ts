import { randomFrom } from '@server/generator/pixels/random'
import type { Mesh, Surface } from '@server/generator/render/mesh'
import { cross, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { smoothStep } from '@/platform/numbers'

export interface Strand {
  /** Distance between its places. */
  step: number
  line: Vec[]
  out: Vec[]
}

/** A bent band along each strand, widest in its middle, ending in a point. */
export function bands(
  strands: readonly Strand[],
  width: (index: number, share: number) => number,
  curl: { size: number; every: number } | undefined,
  surface: Surface,
  seed: number,
): Mesh {
  const rows = strands.reduce((sum, { line }) => sum + line.length, 0)
  const mesh = {
    points: new Float32Array(rows * 9),
    normals: new Float32Array(rows * 9),
    along: new Float32Array(rows * 9),
    uv: new Float32Array(rows * 6),
    triangles: new Uint32Array((rows - strands.length) * 12),
    surface,
  }
  const random = randomFrom(seed)
  let [corner, triangle] = [0, 0]
  strands.forEach(({ line, out, step }, index) => {
    const phase = random() * 6.28
    const turns = curl ? 1 / (curl.every * (0.8 + random() * 0.4)) : 0
    const last = line.length - 1
    const bent = line.map((place, at) => {
      if (!curl) return place
      const share = at / last
      const along = unit(minus(line[Math.min(last, at + 1)]!, line[Math.max(0, at - 1)]!))
      const side = unit(cross(along, out[at]!))
      const angle = phase + at * step * turns * 6.28
      const size = curl.size * smoothStep(share, 0, 0.35)
      return plus(
        place,
        plus(times(side, Math.cos(angle) * size), times(out[at]!, (Math.sin(angle) * 0.6 + 0.6) * size)),
      )
    })
    bent.forEach((place, at) => {
      const share = at / last
      const along = unit(minus(bent[Math.min(last, at + 1)]!, bent[Math.max(0, at - 1)]!))
      const side = unit(cross(along, out[at]!))
      const up = cross(side, along)
      const half = width(index, share) / 2
      for (let column = -1; column <= 1; column++) {
        const to = corner + column + 1
        const high = column ? 0 : half * 0.45
        mesh.points.set(plus(place, plus(times(side, column * half), times(up, high))), to * 3)
        mesh.normals.set(unit(plus(up, times(side, column * 0.75))), to * 3)
        mesh.along.set(along, to * 3)
        mesh.uv.set([index + 0.02 + (column + 1) * 0.48, share], to * 2)
      }
      if (at < last) {
        const [a, b] = [corner, corner + 3]
        mesh.triangles.set([a, b, a + 1, a + 1, b, b + 1, a + 1, b + 1, a + 2, a + 2, b + 1, b + 2], triangle)
        triangle += 12
      }
      corner += 3
    })
  })
  return mesh
}
