import { canon } from '@server/generator/characters/face'
import type { Features } from '@server/generator/characters/fitted'
import { blurred } from '@server/generator/pixels/values'
import { meshOf } from '@server/generator/render/mesh'
import { traced, viewOf } from '@server/generator/render/raster'
import type { Distance } from '@server/generator/render/solid'
import { rounder } from '@server/generator/render/subdivide'
import { plus } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

const cell = 0.12
const [wide, tall] = [20.04, 24]
const [columns, rows] = [Math.round(wide / cell), Math.round(tall / cell)]
/** So far away that nothing looks smaller than what is nearer. */
const away = 4000

const read = (plane: Float32Array, x: number, y: number): number => {
  const [across, down] = [
    clamp((x + wide / 2) / cell - 0.5, 0, columns - 1.01),
    clamp((tall / 2 - y) / cell - 0.5, 0, rows - 1.01),
  ]
  const [left, up] = [across | 0, down | 0]
  const at = up * columns + left
  const [a, b] = [across - left, down - up]
  return mix(mix(plane[at]!, plane[at + 1]!, a), mix(plane[at + columns]!, plane[at + columns + 1]!, a), b)
}

/** How far in front somebody's face lies, seen from there. */
function heightsOf(features: Features): Float32Array {
  const net = rounder({
    points: canon.points.map((point, index) => plus(point, features[index]!)),
    uv: canon.uv.map(([u, v]) => [u, v]),
    triangles: canon.triangles.slice(),
  })
  const face = meshOf(net.points, net.uv, net.triangles, { paint() {} })
  const view = viewOf({ eye: [0, 0, away], target: [0, 0, 0], opening: tall }, rows)
  return traced([face], view, columns, rows).near.map((near) => (near ? away - 1 / near : 0))
}

interface Fit {
  /** How far a place lies outside of the drawn face. */
  within(x: number, y: number): number
  /** The place of the own face that is drawn there. */
  from(x: number, y: number): [x: number, y: number]
  /** Where lips are made anew, from 0 to 1. */
  isMouth(x: number, y: number): number
}

/** A head whose front is that of somebody's own face: its brows, its nose, its cheeks and its chin. */
export function faced(head: Distance, front: (x: number, y: number) => number, features: Features, fit: Fit): Distance {
  const own = heightsOf(features)
  const [fine, soft] = [blurred(own, columns, rows, 0.7), blurred(own, columns, rows, 8)]
  const rough = new Float32Array(columns * rows)
  for (let at = 0; at < rough.length; at++) {
    const [x, y] = [((at % columns) + 0.5) * cell - wide / 2, tall / 2 - (Math.floor(at / columns) + 0.5) * cell]
    if (x > cell || fit.within(x, y) > 0) continue
    const under = front(x, y)
    // Towards its outline the face turns into the head.
    const share = smoothStep(fit.within(x, y), -0.3, -2.8) * smoothStep(under, 0, 2.5)
    if (!share) continue
    const place = fit.from(x, y)
    const height = mix(read(fine, ...place), read(soft, ...place), fit.isMouth(x, y))
    const value = share * (height - under)
    rough[at] = value
    rough[at - 2 * (at % columns) + columns - 1] = value
  }
  const ahead = blurred(rough, columns, rows, 1.5)
  // A steep slope is nearer than it is deep.
  const slow = ahead.map((value, at) => {
    const [right, down] = [(ahead[at + 1] ?? value) - value, (ahead[at + columns] ?? value) - value]
    return 1 / Math.hypot(1, right / cell, down / cell)
  })
  const even = blurred(slow, columns, rows, 2)
  return (x, y, z) => {
    const body = head(x, y, z)
    if (z < -1 || y > 10 || y < -11) return body
    return (body - read(ahead, x, y) * smoothStep(z, -1, 2.5)) * mix(1, read(even, x, y), smoothStep(z, -1, 1))
  }
}
