import { mix } from '@/platform/numbers'

/** How far red and blue stand off the brightness, in hundredths, at six steps from black to white. */
export interface Tint {
  red: readonly number[]
  blue: readonly number[]
}

/** Measured on photographs: skins of all tones lie on one line. */
export const skin: Tint = { red: [1, 8, 14.5, 15.5, 12, 4], blue: [-1, -6.5, -12, -14, -11.5, -4] }

export const tints = {
  cheeks: { red: [1, 9, 15.5, 17, 13.5, 4.5], blue: [-1, -6.5, -11.5, -13, -11, -4] },
  lips: { red: [2, 12, 19, 20, 15, 4], blue: [-1, -5.5, -9.5, -11.5, -9.5, -3] },
  brownEyes: { red: [2, 9, 13, 10, 2, 0], blue: [-2, -10, -17, -12, -2, 0] },
  blueEyes: { red: [0, -5, -8, -6, -1, 0], blue: [0, 4, 8, 7, 1, 0] },
  room: { red: [0, 2, 3, 3, 2, 0], blue: [0, -3, -5, -5, -3, 0] },
} satisfies Record<string, Tint>

export const sand: Tint = { red: [0, 3, 5, 4, 1, 0], blue: [0, -5, -9, -7, -2, -1] }

/** Cloth of quiet colours: denim, sand, petrol and moss. Shirts stay white, and black stays black. */
export const cloths: readonly Tint[] = [
  { red: [0, -3, -6, -5, -1, 0], blue: [1, 6, 9, 7, 1, 0] },
  sand,
  { red: [0, -5, -8, -6, -1, 0], blue: [0, 2, 3, 3, 0, 0] },
  { red: [0, -1, -1, 0, 0, 0], blue: [0, -5, -8, -6, -2, -1] },
]

/** From black over brown and fair to white, by how bright hair is. */
const hairs: readonly (Tint & { light: number })[] = [
  { light: 0.07, red: [0, 2, 3, 3, 2, 0], blue: [0, -1.5, -2, -2, -1, 0] },
  { light: 0.22, red: [1, 7, 10, 10, 7, 2], blue: [-1, -6.5, -10, -11, -8, -2] },
  { light: 0.42, red: [1, 7, 12, 13, 10, 3], blue: [-1, -7, -14, -17, -14, -5] },
  { light: 0.54, red: [1, 6, 10, 11, 8, 2], blue: [-1, -6, -12, -15, -12, -4] },
  { light: 0.68, red: [0, 1, 1, 0.5, 0, 0], blue: [0, -1, -1, 0, 0.5, 0] },
]

/** Between the two kinds that are nearest in brightness; in bad light the face tells how bright hair really is. */
export function hairTint(hair: number, face: number): Tint {
  const bright = Math.min(hair * 1.1, (hair / face) * 0.65)
  const above = hairs.findIndex(({ light }) => light > bright)
  if (above === 0) return hairs[0]!
  if (above < 0) return hairs.at(-1)!
  const [darker, lighter] = [hairs[above - 1]!, hairs[above]!]
  const share = (bright - darker.light) / (lighter.light - darker.light)
  const between = (name: 'red' | 'blue') => darker[name].map((value, step) => mix(value, lighter[name][step]!, share))
  return { red: between('red'), blue: between('blue') }
}
