import { oval } from '@server/generator/faces/landmarks'
import { areaOf, belowOf } from '@server/generator/faces/swap/areas'
import { type Head, isFull } from '@server/generator/faces/swap/head'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, product } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

/** A beard comes as a whole, skin between its hairs included, up to the ears. */
export function beardArea({ picture: { width, height }, face }: Head): Values {
  const jaw = areaOf(face, width, height)(oval, 1.03, 0.025)
  const below = belowOf(face, 2, width)
  return jaw.map((value, at) => value * smoothStep(below(at), -0.12, 0.02))
}

/** So far below the lips a beard ends, in shares of the face. */
const longest = 0.43

/**
 * Hairs that go on below the chin, where they are thick, or darker than what lies there, so that nobody sees where their
 * picture ends. What is longer is trimmed. `lit` shows them in the light of the head, and `there` the head without them.
 */
export function hangingBeard({ face, beard }: Head, lit: Picture, there: Picture): Values {
  const { width, height } = lit
  if (!isFull(beard, face)) return new Float32Array(width * height)
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const below = belowOf(face, 17, width)
  // As wide as the jaw, or a beard of a broader one would stand out beside it.
  const [left, right, middle] = [face.at(172), face.at(397), face.from(152, 0, -0.15)]
  const half = Math.hypot(right.x - left.x, right.y - left.y) / 2
  const trimmed = (at: number) => {
    const [dx, dy] = [(at % width) - middle.x, Math.floor(at / width) - middle.y]
    const aside = (dx * face.right.x + dy * face.right.y) / half
    const down = (dx * face.down.x + dy * face.down.y) / (longest * face.size)
    return smoothStep(Math.hypot(aside, down), 1.03, 0.93)
  }
  const darker = combine(luminanceOf(there), luminanceOf(lit), (skin, hair) =>
    smoothStep(hair / (skin + 0.01), 0.6, 0.35),
  )
  const [whole, thick, dark] = [even(beard, 0.006), even(beard, 0.035), even(product(beard, darker), 0.03)]
  return whole.map((value, at) => {
    const rim = smoothStep(value, 0.2, 0.7) * darker[at]! * smoothStep(dark[at]!, 0.25, 0.5)
    return Math.max(rim, smoothStep(thick[at]!, 0.5, 0.75)) * smoothStep(below(at), 0, 0.08) * trimmed(at)
  })
}
