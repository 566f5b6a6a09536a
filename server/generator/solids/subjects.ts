import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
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
  ring,
  rod,
  type Solid,
  spun,
  tilted,
  without,
} from '@server/generator/solids/shapes'

/** Things and creatures that can stand in a scene, modelled like toys: about 1 high, with the feet at y = 0. */
export type Subject =
  | 'cat'
  | 'dog'
  | 'bear'
  | 'rabbit'
  | 'fox'
  | 'penguin'
  | 'bird'
  | 'fish'
  | 'dragon'
  | 'horse'
  | 'unicorn'
  | 'robot'
  | 'astronaut'
  | 'person'
  | 'snowman'
  | 'rocket'
  | 'car'
  | 'boat'
  | 'balloon'
  | 'house'
  | 'castle'
  | 'lighthouse'
  | 'cup'
  | 'cake'
  | 'mushroom'
  | 'heart'
  | 'star'
  | 'tree'

/** Heights in a landscape, where a fir is about 14 high; the others count as 8, larger than life, so that they are the picture. */
export const subjectSizes: Partial<Record<Subject, number>> = {
  house: 15,
  castle: 34,
  lighthouse: 30,
  balloon: 22,
  rocket: 24,
  boat: 13,
  tree: 17,
  dragon: 15,
  car: 6,
  horse: 10,
  unicorn: 10,
}

const black: Colour = [0.06, 0.06, 0.07]
const white: Colour = [0.94, 0.93, 0.91]

export function subjectParts(subject: Subject, wished?: Colour): Part[] {
  const part = (solid: Solid, colour: Material['colour'], gloss = 0.3, more: Partial<Material> = {}): Part => ({
    solid,
    material: { colour, gloss, ...more },
  })
  const eyes = (x: number, y: number, z: number, size = 0.035): Part[] => [
    part(mirrored(ball([x, y, z], size)), black, 1),
    part(mirrored(ball([x - size * 0.3, y + size * 0.4, z + size * 0.75], size * 0.3)), white, 0.5, { glow: 0.6 }),
  ]
  const paws = (x: number, z: number, size: number, colour: Colour): Part =>
    part(mirrored(egg([x, size * 0.7, z], [size, size * 0.75, size * 1.35])), colour)

  switch (subject) {
    case 'cat':
    case 'fox': {
      const fox = subject === 'fox'
      const fur = wished ?? (fox ? hex('#d9682a') : hex('#e0913f'))
      const coat = (x: number, y: number, z: number): Colour => {
        if (z > 0.12 && Math.abs(x) < 0.13 - Math.abs(y - 0.36) * 0.2 && y < 0.5) return white
        if (z > 0.2 && y < 0.72 && y > 0.5)
          return fox ? (Math.abs(x) > 0.05 ? white : fur) : Math.abs(x) < 0.1 ? white : fur
        return !fox && Math.sin(y * 42 + Math.sin(x * 9)) > 0.72 ? scaled(fur, 0.66) : fur
      }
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
    case 'rocket': {
      const paint = wished ?? hex('#d9443a')
      return [
        part(
          egg([0, 0.54, 0], [0.16, 0.46, 0.16]),
          (_x, y) => (y > 0.78 || (y > 0.3 && y < 0.35) ? paint : white),
          0.8,
        ),
        part(drum([0, 0.14, 0], 0.09, 0.05), hex('#5b6470'), 0.7, { metal: true }),
        part(
          joinedSolids(
            ...[0, 1, 2].map((index) =>
              spun(tilted(egg([0.2, 0.2, 0], [0.07, 0.17, 0.022]), -0.34, [0.2, 0.2]), index * 2.094 + 0.5),
            ),
          ),
          paint,
          0.8,
        ),
        part(egg([0, 0.62, 0.14], [0.062, 0.062, 0.03]), hex('#7fd0f0'), 1),
        part(
          without(egg([0, 0.62, 0.135], [0.085, 0.085, 0.035]), egg([0, 0.62, 0.16], [0.062, 0.062, 0.06])),
          hex('#c9cdd4'),
          0.8,
          { metal: true },
        ),
        part(cone([0, 0.02, 0], 0.02, 0.075, 0.09, 0.01), (_x, y) => (y > 0.03 ? hex('#ffe08a') : hex('#ff8a2a')), 0, {
          glow: 1.6,
        }),
      ]
    }
    case 'car': {
      const paint = wished ?? hex('#d8423a')
      const wheels = [-0.36, 0.36].flatMap((x) => [-0.23, 0.23].map((z) => ({ x, z })))
      const wheel = (radius: number, thick: number): Solid =>
        joinedSolids(
          ...wheels.map(
            ({ x, z }): Solid =>
              (px, py, pz) =>
                Math.max(Math.sqrt((px - x) ** 2 + (py - 0.13) ** 2) - radius, Math.abs(pz - z) - thick) * 0.95,
          ),
        )
      return [
        part(
          melted(0.07, box([0, 0.25, 0], [0.6, 0.12, 0.26], 0.1), egg([0.02, 0.42, 0], [0.34, 0.2, 0.235])),
          (x, y) =>
            y > 0.38 && Math.abs(x - 0.02) < 0.27 && Math.abs(Math.abs(x - 0.02) - 0.01) > 0.014
              ? hex('#20303e')
              : paint,
          0.95,
        ),
        part(wheel(0.13, 0.055), hex('#1c1c20'), 0.25),
        part(wheel(0.07, 0.062), hex('#c9ced6'), 0.9, { metal: true }),
        part(joinedSolids(ball([-0.58, 0.27, 0.15], 0.045), ball([-0.58, 0.27, -0.15], 0.045)), hex('#fff4cc'), 1, {
          glow: 0.8,
        }),
      ].map((one) => ({ ...one, solid: spun(one.solid, 0.5) }))
    }
    case 'boat':
      return [
        part(
          without(egg([0, 0.26, 0], [0.5, 0.24, 0.19]), box([0, 0.46, 0], [0.6, 0.2, 0.4], 0.01)),
          (_x, y) => (y > 0.19 ? white : (wished ?? hex('#b5432f'))),
          0.6,
        ),
        part(rod([0.02, 0.2, 0], [0.02, 1.05, 0], 0.015, 0.01), hex('#7a5638'), 0.3),
        // A triangle, hollow from the wind.
        part(sail(0.05, 0.48, 0.3, 1), white, 0.05),
        part(sail(-0.02, -0.42, 0.3, 0.86), mixed(wished ?? hex('#d8503a'), white, 0.1), 0.05),
      ]
    case 'balloon': {
      const stripes = [wished ?? hex('#d9483c'), hex('#f2c14e'), hex('#f4eee0'), hex('#3f8fb0')]
      return [
        part(
          melted(0.12, ball([0, 0.68, 0], 0.31), cone([0, 0.33, 0], 0.07, 0.23, 0.12)),
          (x, _y, z) => stripes[Math.floor(((Math.atan2(x, z) / Math.PI + 1) * 6) % 4)]!,
          0.4,
          { bumps: (x, _y, z) => Math.abs(Math.sin(Math.atan2(x, z) * 6)) * -0.008 },
        ),
        part(box([0, 0.05, 0], [0.06, 0.05, 0.06], 0.015), hex('#8a6238'), 0.1),
        part(
          joinedSolids(
            ...[-1, 1].flatMap((x) =>
              [-1, 1].map((z) => rod([x * 0.055, 0.1, z * 0.055], [x * 0.065, 0.22, z * 0.065], 0.004)),
            ),
          ),
          hex('#5a4030'),
          0.1,
        ),
      ]
    }
    case 'house': {
      const wall = wished ?? hex('#ece3d2')
      const roof: Solid = (x, y, z) => Math.max(Math.abs(x) * 0.76 + (y - 0.92) * 0.65, 0.52 - y, Math.abs(z) - 0.37)
      return [
        part(
          box([0, 0.28, 0], [0.4, 0.28, 0.32], 0.01),
          (x, y, z) => {
            if (z > 0.3 && Math.abs(x) < 0.075 && y < 0.3) return hex('#7a4a30')
            const window =
              z > 0.3
                ? Math.abs(Math.abs(x) - 0.24) < 0.07 && Math.abs(y - 0.3) < 0.08
                : Math.abs(Math.abs(z) - 0.14) < 0.07 && Math.abs(y - 0.3) < 0.08
            return window ? hex('#ffd98a') : wall
          },
          0.1,
        ),
        part((x, y, z) => Math.max(Math.abs(x) * 0.76 + (y - 0.88) * 0.65, 0.5 - y, Math.abs(z) - 0.318), wall, 0.1),
        part(
          without(roof, (x, y, z) => Math.max(Math.abs(x) * 0.76 + (y - 0.86) * 0.65, Math.abs(z) - 0.5)),
          hex('#b0482f'),
          0.12,
          { bumps: (_x, y) => Math.abs(Math.sin(y * 60)) * 0.006 },
        ),
        part(box([0.2, 0.86, -0.08], [0.05, 0.14, 0.05], 0.008), hex('#8a5a48'), 0.1),
      ].map((one) => ({ ...one, solid: spun(one.solid, 0.42) }))
    }
    case 'castle': {
      const stone = wished ?? hex('#b3aaa0')
      const wall = (x: number, y: number): Colour =>
        Math.sin(y * 50) > 0.94 || Math.sin(x * 42 + (Math.floor(y * 8) % 2) * 3) > 0.97 ? scaled(stone, 0.72) : stone
      const tower = (x: number, z: number, radius: number, top: number): Solid[] => [
        drum([x, top / 2, z], radius, top / 2, 0.01),
        drum([x, top, z], radius * 1.16, 0.03, 0.008),
      ]
      const roofs = [
        [-0.34, 0.14, 0.1, 0.56],
        [0.34, 0.14, 0.1, 0.56],
        [-0.02, -0.12, 0.14, 0.78],
      ] as const
      return [
        part(
          joinedSolids(
            box([0, 0.17, 0.05], [0.36, 0.17, 0.14], 0.008),
            ...roofs.flatMap(([x, z, radius, top]) => tower(x, z, radius, top)),
          ),
          (x, y, z) =>
            z > 0.18 && x * x + Math.max(0, y - 0.12) ** 2 < 0.0052 && y < 0.2
              ? hex('#4a3222')
              : Math.abs(((y * 5) % 1) - 0.5) < 0.16 && Math.abs(((Math.atan2(x, z) * 4) % 1) - 0.4) < 0.1 && y > 0.36
                ? hex('#ffd98a')
                : wall(x, y),
          0.08,
        ),
        part(
          joinedSolids(...roofs.map(([x, z, radius, top]) => cone([x, top + 0.13, z], radius * 1.25, 0.004, 0.12))),
          hex('#5a6f9c'),
          0.3,
        ),
        part(
          joinedSolids(...roofs.map(([x, z, , top]) => rod([x, top + 0.24, z], [x, top + 0.34, z], 0.005))),
          hex('#d8a93c'),
          0.5,
        ),
      ]
    }
    case 'lighthouse':
      return [
        part(
          cone([0, 0.4, 0], 0.15, 0.095, 0.4, 0.01),
          (_x, y) => (Math.floor(y * 6.2) % 2 ? white : (wished ?? hex('#c93a32'))),
          0.3,
        ),
        part(drum([0, 0.81, 0], 0.135, 0.016, 0.006), hex('#3a424c'), 0.4),
        part(drum([0, 0.875, 0], 0.07, 0.055, 0.006), hex('#fff0b0'), 0.8, { glow: 1.3 }),
        part(cone([0, 0.965, 0], 0.1, 0.01, 0.045), hex('#b02f2a'), 0.4),
        part(egg([0, -0.02, 0], [0.36, 0.1, 0.3]), hex('#7d766c'), 0.05),
      ]
    case 'cup':
      return [
        part(
          without(cone([0, 0.3, 0], 0.2, 0.28, 0.26, 0.03), cone([0, 0.36, 0], 0.17, 0.255, 0.25, 0.03)),
          wished ?? hex('#e9e3da'),
          0.85,
        ),
        part(
          drum([0, 0.49, 0], 0.245, 0.012, 0.008),
          (x, _y, z) =>
            mixed(
              hex('#5a3420'),
              hex('#e6c9a0'),
              Math.abs(Math.sin(Math.atan2(x, z) * 3 + Math.sqrt(x * x + z * z) * 30)) > 0.72 ? 0.85 : 0.1,
            ),
          0.6,
        ),
        part(
          (x, y, z) => Math.sqrt((Math.sqrt((x - 0.26) ** 2 + (y - 0.32) ** 2) - 0.12) ** 2 + z * z) - 0.028,
          wished ?? hex('#e9e3da'),
          0.85,
        ),
        part(drum([0, 0.025, 0], 0.42, 0.018, 0.014), wished ?? hex('#e9e3da'), 0.85),
      ]
    case 'cake': {
      const cream = wished ?? hex('#f3c3cf')
      return [
        part(
          drum([0, 0.18, 0], 0.38, 0.15, 0.03),
          (_x, y) => (Math.abs(y - 0.18) < 0.022 ? white : hex('#d9a25c')),
          0.1,
        ),
        part(
          melted(
            0.05,
            drum([0, 0.33, 0], 0.395, 0.035, 0.03),
            ...Array.from({ length: 14 }, (_, index) =>
              rod(
                [Math.sin(index * 0.449) * 0.38, 0.33, Math.cos(index * 0.449) * 0.38],
                [Math.sin(index * 0.449) * 0.39, 0.3 - ((index * 7) % 5) * 0.025, Math.cos(index * 0.449) * 0.39],
                0.035,
              ),
            ),
          ),
          cream,
          0.6,
        ),
        part(
          joinedSolids(
            ...Array.from({ length: 8 }, (_, index) =>
              ball([Math.sin(index * 0.785) * 0.29, 0.4, Math.cos(index * 0.785) * 0.29], 0.05),
            ),
          ),
          hex('#c9283a'),
          0.9,
        ),
        part(
          joinedSolids(
            ...[-0.12, 0, 0.12].map((x) =>
              rod([x, 0.36, 0.02 - Math.abs(x) * 0.4], [x, 0.62, 0.02 - Math.abs(x) * 0.4], 0.017),
            ),
          ),
          (_x, y) => (Math.sin(y * 70) > 0 ? white : hex('#5aa7d0')),
          0.4,
        ),
        part(
          joinedSolids(...[-0.12, 0, 0.12].map((x) => egg([x, 0.69, 0.02 - Math.abs(x) * 0.4], [0.018, 0.042, 0.018]))),
          hex('#ffc45a'),
          0,
          { glow: 1.8 },
        ),
        part(drum([0, 0.015, 0], 0.5, 0.015, 0.01), white, 0.8),
      ]
    }
    case 'mushroom': {
      const cap = wished ?? hex('#cf3a2c')
      return [
        part(
          melted(0.06, cone([0, 0.24, 0], 0.12, 0.08, 0.24, 0.03), ring([0, 0.36, 0], 0.09, 0.025, 0.7)),
          hex('#efe6d4'),
          0.1,
        ),
        part(
          without(egg([0, 0.48, 0], [0.37, 0.3, 0.37]), box([0, 0.22, 0], [0.6, 0.24, 0.6], 0.01)),
          (x, y, z) => {
            const [u, v] = [Math.atan2(x, z) * 2.4, y * 8]
            const [p, q] = [u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5]
            return p * p + q * q < 0.07 && (Math.floor(u) + Math.floor(v)) % 2 === 0 ? white : cap
          },
          0.7,
        ),
      ]
    }
    case 'heart':
      return [
        part(
          (x, y, z) => {
            const [u, v, w] = [Math.abs(x) * 2.1, (y - 0.5) * 2.1, z * 2.5]
            const lift = v - Math.sqrt(u) * 0.62 * (1 - u * 0.2)
            return (Math.sqrt(u * u + lift * lift + w * w) - 0.84) * 0.26
          },
          wished ?? hex('#d8283c'),
          0.95,
        ),
      ]
    case 'star':
      return [
        part(
          (x, y, z) => {
            const turn = Math.atan2(x, y - 0.5)
            const part5 = (((turn / (Math.PI * 2)) * 5 + 10.5) % 1) - 0.5
            const radius = Math.sqrt(x * x + (y - 0.5) ** 2)
            const edge = 0.45 - Math.abs(part5) * 0.5
            return Math.max(radius - edge + Math.abs(z) * 1.5, Math.abs(z) - 0.13) * 0.45 - 0.012
          },
          wished ?? hex('#f4c23c'),
          0.9,
        ),
      ]
    case 'tree': {
      const leaf = wished ?? hex('#5f9a4c')
      return [
        part(cone([0, 0.2, 0], 0.075, 0.045, 0.22), hex('#7a5438'), 0.05),
        part(
          melted(
            0.1,
            ball([0, 0.66, 0], 0.26),
            ball([0.19, 0.55, 0.06], 0.17),
            ball([-0.19, 0.56, 0.02], 0.18),
            ball([0.04, 0.86, 0], 0.16),
            ball([-0.02, 0.58, 0.19], 0.16),
          ),
          leaf,
          0.05,
          { bumps: (x, y, z) => Math.sin(x * 48) * Math.sin(y * 46) * Math.sin(z * 50) * 0.016 },
        ),
      ]
    }
  }
}

/** A sail between a mast and a lower corner, `side` says to which side it opens. */
function sail(from: number, reach: number, low: number, high: number): Solid {
  return (x, y, z) => {
    const share = (y - low) / (high - low)
    const along = (x - from) / reach
    const belly = Math.sin(Math.min(1, Math.max(0, along)) * Math.PI) * 0.07
    return Math.max((along + share - 1) * 0.3, -along * 0.3, (low - y) * 0.9, Math.abs(z - belly) - 0.008) * 0.7
  }
}
