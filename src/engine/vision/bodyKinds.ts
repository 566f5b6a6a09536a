import type { Model } from '@/engine/vision/runtime'
import { smoothStep } from '@/platform/numbers'

/** What a place of a photo shows, in the model's own order. `things` are glasses, hats, headphones. */
export const bodyKinds = ['background', 'hair', 'body', 'face', 'clothes', 'things'] as const
export type BodyKind = (typeof bodyKinds)[number]
export type BodyKinds = Record<BodyKind, Float32Array>

export const bodyKindsSide = 256
const skinTint = [1, 0.82, 0.7]

/** How surely each place of a square shows something; all kinds together make 1. It takes three numbers a place, from 0 to 1. */
export async function bodyKindsIn(square: Float32Array, model: Model): Promise<BodyKinds> {
  const seen = square.slice()
  // Without colours it does not know skin.
  const isGrey = seen.every((value, at) => at % 3 === 0 || Math.abs(value - seen[at - 1]!) < 0.03)
  if (isGrey) for (let at = 0; at < seen.length; at++) seen[at]! *= skinTint[at % 3]!
  // A black suit in a dark room is nothing to the model, until its shadows are lifted.
  const dark = seen.reduce((sum, value) => sum + (value < 0.12 ? 1 : 0), 0) / seen.length
  const lift = 1 - 0.5 * smoothStep(dark, 0.08, 0.35)
  if (lift < 1) for (let at = 0; at < seen.length; at++) seen[at]! **= lift
  const [answer] = await model(seen, [1, bodyKindsSide, bodyKindsSide, 3])
  const shares = bodyKinds.map(() => new Float32Array(bodyKindsSide ** 2))
  const values = new Float64Array(bodyKinds.length)
  for (let at = 0; at < bodyKindsSide ** 2; at++) {
    let sum = 0
    for (let kind = 0; kind < values.length; kind++) {
      values[kind] = Math.exp(answer![at * values.length + kind]!)
      sum += values[kind]!
    }
    for (let kind = 0; kind < values.length; kind++) shares[kind]![at] = values[kind]! / sum
  }
  return Object.fromEntries(bodyKinds.map((kind, index) => [kind, shares[index]!])) as BodyKinds
}
