/*
 * Turns a collage into the JSON text of its project and back. Writing flattens the collage and
 * renames some fields of its photos; reading undoes that and distrusts what it finds. Damage that
 * leaves no usable collage throws, while a bad detail such as a size, a style setting or a ratio
 * falls back to a default. A field that is added or renamed has to change on both sides.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import { type Collage, type FramePhoto, fitted } from '@/gui_collage/layout/collage'
import { type Point, readCollageLayout, writeCollageLayout } from '@/gui_collage/layout/collageLayout'
import {
  type CanvasRatio,
  type CollageStyleSettings,
  canvasRatios,
  plainStyle,
} from '@/gui_collage/layout/collageStyle'

/** What "collage.json" of a project holds. */
export interface CollageDocument {
  readonly collage: Collage
  readonly focus: { readonly [file: string]: Point }
  /** Names what shows: the credits for saving it are taken once. */
  readonly change: string
  readonly paid: boolean
}

/**
 * A photo with offset { x: 3, y: -2 } and rotation 90 is stored with offset [3, -2] and turn 90.
 * What is not named here, such as focus, change and paid, is written under its own name.
 */
export const writeCollageDocument = ({ collage, ...others }: CollageDocument): string =>
  JSON.stringify({
    layout: writeCollageLayout(collage.layout),
    ratio: collage.ratio,
    style: collage.style,
    frames: collage.photos.map(({ offset, rotation, mirrored, ...photo }) => ({
      ...photo,
      offset: [offset.x, offset.y],
      turn: rotation,
      mirror: mirrored,
    })),
    ...others,
  })

/**
 * JSON.parse turns a number like 1e999 into Infinity, so being of type number is not enough.
 */
const numberOr = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

const pointOr = (value: unknown, otherwise: Point): Point =>
  Array.isArray(value) ? { x: numberOr(value[0], otherwise.x), y: numberOr(value[1], otherwise.y) } : otherwise

function readPhoto(json: unknown): FramePhoto {
  // The name is appended to the project folder, so one with a slash would lead out of that folder;
  // it fails the whole document.
  if (!isJsonObject(json) || typeof json.file !== 'string' || json.file.includes('/'))
    throw new SyntaxError('A frame of the collage names no photo')
  return {
    file: json.file,
    width: Math.max(1, numberOr(json.width, 1)),
    height: Math.max(1, numberOr(json.height, 1)),
    scale: Math.max(0.1, numberOr(json.scale, 1)),
    offset: pointOr(json.offset, fitted.offset),
    rotation: numberOr(json.turn, 0),
    mirrored: json.mirror === true,
  }
}

function readStyle(json: unknown): CollageStyleSettings {
  if (!isJsonObject(json)) return plainStyle
  // Only what is of the kind that it should be.
  const known = Object.entries(plainStyle).map(([key, value]) => {
    const stored = json[key]
    // A setting whose default is null, such as no background colour, may be stored as a string.
    const fits = typeof stored === typeof value || (value === null && typeof stored === 'string')
    return [key, fits && stored !== null ? stored : value]
  })
  return Object.fromEntries(known) as CollageStyleSettings
}

/** Throws when it is no collage, or when its layout has not as many frames as there are photos. */
export function readCollageDocument(text: string): CollageDocument {
  const json: unknown = JSON.parse(text)
  if (!isJsonObject(json) || !isJsonObject(json.layout) || !Array.isArray(json.frames))
    throw new SyntaxError('The collage is damaged')
  const { ratio, focus, change, paid } = json
  const layout = readCollageLayout(json.layout)
  const photos = json.frames.map(readPhoto)
  if (!photos.length || layout.frames.length !== photos.length) throw new SyntaxError('The collage has lost frames')
  // hasOwn keeps inherited names like "toString" from passing as a ratio.
  const isRatio = typeof ratio === 'string' && Object.hasOwn(canvasRatios, ratio)
  return {
    collage: { layout, ratio: isRatio ? (ratio as CanvasRatio) : null, style: readStyle(json.style), photos },
    focus: Object.fromEntries(
      Object.entries(isJsonObject(focus) ? (focus as JsonObject) : {}).flatMap(([file, point]) =>
        isJsonObject(point) ? [[file, { x: numberOr(point.x, 0.5), y: numberOr(point.y, 0.5) }]] : [],
      ),
    ),
    change: typeof change === 'string' ? change : '',
    paid: paid === true,
  }
}
