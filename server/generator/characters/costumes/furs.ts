// Furs of single hairs.
import type { Build } from '@server/generator/characters/body'
import { placeOn } from '@server/generator/characters/costumes/tailoring'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import type { Light } from '@server/generator/render/colour'
import { type Mesh, type Surface, sheet } from '@server/generator/render/mesh'
import { cross, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix } from '@/platform/numbers'

const noise = noiseFrom(5)

/** A surface by two shares, as `sheet` has it. */
type Patch = (u: number, v: number) => Vec

interface Pelt {
  /**
   * Each hair costs ten points and eight triangles, so this number sets the weight of the mesh.
   */
  hairs: number
  /**
   * Length from root to tip before chance scales it by about 0.65 to 1.25: 1.7 gives hairs of
   * roughly 1.1 to 2.1.
   */
  long: number
  /** How far hairs stand up: 0 combed flat, 1 straight out. */
  stands: number
  colour: (u: number, v: number) => Light
  seed?: number
}

/**
 * Five joints make four straight pieces for each hair.
 */
const joints = 5

/** Fur of single hairs that hang down from a patch in tufts. */
export function pelt(patch: Patch, { hairs, long, stands, colour, seed = 3 }: Pelt): Mesh[] {
  // Seeded, so the same arguments grow the same fur. Each hair draws five numbers in a fixed
  // order; another draw in between would change all hairs after it.
  const random = randomFrom(seed)
  const count = hairs * joints * 2
  const mesh = {
    points: new Float32Array(count * 3),
    normals: new Float32Array(count * 3),
    along: new Float32Array(count * 3),
    uv: new Float32Array(count * 2),
    triangles: new Uint32Array(hairs * (joints - 1) * 6),
  }
  const colours: Light[] = []
  let triangle = 0
  for (let hair = 0; hair < hairs; hair++) {
    const [u, v] = [random(), random()]
    const root = patch(u, v)
    // The patch is sampled a little further on to find its directions, so u reaches up to 1.004
    // and v up to 1.01. A patch must give finite points there too.
    const right = minus(patch(u + 0.004, v), root)
    const down = unit(minus(patch(u, v + 0.01), root))
    const across = unit(cross(down, unit(right)))
    // The cross product points in or out depending on how the patch is laid. Its sign against an
    // axis at z -5, with a slight pull upwards, turns it outwards, so mirrored patches work as
    // well. A sign of zero counts as 1, or the hair would lose its outward direction.
    const out = times(across, Math.sign(across[0] * root[0] + across[1] * 2 + across[2] * (root[2] + 5)) || 1)
    // Neighbours lean the same way: that makes tufts.
    const [x, y] = [root[0] * 0.9 + root[2] * 0.5, root[1] * 0.9]
    // The noise depends on the place and weighs 2.2, the hair's own chance only 0.5, so neighbours
    // stay together.
    const lean = (noise(x + 40, y) - 0.5) * 2.2 + (random() - 0.5) * 0.5
    const lift = stands * (0.6 + 0.8 * noise(x * 1.4, y * 1.4 + 20))
    const length = (long * (0.65 + 0.6 * random())) / (joints - 1)
    const tone = 0.72 + 0.3 * random() + 0.34 * (noise(x * 1.4, y * 1.4 + 20) - 0.4)
    colours.push(times(colour(u, v), tone))
    let place = root
    for (let joint = 0; joint < joints; joint++) {
      const share = joint / (joints - 1)
      // From root to tip the downward part grows from 0.55 to 1.25 while the outward part shrinks
      // from 1.25 to 0.25 of the lift. The hair rises first and then bends over.
      const way = unit(
        plus(plus(times(down, 0.55 + share * 0.7), times(out, lift * (1.25 - share))), times(unit(right), lean * 0.5)),
      )
      // At right angles to the hair and to the z axis, so the flat ribbon shows its breadth to a
      // viewer in front.
      const side = unit(cross(way, [0, 0, 1]))
      const thick = 0.055 * (1 - share * 0.75)
      const corner = (hair * joints + joint) * 2
      for (const [index, hand] of [-1, 1].entries()) {
        mesh.points.set(plus(place, times(side, hand * thick)), (corner + index) * 3)
        mesh.normals.set(unit(plus(out, times(side, hand * 0.4))), (corner + index) * 3)
        mesh.along.set(way, (corner + index) * 3)
        // The hair's number travels in u: hair 7 writes 7.25 and 7.75, and whatever lies between
        // them is cut down to 7 when its colour is looked up.
        mesh.uv.set([hair + 0.25 + index * 0.5, share], (corner + index) * 2)
      }
      if (joint < joints - 1) {
        mesh.triangles.set([corner, corner + 2, corner + 1, corner + 1, corner + 2, corner + 3], triangle)
        triangle += 6
      }
      place = plus(place, times(way, length))
    }
  }
  const coat: Surface = {
    strands: true,
    paint(spot) {
      // Roots get 0.4 of the colour and tips 1.15, which gives the fur depth.
      const deep = 0.4 + 0.75 * spot.v
      const [red, green, blue] = colours[spot.u | 0]!
      spot.red = red * deep
      spot.green = green * deep
      spot.blue = blue * deep
      spot.gloss = 0.12
      spot.tight = 16
      spot.soft = 0.35
    },
  }
  // The patch itself lies under the hairs in a darker tone of the same colour, so gaps between
  // them look like deeper fur.
  const skin: Surface = {
    paint(spot) {
      const own = times(colour(spot.u, spot.v), 0.42)
      ;[spot.red, spot.green, spot.blue] = own
    },
  }
  return [{ ...mesh, surface: coat }, sheet(120, 24, patch, skin)]
}

/** White winter fur, with the black tips of the tails sewn on in rows. */
export const ermine =
  (rows: number, columns: number) =>
  (u: number, v: number): Light => {
    const row = Math.floor(v * rows)
    // Odd rows shift by half a column. Adding 1 before the second remainder keeps x within 0 to 1
    // for a negative u.
    const [x, y] = [(((u * columns + (row % 2) * 0.5) % 1) + 1) % 1, (v * rows) % 1]
    const isTail = Math.abs(x - 0.5) < 0.085 * (1.15 - y) && y > 0.28 && y < 0.78
    return isTail ? [0.012, 0.01, 0.01] : [0.86, 0.82, 0.75]
  }

/** Fur rolled around the neck. */
export const furCollar = (build: Build, thick: number, low: number, colour: (u: number, v: number) => Light): Mesh[] =>
  pelt(
    (u, v) => {
      const turn = (u - 0.5) * 2 * Math.PI
      const front = Math.cos(turn) * 0.5 + 0.5
      return placeOn(
        build,
        turn,
        mix(4 + 14 * front, low + 14 * front, v),
        0.3 + thick * Math.sin(Math.PI * clamp(v * 0.95)) ** 0.7,
      )
    },
    { hairs: 15000, long: 1.7, stands: 0.75, colour, seed: 8 },
  )

/** Over both shoulders, with an uneven lower edge. */
export const furCape = (
  build: Build,
  top: number,
  low: number,
  off: number,
  colour: (u: number, v: number) => Light,
  long = 1.7,
): Mesh[] =>
  pelt(
    (u, v) => {
      const turn = (u - 0.5) * 4.2
      // The lower edge is raised in a narrow notch at the front and waves elsewhere: with low at
      // 150 it lies at 124 where turn is 0.
      const edge = low - 26 * Math.exp(-((turn / 0.16) ** 2)) + 7 * Math.sin(turn * 7)
      // The clamp matters, because pelt asks for v slightly above 1, where the sine is negative
      // and its root would be NaN.
      return placeOn(build, turn, mix(top, edge, v), off + 0.9 * Math.sin(Math.PI * clamp(v)) ** 0.5)
    },
    { hairs: 42000, long, stands: 0.5, colour },
  )
