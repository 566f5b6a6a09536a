/*
 * Settles how clothes are cut and offers the means to colour and model them. A table holds the
 * usual cut of an outfit, and what a photo shows is laid over it; a pattern becomes a function
 * from a place to a colour. The painting helpers change a spot in place: `paint` replaces its
 * colour, while seams and stitches work on the colour already there and so have to come after it.
 * The workbench gathers meshes for builders such as legsOf.
 */
import type { Outfit } from '@server/generator/characters/clothes'
import { hash } from '@server/generator/characters/hash'
import type { Pattern } from '@server/generator/characters/worn'
import type { Dress } from '@server/generator/figures/dress'
import { type Clay, modelled } from '@server/generator/render/clay'
import { blend, hex, type Light } from '@server/generator/render/colour'
import type { Mesh, Spot, Surface } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { smoothStep } from '@/platform/numbers'

type Neck = 'crew' | 'vee' | 'scoop' | 'collar' | 'roll' | 'hood'

export interface Cut {
  neck: Neck
  /** How far down the arm it reaches: 0 leaves it bare. */
  sleeves: number
  buttons?: boolean
  /** Worn open over the rest. */
  over?: 'lapels' | 'collar' | 'plain'
  skirt?: boolean
}

/**
 * Sleeves are counted as sleevesTo counts them, with the elbow at 0.52: 0.46 ends just above it
 * and 0.95 shortly before the wrist.
 */
const cuts: Record<Outfit, Cut> = {
  tee: { neck: 'crew', sleeves: 0.46 },
  stripes: { neck: 'crew', sleeves: 0.95 },
  sweater: { neck: 'crew', sleeves: 0.95 },
  turtleneck: { neck: 'roll', sleeves: 0.95 },
  hoodie: { neck: 'hood', sleeves: 0.95 },
  shirt: { neck: 'collar', sleeves: 0.95, buttons: true },
  blouse: { neck: 'vee', sleeves: 0.95 },
  polka: { neck: 'scoop', sleeves: 0.4, skirt: true },
  straps: { neck: 'scoop', sleeves: 0, skirt: true },
  dungarees: { neck: 'crew', sleeves: 0.46 },
  cardigan: { neck: 'crew', sleeves: 0.95, over: 'plain' },
  denim: { neck: 'crew', sleeves: 0.95, over: 'collar' },
  blazer: { neck: 'collar', sleeves: 0.95, over: 'lapels' },
  suit: { neck: 'collar', sleeves: 0.95, over: 'lapels' },
}

/** What the person wears, as far as a photo shows how it is cut. */
export function cutOf({ outfit, worn, below }: Dress): Cut {
  // Later entries win, and a condition that fails spreads nothing. If `worn` shows bare arms but
  // `below` has long sleeves, 0.46 is set first and 0.95 replaces it. Sleeves of 0 stop both
  // conditions, so such a cut stays bare.
  return {
    ...cuts[outfit],
    ...(worn?.neck === 'pointed' && cuts[outfit].neck === 'crew' && { neck: 'vee' }),
    ...(worn && worn.arms !== 'covered' && cuts[outfit].sleeves && { sleeves: 0.46 }),
    ...(below && cuts[outfit].sleeves && { sleeves: below.hasLongSleeves ? 0.95 : 0.46 }),
    ...(below && !below.isShort && { skirt: false }),
  }
}

/** The colour at a place that is measured in stripes. */
export function wovenIn({ colours, run }: Pattern): (across: number, down: number) => Light {
  // Needs at least two colours: the first is the ground, the second is used unchecked, and the
  // flowers take a remainder by `tones.length - 1`, which must not be 0.
  const tones = colours.map(hex)
  const narrow = tones.length > 2 ? 1.7 : 1
  const [main, second] = tones as [Light, Light]
  if (run === 'scattered') {
    // Small flowers, each a little beside its place.
    return (across, down) => {
      const [x, y] = [across * 1.25 + 40, down * 1.9 + 40]
      const [column, row] = [Math.floor(x), Math.floor(y)]
      // Drawn from the cell and not from the spot, so that the spots of one cell agree on where
      // its flower lies and how it is turned.
      const chance = hash(column * 7.3 + row * 31.7)
      const [dx, dy] = [x - column - 0.3 - 0.4 * chance, y - row - 0.3 - 0.4 * hash(chance * 97)]
      const away = Math.hypot(dx, dy)
      // The edge swings five times around the middle, between 0.16 and 0.34 of a cell.
      const petals = 0.25 + 0.09 * Math.cos(5 * Math.atan2(dy, dx) + chance * 9)
      return away < petals ? tones[1 + ((column + row) % (tones.length - 1))]! : main
    }
  }
  if (run !== 'both') {
    // Adding 60 keeps the number from falling below 0 for places down to −60; a negative remainder
    // would be no index.
    return (across, down) => tones[Math.floor(run === 'down' ? (across + 60) * narrow : down + 60) % tones.length]!
  }
  const half = blend(main, second, 0.5)
  return (across, down) => {
    // Checks: at across 0.5 and down 1.5 the floors are 60 and 61, so one of the two is odd and
    // the spot gets the half tone.
    const [one, other] = [Math.floor(across + 60) % 2, Math.floor(down + 60) % 2]
    return one && other ? second : one || other ? half : main
  }
}

export const paint = (spot: Spot, colour: Light) => {
  ;[spot.red, spot.green, spot.blue] = colour
}
export const darken = (spot: Spot, by: number) => {
  spot.red *= by
  spot.green *= by
  spot.blue *= by
}

/** A soft groove where a distance is 0, as a seam draws it in. */
export const seam = (spot: Spot, away: number, wide = 0.07, deep = 0.45) =>
  darken(spot, 1 - deep * smoothStep(Math.abs(away), wide, wide * 0.3))

/** A row of light thread where a distance is 0; `along` counts its stitches. */
export function stitched(spot: Spot, away: number, along: number): void {
  // With bounds from high to low, smoothStep gives 1 close to the line and 0 beyond it. A stitch
  // with its gap takes 1 / 2.6 ≈ 0.38. The remainder of a negative `along` is negative, so 1 is
  // added to carry the rhythm on across 0.
  const thread =
    smoothStep(Math.abs(away), 0.07, 0.04) *
    smoothStep(Math.abs(((along * 2.6) % 1) + (along < 0 ? 1 : 0) - 0.5), 0.4, 0.3)
  if (thread > 0) paint(spot, blend([spot.red, spot.green, spot.blue], [0.62, 0.36, 0.13], 0.8 * thread))
}

export type Corners = readonly [low: Vec, high: Vec]

/** Collects what is modelled piece by piece. */
export function workbench() {
  const meshes: Mesh[] = []
  // The form is modelled at once and between these corners, so they have to leave room for it. A
  // smaller cell shows finer detail and costs more work.
  const add = (clay: Clay, [low, high]: Corners, surface: Surface, cell = 0.16): void => {
    meshes.push(modelled(clay, low, high, cell, surface))
  }
  return { meshes, add }
}
