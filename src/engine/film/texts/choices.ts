import type { TextOverlayStyle } from '@/engine/film/film'
import { readsBackwards } from '@/engine/film/texts/layout'
import type { Preset, TextLook } from '@/engine/film/texts/preset'
import { isJoined } from '@/engine/text/scripts'

type Colour = readonly number[]

/** Two colours that nobody tells apart at a glance: letters in one would be lost on the other. */
const near = 0.2

const isColour = (value: unknown): value is Colour =>
  Array.isArray(value) && value.length === 4 && value.every((part) => typeof part === 'number')
const isNear = (one: Colour, other: Colour) => one.every((part, at) => Math.abs(part - other[at]!) < near)

/**
 * The preset in a colour of the person's choice. Whatever had the letters' colour gets the new one; what had the new one
 * already, such as the plate behind them, gets theirs.
 */
function inColour(preset: Preset, color: number): Preset {
  const next = [(color >> 16) & 255, (color >> 8) & 255, color & 255].map((part) => part / 255).concat(1)
  const before = lookOf(preset).fc ?? next
  const changed = (part: unknown): unknown => {
    if (isColour(part)) return isNear(part, before) ? next : isNear(part, next) ? before : part
    if (Array.isArray(part)) return part.map(changed)
    if (typeof part !== 'object' || part === null) return part
    return Object.fromEntries(Object.entries(part).map(([key, value]) => [key, changed(value)]))
  }
  return changed(preset) as Preset
}

/** The look of the words that a preset is made for. */
export const lookOf = ({ layers }: Preset): TextLook => layers.find(({ t }) => t)!.t!.d.k[0]!.s

/** A preset with what the person has chosen in place of its own. */
export function chosen(preset: Preset, text: string, { fontFamily, color, justify }: TextOverlayStyle): Preset {
  const coloured = color === undefined ? preset : inColour(preset, color)
  const changes: Partial<TextLook> = {
    ...(fontFamily && { f: fontFamily, ...(isJoined(fontFamily) && { ca: 0 }) }),
    ...(justify !== undefined && { j: alignmentOf(text, justify) }),
  }
  const layers = coloured.layers.map((layer) =>
    layer.t ? { ...layer, t: { ...layer.t, d: { k: [{ s: { ...layer.t.d.k[0]!.s, ...changes } }] } } } : layer,
  )
  return { ...coloured, layers }
}

/** Left and right stay where they are, also for texts that begin at the right. */
const alignmentOf = (text: string, justify: number): number =>
  justify < 2 && readsBackwards(text) ? 1 - justify : justify
