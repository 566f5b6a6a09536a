import { isJsonObject, type JsonObject } from '@/app/json'
import { clamp } from '@/platform/numbers'

export interface Point {
  readonly x: number
  readonly y: number
}

/** A corner of frames, in shares of the canvas. Its place in the layout's list is its identity: frames share corners. */
export type LayoutVertex = Point

/** A side of a frame. */
export interface LayoutEdge {
  readonly kind: 'line' | 'arc'
  /** Where it begins and ends, as places in the layout's vertices. */
  readonly vertices: readonly [from: number, to: number]
  /** Of an arc, in shares. A negative one runs against the clock. */
  readonly radius?: number
  readonly largeArc?: boolean
}

/** A cell bounded by sides. Each begins where the one before it ends. */
export interface PolygonFrame {
  readonly name: string
  readonly edges: readonly LayoutEdge[]
}

/** A frame that floats on the canvas. */
export interface FreeFrame {
  readonly name: string
  readonly centre: Point
  /** In shares of the canvas's shorter side, so that it keeps its shape on every canvas. */
  readonly size: { readonly width: number; readonly height: number }
  readonly frameScale: number
  /** In radians. */
  readonly rotation: number
}

interface NamedLayout {
  readonly name: string
  /** Its sides stay where they are. */
  readonly isComplex: boolean
}

export interface PolygonLayout extends NamedLayout {
  readonly isFree: false
  readonly vertices: readonly LayoutVertex[]
  readonly frames: readonly PolygonFrame[]
}

export interface FreeLayout extends NamedLayout {
  readonly isFree: true
  readonly frames: readonly FreeFrame[]
}

export type CollageLayout = PolygonLayout | FreeLayout

const freeSize = { width: 0.4, height: 0.4 }

/** Frames beside each other in as many rows as they need. */
function freeFrames(names: readonly string[]): FreeFrame[] {
  const count = names.length
  const columns = count <= 1 ? 1 : count <= 4 ? 2 : count <= 9 ? 3 : 4
  const rows = Math.ceil(count / columns)
  return names.map((name, index) => ({
    name,
    centre: {
      x: 0.1 + (0.8 / columns) * ((index % columns) + 0.5),
      y: 0.1 + (0.8 / rows) * (Math.floor(index / columns) + 0.5),
    },
    size: freeSize,
    frameScale: 1,
    rotation: 0,
  }))
}

export const buildFreeLayout = (count: number): FreeLayout => ({
  name: 'Free',
  isFree: true,
  isComplex: false,
  frames: freeFrames(Array.from({ length: count }, (_, index) => `free${index}`)),
})

type Kinds = { number: number; boolean: boolean; string: string }

/** A value of the layout file: absent or null gives the default, another kind makes the file unusable. */
function read<K extends keyof Kinds, D>(from: JsonObject, key: string, kind: K, otherwise: D): Kinds[K] | D {
  const value = from[key] ?? null
  if (value === null) return otherwise
  if (typeof value !== kind) throw new TypeError(`"${key}" of a collage layout is not a ${kind}`)
  return value as Kinds[K]
}

function readList(from: JsonObject, key: string): readonly unknown[] {
  const value = from[key] ?? []
  if (!Array.isArray(value)) throw new TypeError(`"${key}" of a collage layout is not a list`)
  return value
}

const numberOr = (value: unknown, otherwise: number): number => {
  if (value === null || value === undefined) return otherwise
  if (typeof value !== 'number') throw new TypeError('A place in a collage layout is not a number')
  return value
}

/** Reads a layout as the layout file and the projects hold it. */
export function readCollageLayout(json: JsonObject): CollageLayout {
  const named = { name: read(json, 'name', 'string', ''), isComplex: read(json, 'isComplex', 'boolean', false) }
  const entries = readList(json, 'frames')
  if (read(json, 'isFree', 'boolean', false)) {
    const names = entries.map((entry, index) =>
      isJsonObject(entry) && typeof entry.name === 'string' ? entry.name : `Frame ${index}`,
    )
    const frames = freeFrames(names).map((frame, index) => arranged(frame, entries[index]))
    return { ...named, isFree: true, frames }
  }
  const vertices = readList(json, 'vertices').flatMap((entry) =>
    Array.isArray(entry) && entry.length >= 2 ? [{ x: numberOr(entry[0], 0), y: numberOr(entry[1], 0) }] : [],
  )
  const frames = entries.flatMap((entry) => (isJsonObject(entry) ? readFrame(entry, vertices.length) : []))
  return { ...named, isFree: false, vertices, frames }
}

function readFrame(json: JsonObject, vertexCount: number): PolygonFrame[] {
  const corners = readList(json, 'indices')
    .map((index) => Math.trunc(numberOr(index, 0)))
    .filter((index) => index >= 0 && index < vertexCount)
  const shapes = readList(json, 'edges')
  if (corners.length < 2) return []
  const edges = corners.map((corner, side): LayoutEdge => {
    const shape = shapes[side] ?? {}
    if (!isJsonObject(shape)) throw new TypeError('A side in a collage layout is not an object')
    const vertices = [corner, corners[(side + 1) % corners.length]!] as const
    if (read(shape, 'type', 'string', 'line').toLowerCase() !== 'arc') return { kind: 'line', vertices }
    return {
      kind: 'arc',
      vertices,
      radius: read(shape, 'radius', 'number', undefined),
      largeArc: read(shape, 'largeArc', 'boolean', undefined),
    }
  })
  return [{ name: read(json, 'name', 'string', ''), edges }]
}

/** Projects note where a person has put a free frame. */
function arranged(frame: FreeFrame, entry: unknown): FreeFrame {
  if (!isJsonObject(entry) || !Array.isArray(entry.centre) || !Array.isArray(entry.size)) return frame
  const [x, y] = entry.centre.map((value) => clamp(numberOr(value, 0.5), 0, 1))
  const [width, height] = entry.size.map((value) => clamp(numberOr(value, 0.4), 0.01, 1))
  return {
    ...frame,
    centre: { x: x ?? 0.5, y: y ?? 0.5 },
    size: { width: width ?? 0.4, height: height ?? 0.4 },
    frameScale: read(entry, 'scale', 'number', 1),
    rotation: read(entry, 'turn', 'number', 0),
  }
}

/** The layout as `readCollageLayout` reads it. */
export function writeCollageLayout(layout: CollageLayout): JsonObject {
  const { name, isComplex, isFree } = layout
  if (layout.isFree)
    return {
      name,
      isFree,
      isComplex,
      frames: layout.frames.map((frame) => ({
        name: frame.name,
        centre: [frame.centre.x, frame.centre.y],
        size: [frame.size.width, frame.size.height],
        scale: frame.frameScale,
        turn: frame.rotation,
      })),
    }
  return {
    name,
    isComplex,
    vertices: layout.vertices.map(({ x, y }) => [x, y]),
    frames: layout.frames.map((frame) => ({
      name: frame.name,
      indices: frame.edges.map(({ vertices: [from] }) => from),
      ...(frame.edges.some(({ kind }) => kind === 'arc') && {
        edges: frame.edges.map(({ kind, radius, largeArc }) =>
          kind === 'line'
            ? {}
            : { type: kind, ...(radius !== undefined && { radius }), ...(largeArc !== undefined && { largeArc }) },
        ),
      }),
    })),
  }
}
