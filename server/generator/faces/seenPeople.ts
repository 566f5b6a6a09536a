import { boxAround } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { bodyPartsIn, lookCloser } from '@server/generator/models/bodyParts'
import type { Values } from '@server/generator/pixels/picture'
import { blurred, combine, guided, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import type { Box } from '@/engine/vision/seen'
import { smoothStep } from '@/platform/numbers'

export type Head = Pick<FaceStudy, 'centre' | 'size'>

/** Everybody's head, also those seen from the side. */
export const headsOf = ({ faces, profiles = [] }: Study): Head[] => [
  ...faces,
  ...profiles.map(({ x, y, width, height }) => ({
    centre: { x: x + width / 2, y: y + height / 2 },
    size: Math.max(width, height * 0.8),
  })),
]

/** The whole picture is looked at in this size. */
const longest = 800

/** Several steps of one job ask for the same people. */
const known = new WeakMap<Values, Promise<BodyKinds>>()

/**
 * What each place of the whole picture shows, whoever it belongs to, and also of people whose face isn't seen. For the many
 * frames of a film a quick look has to do.
 */
export function peopleSeen(study: Study, isQuick = false): Promise<BodyKinds> {
  let parts = known.get(study.person)
  if (!parts) {
    parts = seen(study, isQuick)
    known.set(study.person, parts)
  }
  return parts
}

async function seen(study: Study, isQuick: boolean): Promise<BodyKinds> {
  const { picture, light, person } = study
  const { width, height } = picture
  const scale = Math.min(1, longest / Math.max(width, height))
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const all = { x: 0, y: 0, width, height }
  const heads = headsOf(study)
  // Seen alone, a hand is easily taken for a sleeve.
  const twice = !isQuick && heads.length < 3
  const parts = await bodyPartsIn(picture, all, w, h, twice)
  const closer = (box: Box, size: number, trust: number) =>
    lookCloser(parts, picture, all, scale, { box, trust, fade: size * 0.25 }, twice)
  const largest = Math.max(0, ...heads.map(({ size }) => size))
  // Of small people the whole picture shows too little, and not all of them have a face.
  if (!isQuick && largest < Math.max(width, height) / 9) {
    const [wide, high] = [Math.ceil(width / 2), Math.ceil(height / 2)]
    for (const y of [0, height - high, Math.floor((height - high) / 2)])
      for (const x of [0, width - wide, Math.floor((width - wide) / 2)])
        await closer({ x, y, width: wide, height: high }, wide / 2, 0.5)
    for (const head of heads) await closer(boxAround(head, picture, 3.5, 1.2, 7), head.size, 0.65)
  }
  for (const head of heads)
    if (head.size * 4 < width) await closer(boxAround(head, picture, 2.2, 1.5, 3.6), head.size, 0.8)
  if (!isQuick) for (const head of heads) await closer(boxAround(head, picture, 1.15, 1.2, 1.2), head.size, 0.65)
  const reach = Math.max(2, Math.max(width / 100, largest) * 0.02)
  const large = (values: Values) => stretchedValues(values, w, h, width, height)
  const small = (values: Values) => reducedValues(values, width, height, w, h)
  const coats = unnamedCloth(parts, small(person), small(light), w, h, Math.max(width / 20, largest) * scale)
  for (let at = 0; at < coats.length; at++) {
    parts.clothes[at]! += coats[at]!
    parts.background[at]! -= coats[at]!
  }
  // What only one of the two models takes for a person must be very sure.
  const sure = combine(large(parts.background), person, (nobody, somebody) =>
    Math.max(smoothStep(somebody, 0.1, 0.5), smoothStep(nobody, 0.12, 0.03)),
  )
  for (const kind of Object.keys(parts) as (keyof BodyKinds)[]) {
    const own =
      kind === 'background' ? large(parts[kind]) : combine(large(parts[kind]), sure, (value, by) => value * by)
    parts[kind] = guided(own, light, width, height, reach, 0.03).map((value) => smoothStep(value, 0.15, 0.85))
  }
  return parts
}

/** Dark coats pass for walls: what belongs to a person and goes on beside clothes, as bright as they are, is cloth too. */
function unnamedCloth(
  { background, clothes }: BodyKinds,
  person: Values,
  light: Values,
  width: number,
  height: number,
  size: number,
): Values {
  const nearby = (values: Values) => blurred(values, width, height, size * 1.2)
  const cloth = nearby(clothes)
  const named = nearby(background.map((value) => 1 - value))
  const usual = nearby(product(clothes, light))
  return background.map((value, at) => {
    const share = smoothStep(cloth[at]! / (named[at]! + 0.01), 0.6, 0.85)
    const alike = smoothStep(Math.abs(light[at]! - usual[at]! / (cloth[at]! + 1e-4)), 0.2, 0.1)
    return value * smoothStep(person[at]!, 0.8, 0.97) * share * alike
  })
}
