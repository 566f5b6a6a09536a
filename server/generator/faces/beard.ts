import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { type LowerFace, lowerFace, type OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { shaved } from '@server/generator/faces/shaving'
import { softnessOf } from '@server/generator/faces/softness'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { mixed, scaled } from '@server/generator/pixels/colour'
import { clearPicture, dab } from '@server/generator/pixels/dabs'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { blurred, merged, product, reducedValues } from '@server/generator/pixels/values'
import { isGrey } from '@server/generator/repair/colourise'
import { GenerationError } from '@server/jobs/generator'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export type Beard = 'stubble' | 'full' | 'long' | 'goatee' | 'moustache' | 'handlebar' | 'none'

interface Cut {
  length: number // of a hair, in shares of the face's size
  hangs: number // how far it reaches below the chin
  chin: number // how much grows where
  jaw: number
  lip: number
  shade: number // how much of the skin below is lost in shadow
  cover: number // how often hairs lie over each other
}

const cuts: Record<Exclude<Beard, 'none'>, Cut> = {
  stubble: { length: 0.011, hangs: 0, chin: 1, jaw: 0.85, lip: 0.9, shade: 0.4, cover: 0.55 },
  full: { length: 0.05, hangs: 0.03, chin: 1, jaw: 1, lip: 1.2, shade: 0.76, cover: 2.4 },
  long: { length: 0.06, hangs: 0.42, chin: 1, jaw: 1, lip: 1.2, shade: 0.76, cover: 3 },
  goatee: { length: 0.045, hangs: 0.03, chin: 1, jaw: 0, lip: 1.2, shade: 0.8, cover: 2.4 },
  moustache: { length: 0.04, hangs: 0, chin: 0, jaw: 0, lip: 1.2, shade: 0.75, cover: 2.4 },
  handlebar: { length: 0.055, hangs: 0, chin: 0, jaw: 0, lip: 1.5, shade: 0.75, cover: 2.8 },
}

/** From this share of hairy skin on somebody wears a beard; less is the shade below the lip, or more of it on a profile. */
const leastCover = 0.14
/** How far below the chin a beard may hang that is shaved: behind a longer one are throat and clothes. */
const longestShaved = 0.2

/**
 * A beard that grows out of this face. Hair that is there already stays where the new cut has hair and is shaved
 * elsewhere; what is missing is drawn, hair by hair, in the light of the face and as sharp as the photo.
 */
export async function withBeard(person: KnownPerson, beard: Beard, seed: number, colour?: Colour): Promise<Picture> {
  const { study, face } = person
  const [parts, own] = [await person.parts(), await person.beard()]
  const isWorn = own.cover > mix(leastCover, 0.35, lowerFace(face).turned)
  if (beard === 'none' && !isWorn) throw new GenerationError(422, 'no_beard', 'No beard can be seen on this face.')
  // Under a fuller beard the old one can stay.
  const mustGo = isWorn && (beard === 'none' || beard === 'stubble' || !cuts[beard].jaw || colour !== undefined)
  if (mustGo && own.below > longestShaved)
    throw new GenerationError(422, 'long_beard', 'What lies behind a long beard cannot be seen.')
  if (beard === 'none') return shaved(study, face, parts, seed, own)
  const { width, height } = study.picture
  const cut = cuts[beard]
  const grows = growthOf(face, parts, own, cut, width, height, seed)
  // Dark hair takes no fair colour in patches: another colour is another beard.
  const kept = isWorn && beard !== 'stubble' && !colour ? product(own.hairs, grows) : new Float32Array(grows.length)
  const dense = blurred(kept, width, height, face.size * 0.01)
  let picture = study.picture
  if (mustGo)
    picture = blended(
      shaved(study, face, parts, seed, own),
      picture,
      dense.map((value) => smoothStep(value, 0.1, 0.5)),
    )
  const inGrey = isGrey(study.picture)
  const hair = isWorn ? own.colour : inGrey ? parts.hairColour : grownFrom(parts)
  const tone = colour ? mixed(bristle(colour, inGrey), hair, 0.15) : hair
  // What hangs down has to grow from the chin, also from one that is hairy.
  const missing = grows.map((value, at) =>
    Math.max(value * smoothStep(dense[at]!, 0.85, 0.45), cut.hangs > 0.1 ? value * own.front[at]! : 0),
  )
  return overgrown({ ...study, picture }, face, parts, { cut, grows: missing, tone, own, seed })
}

/** Below brown hair beards are warmer and darker, below white hair they are white. */
function grownFrom({ hairColour, skinColour }: SeenParts): Colour {
  const [red, green, blue] = hairColour
  const white = smoothStep((red + green + blue) / (skinColour[0] + skinColour[1] + skinColour[2]), 0.75, 1)
  const warm = scaled([red, Math.min(green, red * 0.82), Math.min(blue, red * 0.64)], clamp(0.4 / red, 0.6, 1))
  return mixed(warm, hairColour, white)
}

/** Beards are a little darker and warmer than the hair of the same name; in a grey photo they are grey. */
function bristle([red, green, blue]: Colour, inGrey: boolean): Colour {
  const light = (0.3 * red + 0.59 * green + 0.11 * blue) * 0.85
  if (inGrey) return [light, light, light]
  return red > green && green > blue ? [red * 0.93, green * 0.8, blue * 0.74] : scaled([red, green, blue], 0.85)
}

interface Growth {
  cut: Cut
  grows: Values
  tone: Colour
  own: OwnBeard
  seed: number
}

/** Where the cut has hair, from 0 to 1, thinning out towards its borders. */
function growthOf(
  face: FaceStudy,
  parts: SeenParts,
  own: OwnBeard,
  cut: Cut,
  width: number,
  height: number,
  seed: number,
): Values {
  const { centre, size } = face
  const lower = lowerFace(face)
  const noise = noiseFrom(seed + 2)
  const jaw = blurred(merged(parts.face, parts.facial), width, height, size * 0.012)
  const grows = new Float32Array(width * height)
  for (let at = 0; at < grows.length; at++) {
    if (own.zone[at]! < 0.01) continue
    const [dx, dy] = [(at % width) - centre.x, Math.floor(at / width) - centre.y]
    const u = (dx * face.right.x + dy * face.right.y) / size
    const v = (dx * face.down.x + dy * face.down.y) / size
    const full = density(lower.across(u), v, lower, cut)
    const ragged = (noise(u * 34, v * 34) - 0.5) * 1.1 * full * (1 - full) * 2
    grows[at] =
      clamp(full + ragged) *
      own.zone[at]! *
      smoothStep(jaw[at]!, 0.1, 0.6) *
      (1 - smoothStep(parts.lips[at]!, 0.1, 0.6)) *
      (1 - parts.hair[at]!)
  }
  return grows
}

/** How thickly hair grows at a place of the lower face. */
function density(u: number, v: number, { half, mouth, lip, nose, chin, turned }: LowerFace, cut: Cut): number {
  const away = Math.abs(u)
  // It falls from the nose to the corners of the mouth.
  const start = nose + 0.004 + Math.min(1.2, away / half) ** 1.6 * (mouth - nose) * 0.35
  // A smile leaves it little room.
  const room = clamp((lip(u) - start) / 0.12, 0.3, 1)
  const moustache =
    cut.lip *
    smoothStep(v, start, start + 0.03 * room) *
    smoothStep(away, half * (cut.lip > 1.3 ? 1.6 : 1.36), half * (cut.jaw ? 1.1 : 0.9)) *
    smoothStep(v, Math.max(mouth, lip(u)) + 0.05, Math.max(mouth, lip(u)) + 0.01) *
    (0.8 + 0.2 * smoothStep(away, 0, 0.035))
  // The beard's upper edge falls from the ears to the corners of the mouth, and grows thinner towards the ears.
  const edge = mouth - 0.03 - smoothStep(away, half * 1.15, 0.5) ** 1.4 * 0.5 + 0.03 * turned
  const jaw =
    cut.jaw *
    smoothStep(v, edge, edge + 0.16 + 0.1 * turned) *
    smoothStep(away, half * 0.85, half * 1.35) *
    (1 - 0.45 * smoothStep(v, mouth - 0.05, mouth - 0.3))
  const below = smoothStep(v, mouth + 0.065, mouth + 0.13)
  const front =
    cut.chin * below * smoothStep(away, cut.jaw ? half * 1.6 : half * 1.16, cut.jaw ? half * 1.1 : half * 0.78)
  const beside = cut.chin
    ? smoothStep(away, half * 1.36, half * 1.14) *
      smoothStep(away, half * 0.9, half * 1.08) *
      smoothStep(v, mouth - 0.05, mouth) *
      (1 - turned)
    : 0
  const patch = cut.chin * smoothStep(away, 0.035, 0.015) * smoothStep(v, mouth + 0.05, mouth + 0.07) * 0.7
  return clamp(Math.max(moustache, jaw, front, beside, patch) * smoothStep(v, chin + 0.09, chin + 0.01))
}

/** Draws the hairs on a finer canvas than the photo: most of them are thinner than one of its pixels. */
function overgrown(study: Study, face: FaceStudy, parts: SeenParts, growth: Growth): Picture {
  const { picture, light } = study
  const { grows, tone, own, seed } = growth
  const { width, height } = picture
  const { centre, size } = face
  const lower = lowerFace(face)
  // From the side the hairs of a cheek are seen against the skin, not end on: long ones would look combed.
  const cut = { ...growth.cut, length: growth.cut.length * (1 - 0.5 * lower.turned) }
  const fine = clamp(Math.ceil(560 / size), 1, 4)
  const reach = { x: Math.ceil(size * 0.8), y: Math.ceil(size * (0.75 + cut.hangs * 1.3)) }
  const [left, top] = [Math.round(centre.x - reach.x), Math.round(centre.y - size * 0.25)]
  const [w, h] = [reach.x * 2, reach.y + Math.ceil(size * 0.25)]
  const canvas = clearPicture(w * fine, h * fine)
  const lit = lightOnBeard(own, parts, width)
  // Fair hair throws little shadow on its neighbours.
  const pale = 0.6 * smoothStep((tone[0] + tone[1] + tone[2]) / 3, 0.3, 0.6)
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  /** Each hair belongs to one of some locks of uneven width. */
  const lockOf = (u: number) => (Math.round(u * 13 + noise(u * 9, 3) * 1.6) - 0.8) / 13
  const thick = Math.max(0.9, size * fine * 0.0027)
  const [tall, wide] = [lower.chin + 0.1 - lower.nose + 0.32, 1.6]
  const count = (tall * wide * cut.cover * size * fine) / (thick * cut.length)
  for (let hair = 0; hair < count; hair++) {
    const [from, v] = [(random() - 0.5) * wide, lower.nose - 0.32 + random() * tall]
    const root = face.from(centre, from + lower.middle, v)
    const u = lower.across(from + lower.middle)
    const at = Math.round(root.y) * width + Math.round(root.x)
    if (root.x < 0 || root.y < 0 || root.x >= width - 1 || root.y >= height - 1 || random() > grows[at]! ** 1.2)
      continue
    const isLip = v < lower.mouth + 0.01 && Math.abs(u) < lower.half * 1.3
    const lock = noise(u * 15, v * 9)
    const side = Math.sign(u)
    // Hair runs away from the middle of the lip, down the cheeks, and hangs from the chin in locks.
    const lean =
      (isLip ? side * 0.55 + (u / lower.half) * 0.7 : -u * 0.5) +
      (lock - 0.5) * 0.9 +
      (random() - 0.5) * (0.45 + 0.9 * lower.turned)
    const hangs = isLip
      ? 0
      : cut.hangs * smoothStep(Math.abs(u), 0.4, 0) * smoothStep(v, lower.mouth + 0.05, lower.chin)
    const uneven = 0.35 + 0.75 * Math.sqrt(random())
    const long = cut.length * (0.5 + random() * 0.7) * (0.5 + 0.5 * grows[at]!) + hangs * uneven * (0.55 + 0.75 * lock)
    const shade = mix(0.3 + random() * 0.5 + 0.5 * noise(u * 30, v * 10), 1, pale)
    const colour = scaled(tone, shade * lit(at))
    // Towards its borders a beard has finer hairs, and fewer.
    const strong = (0.25 + 0.45 * grows[at]!) * (cut.length < 0.02 ? 0.7 : 1)
    const steps = Math.max(3, Math.ceil((long * size * fine) / (thick * 0.8)))
    const isCurled = cut.lip > 1.3 && isLip
    let [x, y] = [from, v]
    let angle = Math.atan2(1, lean)
    for (let step = 0; step < steps; step++) {
      const share = step / steps
      // Long locks run together towards their tips; a waxed moustache turns up.
      if (hangs > 0.05) angle += (Math.PI / 2 + (lockOf(from) - x) * -3.2 * share - angle) * 0.06
      if (isCurled && Math.abs(x) > lower.half * 0.8) angle -= side * 0.055 * (thick / 1.2)
      x += (Math.cos(angle) * long) / steps
      y += (Math.sin(angle) * long) / steps
      const place = face.from(centre, x + lower.middle, y)
      const [px, py] = [Math.round(place.x), Math.round(place.y)]
      // Above the mouth hairs are cut where the lip begins.
      if ((parts.lips[py * width + px] ?? 0) > 0.3) break
      const radius = Math.max(0.4, (thick / 2) * (1 - share * 0.65))
      dab(canvas, (place.x - left) * fine, (place.y - top) * fine, radius, radius, 0, colour, strong)
    }
  }
  return laidOn(study, growth, canvas, { left, top, w, h }, lit, softnessOf(light, parts.face, width, height), size)
}

/** How bright a hair at a place of the photo is, by the light that its skin would have there. */
function lightOnBeard({ skin: { box, planes } }: OwnBeard, { skinColour }: SeenParts, width: number) {
  const usual = skinColour[0] + skinColour[1] + skinColour[2]
  return (at: number): number => {
    const [x, y] = [(at % width) - box.x, Math.floor(at / width) - box.y]
    const from = clamp(y, 0, box.height - 1) * box.width + clamp(x, 0, box.width - 1)
    return 0.3 + 0.7 * clamp((planes[0][from]! + planes[1][from]! + planes[2][from]!) / usual, 0.3, 1.4)
  }
}

function laidOn(
  { picture }: Study,
  { cut, grows, tone }: Growth,
  canvas: Picture,
  { left, top, w, h }: { left: number; top: number; w: number; h: number },
  lit: (at: number) => number,
  soft: number,
  size: number,
): Picture {
  const { width, height } = picture
  const small = (values: Values) => blurred(reducedValues(values, canvas.width, canvas.height, w, h), w, h, soft)
  const alpha = small(canvas.alpha!)
  const layers = planesOf(canvas).map((plane) => small(product(plane, canvas.alpha!)))
  const under = blurred(grows, width, height, size * 0.014)
  // What hangs down throws a soft shadow on throat and chest.
  const hangs = cut.hangs > 0.1
  const shadow = hangs ? blurred(alpha, w, h, size * 0.03) : null
  // Between the locks more hair is seen, not the clothes.
  const mass = hangs ? blurred(alpha, w, h, size * 0.014) : null
  const drop = Math.round(size * 0.03)
  const result = copyOf(picture)
  for (const [channel, plane] of planesOf(result).entries()) {
    const dark = tone[channel]! * 0.7
    for (let y = 0; y < h; y++) {
      for (let x = 0; x < w; x++) {
        const [column, row] = [left + x, top + y]
        if (column < 0 || row < 0 || column >= width || row >= height) continue
        const [at, from] = [row * width + column, y * w + x]
        let value = plane[at]!
        if (shadow && y >= drop) value *= 1 - 0.4 * shadow[from - drop * w]!
        if (mass) value += (dark * 0.75 * lit(at) - value) * smoothStep(mass[from]!, 0.25, 0.7) * 0.9
        if (under[at]! > 0.003) value += (dark * lit(at) - value) * under[at]! ** 1.3 * cut.shade
        plane[at] = clamp(value * (1 - alpha[from]!) + layers[channel]![from]!)
      }
    }
  }
  return result
}
