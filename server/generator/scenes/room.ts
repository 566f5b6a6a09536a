import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, resized } from '@server/generator/pixels/picture'
import { noiseFrom, pick, randomFrom } from '@server/generator/pixels/random'
import type { Daylight } from '@server/generator/scenes/daylight'
import { layersStage } from '@server/generator/scenes/layers'
import type { Stage, Works } from '@server/generator/scenes/stage'
import { type Part, photographed } from '@server/generator/solids/photograph'
import { box, cone, drum, joinedSolids, melted, rod, type Solid, without } from '@server/generator/solids/shapes'

/** A living room with a window, a sofa, a table, a lamp and plants; the wish decides colours and time of day. */
export function roomStage(daylight: Daylight, seed: number, wished: Colour[], works: Works): Stage {
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const dark = daylight.time === 'night' || daylight.time === 'dusk'
  const wall = wished[0]
    ? mixed(wished[0], [1, 1, 1], 0.45)
    : hex(pick(random, ['#d9cdbb', '#b9c4b4', '#c9b8b0', '#aebdc8', '#dcc9a2']))
  const sofa = wished[1] ?? hex(pick(random, ['#b5603f', '#49697f', '#5f7a58', '#c79a3f', '#8a5568']))
  const wood = hex(pick(random, ['#8f623c', '#b98a58', '#5f4430']))
  const outside: Colour = dark ? [0.07, 0.1, 0.2] : mixed(daylight.horizon, [1, 1, 1], 0.2)
  const floorTone = (x: number, z: number): Colour => {
    const board = Math.floor(x * 3.2)
    const shade = 0.82 + 0.24 * noise(board * 3, z * 0.6 + board * 7) + 0.1 * (noise(x * 40, z * 2.4) - 0.5)
    return scaled(wood, Math.abs(x * 3.2 - board) < 0.035 ? shade * 0.6 : shade)
  }
  const plant = (x: number, z: number, tall: number): Part[] => [
    {
      solid: cone([x, 0.17, z], 0.12, 0.17, 0.17, 0.02),
      material: { colour: hex(pick(random, ['#c9714a', '#e8e2d6', '#4a5a66'])), gloss: 0.3 },
    },
    {
      solid: joinedSolids(
        ...Array.from({ length: 11 }, (_, index) => {
          const turn = index * 2.4
          const [dx, dz] = [Math.sin(turn) * (0.12 + random() * 0.22), Math.cos(turn) * (0.12 + random() * 0.22)]
          return rod([x, 0.3, z], [x + dx, 0.3 + tall * (0.55 + random() * 0.45), z + dz], 0.018, 0.055)
        }),
      ),
      material: { colour: hex('#4f7d48'), gloss: 0.35 },
    },
  ]
  const shell: Solid = without(box([0, 1.5, -0.3], [3.1, 1.62, 2.72], 0.01), box([0, 1.5, 0.2], [3, 1.5, 3.1], 0.01))
  const opening = joinedSolids(box([-1.05, 1.62, -2.95], [0.78, 0.78, 0.5], 0.01))
  const parts: Part[] = [
    {
      solid: without(shell, opening),
      material: {
        colour: (x, y, z) => (y < 0.02 ? floorTone(x, z) : y < 0.14 ? [0.93, 0.92, 0.9] : wall),
        gloss: 0.06,
      },
    },
    {
      solid: box([-1.05, 1.62, -3.12], [0.9, 0.9, 0.02], 0.005),
      material: {
        colour: (x, y) => (y < 1.25 + Math.sin(x * 4) * 0.1 && !dark ? mixed(outside, hex('#6f9a5c'), 0.6) : outside),
        glow: dark ? 0.4 : 0.95,
      },
    },
    {
      solid: without(
        box([-1.05, 1.62, -2.76], [0.85, 0.85, 0.05], 0.01),
        joinedSolids(
          box([-1.45, 1.62, -2.76], [0.36, 0.77, 0.2], 0.005),
          box([-0.65, 1.62, -2.76], [0.36, 0.77, 0.2], 0.005),
        ),
      ),
      material: { colour: [0.94, 0.93, 0.9], gloss: 0.3 },
    },
    {
      solid: melted(
        0.05,
        box([0.85, 0.32, -2.12], [0.98, 0.16, 0.42], 0.09),
        box([0.85, 0.66, -2.46], [0.98, 0.3, 0.13], 0.1),
        box([-0.16, 0.46, -2.14], [0.12, 0.24, 0.42], 0.09),
        box([1.86, 0.46, -2.14], [0.12, 0.24, 0.42], 0.09),
      ),
      material: { colour: sofa, gloss: 0.03, bumps: (x, y, z) => (noise(x * 60, y * 60 + z * 60) - 0.5) * 0.004 },
    },
    {
      solid: joinedSolids(
        box([0.4, 0.62, -2.18], [0.21, 0.19, 0.08], 0.07),
        box([1.4, 0.62, -2.18], [0.21, 0.19, 0.08], 0.07),
      ),
      material: { colour: mixed(sofa, [1, 0.95, 0.85], 0.68), gloss: 0.03 },
    },
    {
      solid: joinedSolids(
        drum([0.55, 0.34, -0.95], 0.52, 0.022, 0.015),
        ...[0, 2.09, 4.19].map((turn) =>
          rod(
            [0.55 + Math.sin(turn) * 0.34, 0.33, -0.95 + Math.cos(turn) * 0.34],
            [0.55 + Math.sin(turn) * 0.42, 0.01, -0.95 + Math.cos(turn) * 0.42],
            0.022,
          ),
        ),
      ),
      material: { colour: scaled(wood, 1.15), gloss: 0.4 },
    },
    {
      solid: joinedSolids(
        cone([0.4, 0.43, -0.98], 0.055, 0.065, 0.065, 0.01),
        box([0.74, 0.378, -0.9], [0.12, 0.016, 0.085], 0.006),
      ),
      material: { colour: [0.92, 0.9, 0.86], gloss: 0.6 },
    },
    {
      solid: drum([0.5, 0.006, -1.05], 1.28, 0.008, 0.004),
      material: {
        colour: (x, _y, z) =>
          Math.abs(((Math.sqrt((x - 0.5) ** 2 + (z + 1.05) ** 2) * 5) % 1) - 0.5) < 0.2
            ? mixed(sofa, [1, 1, 1], 0.72)
            : mixed(sofa, [1, 1, 1], 0.5),
        gloss: 0.02,
      },
    },
    {
      solid: joinedSolids(rod([2.42, 0.02, -2.32], [2.42, 1.5, -2.32], 0.016), drum([2.42, 0.02, -2.32], 0.15, 0.015)),
      material: { colour: hex('#3a3a3e'), gloss: 0.5 },
    },
    {
      solid: cone([2.42, 1.62, -2.32], 0.24, 0.15, 0.16, 0.01),
      material: { colour: [1, 0.86, 0.62], gloss: 0.05, glow: dark ? 1.1 : 0.25 },
    },
    {
      solid: without(
        box([0.85, 1.72, -2.79], [0.46, 0.34, 0.025], 0.01),
        box([0.85, 1.72, -2.75], [0.42, 0.3, 0.03], 0.005),
      ),
      material: { colour: scaled(wood, 0.7), gloss: 0.3 },
    },
    {
      solid: box([0.85, 1.72, -2.79], [0.42, 0.3, 0.012], 0.002),
      material: {
        colour: (x, y) =>
          y < 1.66 + Math.sin(x * 5) * 0.06
            ? sofa
            : Math.sqrt((x - 1) ** 2 + (y - 1.84) ** 2) < 0.07
              ? hex('#f4d58a')
              : mixed(wall, sofa, 0.22),
        gloss: 0.2,
      },
    },
    ...plant(-2.3, -2.2, 1),
    ...plant(-0.1, -2.45, 0.55),
  ]
  return layersStage(async (width, height) => {
    const scale = Math.min(1, 600 / Math.max(width, height))
    const picture = photographed(
      {
        parts,
        eye: [0.05, 1.28, 2.35],
        target: [0.12, 0.98, -2],
        opening: 1.02 * Math.min(1, height / width + 0.2),
        key: dark ? [0.5, 0.55, 0.66] : [-0.42, 0.55, 0.72],
        keyColour: dark ? [0.75, 0.54, 0.34] : [0.95, 0.88, 0.76],
        fill: dark ? [0.26, 0.24, 0.3] : [0.62, 0.62, 0.64],
        farthest: 9,
      },
      Math.round(width * scale),
      Math.round(height * scale),
    )
    return [{ picture: await resized(picture, width, height), near: 0 }]
  }, works)
}
