/*
 * Describes hair cuts and curl clouds as numbers and small functions that hair.ts calls per root.
 * A comb function gives the unit direction, in head space, in which a strand sets out; grown adds
 * part of the outward direction, then bends the strand by fall or towards a tie. A length function
 * gives centimetres, with chance making neighbours uneven.
 */
import { mix, smooth, unit, type Vec } from '../render/vector'
import type { Cloud, HairCut, Root } from './hair'

/** From a parting at `line` over the head to both sides; behind the crown simply down. */
const parted =
  (line: number, back = 0.3) =>
  ({ side, front, out }: Root): Vec => {
    // 0 at the back and 1 from front 0.25 on, so strands turn gradually from hanging to combed
    // sideways.
    const ahead = smooth(-0.15, 0.25, front)
    return unit([mix(out[0], side > line ? 1 : -1, ahead), mix(-0.5, 0.12, ahead), mix(-0.6, -back, ahead)])
  }

/** From a low parting to one side over the whole head. */
const sideways =
  (to: number) =>
  ({ side, front, high }: Root): Vec =>
    side * to < -0.42
      ? unit([-to * 0.7, -0.6, 0.1 + front * 0.2])
      : unit([to * (0.9 * high + 0.1) + side * (1 - high), -0.55 * (1 - high), 0.15 + front * 0.3])

const back = ({ side }: Root): Vec => unit([side * 0.35, 0.3, -1])
const forward = ({ side, out }: Root): Vec => unit([side * 0.5, -0.4 + out[1] * 0.2, 0.9])
/**
 * 0 up to 0.12 and 1 from 0.45: hair stays short near the hairline and gains its length towards
 * the crown.
 */
const top = (high: number) => smooth(0.12, 0.45, high)

/**
 * A tie replaces the pull of fall, which here only sets the default cling, 0.5 * 0.5 = 0.25.
 */
const tied = {
  strands: 1100,
  width: 1.2,
  lift: 0.3,
  fall: 0.5,
  // An upper bound: grown stops a tied strand within 1.3 of its tie.
  length: () => 34,
  comb: back,
} satisfies Partial<HairCut>

export const cuts = {
  long: {
    ...{ strands: 1000, width: 1.5, lift: 0.8, fall: 0.75, comb: parted(0.02) },
    length: ({ high, chance }) => 30 + high * 8 + chance * 4,
  },
  wavy: {
    ...{ strands: 950, width: 1.6, lift: 1.2, fall: 0.7, comb: parted(-0.3), curl: { size: 0.7, every: 8 } },
    length: ({ high, chance }) => 25 + high * 8 + chance * 4,
  },
  curly: {
    ...{ strands: 1100, width: 1, lift: 2, fall: 0.62, comb: parted(0.2), curl: { size: 0.75, every: 3.4 } },
    length: ({ high, chance }) => 18 + high * 9 + chance * 4,
  },
  bob: {
    ...{ strands: 900, width: 1.5, lift: 1, fall: 0.8, comb: parted(0.25) },
    length: ({ high, front, chance }) => 10 + high * 9 + front * 2 + chance * 0.7,
  },
  fringe: {
    ...{ strands: 1000, width: 1.4, lift: 0.9, fall: 0.8, fringe: 5 },
    comb: (root) =>
      root.front > 0.45 && Math.abs(root.side) < 0.62 ? unit([root.side * 0.35, -0.1, 1]) : parted(0)(root),
    // Must use the same test as comb, or hair combed forward could get the long side length. At
    // high 0.2 the fringe is 6.4 and the rest 13.8 plus chance.
    length: ({ high, front, side, chance }) =>
      front > 0.45 && Math.abs(side) < 0.62 ? 5 + high * 7 : 12 + high * 9 + chance,
  },
  crop: {
    ...{ strands: 2200, width: 0.75, lift: 0.5, fall: 0.1, cling: 0.7, comb: forward },
    length: ({ high, front, chance }) => 1.2 + top(high) * 2.4 + smooth(0.3, 0.9, front) * 0.8 + chance * 0.8,
  },
  side: {
    ...{ strands: 1700, width: 0.95, lift: 0.8, fall: 0.12, cling: 0.6, comb: sideways(1) },
    length: ({ high, chance }) => 1.3 + top(high) * 6 + chance,
  },
  quiff: {
    ...{ strands: 1900, width: 0.85, lift: 1.3, fall: 0, cling: 0.3 },
    // The upward part goes from -0.6 at the hairline to 0.7 where top is 1 and front 0.5.
    comb: ({ side, front, high }) => unit([side * 0.5 + 0.12, -0.6 + top(high) * (1.1 + front * 0.4), -0.55]),
    length: ({ high, front, chance }) => 1 + top(high) * (3.4 + smooth(0, 0.7, front) * 2.6) + chance * 0.7,
  },
  swept: {
    ...{ strands: 1600, width: 1, lift: 0.7, fall: 0.35, cling: 0.5, comb: back },
    length: ({ high, chance }) => 4 + top(high) * 7 + chance * 1.4,
  },
  pixie: {
    ...{ strands: 1600, width: 0.95, lift: 0.8, fall: 0.3, cling: 0.6, comb: sideways(-1), fringe: 3.4 },
    length: ({ high, chance }) => 2.6 + top(high) * 6 + chance,
  },
  bun: { ...tied, tie: [0, 12.6, -10.5] },
  knot: { ...tied, tie: [0, 3, -14.4] },
  tail: { ...tied, tie: [0, 8, -14.6] },
} satisfies Record<string, HairCut>

/**
 * Larger curls give coarser bumps, since cloudMesh divides places by them.
 */
export const clouds = {
  afro: { high: ({ high }) => 4.6 + high * 0.8, curls: 1.25 },
  puff: { high: ({ high }) => 1.6 + top(high) * 1.8, curls: 1.5 },
  fade: { high: ({ high }) => 0.1 + smooth(0.25, 0.7, high) * 0.9, curls: 0.7 },
} satisfies Record<string, Cloud>
