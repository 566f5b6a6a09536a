import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { mixed, scaled } from '@server/generator/pixels/colour'
import { clearPicture, strand } from '@server/generator/pixels/dabs'
import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, clamp, combine, mix, product, smooth, statisticsOf } from '@server/generator/pixels/values'

export type Beard = 'stubble' | 'full' | 'long' | 'goatee' | 'moustache' | 'handlebar' | 'none'

interface Cut {
  length: number // of a hair, in shares of the face's size
  chin: number // how much grows where
  jaw: number
  lip: number
  shade: number // how much of the skin below is lost in shadow
  cover: number // how often hairs lie over each other
  strength: number // of a single hair
}

const cuts: Record<Exclude<Beard, 'none'>, Cut> = {
  stubble: { length: 0.012, chin: 1, jaw: 0.8, lip: 0.9, shade: 0.42, cover: 0.5, strength: 0.34 },
  full: { length: 0.05, chin: 1, jaw: 1, lip: 1, shade: 0.72, cover: 2.6, strength: 0.7 },
  long: { length: 0.055, chin: 1, jaw: 1, lip: 1, shade: 0.75, cover: 3, strength: 0.7 },
  goatee: { length: 0.045, chin: 1, jaw: 0, lip: 1, shade: 0.68, cover: 2.4, strength: 0.7 },
  moustache: { length: 0.045, chin: 0, jaw: 0, lip: 1, shade: 0.66, cover: 2.4, strength: 0.7 },
  handlebar: { length: 0.06, chin: 0, jaw: 0, lip: 1.3, shade: 0.7, cover: 2.8, strength: 0.7 },
}

/**
 * A beard that grows out of the jaw: shade over the skin, and on it single hairs in the light of the face, as sharp as the
 * photo is. It leaves the lips free and stands a little off the jaw.
 */
export function withBeard(study: Study, face: FaceStudy, beard: Beard, seed: number, colour?: Colour): Picture {
  const { picture, light } = study
  if (beard === 'none') return shaved(study, face)
  const { width, height } = picture
  const { size, centre } = face
  const cut = cuts[beard]
  const parts = partsOf(study, face)
  const own = mixed(parts.hairColour, parts.skinColour, 0.08)
  const tone = colour
    ? mixed(colour, own, 0.15)
    : scaled(own, clamp(0.24 / Math.max(0.05, (own[0] + own[1] + own[2]) / 3), 0.6, 1))
  const [corner, otherCorner, chin, nose] = [61, 291, 152, 2].map((index) => local(face, index)) as [
    Spot,
    Spot,
    Spot,
    Spot,
  ]
  const half = (otherCorner.u - corner.u) / 2
  const middle = (otherCorner.u + corner.u) / 2
  const mouth = (corner.v + otherCorner.v) / 2
  const jaw = filled(width, height, grown(pointsAt(face.landmarks, oval), 1.01), size * 0.02)
  const skinLight = statisticsOf(light, parts.skin).mean
  const broad = blurred(light, width, height, size * 0.06)
  const free = jaw.map((value, at) => value * (1 - smooth(0.1, 0.6, parts.lips[at]!)) * (1 - parts.hair[at]!))
  const grows = new Float32Array(light.length)
  for (let at = 0; at < grows.length; at++) {
    if (free[at]! < 0.01) continue
    const [dx, dy] = [(at % width) - centre.x, Math.floor(at / width) - centre.y]
    const u = (dx * face.right.x + dy * face.right.y) / size
    const v = (dx * face.down.x + dy * face.down.y) / size
    grows[at] = density(u - middle, v, half, mouth, nose.v, chin.v, cut) * free[at]!
  }
  const lit = (at: number) => 0.3 + 0.7 * clamp(broad[at]! / skinLight, 0.3, 1.4)

  // Fair hair throws little shadow on its neighbours.
  const pale = 0.6 * smooth(0.3, 0.6, (tone[0] + tone[1] + tone[2]) / 3)
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const hairs = clearPicture(width, height)
  const thick = Math.max(0.8, size * 0.004)
  const [tall, wide] = [chin.v + 0.04 - nose.v + 0.3, 1.16]
  const count = (tall * wide * cut.cover * size) / (thick * cut.length)
  for (let hair = 0; hair < count; hair++) {
    const [u, v] = [(random() - 0.5) * wide + middle, nose.v - 0.3 + random() * tall]
    const root = face.from(centre, u, v)
    const [x, y] = [Math.round(root.x), Math.round(root.y)]
    const at = y * width + x
    if (x < 0 || y < 0 || x >= width || y >= height || random() > grows[at]! ** 1.3) continue
    const away = u - middle
    const isLip = v < mouth + 0.01 && Math.abs(away) < half * 1.25
    // Hairs run away from the middle of the lip and together under the chin, in locks that share a direction.
    const lock = (noise(u * 16, v * 12) - 0.5) * 0.9 + (random() - 0.5) * 0.5
    const lean = (isLip ? Math.sign(away) * 0.5 + (away / half) * 0.7 : -away * 0.7) + lock
    const hangs = beard === 'long' ? smooth(0.36, 0.12, Math.abs(away)) * smooth(mouth + 0.06, chin.v, v) : 0
    const long = (cut.length + hangs * 0.26) * (0.45 + random() * 0.8) * (0.45 + 0.55 * grows[at]!)
    const turn = Math.hypot(lean * (1 - hangs * 0.75), 1)
    const reach = (share: number) =>
      face.from(root, (lean * (1 - hangs * 0.75) * long * share) / turn, (long * share) / turn)
    // Above the mouth hairs are cut where the lip begins.
    const full = reach(1)
    const isOverLip = (parts.lips[Math.round(full.y) * width + Math.round(full.x)] ?? 0) > 0.15
    const tip = isOverLip ? reach(0.35) : full
    const shade = (0.3 + random() * 0.75 + 0.65 * noise(u * 30, v * 10)) * lit(at)
    const shine = mix(shade, lit(at), pale)
    strand(hairs, root, tip, lock * size * 0.01, thick, scaled(tone, shine), cut.strength, 0.3)
  }
  const soft = softnessOf(light, parts.face, width, height)
  const calm = (plane: Values) => blurred(plane, width, height, soft)
  const weight = calm(hairs.alpha!)
  const shade = blurred(grows, width, height, size * 0.012)
  const [layers, lips] = [planesOf(hairs), parts.lips]
  let index = 0
  return mapPlanes(picture, (plane) => {
    const layer = calm(product(layers[index]!, hairs.alpha!))
    const dark = tone[index++]! * 0.75
    return plane.map((value, at) => {
      const under = value + (dark * lit(at) - value) * shade[at]! * cut.shade
      const share = 1 - 0.9 * smooth(0.2, 0.8, lips[at]!)
      return clamp(under + (layer[at]! - under * weight[at]!) * share)
    })
  })
}

/** The blur, in pixels, that makes drawn hairs as soft as what the camera or an earlier enlargement left of the face. */
function softnessOf(light: Values, face: Values, width: number, height: number): number {
  const [fine, coarse] = [0.7, 1.6].map((spread) => blurred(light, width, height, spread)) as [Values, Values]
  const detail = (one: Values, other: Values) =>
    statisticsOf(
      combine(one, other, (a, b) => a - b),
      face,
    ).spread
  return mix(0.35, 1.5, smooth(0.7, 0.2, detail(light, fine) / (detail(fine, coarse) + 1e-4)))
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
  // It falls from the nose to the corners of the mouth.
  const start = nose + 0.002 + Math.min(1.2, away / half) ** 1.6 * (mouth - nose) * 0.35
  const moustache =
    cut.lip *
    smooth(start, start + 0.025, v) *
    smooth(half * (cut.lip > 1 ? 1.6 : 1.32), half * 0.95, away) *
    smooth(mouth + 0.05, mouth + 0.01, v) *
    (0.7 + 0.3 * smooth(0, 0.03, away))
  // The beard's upper edge falls from the ears to the corners of the mouth.
  const edge = mouth - 0.06 - smooth(half * 1.1, 0.5, away) * 0.34
  const jaw = cut.jaw * smooth(edge, edge + 0.13, v) * smooth(half * 0.9, half * 1.3, away)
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
function shaved(study: Study, face: FaceStudy): Picture {
  const { picture } = study
  const { width, height } = picture
  const { size } = face
  const parts = partsOf(study, face)
  const [corner, otherCorner, chin, nose] = [61, 291, 152, 2].map((index) => local(face, index)) as [
    Spot,
    Spot,
    Spot,
    Spot,
  ]
  const half = (otherCorner.u - corner.u) / 2
  const centre = (otherCorner.u + corner.u) / 2
  const inside = filled(width, height, grown(pointsAt(face.landmarks, oval), 1.04), size * 0.015)
  const beard = new Float32Array(width * height)
  const clean = new Float32Array(width * height)
  for (let at = 0; at < beard.length; at++) {
    if (inside[at]! < 0.02) continue
    const [dx, dy] = [(at % width) - face.centre.x, Math.floor(at / width) - face.centre.y]
    const u = (dx * face.right.x + dy * face.right.y) / face.size - centre
    const v = (dx * face.down.x + dy * face.down.y) / face.size
    const grows = density(u, v, half, corner.v, nose.v, chin.v + 0.1, cuts.full)
    beard[at] = smooth(0.01, 0.15, grows) * inside[at]! * (1 - parts.lips[at]!)
    // A dark beard passes for hair, so only the place tells it from locks beside the face.
    beard[at]! *= 1 - parts.hair[at]! * smooth(0.36, 0.44, Math.abs(u))
    clean[at] = v < nose.v - 0.02 && v > nose.v - 0.22 && grows < 0.02 ? parts.skin[at]! : 0
  }
  // The cheeks tell the colour, the photo itself the light of the jaw, and a trace of what grew there its texture.
  const spread = face.size * 0.16
  const known = blurred(clean, width, height, spread)
  const soft = product(
    blurred(beard, width, height, size * 0.025),
    study.person.map((value) => smooth(0.6, 0.98, value)),
  )
  return mapPlanes(picture, (plane) => {
    const skin = blurred(
      plane.map((value, at) => value * clean[at]!),
      width,
      height,
      spread,
    )
    const mean = statisticsOf(plane, clean).mean
    const broad = blurred(plane, width, height, size * 0.03)
    return plane.map((value, at) => {
      if (soft[at]! < 0.004) return value
      const [x, y] = [at % width, Math.floor(at / width)]
      const down = ((x - face.centre.x) * face.down.x + (y - face.centre.y) * face.down.y) / size
      const near = (skin[at]! + mean * 0.3) / (known[at]! + 0.3)
      const shade = 1 - 0.14 * smooth(corner.v + 0.05, chin.v, down) - 0.25 * smooth(chin.v - 0.02, chin.v + 0.1, down)
      // Bare skin is as bright as expected and stays as it is; of a beard only a trace is left as texture.
      const lift = Math.max(0, near * shade - broad[at]!)
      const bare = clamp(broad[at]! + lift + (value - broad[at]!) * mix(1, 0.3, smooth(0, 0.07, lift)))
      return value + (bare - value) * soft[at]!
    })
  })
}
