import { bands, type Strand } from '@server/generator/characters/strands'
import type { EyeForm, Sculpture } from '@server/generator/heads/sculpture'
import { randomFrom } from '@server/generator/pixels/random'
import { blend, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { plus, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

const sides = [-1, 1] as const

/** They look at the viewer, whose way the head has gone half already, and a window shines in them. */
export const eyeBalls = ({ eye, age: { grown } }: Sculpture, iris: Light, ahead: Vec): Mesh[] =>
  sides.map((side) => {
    const [x, y, z] = eye.centre
    // Large eyes that meet before the face would squint.
    const gaze = unit([ahead[0] * 0.55 + side * 0.02, ahead[1] * 0.5 + mix(0.09, 0.06, grown), 1])
    const size = (eye.wide * mix(0.63, 0.52, grown)) / eye.radius
    return ball(
      [x * side, y, z],
      [eye.radius, eye.radius, eye.radius],
      {
        light: true,
        paint(spot) {
          const [dx, dy] = [spot.nx - gaze[0], spot.ny - gaze[1]]
          const apart = Math.hypot(dx, dy) / size
          const white: Light = [0.86, 0.85, 0.86]
          let colour = blend(white, [0.72, 0.5, 0.46], 0.35 * smoothStep(apart, 1.25, 1.65))
          let glow = 0.28
          if (apart < 1.05) {
            const angle = Math.atan2(dy, dx)
            const rays = Math.sin(angle * 19 + side) * 0.5 + Math.sin(angle * 37 + 1.7) * 0.5
            // Light falls in from above and gathers opposite.
            const light =
              mix(0.55, 1.9, smoothStep(dy / size, 0.3, -0.7)) * (1 + 0.14 * rays * smoothStep(apart, 0.4, 0.7))
            const edge = 1 - 0.8 * smoothStep(apart, 0.8, 1)
            const own = scaled(iris, light * edge * (1 + 0.35 * smoothStep(apart, 0.75, 0.5)))
            const pupil = smoothStep(apart, 0.5, 0.44)
            colour = blend(colour, blend(own, [0.004, 0.003, 0.003], pupil), smoothStep(apart, 1.05, 0.97))
            glow = 0.5
          }
          const lid = mix(0.42, 1, smoothStep(Math.cos(spot.v * Math.PI), 0.66, 0.25))
          colour = scaled(colour, lid)
          const [right, up] = [dx / size, dy / size]
          const window = Math.hypot((right + 0.33) / mix(0.25, 0.19, grown), (up - 0.33) / mix(0.28, 0.21, grown))
          const second = Math.hypot((right - 0.33) / 0.12, (up + 0.33) / 0.12)
          const shine = Math.max(smoothStep(window, 1.12, 0.88), 0.5 * smoothStep(second, 1.2, 0.6))
          ;[spot.red, spot.green, spot.blue] = blend(colour, [1, 1, 1], shine)
          spot.glow = Math.max(glow, shine)
        },
      },
      40,
    )
  })

/** A place on the edge of the upper lid: 0 is the inner corner, 1 the outer one. */
function lidAt({ centre, radius, wide, upper, tilt }: EyeForm, share: number, off: number): Vec {
  const x = mix(-wide, wide, share)
  const top = (wide * wide + upper * upper) / (2 * upper)
  const y = Math.sqrt(Math.max(0, top * top - x * x)) - top + upper
  const [out, up] = [x * Math.cos(tilt) - y * Math.sin(tilt), y * Math.cos(tilt) + x * Math.sin(tilt)]
  const reach = radius + off
  return [centre[0] + out, centre[1] + up, centre[2] + Math.sqrt(Math.max(0.1, reach * reach - out * out - up * up))]
}

const dark: Surface = {
  light: true,
  paint(spot) {
    ;[spot.red, spot.green, spot.blue] = [0.02, 0.011, 0.009]
  },
}

/** The dark edge of the lid; on girls it ends in a wing, and some lashes stand out. */
export const lashes = ({ eye }: Sculpture, girl: boolean): Mesh[] =>
  sides.flatMap((side) => {
    const mirrored = ([x, y, z]: Vec): Vec => [x * side, y, z]
    const wing = girl ? 0.62 : 0
    const end = lidAt(eye, 0.97, 0.2)
    const edge = [
      ...Array.from({ length: 28 }, (_, index) => lidAt(eye, 0.04 + (index / 28) * 0.93, 0.2)),
      ...Array.from({ length: 7 }, (_, index): Vec => {
        const way = (index / 6) * wing
        return plus(end, [way * 0.85, way * 0.1 + way * way * 0.9, -way * 0.35])
      }),
    ]
    const thick = (share: number) => smoothStep(share, 0, 0.25) * smoothStep(share, 1.02, 0.74)
    const line = tube(edge.map(mirrored), (share) => 0.02 + (girl ? 0.12 : 0.05) * thick(share), dark, 8)
    const single = [0.64, 0.76, 0.88].map((share) => {
      const root = lidAt(eye, share, 0.2)
      const aside = 0.1 + 0.9 * (share - 0.45)
      const path = [0, 0.33, 0.67, 1].map((way) =>
        mirrored(plus(root, [aside * way, (0.42 - 0.3 * aside) * way ** 1.4, 0.3 * Math.sin(way * 2.4)])),
      )
      return tube(path, (way) => 0.085 * (1 - 0.85 * way), dark, 6)
    })
    return girl ? [line, ...single] : [line]
  })

/** Soft brows of single hairs; `thick` is 1 for usual ones. */
export function browsOf({ brow, front, age: { strong } }: Sculpture, colour: Light, thick: number, seed: number): Mesh {
  const random = randomFrom(seed)
  const place = (along: number, across: number): [number, number] => {
    const way = clamp(along) * (brow.length - 1)
    const from = Math.min(brow.length - 2, way | 0)
    const [one, other] = [brow[from]!, brow[from + 1]!]
    const half =
      mix(0.33, 0.4, strong) * thick * (1 - 0.7 * smoothStep(along, 0.45, 1)) * smoothStep(along, -0.12, 0.22)
    return [mix(one[0], other[0], way - from), mix(one[1], other[1], way - from) + across * half]
  }
  const strands: Strand[] = []
  const tones: number[] = []
  for (const side of sides)
    for (let index = 0; index < 800; index++) {
      const [along, across] = [random() * 0.93, random() + random() - 1]
      const line: Vec[] = []
      const out: Vec[] = []
      // At the nose they stand up, then they lie down along the bow.
      const stands = 0.5 * smoothStep(along, 0.25, 0)
      for (let step = 0; step <= 4; step++) {
        const [x, y] = place(along + step * 0.045 * (1 - stands), across * (1 - 0.07 * step))
        const up = y + step * 0.11 * (stands + 0.15)
        line.push([x * side, up, front(x, up) + 0.05 + 0.07 * Math.sin((step / 4) * Math.PI)])
        out.push(unit([x * 0.12 * side, 0.2, 1]))
      }
      strands.push({ line, out })
      tones.push(0.75 + random() * 0.6)
    }
  return bands(strands, (_, share) => 0.055 * (1 - share * 0.7), {
    strands: true,
    light: true,
    paint(spot) {
      ;[spot.red, spot.green, spot.blue] = scaled(colour, tones[Math.floor(spot.u)] ?? 1)
      spot.gloss = 0.04
    },
  })
}

/** What a laugh shows: one row of teeth, and the tongue below. */
export function insideMouth({ mouth, age: { grown } }: Sculpture): Mesh[] {
  const open = mouth.gap(0)
  if (open < 0.25) return []
  const half = mouth.half * 0.86
  const count = grown > 0.3 ? 8 : 6
  const teeth = sheet(
    160,
    6,
    (u, v) => {
      const x = (u * 2 - 1) * half
      const tooth = (u * count) % 1
      // Milk teeth are small and round.
      const round = mix(0.3, 0.1, grown)
      const tall =
        Math.min(mix(0.6, 1, grown), open * mix(0.6, 0.74, grown)) *
        (1 - 0.3 * (x / half) ** 4) *
        (1 - round * Math.abs(tooth * 2 - 1) ** 4)
      return [x, mouth.line(x) + 0.12 - v * (tall + 0.12), mouth.depth(x) - 0.42 - 0.1 * (x / half) ** 2]
    },
    {
      light: true,
      paint(spot) {
        const gap = smoothStep(0.5 - Math.abs(((spot.u * count) % 1) - 0.5), 0.07, 0.015)
        const side = 1 - 0.5 * smoothStep(Math.abs(spot.u - 0.5), 0.28, 0.5)
        ;[spot.red, spot.green, spot.blue] = scaled(
          [0.93, 0.9, 0.84],
          side * (1 - mix(0.3, 0.14, grown) * gap) * mix(0.62, 1, smoothStep(spot.v, 0.1, 0.5)),
        )
        spot.glow = 0.2
        spot.gloss = 0.1
      },
    },
  )
  const low = mouth.line(0) - open
  const tongue = ball([0, low - 0.05, mouth.depth(0) - 1.1], [half * 0.6, 0.42, 0.8], {
    light: true,
    paint(spot) {
      ;[spot.red, spot.green, spot.blue] = [0.62, 0.17, 0.17]
      spot.gloss = 0.12
    },
  })
  return [teeth, tongue]
}
