import type { Point } from '@server/generator/pixels/warp'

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

/** Twice the area of a triangle, below 0 where its corners run the other way round. */
export const areaOf = (a: Point, b: Point, c: Point): number => (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)

/**
 * Every pixel of a triangle, with the shares that its second and its third corner have there; the first has the rest. A pixel
 * may lie outside by `slack`, so that no gap stays between neighbours.
 */
export function eachWithin(
  [a, b, c]: readonly [Point, Point, Point],
  width: number,
  height: number,
  slack: number,
  work: (at: number, second: number, third: number) => void,
): void {
  const area = areaOf(a, b, c)
  if (Math.abs(area) < 1e-6) return
  const [left, right] = [Math.floor(Math.min(a.x, b.x, c.x)), Math.ceil(Math.max(a.x, b.x, c.x))]
  const [top, low] = [Math.floor(Math.min(a.y, b.y, c.y)), Math.ceil(Math.max(a.y, b.y, c.y))]
  for (let y = Math.max(0, top); y <= Math.min(height - 1, low); y++)
    for (let x = Math.max(0, left); x <= Math.min(width - 1, right); x++) {
      const second = ((x - a.x) * (c.y - a.y) - (c.x - a.x) * (y - a.y)) / area
      const third = ((b.x - a.x) * (y - a.y) - (x - a.x) * (b.y - a.y)) / area
      if (second >= -slack && third >= -slack && second + third <= 1 + slack) work(y * width + x, second, third)
    }
}
