import {
  brightness,
  clothesTones,
  eyeTone,
  hairTone,
  hexOf,
  middleOf,
  skinTone,
  untinted,
} from '@server/generator/characters/colours'
import type { Costume } from '@server/generator/characters/costumes'
import { plainFace } from '@server/generator/characters/face'
import { featuresOf } from '@server/generator/characters/fitted'
import { growthOf } from '@server/generator/characters/growth'
import { type HairStyle, type Person, someone } from '@server/generator/characters/person'
import { impressionOf } from '@server/generator/faces/impression'
import { place } from '@server/generator/faces/landmarks'
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { pick, randomFrom, seedOf } from '@server/generator/pixels/random'
import { clamp } from '@server/generator/pixels/values'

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
  const growth = growthOf(study, face, male > 0.2 && age > 17)
  // A full beard settles what the face alone leaves open.
  const man = male > 0.5 || growth.beard === 'full'
  const strong = man ? 0.9 : 0.06
  const plain = someone(seed, { age: Math.round(age), strong })
  const skin = await skinTone(study, parts, growth.hairColour, contentFolder)
  const hair = hairTone(untinted(growth.hairColour, parts.skinColour), growth.greyBeard ? Math.max(age, 66) : age)
  const dark = brightness(skin) < 0.42
  return {
    ...plain,
    shape: { ...plainFace, age: Math.round(clamp(age, 4, 90)), strong, own: featuresOf(face.landmarks) },
    skin: hexOf(skin),
    eyes: eyeTone(study, face, parts.skinColour),
    hair: { style: man && growth.bald ? 'bald' : styleOf(study, face, parts.hair, man, dark, growth.curly), ...hair },
    brows: man ? 1.05 : 0.75,
    freckles: 0,
    stubble: man && growth.stubble ? 0.7 : 0,
    beard: man ? growth.beard : null,
    makeup:
      man || age < 16
        ? null
        : { lips: '#b84a50', lipStrength: 0.4, lids: '#6a4a48', lidStrength: 0.25, blush: 0.4, liner: 0.6 },
    outfit: pick(
      randomFrom(seed),
      man ? (['sweater', 'tee', 'hoodie', 'shirt'] as const) : (['tee', 'sweater', 'blouse', 'turtleneck'] as const),
    ),
    costume: costume ?? null,
    clothes: clothes ?? clothesTones(study, parts.clothes) ?? plain.clothes,
    glasses: wearsGlasses(study, face) ? { shape: 'square', colour: '#1d1a1c' } : null,
    earrings: null,
    headwear: growth.cap && !costume ? { kind: 'beanie', colours: [hexOf(growth.cap), '#f3ede2'] } : null,
    mimic: { smile: 0.3, open: 0, blink: 0, brow: 0.15, look: [0, 0] },
    turn: { yaw: -8, pitch: 1, roll: -2 },
  }
}

/** A frame is a thin dark line below each eye and over the nose. */
export function wearsGlasses({ light, picture }: Pick<Study, 'light' | 'picture'>, face: FaceStudy): boolean {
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

/** Which of the app's hair styles comes nearest: by how far the hair hangs beside the face and how wide it stands. */
function styleOf(
  { picture }: Study,
  face: FaceStudy,
  hair: Values,
  male: boolean,
  dark: boolean,
  curly: boolean,
): HairStyle {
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
  const above = (down: number) => [-0.1, 0, 0.1].some((right) => at(right, down) > 0.4)
  const high = above(-1.5)
  const fringe = [-0.15, -0.05, 0.05, 0.15].filter((right) => at(right, -1.08) > 0.5).length > 1
  if (male) {
    // Beards and dark collars can look like hair too, but nothing else hangs from the ear down to the neck.
    const falls = (side: number) =>
      [0.58, 0.66].some((right) => [-0.7, -0.5, -0.3, -0.1].every((down) => at(right * side, down) > 0.5))
    if (falls(-1) && falls(1)) return 'mane'
    if (curly && wide > 1.5) return dark ? 'afro' : 'curls'
    if (!high && length < -1) return 'shaved'
    if (dark) return 'fade'
    return fringe ? 'pixie' : above(-1.72) ? 'quiff' : high ? 'side' : 'crop'
  }
  if (length > -0.38) {
    // Masks lose long hair on the shoulders; only a clean edge on both sides means that it ends there.
    if (hangs.every((end) => end > -0.15 && end < 0.1)) return 'bob'
    if (fringe) return 'fringe'
    return wide > 1.75 ? 'curly' : wide > 1.45 ? 'wavy' : 'long'
  }
  if (high && wide > 1.2) return 'set'
  return fringe ? 'pixie' : above(-1.72) ? 'bun' : 'knot'
}
