// A wreath of roses, small blossoms and leaves for heads in photos.
import type { Made } from '@server/generator/headwear/crowns'
import type { Ring } from '@server/generator/headwear/headFit'
import { noiseFrom, pick, randomFrom } from '@server/generator/pixels/random'
import { blend, hex, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { cross, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

const noise = noiseFrom(5)

/** Where something grows: its own directions. */
interface Foot {
  place: Vec
  out: Vec
  side: Vec
  up: Vec
}

interface Blade {
  long: number
  wide: number
  /** How far its tip stands off, and how it bends on its way. */
  lift: number
  curl: number
  /** Petals are broad at their end, leaves have a tip. */
  round?: boolean
}

/** A thin leaf or petal with a fold along its middle; light comes through it. */
function blade(foot: Foot, way: number, { long, wide, lift, curl, round }: Blade, surface: Surface): Mesh {
  const { place, out, side, up } = foot
  const along = plus(times(side, Math.cos(way)), times(up, Math.sin(way)))
  const across = plus(times(side, -Math.sin(way)), times(up, Math.cos(way)))
  return sheet(
    8,
    12,
    (u, v) => {
      const x = (u - 0.5) * 2
      const half =
        wide *
        (round
          ? Math.sqrt(Math.max(0, 1 - (2 * v ** 0.62 - 1) ** 4))
          : Math.sin(Math.PI * (0.04 + 0.96 * v) ** 0.8) ** 0.9)
      // A petal is a shallow bowl.
      const away = lift * v + curl * v * v + (round ? x * x * half * 0.35 : -Math.abs(x) * half * 0.25)
      return plus(plus(place, times(along, v * long)), plus(times(across, x * half), times(out, away)))
    },
    surface,
  )
}

const leafOf = (green: Light): Surface => ({
  paint(spot) {
    const vein = smoothStep(Math.abs(spot.u - 0.5), 0.06, 0.01) * 0.35
    const ribs = 0.12 * Math.sin((spot.v + Math.abs(spot.u - 0.5) * 0.9) * 44)
    const tone = 0.85 + noise(spot.x * 3, spot.y * 3) * 0.4 + vein + ribs * 0.4
    ;[spot.red, spot.green, spot.blue] = [green[0] * tone, green[1] * tone, green[2] * tone]
    spot.soft = 0.5
    spot.gloss = 0.12
    spot.tight = 14
  },
})

const petalOf = (tone: Light): Surface => ({
  paint(spot) {
    // Deeper and warmer towards the heart, paler at the rim.
    const deep = mix(0.62, 1.12, smoothStep(spot.v, 0.05, 0.95)) * (0.94 + noise(spot.u * 9, spot.v * 2) * 0.12)
    ;[spot.red, spot.green, spot.blue] = [tone[0] * deep ** 0.7, tone[1] * deep ** 1.15, tone[2] * deep]
    spot.soft = 1
    spot.gloss = 0.03
    spot.tight = 8
  },
})

/** Petals in rings, each steeper than the one around it. */
function rose(foot: Foot, size: number, tone: Light, random: () => number): Mesh[] {
  const rings = [
    { petals: 6, long: 1, wide: 0.58, lift: 0.3, from: 0.1, curl: -0.12 },
    { petals: 6, long: 0.82, wide: 0.5, lift: 0.55, from: 0.1, curl: -0.1 },
    { petals: 5, long: 0.62, wide: 0.42, lift: 0.75, from: 0.08, curl: -0.05 },
    { petals: 5, long: 0.42, wide: 0.32, lift: 0.85, from: 0.06, curl: 0 },
    { petals: 3, long: 0.24, wide: 0.22, lift: 0.85, from: 0.03, curl: 0.05 },
  ]
  const petal = petalOf(tone)
  const inner = petalOf(scaled(tone, 0.85))
  return rings.flatMap(({ petals, long, wide, lift, from, curl }, ring) => {
    const first = random() * 6
    return Array.from({ length: petals }, (_, index) => {
      const way = first + (index / petals) * 2 * Math.PI + (random() - 0.5) * 0.25
      const place = plus(
        foot.place,
        plus(times(foot.side, Math.cos(way) * from * size), times(foot.up, Math.sin(way) * from * size)),
      )
      const own = size * (0.92 + random() * 0.16)
      return blade(
        { ...foot, place },
        way,
        { long: long * own, wide: wide * own, lift: lift * own, curl: curl * own, round: true },
        ring > 1 ? inner : petal,
      )
    })
  })
}

function daisy(foot: Foot, size: number, tone: Light, random: () => number): Mesh[] {
  const petal = petalOf(tone)
  const first = random() * 6
  const heart: Surface = {
    paint(spot) {
      const rough = 0.7 + noise(spot.u * 40, spot.v * 40) * 0.5
      ;[spot.red, spot.green, spot.blue] = [0.62 * rough, 0.36 * rough, 0.05 * rough]
    },
  }
  return [
    ...Array.from({ length: 9 }, (_, index) =>
      blade(
        foot,
        first + (index / 9) * 2 * Math.PI,
        { long: size, wide: size * 0.22, lift: size * 0.2, curl: 0, round: true },
        petal,
      ),
    ),
    ball(plus(foot.place, times(foot.out, size * 0.1)), times([1, 1, 1], size * 0.24), heart, 8),
  ]
}

const greens = ['#5c7a48', '#7d9663', '#48663c', '#8fa27c'].map(hex)
const cream = hex('#f3e9da')

/** `colour` is that of its roses. */
export function wreath(ring: Ring, colour: Light): Made {
  const random = randomFrom(4)
  const footAt = (turn: number, up: number, out: number): Foot => {
    const place = ring.at(turn, out, up)
    const away = unit([Math.sin(turn), 0.28, Math.cos(turn)])
    const side = unit(cross([0, 1, 0], away))
    return { place, out: away, side, up: cross(away, side) }
  }
  const reach = 1.9
  const twig = tube(
    Array.from({ length: 61 }, (_, index) => ring.at((index / 30 - 1) * reach, 0.1, 0.25 * Math.sin(index * 0.9))),
    () => 0.16,
    leafOf(hex('#5a4a30')),
    6,
  )
  const meshes = [twig]
  for (let index = 0; index < 96; index++) {
    const turn = ((index + random()) / 48 - 1) * reach
    const foot = footAt(turn, (random() - 0.5) * 1.1, 0.1)
    // Most of them follow the wreath, some stand out of it.
    const way = (random() < 0.5 ? 0 : Math.PI) + (random() - 0.5) * 1.9
    const long = 1.9 + random() * 1.2
    meshes.push(blade(foot, way, { long, wide: long * 0.2, lift: 0.5, curl: -0.3 }, leafOf(pick(random, greens))))
  }
  const tones = [colour, blend(colour, cream, 0.62), cream, blend(colour, cream, 0.3)]
  for (let index = -6; index <= 6; index++) {
    const turn = (index / 6) * reach * 0.96
    // The largest stand above the forehead.
    const size = mix(1.35, 0.8, Math.abs(index) / 6) * (index % 2 ? 0.8 : 1)
    meshes.push(...rose(footAt(turn, (random() - 0.5) * 0.8, 0.2), size, tones[(index + 12) % 4]!, random))
    for (const way of [-1, 1])
      meshes.push(
        ...daisy(footAt(turn + 0.16, way * (0.75 + random() * 0.4), 0.5), 0.55 + random() * 0.2, cream, random),
      )
  }
  return { front: meshes, back: [] }
}
