import { resized } from '@/engine/vision/sampling'
import { partOf, placesBetween, planesOf, reducedMask, softMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/** The colours on both sides of an edge are gathered on at most this many pixels. */
const mostGathered = 1_000_000
/** The nearest colours count, in shares of the soft edge's width; the wider views answer where nothing sure is near. */
const views = [0.05, 0.25, 1]

/**
 * What the mask shows, in its own colours: at soft edges the old background is taken out of the mixture, so that nothing
 * pale or coloured remains in front of a new one. Pixels wholly inside stay as they are; the mask becomes their alpha. `reach`
 * is the width of the softest edge, in pixels of the picture.
 */
export function cutOut(picture: Pixels, mask: Uint8ClampedArray, reach: number): Pixels {
  const { width, height, data } = picture
  const result = new Uint8ClampedArray(data)
  for (let at = 0; at < mask.length; at++) result[at * 4 + 3] = (data[at * 4 + 3]! * mask[at]!) / 255
  const part = partOf(mask, width, height, Math.ceil(reach))
  if (!part) return { width, height, data: result }

  const scale = Math.min(1, Math.sqrt(mostGathered / (part.width * part.height)))
  const columns = Math.max(1, Math.round(part.width * scale))
  const rows = Math.max(1, Math.round(part.height * scale))
  const { red, green, blue } = planesOf(resized(picture, columns, rows, part))
  const share = reducedMask(mask, width, part, columns, rows)
  const radii = views.map((view) => Math.max(1, Math.round(view * reach * scale)))
  const inside = around([red, green, blue], share, columns, rows, radii)
  const outside = around(
    [red, green, blue],
    share.map((value) => 1 - value),
    columns,
    rows,
    radii,
  )

  const across = placesBetween(part.width, columns)
  const down = placesBetween(part.height, rows)
  for (let y = 0; y < part.height; y++) {
    const [upper, lower, ty] = [down.first[y]! * columns, down.second[y]! * columns, down.share[y]!]
    for (let x = 0, at = (part.y + y) * width + part.x; x < part.width; x++, at++) {
      if (mask[at] === 0 || mask[at] === 255) continue
      const [left, right, tx] = [across.first[x]!, across.second[x]!, across.share[x]!]
      const alpha = mask[at]! / 255
      for (let channel = 0; channel < 3; channel++) {
        const between = (plane: Float32Array) =>
          (plane[upper + left]! * (1 - tx) + plane[upper + right]! * tx) * (1 - ty) +
          (plane[lower + left]! * (1 - tx) + plane[lower + right]! * tx) * ty
        const front = between(inside[channel]!)
        const mixture = alpha * front + (1 - alpha) * between(outside[channel]!)
        result[at * 4 + channel] = (front + alpha * (data[at * 4 + channel]! / 255 - mixture)) * 255
      }
    }
  }
  return { width, height, data: result }
}

/** For every place the mean colour of what `share` belongs to, nearby first. */
function around(planes: Float32Array[], share: Float32Array, width: number, height: number, radii: number[]) {
  const soft = (values: Float32Array, radius: number) => softMeans(values, width, height, radius)
  // Only places that surely belong to it have its pure colour.
  const sure = share.map((value) => value ** 4)
  const weights = radii.map((radius, view) => soft(sure, radius).map((weight) => weight * 0.01 ** view))
  const total = weights.reduce((sum, weight) => sum.map((value, at) => value + weight[at]!))
  return planes.map((plane) => {
    const colours = plane.map((value, at) => value * sure[at]!)
    const sum = new Float32Array(plane.length)
    for (const [view, radius] of radii.entries()) {
      const mean = soft(colours, radius)
      for (let at = 0; at < sum.length; at++) sum[at]! += mean[at]! * 0.01 ** view
    }
    return sum.map((value, at) => (total[at]! > 1e-9 ? value / total[at]! : plane[at]!))
  })
}
