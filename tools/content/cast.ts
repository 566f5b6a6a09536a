/*
 * Builds a fixed set of named people and hands them out with optional changes. `member` starts
 * from a person made by a numeric seed, then lays the hair, the cleared extras and the person's
 * own settings over it, in that order. `cast` runs it for each name when the module loads, and
 * `as` later puts a caller's changes on top of the stored person. `Name` comes from the keys of
 * `cast`, so a new entry there is at once a valid argument for `as`.
 */
import { type Changes, changed, type HairName, hairs, type Person, someone } from './people/person'

/**
 * Whatever `someone` decides from the seed stays unless a later layer replaces it, so another seed
 * can alter features that no argument here mentions.
 */
const member = (
  seed: number,
  strong: number,
  age: number,
  skin: number,
  hair: HairName,
  style: Person['hair']['style'],
  changes: Changes,
): Person => {
  const person = someone(seed, { age, strong, skin, hair })
  // Later keys win. Kofi's beard is first cleared to null and then set to 'short' by his changes,
  // while a person who names no beard stays without one. Makeup is not among the cleared keys,
  // which is why sam passes null for it.
  return changed(person, {
    hair: { ...person.hair, style, dark: hairs[hair][0], light: hairs[hair][1] },
    ...{ beard: null, stubble: 0, glasses: null, earrings: null },
    ...changes,
  })
}

/**
 * One object is passed for several people, so it must not be mutated. Variants spread it first:
 * yuki gets liner 0.8 in place of 0.5 and keeps the other values.
 */
const soft = { lips: '#b84a50', lipStrength: 0.45, lids: '#8a5a48', lidStrength: 0.22, blush: 0.45, liner: 0.5 }
const gold = '#e8b84a'

/** People who come back all over the app. */
export const cast = {
  maya: member(8, 0.1, 27, 4, 'espresso', 'curly', {
    outfit: 'tee',
    clothes: ['#f2b134', '#f3ede2'],
    makeup: soft,
    earrings: { kind: 'hoop', colour: gold },
  }),
  lena: member(31, 0.05, 26, 0, 'ginger', 'wavy', {
    outfit: 'cardigan',
    clothes: ['#2f8f83', '#f3ede2'],
    makeup: soft,
    freckles: 0.8,
    eyes: '#5d8a62',
  }),
  kofi: member(12, 0.9, 31, 7, 'black', 'fade', {
    outfit: 'turtleneck',
    clothes: ['#e4573d', '#f3ede2'],
    beard: 'short',
  }),
  ines: member(5, 0.08, 33, 3, 'brown', 'long', {
    outfit: 'blouse',
    clothes: ['#3e6fb0', '#f3ede2'],
    makeup: soft,
    earrings: { kind: 'drop', colour: '#f2f2f2' },
  }),
  tom: member(19, 0.85, 29, 1, 'chestnut', 'side', {
    outfit: 'denim',
    clothes: ['#3f6596', '#f3ede2'],
    stubble: 0.7,
    eyes: '#4f7fa8',
  }),
  yuki: member(27, 0.05, 24, 1, 'black', 'fringe', {
    outfit: 'stripes',
    clothes: ['#f3ede2', '#24324a'],
    makeup: { ...soft, liner: 0.8 },
    eyes: '#3f2416',
  }),
  omar: member(44, 0.95, 38, 3, 'black', 'swept', { outfit: 'blazer', clothes: ['#24324a', '#b9d3e6'], beard: 'full' }),
  ada: member(16, 0.1, 29, 7, 'black', 'afro', {
    outfit: 'polka',
    clothes: ['#d94f7c', '#f7e6d8'],
    makeup: { ...soft, lips: '#a3283c', lipStrength: 0.7 },
    earrings: { kind: 'hoop', colour: gold },
  }),
  rosa: member(9, 0.1, 70, 2, 'espresso', 'bun', {
    outfit: 'cardigan',
    clothes: ['#8d5bb5', '#f3ede2'],
    glasses: { shape: 'round', colour: '#a3322e' },
    earrings: { kind: 'stud', colour: '#f2f2f2' },
  }),
  emil: member(11, 0.9, 74, 1, 'brown', 'side', {
    outfit: 'sweater',
    clothes: ['#2f6f5e', '#f3ede2'],
    beard: 'full',
    glasses: { shape: 'round', colour: '#1d1a1c' },
  }),
  nia: member(7, 0.1, 7, 6, 'black', 'puff', { outfit: 'dungarees', clothes: ['#3e6fb0', '#f2b134'] }),
  leo: member(10, 0.2, 8, 0, 'sand', 'pixie', {
    outfit: 'stripes',
    clothes: ['#e4573d', '#f3ede2'],
    freckles: 0.7,
    eyes: '#4f7fa8',
  }),
  zara: member(22, 0.08, 30, 3, 'black', 'bald', {
    eyes: '#5a3520',
    outfit: 'blouse',
    clothes: ['#24324a', '#f3ede2'],
    makeup: soft,
    headwear: { kind: 'headscarf', colours: ['#c78a8f', '#f3ede2'] },
  }),
  sam: member(36, 0.3, 23, 2, 'pink', 'pixie', {
    outfit: 'hoodie',
    clothes: ['#6f5bd0', '#f3ede2'],
    makeup: null,
    glasses: { shape: 'round', colour: '#1d1a1c' },
  }),
  priya: member(14, 0.06, 28, 5, 'black', 'long', {
    outfit: 'turtleneck',
    clothes: ['#2f8f83', '#f3ede2'],
    makeup: { ...soft, lips: '#a3324a' },
    earrings: { kind: 'drop', colour: gold },
  }),
  raj: member(33, 0.92, 44, 4, 'black', 'bald', {
    ...{ outfit: 'shirt', clothes: ['#e8e2d4', '#f3ede2'], beard: 'full' },
    headwear: { kind: 'turban', colours: ['#c8622f', '#f3ede2'] },
    mimic: { smile: 0.5 },
  }),
  viktor: member(3, 0.8, 34, 0, 'blond', 'quiff', {
    outfit: 'shirt',
    clothes: ['#7fb0c8', '#f3ede2'],
    beard: 'short',
    eyes: '#6a8aa0',
  }),
  mei: member(52, 0.05, 41, 1, 'black', 'bob', {
    outfit: 'blazer',
    clothes: ['#e98a4b', '#f3ede2'],
    makeup: soft,
    earrings: { kind: 'stud', colour: gold },
  }),
  dario: member(57, 0.75, 22, 2, 'espresso', 'curly', { outfit: 'tee', clothes: ['#5d8f4e', '#f3ede2'], stubble: 0.3 }),
} satisfies Record<string, Person>
/**
 * Works because `cast` uses `satisfies`: an annotation as Record<string, Person> would widen this
 * type to string, and misspelt names would compile.
 */
export type Name = keyof typeof cast

/** One of them, changed for the occasion. */
export const as = (name: Name, changes: Changes = {}): Person => changed(cast[name], changes)
