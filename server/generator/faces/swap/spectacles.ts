import { leftBrow, leftEye, nostrils, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, belowOf, skinOf } from '@server/generator/faces/swap/areas'
import { rimsOf } from '@server/generator/faces/swap/rims'
import { blended } from '@server/generator/pixels/blend'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, product } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/**
 * Skin goes on where glasses were. `filled` is the same picture with something in the place of their frame: brows and lids
 * come from there, but on smooth skin each bit of wire, pad or shadow that was missed would be a scar on another head.
 */
export function bareSkinBehind(
  filled: Picture,
  face: FaceStudy,
  glasses: Values,
  skin: Values,
): { picture: Picture; guessed: Values } {
  const { width, height } = filled
  const { size } = face
  const area = areaOf(face, width, height)
  const even = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const brows = merged(area(leftBrow, 1.2), area(rightBrow, 1.2))
  const lids = even(merged(area(leftEye, 1), area(rightEye, 1)), 0.02).map((value) => smoothStep(value, 0.06, 0.2))
  const features = merged(brows, lids, area(leftEye, 1.3), area(rightEye, 1.3), area(nostrils, 1.3))
  const frame = even(merged(glasses, rimsOf(glasses, face, width, height)), 0.014).map((value) =>
    smoothStep(value, 0.02, 0.08),
  )
  // What stands out from the skin within reach of the lenses belongs to them.
  const reach = merged(...[leftEye, rightEye].map((eye) => area(eye, 2.6, 0.02)), even(frame, 0.03))
  const below = belowOf(face, 168, width)
  const light = luminanceOf(filled)
  const plain = even(light, 0.025)
  const unlike = combine(light, plain, (value, around) => Math.abs(value - around) / (around + 0.02))
  // Wrinkled cheeks have lines of their own.
  const cheeks = product(skin, skinOf(face, width, height)).map(
    (value, at) => value * smoothStep(below(at), 0.15, 0.2) * smoothStep(below(at), 0.4, 0.35) * (1 - frame[at]!),
  )
  const some = unlike.filter((_, at) => cheeks[at]! > 0.5).sort()
  const usual = clamp((some[some.length >> 1] ?? 0) * 2, 0.05, 0.12)
  const odd = unlike.map((value) => smoothStep(value, usual, usual * 2.3))
  const bits = even(
    odd.map((value, at) => value * reach[at]! * (1 - features[at]!) * smoothStep(below(at), -0.06, 0)),
    0.008,
  ).map((value) => smoothStep(value, 0.1, 0.3))
  const hole = merged(frame, bits).map((value, at) => value * (1 - features[at]!))
  const besideBrows = even(brows, 0.015)
  const known = skin.map((value, at) =>
    value > 0.5 && hole[at]! < 0.1 && besideBrows[at]! < 0.05 && unlike[at]! < usual * 1.5 ? 1 : 0,
  )
  const guessed = even(hole, 0.004)
  return { picture: blended(filled, spannedOver(filled, hole, known), guessed), guessed }
}

const rounds = 150
/** Above 1 the colours spread faster. */
const haste = 1.9

/** Colours go over a hole as a skin of soap does, from all that is known around it. */
function spannedOver(picture: Picture, hole: Values, known: Values): Picture {
  const { width, height } = picture
  const places: number[] = []
  for (let y = 1; y < height - 1; y++)
    for (let x = 1; x < width - 1; x++)
      if (hole[y * width + x]! > 0.02 && !known[y * width + x]) places.push(y * width + x)
  const isInside = new Uint8Array(hole.length)
  for (const at of places) isInside[at] = 1
  const steps = [1, -1, width, -width]
  const near = blurred(known, width, height, 8)
  return mapPlanes(picture, (plane) => {
    const around = blurred(product(plane, known), width, height, 8)
    const result = plane.slice()
    for (const at of places) if (near[at]! > 1e-3) result[at] = around[at]! / near[at]!
    for (let round = 0; round < rounds; round++)
      for (const at of places) {
        let [sum, count] = [0, 0]
        for (const step of steps) {
          const other = at + step
          if (!isInside[other] && !known[other]) continue
          sum += result[other]!
          count++
        }
        if (count) result[at]! += haste * (sum / count - result[at]!)
      }
    return result
  })
}
