import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, clamp, smooth } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/models'

export interface BareSkin {
  /** The part of the picture that the planes are of. */
  box: Box
  planes: [Values, Values, Values]
}

/**
 * What the lower face would look like without anything on it: the skin's own colour in the light that falls on the rest
 * of the face, as smooth as if it had no pores. `clean` is the skin that surely is bare.
 */
export function bareSkin(study: Study, face: FaceStudy, parts: SeenParts, clean: Values): BareSkin {
  const { picture } = study
  const { centre, size } = face
  const [x, y] = [Math.max(0, Math.floor(centre.x - size * 0.9)), Math.max(0, Math.floor(centre.y - size * 0.75))]
  const box = {
    x,
    y,
    width: Math.min(picture.width, Math.ceil(centre.x + size * 0.9)) - x,
    height: Math.min(picture.height, Math.ceil(centre.y + size * 1.3)) - y,
  }
  const count = box.width * box.height
  const slopes = [new Float32Array(count), new Float32Array(count)] as const
  const known = new Float32Array(count)
  const sources = planesOf(picture).map(() => new Float32Array(count))
  for (let row = 0, at = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, at++) {
      const from = (y + row) * picture.width + x + column
      const [dx, dy] = [x + column - centre.x, y + row - centre.y]
      // As far as light is concerned a head is an egg.
      const across = (dx * face.right.x + dy * face.right.y) / size / 0.56
      const down = (dx * face.down.x + dy * face.down.y) / size / 0.74
      const rim = Math.max(1, Math.hypot(across, down))
      slopes[0][at] = across / rim
      slopes[1][at] = down / rim
      known[at] = clean[from]!
      for (const [index, plane] of planesOf(picture).entries()) sources[index]![at] = plane[from]!
    }
  }
  const wide = size * 0.13
  const weights = blurred(known, box.width, box.height, wide)
  const planes = sources.map((source, channel) => {
    const [mean, right, down, rim] = lightOn(source, known, slopes)
    const expected = source.map(
      (_, at) =>
        mean *
        clamp(1 + right * slopes[0][at]! + down * slopes[1][at]! + rim * (slopes[0][at]! ** 2 - 0.25), 0.35, 1.35),
    )
    // Near bare skin its own light counts more than the rule.
    const rest = blurred(
      source.map((value, at) => (known[at]! > 0 ? known[at]! * (value / (expected[at]! + 0.01) - 1) : 0)),
      box.width,
      box.height,
      wide,
    )
    const lowest = parts.skinColour[channel]! * 0.25
    return expected.map((value, at) =>
      Math.max(lowest, value * (1 + (rest[at]! / (weights[at]! + 0.04)) * smooth(0, 0.15, weights[at]!))),
    )
  }) as [Values, Values, Values]
  return { box, planes }
}

/** How bright the skin is in the middle, and by which share that changes to the right, down and towards both sides. */
function lightOn(
  source: Values,
  known: Values,
  slopes: readonly [Values, Values],
): [mean: number, right: number, down: number, rim: number] {
  let [weight, sum] = [1e-6, 0]
  for (let at = 0; at < source.length; at += 3) {
    weight += known[at]!
    sum += known[at]! * source[at]!
  }
  const mean = sum / weight
  // A chin is a little darker than the forehead unless the photo says something else.
  const [habit, usual] = [weight * 0.03, -0.12]
  let [xx, xy, yy, x, y] = [habit, 0, habit, 0, habit * usual]
  for (let at = 0; at < source.length; at += 3) {
    const share = known[at]!
    if (share < 0.01) continue
    const [right, down] = [slopes[0][at]!, slopes[1][at]!]
    const off = source[at]! / (mean + 1e-3) - 1 - usualRim * (right * right - 0.25)
    xx += share * right * right
    xy += share * right * down
    yy += share * down * down
    x += share * right * off
    y += share * down * off
  }
  const volume = xx * yy - xy * xy
  return [mean, clamp((x * yy - y * xy) / volume, -0.7, 0.7), clamp((y * xx - x * xy) / volume, -0.5, 0.3), usualRim]
}

/** Skin that turns away from the viewer is darker. */
const usualRim = -0.34
