import { ends } from '@server/generator/nails/finder'
import type { Hand } from '@server/generator/nails/hands'
import { blurred } from '@server/generator/pixels/values'
import { piecesOf } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { mix } from '@/platform/numbers'

/** What a photo tells about red polish and the skin around it. */
export interface Redness {
  /** How much redder than the skin around it each pixel is; far from all skin -1. */
  over: Float32Array
  /** 2 on skin that belongs to a hand, 1 on what may be a finger alone, 0 elsewhere. Without any hand all skin may be one. */
  onHand: Uint8Array
}

/** Red polish lets hardly any green through; skin, however dark, lets through more green than blue. */
const rednessOf = (red: number, green: number, blue: number): number =>
  Math.log((red + 16) / (green + 16)) + 0.7 * violetOf(green, blue)

export const violetOf = (green: number, blue: number): number => Math.log((blue + 16) / (green + 16))

export const isSkin = (red: number, green: number, blue: number): boolean =>
  red > 50 && red - green > 0.05 * (red + green + blue) && green > blue * 0.85

/** Of a hand that may be seen from any side. */
export function sizeOf({ joints, size }: Hand): number {
  const between = (one: number, other: number) =>
    Math.hypot(joints[one]!.x - joints[other]!.x, joints[one]!.y - joints[other]!.y)
  return Math.max(size, between(5, 17) * 1.5, between(5, 6) * 2, between(9, 10) * 2)
}

export function rednessIn({ width, height, data }: Pixels, hands: readonly Hand[]): Redness {
  const values = new Float32Array(width * height)
  const skin = new Uint8Array(values.length)
  for (let at = 0; at < values.length; at++) {
    const [red, green, blue] = [data[at * 4]!, data[at * 4 + 1]!, data[at * 4 + 2]!]
    values[at] = rednessOf(red, green, blue)
    skin[at] = isSkin(red, green, blue) && values[at]! < 0.5 ? 1 : 0
  }
  const shares = Float32Array.from(skin)
  const plain = shares.map((share, at) => share * values[at]!)
  const reach = Math.max(0, ...hands.map(sizeOf)) * 0.08
  // In the middle of a large nail the next skin is far away.
  const around = [reach, Math.max(width, height) * 0.06].map((spread) => ({
    near: blurred(shares, width, height, spread),
    sums: blurred(plain, width, height, spread),
  }))
  const over = values.map((value, at) => {
    const { near, sums } = around.find((one) => one.near[at]! > 0.04) ?? {}
    return near && sums ? value - Math.min(0.5, sums[at]! / near[at]!) : -1
  })
  return { over, onHand: hands.length ? onHands(skin, width, height, hands) : skin.map((one) => 2 * one) }
}

/**
 * Skin that hangs together with a finger of a hand, and pieces as large as a fingertip. Food has the colours of skin as well,
 * but it mostly comes in smaller pieces.
 */
function onHands(skin: Uint8Array, width: number, height: number, hands: readonly Hand[]): Uint8Array {
  const seeds = new Uint8Array(skin.length)
  for (const { joints } of hands)
    for (const [from, to] of ends)
      for (const share of [0, 0.25, 0.5, 0.75, 1]) {
        const [x, y] = [mix(joints[from]!.x, joints[to]!.x, share), mix(joints[from]!.y, joints[to]!.y, share)]
        if (x >= 0 && y >= 0 && x < width && y < height) seeds[Math.floor(y) * width + Math.floor(x)] = 1
      }
  const large = (0.14 * Math.min(...hands.map(sizeOf))) ** 2
  const kept = new Uint8Array(skin.length)
  for (const piece of piecesOf(skin, width, height)) {
    const belongs = piece.some((at) => seeds[at]) ? 2 : piece.length > large ? 1 : 0
    if (belongs) for (const at of piece) kept[at] = belongs
  }
  return kept
}
