import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, luminanceOf, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** In shares of the face's size: how finely both are compared, and how far around the hole skin and clothes are looked at. */
const [step, reach] = [0.04, 0.15]
/** From here on two colours are no longer the same cloth in another light. */
export const unlike = 0.14

interface Thought {
  picture: Picture
  size: number
  /** 1 where it was thought up. */
  hole: Values
  /** Skin and clothes that the photo shows, and their colours as they go on behind the hair. */
  seen: Values
  usual: Values[]
}

/** How unlike two colours are; light and shade on the same cloth count for little. */
export function apart(one: Colour, other: Colour): number {
  // Lifted, so that the darkest cloth has no colour of its own.
  const [a, b] = [one, other].map(([red, green, blue]) => (red + green + blue) / 3 + 0.1) as [number, number]
  return Math.hypot(
    Math.log(a / b) * 0.12,
    ...one.map((value, channel) => (value + 0.1) / a - (other[channel]! + 0.1) / b),
  )
}

/** A thought-up body without what looks like nothing that is seen around it: another cloth, or a thing that never was there. */
export function withoutStrange({ picture, size, hole, seen, usual }: Thought): Picture {
  const { width, height } = picture
  const soft = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const coloursOf = (stuff: Values) => {
    const share = soft(stuff, 0.02)
    const planes = planesOf(picture).map((plane) =>
      combine(soft(product(plane, stuff), 0.02), share, (sum, all) => sum / (all + 1e-4)),
    )
    return (at: number) => planes.map((plane) => plane[at]!) as unknown as Colour
  }
  const near = soft(hole, reach)
  const [thought, known] = [coloursOf(hole), coloursOf(seen)]
  const every = Math.max(1, Math.round(size * step))
  const places: number[] = []
  for (let y = 0; y < height; y += every) for (let x = 0; x < width; x += every) places.push(y * width + x)
  const around: Colour[] = []
  for (const at of places) {
    if (!seen[at] || near[at]! < 0.01) continue
    const colour = known(at)
    if (around.every((other) => apart(colour, other) > unlike / 4)) around.push(colour)
  }
  if (!around.length) return picture
  const strange = new Float32Array(width * height)
  for (const at of places) {
    if (!hole[at]) continue
    const colour = thought(at)
    if (around.some((other) => apart(colour, other) < unlike)) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    for (let row = y; row < Math.min(height, y + every); row++)
      strange.fill(1, row * width + x, row * width + Math.min(width, x + every))
  }
  const share = soft(strange, step).map((value) => smoothStep(value, 0.05, 0.4))
  const [red, green, blue] = planesOf(picture).map((plane, channel) => {
    const even = soft(plane, 0.03)
    // Its folds may stay.
    return plane.map((value, at) =>
      share[at] ? mix(value, clamp(usual[channel]![at]! + 0.5 * (value - even[at]!)), share[at]!) : value,
    )
  }) as [Values, Values, Values]
  return { ...picture, red, green, blue }
}

/** How far around a place its colours are gathered, in shares of the face's size, and how far from their mean most of them lie. */
const [nearby, usually] = [0.12, 1.6]

/** A place as it was thought up, without colours that nothing around it has: a wall stays a wall, and gets no edges of its own. */
export function withinSeen(picture: Picture, size: number, hole: Values, seen: Values): Picture {
  const { width, height } = picture
  const soft = (values: Values) => blurred(values, width, height, size * nearby)
  const share = soft(seen)
  const isTold = share.map((value) => (value > 0.08 ? 1 : 0))
  const bright = luminanceOf(picture)
  const besideLight = [picture.red, picture.blue].map((plane) => combine(plane, bright, (value, all) => value - all))
  const [light, red, blue] = [bright, ...besideLight].map((tone) => {
    const meanOf = (values: Values) => combine(soft(product(values, seen)), share, (sum, all) => sum / (all + 1e-5))
    const [mean, squares] = [meanOf(tone), meanOf(product(tone, tone))]
    const spread = combine(squares, mean, (square, value) => Math.sqrt(Math.max(0, square - value ** 2)))
    const [middle, room] = spanned([mean, spread], isTold, width, height) as [Values, Values]
    return tone.map((value, at) => {
      if (!hole[at]) return value
      const most = usually * room[at]! + 0.01
      return middle[at]! + most * Math.tanh((value - middle[at]!) / most)
    })
  }) as [Values, Values, Values]
  const told = (plane: Values, way: (at: number) => number) =>
    plane.map((value, at) => (hole[at] ? clamp(light[at]! + way(at)) : value))
  return {
    ...picture,
    red: told(picture.red, (at) => red[at]!),
    green: told(picture.green, (at) => -(0.299 * red[at]! + 0.114 * blue[at]!) / 0.587),
    blue: told(picture.blue, (at) => blue[at]!),
  }
}
