import type { Mesh, Surface } from '@server/generator/render/mesh'
import { cross, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'

export interface Strand {
  line: Vec[]
  out: Vec[]
}

/** A bent band along each strand, widest in its middle, ending in a point. */
export function bands(
  strands: readonly Strand[],
  width: (index: number, share: number) => number,
  surface: Surface,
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
  let [corner, triangle] = [0, 0]
  strands.forEach(({ line, out }, index) => {
    const last = line.length - 1
    line.forEach((place, at) => {
      const share = at / last
      const along = unit(minus(line[Math.min(last, at + 1)]!, line[Math.max(0, at - 1)]!))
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
