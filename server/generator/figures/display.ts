import { solid } from '@server/generator/characters/surfaces'
import { figureFloor } from '@server/generator/figures/body/legs'
import { noiseFrom } from '@server/generator/pixels/random'
import { blend, hex, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, moved, type Spot, type Surface, sheet } from '@server/generator/render/mesh'
import { plus, times, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

export type FigureBase = 'stand' | 'box' | 'shelf'

/** Everything is made of the same smooth stuff. */
export const moulded = (surface: Surface): Surface => ({
  ...surface,
  paint(spot) {
    surface.paint(spot)
    spot.soft *= 0.7
    if (surface.light) return
    if (surface.strands) return
    // Felt and wool stay dull.
    if (spot.gloss > 0.03) spot.gloss = Math.max(spot.gloss, 0.16)
    spot.tight = Math.min(spot.tight, 22)
  },
})

/** From where a figure in its display is seen. */
export const figureEye: Vec = [16, 12, 150]

/** A round plate of the same stuff. */
function roundStand(surface: Surface = solid(hex('#f4efe6'), 0.12, 20)): Mesh {
  const [wide, thick, edge] = [9.6, 2, 0.55]
  return sheet(
    128,
    22,
    (u, v) => {
      const turn = u * 2 * Math.PI
      const row = Math.round(v * 22)
      // Flat on top, round at both its edges.
      const bend = (step: number) => (step / 8) * (Math.PI / 2)
      const [size, y] =
        row < 3
          ? [(row / 3) * (wide - edge), 0]
          : row < 12
            ? [wide - edge + edge * Math.sin(bend(row - 3)), edge * (Math.cos(bend(row - 3)) - 1)]
            : row < 21
              ? [wide - edge + edge * Math.cos(bend(row - 12)), -thick + edge * (1 - Math.sin(bend(row - 12)))]
              : [0, -thick]
      return [Math.sin(turn) * size, figureFloor + y, Math.cos(turn) * size]
    },
    surface,
    true,
  )
}

/** A board with six flat sides. */
function slab([left, low, back]: Vec, [right, high, front]: Vec, surface: Surface): Mesh[] {
  const side = (corner: Vec, along: Vec, across: Vec) =>
    sheet(1, 1, (u, v) => plus(corner, plus(times(along, u), times(across, v))), surface)
  const [x, y, z] = [right - left, high - low, front - back]
  return [
    side([left, high, front], [x, 0, 0], [0, -y, 0]),
    side([left, high, back], [x, 0, 0], [0, 0, z]),
    side([left, low, front], [x, 0, 0], [0, 0, -z]),
    side([left, high, back], [0, 0, z], [0, -y, 0]),
    side([right, high, front], [0, 0, -z], [0, -y, 0]),
  ]
}

/** Walls and floors of a studio: their own light, and no hard shadows. */
const lit = (colour: Light, light: (spot: Spot) => number): Surface => ({
  light: true,
  paint(spot) {
    ;[spot.red, spot.green, spot.blue] = scaled(colour, light(spot))
    spot.glow = 1
    // Seen straight on, whatever way it lies: no lamp from behind reaches it.
    ;[spot.nx, spot.ny, spot.nz] = figureEye
  },
})

const grained = (colour: Light): Surface => {
  const noise = noiseFrom(31)
  return solid(colour, 0.08, 20, (spot) => {
    const ring =
      noise(spot.x * 0.06 + 9, spot.z * 0.9 + spot.y * 0.9) * 0.4 + noise(spot.x * 0.2, spot.z * 5 + spot.y * 5) * 0.2
    const shade = 0.78 + ring
    spot.red *= shade
    spot.green *= shade
    spot.blue *= shade
  })
}

/** Half the width of the box that toys are sold in, and its inner height above the origin. */
export const boxSize = { wide: 17, tall: 28.5 }

/** Where the figure stands: everything around it, up to the edges of the picture. */
export function displayOf(base: FigureBase, clothes: readonly string[], seed: number, wall: Light): Mesh[] {
  const [main, second] = clothes.map(hex) as [Light, Light]
  const far = 140
  const low = figureFloor
  // The wall faces the camera, so that its light is even.
  const [right, up, ahead] = figureEye
  const back = (z: number) =>
    sheet(
      1,
      1,
      (u, v) => {
        const [x, y] = [(u - 0.5) * 2 * far, far - v * 2 * far]
        return [x, y, z - (x * right + y * up) / ahead]
      },
      lit(wall, ({ x, y }) => 1.08 - 0.2 * smoothStep(Math.hypot(x * 0.8, y + 8), 8, 52)),
    )
  /** A table that hides the lamp's light near what stands on it, most on the far side; `away` is the distance from it. */
  const table = (ground: number, away: (x: number, z: number) => number) =>
    slab(
      [-far, ground - 5, -60],
      [far, ground, 60],
      lit(wall, ({ x, z }) => {
        const near = Math.exp(-((Math.max(0, away(x, z)) / 1.7) ** 2))
        const thrown = Math.exp(-((Math.max(0, away(x - 4, z + 4)) / 6) ** 2))
        return (1.08 + 0.1 * smoothStep(z, -50, 20)) * (1 - 0.3 * near) * (1 - 0.18 * thrown)
      }),
    )
  if (base === 'stand')
    return [
      roundStand(
        [solid(blend(second, [1, 1, 1], 0.62), 0.12, 20), grained(hex('#b98552')), solid(scaled(wall, 0.5), 0.12, 20)][
          seed % 3
        ],
      ),
      back(-60),
      ...table(low - 2, (x, z) => Math.hypot(x, z) - 8.6),
    ]
  if (base === 'shelf') {
    const wood = grained(hex('#b07a4a'))
    const books = [main, hex('#e9c46a')].flatMap((colour, index) =>
      slab(
        [12.8 + index * 2.2, low, -11],
        [14.9 + index * 2.2, low + 12 + index * 1.3, -3],
        solid(scaled(colour, 0.85), 0.1, 20),
      ),
    )
    const pot: Vec = [-14.6, low + 2.5, -6.5]
    const leaves = Array.from({ length: 9 }, (_, index): Mesh => {
      const turn = index * 2.4
      const reach = 1.2 + (index % 3) * 0.9
      return moved(
        ball([0, 0, 0], [0.7, 3.1, 0.32], solid(hex(index % 2 ? '#4f8a4c' : '#6aa862'), 0.15, 14), 9),
        ([x, y, z]) => {
          const out = ((y + 3.1) / 6.2) * reach
          return plus(pot, [
            x * Math.cos(turn) + z * Math.sin(turn) + Math.sin(turn) * out,
            y + 5.6 - (index % 3) * 0.7,
            z * Math.cos(turn) - x * Math.sin(turn) + Math.cos(turn) * out,
          ])
        },
      )
    })
    return [
      back(-12),
      ...slab([-far, low - 9, -12], [far, low, 14], wood),
      ...books,
      ball(pot, [2.8, 2.6, 2.8], solid(hex('#d9dfe4'), 0.4, 26)),
      ...leaves,
    ]
  }
  // An open box with a printed back, as toys are sold in. It throws no shadow into itself.
  const inside = (colour: Light, print?: (spot: Spot) => void): Surface => ({
    ...solid(colour, 0, 20, print),
    light: true,
  })
  const card = inside(hex('#f4efe6'))
  const inner = inside(blend(wall, [1, 1, 1], 0.1), (spot) => {
    const ray = Math.sin(Math.atan2(spot.x, spot.y + 2) * 14)
    const light = mix(0.86, 1, smoothStep(ray, -0.06, 0.06))
    spot.red *= light
    spot.green *= light
    spot.blue *= light
  })
  const { wide, tall } = boxSize
  return [
    back(-60),
    ...table(low - 3, (x, z) => Math.max(Math.abs(x) - wide - 1, Math.abs(z) - 12)),
    ...slab([-wide, low - 1, -11], [wide, tall, -10], inner),
    ...slab([-wide - 1, low - 3, -11], [-wide, tall + 1, 12], card),
    ...slab([wide, low - 3, -11], [wide + 1, tall + 1, 12], card),
    ...slab([-wide - 1, tall, -11], [wide + 1, tall + 1, 12], card),
    ...slab([-wide - 1, low - 3, -11], [wide + 1, low, 12], card),
    ...slab([-wide + 3, low - 2.4, 12], [wide - 3, low - 0.6, 12.2], solid(main, 0.1, 20)),
  ]
}
