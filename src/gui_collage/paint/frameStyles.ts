/*
 * Turns the parsed manifests of frame styles and backgrounds into checked, typed entries whose
 * paths include the folder. Faulty input throws a SyntaxError and yields no list. The one
 * exception is a frame style with unknown keys, which is logged and left out while the rest is
 * still read.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import { logInfo } from '@/app/logging/log'

/** Lengths that the border width of the collage scales. */
export interface Sides {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** A border around each frame. */
export interface FrameStyle {
  readonly name: string
  readonly padding: Sides
  /** How far the border is torn on its outside. */
  readonly roughness: number
  /** How far the photo itself is torn. */
  readonly innerRoughness: number
  /**
   * Blur and offset are scaled by the border width like the paddings; opacity is a share from 0 to
   * 1.
   */
  readonly shadow: { readonly blur: number; readonly dx: number; readonly dy: number; readonly opacity: number } | null
  readonly texture: string | null
  /** How much of the widest gap between frames the border needs. */
  readonly minInsideBorder: number | null
}

export interface BackgroundImageEntry {
  readonly image: string
  readonly thumb: string | null
}

const keys = ['name', 'padding', 'roughness', 'innerRoughness', 'shadow', 'texture', 'minInsideBorder']
/**
 * One to 40 lower-case letters, digits and hyphens, not starting with a hyphen.
 */
const namePattern = /^[a-z0-9][a-z0-9-]{0,39}$/

/** Reads the frame styles; one mistake makes all of them unusable, so that it is noticed. */
export function readFrameStyles(manifest: JsonObject, folder: string): FrameStyle[] {
  if (!Array.isArray(manifest.styles)) throw new SyntaxError('Frame style manifest has no `styles` list')
  const styles: FrameStyle[] = []
  for (const entry of manifest.styles) {
    // Only keys are looked at here, so an entry that is left out does not have its values checked.
    // An entry that is no object has no unknown keys and goes on to `readFrameStyle`, which
    // throws.
    const unknown = isJsonObject(entry) ? Object.keys(entry).filter((key) => !keys.includes(key)) : []
    if (unknown.length) {
      const list = `[${unknown.join(', ')}]`
      const name = (entry as JsonObject).name ?? null
      logInfo(`FrameStyleCatalog: frame style "${name}" has keys ${list} this build does not draw; it is left out`)
      continue
    }
    const style = readFrameStyle(entry, folder)
    if (styles.some(({ name }) => name === style.name))
      throw new SyntaxError(`Frame style manifest lists "${style.name}" twice`)
    styles.push(style)
  }
  return styles
}

function readFrameStyle(entry: unknown, folder: string): FrameStyle {
  if (!isJsonObject(entry)) throw new SyntaxError('A frame style is not an object')
  const { name, padding, shadow, texture } = entry
  if (typeof name !== 'string' || !namePattern.test(name))
    throw new SyntaxError(`Frame style name "${name ?? null}" does not match ${namePattern.source}`)
  const length = (value: unknown, field: string): number => {
    // Written as a negation so that NaN, for which `>=` is false, is refused too.
    if (typeof value !== 'number' || !(value >= 0))
      throw new SyntaxError(`Frame style ${name} ${field} is not a non-negative number`)
    return value
  }
  const share = (value: unknown, field: string): number => {
    if (typeof value !== 'number' || !(value >= 0 && value <= 1))
      throw new SyntaxError(`Frame style ${name} ${field} is not a number within 0..1`)
    return value
  }
  // The default is for absent keys only: a key set to null still goes to its reader, so
  // `roughness: null` throws.
  const given = <T>(key: string, read: (value: unknown, field: string) => T, otherwise: T): T =>
    key in entry ? read(entry[key], key) : otherwise

  // A single number counts for all four sides: 2.5 becomes [2.5, 2.5, 2.5, 2.5]. Padding has no
  // default, so leaving it out throws below.
  const sides = typeof padding === 'number' ? Array(4).fill(padding) : padding
  if (!Array.isArray(sides) || sides.length !== 4)
    throw new SyntaxError(`Frame style "${name}" padding is not a length or [left, top, right, bottom]`)
  const [left, top, right, bottom] = sides.map((side) => length(side, 'padding')) as [number, number, number, number]
  const readShadow = (): FrameStyle['shadow'] => {
    if (!isJsonObject(shadow)) throw new SyntaxError(`Frame style "${name}" shadow is not an object`)
    // Unlike in the style itself, an unknown key here throws.
    const unknown = Object.keys(shadow).filter((key) => !['blur', 'offset', 'opacity'].includes(key))
    if (unknown.length) throw new SyntaxError(`Frame style "${name}" shadow has unknown keys [${unknown.join(', ')}]`)
    const { offset } = shadow
    // Offsets may be negative, for a shadow to the left or upwards.
    if (!Array.isArray(offset) || offset.length !== 2 || offset.some((value) => typeof value !== 'number'))
      throw new SyntaxError(`Frame style "${name}" shadow offset is not [dx, dy]`)
    return {
      blur: length(shadow.blur, 'shadow blur'),
      dx: offset[0],
      dy: offset[1],
      opacity: share(shadow.opacity, 'shadow opacity'),
    }
  }
  const readTexture = (): string => {
    if (typeof texture !== 'string' || !texture)
      throw new SyntaxError(`Frame style "${name}" texture is not a file name`)
    // A path from the root is kept; a bare name is put below the folder, so `squares.png` in
    // `frame` becomes `frame/squares.png`.
    if (texture.startsWith('/')) return texture
    if (texture.includes('/')) throw new SyntaxError(`Frame style "${name}" texture is not a bare file name`)
    return `${folder}/${texture}`
  }
  return {
    name,
    padding: { left, top, right, bottom },
    roughness: given('roughness', length, 0),
    innerRoughness: given('innerRoughness', length, 0),
    shadow: given('shadow', readShadow, null),
    texture: given<string | null>('texture', readTexture, null),
    minInsideBorder: given<number | null>('minInsideBorder', share, null),
  }
}

export function readBackgrounds(manifest: JsonObject, folder: string): BackgroundImageEntry[] {
  if (!Array.isArray(manifest.backgrounds)) throw new SyntaxError('Background manifest has no `backgrounds` list')
  return manifest.backgrounds.map((entry: unknown) => {
    // An entry that is no object is read as an empty one, so the check of `file` refuses it.
    const { file, thumb = null } = isJsonObject(entry) ? entry : {}
    if (typeof file !== 'string' || !file || file.includes('/'))
      throw new SyntaxError('Background manifest entry has no bare `file` name')
    // A thumb may lie in a subfolder, but no segment may be `..`; a name such as `a..b` passes. An
    // empty string is refused, while a missing thumb stays null.
    const isBelow = typeof thumb === 'string' && thumb && !thumb.startsWith('/') && !thumb.split('/').includes('..')
    if (thumb !== null && !isBelow)
      throw new SyntaxError('Background manifest entry has a `thumb` that is not a path below the manifest')
    return { image: `${folder}/${file}`, thumb: thumb === null ? null : `${folder}/${thumb}` }
  })
}
