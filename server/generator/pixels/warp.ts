/*
 * Moves pictures and planes by asking, for each pixel of the result, where in the source its
 * colour comes from, so the result has no gaps. One way is a coarse grid of shifts, built from a
 * rule or from moved points, which `shiftAt` interpolates for every pixel. The other is a
 * similarity fitted to pairs of points, which `placed` inverts to get from the canvas back to the
 * picture. Both end in a reader that repeats the edge pixels for places outside: `readSharp` for
 * pictures, `readSoft` for single planes.
 */
import { emptyPicture, type Picture, type Values } from '@server/generator/pixels/picture'
import { clamp } from '@/platform/numbers'

export interface Point {
  x: number
  y: number
}

/** For every node of a coarse grid: how far away its colour comes from. */
export interface Warp {
  /**
   * Pixels between two nodes; the node at a column and row stands at those numbers times `step`.
   */
  step: number
  columns: number
  rows: number
  /**
   * Shifts in pixels, from the place in the result to the place in the source. A positive one
   * reads further right, so what is seen moves left.
   */
  across: Values
  down: Values
}

function emptyWarp(width: number, height: number, step = 4): Warp {
  // The extra nodes reach past the edge, so that the last pixel also has a node on its far side:
  // width 10 with step 4 gives 5 nodes, at 0 to 16.
  const columns = Math.ceil(width / step) + 2
  const rows = Math.ceil(height / step) + 2
  return { step, columns, rows, across: new Float32Array(columns * rows), down: new Float32Array(columns * rows) }
}

/** A grid from a rule that answers, for a place of the result, the place its colour comes from. */
export function warpFrom(width: number, height: number, step: number, source: (x: number, y: number) => Point): Warp {
  const warp = emptyWarp(width, height, step)
  for (let row = 0; row < warp.rows; row++) {
    for (let column = 0; column < warp.columns; column++) {
      // The rule is also asked about places beyond the right and lower edge, and has to answer for
      // them.
      const from = source(column * step, row * step)
      warp.across[row * warp.columns + column] = from.x - column * step
      warp.down[row * warp.columns + column] = from.y - row * step
    }
  }
  return warp
}

/**
 * Moves points of the picture and lets everything around them follow softly; farther than about three times `reach`
 * away nothing moves. Points that stay hold their surroundings in place.
 */
export function warpByPoints(
  width: number,
  height: number,
  moves: { from: Point; to: Point }[],
  reach: number,
  step = Math.max(2, Math.round(reach / 6)),
): Warp {
  const warp = emptyWarp(width, height, step)
  const falloff = 1 / (2 * reach * reach)
  // At this distance the weight is about 0.006, so nodes farther out are left alone.
  const limit = 3.2 * reach
  const weights = new Float32Array(warp.across.length)
  for (const { from, to } of moves) {
    const left = Math.max(0, Math.floor((to.x - limit) / step))
    const right = Math.min(warp.columns - 1, Math.ceil((to.x + limit) / step))
    const top = Math.max(0, Math.floor((to.y - limit) / step))
    const bottom = Math.min(warp.rows - 1, Math.ceil((to.y + limit) / step))
    for (let row = top; row <= bottom; row++) {
      for (let column = left; column <= right; column++) {
        // Distances are taken from the target, not the origin, because the grid belongs to the
        // result.
        const x = column * step - to.x
        const y = row * step - to.y
        const weight = Math.exp(-(x * x + y * y) * falloff)
        const at = row * warp.columns + column
        weights[at]! += weight
        warp.across[at]! += (from.x - to.x) * weight
        warp.down[at]! += (from.y - to.y) * weight
      }
    }
  }
  // The sums become weighted means here. A lone move by 10 pixels shifts a node on its target by
  // 10 / 1.35, about 7.4, and one with weight 0.1 by about 2.2. A point that stays adds weight but
  // no shift, and so thins out the pull of others nearby.
  for (let at = 0; at < weights.length; at++) {
    // The added constant lets the pull fade out instead of holding its full strength to the last point.
    const share = 1 / (weights[at]! + 0.35)
    warp.across[at]! *= share
    warp.down[at]! *= share
  }
  return warp
}

export function shiftAt(warp: Warp, x: number, y: number): Point {
  // Staying just under the last node keeps the neighbours at `left + 1` and `top + 1` inside the
  // grid: with 5 columns the limit is 3.999, between nodes 3 and 4.
  const column = clamp(x / warp.step, 0, warp.columns - 1.001)
  const row = clamp(y / warp.step, 0, warp.rows - 1.001)
  const left = Math.floor(column)
  const top = Math.floor(row)
  const [u, v] = [column - left, row - top]
  const at = top * warp.columns + left
  const read = (plane: Values) =>
    (plane[at]! * (1 - u) + plane[at + 1]! * u) * (1 - v) +
    (plane[at + warp.columns]! * (1 - u) + plane[at + warp.columns + 1]! * u) * v
  return { x: read(warp.across), y: read(warp.down) }
}

export function warped(picture: Picture, warp: Warp, strength = 1): Picture {
  const { width, height } = picture
  const result = emptyPicture(width, height)
  if (picture.alpha) result.alpha = new Float32Array(width * height)
  const planes = [picture.red, picture.green, picture.blue, ...(picture.alpha ? [picture.alpha] : [])]
  const results = [result.red, result.green, result.blue, ...(result.alpha ? [result.alpha] : [])]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const shift = shiftAt(warp, x, y)
      const at = y * width + x
      // Pixels that hardly move are copied as they are, which spares the 16 readings and keeps
      // them exact. The shift is measured before `strength` is applied.
      if (Math.abs(shift.x) + Math.abs(shift.y) < 0.01) {
        for (let index = 0; index < planes.length; index++) results[index]![at] = planes[index]![at]!
      } else {
        readSharp(planes, width, height, x + shift.x * strength, y + shift.y * strength, results, at)
      }
    }
  }
  return result
}

/**
 * Reads linearly, so the result stays within the range of the values given, where the sharper
 * curve could overshoot.
 */
export function warpedValues(values: Values, width: number, height: number, warp: Warp, strength = 1): Values {
  const result = new Float32Array(values.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const shift = shiftAt(warp, x, y)
      result[y * width + x] = readSoft(values, width, height, x + shift.x * strength, y + shift.y * strength)
    }
  }
  return result
}

/** Catmull-Rom over 4 × 4 pixels: keeps eyelashes and hair sharp where a linear reading would soften them. */
export function readSharp(
  planes: Values[],
  width: number,
  height: number,
  x: number,
  y: number,
  to: Values[],
  at: number,
): void {
  const left = Math.floor(x)
  const top = Math.floor(y)
  const u = x - left
  const v = y - top
  // The four weights add up to 1. On a whole pixel they are 0, 1, 0, 0 and return it unchanged;
  // halfway they are -0.0625, 0.5625, 0.5625, -0.0625.
  const [a0, a1, a2, a3] = [weightBefore(u), weightAt(u), weightAt(1 - u), weightBefore(1 - u)]
  const [b0, b1, b2, b3] = [weightBefore(v), weightAt(v), weightAt(1 - v), weightBefore(1 - v)]
  const lastX = width - 1
  const lastY = height - 1
  // Each index is limited on its own, so a reading that hangs over the edge repeats the edge
  // pixel. The rows below are already multiplied by the width.
  const c0 = left - 1 < 0 ? 0 : Math.min(left - 1, lastX)
  const c1 = left < 0 ? 0 : Math.min(left, lastX)
  const c2 = left + 1 < 0 ? 0 : Math.min(left + 1, lastX)
  const c3 = left + 2 < 0 ? 0 : Math.min(left + 2, lastX)
  const r0 = (top - 1 < 0 ? 0 : Math.min(top - 1, lastY)) * width
  const r1 = (top < 0 ? 0 : Math.min(top, lastY)) * width
  const r2 = (top + 1 < 0 ? 0 : Math.min(top + 1, lastY)) * width
  const r3 = (top + 2 < 0 ? 0 : Math.min(top + 2, lastY)) * width
  for (let index = 0; index < planes.length; index++) {
    const plane = planes[index]!
    const value =
      b0 * (a0 * plane[r0 + c0]! + a1 * plane[r0 + c1]! + a2 * plane[r0 + c2]! + a3 * plane[r0 + c3]!) +
      b1 * (a0 * plane[r1 + c0]! + a1 * plane[r1 + c1]! + a2 * plane[r1 + c2]! + a3 * plane[r1 + c3]!) +
      b2 * (a0 * plane[r2 + c0]! + a1 * plane[r2 + c1]! + a2 * plane[r2 + c2]! + a3 * plane[r2 + c3]!) +
      b3 * (a0 * plane[r3 + c0]! + a1 * plane[r3 + c1]! + a2 * plane[r3 + c2]! + a3 * plane[r3 + c3]!)
    // At hard edges the curve overshoots; there is no light below none.
    to[index]![at] = Math.max(value, 0)
  }
}

const weightAt = (share: number): number => 1 + share * share * (1.5 * share - 2.5)
/**
 * For the outer pixels, which lie 1 + `share` away. It is negative between 0 and 1, and this is
 * what keeps edges crisp.
 */
const weightBefore = (share: number): number => share * (-0.5 + share * (1 - 0.5 * share))

export function readSoft(values: Values, width: number, height: number, x: number, y: number): number {
  x = x < 0 ? 0 : Math.min(x, width - 1)
  y = y < 0 ? 0 : Math.min(y, height - 1)
  const left = Math.floor(x)
  const top = Math.floor(y)
  const u = x - left
  const v = y - top
  const at = top * width + left
  // In the last column or row the step to the neighbour is 0, so nothing is read from the next row
  // or past the end.
  const right = left + 1 < width ? 1 : 0
  const below = top + 1 < height ? width : 0
  return (
    (values[at]! * (1 - u) + values[at + right]! * u) * (1 - v) +
    (values[at + below]! * (1 - u) + values[at + below + right]! * u) * v
  )
}

/** A turn, a size and a shift: takes points of one picture into another. */
export interface Similarity {
  /**
   * `a` and `b` are the size times the cosine and sine of the turn, so the size is the root of a²
   * + b². The shift is added after the turn.
   */
  a: number
  b: number
  x: number
  y: number
}

/** The best fit of one set of points onto another, by least squares. */
export function fitted(from: Point[], to: Point[]): Similarity {
  const mean = (points: Point[]) => ({
    x: points.reduce((sum, point) => sum + point.x, 0) / points.length,
    y: points.reduce((sum, point) => sum + point.y, 0) / points.length,
  })
  // Points are paired by index, so both lists need the same length; empty ones give NaN.
  const [here, there] = [mean(from), mean(to)]
  // The tiny start keeps the division defined when all points of `from` coincide; `a` and `b` are
  // then 0.
  let [dot, cross, size] = [0, 0, 1e-9]
  for (let index = 0; index < from.length; index++) {
    const [px, py] = [from[index]!.x - here.x, from[index]!.y - here.y]
    const [qx, qy] = [to[index]!.x - there.x, to[index]!.y - there.y]
    dot += px * qx + py * qy
    cross += px * qy - py * qx
    size += px * px + py * py
  }
  const [a, b] = [dot / size, cross / size]
  // The shift takes one mean onto the other. For (0, 0) and (2, 0) onto (1, 1) and (1, 5), `a` is
  // 0, `b` is 2 and the shift is (1, 1).
  return { a, b, x: there.x - a * here.x + b * here.y, y: there.y - b * here.x - a * here.y }
}

export const apply = (map: Similarity, { x, y }: Point): Point => ({
  x: map.a * x - map.b * y + map.x,
  y: map.b * x + map.a * y + map.y,
})

/**
 * Undoes a map, which needs `a` or `b` to differ from 0. Doubling with a shift of 10 turns into
 * halving with a shift of -5.
 */
export function inverse({ a, b, x, y }: Similarity): Similarity {
  const size = a * a + b * b
  const [c, d] = [a / size, -b / size]
  return { a: c, b: d, x: -(c * x - d * y), y: -(d * x + c * y) }
}

/** The picture laid on a canvas of another size; outside it the canvas is transparent. */
export function placed(picture: Picture, map: Similarity, width: number, height: number): Picture {
  const result: Picture = { ...emptyPicture(width, height), alpha: new Float32Array(width * height) }
  const back = inverse(map)
  // A much smaller copy is made from an already reduced one, or fine detail would turn into noise.
  if (Math.hypot(back.a, back.b) > 1.5) {
    // The shift stays as it is, since it counts canvas pixels. At a quarter of the size the
    // picture is halved twice: 4 source pixels for each canvas pixel become 2, then 1.
    return placed(halved(picture), { ...map, a: map.a * 2, b: map.b * 2 }, width, height)
  }
  const alpha = picture.alpha ?? new Float32Array(picture.red.length).fill(1)
  const planes = [picture.red, picture.green, picture.blue, alpha]
  const results = [result.red, result.green, result.blue, result.alpha!]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const fromX = back.a * x - back.b * y + back.x
      const fromY = back.b * x + back.a * y + back.y
      // Pixel centres lie on whole numbers, so the picture reaches half a pixel beyond the first
      // and last of them. What is skipped keeps alpha 0.
      if (fromX < -0.5 || fromY < -0.5 || fromX > picture.width - 0.5 || fromY > picture.height - 0.5) continue
      readSharp(planes, picture.width, picture.height, fromX, fromY, results, y * width + x)
    }
  }
  // `readSharp` only stops values below 0, and next to a hard edge alpha can rise above 1.
  for (let at = 0; at < result.alpha!.length; at++) result.alpha![at] = clamp(result.alpha![at]!)
  return result
}

function halved(picture: Picture): Picture {
  // An odd last column or row is dropped: width 5 becomes 2, made from columns 0 to 3. A width of
  // 1 stays 1 and counts its pixel twice.
  const width = Math.max(1, picture.width >> 1)
  const height = Math.max(1, picture.height >> 1)
  const half = (plane: Values) => {
    const result = new Float32Array(width * height)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = Math.min(picture.height - 1, y * 2) * picture.width + Math.min(picture.width - 1, x * 2)
        const right = x * 2 + 1 < picture.width ? 1 : 0
        const below = y * 2 + 1 < picture.height ? picture.width : 0
        result[y * width + x] = (plane[at]! + plane[at + right]! + plane[at + below]! + plane[at + below + right]!) / 4
      }
    }
    return result
  }
  const result: Picture = {
    width,
    height,
    red: half(picture.red),
    green: half(picture.green),
    blue: half(picture.blue),
  }
  return picture.alpha ? { ...result, alpha: half(picture.alpha) } : result
}
