/*
 * Turns a soft map of glasses into one mask of ring-shaped bands, at most one around each eye.
 * From the middle of an eye, rays go out in all directions and each notes where the map is
 * strongest. Directions without a find are bridged from their neighbours, which closes the outline
 * across gaps. The outline is then filled once larger and once smaller, and what lies between is
 * the band. Lengths are shares of the face's size, so they grow with the picture.
 */
import { centreOf, leftEye, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { combine, merged } from '@server/generator/pixels/values'
import { type Point, readSoft } from '@server/generator/pixels/warp'
import { mix } from '@/platform/numbers'

/** Where both rims of glasses are or were, also where they cross brow or lid and hardly show. */
export function rimsOf(glasses: Values, face: FaceStudy, width: number, height: number): Values {
  const rims = [leftEye, rightEye].map((eye) => rimAround(glasses, face, eye, width, height))
  // The empty plane keeps the result at full size when neither eye has a rim.
  return merged(new Float32Array(width * height), ...rims.filter((rim) => rim !== null))
}

/** Follows the rim around an eye and closes it where brow and lid hide it. */
function rimAround(
  glasses: Values,
  { at, size }: FaceStudy,
  eye: readonly number[],
  width: number,
  height: number,
): Values | null {
  const centre = centreOf(eye.map(at))
  const steps = 72
  const place = (step: number, away: number): Point => {
    const angle = (step * 2 * Math.PI) / steps
    return { x: centre.x + Math.cos(angle) * away * size, y: centre.y + Math.sin(angle) * away * size }
  }
  // Zero means that nothing above 0.4 was met: the search starts at 0.08, so no real distance can
  // be mistaken for it.
  const found = Array.from({ length: steps }, (_, step) => {
    let [most, best] = [0.4, 0]
    for (let away = 0.08; away < 0.3; away += 0.004) {
      const { x, y } = place(step, away)
      const value = readSoft(glasses, width, height, x, y)
      if (value > most) [most, best] = [value, away]
    }
    return best
  })
  const known = found.flatMap((away, step) => (away ? [step] : []))
  // With fewer than 24 of the 72 directions found, the outline would be mostly invented.
  if (known.length < steps / 3) return null
  // Gaps are bridged around the circle. With finds at 70 and 2 but none between, step 71 has 70
  // before it and 2 + 72 = 74 after it, so it takes a quarter of the way from one distance to the
  // other.
  const outline = found.map((own, step) => {
    if (own) return own
    const before = known.findLast((one) => one < step) ?? known.at(-1)! - steps
    const after = known.find((one) => one > step) ?? known[0]! + steps
    return mix(found[(before + steps) % steps]!, found[after % steps]!, (step - before) / (after - before))
  })
  const lens = (by: number) =>
    filled(
      width,
      height,
      outline.map((away, step) => place(step, away + by)),
      size * 0.008,
    )
  // The band reaches 0.022 outwards and 0.038 inwards from the outline.
  return combine(lens(0.022), lens(-0.038), (outer, inner) => outer * (1 - inner))
}
