import { type Movement, type Size, step } from '@server/generator/alive/movements'
import { drawLid, type Lid } from '@server/generator/faces/lids'
import type { Values } from '@server/generator/pixels/picture'
import type { Pixels } from '@/platform/codec'

/**
 * A photo that moves. It is bent as a whole and never cut, so nothing tears and nothing has to be painted. Plain data: it
 * travels to other threads.
 */
export interface Sheet extends Size {
  frames: number
  /** Four numbers a pixel. */
  photo: Float32Array
  movements: Movement[]
  blinks: Blink[]
  sky: Sky | null
  /** The same photo as it can become, and how much of it shows in each frame. */
  later: { photo: Float32Array; curve: Float32Array } | null
  /** How much larger the photo is shown, so that its edges stay outside. */
  margin: number
}

export interface Blink {
  lid: Lid
  /** How far it is closed in each frame. */
  curve: Float32Array
}

/** Clouds that go their way: how much of each place is sky, and the sky as it goes on behind trees and people. */
export interface Sky {
  share: Values
  plate: Float32Array
  /** How far it goes in one film, in pixels. */
  far: number
}

export function frameOf(sheet: Sheet, frame: number): Pixels {
  const { width, height, photo, sky, later, blinks } = sheet
  const shutting = blinks.filter(({ curve }) => curve[frame]! > 0.03)
  const becomes = later?.curve[frame] ?? 0
  const pixels = sky || shutting.length || becomes ? photo.slice() : photo
  if (later && becomes)
    for (let at = 0; at < pixels.length; at++) pixels[at]! += (later.photo[at]! - pixels[at]!) * becomes
  if (sky) drift(pixels, sheet, sky, frame / sheet.frames)
  for (const { lid, curve } of shutting) drawLid(pixels, width, height, lid, curve[frame]!)
  return { width, height, data: bent(pixels, sheet, shiftsAt(sheet, frame)) }
}

/**
 * One sky goes its whole way while it fades out; another one, that started a whole way back, fades in. So the end meets the
 * beginning though the clouds never turn back.
 */
function drift(pixels: Float32Array, { width, height }: Size, { share, plate, far }: Sky, passed: number): void {
  const read = (row: number, x: number, index: number) => {
    const at = x < 0 ? 0 : Math.min(x, width - 1.001)
    const left = at | 0
    const from = (row + left) * 4 + index
    return plate[from]! + (plate[from + 4]! - plate[from]!) * (at - left)
  }
  for (let y = 0; y < height; y++) {
    const row = y * width
    for (let x = 0; x < width; x++) {
      const own = share[row + x]!
      if (own < 0.004) continue
      const to = (row + x) * 4
      for (let index = 0; index < 3; index++) {
        const goes =
          read(row, x - far * passed, index) * (1 - passed) + read(row, x - far * (passed - 1), index) * passed
        pixels[to + index]! += (goes - plate[to + index]!) * own
      }
    }
  }
}

interface Shifts {
  columns: number
  across: Float32Array
  down: Float32Array
}

/** Where each step of the frame comes from. */
function shiftsAt({ width, height, movements, margin }: Sheet, frame: number): Shifts {
  const [columns, rows] = [Math.ceil(width / step) + 1, Math.ceil(height / step) + 1]
  const [across, down] = [new Float32Array(columns * rows), new Float32Array(columns * rows)]
  for (const movement of movements) {
    const strength = movement.curve[frame]!
    if (Math.abs(strength) < 1e-5) continue
    for (let row = 0, from = 0; row < movement.rows; row++) {
      let to = (row + movement.top) * columns + movement.left
      for (let column = 0; column < movement.columns; column++, from++, to++) {
        across[to]! -= movement.across[from]! * strength
        down[to]! -= movement.down[from]! * strength
      }
    }
  }
  const shrink = margin / (1 + margin)
  for (let row = 0, at = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++, at++) {
      across[at]! -= (column * step - width / 2) * shrink
      down[at]! -= (row * step - height / 2) * shrink
    }
  }
  return { columns, across, down }
}

/** The weights of four neighbours, for each of so many places between two pixels. */
const phases = 128
const weights = Float32Array.from({ length: (phases + 1) * 4 }, (_, at) => {
  const [t, tap] = [(at >> 2) / phases, at & 3]
  const inner = (d: number) => 1 + d * d * (1.5 * d - 2.5)
  const outer = (d: number) => d * (-0.5 + d * (1 - 0.5 * d))
  return tap === 0 ? outer(t) : tap === 1 ? inner(t) : tap === 2 ? inner(1 - t) : outer(1 - t)
})

/** Reads each pixel over 4 × 4 others, which keeps hair and lashes sharp. */
function bent(
  photo: Float32Array,
  { width, height }: Size,
  { columns, across, down }: Shifts,
): Uint8ClampedArray<ArrayBuffer> {
  const result = new Uint8ClampedArray(width * height * 4)
  const [lineX, lineY] = [new Float32Array(columns), new Float32Array(columns)]
  const [lastX, lastY] = [width - 3.001, height - 3.001]
  const stride = width * 4
  for (let y = 0; y < height; y++) {
    const above = Math.floor(y / step) * columns
    const share = (y % step) / step
    for (let column = 0; column < columns; column++) {
      const at = above + column
      lineX[column] = across[at]! + (across[at + columns]! - across[at]!) * share
      lineY[column] = down[at]! + (down[at + columns]! - down[at]!) * share
    }
    for (let x = 0; x < width; x++) {
      const column = (x / step) | 0
      const part = (x % step) / step
      let fromX = x + lineX[column]! + (lineX[column + 1]! - lineX[column]!) * part
      let fromY = y + lineY[column]! + (lineY[column + 1]! - lineY[column]!) * part
      fromX = Math.max(1, Math.min(fromX, lastX))
      fromY = Math.max(1, Math.min(fromY, lastY))
      const [left, top] = [fromX | 0, fromY | 0]
      const wx = (((fromX - left) * phases + 0.5) | 0) * 4
      const wy = (((fromY - top) * phases + 0.5) | 0) * 4
      const [a, b, c, d] = [weights[wx]!, weights[wx + 1]!, weights[wx + 2]!, weights[wx + 3]!]
      let [red, green, blue, alpha] = [0, 0, 0, 0]
      let from = (top - 1) * stride + (left - 1) * 4
      for (let row = 0; row < 4; row++, from += stride) {
        const weight = weights[wy + row]!
        red += weight * (a * photo[from]! + b * photo[from + 4]! + c * photo[from + 8]! + d * photo[from + 12]!)
        green += weight * (a * photo[from + 1]! + b * photo[from + 5]! + c * photo[from + 9]! + d * photo[from + 13]!)
        blue += weight * (a * photo[from + 2]! + b * photo[from + 6]! + c * photo[from + 10]! + d * photo[from + 14]!)
        alpha += weight * (a * photo[from + 3]! + b * photo[from + 7]! + c * photo[from + 11]! + d * photo[from + 15]!)
      }
      const to = (y * width + x) * 4
      result[to] = red * 255
      result[to + 1] = green * 255
      result[to + 2] = blue * 255
      result[to + 3] = alpha * 255
    }
  }
  return result
}
