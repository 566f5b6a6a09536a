import type { Colour } from '@server/generator/pixels/picture'

/** A colour of a cloth, in which light and shade count less than its tint. */
type Shade = readonly [tint: number, warmth: number, light: number]

/** A hundred of its colours tell a cloth from others, also a print, whose mean says nothing. */
export type Palette = readonly Shade[]

export function shadeOf([red, green, blue]: Colour): Shade {
  const mean = (red + green + blue) / 3
  return [(red - mean) / (mean + 0.18), (blue - mean) / (mean + 0.18), Math.log(mean + 0.14) * 0.4]
}

export function paletteOf(places: readonly number[], colourAt: (at: number) => Colour): Palette {
  const step = Math.max(1, places.length / 100)
  return Array.from({ length: Math.min(100, places.length) }, (_, index) =>
    shadeOf(colourAt(places[Math.floor(index * step)]!)),
  )
}

/** How far the colours of one cloth lie from those of the other; a badge or a button does not make them alike. */
export const toward = (from: Palette, to: Palette): number =>
  from.reduce((sum, one) => sum + awayFrom(one, to), 0) / Math.max(1, from.length)

/** How far its colours lie from grey. */
export const strengthOf = (palette: Palette): number =>
  palette.reduce((sum, [tint, warmth]) => sum + Math.hypot(tint, warmth), 0) / Math.max(1, palette.length)

/** How far its colours lie from their mean. */
export function spreadOf(palette: Palette): number {
  const mean = [0, 1, 2].map((index) => palette.reduce((sum, shade) => sum + shade[index]!, 0) / palette.length)
  const away = palette.map((shade) => Math.hypot(...shade.map((value, index) => value - mean[index]!)))
  return away.reduce((sum, value) => sum + value, 0) / palette.length
}

/** To the nearest colours but a twentieth: those few may be a badge's. */
function awayFrom([tint, warmth, light]: Shade, to: Palette): number {
  const last = Math.min(to.length - 1, Math.ceil(to.length * 0.05))
  if (last < 0) return 9
  const nearest = new Array<number>(last + 1).fill(Number.POSITIVE_INFINITY)
  for (const other of to) {
    const away = (tint - other[0]) ** 2 + (warmth - other[1]) ** 2 + (light - other[2]) ** 2
    if (away >= nearest[last]!) continue
    let place = last
    while (place > 0 && nearest[place - 1]! > away) nearest[place] = nearest[--place]!
    nearest[place] = away
  }
  return Math.sqrt(nearest[last]!)
}
