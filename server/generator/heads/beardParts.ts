import { pointsAt } from '@server/generator/faces/landmarks'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness } from '@server/generator/pixels/colour'
import { filled } from '@server/generator/pixels/shapes'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** What a beard consists of, each from 0 for shaven to 1. */
export interface BeardParts {
  lip: number
  chin: number
  /** Along the jaw, up to the ears. */
  cheeks: number
}

export interface BeardForm {
  parts: BeardParts
  /** How much of the skin its hairs hide: a few days 0.1, a short beard 0.4, a thick one 0.8. */
  dense: number
}

const upperLip = [57, 186, 92, 165, 167, 164, 393, 391, 322, 410, 287, 291, 409, 270, 269, 267, 0, 37, 39, 40, 185, 61]
const chin = [204, 18, 424, 431, 400, 152, 176, 211]
const jaws = [
  [58, 172, 136, 150, 210, 214, 192],
  [288, 397, 365, 379, 430, 434, 416],
]

export function beardForm(
  { picture: { width, height }, light }: Pick<Study, 'picture' | 'light'>,
  { landmarks }: Pick<FaceStudy, 'landmarks'>,
  { hairs, zone, colour, skin: { box, planes } }: Pick<OwnBeard, 'hairs' | 'zone' | 'colour' | 'skin'>,
): BeardForm {
  const skinLights: number[] = []
  const [red, green, blue] = planes
  /** How hairy a part of the face is, and how bright beside bare skin in the same light: each from least to most. */
  const within = (ring: readonly number[]) => {
    const [hairy, bright]: [number[], number[]] = [[], []]
    filled(width, height, pointsAt(landmarks, ring)).forEach((inside, at) => {
      if (inside < 0.5 || zone[at]! < 0.5) return
      const from = (Math.floor(at / width) - box.y) * box.width + (at % width) - box.x
      const bare = brightness([red[from]!, green[from]!, blue[from]!])
      skinLights.push(bare)
      hairy.push(hairs[at]!)
      const own = light[at]! / (bare + 0.01)
      // Hair that seems lighter than skin: too little of that is free to tell its light.
      bright.push(own > 1.4 && hairs[at]! > 0.5 ? 0.5 : own)
    })
    for (const values of [hairy, bright]) values.sort((one, other) => one - other)
    return {
      size: bright.length,
      hairy: hairy[Math.floor(hairy.length * 0.8)] ?? 0,
      /** The light that a share of it stays below. */
      bright: (share: number) => bright[Math.floor(bright.length * share)] ?? 1,
    }
  }
  const [above, below] = [within(upperLip), within(chin)]
  // One cheek can lie in the shade, but a beard darkens both, as far as a turned head shows them; what is far lighter than
  // skin is a thing before the face.
  const sides = jaws.map(within)
  const [cheek] = sides
    .filter(({ size }) => size > 0.4 * Math.max(...sides.map((side) => side.size)))
    .map(({ bright }) => bright)
    .filter((bright) => bright(0.5) < 1.25)
    .sort((one, other) => other(0.2) - one(0.2))
  // A thin moustache or a tuft leaves most of the skin free, but is dense by itself.
  const [lip, tuft] = [above, below].map(({ hairy }) => smoothStep(hairy, 0.25, 0.7)) as [number, number]
  // Around a bare mouth dark cheeks are only turned away from the light.
  const isLit = cheek ? Math.max(lip, tuft, smoothStep(cheek(0.5), 0.5, 0.65)) : 0
  const cheeks = cheek ? smoothStep(cheek(0.2), 0.87, 0.76) * isLit : 0
  const inAll = [above.bright, below.bright, ...(cheek ? [cheek] : [])].map((bright) => clamp(1 - bright(0.5)))
  const inTuft = (tuft > lip ? below : above).bright(0.25)
  const hidden = Math.max(cheeks && sumOf(inAll) / 3, Math.max(lip, tuft) * clamp(1 - inTuft) * mix(1, 0.45, cheeks))
  const most = 1 - clamp(brightness(colour) / (sumOf(skinLights) / Math.max(1, skinLights.length) + 0.01), 0.1, 0.6)
  return {
    // Hardly anybody shaves the lip alone.
    parts: { lip: Math.max(lip, 0.5 * tuft, 0.8 * cheeks), chin: Math.max(tuft, 0.9 * cheeks), cheeks },
    dense: clamp(hidden / most),
  }
}
