import { emptyPicture, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, product } from '@server/generator/pixels/values'

/** For every pixel the direction that a brush takes there, and how sure it is: 0 any way would do, 1 along an edge. */
export interface Flow {
  across: Values
  down: Values
  sure: Values
}

/** Strokes follow the edges of the picture; `spread` decides how far an edge leads them. */
export const flowOf = (picture: Picture, spread: number): Flow => alongEdges(planesOf(picture), picture, spread, 0)

/** As strong as a faint edge: noise in even places leads no stroke, they follow the wandering hand there. */
const hand = 0.0007

/** The strokes of a hand that draws by lightness alone. */
export const strokesOn = (light: Values, size: { width: number; height: number }, spread: number): Flow =>
  alongEdges([light], size, spread, hand)

function alongEdges(
  planes: readonly Values[],
  { width, height }: { width: number; height: number },
  spread: number,
  wandering: number,
): Flow {
  const [xx, xy, yy] = [0, 1, 2].map(() => new Float32Array(width * height)) as [Values, Values, Values]
  for (const plane of planes) {
    for (let y = 1; y < height - 1; y++) {
      for (let x = 1; x < width - 1; x++) {
        const at = y * width + x
        const [above, below] = [at - width, at + width]
        const dx =
          (plane[above + 1]! + 2 * plane[at + 1]! + plane[below + 1]!) / 4 -
          (plane[above - 1]! + 2 * plane[at - 1]! + plane[below - 1]!) / 4
        const dy =
          (plane[below - 1]! + 2 * plane[below]! + plane[below + 1]!) / 4 -
          (plane[above - 1]! + 2 * plane[above]! + plane[above + 1]!) / 4
        xx[at]! += dx * dx
        xy[at]! += dx * dy
        yy[at]! += dy * dy
      }
    }
  }
  const [a, b, c] = [xx, xy, yy].map((plane) => blurred(plane, width, height, spread)) as [Values, Values, Values]
  const flow: Flow = {
    across: new Float32Array(a.length),
    down: new Float32Array(a.length),
    sure: new Float32Array(a.length),
  }
  // The hand leans one way and the other in long waves across the picture.
  const wave = (width + height) / 8
  const leaning = Array.from({ length: width + 2 * height }, (_, way) => {
    const angle = 0.7 + 0.5 * Math.sin(way / wave)
    return [Math.cos(angle) ** 2, Math.cos(angle) * Math.sin(angle), Math.sin(angle) ** 2].map((one) => one * wandering)
  })
  const [xs, xys, ys] = [0, 1, 2].map((part) => Float32Array.from(leaning, (one) => one[part]!)) as [
    Values,
    Values,
    Values,
  ]
  for (let at = 0; at < a.length; at++) {
    const way = (at % width) + 2 * ((at / width) | 0)
    const [p, q, r] = [a[at]! + xs[way]!, b[at]! + xys[way]!, c[at]! + ys[way]!]
    const apart = Math.sqrt((p - r) ** 2 + 4 * q * q)
    const [x, y] = [(r - p + apart) / 2, -q]
    const length = Math.sqrt(x * x + y * y)
    flow.across[at] = length > 1e-9 ? x / length : p > r ? 0 : 1
    flow.down[at] = length > 1e-9 ? y / length : p > r ? 1 : 0
    flow.sure[at] = p + r > 1e-7 ? apart / (p + r) : 0
  }
  return flow
}

const sectors = Array.from({ length: 8 }, (_, index) => ({
  along: Math.cos((index * Math.PI) / 4),
  aside: Math.sin((index * Math.PI) / 4),
}))

/**
 * Turns a photo into dabs of paint: each pixel looks in eight directions and takes the mean colour of those where the
 * colour is even, so that texture melts while edges stay. Means and unevenness are read off blurred copies, which costs
 * the same for any size of brush.
 */
export function painted(picture: Picture, flow: Flow, radius: number): Picture {
  const { width, height, red, green, blue } = picture
  const soft = (plane: Values) => blurred(plane, width, height, radius * 0.34)
  const means = [soft(red), soft(green), soft(blue)] as const
  const squares = soft(red.map((value, at) => value * value + green[at]! * green[at]! + blue[at]! * blue[at]!))
  const [r, g, b] = means
  // One table, so that each look touches one place of the memory.
  const table = new Float32Array(red.length * 4)
  for (let at = 0; at < red.length; at++) {
    table[at * 4] = r[at]!
    table[at * 4 + 1] = g[at]!
    table[at * 4 + 2] = b[at]!
    table[at * 4 + 3] = Math.max(0, squares[at]! - r[at]! ** 2 - g[at]! ** 2 - b[at]! ** 2)
  }
  const result = emptyPicture(width, height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const [cos, sin, sure] = [flow.across[at]!, flow.down[at]!, flow.sure[at]!]
      const long = radius * 0.5 * (1 + sure)
      const wide = (radius * 0.5) / (1 + sure)
      let [sum, reds, greens, blues] = [0, 0, 0, 0]
      for (let index = 0; index < 8; index++) {
        const { along, aside } = sectors[index]!
        const [u, v] = [along * long, aside * wide]
        let column = (x + cos * u - sin * v + 0.5) | 0
        let row = (y + sin * u + cos * v + 0.5) | 0
        column = column < 0 ? 0 : column >= width ? width - 1 : column
        row = row < 0 ? 0 : row >= height ? height - 1 : row
        const from = (row * width + column) * 4
        const uneven = table[from + 3]! * 8000
        const square = uneven * uneven
        const weight = 1 / (1 + square * square)
        sum += weight
        reds += weight * table[from]!
        greens += weight * table[from + 1]!
        blues += weight * table[from + 2]!
      }
      result.red[at] = reds / sum
      result.green[at] = greens / sum
      result.blue[at] = blues / sum
    }
  }
  return picture.alpha ? { ...result, alpha: picture.alpha } : result
}

/** Each value becomes the mean of those that a stroke of this length passes: noise turns into bristles, dots into lines. */
export function drawnOut(values: Values, flow: Flow, width: number, height: number, length: number): Values {
  const { across, down } = flow
  const result = new Float32Array(values.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const start = y * width + x
      let [sum, total] = [values[start]!, 1]
      for (let way = 1; way >= -1; way -= 2) {
        let [dx, dy] = [across[start]! * way, down[start]! * way]
        let [px, py] = [x + 0.5 + dx, y + 0.5 + dy]
        for (let step = 1; step <= length; step++) {
          const [column, row] = [px | 0, py | 0]
          if (px < 0 || py < 0 || column >= width || row >= height) break
          const at = row * width + column
          const weight = 1 - step / (length + 1)
          sum += values[at]! * weight
          total += weight
          // The flow has no front: each step goes on as the last one went.
          const same = across[at]! * dx + down[at]! * dy < 0 ? -1 : 1
          dx = across[at]! * same
          dy = down[at]! * same
          px += dx
          py += dy
        }
      }
      result[start] = sum / total
    }
  }
  return result
}

/** The mean around each pixel, counted only where the mask is set. */
export function meanInside(values: Values, mask: Values, width: number, height: number, spread: number): Values {
  const sum = blurred(product(values, mask), width, height, spread)
  const share = blurred(mask, width, height, spread)
  return sum.map((value, at) => value / (share[at]! + 1e-3))
}
