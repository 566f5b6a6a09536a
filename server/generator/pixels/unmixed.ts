import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { reducedValues } from '@server/generator/pixels/values'
import { clamp } from '@/platform/numbers'

/** How much neighbours have to agree at all, and how much more for each step of the share between them. */
const calm = 3e-4
const along = 0.3

export type Colours = [red: Values, green: Values, blue: Values]

/**
 * The colours of what lies in front, where `share` says how much of each pixel it is. These and the colours behind change as
 * little as they can from one pixel to the next; from coarse to fine, so that wide places are filled as well.
 */
export function unmixed(picture: Picture, share: Values): Colours {
  const { width, height } = picture
  const sizes: [number, number][] = [[width, height]]
  for (let [w, h] = sizes[0]!; w > 4 || h > 4; ) {
    w = Math.max(1, Math.ceil(w / 2))
    h = Math.max(1, Math.ceil(h / 2))
    sizes.push([w, h])
  }
  const planes = planesOf(picture)
  const scaledTo = (plane: Values, w: number, h: number) =>
    w === width && h === height ? plane : reducedValues(plane, width, height, w, h)
  let layers: Values[] | null = null
  let [oldWidth, oldHeight] = [0, 0]
  for (const [w, h] of sizes.reverse()) {
    const alpha = scaledTo(share, w, h)
    const colours = planes.map((plane) => scaledTo(plane, w, h))
    const start: Values[] = layers
      ? layers.map((plane) => nearest(plane, oldWidth, oldHeight, w, h))
      : [...colours.map((plane) => plane.slice()), ...colours.map((plane) => plane.slice())]
    const rounds = Math.max(w, h) <= 40 ? 10 : 2
    for (let round = 0; round < rounds; round++) settle(start, colours, alpha, w, h)
    layers = start
    ;[oldWidth, oldHeight] = [w, h]
  }
  return layers!.slice(0, 3) as Colours
}

function nearest(plane: Values, width: number, height: number, toWidth: number, toHeight: number): Values {
  const result = new Float32Array(toWidth * toHeight)
  for (let y = 0, at = 0; y < toHeight; y++) {
    const row = Math.min(height - 1, Math.floor((y * height) / toHeight)) * width
    for (let x = 0; x < toWidth; x++, at++)
      result[at] = plane[row + Math.min(width - 1, Math.floor((x * width) / toWidth))]!
  }
  return result
}

/** Each pixel takes the two colours that explain it best and differ least from those of its neighbours. */
function settle(layers: Values[], colours: Values[], alpha: Values, width: number, height: number): void {
  const beside = new Int32Array(4)
  const weights = new Float64Array(4)
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      const a = alpha[at]!
      const rest = 1 - a
      beside[0] = x > 0 ? at - 1 : at
      beside[1] = x < width - 1 ? at + 1 : at
      beside[2] = y > 0 ? at - width : at
      beside[3] = y < height - 1 ? at + width : at
      let sum = 0
      for (let index = 0; index < 4; index++) {
        const weight = calm + along * Math.abs(a - alpha[beside[index]!]!)
        weights[index] = weight
        sum += weight
      }
      const [one, other, both] = [a * a + sum, rest * rest + sum, a * rest]
      const whole = 1 / (one * other - both * both)
      for (let channel = 0; channel < 3; channel++) {
        const [front, behind] = [layers[channel]!, layers[channel + 3]!]
        const colour = colours[channel]![at]!
        let [f, b] = [a * colour, rest * colour]
        for (let index = 0; index < 4; index++) {
          f += weights[index]! * front[beside[index]!]!
          b += weights[index]! * behind[beside[index]!]!
        }
        front[at] = clamp((other * f - both * b) * whole)
        behind[at] = clamp((one * b - both * f) * whole)
      }
    }
  }
}
