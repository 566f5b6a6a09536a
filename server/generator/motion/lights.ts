import type { Pixels } from '@/platform/codec'

/** The brightness of a frame, from 0 to 1. */
export interface Light {
  width: number
  height: number
  values: Float32Array
}

/** The same brightness again and again, each time half as wide and high: the first one is the largest. */
export type Lights = Light[]

/** On fewer lines than this a patch could hardly move. */
const fewestLines = 10

export function lightsIn({ width, height, data }: Pixels): Lights {
  const values = new Float32Array(width * height)
  for (let at = 0, from = 0; at < values.length; at++, from += 4)
    values[at] = (0.3 * data[from]! + 0.59 * data[from + 1]! + 0.11 * data[from + 2]!) / 255
  return lightsOf({ width, height, values })
}

export function lightsOf(light: Light): Lights {
  const isLast = Math.min(light.width, light.height) >> 1 < fewestLines
  return isLast ? [light] : [light, ...lightsOf(halved(light))]
}

function halved({ width, height, values }: Light): Light {
  const half = { width: width >> 1, height: height >> 1 }
  const means = new Float32Array(half.width * half.height)
  for (let y = 0, to = 0; y < half.height; y++) {
    let upper = 2 * y * width
    for (let x = 0; x < half.width; x++, to++, upper += 2) {
      const lower = upper + width
      means[to] = (values[upper]! + values[upper + 1]! + values[lower]! + values[lower + 1]!) / 4
    }
  }
  return { ...half, values: means }
}
