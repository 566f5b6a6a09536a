import { emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'

/**
 * Paints with a broad brush: each pixel takes the mean of the most even of its four neighbouring squares. Areas become
 * flat strokes, while edges stay where they are.
 */
export function brushed(picture: Picture, radius: number): Picture {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const sums = planesOf(picture).map((plane) => summed(plane, width, height))
  const [lights, squares] = [
    summed(light, width, height),
    summed(
      light.map((value) => value * value),
      width,
      height,
    ),
  ]
  const result = emptyPicture(width, height)
  const planes = planesOf(result)
  const row = width + 1
  const size = radius + 1
  for (let y = 0; y < height; y++) {
    const [above, below] = [Math.max(0, y - radius), Math.min(height, y + size)]
    for (let x = 0; x < width; x++) {
      const [left, right] = [Math.max(0, x - radius), Math.min(width, x + size)]
      let [best, least] = [0, 1e9]
      for (let square = 0; square < 4; square++) {
        const [x0, x1] = square & 1 ? [x, right] : [left, x + 1]
        const [y0, y1] = square & 2 ? [y, below] : [above, y + 1]
        const count = (x1 - x0) * (y1 - y0)
        const [a, b, c, d] = [y0 * row + x0, y0 * row + x1, y1 * row + x0, y1 * row + x1]
        const mean = (lights[d]! - lights[b]! - lights[c]! + lights[a]!) / count
        const spread = (squares[d]! - squares[b]! - squares[c]! + squares[a]!) / count - mean * mean
        if (spread < least) [best, least] = [square, spread]
      }
      const [x0, x1] = best & 1 ? [x, right] : [left, x + 1]
      const [y0, y1] = best & 2 ? [y, below] : [above, y + 1]
      const share = 1 / ((x1 - x0) * (y1 - y0))
      const [a, b, c, d] = [y0 * row + x0, y0 * row + x1, y1 * row + x0, y1 * row + x1]
      const at = y * width + x
      for (let index = 0; index < 3; index++) {
        const sum = sums[index]!
        planes[index]![at] = (sum[d]! - sum[b]! - sum[c]! + sum[a]!) * share
      }
    }
  }
  return result
}

/** For every place the sum of all values above and left of it; any rectangle's sum is then four readings. */
function summed(values: ArrayLike<number>, width: number, height: number): Float64Array {
  const sums = new Float64Array((width + 1) * (height + 1))
  for (let y = 0; y < height; y++) {
    let line = 0
    for (let x = 0; x < width; x++) {
      line += values[y * width + x]!
      sums[(y + 1) * (width + 1) + x + 1] = sums[y * (width + 1) + x + 1]! + line
    }
  }
  return sums
}
