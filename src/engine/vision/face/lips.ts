import { between, type FaceFrame, type Point } from '@/engine/vision/face/geometry'
import { blurred, type Mask } from '@/engine/vision/face/softMask'
import { filledShapes } from '@/engine/vision/outlines'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

/** Light and tint of a pixel of the picture under each place of a mask. */
const tintsUnder =
  ({ box, width, height }: Mask, picture: Pixels) =>
  (at: number) => {
    const x = box.x + Math.floor((((at % width) + 0.5) * box.width) / width)
    const y = box.y + Math.floor(((Math.floor(at / width) + 0.5) * box.height) / height)
    const from = (y * picture.width + x) * 4
    const [red, green, blue] = [picture.data[from]!, picture.data[from + 1]!, picture.data[from + 2]!]
    const sum = red + green + blue + 3
    return { light: sum, red: red / sum, blue: blue / sum }
  }

/** So far from the landmarks' line, in widths of the face, the real edge of lips can lie. */
const offLine = 0.02
/** An edge is moved evenly over so much of it: single pixels tell little. */
const evenly = 0.03

/** Moves the edge of a mask to where the colour of the lips ends, as far as it differs from that of the skin around. */
export function endWithLips(mask: Mask, frame: FaceFrame, picture: Pixels, mouth: readonly Point[] = []): void {
  const { box, width, height, data } = mask
  const scale = (frame.width * width) / box.width
  const soft = (values: Float32Array, spread: number) => {
    const reach = Math.max(1, Math.round(scale * spread))
    return blurred(blurred(values, width, height, reach), width, height, reach)
  }
  const open = filledShapes([mouth], box, width, height)
  const near = soft(data, offLine)
  const lips = near.map((value, at) => smoothStep(value, 0.75, 0.95) * (1 - open[at]! / 255))
  const skin = near.map((value) => smoothStep(value, 0.2, 0.04))
  const tint = tintsUnder(mask, picture)
  const seen = Array.from(data, (_, at) => tint(at))
  const tints = [seen.map(({ red }) => red), seen.map(({ blue }) => blue)].map((one) => Float32Array.from(one))
  const meansOf = (side: Float32Array) => {
    const whole = soft(side, 0.05)
    const sums = tints.map((one) => one.map((value, at) => value * side[at]!))
    return sums.map((one) => soft(one, 0.05).map((value, at) => value / (whole[at]! + 1e-5)))
  }
  const [own, beside] = [meansOf(lips), meansOf(skin)]
  const missed = data.map((value, at) => {
    const way = own.map((one, index) => one[at]! - beside[index]![at]!)
    const apart = Math.hypot(...way)
    const along = way.reduce((sum, part, index) => sum + part * (tints[index]![at]! - beside[index]![at]!), 0)
    const isEdge = smoothStep(near[at]!, 0.97, 0.85) * smoothStep(near[at]!, 0.03, 0.15)
    return (clamp(along / (apart ** 2 + 1e-9)) - value) * isEdge * smoothStep(apart, 0.01, 0.035)
  })
  const slopeOf = (values: Float32Array) =>
    values.map((_, at) => {
      const [right, down] = [values[at + 1] ?? 0, values[at + width] ?? 0]
      return at % width < width - 1 ? Math.hypot(right - values[at]!, down - values[at]!) : 0
    })
  const [moved, edge, steep] = [soft(missed, evenly), soft(slopeOf(data), evenly), slopeOf(near)]
  const most = offLine * scale
  for (let at = 0; at < data.length; at++) {
    const way = clamp(moved[at]! / (edge[at]! + 1e-4), -most, most * 0.3)
    data[at] = smoothStep(near[at]! + way * steep[at]!, 0.36, 0.64)
  }
}

/** How far the tint of lips must lie from that of the skin, or the beard, beside them to tell the two. */
const distinct = { least: 0.03, clearly: 0.06 }

/** Takes out of a mask over lips what has the colour of their surroundings: beard, fingers, skin. */
export function keepToLips(mask: Mask, frame: FaceFrame, picture: Pixels, skinLight: number, covered: number): void {
  const { box, width, height, data } = mask
  const tint = tintsUnder(mask, picture)
  const [from, middle, to] = [frame.at(61), between(frame.at(13), frame.at(14)), frame.at(291)]
  const along = { x: to.x - from.x, y: to.y - from.y }
  const length = along.x ** 2 + along.y ** 2
  const placeOf = ({ x, y }: Point) => [
    ((x - from.x) * along.x + (y - from.y) * along.y) / length,
    ((y - from.y) * along.x - (x - from.x) * along.y) / length,
  ]
  const bend = placeOf(middle)[1]!
  const isUpper = Uint8Array.from(data, (_, at) => {
    const x = box.x + (((at % width) + 0.5) * box.width) / width
    const y = box.y + ((Math.floor(at / width) + 0.5) * box.height) / height
    const [u, v] = placeOf({ x, y }) as [number, number]
    return v < 4 * bend * u * (1 - u) ? 1 : 0
  })
  const likeness = new Float32Array(data.length)
  // The upper lip is often darker and browner than the lower one.
  for (const upper of [0, 1]) {
    const meanOf = (takes: (share: number) => boolean) => {
      let [light, red, blue, count] = [0, 0, 0, 1e-6]
      for (let at = 0; at < data.length; at++) {
        if (isUpper[at] !== upper || !takes(data[at]!)) continue
        const one = tint(at)
        light += one.light
        red += one.red
        blue += one.blue
        count++
      }
      return { light: light / count, red: red / count, blue: blue / count }
    }
    const [lips, around] = [meanOf((share) => share > 0.9), meanOf((share) => share < 0.05)]
    const way = { red: lips.red - around.red, blue: lips.blue - around.blue }
    const apart = Math.hypot(way.red, way.blue)
    const differs = smoothStep(apart, distinct.least, distinct.clearly)
    const trust = covered * differs
    // Under a dark beard that looks the same, lips cannot be seen.
    const beard = 1 - smoothStep(around.light / skinLight, 0.5, 0.75)
    const hidden = 0.85 * covered * (1 - differs) * beard
    for (let at = 0; at < data.length; at++) {
      if (isUpper[at] !== upper) continue
      const { red, blue } = tint(at)
      const share = ((red - around.red) * way.red + (blue - around.blue) * way.blue) / (apart * apart + 1e-9)
      likeness[at] = (1 - hidden) * (1 - trust * (1 - smoothStep(share, -0.1, 0.3)))
    }
  }
  // One look at a pixel tells little: what covers lips is larger.
  const reach = Math.max(1, Math.round(height * 0.04))
  const even = blurred(blurred(likeness, width, height, reach), width, height, reach)
  for (let at = 0; at < data.length; at++) data[at]! *= even[at]!
}

/** Takes teeth and the dark of the mouth out of a mask. The mouth's line is rough: inside of it, colours tell lips from teeth. */
export function keepTeeth(mask: Mask, mouth: readonly Point[], picture: Pixels): void {
  const { box, width, height, data } = mask
  const open = filledShapes([mouth], box, width, height)
  // Lips reach over the line a little, never into the middle of a smile.
  const deep = blurred(Float32Array.from(open), width, height, Math.max(1, Math.round(height * 0.05)))
  const pixel = tintsUnder(mask, picture)
  const meanOf = (takes: (at: number) => boolean) => {
    let [light, red, blue, count] = [0, 0, 0, 0]
    for (let at = 0; at < data.length; at++) {
      if (!takes(at)) continue
      const one = pixel(at)
      light += one.light
      red += one.red
      blue += one.blue
      count++
    }
    return count ? { light: light / count, red: red / count, blue: blue / count } : null
  }
  const lips = meanOf((at) => data[at]! > 0.8 && !open[at])
  let lightest = 0
  for (let at = 0; at < data.length; at++) if (deep[at]! > 150) lightest = Math.max(lightest, pixel(at).light)
  const pale = meanOf((at) => deep[at]! > 150 && pixel(at).light > lightest * 0.75)
  if (!lips) {
    for (let at = 0; at < data.length; at++) data[at]! *= 1 - open[at]! / 255
    return
  }
  // What shines on closed lips has their colour.
  const teeth = pale && Math.hypot(pale.red - lips.red, pale.blue - lips.blue) > 0.035 ? pale : null
  const lip = new Float32Array(data.length)
  for (let at = 0; at < data.length; at++) {
    if (!open[at]) continue
    const { light, red, blue } = pixel(at)
    const toLips = Math.hypot(red - lips.red, blue - lips.blue)
    const toTeeth = teeth ? Math.hypot(red - teeth.red, blue - teeth.blue) : 1
    lip[at] =
      smoothStep((toTeeth - toLips) / (toTeeth + toLips + 0.01), -0.25, 0.25) *
      smoothStep(light / lips.light, 0.4, 0.65) *
      (1 - smoothStep(deep[at]!, 200, 252))
  }
  fillTowardsLips(lip, open, width, (at) => pixel(at).light > lips.light * 0.6)
  for (let at = 0; at < data.length; at++) data[at]! *= 1 - (open[at]! / 255) * (1 - lip[at]!)
}

/** Where an open mouth is lower than this share of the lips, they touch. */
const narrow = 0.07

/** What shines on the wet inside of a lip looks like teeth, but lies between lip and lip. */
function fillTowardsLips(
  lip: Float32Array,
  open: ArrayLike<number>,
  width: number,
  isLit: (at: number) => boolean,
): void {
  for (let x = 0; x < width; x++) {
    let [first, last] = [-1, -1]
    for (let at = x; at < lip.length; at += width) {
      if (!open[at]) continue
      if (first < 0) first = at
      last = at
    }
    if (first < 0) continue
    if (last - first < lip.length * narrow)
      for (let at = first; at <= last; at += width) if (isLit(at)) lip[at] = Math.max(lip[at]!, 0.9)
    const middle = first + Math.floor((last - first) / width / 2) * width
    for (const step of [-width, width])
      for (let at = middle, most = 0; at >= first && at <= last; at += step) {
        most = Math.max(most, lip[at]!)
        lip[at] = most
      }
  }
}
