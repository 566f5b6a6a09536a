import { type OwnBeard, ownBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { spot } from '@server/generator/pixels/shapes'
import { blurred, clamp, mix, smooth } from '@server/generator/pixels/values'

/** Skin of the same face, in its own light and with its own pores, takes the place of the beard. */
export function shaved(
  study: Study,
  face: FaceStudy,
  parts: SeenParts,
  seed: number,
  own: OwnBeard = ownBeard(study, face, parts),
): Picture {
  const { picture } = study
  const { width, height } = picture
  const { size } = face
  const { box, planes } = own.skin
  const around = blurred(own.hairs, width, height, size * 0.065)
  const whole = smooth(0.06, 0.16, own.cover)
  const soft = blurred(
    around.map((value, at) => {
      // A throat is often dark without a hair on it.
      const found = mix(smooth(0.2, 0.45, value), smooth(0.03, 0.13, value), parts.facial[at]!)
      return Math.max(found, own.front[at]! * whole) * smooth(0.05, 0.5, own.zone[at]!)
    }),
    width,
    height,
    size * 0.008,
  )
  const shape = chinShade(face, parts, width, height)
  const pores = poresOf(study, face, seed)
  const noise = noiseFrom(seed)
  const dense = blurred(own.hairs, width, height, size * 0.02)
  const result = copyOf(picture)
  for (const [channel, plane] of planesOf(result).entries()) {
    const broad = blurred(plane, width, height, size * 0.03)
    for (let row = 0, from = 0; row < box.height; row++) {
      for (let column = 0; column < box.width; column++, from++) {
        const [x, y] = [box.x + column, box.y + row]
        const at = y * width + x
        const share = soft[at]! * (1 - smooth(0.35, 0.9, parts.lips[at]!))
        if (share < 0.004) continue
        const cloudy = (layered(noise, (x / size) * 14, (y / size) * 14, 3) - 0.5) * 0.05
        const skin = planes[channel]![from]! * (1 + shape[at]! + cloudy)
        // Between single hairs the skin's own folds and spots are seen; no dark hair leaves a shadow when it goes.
        const kept = 0.4 * smooth(0.4, 0.05, dense[at]!)
        const even = mix(Math.max(skin, broad[at]!), skin, smooth(0.2, 0.5, dense[at]!))
        const bare = even * (1 + pores(x, y) * (1 - kept)) + (plane[at]! - broad[at]!) * kept
        plane[at] = clamp(plane[at]! + (bare - plane[at]!) * share)
      }
    }
  }
  return result
}

/** What a chin's form does to its light: a shade below the lip, a gleam on the chin, and the throat in its shadow. */
function chinShade(face: FaceStudy, parts: SeenParts, width: number, height: number): Values {
  const { size } = face
  const lean = Math.atan2(face.right.y, face.right.x)
  const fold = spot(width, height, face.from(17, 0, 0.04), size * 0.1, size * 0.022, lean)
  const gleam = spot(width, height, face.from(152, 0, -0.085), size * 0.075, size * 0.045, lean)
  const groove = spot(width, height, face.from(0, 0, -0.035), size * 0.013, size * 0.035, lean)
  const throat = blurred(parts.face, width, height, size * 0.02)
  const chin = face.at(152)
  const below = (at: number) => ((at % width) - chin.x) * face.down.x + (Math.floor(at / width) - chin.y) * face.down.y
  return fold.map(
    (value, at) =>
      gleam[at]! * 0.06 -
      value * 0.13 -
      groove[at]! * 0.05 -
      0.24 * smooth(0.6, 0.1, throat[at]!) * smooth(-0.12, 0, below(at) / size),
  )
}

/** New grain as strong as that of cheeks and forehead. */
function poresOf({ light, picture }: Study, face: FaceStudy, seed: number): (x: number, y: number) => number {
  const { width, height } = picture
  const side = Math.max(4, Math.round(face.size * 0.13))
  const even = blurred(light, width, height, 1.6)
  const strengths = [50, 280, 151].map((index) => {
    const { x, y } = face.at(index)
    let sum = 0
    for (let at = 0; at < side * side; at++) {
      const column = clamp(Math.round(x - side / 2) + (at % side), 0, width - 1)
      const row = clamp(Math.round(y - side / 2) + Math.floor(at / side), 0, height - 1)
      sum += Math.abs(light[row * width + column]! / (even[row * width + column]! + 0.01) - 1)
    }
    return sum / side / side
  })
  // The middle one: the smoothest may be out of focus, the roughest lies under a lock.
  const strength = strengths.sort((one, other) => one - other)[1]! * 3
  const noise = noiseFrom(seed + 3)
  return (x, y) => (layered(noise, x * 0.61 + y * 0.13, y * 0.59 - x * 0.11, 2) - 0.5) * strength
}
