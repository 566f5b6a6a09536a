/*
 * Turns the edges of frames into lists of points and does the geometry on those lists. Arcs become
 * chains of short straight pieces in shares of the canvas and are scaled afterwards, so a circle
 * is stretched on a canvas that is not square. Outlines are closed without repeating their first
 * point: the last point joins the first. As y grows downwards, running with the clock gives a
 * positive area. Nothing here changes its input.
 */
import type { LayoutEdge, LayoutVertex, Point, PolygonFrame } from '@/gui_collage/layout/collageLayout'

/** Straight pieces stand for curves: short enough for the largest saved picture. */
const arcStep = Math.PI / 90
const cornerSteps = 16

const fullTurn = 2 * Math.PI
const distance = (p: Point, q: Point): number => Math.hypot(q.x - p.x, q.y - p.y)
/**
 * The result is from 0 up to a full turn. `%` keeps the sign of its left side, hence the second
 * round: from 3 to -3 gives -6, then 0.283.
 */
const turnFrom = (start: number, end: number): number => (((end - start) % fullTurn) + fullTurn) % fullTurn

/** The middle of the arc that runs with the clock from `p` to `q`; null when the radius does not reach. */
export function arcCentre(p: Point, q: Point, radius: number, largeArc = false): Point | null {
  const length = distance(p, q)
  // Ends that coincide give no direction and would divide by zero below.
  if (length === 0 || length > 2 * radius) return null
  // Rounding can push the difference just below 0 for a half circle, and the root would be NaN.
  const height = Math.sqrt(Math.max(radius ** 2 - length ** 2 / 4, 0))
  const across = { x: -(q.y - p.y) / length, y: (q.x - p.x) / length }
  // Two circles pass through both ends, one on each side of the chord. With radius 5 and a chord
  // of 6 their middles lie 4 from it.
  const centres = [1, -1].map((side) => ({
    x: (p.x + q.x) / 2 + side * height * across.x,
    y: (p.y + q.y) / 2 + side * height * across.y,
  }))
  const angle = (c: Point, of: Point) => Math.atan2(of.y - c.y, of.x - c.x)
  // In a half circle both middles coincide and neither may count as the large arc; the first one
  // serves then.
  return centres.find((c) => turnFrom(angle(c, p), angle(c, q)) > Math.PI === largeArc) ?? centres[0]!
}

/** The points of an arc after its first one. */
function arcPoints(p: Point, q: Point, radius: number, largeArc?: boolean): Point[] {
  // A negative radius runs against the clock. The arc is built from `q` to `p` and reversed, so
  // two frames on either side get the same points.
  if (radius < 0) return [...arcPoints(q, p, -radius, largeArc).slice(0, -1).reverse(), q]
  // A radius that is too small grows to half the chord, which makes a half circle. So only
  // coinciding ends have no centre.
  const reach = Math.max(radius, distance(p, q) / 2)
  const centre = arcCentre(p, q, reach, largeArc)
  if (!centre) return [q]
  const start = Math.atan2(p.y - centre.y, p.x - centre.x)
  const sweep = turnFrom(start, Math.atan2(q.y - centre.y, q.x - centre.x))
  const steps = Math.max(2, Math.ceil(sweep / arcStep))
  // Both ends are left out; `q` is added as given, so that the next edge joins it without a
  // rounding error.
  const inner = Array.from({ length: steps - 1 }, (_, index) => {
    const angle = start + (sweep * (index + 1)) / steps
    return { x: centre.x + reach * Math.cos(angle), y: centre.y + reach * Math.sin(angle) }
  })
  return [...inner, q]
}

/**
 * The starting point is omitted because the edge before already ends there.
 */
const edgePoints = ({ kind, vertices, radius, largeArc }: LayoutEdge, all: readonly LayoutVertex[]): Point[] => {
  const [from, to] = vertices
  return kind === 'line' ? [all[to]!] : arcPoints(all[from]!, all[to]!, radius ?? 0, largeArc)
}

export const hasArcEdge = ({ edges }: PolygonFrame): boolean => edges.some(({ kind }) => kind === 'arc')

/** The closed outline of a frame on a canvas of this size, as its points in order. */
export const frameOutlinePath = (
  frame: PolygonFrame,
  vertices: readonly LayoutVertex[],
  width: number,
  height: number,
): Point[] =>
  frame.edges.flatMap((edge) => edgePoints(edge, vertices)).map(({ x, y }) => ({ x: x * width, y: y * height }))

/** The same outline with its corners cut round. */
export function roundedOutline(outline: readonly Point[], radius: number): readonly Point[] {
  // Points that coincide would make a side of length 0, by which the cosine is divided.
  const points = outline.filter((point, index) => distance(point, outline.at(index - 1)!) > 0.001)
  if (radius <= 0 || points.length < 2) return outline
  return points.flatMap((corner, index): Point[] => {
    const [before, after] = [points.at(index - 1)!, points[(index + 1) % points.length]!]
    const [a, b] = [distance(before, corner), distance(after, corner)]
    const cosine =
      ((before.x - corner.x) * (after.x - corner.x) + (before.y - corner.y) * (after.y - corner.y)) / (a * b)
    const turn = Math.PI - Math.acos(Math.min(1, Math.max(-1, cosine)))
    // At most half of the shorter side, so that neighbouring corners cannot overlap: sides of 100
    // and 40 allow 20.
    const reach = Math.min(radius, Math.min(a, b) / 2)
    // Turns up to 0.1, nearly 6 degrees, stay as they are, which spares the fine pieces of a
    // curve.
    if (turn <= 0.1 || reach <= 0.5) return [corner]
    const towards = (other: Point, length: number) => ({
      x: corner.x + ((other.x - corner.x) * reach) / length,
      y: corner.y + ((other.y - corner.y) * reach) / length,
    })
    const [start, end] = [towards(before, a), towards(after, b)]
    // A quadratic Bézier curve pulled towards the corner: halfway, the start and end weigh a
    // quarter each and the corner a half.
    return Array.from({ length: cornerSteps + 1 }, (_, step) => {
      const t = step / cornerSteps
      const [first, middle, last] = [(1 - t) ** 2, 2 * t * (1 - t), t ** 2]
      return {
        x: first * start.x + middle * corner.x + last * end.x,
        y: first * start.y + middle * corner.y + last * end.y,
      }
    })
  })
}

export interface Bounds {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/**
 * Without points, left and top are Infinity and right and bottom -Infinity.
 */
export function boundsOf(points: readonly Point[]): Bounds {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) }
}

/** Above 0 when the corners run with the clock. */
export const signedArea = (points: readonly Point[]): number =>
  points.reduce((sum, { x, y }, index) => {
    const next = points[(index + 1) % points.length]!
    return sum + (x * next.y - next.x * y) / 2
  }, 0)

/** The outline with each side moved outwards by what `distanceOf` says for the direction that it faces. */
export function withSidesMoved(outline: readonly Point[], distanceOf: (normal: Point) => number): Point[] {
  const outwards = signedArea(outline) >= 0 ? 1 : -1
  const sides = outline.flatMap((from, index) => {
    const to = outline[(index + 1) % outline.length]!
    const length = distance(from, to)
    if (length < 1e-6) return []
    const normal = { x: ((to.y - from.y) / length) * outwards, y: (-(to.x - from.x) / length) * outwards }
    const by = distanceOf(normal)
    // `reach` is how far the moved line lies from the origin along its normal.
    return [{ from, normal, by, reach: from.x * normal.x + from.y * normal.y + by }]
  })
  const kept = sides.map((side, index) => ({ ...side, index }))
  // A corner is where the line of a side crosses the one before. If the top and left sides of a
  // square at the origin both move out by 5, it is (-5, -5).
  const cornersOf = () =>
    kept.map(({ from, normal, by, reach }, index) => {
      const before = kept.at(index - 1)!
      const crossing = before.normal.x * normal.y - before.normal.y * normal.x
      // Nearly parallel lines cross far away or nowhere, so the start just moves with its side.
      if (Math.abs(crossing) < 0.05) return { x: from.x + normal.x * by, y: from.y + normal.y * by }
      return {
        x: (before.reach * normal.y - reach * before.normal.y) / crossing,
        y: (reach * before.normal.x - before.reach * normal.x) / crossing,
      }
    })
  let corners = cornersOf()
  while (kept.length > 3) {
    // The short pieces of a curve can vanish in a corner; turned round, they would make a hook there.
    const lengths = kept.map(({ normal }, index) => {
      // Measured along the old direction, so a side that has turned round is negative.
      const [from, to] = [corners[index]!, corners[(index + 1) % corners.length]!]
      return ((to.y - from.y) * normal.x - (to.x - from.x) * normal.y) * outwards
    })
    const least = Math.min(...lengths)
    if (least >= 0) break
    // Only the worst side goes in each pass, since the corners beside it change and may put others
    // right.
    kept.splice(lengths.indexOf(least), 1)
    corners = cornersOf()
  }
  // What has vanished ends where it begins, so that each side keeps its place.
  return sides.map((_, index) => corners[kept.findIndex((side) => side.index >= index)] ?? corners[0]!)
}

export function contains(outline: readonly Point[], { x, y }: Point): boolean {
  let inside = false
  for (const [index, p] of outline.entries()) {
    const q = outline.at(index - 1)!
    // Counts the sides crossed to the right of the point; an odd number means inside. Comparing
    // with `>` at both ends counts a shared corner once and skips level sides, which would divide
    // by zero.
    if (p.y > y !== q.y > y && x < ((q.x - p.x) * (y - p.y)) / (q.y - p.y) + p.x) inside = !inside
  }
  return inside
}
