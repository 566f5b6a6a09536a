import { layered, noiseFrom } from '@server/generator/pixels/random'
import type { Light } from '@server/generator/render/colour'
import { type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { drawnOn } from '@server/generator/render/texture'
import type { Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Height, half width, half depth and middle of the body from the throat down. */
const rings: [y: number, wide: number, deep: number, z: number, square: number][] = [
  [-2, 5.2, 5.4, -5, 2],
  [-8.5, 4.9, 5.1, -5.3, 2],
  [-12, 5.2, 5.2, -5.9, 2],
  [-14, 6.9, 5.6, -6.3, 2],
  [-15.7, 10.4, 6.1, -6.6, 2.1],
  [-17.6, 14.6, 6.8, -6.7, 2.2],
  [-20.2, 18.4, 7.6, -6.6, 2.4],
  [-24, 20.6, 8.6, -6.2, 2.6],
  [-32, 21.4, 9.6, -5.6, 2.7],
  [-52, 20.6, 10, -5.4, 2.7],
]

export interface Build {
  /** 1 for a grown person. */
  scale: number
  shoulders: number
  neck: number
}

function profile(down: number, part: number): number {
  const way = clamp(down) * (rings.length - 1)
  const from = Math.min(rings.length - 2, Math.floor(way))
  const share = way - from
  const [a, b, c, d] = [
    rings[Math.max(0, from - 1)]![part]!,
    rings[from]![part]!,
    rings[from + 1]![part]!,
    rings[Math.min(rings.length - 1, from + 2)]![part]!,
  ]
  return (
    0.5 * (2 * b + (c - a) * share + (2 * a - 5 * b + 4 * c - d) * share ** 2 + (3 * b - a - 3 * c + d) * share ** 3)
  )
}

/** Where a height of the body lies on the flat drawing of its clothes. */
export const drawingHeight = (down: number) => (top - profile(down, 0)) * 10

/** A place on the body: `turn` goes around from the front, `down` from 0 at the throat to 1. */
export function bodyAt(turn: number, down: number, { scale, shoulders, neck }: Build, off = 0): Vec {
  const value = (part: number) => profile(down, part)
  const y = value(0)
  const below = smoothStep(y, -13, -19)
  const size = mix(neck, shoulders, below)
  const power = 2 / value(4)
  const [sin, cos] = [Math.sin(turn), Math.cos(turn)]
  const lower = y < -4 ? -4 + (y + 4) * mix(0.84, scale, 0.6) : y
  return [
    Math.sign(sin) * Math.abs(sin) ** power * (value(1) * size * scale + off),
    lower + off * 0.55 * below,
    Math.sign(cos) * Math.abs(cos) ** power * (value(2) * mix(neck, 1, below) * scale + off) + value(3),
  ]
}

export function skinBody(tone: Light, build: Build): Mesh {
  return sheet(
    72,
    54,
    (u, v) => bodyAt((u - 0.5) * 2 * Math.PI, v, build),
    {
      paint(spot) {
        ;[spot.red, spot.green, spot.blue] = tone
        spot.soft = 1
        spot.gloss = 0.06
        spot.tight = 12
        // The bones below the throat catch light.
        const [x, y] = [Math.abs(spot.x), spot.y]
        const bone =
          Math.exp(-(((y + 16.4 * build.scale - x * 0.12) / 0.8) ** 2)) * smoothStep(x, 1.2, 3) * smoothStep(x, 12, 8)
        spot.ny += bone * 0.35
        spot.nz -= bone * 0.1
      },
    },
    true,
  )
}

/** Clothes are painted flat: 480 × 400 units for the 48 cm from shoulder to shoulder, the top at the throat. */
export interface Cloth {
  drawing: string
  /** Depth of folds: 0 stiff, 1 soft. */
  folds: number
  gloss?: number
  /** Distance from the skin. */
  loose?: number
  knit?: boolean
}

const [width, height] = [960, 800]
const top = -10.5
/** Clothes begin where the neck ends; what stands up around it is made of bands. */
const start = 0.33

export async function clothBody(
  { drawing, folds, gloss = 0, loose = 0.5, knit }: Cloth,
  build: Build,
  seed: number,
): Promise<Mesh> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 480 400">${drawing}</svg>`
  const drawn = await drawnOn(svg, width, height)
  const noise = noiseFrom(seed)
  const surface: Surface = {
    cut: drawn.cut,
    paint(spot) {
      drawn.paint(spot)
      spot.gloss = gloss
      spot.tight = 24
      spot.soft = 0.15
      // Fine hairs on cloth catch light where it turns away.
      const fuzz = 0.92 + 0.55 * (1 - clamp(spot.nz)) ** 2
      spot.red *= fuzz
      spot.green *= fuzz
      spot.blue *= fuzz
      // Cloth hangs from the shoulders: folds run from there down and towards the middle.
      const [x, y] = [spot.u * 48 - 24, spot.v * 40]
      const lean = x * 0.9 + clamp(x / 5, -1, 1) * y * 0.32
      const bend = (dx: number) => layered(noise, (lean + dx) * 0.2 + 40, y * 0.045 + 9, 2)
      const fold = (bend(0.5) - bend(-0.5)) * folds * 4.6
      spot.nx -= fold
      spot.ny -= fold * 0.25
      if (knit) {
        const stitch = Math.sin(x * 9) * 0.16
        spot.nx += stitch
        spot.ny += Math.sin(y * 8 + Math.abs(Math.sin(x * 4.5)) * 2) * 0.12
      }
    },
  }
  const mesh = sheet(
    96,
    64,
    (u, v) => bodyAt((u - 0.5) * 2 * Math.PI, start + v * (1 - start), build, loose),
    surface,
    true,
  )
  for (let index = 0; index < mesh.uv.length / 2; index++) {
    const [x, z] = [mesh.points[index * 3]!, mesh.points[index * 3 + 2]!]
    const down = start + (1 - start) * mesh.uv[index * 2 + 1]!
    // The back keeps what lies at the sides, so that no button shows there.
    const flat = z < -7 ? Math.sign(x || 1) * Math.max(Math.abs(x), 19) : x
    mesh.uv.set([(flat / build.scale + 24) / 48, drawingHeight(down) / 400], index * 2)
  }
  return mesh
}

/** A band that follows the body around the neck, from `from` to `to` (as `down` in `bodyAt`, which may change with the turn). */
export function band(
  build: Build,
  surface: Surface,
  from: (turn: number) => [down: number, off: number],
  to: (turn: number) => [down: number, off: number],
  open = 0,
  arch = 0.5,
): Mesh {
  return sheet(
    72,
    8,
    (u, v) => {
      const turn = open + u * (2 * Math.PI - open * 2)
      const [a, b] = [from(turn), to(turn)]
      return bodyAt(turn, mix(a[0], b[0], v), build, mix(a[1], b[1], v) + Math.sin(v * Math.PI) * arch)
    },
    surface,
    open === 0,
  )
}

/** A soft roll of cloth around the neck: hoods and scarves. */
export function roll(
  build: Build,
  surface: Surface,
  thick: (front: number) => number,
  down: (front: number) => number,
  open = 0,
): Mesh {
  // The seam of a closed roll lies at the neck.
  const start = open || Math.PI
  const path = Array.from({ length: 49 }, (_, index) => {
    const turn = start + (index / 48) * (2 * Math.PI - open * 2)
    const front = Math.cos(turn) * 0.5 + 0.5
    return bodyAt(turn, down(front), build, thick(front) * 0.2)
  })
  return tube(
    path,
    (share) =>
      thick(Math.cos(start + share * (2 * Math.PI - open * 2)) * 0.5 + 0.5) *
      (open ? Math.sin(Math.PI * clamp(share, 0.06, 0.94)) ** 0.3 : 1),
    surface,
    14,
    open === 0,
  )
}
