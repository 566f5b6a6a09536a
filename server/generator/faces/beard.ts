import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, clamp, smooth, statisticsOf } from '@server/generator/pixels/values'

export type Beard = 'stubble' | 'full' | 'long' | 'goatee' | 'moustache' | 'handlebar' | 'none'

interface Cut {
  length: number // of a hair, in shares of the face's size
  chin: number // how much grows where
  jaw: number
  lip: number
  strength: number
}

const cuts: Record<Exclude<Beard, 'none'>, Cut> = {
  stubble: { length: 0.01, chin: 1, jaw: 0.85, lip: 0.95, strength: 0.42 },
  full: { length: 0.045, chin: 1, jaw: 1, lip: 1, strength: 0.86 },
  long: { length: 0.15, chin: 1, jaw: 1, lip: 1, strength: 0.9 },
  goatee: { length: 0.045, chin: 1, jaw: 0, lip: 1, strength: 0.86 },
  moustache: { length: 0.05, chin: 0, jaw: 0, lip: 1, strength: 0.9 },
  handlebar: { length: 0.07, chin: 0, jaw: 0, lip: 1.3, strength: 0.9 },
}

/**
 * A beard in the light of the face: shade over the skin where it grows, streaked the way the hairs lie, and single hairs
 * at its edge. It follows the jaw of this face and leaves the lips free.
 */
export function withBeard(study: Study, face: FaceStudy, beard: Beard, seed: number, colour?: Colour): Picture {
  const { picture, light } = study
  if (beard === 'none') return shaved(study, face, seed)
  const { width, height } = picture
  const cut = cuts[beard]
  const parts = partsOf(study, face)
  const noise = noiseFrom(seed)
  const own = mixed(parts.hairColour, parts.skinColour, 0.1)
  const tone = colour ?? scaled(own, clamp(0.2 / Math.max(0.05, (own[0] + own[1] + own[2]) / 3), 0.5, 1))
  const [corner, otherCorner, chin, nose] = [61, 291, 152, 2].map((index) => local(face, index)) as [
    Spot,
    Spot,
    Spot,
    Spot,
  ]
  const half = (otherCorner.u - corner.u) / 2
  const centre = (otherCorner.u + corner.u) / 2
  // Hair stands a little off the jaw; the outline of the face alone would cut it like paper.
  const jaw = filled(width, height, grown(pointsAt(face.landmarks, oval), 1.04), face.size * 0.02)
  const skinLight = statisticsOf(light, parts.skin).mean
  const broad = blurred(light, width, height, face.size * 0.05)
  const cover = new Float32Array(light.length)
  const streaks = new Float32Array(light.length)
  const reach = face.size * 0.9
  for (let y = Math.max(0, Math.floor(face.centre.y - reach)); y < Math.min(height, face.centre.y + reach); y++) {
    for (let x = Math.max(0, Math.floor(face.centre.x - reach)); x < Math.min(width, face.centre.x + reach); x++) {
      const at = y * width + x
      const [dx, dy] = [x - face.centre.x, y - face.centre.y]
      const u = (dx * face.right.x + dy * face.right.y) / face.size
      const v = (dx * face.down.x + dy * face.down.y) / face.size
      const hanging = beard === 'long' ? hangs(u - centre, v, chin.v, cut.length) : 0
      const grows = density(u - centre, v, half, corner.v, nose.v, chin.v, cut) * jaw[at]!
      if (grows + hanging < 0.01) continue
      // Hairs run down, away from the middle of the lip and together under the chin.
      const lean = v < corner.v ? (u - centre) * 1.6 : (centre - u) * 0.25
      const streak = layered(noise, (u - lean * v) * 75, v * 16, 3)
      const edge = layered(noise, u * 42, v * 26, 2) - 0.5
      const free = (1 - smooth(0.1, 0.5, parts.lips[at]!)) * (1 - parts.hair[at]!)
      cover[at] = smooth(0.12, 0.62, Math.max(grows, hanging) + edge * 0.35) * free
      streaks[at] = streak
    }
  }
  let index = 0
  return mapPlanes(picture, (plane) => {
    const dark = tone[index++]!
    return plane.map((value, at) => {
      const share = cover[at]!
      if (share < 0.004) return value
      const around = 0.35 + 0.75 * clamp(broad[at]! / skinLight, 0.3, 1.5)
      const hair = clamp(dark * around * (0.45 + 1.25 * streaks[at]!))
      return value + (hair - value) * share * cut.strength * (0.72 + 0.5 * (1 - streaks[at]!))
    })
  })
}

/** What of a long beard hangs below the chin. */
const hangs = (away: number, v: number, chin: number, length: number): number =>
  smooth(chin - 0.06, chin, v) *
  smooth(chin + length * 1.8, chin + length, v) *
  smooth(0.3, 0.16, Math.abs(away) + (v - chin) * 0.5)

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

/** Skin of the same face takes the place of the beard. */
function shaved(study: Study, face: FaceStudy, seed: number): Picture {
  const { picture } = study
  const { width, height } = picture
  const parts = partsOf(study, face)
  const [corner, otherCorner, chin, nose] = [61, 291, 152, 2].map((index) => local(face, index)) as [
    Spot,
    Spot,
    Spot,
    Spot,
  ]
  const half = (otherCorner.u - corner.u) / 2
  const centre = (otherCorner.u + corner.u) / 2
  const inside = filled(width, height, grown(pointsAt(face.landmarks, oval), 1), 1)
  const beard = new Float32Array(width * height)
  const clean = new Float32Array(width * height)
  for (let at = 0; at < beard.length; at++) {
    if (inside[at]! < 0.02) continue
    const [dx, dy] = [(at % width) - face.centre.x, Math.floor(at / width) - face.centre.y]
    const u = (dx * face.right.x + dy * face.right.y) / face.size - centre
    const v = (dx * face.down.x + dy * face.down.y) / face.size
    const grows = density(u, v, half, corner.v, nose.v, chin.v + 0.06, cuts.full)
    beard[at] = smooth(0.02, 0.3, grows) * inside[at]! * (1 - parts.lips[at]!)
    clean[at] = v < nose.v - 0.02 && v > nose.v - 0.22 && grows < 0.02 ? parts.skin[at]! : 0
  }
  // The cheeks tell the colour, the photo itself the light of the jaw, and a trace of what grew there its texture.
  const spread = face.size * 0.16
  const known = blurred(clean, width, height, spread)
  const soft = blurred(beard, width, height, face.size * 0.012)
  const noise = noiseFrom(seed)
  return mapPlanes(picture, (plane) => {
    const skin = blurred(
      plane.map((value, at) => value * clean[at]!),
      width,
      height,
      spread,
    )
    const mean = statisticsOf(plane, clean).mean
    const fine = blurred(plane, width, height, face.size * 0.012)
    return plane.map((value, at) => {
      if (soft[at]! < 0.004) return value
      const [x, y] = [at % width, Math.floor(at / width)]
      const down = ((x - face.centre.x) * face.down.x + (y - face.centre.y) * face.down.y) / face.size
      const near = (skin[at]! + mean * 0.05) / (known[at]! + 0.05)
      const pores = (layered(noise, x * 0.6, y * 0.6, 2) - 0.5) * 0.035
      const shade = 1 - 0.22 * smooth(corner.v + 0.1, chin.v + 0.02, down)
      const bare = clamp(near * shade + pores + (value - fine[at]!) * 0.3)
      return value + (bare - value) * soft[at]!
    })
  })
}
