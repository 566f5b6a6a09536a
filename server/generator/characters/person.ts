import type { Outfit } from '@server/generator/characters/clothes'
import type { Costume } from '@server/generator/characters/costumes'
import type { clouds, cuts } from '@server/generator/characters/cuts'
import type { BeardShape, GlassesShape, Headwear } from '@server/generator/characters/extras'
import { calm, type FaceShape, type Mimic } from '@server/generator/characters/face'
import type { HatForm } from '@server/generator/characters/hats'
import type { FacePaint } from '@server/generator/characters/skin'
import { pick, type Random, randomFrom } from '@server/generator/pixels/random'
import type { Turn } from '@server/generator/render/vector'
import { mix } from '@/platform/numbers'

export type HairStyle = keyof typeof cuts | keyof typeof clouds | 'shaved' | 'bald'

/** Everything that makes a drawn person; colours as in a style sheet. */
export interface Person {
  seed: number
  shape: FaceShape
  skin: string
  eyes: string
  teeth: string
  hair: { style: HairStyle; dark: string; light: string; grey: number }
  brows: number
  freckles: number
  stubble: number
  beard: BeardShape | null
  makeup: { lips: string; lipStrength: number; lids: string; lidStrength: number; blush: number; liner: number } | null
  outfit: Outfit
  /** Worn instead of the outfit. */
  costume: Costume | null
  clothes: readonly [main: string, second: string]
  /** Painted on the face, on the skin's map of 1000 by 1000. */
  paint: FacePaint | null
  /** `size` is half that of a lens and `thick` that of the rim, where they are no usual ones. */
  glasses: { shape: GlassesShape; colour: string; size?: readonly [wide: number, tall: number]; thick?: number } | null
  earrings: { kind: 'stud' | 'hoop' | 'drop'; colour: string } | null
  /** `form` is that of a hat. */
  headwear: { kind: Headwear; colours: readonly [string, string]; form?: HatForm } | null
  mimic: Mimic
  turn: Turn
}

const skins = [
  '#f0c9b0',
  '#eabb9a',
  '#e6b08c',
  '#d89c74',
  '#c4845a',
  '#a86a44',
  '#8a5233',
  '#6b3d27',
  '#4f2c1e',
] as const
export const hairs = {
  black: ['#0d0a0b', '#2c2523'],
  espresso: ['#1a0f0b', '#4a2c1c'],
  brown: ['#2e190e', '#7a4a2a'],
  chestnut: ['#3d1b0d', '#93502a'],
  ginger: ['#6b2409', '#d8722f'],
  blond: ['#7d5423', '#e6c17c'],
  sand: ['#5c4326', '#b9945f'],
  pink: ['#8a2458', '#f08cb4'],
  blue: ['#14316b', '#4f8fe0'],
  white: ['#8b8b90', '#e8e8ec'],
} as const
type HairName = keyof typeof hairs

/** Changes to a person, also deep in its parts. */
export type Changes = {
  [K in keyof Person]?: Person[K] extends FaceShape | Mimic | Turn ? Partial<Person[K]> : Person[K]
}

export function changed(person: Person, changes: Changes): Person {
  return {
    ...person,
    ...changes,
    shape: { ...person.shape, ...changes.shape },
    mimic: { ...person.mimic, ...changes.mimic },
    turn: { ...person.turn, ...changes.turn },
  }
}

const softStyles = ['long', 'wavy', 'curly', 'bob', 'fringe', 'pixie', 'bun', 'knot', 'tail'] as const
const strongStyles = ['crop', 'side', 'quiff', 'swept', 'shaved'] as const
const denseStyles = ['afro', 'puff', 'fade', 'curly', 'shaved'] as const

const bright = [
  '#e4573d',
  '#f2b134',
  '#2f8f83',
  '#3e6fb0',
  '#8d5bb5',
  '#d94f7c',
  '#f3ede2',
  '#24324a',
  '#5d8f4e',
  '#e98a4b',
  '#b9d3e6',
  '#3a3338',
] as const

/** A person as the seed has it: every age, skin and hair, put together so that it fits. */
export function someone(
  seed: number,
  wishes: { age?: number; strong?: number; skin?: number; hair?: HairName } = {},
): Person {
  const random = randomFrom(seed * 7919 + 13)
  const spread = () => (random() + random() + random()) * 0.667 - 1
  const age = wishes.age ?? pick(random, [7, 19, 24, 27, 31, 35, 42, 52, 64, 74])
  const strong = wishes.strong ?? (random() < 0.5 ? random() * 0.2 : 0.7 + random() * 0.3)
  const tone = wishes.skin ?? Math.floor(random() * skins.length)
  const male = strong > 0.5
  const child = age < 14
  const dense = tone >= 5 && random() < 0.7
  const style: HairStyle = pick(
    random,
    dense
      ? male
        ? denseStyles.filter((one) => one !== 'curly')
        : denseStyles.slice(0, 4)
      : male
        ? strongStyles
        : softStyles,
  )
  const name: HairName =
    wishes.hair ??
    (tone >= 4
      ? pick(random, ['black', 'espresso', 'black'])
      : pick(random, ['black', 'espresso', 'brown', 'chestnut', 'ginger', 'blond', 'sand']))
  const grey = age > 45 ? Math.min(1, (age - 45) / 25 + random() * 0.2) : 0
  const [main, second] = [pick(random, bright), pick(random, bright)]
  return {
    seed,
    shape: {
      ...{ age, strong: child ? 0.1 : strong, jaw: spread(), chin: spread(), length: spread(), cheeks: spread() },
      ...{
        nose: spread() + (tone > 5 ? 0.5 : 0),
        noseLength: spread(),
        lips: spread() + (tone > 5 ? 0.7 : 0.1),
        eyes: spread() * 0.8,
        tilt: spread(),
        brows: spread(),
        bridge: spread() * 0.6 - (tone > 5 ? 0.5 : 0),
        lids: 0,
        apart: spread(),
      },
    },
    skin: skins[tone]!,
    eyes:
      tone > 3 || random() < 0.4
        ? pick(random, ['#5a3520', '#3f2416', '#6e4526'])
        : pick(random, ['#4f7fa8', '#5d8a62', '#7a6a3c', '#6a8aa0']),
    teeth: '#f3ebdf',
    hair: { style: child && style === 'shaved' ? 'crop' : style, dark: hairs[name][0], light: hairs[name][1], grey },
    brows: male ? mix(0.95, 1.3, random()) : mix(0.6, 0.95, random()),
    freckles: tone < 3 && random() < 0.35 ? random() : 0,
    stubble: male && !child && random() < 0.4 ? random() : 0,
    beard:
      male && age > 24 && random() < 0.42
        ? pick(random, ['short', 'full', 'short', 'goatee', 'moustache'] as const)
        : null,
    makeup:
      male || age < 18
        ? null
        : {
            lips: pick(random, ['#b23a48', '#c4525a', '#a3324a', '#d0664f']),
            lipStrength: 0.2 + random() * 0.5,
            lids: pick(random, ['#8a5548', '#6f4a62', '#9a6a4a']),
            lidStrength: random() * 0.35,
            blush: random() * 0.8,
            liner: 0.25 + random() * 0.5,
          },
    outfit: outfitFor(random, male, child),
    costume: null,
    paint: null,
    clothes: [main, second === main ? '#f3ede2' : second],
    glasses:
      random() < (age > 55 ? 0.5 : 0.18)
        ? {
            shape: pick(random, ['round', 'square', 'cat'] as const),
            colour: pick(random, ['#1d1a1c', '#5a2d1a', '#a3322e', '#c79a4b']),
          }
        : null,
    earrings:
      !male && !child && random() < 0.5
        ? {
            kind: pick(random, ['stud', 'hoop', 'drop'] as const),
            colour: pick(random, ['#e8b84a', '#f2f2f2', '#d05a4a']),
          }
        : null,
    headwear: null,
    mimic: { ...calm, smile: 0.45 + random() * 0.5, brow: random() * 0.4 },
    turn: { yaw: (random() < 0.5 ? -1 : 1) * (4 + random() * 16), pitch: -2 + random() * 6, roll: spread() * 5 },
  }
}

function outfitFor(random: Random, male: boolean, child: boolean): Outfit {
  if (child) return pick(random, ['tee', 'stripes', 'hoodie', 'dungarees', 'sweater'] as const)
  return male
    ? pick(random, ['tee', 'shirt', 'blazer', 'hoodie', 'turtleneck', 'sweater', 'denim', 'suit'] as const)
    : pick(random, [
        'blouse',
        'stripes',
        'turtleneck',
        'blazer',
        'straps',
        'sweater',
        'polka',
        'cardigan',
        'shirt',
      ] as const)
}
