import { reduced } from '@/engine/vision/sampling'
import { stretched } from '@/engine/vision/trained/colourFit'
import { piecesOn } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

/** Cords and straps are followed at this size. */
const followedSide = 1200
/** The ground is plain when so much of it differs from its usual colour by less than this; shadows differ by less than a cord. */
const [mostlyPlain, alike, different] = [0.97, 0.1, [0.22, 0.42]] as const

/**
 * On plain ground whatever has another colour and hangs on the thing belongs to it: the cord of a telephone, the arms of
 * glasses. The mask comes back with them.
 */
export function withAllOnPlainGround(picture: Pixels, mask: Uint8ClampedArray): Uint8ClampedArray {
  const small = reduced(picture, followedSide)
  const { width, height, data } = small
  const shown = stretched(
    Float32Array.from(mask, (value) => value / 255),
    picture.width,
    picture.height,
    width,
    height,
  )
  const ground = Array.from(shown.keys()).filter((at) => shown[at]! < 0.01)
  if (ground.length < 0.1 * shown.length) return mask
  const usual = [0, 1, 2].map((channel) => {
    const values = Uint8Array.from(ground, (at) => data[at * 4 + channel]!).sort()
    return values[values.length >> 1]!
  })
  const away = Float32Array.from(shown, (_, at) =>
    Math.max(...usual.map((value, channel) => Math.abs(data[at * 4 + channel]! - value) / 255)),
  )
  if (ground.filter((at) => away[at]! < alike).length < mostlyPlain * ground.length) return mask
  const other = Uint8Array.from(away, (value, at) => (value > different[0] || shown[at]! > 0.5 ? 1 : 0))
  const sure = Uint8Array.from(shown, (value) => (value > 0.9 ? 1 : 0))
  const joined = piecesOn(other, sure, width, height)
  const share = away.map((value, at) => (joined[at] ? smoothStep(value, ...different) : 0))
  const more = stretched(share, width, height, picture.width, picture.height)
  return mask.map((value, at) => Math.max(value, more[at]! * 255))
}
