import type { MarkedPart } from '@/engine/vision/fill/material'
import { resized } from '@/engine/vision/sampling'
import { stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** Shadows are soft: a copy of this size shows them. */
const side = 400
/** Shadows begin at this lowest part of a thing. Of what is seen from above, or lies, they begin higher up. */
const feet = [0.2, 0.5]
/** They let through at most so much of the light. */
const mostLight = 0.86
/** And leave the ground its colour, but for a little blue of the sky. */
const mostTint = 0.045
/** In the shade of plants only green light is left. */
const greenTint = 0.11
const isGreen = ([red, green, blue]: number[]) => green! > 1.1 * red! && green! > 1.1 * blue!
/** Whatever is larger, in shares of the thing, is a dark ground. */
const mostShadow = 0.7
/** And so large is a dark ground when its detail is softened by so many pixels. */
const [mostFromAfar, softness] = [0.6, 4]

/**
 * The shadow that a thing casts on the ground, as far as it can be told: darker than the ground beside it, of the same
 * colour, and touching the thing's foot. From 0 to 1 in the size of the marks.
 */
export function shadowOf(picture: Pixels, { width, height, values }: MarkedPart): Float32Array | null {
  const scale = Math.min(1, side / Math.max(width, height))
  const [across, down] = [Math.round(width * scale), Math.round(height * scale)]
  const { data } = resized(picture, across, down)
  const thing = stretched(values, width, height, across, down).map((value) => (value > 0.3 ? 1 : 0))
  let [top, bottom, size, below] = [down, -1, 0, 0]
  for (let at = 0; at < thing.length; at++) {
    if (!thing[at]) continue
    const y = Math.floor(at / across)
    top = Math.min(top, y)
    bottom = y
    size++
    if (y === down - 1) below++
  }
  // What goes on below the picture stands nowhere in it.
  if (size < 40 || below > Math.sqrt(size) / 3) return null

  const seen = { thing, across, down, size, ...lit(data) }
  const fromAfar = { ...seen, ...lit(softened(data, across, down)) }
  const shadow = new Float32Array(thing.length)
  for (const foot of feet) {
    const begin = Math.round(bottom - (bottom - top + 1) * foot)
    const shade = shadeFrom(begin, seen, mostShadow)
    if (!shade.length || shade.length > size * mostShadow) continue
    // Between the light lines of a carpet or the snow on a lake much is dark that is no shadow.
    if (shadeFrom(begin, fromAfar, mostFromAfar).length <= size * mostFromAfar) for (const at of shade) shadow[at] = 1
  }
  if (!shadow.includes(1)) return null
  const soft = windowMeans(shadow, across, down, 4).map((value) => Math.min(1, value * 8))
  return stretched(soft, across, down, width, height)
}

const lit = (data: Uint8ClampedArray) => ({
  data,
  light: Float32Array.from(
    { length: data.length / 4 },
    (_, at) => data[at * 4]! + data[at * 4 + 1]! + data[at * 4 + 2]! + 1,
  ),
})

function softened(data: Uint8ClampedArray, width: number, height: number): Uint8ClampedArray {
  const result = data.slice()
  for (let channel = 0; channel < 3; channel++) {
    const plane = Float32Array.from({ length: data.length / 4 }, (_, at) => data[at * 4 + channel]!)
    const means = windowMeans(plane, width, height, softness)
    for (let at = 0; at < means.length; at++) result[at * 4 + channel] = means[at]!
  }
  return result
}

interface SeenThing {
  data: Uint8ClampedArray
  light: Float32Array
  thing: Float32Array
  across: number
  down: number
  /** Of the thing, in pixels. */
  size: number
}

/** The places in the shadow of a thing whose foot begins in this row. Nobody counts far beyond `most`, a share of the thing. */
function shadeFrom(begin: number, seen: SeenThing, most: number): readonly number[] {
  const { data, light, thing, across, down, size } = seen
  const ground = groundAround(seen, begin)
  const isDark = (at: number) => {
    const lit = ground.light[at]!
    if (!lit || light[at]! > lit * mostLight) return false
    const shade = [0, 1, 2].map((channel) => data[at * 4 + channel]!)
    const sunny = ground.colours.map((plane) => plane[at]!)
    const tint = shade.map((value, channel) => value / light[at]! - sunny[channel]! / lit)
    const most = isGreen(shade) && isGreen(sunny) ? greenTint : mostTint
    return Math.max(...tint.map(Math.abs)) < most * (1 + 40 / light[at]!)
  }

  const dark = Float32Array.from(thing, (value, at) => (value || isDark(at) ? 1 : 0))
  // Joints and cables are dark and thin.
  const shade = windowMeans(dark, across, down, 2)
  const isFound = new Uint8Array(thing.length)
  const found: number[] = []
  const visit = (at: number) => {
    if (isFound[at] || thing[at] || !dark[at] || shade[at]! < 0.7) return
    isFound[at] = 1
    found.push(at)
  }
  // A thing's soft edge is no shadow yet: the search begins a few pixels away from it.
  const near = windowMeans(thing, across, down, 2)
  for (let at = begin * across; at < thing.length; at++) if (near[at]! > 0 && !thing[at]) visit(at)
  for (let index = 0; index < found.length && found.length <= size * most; index++) {
    const at = found[index]!
    const x = at % across
    if (x > 0) visit(at - 1)
    if (x < across - 1) visit(at + 1)
    if (at >= across) visit(at - across)
    if (at + across < thing.length) visit(at + across)
  }
  return found
}

/** The lit ground near every place: the mean of what is brighter there than the mean. */
function groundAround({ data, light, thing, across, down, size }: SeenThing, begin: number) {
  const reach = Math.max(6, Math.round(Math.sqrt(size) * 0.7))
  const means = (values: Float32Array) => windowMeans(values, across, down, reach)
  const open = thing.map((value, at) => (value || at < (begin - reach / 2) * across ? 0 : 1))
  const weight = means(open)
  const mean = means(light.map((value, at) => value * open[at]!))
  const lit = open.map((value, at) => (value && light[at]! * weight[at]! >= mean[at]! * 0.97 ? 1 : 0))
  const share = means(lit)
  const meanOf = (values: Float32Array) => means(values).map((sum, at) => (share[at]! > 0.02 ? sum / share[at]! : 0))
  return {
    light: meanOf(light.map((value, at) => value * lit[at]!)),
    colours: [0, 1, 2].map((channel) => meanOf(lit.map((value, at) => value * data[at * 4 + channel]!))),
  }
}
