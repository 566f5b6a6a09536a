/*
 * Describes each costume as solids with materials, measured in head widths from the chin.
 * `dressed` takes a body and a neck from `figure`, then its switch adds collars, capes and hats
 * and sorts the parts into those behind the head and those over it. Much of the tailoring is
 * paint: functions from a point to a colour draw openings, lapels and buttons on the one shared
 * body shape. Relief comes from functions of the same point, such as `folds`.
 */
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { smooth } from '@server/generator/pixels/values'
import type { Material, Part } from '@server/generator/solids/photograph'
import {
  ball,
  box,
  cone,
  drum,
  egg,
  joinedSolids,
  melted,
  mirrored,
  type Place,
  ring,
  rod,
  type Solid,
  tilted,
} from '@server/generator/solids/shapes'

/** Everything a person can be dressed in. Lengths are shares of the head's width, y is 0 at the chin and grows upwards. */
export type Costume =
  | 'shirt'
  | 'suit'
  | 'dress'
  | 'hoodie'
  | 'leather'
  | 'astronaut'
  | 'hero'
  | 'knight'
  | 'royal'
  | 'wizard'
  | 'kimono'
  | 'doctor'
  | 'chef'
  | 'sweater'
  | 'pirate'
  | 'santa'
  | 'cowboy'

/** What people expect of a costume when no colour is named. */
export const usualColours: Partial<Record<Costume, Colour>> = {
  suit: hex('#34507f'),
  hero: hex('#c22f2f'),
  royal: hex('#8f1f34'),
  wizard: hex('#3d3f9a'),
  astronaut: hex('#d8572f'),
  chef: hex('#c23a34'),
  kimono: hex('#c2415a'),
  leather: hex('#1d1b1c'),
  pirate: hex('#a33530'),
  santa: hex('#b3141f'),
  cowboy: hex('#4a6f94'),
}

/**
 * The two layers of a costume, kept apart because the head comes between them.
 */
interface Dressed {
  behind: Part[]
  /** Drawn over the head: hats, crowns, the rim of a helmet. */
  before: Part[]
}

/**
 * Colour as a function of the point on the solid, which lets one body carry seams, stripes and
 * openings without extra solids.
 */
type Paint = (x: number, y: number, z: number) => Colour

/**
 * One noise field serves folds, fur and the strewing of stars and flowers. Relief formulas
 * subtract 0.5 from it so that the surface swings both ways around the solid.
 */
const weave = noiseFrom(77)
/** Folds that fall from shoulders and sleeves. */
const folds =
  (depth: number) =>
  (x: number, y: number, z: number): number =>
    (weave(x * 2.6 + y * 0.7, y * 0.9 + z) - 0.5) * depth +
    (weave(x * 5 - y * 1.7 + 9, y * 2.1) - 0.5) * depth * 0.4 +
    (weave(x * 90, y * 90) - 0.5) * 0.0022

/**
 * Each case returns its own parts, and there is no default: a new member of `Costume` needs a case
 * here, or the function would end without a value. `colour` tints whatever the case chooses,
 * sometimes only a tie or a scarf, and `skin` shows wherever a paint leaves an opening.
 */
export function dressed(costume: Costume, colour: Colour, skin: Colour): Dressed {
  const { body, neck } = figure()
  // The bare neck goes into every costume except the astronaut and the knight, whose rings and
  // armour stand without it.
  const naked: Part = { solid: neck, material: { colour: skin, gloss: 0.12, glow: 0.3 } }
  // `more` is spread last, so a costume that passes its own `bumps` or `gloss` replaces the
  // default instead of adding to it.
  const cloth = (paint: Paint | Colour, more: Partial<Material> = {}): Part => ({
    solid: body,
    material: { colour: paint, gloss: 0.04, bumps: folds(0.05), ...more },
  })
  /** Skin inside a round neckline with a sewn edge. */
  const neckline =
    (paint: Paint, deep = 0.5, wide = 0.46): Paint =>
    (x, y, z) => {
      // An ellipse around y = -0.52, where `away` is 1 on its edge. With the default depth of 0.5,
      // the front at x = 0 is skin at y = -1.0 (0.96), hem at -1.05 (1.06) and cloth at -1.1
      // (1.16). Behind z = -0.2 the factor 0.9 lets the opening reach a little further.
      const away = Math.hypot(x / wide, (y + 0.52) / deep) * (z > -0.2 ? 1 : 0.9)
      if (away < 1) return skin
      const tone = paint(x, y, z)
      // A dark line up to 1.02 reads as the shadow of the edge, the paler band up to 1.12 as the
      // sewn hem.
      return away < 1.12 ? scaled(tone, away < 1.02 ? 0.55 : 0.86) : tone
    }
  // Wraps a fixed colour, since `neckline` calls its paint with a point.
  const plain =
    (tone: Colour): Paint =>
    () =>
      tone

  switch (costume) {
    case 'shirt':
      return { behind: [naked, cloth(neckline(plain(colour)))], before: [] }
    case 'dress':
      return {
        behind: [
          naked,
          cloth(
            neckline(
              (x, y) => {
                // Small flowers, evenly strewn.
                const [u, v] = [x * 4.2 + (Math.floor(y * 4.2) % 2) * 0.5, y * 4.2]
                // Offsets from the middle of the cell, each from -0.5 to just under 0.5;
                // `Math.floor` keeps that true for the negative y below the chin.
                const [p, q] = [u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5]
                const turn = Math.atan2(q, p)
                const away = Math.hypot(p, q)
                if (away < 0.07) return hex('#f4c95a')
                // The cosine makes five petals whose reach swings between 0.15 and 0.25 of a cell.
                // The yellow heart has to be tested before them because it lies inside.
                return away < 0.2 + 0.05 * Math.cos(turn * 5) ? mixed(colour, [1, 1, 1], 0.75) : colour
              },
              0.62,
              0.6,
            ),
          ),
          { solid: mirrored(ball([0.95, -1.16, -0.12], 0.43)), material: { colour, gloss: 0.04, bumps: folds(0.07) } },
        ],
        before: [],
      }
    case 'sweater':
      return {
        behind: [
          naked,
          cloth(
            (x, y) => {
              // The remainder of a negative number is negative, hence the absolute value. Within
              // the limits this leaves two bands: y from -1.25 down to about -1.39, and from about
              // -1.67 to the cut at -1.75.
              const row = Math.abs((y * 2.4) % 1) < 0.34 && y < -1 && y > -1.75
              return row && Math.abs(((x * 2.2 + (y < -1.4 ? 0.5 : 0)) % 1) + (x < 0 ? 1 : 0) - 0.5) < 0.3
                ? mixed(colour, [1, 1, 1], 0.78)
                : colour
            },
            {
              // This replaces the relief set by `cloth`, so the folds are added again here before
              // the upright ribs and the finer rows of stitches.
              bumps: (x, y, z) => folds(0.05)(x, y, z) + Math.abs(Math.sin(x * 34)) * 0.006 + Math.sin(y * 60) * 0.003,
            },
          ),
          {
            solid: ring([0, -0.46, -0.16], 0.4, 0.13, 1.5),
            material: {
              colour: scaled(colour, 0.92),
              gloss: 0.03,
              // The angle is taken around the ring's own centre, so the 0.16 must follow the
              // ring's z of -0.16. The factor 42 sets 42 ribs around the collar.
              bumps: (x, _y, z) => Math.sin(Math.atan2(z + 0.16, x) * 42) * 0.007,
            },
          },
        ],
        before: [],
      }
    // The zip is only a dark line painted on the front, 0.028 wide. The hood is a ring around the
    // neck melted into an egg behind it, so that no seam shows between them.
    case 'hoodie':
      return {
        behind: [
          naked,
          cloth((x, y, z) => (z > 0 && Math.abs(x) < 0.014 && y < -0.7 ? scaled(colour, 0.4) : colour), {
            bumps: folds(0.09),
          }),
          {
            solid: melted(0.16, ring([0, -0.5, -0.22], 0.53, 0.17, 1.2), egg([0, -0.42, -0.72], [0.66, 0.34, 0.3])),
            material: { colour: scaled(colour, 0.94), gloss: 0.03, bumps: folds(0.07) },
          },
          {
            solid: mirrored(rod([0.2, -0.66, 0.36], [0.24, -1.45, 0.52], 0.02)),
            material: { colour: [0.92, 0.92, 0.9], gloss: 0.1 },
          },
        ],
        before: [],
      }
    case 'suit':
    case 'doctor': {
      // Suit and coat share one cut and differ in colours and in the extra dark ring. The doctor's
      // colours are all fixed, so `colour` has no effect there; on the suit it tints the jacket
      // faintly and the tie fully.
      const white = costume === 'doctor'
      const jacket = white ? ([0.9, 0.92, 0.94] as Colour) : mixed(colour, [0.04, 0.05, 0.09], 0.72)
      const shirt: Colour = white ? hex('#9fc4de') : [0.93, 0.94, 0.96]
      const tie = white ? hex('#2f5f9a') : colour
      return {
        behind: [
          naked,
          cloth(
            (x, y, z) => {
              // The tests run from the middle outwards: tie, shirt, lapel, jacket. Each relies on
              // the earlier ones having returned, so their order cannot change.
              if (z < -0.1) return jacket
              // Shirt and tie show in the opening between the lapels.
              const open = smooth(-2.15, -0.5, y) * 0.52
              const side = Math.abs(x)
              const knot = y > -0.86
              // Half the width of the tie. The knot grows from 0.083 at y = -0.6 to 0.12 at -0.86;
              // there the tie starts again at 0.065 and reaches 0.15 at y = -1.86.
              if (side < (knot ? 0.1 - (y + 0.72) * 0.14 : 0.065 + (-0.86 - y) * 0.085) && y < -0.6)
                return side < 0.2 && Math.abs((y * 5 + x * 5) % 1) < 0.14 ? mixed(tie, [1, 1, 1], 0.35) : tie
              if (side < open) return shirt
              // The lapel is widest, 0.35 beyond the opening, between y = -1.1 and -0.95, and
              // narrows to 0.05 towards both ends. Dark rims of 0.02 on either side set it off
              // from shirt and jacket.
              const lapel = open + 0.3 * smooth(-2.1, -1.1, y) * smooth(-0.55, -0.95, y) + 0.05
              if (side < lapel) return scaled(jacket, side < open + 0.02 ? 0.5 : side > lapel - 0.02 ? 0.45 : 1.18)
              return jacket
            },
            { bumps: folds(0.035), gloss: 0.08 },
          ),
          {
            solid: mirrored(tilted(box([0.21, -0.58, 0.2], [0.2, 0.08, 0.035], 0.02), 0.62, [0.21, -0.58])),
            material: { colour: shirt, gloss: 0.06 },
          },
          { solid: ring([0, -0.5, -0.16], 0.37, 0.05, 2.4), material: { colour: shirt, gloss: 0.06 } },
          ...(white
            ? [{ solid: ring([0, -0.62, -0.1], 0.5, 0.035, 1.4), material: { colour: hex('#30343c'), gloss: 0.5 } }]
            : []),
        ],
        before: [],
      }
    }
    // The body is the same as for cloth; a gloss of 0.62 instead of 0.04 and deeper folds make it
    // leather. The pale shirt shows in an opening that narrows from 0.5 on each side at y = -0.5
    // to nothing at -2.4.
    case 'leather': {
      const hide = mixed(colour, hex('#1d1b1c'), 0.3)
      return {
        behind: [
          naked,
          cloth((x, y, z) => (z > -0.1 && Math.abs(x) < smooth(-2.4, -0.5, y) * 0.5 ? hex('#d9d6d0') : hide), {
            gloss: 0.62,
            bumps: folds(0.085),
          }),
          {
            solid: mirrored(tilted(box([0.4, -0.82, 0.26], [0.15, 0.3, 0.05], 0.04), -0.35, [0.4, -0.82])),
            material: { colour: scaled(hide, 1.15), gloss: 0.66, bumps: folds(0.04) },
          },
          {
            solid: mirrored(joinedSolids(ball([0.47, -0.98, 0.36], 0.025), ball([0.33, -0.66, 0.3], 0.025))),
            material: { colour: [0.85, 0.85, 0.88], metal: true, gloss: 0.9 },
          },
        ],
        before: [],
      }
    }
    case 'astronaut':
      return {
        behind: [
          cloth(
            (x, y, z) => {
              // A striped patch on one side of the chest. Each stripe is 1/18 high, so the patch
              // of 0.28 holds about five, beginning with `colour` at the top.
              if (z > 0 && x > 0.4 && x < 0.86 && y < -1.18 && y > -1.46)
                return Math.abs(((y + 1.18) * 18) % 2) < 1 ? colour : [0.95, 0.95, 0.95]
              if (z > 0 && Math.hypot(x + 0.62, y + 1.32) < 0.17)
                return Math.hypot(x + 0.62, y + 1.32) < 0.14 ? hex('#20356e') : hex('#e8e8ea')
              // Taking the absolute value of x twice gives one band on each sleeve, between 1.10
              // and 1.22 from the middle.
              return Math.abs(Math.abs(x) - 1.16) < 0.06 ? colour : [0.88, 0.89, 0.91]
            },
            { bumps: folds(0.12), gloss: 0.16 },
          ),
          { solid: mirrored(drum([0.3, -1.86, 0.5], 0.09, 0.05, 0.03)), material: { colour, gloss: 0.6 } },
          {
            solid: box([0, -1.95, 0.46], [0.62, 0.22, 0.16], 0.06),
            material: { colour: [0.74, 0.76, 0.8], gloss: 0.4 },
          },
          {
            solid: ring([0, -0.36, -0.12], 0.86, 0.13, 1.1),
            material: { colour: [0.84, 0.86, 0.9], metal: true, gloss: 0.75 },
          },
          { solid: ring([0, -0.24, -0.12], 0.85, 0.045, 1), material: { colour, gloss: 0.6 } },
        ],
        before: [],
      }
    case 'hero': {
      // Rotating the channels gives a contrasting hue for whatever colour is chosen: pure red [1,
      // 0, 0] becomes [0, 0.9, 0] before half of it gives way to gold.
      const second = mixed(scaled([colour[2], colour[0], colour[1]], 0.9), hex('#f0b52c'), 0.5)
      return {
        behind: [
          {
            solid: melted(
              0.3,
              egg([0, -1.9, -0.75], [1.75, 1.6, 0.28]),
              mirrored(rod([0.62, -0.66, -0.22], [0.95, -0.92, -0.4], 0.2)),
            ),
            material: { colour: second, gloss: 0.14, bumps: folds(0.22) },
          },
          naked,
          cloth(
            (x, y, z) => {
              const [u, v] = [Math.abs(x) / 0.42, (y + 1.3) / 0.36]
              // Values below 1 lie on the shield. Below its centre the width shrinks to a
              // point-like foot: at v = -0.9 only u < 0.28 remains, about 0.12 to each side. The 9
              // keeps the shield off the back.
              const shield = z > 0 ? Math.max(u + Math.max(0, -v) * 0.8, Math.abs(v) * 1.02) : 9
              if (shield < 1)
                return shield > 0.84 || Math.abs(x - v * 0.1) < 0.07 - v * 0.02 || Math.abs(v - 0.25) < 0.12
                  ? colour
                  : second
              return Math.hypot(x / 0.44, (y + 0.5) / 0.36) < 1 ? skin : colour
            },
            {
              // A smooth change of relief, strongest at 0.07 around x = 0.45 on both sides and y =
              // -1.45, shapes the chest; the faint folds of 0.02 keep the suit tight.
              bumps: (x, y, z) =>
                folds(0.02)(x, y, z) - Math.exp(-(((Math.abs(x) - 0.45) / 0.4) ** 2 + ((y + 1.45) / 0.34) ** 2)) * 0.07,
              gloss: 0.34,
            },
          ),
        ],
        before: [],
      }
    }
    // Steel and gold are fixed, so `colour` plays no part. The three shoulder plates step 0.24
    // down and 0.07 outwards, to y = -1, -1.24 and -1.48, and the pivot moves with them so that
    // each turns in its own place.
    case 'knight': {
      const steel: Material = { colour: [0.72, 0.75, 0.8], metal: true, gloss: 0.85 }
      const gold: Material = { colour: hex('#d9a441'), metal: true, gloss: 0.85 }
      return {
        behind: [
          {
            solid: body,
            material: { ...steel, bumps: (x, y) => Math.exp(-((x / 0.05) ** 2)) * -0.03 + Math.sin(y * 16) * 0.002 },
          },
          ...[0, 1, 2].map((plate) => ({
            solid: mirrored(
              tilted(egg([1.06 + plate * 0.07, -1.0 - plate * 0.24, -0.1], [0.46 - plate * 0.03, 0.24, 0.5]), -0.42, [
                1.06 + plate * 0.07,
                -1 - plate * 0.24,
              ]),
            ),
            material: steel,
          })),
          { solid: ring([0, -0.45, -0.12], 0.49, 0.11, 1.7), material: steel },
          { solid: ring([0, -0.3, -0.12], 0.5, 0.035, 1), material: gold },
          {
            solid: joinedSolids(
              box([0, -1.4, 0.5], [0.04, 0.28, 0.08], 0.03),
              box([0, -1.3, 0.5], [0.19, 0.04, 0.08], 0.03),
            ),
            material: gold,
          },
        ],
        before: [],
      }
    }
    case 'royal': {
      // Two scales of noise: coarse tufts of 0.05 and fine hairs of 0.012. The ermine collar uses
      // it too, which makes collar and cape look like one fur.
      const fur = (x: number, y: number, z: number) =>
        (weave(x * 12, y * 7 + z * 5) - 0.5) * 0.05 + (weave(x * 40, y * 22 + z * 9) - 0.5) * 0.012
      const gold: Material = { colour: hex('#e2ab3f'), metal: true, gloss: 0.9 }
      const robe = mixed(colour, [0.25, 0.02, 0.06], 0.18)
      // White fur with the few black tails that only a crown may wear.
      const ermine: Paint = (x, y) => {
        const row = Math.floor(y * 2.6)
        // `row & 1` is 1 for negative odd rows as well, so every second row moves by half a cell
        // below the chin too.
        const [u, v] = [x * 2.4 + (row & 1) * 0.5, y * 2.6 - row]
        const aside = Math.abs(u - Math.floor(u) - 0.5)
        // A tail is a point at v = 0.2, widens until 0.5 and is cut off at 0.72. As y grows
        // upwards, the point hangs down.
        return aside < 0.07 * smooth(0.2, 0.5, v) && v < 0.72 ? [0.1, 0.08, 0.09] : [0.96, 0.94, 0.9]
      }
      // Distance from a point just below the chin, stretched sideways: the value 0.98 lies at y =
      // -1.26 in the middle but 1.58 out to the sides at y = -0.3. Paint and relief both switch
      // from fur to robe at 0.98, so a change of one needs the other.
      const cape = (x: number, y: number) => Math.hypot(x * 0.62, (y + 0.3) * 1.02)
      return {
        behind: [
          naked,
          cloth(
            (x, y, z) => {
              const away = cape(x, y)
              // The front panel is tested before the cape because it cuts through the fur. It is
              // 0.2 wide to each side at y = -1 and 0.36 at y = -2, with a gold border that stays
              // 0.06 wide.
              if (z > 0 && Math.abs(x) < 0.2 + Math.max(0, -y - 1) * 0.16 && y < -0.9)
                return Math.abs(x) < 0.05 || Math.abs(x) > 0.14 + Math.max(0, -y - 1) * 0.16
                  ? hex('#d9a441')
                  : mixed(robe, [1, 1, 1], 0.12)
              return away < 0.98 ? ermine(x, y, z) : away < 1.03 ? hex('#d9a441') : robe
            },
            {
              bumps: (x, y, z) => (cape(x, y) < 0.98 ? fur(x, y, z) - 0.05 : folds(0.1)(x, y, z)),
              gloss: 0.1,
            },
          ),
          {
            solid: ring([0, -0.62, -0.16], 0.5, 0.17, 1.2),
            material: { colour: ermine, gloss: 0.02, bumps: fur, glow: 0.28 },
          },
          {
            solid: joinedSolids(
              ...Array.from({ length: 9 }, (_, index) =>
                ball([Math.sin((index - 4) * 0.27) * 0.62, -0.98 - Math.cos((index - 4) * 0.3) * 0.24, 0.5], 0.055),
              ),
            ),
            material: gold,
          },
          { solid: ball([0, -1.36, 0.58], 0.11), material: { colour: hex('#c01f3a'), gloss: 1 } },
        ],
        before: crown(gold),
      }
    }
    case 'wizard': {
      const robe = mixed(colour, hex('#1c2154'), 0.6)
      const stars: Paint = (x, y) => {
        const [u, v] = [x * 2.3 + 30, y * 2.3 + 30]
        const [p, q] = [u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5]
        const turn = Math.atan2(p, q)
        // The noise is read at whole cell numbers, so a star is either complete or absent. Its
        // reach swings between 0.045 and 0.155 of a cell, and measuring the turn from the upright
        // axis makes one of the five points face up.
        return Math.hypot(p, q) < 0.1 * (1 + 0.55 * Math.cos(turn * 5)) && weave(Math.floor(u), Math.floor(v)) > 0.4
          ? hex('#f4d678')
          : robe
      }
      return {
        behind: [
          naked,
          cloth(stars, { bumps: folds(0.12) }),
          {
            solid: ring([0, -0.58, -0.16], 0.52, 0.16, 1.3),
            material: { colour: scaled(robe, 0.75), gloss: 0.04, bumps: folds(0.06) },
          },
        ],
        before: [
          {
            solid: tilted(egg([0, 1.42, -0.1], [1.16, 0.075, 0.95]), 0.05, [0, 1.42]),
            material: { colour: robe, gloss: 0.05, bumps: folds(0.05) },
          },
          {
            solid: melted(
              0.16,
              cone([0, 1.85, -0.12], 0.66, 0.26, 0.42, 0.05),
              rod([0.04, 2.2, -0.15], [0.36, 2.62, -0.2], 0.25, 0.05),
            ),
            material: { colour: stars, gloss: 0.05, bumps: folds(0.07) },
          },
          { solid: ring([0, 1.52, -0.12], 0.65, 0.055, 1.6), material: { colour: hex('#d9a441'), gloss: 0.5 } },
        ],
      }
    }
    case 'kimono':
      return {
        behind: [
          naked,
          cloth(
            (x, y, z) => {
              if (y < -2.15) return scaled(colour, 0.45)
              // The left side lies over the right one.
              const line = 0.5 * smooth(-1.75, -0.5, y)
              const over = x + 0.04
              // Skin first, then the collar around it: at y = -0.5 `line` is 0.5, so skin reaches
              // 0.38 and the pale collar 0.57. Below y = -1.35 the collar's colour closes the
              // whole opening.
              if (z > -0.15 && Math.abs(over) < line - 0.12 && y > -1.35) return skin
              if (z > -0.15 && Math.abs(over) < line + 0.07) return [0.94, 0.92, 0.88]
              const [u, v] = [x * 2.1 + 10, y * 2.1 + 10]
              const [p, q] = [u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5]
              const turn = Math.atan2(p, q)
              // The factors 3 and 5 set neighbouring cells further apart in the noise, so that
              // their flowers come and go more independently.
              return Math.hypot(p, q) < 0.22 + 0.09 * Math.cos(turn * 5) &&
                weave(Math.floor(u) * 3, Math.floor(v) * 5) > 0.42
                ? mixed(colour, [1, 0.9, 0.86], 0.72)
                : colour
            },
            { bumps: folds(0.07), gloss: 0.14 },
          ),
        ],
        before: [],
      }
    // `colour` goes to the scarf and, darkened, to two rows of buttons. Adding 1 and taking the
    // remainder again makes the negative y count upwards from 0: y = -1.35 ends at 0.49, close to
    // the 0.5 of a button's middle. Seven puffs of the hat, 0.9 apart in angle, add up to about
    // one full turn.
    case 'chef':
      return {
        behind: [
          naked,
          cloth(
            (x, y, z) =>
              z > 0 &&
              Math.abs(Math.abs(x) - 0.33) < 0.055 &&
              Math.abs(((((y * 2.6) % 1) + 1) % 1) - 0.5) < 0.14 &&
              y < -0.9
                ? scaled(colour, 0.7)
                : [0.94, 0.94, 0.93],
            { bumps: folds(0.05) },
          ),
          { solid: ring([0, -0.52, -0.14], 0.43, 0.12, 1.6), material: { colour, gloss: 0.08, bumps: folds(0.06) } },
        ],
        before: [
          {
            solid: melted(
              0.14,
              drum([0, 1.52, -0.1], 0.66, 0.26, 0.05),
              ...Array.from({ length: 7 }, (_, index) =>
                ball(
                  [Math.sin(index * 0.9) * 0.42, 2.0 + (index % 2) * 0.08, -0.1 + Math.cos(index * 0.9) * 0.36],
                  0.37,
                ),
              ),
            ),
            material: { colour: [0.95, 0.95, 0.94], gloss: 0.04, bumps: folds(0.05) },
          },
        ],
      }
    case 'santa': {
      // Half of the usual red is mixed in, so any chosen colour stays recognisable as the costume.
      const red = mixed(colour, hex('#b3141f'), 0.5)
      const fur: Material = {
        colour: [0.97, 0.96, 0.94],
        gloss: 0.02,
        glow: 0.28,
        bumps: (x, y, z) => (weave(x * 15, y * 15 + z * 9) - 0.5) * 0.07,
      }
      // The drooping tip is a chain: the second rod begins exactly where the first ends, and the
      // ball hangs at its end. Moving one of them means moving the next.
      return {
        behind: [
          naked,
          cloth((x, _, z) => (z > 0 && Math.abs(x) < 0.17 ? [0.97, 0.96, 0.94] : red), { bumps: folds(0.08) }),
          { solid: ring([0, -0.56, -0.16], 0.48, 0.19, 1.2), material: fur },
        ],
        before: [
          {
            solid: melted(
              0.2,
              cone([0, 1.72, -0.12], 0.66, 0.34, 0.36, 0.06),
              rod([0.1, 2, -0.12], [0.62, 1.98, -0.05], 0.3, 0.15),
              rod([0.62, 1.98, -0.05], [0.86, 1.6, 0.02], 0.15, 0.08),
            ),
            material: { colour: red, gloss: 0.05, bumps: folds(0.08) },
          },
          { solid: ring([0, 1.32, -0.1], 0.62, 0.14, 1.1), material: fur },
          { solid: ball([0.88, 1.46, 0.04], 0.17), material: fur },
        ],
      }
    }
    case 'cowboy': {
      // Brim and crown share this. The brim samples its egg at a height lowered by 0.26 * x * x,
      // so it stands 0.26 higher at x = 1. Bending distorts distances, and the factor 0.7 makes
      // them smaller without moving the surface, which lies at 0.
      const leather: Material = { colour: hex('#7a4e2c'), gloss: 0.14, bumps: folds(0.03) }
      return {
        behind: [
          naked,
          cloth(neckline((x, _, z) => (z > 0 && Math.abs(x) < 0.03 ? scaled(colour, 0.6) : colour), 0.42, 0.4)),
          {
            solid: melted(0.2, ring([0, -0.5, -0.14], 0.42, 0.11, 1.3), egg([0, -0.86, 0.36], [0.3, 0.3, 0.09])),
            material: { colour: hex('#b32d28'), gloss: 0.04, bumps: folds(0.09) },
          },
        ],
        before: [
          {
            // The brim rises at both sides.
            solid: (x, y, z) => egg([0, 1.36, -0.08], [1.24, 0.07, 0.9])(x, y - 0.26 * x * x, z) * 0.7,
            material: leather,
          },
          {
            solid: melted(
              0.14,
              egg([-0.2, 1.66, -0.12], [0.44, 0.44, 0.54]),
              egg([0.2, 1.66, -0.12], [0.44, 0.44, 0.54]),
            ),
            material: leather,
          },
          { solid: ring([0, 1.47, -0.12], 0.58, 0.05, 1.6), material: { colour: hex('#3a2417'), gloss: 0.4 } },
        ],
      }
    }
    // The waistcoat is painted on: shirt with stripes about 0.19 high in front up to x = 0.62,
    // dark brown at the sides and back.
    case 'pirate':
      return {
        behind: [
          naked,
          cloth(
            neckline(
              (x, y, z) =>
                z > -0.1 && Math.abs(x) < 0.62
                  ? Math.abs((y * 2.6) % 1) < 0.5
                    ? [0.93, 0.92, 0.88]
                    : colour
                  : hex('#3a2a22'),
              0.6,
              0.42,
            ),
            { bumps: folds(0.08) },
          ),
        ],
        before: [
          {
            solid: melted(
              0.24,
              egg([0, 1.5, -0.1], [0.8, 0.36, 0.7]),
              mirrored(egg([0.72, 1.46, -0.05], [0.5, 0.2, 0.42])),
              egg([0, 1.72, -0.1], [0.5, 0.3, 0.5]),
            ),
            material: { colour: hex('#241d1c'), gloss: 0.1, bumps: folds(0.04) },
          },
          {
            solid: joinedSolids(
              ball([0, 1.6, 0.58], 0.1),
              mirrored(rod([0.16, 1.42, 0.62], [-0.16, 1.56, 0.62], 0.025)),
            ),
            material: { colour: [0.93, 0.92, 0.88], gloss: 0.1 },
          },
        ],
      }
  }
}

/**
 * Builds the ring, its spikes and the gems of the king's crown. All the gold is joined into one
 * part, while each gem is a part of its own because it has another material.
 */
function crown(gold: Material): Part[] {
  const spikes: Solid[] = []
  const gems: Part[] = []
  for (let index = 0; index < 9; index++) {
    // Index 4 gives an angle of 0, so one spike stands exactly in front; the others follow every
    // 40 degrees.
    const turn = ((index - 4) / 9) * Math.PI * 2
    const [x, z] = [Math.sin(turn) * 0.62, Math.cos(turn) * 0.52 - 0.05]
    spikes.push(rod([x, 1.28, z], [x * 1.13, 1.66, z * 1.13], 0.085, 0.025), ball([x * 1.14, 1.71, z * 1.14], 0.06))
    // Gems go only where they can be seen from the front: indices 2 to 6, red for the even ones
    // and blue for the odd.
    if (z > 0)
      gems.push({
        solid: ball([x * 1.1, 1.3, z * 1.14], 0.065),
        material: { colour: index % 2 ? hex('#2b62c9') : hex('#c41f3c'), gloss: 1 },
      })
  }
  // A thin wall around an ellipse. 0.62 / 1.18 is about 0.525, close to the 0.52 the spikes use
  // for their depth, and both are moved by 0.05; otherwise the spikes would stand beside the band.
  const band: Solid = (x, y, z) => {
    const away = Math.abs(Math.hypot(x, (z + 0.05) * 1.18) - 0.62) - 0.035
    // The larger of the two distances keeps only what lies in the wall and between y = 1.17 and
    // 1.43. The spikes start at 1.28, inside it. The factor 0.85 allows for the stretched z.
    return Math.max(away, Math.abs(y - 1.3) - 0.13) * 0.85
  }
  return [{ solid: joinedSolids(band, ...spikes), material: gold }, ...gems]
}

/** Neck, shoulders, chest and upper arms. */
function figure(): { body: Solid; neck: Solid } {
  // Gives both sides of the body the same limb; the last two numbers are the radii at its two
  // ends.
  const shoulder = (from: Place, to: Place, one: number, other: number) => mirrored(rod(from, to, one, other))
  // Neck and body stay separate solids because they carry different materials. The neck's slopes
  // end inside the body: at x = 0.75 the body is about 0.29 thick around its axis against 0.14, so
  // skin vanishes under the cloth.
  return {
    neck: melted(
      0.18,
      rod([0, -0.95, -0.24], [0, 0.22, -0.2], 0.41, 0.36),
      shoulder([0.2, -0.72, -0.3], [0.75, -0.98, -0.28], 0.16, 0.14),
    ),
    body: melted(
      0.34,
      egg([0, -1.75, -0.1], [0.98, 1.2, 0.6]),
      shoulder([0.3, -0.8, -0.24], [0.98, -1.12, -0.2], 0.2, 0.34),
      shoulder([1.06, -1.2, -0.18], [1.34, -4.4, 0.05], 0.34, 0.26),
      mirrored(rod([0.36, -2.5, -0.12], [0.4, -9, -0.12], 0.54, 0.6)),
    ),
  }
}
