/*
 * Draws a frame at any share between two pictures by following what moves. First it estimates one
 * movement for each block by comparing brightness, then it blends the movements of neighbouring
 * blocks for each pixel and mixes the colours found at both ends of the way. The search and the
 * drawing split a movement by share in the same manner, and have to keep doing so.
 */
import type { Pixels } from '@/platform/codec'

const block = 16
/**
 * The furthest movement that is tried, in pixels along each axis.
 */
const reach = 20

/**
 * A frame between two others. For each block it finds where its content lies in both, half way there and half way back,
 * so that what moves is drawn on its way instead of twice.
 */
export function between(one: Pixels, other: Pixels, share: number): Pixels {
  // Both pictures must have the same size, as only the first is asked for it.
  const { width, height } = one
  const [columns, rows] = [Math.ceil(width / block), Math.ceil(height / block)]
  const [lightOne, lightOther] = [lightOf(one), lightOf(other)]
  const across = new Float32Array(columns * rows)
  const down = new Float32Array(columns * rows)
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const at = row * columns + column
      // Pairs of x and y: no movement, then that of the block to the left and of the one above,
      // which are known already because blocks are visited row by row.
      const guesses = [
        0,
        0,
        column ? across[at - 1]! : 0,
        column ? down[at - 1]! : 0,
        row ? across[at - columns]! : 0,
        row ? down[at - columns]! : 0,
      ]
      let [bestX, bestY, least] = [0, 0, 1e9]
      const attempt = (x: number, y: number) => {
        if (Math.abs(x) > reach || Math.abs(y) > reach) return
        // Each pixel of movement costs 6, so plain areas, where everything matches, stay still. A
        // move of 3 across and 2 up costs 30 extra.
        const cost =
          mismatch(lightOne, lightOther, width, height, column * block, row * block, x, y, share) +
          (Math.abs(x) + Math.abs(y)) * 6
        // On a tie the earlier attempt stays, and standing still is tried first.
        if (cost < least) [bestX, bestY, least] = [x, y, cost]
      }
      for (let index = 0; index < guesses.length; index += 2)
        attempt(Math.round(guesses[index]!), Math.round(guesses[index + 1]!))
      // Steps of 8, 4, 2 and 1 around the best place so far. The centre is fixed for each round,
      // even when an attempt in it improves the best.
      for (let step = 8; step >= 1; step >>= 1) {
        const [x, y] = [bestX, bestY]
        for (const [dx, dy] of [
          [step, 0],
          [-step, 0],
          [0, step],
          [0, -step],
        ] as const)
          attempt(x + dx, y + dy)
      }
      across[at] = bestX
      down[at] = bestY
    }
  }
  const data = new Uint8ClampedArray(one.data.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Movements belong to the middles of blocks: x = 24, the middle of the second block, gives u
      // = 1.
      const [u, v] = [x / block - 0.5, y / block - 0.5]
      const left = Math.max(0, Math.min(columns - 2, Math.floor(u)))
      const top = Math.max(0, Math.min(rows - 2, Math.floor(v)))
      // Beyond the outermost middles the movement of the edge block is held instead of being
      // extended.
      const [p, q] = [Math.max(0, Math.min(1, u - left)), Math.max(0, Math.min(1, v - top))]
      const cell = top * columns + left
      // With a single column or row there is no neighbour, so the same cell is read twice.
      const [right, below] = [columns > 1 ? 1 : 0, rows > 1 ? columns : 0]
      const read = (field: Float32Array) =>
        (field[cell]! * (1 - p) + field[cell + right]! * p) * (1 - q) +
        (field[cell + below]! * (1 - p) + field[cell + below + right]! * p) * q
      const [moveX, moveY] = [read(across), read(down)]
      // At share 0.25 and a movement of 8, the first picture is read 2 pixels back and the other 6
      // pixels ahead.
      const a = place(x - moveX * share, y - moveY * share, width, height)
      const b = place(x + moveX * (1 - share), y + moveY * (1 - share), width, height)
      const to = (y * width + x) * 4
      for (let index = 0; index < 3; index++)
        data[to + index] = one.data[a + index]! * (1 - share) + other.data[b + index]! * share
      data[to + 3] = 255
    }
  }
  return { width, height, data }
}

/**
 * Index of the first byte of the nearest pixel; places outside the picture take its edge.
 */
const place = (x: number, y: number, width: number, height: number): number =>
  (Math.max(0, Math.min(height - 1, Math.round(y))) * width + Math.max(0, Math.min(width - 1, Math.round(x)))) * 4

function lightOf({ data }: Pixels): Uint8Array {
  const light = new Uint8Array(data.length / 4)
  // The weights add up to 256, so that white stays 255 after the shift.
  for (let at = 0; at < light.length; at++)
    light[at] = (data[at * 4]! * 77 + data[at * 4 + 1]! * 150 + data[at * 4 + 2]! * 29) >> 8
  return light
}

function mismatch(
  one: Uint8Array,
  other: Uint8Array,
  width: number,
  height: number,
  left: number,
  top: number,
  x: number,
  y: number,
  share: number,
): number {
  const [fromX, fromY] = [Math.round(-x * share), Math.round(-y * share)]
  const [toX, toY] = [Math.round(x * (1 - share)), Math.round(y * (1 - share))]
  let sum = 0
  // Every second pixel each way, 64 of a block's 256, is enough to compare and four times quicker.
  for (let row = 0; row < block; row += 2) {
    const y0 = top + row
    for (let column = 0; column < block; column += 2) {
      const x0 = left + column
      const a = Math.max(0, Math.min(height - 1, y0 + fromY)) * width + Math.max(0, Math.min(width - 1, x0 + fromX))
      const b = Math.max(0, Math.min(height - 1, y0 + toY)) * width + Math.max(0, Math.min(width - 1, x0 + toX))
      sum += Math.abs(one[a]! - other[b]!)
    }
  }
  return sum
}
