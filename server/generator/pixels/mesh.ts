import { emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { type Point, readSharp } from '@server/generator/pixels/warp'

type Triangle = [number, number, number]

/** Joins points to triangles whose circles hold no other point: the most even mesh there is. */
export function triangulated(points: Point[]): Triangle[] {
  const count = points.length
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y } of points) {
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y)
  }
  const reach = Math.max(right - left, bottom - top) * 20 + 10
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  const all = [...points, { x: x - reach, y: y - reach }, { x: x + reach, y: y - reach }, { x, y: y + reach }]
  let triangles = [circled([count, count + 1, count + 2], all)]
  for (let index = 0; index < count; index++) {
    const point = points[index]!
    const edges = new Map<string, [number, number]>()
    const kept = []
    for (const triangle of triangles) {
      if ((point.x - triangle.x) ** 2 + (point.y - triangle.y) ** 2 > triangle.far) {
        kept.push(triangle)
        continue
      }
      const [a, b, c] = triangle.corners
      for (const [from, to] of [
        [a, b],
        [b, c],
        [c, a],
      ] as const) {
        // An edge that two removed triangles share disappears.
        if (!edges.delete(`${to},${from}`)) edges.set(`${from},${to}`, [from, to])
      }
    }
    for (const [from, to] of edges.values()) kept.push(circled([from, to, index], all))
    triangles = kept
  }
  return triangles.map(({ corners }) => corners).filter((corners) => corners.every((corner) => corner < count))
}

function circled(corners: Triangle, points: Point[]) {
  const [a, b, c] = corners.map((index) => points[index]!) as [Point, Point, Point]
  const twice = 2 * (a.x * (b.y - c.y) + b.x * (c.y - a.y) + c.x * (a.y - b.y))
  if (Math.abs(twice) < 1e-9) return { corners, x: 0, y: 0, far: Infinity }
  const [p, q, r] = [a, b, c].map(({ x, y }) => x * x + y * y) as [number, number, number]
  const x = (p * (b.y - c.y) + q * (c.y - a.y) + r * (a.y - b.y)) / twice
  const y = (p * (c.x - b.x) + q * (a.x - c.x) + r * (b.x - a.x)) / twice
  return { corners, x, y, far: (a.x - x) ** 2 + (a.y - y) ** 2 }
}

/** Lays `source` onto a canvas so that each of its points comes to lie on the matching one of `to`. */
export function meshed(source: Picture, from: Point[], to: Point[], width: number, height: number): Picture {
  const result: Picture = { ...emptyPicture(width, height), alpha: new Float32Array(width * height) }
  const planes = source.alpha ? [...planesOf(source), source.alpha] : planesOf(source)
  const results = [...planesOf(result), result.alpha!]
  for (const corners of triangulated(to)) {
    const [a, b, c] = corners.map((index) => to[index]!) as [Point, Point, Point]
    const [p, q, r] = corners.map((index) => from[index]!) as [Point, Point, Point]
    const area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)
    if (Math.abs(area) < 1e-6) continue
    const top = Math.max(0, Math.ceil(Math.min(a.y, b.y, c.y)))
    const bottom = Math.min(height - 1, Math.floor(Math.max(a.y, b.y, c.y)))
    const left = Math.max(0, Math.ceil(Math.min(a.x, b.x, c.x)))
    const right = Math.min(width - 1, Math.floor(Math.max(a.x, b.x, c.x)))
    for (let y = top; y <= bottom; y++) {
      for (let x = left; x <= right; x++) {
        const v = ((x - a.x) * (c.y - a.y) - (c.x - a.x) * (y - a.y)) / area
        const w = ((b.x - a.x) * (y - a.y) - (x - a.x) * (b.y - a.y)) / area
        const u = 1 - v - w
        if (u < -1e-4 || v < -1e-4 || w < -1e-4) continue
        const at = y * width + x
        readSharp(
          planes,
          source.width,
          source.height,
          u * p.x + v * q.x + w * r.x,
          u * p.y + v * q.y + w * r.y,
          results,
          at,
        )
        if (!source.alpha) result.alpha![at] = 1
      }
    }
  }
  return result
}
