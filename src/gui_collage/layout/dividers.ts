import type { LayoutEdge, LayoutVertex, Point, PolygonFrame, PolygonLayout } from '@/gui_collage/layout/collageLayout'
import { boundsOf, signedArea } from '@/gui_collage/layout/outlines'

/** Places this near to a line lie on it. */
const onLine = 1e-9
/** No frame gets narrower by moving a side, in shares of the canvas. */
const leastWidth = 0.1

type Places = readonly number[]

/** The direction in which a side moves; null for one without length. */
export function edgeNormal(
  { kind, vertices: [from, to] }: LayoutEdge,
  vertices: readonly LayoutVertex[],
): Point | null {
  const [p, q] = [vertices[from]!, vertices[to]!]
  const length = Math.hypot(q.x - p.x, q.y - p.y)
  return kind === 'arc' || length < 1e-12 ? null : { x: (q.y - p.y) / length, y: -(q.x - p.x) / length }
}

function isPointOnLine(point: Point, p: Point, q: Point): boolean {
  if (p.x === q.x) return Math.abs(point.x - p.x) < onLine
  return Math.abs(point.y - p.y - ((q.y - p.y) / (q.x - p.x)) * (point.x - p.x)) < onLine
}

const isOnBorder = (edge: LayoutEdge, vertices: readonly LayoutVertex[]): boolean => {
  const ends = edge.vertices.map((index) => vertices[index]!)
  return (['x', 'y'] as const).some((axis) =>
    [0, 1].some((side) => ends.every((p) => Math.abs(p[axis] - side) < onLine)),
  )
}

export const isMovable = (layout: PolygonLayout, edge: LayoutEdge): boolean =>
  !layout.isComplex && edge.kind === 'line' && !isOnBorder(edge, layout.vertices)

const sameEnds = (one: LayoutEdge, { vertices: [from, to] }: LayoutEdge): boolean =>
  one.vertices.includes(from) && one.vertices.includes(to)

const hasSide = ({ edges }: PolygonFrame, side: LayoutEdge): boolean => edges.some((edge) => sameEnds(edge, side))

/** The corners of all frames along the straight line that a side lies on. */
function dividerOf({ frames, vertices }: PolygonLayout, { vertices: [from, to] }: LayoutEdge): Places {
  const [p, q] = [vertices[from]!, vertices[to]!]
  const along = frames
    .flatMap(({ edges }) => edges)
    .filter(({ kind, vertices: ends }) => kind === 'line' && ends.every((end) => isPointOnLine(vertices[end]!, p, q)))
  return [...new Set(along.flatMap(({ vertices: ends }) => ends))]
}

const moved = (vertices: readonly LayoutVertex[], places: Places, by: Point): LayoutVertex[] =>
  vertices.map((vertex, index) => (places.includes(index) ? { x: vertex.x + by.x, y: vertex.y + by.y } : vertex))

const times = ({ x, y }: Point, distance: number): Point => ({ x: x * distance, y: y * distance })

function staysInCanvas(vertices: readonly LayoutVertex[], places: Places, by: Point): boolean {
  const isInside = (value: number) => Math.round(value * 1000) >= 0 && Math.round(value * 1000) <= 1000
  return places.every((place) => isInside(vertices[place]!.x + by.x) && isInside(vertices[place]!.y + by.y))
}

/** Shortens a step so that no frame turns inside out or gets too narrow. */
function clampSideMove(layout: PolygonLayout, places: Places, normal: Point, distance: number): number {
  const cornersOf = ({ edges }: PolygonFrame, vertices: readonly LayoutVertex[]) =>
    edges.map(({ vertices: [from] }) => vertices[from]!)
  const isValid = (step: number) => {
    const after = moved(layout.vertices, places, times(normal, step))
    return layout.frames.every((frame) => {
      const [old, now] = [cornersOf(frame, layout.vertices), cornersOf(frame, after)]
      if (signedArea(old) > 0 && signedArea(now) <= 0) return false
      const [was, is] = [boundsOf(old), boundsOf(now)]
      const wasWide = was.right - was.left >= leastWidth && was.bottom - was.top >= leastWidth
      return !wasWide || (is.right - is.left >= leastWidth && is.bottom - is.top >= leastWidth)
    })
  }
  if (isValid(distance)) return distance
  let [valid, invalid] = [0, distance]
  while (Math.abs(invalid - valid) > 1e-6) {
    const middle = (valid + invalid) / 2
    if (isValid(middle)) valid = middle
    else invalid = middle
  }
  return valid
}

/**
 * Moves a side of a frame along its normal, by a share of the canvas. A divider that runs past several frames moves whole
 * when the frame borders on more than one of them; else the side leaves the frames that only touch it at a corner.
 */
export function moveFrameSide(layout: PolygonLayout, frame: number, side: number, distance: number): PolygonLayout {
  const edge = layout.frames[frame]?.edges[side]
  const normal = edge && edgeNormal(edge, layout.vertices)
  if (!normal || !isMovable(layout, edge) || !staysInCanvas(layout.vertices, edge.vertices, times(normal, distance)))
    return layout
  const neighbours = layout.frames.filter((one) => hasSide(one, edge))
  const divider = dividerOf(layout, edge)
  const places = neighbours.length === 1 && divider.length > 2 ? divider : edge.vertices
  const step = clampSideMove(layout, places, normal, distance)
  if (Math.abs(step) < 1e-12) return layout
  const by = times(normal, step)
  if (places === divider) return { ...layout, vertices: moved(layout.vertices, places, by) }

  const others = layout.frames.filter((one) => !hasSide(one, edge))
  const isShared = (place: number) => others.some(({ edges }) => edges.some(({ vertices }) => vertices.includes(place)))
  const shared = edge.vertices.filter(isShared)
  const vertices = moved(
    layout.vertices,
    edge.vertices.filter((place) => !isShared(place)),
    by,
  )
  const replacements = new Map(shared.map((place, index) => [place, vertices.length + index]))
  for (const place of shared) vertices.push({ x: vertices[place]!.x + by.x, y: vertices[place]!.y + by.y })
  const at = (place: number) => replacements.get(place) ?? place
  const frames = layout.frames.map((one) =>
    neighbours.includes(one)
      ? {
          ...one,
          edges: one.edges.map((old) => ({ ...old, vertices: [at(old.vertices[0]), at(old.vertices[1])] as const })),
        }
      : one,
  )
  return { ...layout, vertices, frames }
}
