import { emptyPicture, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { luminanceOf, product } from '@server/generator/pixels/values'

/**
 * Paints with a broad brush: each pixel takes the mean of the most even of its four neighbouring squares. Areas become
 * flat strokes, while edges stay where they are.
 */
export function brushed(picture: Picture, radius: number): Picture {
  const { width, height } = picture
  const size = Math.min(radius + 1, width, height)
  const light = luminanceOf(picture)
  const means = planesOf(picture).map((plane) => squareMeans(plane, width, height, size))
  const [reds, greens, blues] = means as [Values, Values, Values]
  const spreads = squareMeans(product(light, light), width, height, size)
  const lights = squareMeans(light, width, height, size)
  for (let at = 0; at < spreads.length; at++) spreads[at]! -= lights[at]! * lights[at]!
  const result = emptyPicture(width, height)
  const { red, green, blue } = result
  const [lastX, lastY] = [width - size, height - size]
  for (let y = 0; y < height; y++) {
    // A square is named by its upper left corner; at the rim both are the same one.
    const above = Math.max(0, y - size + 1) * width
    const below = Math.min(lastY, y) * width
    for (let x = 0; x < width; x++) {
      const left = x < size ? 0 : x - size + 1
      const right = Math.min(lastX, x)
      let best = above + left
      if (spreads[above + right]! < spreads[best]!) best = above + right
      if (spreads[below + left]! < spreads[best]!) best = below + left
      if (spreads[below + right]! < spreads[best]!) best = below + right
      const at = y * width + x
      red[at] = reds[best]!
      green[at] = greens[best]!
      blue[at] = blues[best]!
    }
  }
  return result
}

/** For every place the mean of the square that begins there and goes on to the right and down. */
function squareMeans(values: Values, width: number, height: number, size: number): Values {
  const rows = new Float32Array(values.length)
  const [lastX, lastY] = [width - size, height - size]
  for (let y = 0; y < height; y++) {
    const row = y * width
    let sum = 0
    for (let x = 0; x < size; x++) sum += values[row + x]!
    for (let x = 0; x < lastX; x++) {
      rows[row + x] = sum
      sum += values[row + x + size]! - values[row + x]!
    }
    rows[row + lastX] = sum
  }
  const result = new Float32Array(values.length)
  const sums = new Float64Array(width)
  const share = 1 / (size * size)
  for (let y = 0; y < size; y++) for (let x = 0; x <= lastX; x++) sums[x]! += rows[y * width + x]!
  for (let y = 0; y <= lastY; y++) {
    const row = y * width
    const next = Math.min(height - 1, y + size) * width
    for (let x = 0; x <= lastX; x++) {
      const sum = sums[x]!
      result[row + x] = sum * share
      sums[x] = sum + rows[next + x]! - rows[row + x]!
    }
  }
  return result
}
