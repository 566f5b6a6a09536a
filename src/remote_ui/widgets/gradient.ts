import { cssColor } from '@/gui_widgets/theme/color'
import { type Alignment, alignmentOf, integerOf, listOf, mapOf, type Read, realOf } from '@/remote_ui/widgets/arguments'
import type { Arguments } from '@/remote_ui/widgets/types'

type TileMode = 'clamp' | 'repeated' | 'mirror' | 'decal'
interface Stop {
  color: string
  at: number
}

const percent = (share: number) => `${+(share * 100).toFixed(3)}%`
const place = ({ x, y }: Alignment) => `${percent((x + 1) / 2)} ${percent((y + 1) / 2)}`

function stopsOf(map: Arguments): Stop[] {
  const colors = listOf(map.colors).map((color) => cssColor(integerOf(color) ?? 0xff000000))
  const known = colors.length ? colors : ['#000000', '#ffffff']
  const stops = listOf(map.stops).map((stop) => realOf(stop) ?? 0)
  return known.map((color, index) => ({ color, at: stops[index] ?? index / Math.max(known.length - 1, 1) }))
}

/** What lies beyond the ends: a mirrored gradient is one of double length that repeats. */
function tiled(stops: Stop[], mode: TileMode): Stop[] {
  if (mode === 'mirror') return [...stops, ...stops.toReversed().map(({ color, at }) => ({ color, at: 2 - at }))]
  if (mode !== 'decal') return stops
  const [first, last] = [stops[0]!, stops.at(-1)!]
  return [{ color: 'transparent', at: first.at }, ...stops, { color: 'transparent', at: last.at }]
}

const written = (stops: Stop[], position: (at: number) => string) =>
  stops.map(({ color, at }) => `${color} ${position(at)}`).join(', ')

/** CSS gradients know no line direction. */
const onScreen = (place: Alignment): Alignment =>
  place.fromStart && globalThis.document?.documentElement.dir === 'rtl' ? { ...place, x: -place.x } : place

/**
 * The CSS form of a gradient map, or nothing. Lengths of a radial one are shares of the shorter side, written in `cqmin`:
 * it belongs on an element inside a size container (`GradientLayer`). `stretch` widens it to an ellipse.
 */
export function gradientCss(map: Arguments | undefined, stretch = 1): string | undefined {
  if (!map) return undefined
  const modes: readonly TileMode[] = ['clamp', 'repeated', 'mirror', 'decal']
  const mode = modes.find((one) => one === map.tileMode) ?? 'clamp'
  const stops = tiled(stopsOf(map), mode)
  const repeating = mode === 'repeated' || mode === 'mirror' ? 'repeating-' : ''
  const center = onScreen(alignmentOf(map.center) ?? { x: 0, y: 0, fromStart: false })
  switch (map.type) {
    case 'linear': {
      const begin = onScreen(alignmentOf(map.begin) ?? { x: -1, y: 0, fromStart: false })
      const end = onScreen(alignmentOf(map.end) ?? { x: 1, y: 0, fromStart: false })
      const [dx, dy] = [Math.sign(end.x - begin.x), Math.sign(end.y - begin.y)]
      const towards = [dy && (dy < 0 ? 'top' : 'bottom'), dx && (dx < 0 ? 'left' : 'right')].filter(Boolean)
      if (towards.length === 0) return stops.at(-1)?.color
      // Both corners of a diagonal lie two half boxes apart on each axis.
      const along = ({ x, y }: Alignment) => ((x * dx + y * dy) / towards.length + 1) / 2
      const [from, to] = [along(begin), along(end)]
      return `${repeating}linear-gradient(to ${towards.join(' ')}, ${written(stops, (at) => percent(from + (to - from) * at))})`
    }
    case 'radial': {
      const radius = (realOf(map.radius) ?? 0.5) * 100
      const inner = (realOf(map.focalRadius) ?? 0) * 100
      const reach = (at: number) => `${+(inner + (radius - inner) * at).toFixed(3)}cqmin`
      const shape = stretch === 1 ? 'circle' : `ellipse ${radius * stretch}cqmin ${radius}cqmin`
      const position = stretch === 1 ? reach : percent
      return `${repeating}radial-gradient(${shape} at ${place(center)}, ${written(stops, position)})`
    }
    case 'sweep': {
      const [from, to] = [realOf(map.startAngle) ?? 0, realOf(map.endAngle) ?? 2 * Math.PI]
      // CSS counts from the top, layouts from the right.
      const turn = (at: number) => `${+(((from + (to - from) * at) * 180) / Math.PI).toFixed(3)}deg`
      return `${repeating}conic-gradient(from 90deg at ${place(center)}, ${written(stops, turn)})`
    }
    default:
      return undefined
  }
}

export const gradient: Read<string | undefined> = (args, name) => gradientCss(mapOf(args[name]))
