import type { Costume } from '@server/generator/characters/costumes'
import { featuresOf } from '@server/generator/characters/fitted'
import { type HairStyle, type Person, someone } from '@server/generator/characters/person'
import { impressionOf } from '@server/generator/faces/impression'
import { leftEye, place, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour, Values } from '@server/generator/pixels/picture'
import { pick, randomFrom, seedOf } from '@server/generator/pixels/random'
import { clamp, smooth, statisticsOf } from '@server/generator/pixels/values'

export interface Sitter {
  study: Study
  face: FaceStudy
}

export interface CharacterWishes {
  seed: number
  /** Worn instead of the clothes in the photo; its colours come with it. */
  costume?: Costume
  clothes?: readonly [main: string, second: string]
}

/** Different people get different clothes, grounds and poses for the same request. */
export const seedFor = (seed: number, { study, face }: Sitter): number => {
  const { skinColour, hairColour } = partsOf(study, face)
  return seedOf(seed, ...skinColour, ...hairColour)
}

/** One of the app's own people with the features, colours and hair of somebody in a photo: a character, no likeness. */
export async function characterOf(
  { study, face }: Sitter,
  contentFolder: string,
  { seed, costume, clothes }: CharacterWishes,
): Promise<Person> {
  const parts = partsOf(study, face)
  const { age, male } = await impressionOf(study, face, contentFolder)
  const strong = male > 0.5 ? 0.9 : 0.06
  const plain = someone(seed, { age: Math.round(age), strong })
  const skin = skinTone(parts.skinColour, study.light)
  const hair = hairTone(parts.hairColour)
  const chin = male > 0.5 && age > 17 ? chinLight(study, face) : 1
  const dark = brightness(skin) < 0.38
  return {
    ...plain,
    shape: {
      ...{ age: Math.round(clamp(age, 4, 90)), strong, own: featuresOf(face.landmarks) },
      ...{ jaw: 0, chin: 0, length: 0, cheeks: 0, nose: 0, noseLength: 0, lips: 0, eyes: 0, tilt: 0, brows: 0 },
      ...{ bridge: 0, lids: 0, apart: 0 },
    },
    skin: hexOf(skin),
    eyes: eyeTone(study, face),
    hair: { style: styleOf(study, face, parts.hair, male > 0.5, dark), ...hair },
    brows: male > 0.5 ? 1.05 : 0.75,
    freckles: 0,
    stubble: chin < 0.7 ? 0.7 : 0,
    beard: chin < 0.5 ? 'short' : null,
    makeup:
      male > 0.5 || age < 16
        ? null
        : { lips: '#b84a50', lipStrength: 0.4, lids: '#6a4a48', lidStrength: 0.25, blush: 0.4, liner: 0.6 },
    outfit: pick(
      randomFrom(seed),
      male > 0.5
        ? (['sweater', 'tee', 'hoodie', 'shirt'] as const)
        : (['tee', 'sweater', 'blouse', 'turtleneck'] as const),
    ),
    costume: costume ?? null,
    clothes: clothes ?? clothesTones(study, parts.clothes) ?? plain.clothes,
    glasses: wearsGlasses(study, face) ? { shape: 'square', colour: '#1d1a1c' } : null,
    earrings: null,
    mimic: { smile: 0.3, open: 0, blink: 0, brow: 0.15, look: [0, 0] },
    turn: { yaw: -8, pitch: 1, roll: -2 },
  }
}

const brightness = (colour: Colour): number => 0.299 * colour[0] + 0.587 * colour[1] + 0.114 * colour[2]
const hexOf = (colour: Colour): string =>
  `#${colour
    .map((value) =>
      Math.round(clamp(value) * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`

/** Party lights and dim rooms colour a face; what stays of its tone is how light it is. */
function skinTone(seen: Colour, all: Values): Colour {
  // Where nothing is white, the whole photo is too dark.
  const some = all.filter((_, at) => at % 97 === 0).sort()
  const whole = clamp(0.92 / (some[Math.floor(some.length * 0.97)]! + 0.01), 1, 1.25)
  const light = clamp(brightness(seen) * 1.12 * whole, 0.2, 0.8)
  const deep = smooth(0.75, 0.25, light)
  const natural: Colour = [light * (1.22 + 0.22 * deep), light * (0.95 - 0.04 * deep), light * (0.8 - 0.13 * deep)]
  return mixed(
    seen.map((value) => (value * light) / Math.max(0.05, brightness(seen))) as unknown as Colour,
    natural,
    0.7,
  )
}

function hairTone(seen: Colour): { dark: string; light: string; grey: number } {
  const most = Math.max(...seen)
  // Room light turns brown hair green or violet; dyed hair is far more vivid than that.
  const [red, green, blue] = seen
  const tinted = green > red * 0.9 || blue > green
  const vivid = (most - Math.min(...seen)) / (most + 0.02)
  const grey = smooth(0.2, 0.08, vivid) * smooth(0.32, 0.5, most)
  const own: Colour = tinted && vivid < 0.45 && grey < 0.5 ? [most, most * 0.84, most * 0.7] : seen
  return { dark: hexOf(scaled(own, 0.45)), light: hexOf(scaled(own, most < 0.25 ? 1.5 : 1.35)), grey }
}

/** Mean light around a place of the face. */
function lightAt({ light, picture }: Study, face: FaceStudy, index: number): number {
  const { x, y } = face.at(index)
  const reach = Math.max(1, Math.round(face.size * 0.02))
  let [sum, count] = [0, 0]
  for (let row = Math.round(y) - reach; row <= y + reach; row++)
    for (let column = Math.round(x) - reach; column <= x + reach; column++) {
      sum += light[row * picture.width + column] ?? 0
      count++
    }
  return sum / count
}

const middleOf = (values: number[]): number => values.sort((one, other) => one - other)[values.length >> 1]!

/** How light the chin is against the cheeks: about 0.9 clean shaven, below 0.5 under a beard. */
function chinLight(study: Study, face: FaceStudy): number {
  const mean = (indices: number[]) => middleOf(indices.map((index) => lightAt(study, face, index)))
  return mean([199, 200, 201, 421, 208, 428, 175]) / (mean([50, 280, 205, 425, 117, 346]) + 0.01)
}

/** A frame is a thin dark line below each eye and over the nose. */
function wearsGlasses({ light, picture }: Study, face: FaceStudy): boolean {
  const lineAcross = (start: number, right: number, from: number, to: number) => {
    const row = Array.from({ length: 40 }, (_, step) => {
      const { x, y } = face.from(start, right, from + ((to - from) * step) / 39)
      return light[Math.round(y) * picture.width + Math.round(x)] ?? 0
    })
    const depths = row.slice(6, 34).map((value, step) => {
      const around = Math.min(row[step]!, row[step + 12]!)
      return (around - value) / (around + 0.05)
    })
    return Math.max(...depths)
  }
  const below = [145, 374].map((eye) =>
    middleOf([-0.08, -0.05, -0.02, 0.01, 0.04, 0.07].map((right) => lineAcross(eye, right, 0.03, 0.22))),
  )
  const bridge = middleOf([-0.03, -0.015, 0, 0.015, 0.03].map((right) => lineAcross(6, right, -0.13, 0.12)))
  return Math.min(...below) > 0.14 && bridge > 0.14
}

function eyeTone({ picture }: Study, face: FaceStudy): string {
  const seen: Colour[] = []
  for (const ring of [leftEye, rightEye]) {
    const [outer, inner, top, low] = [face.at(ring[0]!), face.at(ring[8]!), face.at(ring[4]!), face.at(ring[12]!)]
    const middle = { x: (outer.x + inner.x) / 2, y: (top.y + low.y) / 2 }
    const radius = Math.hypot(outer.x - inner.x, outer.y - inner.y) * 0.16
    for (let turn = 0; turn < 24; turn++) {
      const [x, y] = [middle.x + Math.cos(turn) * radius, middle.y + Math.sin(turn) * radius * 0.5]
      const at = Math.round(y) * picture.width + Math.round(x)
      seen.push([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
    }
  }
  const [red, green, blue] = [0, 1, 2].map((channel) => middleOf(seen.map((colour) => colour[channel]!))) as [
    number,
    number,
    number,
  ]
  const light = Math.max(red, green, blue)
  if (light < 0.24) return '#3f2416'
  if (blue > red * 1.02) return '#4f7fa8'
  return green > red * 0.97 ? '#5d8a62' : '#5a3520'
}

/** Which of the app's hair styles comes nearest: by how far the hair hangs beside the face and how wide it stands. */
function styleOf({ picture }: Study, face: FaceStudy, hair: Values, male: boolean, dark: boolean): HairStyle {
  const at = (right: number, down: number) => {
    const { x, y } = face.from(place.chin, right, down)
    if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) return 0
    return hair[Math.floor(y) * picture.width + Math.floor(x)]!
  }
  const hangs = [-1, 1].map((side) => {
    let [low, gap] = [-1.3, 0]
    for (let down = -1.2; down < 0.9 && gap < 0.12; down += 0.04) {
      if ([0.42, 0.5, 0.58, 0.66, 0.74].some((away) => at(away * side, down) > 0.5)) [low, gap] = [down, 0]
      else gap += 0.04
    }
    return low
  })
  const length = Math.max(...hangs)
  const wide = [-1, 1].reduce((sum, side) => {
    let away = 1.1
    while (away > 0.4 && Math.max(at(away * side, -0.9), at(away * side, -0.7)) < 0.5) away -= 0.02
    return sum + away
  }, 0)
  const high = [-0.1, 0, 0.1].some((right) => at(right, -1.5) > 0.4)
  const fringe = [-0.15, -0.05, 0.05, 0.15].filter((right) => at(right, -1.08) > 0.5).length > 1
  if (male && length > -0.15) return 'mane'
  if (!male && length > -0.38) {
    // Masks lose long hair on the shoulders; only a clean edge on both sides means that it ends there.
    if (hangs.every((end) => end > -0.15 && end < 0.1)) return 'bob'
    if (fringe) return 'fringe'
    return wide > 1.75 ? 'curly' : wide > 1.45 ? 'wavy' : 'long'
  }
  if (!high && length < -1) return male ? 'shaved' : 'knot'
  if (male) return dark ? 'fade' : fringe ? 'pixie' : 'side'
  return wide > 1.2 ? 'set' : 'knot'
}

function clothesTones(study: Study, clothes: Values): [string, string] | null {
  const seen = clothes.reduce((sum, value) => sum + value, 0)
  if (seen < clothes.length * 0.012) return null
  const { red, green, blue } = study.picture
  const mean = [red, green, blue].map((plane) => statisticsOf(plane, clothes).mean) as unknown as Colour
  // Cloth in a dim room was brighter by day.
  const lifted = scaled(mean, clamp(0.5 / Math.max(0.05, ...mean), 1, 2.2))
  return [hexOf(lifted), brightness(lifted) > 0.6 ? '#24324a' : '#f3ede2']
}
