/*
 * Turns the name of a creature and an optional wished colour into a list of parts, each a solid
 * with its colour, its gloss and, here and there, bumps, metal or glow. In these coordinates y is
 * height, with the ground near 0, and a larger z is nearer the viewer; mirrored gives the second
 * side across x = 0. A colour is either fixed or worked out from the position, which is how
 * bellies and stripes are drawn on a single solid. Details stand slightly out of the solid behind
 * them, so moving one of the two can hide the detail.
 */
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import type { Part } from '@server/generator/solids/photograph'
import {
  ball,
  box,
  cone,
  drum,
  egg,
  joinedSolids,
  melted,
  mirrored,
  ring,
  rod,
  tilted,
} from '@server/generator/solids/shapes'
import { black, eyes, part, paws, white } from '@server/generator/solids/toys'

/**
 * The type Creature is taken from this list. creatureParts has no default case, so under strict
 * null checks a name added here without a case there no longer compiles.
 */
export const creatures = [
  'cat',
  'dog',
  'bear',
  'rabbit',
  'fox',
  'penguin',
  'bird',
  'fish',
  'dragon',
  'horse',
  'unicorn',
  'robot',
  'astronaut',
  'person',
  'snowman',
] as const
export type Creature = (typeof creatures)[number]

/**
 * What a wish reaches differs: for most subjects it is the main colour, while for the person it is
 * the coat and for the snowman the scarf alone. Details such as eyes and noses keep their own
 * colours.
 */
export function creatureParts(subject: Creature, wished?: Colour): Part[] {
  switch (subject) {
    case 'cat':
    case 'fox': {
      const fox = subject === 'fox'
      const fur = wished ?? (fox ? hex('#d9682a') : hex('#e0913f'))
      // The tests run from special to general, and the first that fits wins: bib, face, then
      // stripes. The bib is 0.13 wide to either side at y = 0.36 and narrows above and below, so
      // at y = 0.16 it ends at x = 0.09.
      const coat = (x: number, y: number, z: number): Colour => {
        if (z > 0.12 && Math.abs(x) < 0.13 - Math.abs(y - 0.36) * 0.2 && y < 0.5) return white
        if (z > 0.2 && y < 0.72 && y > 0.5)
          return fox ? (Math.abs(x) > 0.05 ? white : fur) : Math.abs(x) < 0.1 ? white : fur
        // A stripe comes back every 0.15 in height, and the inner sine bends it across the body.
        // About a quarter of that height passes 0.72 and gets the darker fur; the fox has no
        // stripes.
        return !fox && Math.sin(y * 42 + Math.sin(x * 9)) > 0.72 ? scaled(fur, 0.66) : fur
      }
      // The tail is two rods that share the point [0.4, 0.14, -0.1], so both ends have to move
      // together. The snout reaches z = 0.34 for the fox and 0.26 for the cat, and the nose is set
      // at 0.34 or 0.255 to match; a longer snout would swallow it.
      return [
        part(melted(0.1, egg([0, 0.3, -0.02], [0.2, 0.29, 0.19]), egg([0, 0.16, 0], [0.24, 0.16, 0.22])), coat),
        part(
          melted(0.06, egg([0, 0.73, 0.04], [0.24, 0.2, 0.2]), egg([0, 0.67, 0.2], [0.1, 0.07, fox ? 0.14 : 0.06])),
          coat,
        ),
        part(mirrored(tilted(cone([0.15, 0.95, 0.02], 0.075, 0.012, 0.1, 0.01), 0.16, [0.15, 0.95])), fur),
        part(
          mirrored(tilted(cone([0.15, 0.93, 0.052], 0.045, 0.008, 0.075, 0.008), 0.16, [0.15, 0.93])),
          hex('#e9a59a'),
        ),
        part(
          melted(
            0.08,
            rod([0.16, 0.1, -0.14], [0.4, 0.14, -0.1], 0.05),
            rod([0.4, 0.14, -0.1], [0.44, 0.42, -0.06], 0.05, fox ? 0.09 : 0.04),
          ),
          (_x, y) => (y > 0.4 && fox ? white : fur),
        ),
        paws(0.1, 0.17, 0.07, white),
        part(ball([0, 0.7, fox ? 0.34 : 0.255], 0.02), fox ? black : hex('#c8655c'), 0.8),
        ...eyes(0.09, 0.765, 0.215),
      ]
    }
    case 'dog':
    case 'bear': {
      const bear = subject === 'bear'
      const fur = wished ?? (bear ? hex('#8a5a34') : hex('#c99a5e'))
      const light = mixed(fur, white, 0.6)
      // The light belly is a circle round y = 0.28 with a radius of about 0.155, the root of
      // 0.024, and the test on z keeps it off the back. For the bear, the empty list at the end
      // leaves out collar and tag.
      return [
        part(
          melted(0.12, egg([0, 0.3, 0], [0.23, 0.28, 0.2]), egg([0, 0.17, 0.02], [0.25, 0.16, 0.22])),
          (x, y, z) => (z > 0.1 && x * x + (y - 0.28) ** 2 < 0.024 ? light : fur),
          0.12,
          { bumps: (x, y, z) => Math.sin(x * 90) * Math.sin(y * 90) * Math.sin(z * 90) * 0.003 },
        ),
        part(egg([0, 0.72, 0.03], [0.23, 0.2, 0.2]), fur, 0.12),
        part(egg([0, 0.66, 0.2], [0.1, 0.075, 0.09]), light, 0.15),
        part(
          mirrored(
            bear
              ? ball([0.17, 0.88, 0], 0.075)
              : tilted(egg([0.22, 0.68, 0.02], [0.05, 0.14, 0.08]), -0.25, [0.22, 0.68]),
          ),
          bear ? fur : scaled(fur, 0.62),
          0.12,
        ),
        part(mirrored(rod([0.2, 0.42, 0.05], [0.25, 0.24, 0.17], 0.065)), fur, 0.12),
        part(egg([0, 0.695, 0.28], [0.036, 0.026, 0.022]), black, 0.9),
        paws(0.13, 0.17, 0.08, bear ? light : white),
        ...eyes(0.085, 0.76, 0.205),
        ...(bear
          ? []
          : [
              part(ring([0, 0.5, 0.02], 0.16, 0.024, 1), hex('#c0392f'), 0.5),
              part(ball([0, 0.475, 0.19], 0.034), hex('#e0b040'), 0.9, { metal: true }),
            ]),
      ]
    }
    case 'rabbit': {
      const fur = wished ?? hex('#e6ddd2')
      // The pink inner ear uses the same tilt and turning point as the outer one, so the two stay
      // aligned. Its front lies at 0.02 + 0.024 = 0.044, against 0.035 for the fur, and so 0.009
      // of it shows.
      return [
        part(melted(0.1, egg([0, 0.24, 0], [0.2, 0.23, 0.2]), egg([0, 0.54, 0.04], [0.17, 0.16, 0.16])), fur, 0.1),
        part(mirrored(tilted(egg([0.075, 0.83, 0], [0.045, 0.18, 0.035]), 0.14, [0.075, 0.7])), fur, 0.1),
        part(mirrored(tilted(egg([0.075, 0.83, 0.02], [0.024, 0.14, 0.024]), 0.14, [0.075, 0.7])), hex('#e9a9a4'), 0.1),
        part(ball([0, 0.2, -0.22], 0.075), white, 0.05),
        part(ball([0, 0.53, 0.2], 0.018), hex('#d9817c'), 0.7),
        paws(0.09, 0.15, 0.06, fur),
        ...eyes(0.075, 0.585, 0.175, 0.028),
      ]
    }
    case 'penguin':
      // The white front is an ellipse round y = 0.38: at that height x = 0.1 gives 0.28 and is
      // white, x = 0.2 gives 1.11 and is dark. The dark colour is written out for body, head and
      // wings, so a change has to be made in all three.
      return [
        part(
          egg([0, 0.44, 0], [0.26, 0.42, 0.24]),
          (x, y, z) =>
            z > 0.05 && (x / 0.19) ** 2 + ((y - 0.38) / 0.32) ** 2 < 1 ? white : (wished ?? hex('#26303e')),
          0.45,
        ),
        part(
          egg([0, 0.82, 0.02], [0.19, 0.17, 0.17]),
          (x, y, z) =>
            z > 0.08 && ((Math.abs(x) - 0.07) / 0.07) ** 2 + ((y - 0.81) / 0.08) ** 2 < 1
              ? white
              : (wished ?? hex('#26303e')),
          0.45,
        ),
        part(
          mirrored(tilted(egg([0.28, 0.46, 0], [0.05, 0.2, 0.09]), 0.28, [0.28, 0.56])),
          wished ?? hex('#26303e'),
          0.45,
        ),
        part(rod([0, 0.8, 0.16], [0, 0.785, 0.27], 0.035, 0.01), hex('#f0a02c'), 0.5),
        part(mirrored(egg([0.11, 0.025, 0.1], [0.09, 0.03, 0.13])), hex('#f0a02c'), 0.4),
        ...eyes(0.07, 0.85, 0.165, 0.026),
      ]
    case 'bird': {
      const plume = wished ?? hex('#3f8fd0')
      // The cream belly stops at y = 0.56, below the head, though both are one melted solid. Wings
      // and tail are darker shades of the plume and so follow a wished colour.
      return [
        part(
          melted(0.1, egg([0, 0.42, 0], [0.24, 0.24, 0.3]), egg([0, 0.68, 0.1], [0.18, 0.17, 0.17])),
          (_x, y, z) => (z > 0.16 && y < 0.56 ? hex('#f3d9a0') : plume),
          0.2,
        ),
        part(
          mirrored(tilted(egg([0.24, 0.42, -0.05], [0.05, 0.15, 0.24]), 0.2, [0.24, 0.42])),
          scaled(plume, 0.75),
          0.2,
        ),
        part(rod([0, 0.4, -0.25], [0, 0.56, -0.56], 0.07, 0.03), scaled(plume, 0.7), 0.2),
        part(rod([0, 0.67, 0.25], [0, 0.65, 0.37], 0.042, 0.008), hex('#f0a02c'), 0.5),
        part(mirrored(rod([0.07, 0.22, 0.02], [0.07, 0.02, 0.04], 0.014)), hex('#d98a2c'), 0.3),
        part(mirrored(egg([0.07, 0.015, 0.07], [0.03, 0.014, 0.07])), hex('#d98a2c'), 0.3),
        ...eyes(0.1, 0.72, 0.235, 0.028),
      ]
    }
    case 'fish': {
      const scales = wished ?? hex('#3a7fb8')
      // The fish is seen from its side and looks towards negative x, so it has a single eye. The
      // pupil is a second ball that comes to z = 0.233, past the white one at 0.22.
      return [
        part(
          egg([0, 0.46, 0], [0.46, 0.27, 0.24]),
          (x, y) =>
            y < 0.38
              ? mixed(scales, white, 0.78)
              : Math.sin(x * 40) * Math.sin(y * 40) > 0.4
                ? scaled(scales, 1.2)
                : scales,
          0.8,
        ),
        part(
          joinedSolids(
            tilted(egg([0.56, 0.6, 0], [0.2, 0.075, 0.03]), 0.7, [0.5, 0.5]),
            tilted(egg([0.56, 0.36, 0], [0.2, 0.075, 0.03]), -0.7, [0.5, 0.46]),
          ),
          scaled(scales, 0.8),
          0.6,
        ),
        part(tilted(egg([0.02, 0.72, 0], [0.18, 0.09, 0.03]), -0.2, [0, 0.7]), scaled(scales, 0.8), 0.6),
        part(ball([-0.3, 0.53, 0.17], 0.05), white, 0.9),
        part(ball([-0.315, 0.535, 0.205], 0.028), black, 1),
      ]
    }
    case 'horse':
    case 'unicorn': {
      const coat = wished ?? (subject === 'unicorn' ? white : hex('#8a5632'))
      const mane = subject === 'unicorn' ? hex('#e58fc0') : scaled(coat, 0.35)
      const legs = [0.1, -0.1].flatMap((z) =>
        [-0.26, 0.24].map((x) => rod([x, 0.42, z], [x + (x > 0 ? 0.02 : -0.02), 0.04, z], 0.062, 0.045)),
      )
      // The animal stands sideways with its head at negative x, so ears and eyes are placed at
      // both signs of z by hand, where other creatures use mirrored. The balls of the mane lie
      // about 0.058 apart, less than their radius of 0.07, and so close up into one crest.
      return [
        part(
          melted(
            0.1,
            egg([0, 0.52, 0], [0.36, 0.18, 0.17]),
            rod([-0.26, 0.58, 0], [-0.42, 0.86, 0], 0.12, 0.09),
            melted(0.05, egg([-0.5, 0.92, 0], [0.13, 0.1, 0.09]), egg([-0.62, 0.86, 0], [0.08, 0.065, 0.065])),
            ...legs,
          ),
          coat,
          0.25,
        ),
        part(
          joinedSolids(
            ...Array.from({ length: 7 }, (_, index) => ball([-0.3 - index * 0.026, 0.72 + index * 0.052, 0], 0.07)),
          ),
          mane,
          0.2,
        ),
        part(
          melted(0.08, rod([0.34, 0.58, 0], [0.5, 0.48, 0], 0.06), rod([0.5, 0.48, 0], [0.52, 0.2, 0], 0.07, 0.03)),
          mane,
          0.2,
        ),
        part(joinedSolids(...[0.055, -0.055].map((z) => rod([-0.44, 1, z], [-0.42, 1.08, z], 0.032, 0.01))), coat, 0.2),
        part(joinedSolids(ball([-0.55, 0.95, 0.08], 0.022), ball([-0.55, 0.95, -0.08], 0.022)), black, 1),
        ...(subject === 'unicorn'
          ? [
              part(
                rod([-0.52, 1.01, 0], [-0.62, 1.26, 0], 0.032, 0.004),
                (x, y) => (Math.sin(y * 80 + x * 30) > 0 ? hex('#f3d27a') : hex('#d9a93f')),
                0.8,
                { metal: true },
              ),
            ]
          : []),
      ]
    }
    case 'dragon': {
      const skin = wished ?? hex('#4f9a5a')
      // The wings are 70 percent a fixed orange, so a wished colour merely tints them. The five
      // spikes go down the back from y = 1 to 0.36 while z moves from -0.06 to -0.26, to keep to
      // the curve of the body.
      return [
        part(
          melted(
            0.12,
            egg([0, 0.34, 0], [0.26, 0.32, 0.24]),
            egg([0, 0.8, 0.08], [0.2, 0.17, 0.19]),
            egg([0, 0.74, 0.24], [0.13, 0.085, 0.12]),
            rod([0.1, 0.14, -0.2], [0.46, 0.07, -0.2], 0.12, 0.05),
            rod([0.46, 0.07, -0.2], [0.62, 0.2, -0.1], 0.05, 0.02),
          ),
          (x, y, z) =>
            z > 0.1 && Math.abs(x) < 0.14 && y < 0.56
              ? Math.sin(y * 70) > 0.5
                ? hex('#d9c07a')
                : hex('#f0dc9c')
              : skin,
          0.5,
        ),
        part(
          mirrored(
            tilted(
              joinedSolids(egg([0.44, 0.7, -0.16], [0.24, 0.14, 0.025]), egg([0.4, 0.56, -0.16], [0.16, 0.12, 0.025])),
              0.5,
              [0.2, 0.5],
            ),
          ),
          mixed(skin, hex('#d98a3c'), 0.7),
          0.4,
        ),
        part(
          joinedSolids(
            ...Array.from({ length: 5 }, (_, index) =>
              cone([0, 1 - index * 0.16, -0.06 - index * 0.05], 0.045, 0.004, 0.055),
            ),
          ),
          hex('#e0a040'),
          0.5,
        ),
        part(mirrored(rod([0.1, 0.93, 0.02], [0.15, 1.06, -0.05], 0.032, 0.006)), white, 0.6),
        part(mirrored(ball([0.05, 0.78, 0.345], 0.014)), scaled(skin, 0.4), 0.5),
        paws(0.14, 0.18, 0.085, skin),
        ...eyes(0.09, 0.865, 0.23, 0.036),
      ]
    }
    case 'robot': {
      const metal = wished ?? hex('#8fa6b8')
      // The three buttons are one solid, coloured by x: the limits at -0.03 and 0.03 lie halfway
      // between the balls. The face is stacked towards the viewer, with the head ending at z =
      // 0.15, the dark plate at 0.165 and the eyes at 0.18.
      return [
        part(box([0, 0.4, 0], [0.2, 0.19, 0.15], 0.05), metal, 0.7),
        part(box([0, 0.42, 0.145], [0.12, 0.09, 0.02], 0.015), hex('#26303c'), 0.7),
        part(
          joinedSolids(ball([-0.06, 0.44, 0.166], 0.02), ball([0, 0.44, 0.166], 0.02), ball([0.06, 0.44, 0.166], 0.02)),
          (x) => (x < -0.03 ? hex('#ff5a4a') : x < 0.03 ? hex('#ffd24a') : hex('#57e08a')),
          1,
          { glow: 0.9 },
        ),
        part(box([0, 0.76, 0], [0.19, 0.14, 0.15], 0.05), metal, 0.7),
        part(box([0, 0.77, 0.14], [0.145, 0.075, 0.025], 0.03), hex('#16202a'), 1),
        part(mirrored(egg([0.065, 0.775, 0.165], [0.028, 0.034, 0.015])), hex('#6ff0ff'), 1, { glow: 1.2 }),
        part(rod([0, 0.88, 0], [0, 1, 0], 0.012), scaled(metal, 0.7), 0.8),
        part(ball([0, 1.02, 0], 0.035), hex('#ff6a4a'), 1, { glow: 0.7 }),
        part(
          mirrored(melted(0.02, rod([0.24, 0.52, 0], [0.31, 0.32, 0.06], 0.045), ball([0.32, 0.27, 0.08], 0.06))),
          scaled(metal, 0.8),
          0.7,
        ),
        part(
          mirrored(
            joinedSolids(
              rod([0.1, 0.22, 0], [0.1, 0.08, 0], 0.055),
              box([0.1, 0.045, 0.035], [0.075, 0.045, 0.11], 0.03),
            ),
          ),
          scaled(metal, 0.7),
          0.7,
        ),
      ]
    }
    case 'astronaut': {
      const suit = wished ?? white
      // The visor reaches z = 0.215 and the helmet 0.21, so the visor shows as a patch at the
      // front thanks to a margin of 0.005. The suit colour covers body, limbs and helmet; pack,
      // gloves and boots stay fixed.
      return [
        part(
          melted(
            0.07,
            egg([0, 0.42, 0], [0.19, 0.22, 0.15]),
            mirrored(rod([0.17, 0.55, 0], [0.32, 0.36, 0.08], 0.075, 0.065)),
            mirrored(rod([0.09, 0.28, 0], [0.11, 0.08, 0.02], 0.085)),
          ),
          suit,
          0.25,
        ),
        part(box([0, 0.46, -0.17], [0.14, 0.17, 0.07], 0.04), hex('#a8b0ba'), 0.4),
        part(ball([0, 0.8, 0.01], 0.2), suit, 0.7),
        part(egg([0, 0.8, 0.09], [0.155, 0.125, 0.125]), hex('#c9862a'), 1, { metal: true }),
        part(ring([0, 0.63, 0], 0.135, 0.03), hex('#8b95a2'), 0.7),
        part(box([0, 0.45, 0.145], [0.08, 0.05, 0.03], 0.012), hex('#d9503c'), 0.5),
        part(mirrored(ball([0.34, 0.33, 0.1], 0.065)), hex('#d9503c'), 0.3),
        part(mirrored(egg([0.11, 0.05, 0.05], [0.085, 0.06, 0.13])), hex('#6b7480'), 0.4),
      ]
    }
    case 'person': {
      const coat = wished ?? hex('#c8483a')
      // The hair is set back by 0.025, so its front ends at z = 0.1 and the face, which reaches
      // 0.125, stays free. At the top it stands above the head, 0.92 against 0.885.
      return [
        part(
          melted(
            0.06,
            cone([0, 0.42, 0], 0.19, 0.1, 0.2, 0.04),
            mirrored(rod([0.1, 0.58, 0], [0.2, 0.36, 0.05], 0.05)),
          ),
          coat,
          0.15,
        ),
        part(mirrored(rod([0.07, 0.24, 0], [0.07, 0.05, 0], 0.05)), hex('#31405c'), 0.2),
        part(mirrored(egg([0.07, 0.03, 0.035], [0.055, 0.035, 0.095])), hex('#5a3a28'), 0.4),
        part(ball([0, 0.76, 0], 0.125), hex('#dba583'), 0.2),
        part(
          melted(0.04, egg([0, 0.8, -0.025], [0.135, 0.12, 0.125]), egg([0, 0.68, -0.09], [0.1, 0.12, 0.05])),
          hex('#3d2a20'),
          0.3,
        ),
        part(ring([0, 0.625, 0], 0.075, 0.04), hex('#e9c060'), 0.05),
      ]
    }
    case 'snowman':
      // The lowest ball reaches 0.02 below y = 0, so the snowman sits in the ground rather than
      // touching it at a point. The buttons are centred close to the surface of the middle ball,
      // so roughly half of each stands out.
      return [
        part(
          joinedSolids(ball([0, 0.2, 0], 0.22), ball([0, 0.51, 0], 0.165), ball([0, 0.76, 0], 0.125)),
          [0.93, 0.95, 0.99],
          0.08,
          { bumps: (x, y, z) => Math.sin(x * 60) * Math.sin(y * 57) * Math.sin(z * 63) * 0.004 },
        ),
        part(rod([0, 0.76, 0.11], [0.03, 0.745, 0.27], 0.026, 0.005), hex('#ee7a22'), 0.3),
        part(
          joinedSolids(
            ball([0, 0.56, 0.155], 0.017),
            ball([0, 0.48, 0.163], 0.017),
            mirrored(ball([0.045, 0.8, 0.108], 0.016)),
          ),
          black,
          0.6,
        ),
        part(
          melted(0.02, ring([0, 0.65, 0], 0.11, 0.032), rod([0.08, 0.64, 0.1], [0.11, 0.48, 0.17], 0.03)),
          wished ?? hex('#c8352e'),
          0.05,
        ),
        part(joinedSolids(drum([0, 0.87, 0], 0.15, 0.012), drum([0, 0.95, 0], 0.095, 0.08)), hex('#26262c'), 0.3),
        part(
          mirrored(
            joinedSolids(
              rod([0.15, 0.54, 0], [0.36, 0.68, 0.04], 0.013),
              rod([0.29, 0.635, 0.03], [0.32, 0.73, 0.04], 0.009),
            ),
          ),
          hex('#5f432c'),
          0.05,
        ),
      ]
  }
}
