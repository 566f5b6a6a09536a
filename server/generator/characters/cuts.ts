import type { Cloud, Combed, HairCut } from '@server/generator/characters/hair'
import type { Root } from '@server/generator/characters/strands'
import { unit, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

const back = ({ side }: Root): Vec => unit([side * 0.35, 0.3, -1])
/** 1 on top of the head, 0 on its short sides and at the back. */
const top = ({ up, front }: Root) => smoothStep(up + 0.12 * Math.max(0, front), 0.34, 0.64)
const cloudTop = (high: number) => smoothStep(high, 0.12, 0.45)
/** Short sides lie down and a little to the back. */
const sides = ({ side, front }: Root): Vec => {
  // At the forehead they turn away from the face.
  const ahead = smoothStep(front, 0.3, 0.7)
  return unit([side * 0.3 + Math.sign(side) * ahead * 1.2, -1 + ahead * 0.8, -0.35])
}
/** The sides lie down, the top is combed `way`; `part` keeps one side of it down too. */
const over =
  (way: (root: Root) => Vec, part = -2) =>
  (root: Root) => {
    const share = top(root) * (root.side > part + (root.chance - 0.5) * 0.03 ? 1 : 0)
    const [one, other] = [sides(root), way(root)]
    return unit([mix(one[0], other[0], share), mix(one[1], other[1], share), mix(one[2], other[2], share)])
  }

const tied = {
  ...{ strands: 1500, width: 0.9, lift: 0.3 },
  form: (tie: Vec): Combed => ({ fall: 0.5, cling: 0.25, length: () => 34, way: back, tie }),
}

export const cuts = {
  long: {
    ...{ strands: 2300, width: 0.85, lift: 1 },
    form: { part: 0.04, tips: [-21, -24], volume: 0.9, rise: 0.5, wave: { size: 0.35, every: 13 }, locks: 0.35 },
  },
  wavy: {
    ...{ strands: 2300, width: 0.8, lift: 1.5 },
    form: { part: -0.3, tips: [-19, -21], volume: 2, rise: 0.8, wave: { size: 0.95, every: 7.5 }, locks: 0.55 },
  },
  curly: {
    ...{ strands: 2600, width: 0.5, lift: 2.2 },
    form: { part: 0.2, tips: [-12, -14], volume: 2.8, rise: 1.1, wave: { size: 0.6, every: 3.3 }, locks: 0.9 },
  },
  bob: {
    ...{ strands: 2100, width: 0.8, lift: 1.2 },
    form: { part: 0.3, tips: [-8.6, -7.6], volume: 1, rise: 0.7, tuck: 1.6, locks: 0.25 },
  },
  mane: {
    ...{ strands: 2100, width: 0.7, lift: 1 },
    form: { part: 0.05, tips: [-8, -11], volume: 0.8, rise: 0.5, wave: { size: 0.5, every: 7 }, locks: 0.6 },
  },
  set: {
    ...{ strands: 2000, width: 0.7, lift: 1.9 },
    form: {
      part: -0.35,
      tips: [0.6, -2.6],
      volume: 0.8,
      rise: 1.2,
      tuck: 1.4,
      wave: { size: 0.5, every: 6 },
      locks: 0.6,
    },
  },
  fringe: {
    ...{ strands: 2300, width: 0.8, lift: 0.9 },
    form: { part: 0, tips: [-15, -18], volume: 0.6, fringe: 6.2, rise: 0.2, locks: 0.25 },
  },
  crop: {
    ...{ strands: 6000, width: 0.3, lift: 0.5 },
    form: {
      ...{ fall: 0.1, cling: 0.6, stand: 0.45, fringe: 0.4 },
      way: over(({ side }) => unit([side * 0.3 + 0.15, -0.1, 0.9])),
      length: (root) => 0.9 + top(root) * 2 + root.chance * 0.6,
    },
  },
  side: {
    ...{ strands: 5200, width: 0.36, lift: 1 },
    form: {
      ...{ fall: 0.06, cling: 0.45, stand: 0.5 },
      way: over(({ side, front }) => unit([1, 0.1 + (side < 0 ? 0.3 : -0.2), -0.25 + front * 0.15]), -0.5),
      length: (root) => 0.9 + top(root) * 5.2 + root.chance * 0.8,
    },
  },
  quiff: {
    ...{ strands: 5200, width: 0.36, lift: 1.3 },
    form: {
      ...{ fall: 0, cling: 0.25, stand: 0.6 },
      way: over(({ side, front }) => unit([side * 0.3 + 0.2, 0.2 + front * 0.45, -0.7])),
      length: (root) => 0.8 + top(root) * (3 + smoothStep(root.front, 0, 0.7) * 2) + root.chance * 0.7,
    },
  },
  swept: {
    ...{ strands: 4200, width: 0.42, lift: 0.9 },
    form: {
      ...{ fall: 0.2, cling: 0.6, stand: 0.35, way: over(back) },
      length: (root) => 1.2 + top(root) * 7 + root.chance * 1.2,
    },
  },
  pixie: {
    ...{ strands: 4600, width: 0.4, lift: 0.9 },
    form: {
      ...{ fall: 0.25, cling: 0.55, stand: 0.45, fringe: 1.4 },
      way: ({ side, front, up }) => unit([-0.9 * up + side * (1 - up), -0.5 * (1 - up), 0.1 + front * 0.35]),
      length: (root) => 2.4 + top(root) * 4 + root.chance,
    },
  },
  curls: {
    ...{ strands: 3600, width: 0.4, lift: 1.6, curl: { size: 0.45, every: 2.8 } },
    form: {
      ...{ fall: 0.1, cling: 0.3, stand: 0.9 },
      way: over(({ side, front, out }) => unit([side * 0.5 + 0.2, out[1] * 0.4, front * 0.5 + 0.1])),
      length: (root) => 1 + top(root) * 4 + root.chance,
    },
  },
  bun: { ...tied, form: tied.form([0, 12.6, -10.5]) },
  knot: { ...tied, form: tied.form([0, 3, -14.4]) },
  tail: { ...tied, form: tied.form([0, 8, -14.6]) },
} satisfies Record<string, HairCut>

export const clouds = {
  afro: { high: ({ high }) => 4.6 + high * 0.8, curls: 1.25 },
  puff: { high: ({ high }) => 1.6 + cloudTop(high) * 1.8, curls: 1.5 },
  fade: { high: ({ high }) => 0.1 + smoothStep(high, 0.25, 0.7) * 0.9, curls: 0.7 },
} satisfies Record<string, Cloud>
