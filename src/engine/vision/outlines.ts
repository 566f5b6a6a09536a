/*
 * Fills closed outlines into soft masks, line by line. `filledOutline` picks its points from a
 * flat array with three values for each landmark, of which it uses the first two, and hands them
 * on as a single shape. `filledShapes` moves every shape from the box into mask pixels, cuts it
 * with several lines per row and adds up how much of each pixel is covered.
 */
import type { Box } from '@/engine/vision/seen'

/** Landmarks around each part of a face, in drawing order. */
export const outlines = {
  face: [
    10, 338, 297, 332, 284, 251, 389, 356, 454, 323, 361, 288, 397, 365, 379, 378, 400, 377, 152, 148, 176, 149, 150,
    136, 172, 58, 132, 93, 234, 127, 162, 21, 54, 103, 67, 109,
  ],
  lips: [61, 146, 91, 181, 84, 17, 314, 405, 321, 375, 291, 409, 270, 269, 267, 0, 37, 39, 40, 185],
  mouth: [78, 95, 88, 178, 87, 14, 317, 402, 318, 324, 308, 415, 310, 311, 312, 13, 82, 81, 80, 191],
  rightEye: [33, 7, 163, 144, 145, 153, 154, 155, 133, 173, 157, 158, 159, 160, 161, 246],
  leftEye: [263, 249, 390, 373, 374, 380, 381, 382, 362, 398, 384, 385, 386, 387, 388, 466],
  rightBrow: [46, 53, 52, 65, 55, 107, 66, 105, 63, 70],
  leftBrow: [276, 283, 282, 295, 285, 336, 296, 334, 293, 300],
} as const

/** Each row of pixels is measured along this many lines. */
const lines = 4

/**
 * How much of every pixel lies inside the outline, from 0 to 255, in a mask of `width` × `height` that covers the box.
 */
export const filledOutline = (
  landmarks: Float32Array,
  outline: readonly number[],
  box: Box,
  width: number,
  height: number,
): Uint8ClampedArray =>
  filledShapes(
    [outline.map((point) => ({ x: landmarks[point * 3]!, y: landmarks[point * 3 + 1]! }))],
    box,
    width,
    height,
  )

/** The same for several closed shapes, which may lie over each other. */
export function filledShapes(
  shapes: readonly (readonly { readonly x: number; readonly y: number }[])[],
  box: Box,
  width: number,
  height: number,
): Uint8ClampedArray {
  const covered = new Float32Array(width * height)
  for (const shape of shapes) {
    const points = shape.map(({ x, y }) => ({
      x: ((x - box.x) * width) / box.width,
      y: ((y - box.y) * height) / box.height,
    }))
    // Kept within the mask: for a shape that lies wholly above or below it, `top` is not less than
    // `bottom` and the loop does not run.
    const top = Math.max(0, Math.floor(Math.min(...points.map((point) => point.y))))
    const bottom = Math.min(height, Math.ceil(Math.max(...points.map((point) => point.y))))
    for (let line = top * lines; line < bottom * lines; line++) {
      // Measured in the middle of each line: for row 0 at 0.125, 0.375, 0.625 and 0.875.
      const y = (line + 0.5) / lines
      const crossings: number[] = []
      for (const [index, from] of points.entries()) {
        const to = points[(index + 1) % points.length]!
        // An end exactly on the line counts as above it, so a corner where the outline passes
        // through is crossed once, not twice, and the crossings stay even in number. A level edge
        // never counts, which also keeps the division from being by 0.
        if (from.y <= y !== to.y <= y) crossings.push(from.x + ((y - from.y) / (to.y - from.y)) * (to.x - from.x))
      }
      crossings.sort((one, other) => one - other)
      const row = Math.floor(line / lines) * width
      // Sorted from left to right, the crossings enclose the shape in pairs: inside from the first
      // to the second, outside up to the third.
      for (let pair = 0; pair + 1 < crossings.length; pair += 2) {
        const left = Math.max(0, crossings[pair]!)
        const right = Math.min(width, crossings[pair + 1]!)
        for (let x = Math.floor(left); x < right; x++) {
          // Pixels at the ends count in part. A span from 1.25 to 3.5 covers 0.75 of pixel 1, all
          // of pixel 2 and 0.5 of pixel 3, and each line adds a quarter of that.
          covered[row + x]! += (Math.min(right, x + 1) - Math.max(left, x)) / lines
        }
      }
    }
  }
  const mask = new Uint8ClampedArray(covered.length)
  // Shapes that overlap can add up to more than 1. The clamped array stops at 255: 1.5 would be
  // 382.5 and becomes 255.
  for (let at = 0; at < covered.length; at++) mask[at] = covered[at]! * 255
  return mask
}
