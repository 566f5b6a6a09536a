import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { over } from '@server/generator/pixels/blend'
import { mixed, scaled } from '@server/generator/pixels/colour'
import { clearPicture, strand } from '@server/generator/pixels/dabs'
import { type Colour, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { layered, noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { blurred, clamp, smooth } from '@server/generator/pixels/values'

export type Beard = 'stubble' | 'full' | 'long' | 'goatee' | 'moustache' | 'handlebar' | 'none'

interface Cut {
  length: number // of a hair, in shares of the face's size
  count: number
  wide: number
  chin: number // how much grows where
  jaw: number
  lip: number
  strength: number
}

const cuts: Record<Exclude<Beard, 'none'>, Cut> = {
  stubble: { length: 0.011, count: 9000, wide: 0.0034, chin: 1, jaw: 0.85, lip: 0.95, strength: 0.6 },
  full: { length: 0.062, count: 8600, wide: 0.0046, chin: 1, jaw: 1, lip: 1, strength: 0.92 },
  long: { length: 0.15, count: 9400, wide: 0.005, chin: 1, jaw: 1, lip: 1, strength: 0.92 },
  goatee: { length: 0.055, count: 4200, wide: 0.0046, chin: 1, jaw: 0, lip: 1, strength: 0.92 },
  moustache: { length: 0.058, count: 2600, wide: 0.005, chin: 0, jaw: 0, lip: 1, strength: 0.95 },
  handlebar: { length: 0.075, count: 3600, wide: 0.005, chin: 0, jaw: 0, lip: 1.3, strength: 0.95 },
}

/** A beard hair by hair: each grows where it would on this face, in the direction it would, in the colour of the hair. */
export function withBeard(study: Study, face: FaceStudy, beard: Beard, seed: number, colour?: Colour): Picture {
  const { picture, light } = study
  if (beard === 'none') return shaved(study, face)
  const { width, height } = picture
  const cut = cuts[beard]
  const parts = partsOf(study, face)
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const own = mixed(parts.hairColour, parts.skinColour, 0.08)
  const tone = colour ?? scaled(own, clamp(0.24 / Math.max(0.05, (own[0] + own[1] + own[2]) / 3), 0.55, 1))
  const hairs = clearPicture(width, height)
  const [corner, otherCorner, chin, nose] = [61, 291, 152, 2].map((index) => local(face, index)) as [
    Spot,
    Spot,
    Spot,
    Spot,
  ]
  const half = (otherCorner.u - corner.u) / 2
  const centre = (otherCorner.u + corner.u) / 2
  const roots: { u: number; v: number; grows: number }[] = []
  for (let attempt = 0; attempt < cut.count * 3 && roots.length < cut.count; attempt++) {
    const u = centre + (random() * 2 - 1) * 0.56
    const v = nose.v + random() * (chin.v - nose.v + 0.07)
    const grows =
      density(u - centre, v, half, corner.v, nose.v, chin.v, cut) * (0.72 + 0.5 * layered(noise, u * 14, v * 14, 2))
    if (random() < grows) roots.push({ u, v, grows })
  }
  // Upper hairs lie over lower ones.
  roots.sort((one, other) => other.v - one.v)
  for (const { u, v, grows } of roots) {
    const root = face.from(face.centre, u, v)
    const [x, y] = [Math.round(root.x), Math.round(root.y)]
    if (x < 1 || y < 1 || x >= width - 1 || y >= height - 1) continue
    const at = y * width + x
    if (parts.lips[at]! > 0.35 || parts.hair[at]! > 0.5 || (parts.face[at]! < 0.4 && parts.allSkin[at]! < 0.3)) continue
    const lip = v < corner.v - 0.01 && Math.abs(u - centre) < half * 1.2
    const side = clamp((u - centre) / (lip ? half : 0.42), -1, 1)
    const curl = beard === 'handlebar' && Math.abs(side) > 0.55 ? -0.95 : 0
    // From the lip to the sides, from the cheeks down and slightly towards the chin.
    const [goU, goV] = lip ? [side * 0.95, 0.5 + curl] : [-side * 0.16 + (random() - 0.5) * 0.3, 1]
    const long = cut.length * (0.55 + random() * 0.75) * (lip ? (beard === 'long' ? 0.5 : 0.8) : 0.5 + 0.5 * grows)
    const size = Math.sqrt(goU * goU + goV * goV)
    const tip = face.from(root, (goU / size) * long, (goV / size) * long)
    const around = 0.65 + 0.7 * clamp(light[at]! / 0.62)
    const shade = scaled(tone, (0.62 + random() * 0.75) * around)
    strand(
      hairs,
      root,
      tip,
      (random() - 0.5) * long * face.size * 0.4,
      Math.max(0.9, cut.wide * face.size),
      shade,
      cut.strength * (0.6 + random() * 0.4),
      0.25,
    )
  }
  // Skin between the hairs lies in their shade.
  const cover = blurred(hairs.alpha!, width, height, face.size * 0.012)
  let index = 0
  const shaded = mapPlanes(picture, (plane) => {
    const dark = tone[index++]!
    return plane.map(
      (value, at) => value + (dark * 0.75 - value) * clamp(cover[at]! * (beard === 'stubble' ? 0.34 : 0.8)),
    )
  })
  return over(shaded, hairs)
}

interface Spot {
  u: number
  v: number
}

function local(face: FaceStudy, index: number): Spot {
  const { x, y } = face.at(index)
  const [dx, dy] = [x - face.centre.x, y - face.centre.y]
  return {
    u: (dx * face.right.x + dy * face.right.y) / face.size,
    v: (dx * face.down.x + dy * face.down.y) / face.size,
  }
}

/** How thickly hair grows at a place of the lower face. */
function density(u: number, v: number, half: number, mouth: number, nose: number, chin: number, cut: Cut): number {
  const away = Math.abs(u)
  const moustache =
    cut.lip *
    smooth(nose + 0.012, nose + 0.035, v) *
    smooth(half * (cut.lip > 1 ? 1.6 : 1.26), half * 1.02, away) *
    smooth(mouth + 0.03, mouth - 0.02, v) *
    (away < 0.018 ? 0.55 : 1)
  // The beard's upper edge falls from the ears to the corners of the mouth.
  const edge = mouth - 0.05 - smooth(half, 0.5, away) * 0.3
  const jaw = cut.jaw * smooth(edge, edge + 0.07, v) * smooth(half * 0.95, half * 1.3, away) * smooth(0.57, 0.5, away)
  const below = smooth(mouth + 0.07, mouth + 0.125, v)
  const front = cut.chin * below * smooth(cut.jaw ? half * 1.6 : half * 1.12, cut.jaw ? half * 1.1 : half * 0.82, away)
  const beside =
    cut.chin && !cut.jaw
      ? smooth(half * 1.34, half * 1.16, away) *
        smooth(half * 0.94, half * 1.08, away) *
        smooth(mouth - 0.03, mouth + 0.02, v)
      : 0
  const patch = cut.chin * smooth(0.03, 0.015, away) * smooth(mouth + 0.05, mouth + 0.07, v) * 0.7
  return clamp(Math.max(moustache, jaw, front, beside, patch) * smooth(chin + 0.07, chin + 0.01, v))
}

/** Takes stubble away by evening out the lower face. */
function shaved({ picture }: Study, face: FaceStudy): Picture {
  const { width, height } = picture
  return mapPlanes(picture, (plane) => {
    const even = blurred(plane, width, height, face.size * 0.05)
    return plane.map((value, at) => {
      const [x, y] = [at % width, Math.floor(at / width)]
      const v = ((x - face.centre.x) * face.down.x + (y - face.centre.y) * face.down.y) / face.size
      const u = ((x - face.centre.x) * face.right.x + (y - face.centre.y) * face.right.y) / face.size
      return (
        value +
        (Math.max(value, even[at]!) - value) *
          0.7 *
          smooth(0.36, 0.44, v) *
          smooth(0.62, 0.54, v) *
          smooth(0.4, 0.3, Math.abs(u))
      )
    })
  })
}
