import { hash } from '@server/generator/characters/hash'
import { fallen, type Loose } from '@server/generator/characters/loose'
import { outsideHead, skull, skullReach } from '@server/generator/characters/skull'
import type { Root, Strand } from '@server/generator/characters/strands'
import { randomFrom } from '@server/generator/pixels/random'
import { blend, type Light, scaled } from '@server/generator/render/colour'
import { type Mesh, type Spot, type Surface, sheet } from '@server/generator/render/mesh'
import { cross, minus, type Pose, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface HairCut {
  strands: number
  width: number
  /** How far it stands off the head. */
  lift: number
  /** Loose hair falls by itself, all other hair is combed. */
  form: Loose | Combed
  curl?: { size: number; every: number }
}

export interface Combed {
  /** In centimetres; 0 leaves the place bare. */
  length(root: Root): number
  /** Where the hair is combed to at its root. */
  way(root: Root): Vec
  /** 0 stands as it is combed, 1 falls at once. */
  fall: number
  /** How closely it follows the form of the head. */
  cling: number
  /** How steeply it leaves the skin. */
  stand?: number
  /** Everything is drawn to this place behind the head. */
  tie?: Vec
  /** How far it may hang over the forehead, in centimetres. */
  fringe?: number
}

export interface HairColour {
  dark: Light
  light: Light
  /** Share of grey strands. */
  grey: number
  gloss: number
}

/** Strands differ a little from each other; each is darker at its root and along its edges. */
export function hairSurface({ dark, light, grey, gloss }: HairColour): Surface {
  return {
    strands: true,
    paint(spot) {
      const strand = Math.floor(spot.u)
      const across = spot.u - strand
      const own = hash(strand)
      const fine = hash(Math.floor(across * 9) + strand * 13) * 0.35
      const tone = clamp(0.18 + own * 0.36 + fine + spot.v * 0.28 - 0.35 * Math.abs(across - 0.5) ** 2 * 4)
      const silver = clamp(grey * 1.05 + (hash(strand + 0.37) - 0.5) * 1.2 * grey * (1 - grey))
      const ash = 0.3 + tone * 0.42
      spot.red = mix(mix(dark[0], light[0], tone), ash, silver)
      spot.green = mix(mix(dark[1], light[1], tone), ash, silver)
      spot.blue = mix(mix(dark[2], light[2], tone), ash * 1.03, silver)
      spot.gloss = gloss * (0.4 + own * 0.8)
      spot.tight = 60
    },
  }
}

/** Height of the hairline, as a sine, for a turn from the forehead (0) to the back (π). */
function hairline(turn: number): number {
  const share = Math.abs(turn) / Math.PI
  const points: [number, number][] = [
    [0, 0.47],
    [0.1, 0.47],
    [0.18, 0.38],
    [0.26, 0.15],
    [0.34, -0.06],
    [0.42, -0.22],
    [0.5, -0.32],
    [0.6, -0.44],
    [0.72, -0.78],
    [1, -0.96],
  ]
  const next = points.findIndex(([at]) => at >= share)
  if (next <= 0) return points[0]![1]
  const [[from, low], [to, high]] = [points[next - 1]!, points[next]!]
  return mix(low, high, smoothStep(share, from, to))
}

function rootAt(turn: number, high: number, chance: number): Root {
  // Even steps of the sine are even areas of the skull.
  const tilt = Math.asin(clamp(mix(hairline(turn), 1, high), -1, 1))
  const way: Vec = [Math.sin(turn) * Math.cos(tilt), Math.sin(tilt), Math.cos(turn) * Math.cos(tilt)]
  const reach = skullReach(way)
  const place = plus(skull.centre, times(way, reach))
  const out = unit([way[0] / skull.radii[0] ** 2, way[1] / skull.radii[1] ** 2, way[2] / skull.radii[2] ** 2])
  return { place, out, side: way[0], front: way[2], high, up: way[1], chance }
}

/** Hair clings to the head instead of standing off it. */
function nearer(place: Vec, off: number, strength: number): Vec {
  const from = minus(place, skull.centre)
  const size = Math.hypot(
    from[0] / (skull.radii[0] + off),
    from[1] / (skull.radii[1] + off),
    from[2] / (skull.radii[2] + off),
  )
  return size <= 1 ? place : plus(skull.centre, times(from, mix(1, 1 / size, strength)))
}

/** Short hair, and hair drawn to a tie: step by step along the skull. */
function combed(root: Root, { lift, curl }: HairCut, comb: Combed, pose: Pose, wind: number): Strand {
  const length = comb.length(root)
  const count = Math.max(4, Math.round(length / (comb.tie ? 0.9 : curl ? curl.every / 8 : 0.55)))
  const size = length / count
  const zero = pose.to([0, 0, 0])
  const turned = (way: Vec) => minus(pose.to(way), zero)
  const off = lift * (0.35 + 0.65 * root.chance) * smoothStep(length, 0.8, 4) + 0.1
  const close = mix(1, comb.cling, smoothStep(length, 1.2, 4))
  let place = plus(root.place, times(root.out, 0.05))
  let way = unit(plus(comb.way(root), times(root.out, comb.stand ?? 0.3)))
  const strand: Strand = { step: size, line: [pose.to(place)], out: [turned(root.out)] }
  for (let index = 1; index <= count; index++) {
    const share = index / count
    let wish: Vec = [0, -1, 0]
    if (comb.tie) {
      const to = minus(comb.tie, place)
      if (Math.hypot(...to) < 1.3) break
      wish = unit(to)
    }
    const pull = (comb.tie ? 0.55 : comb.fall * (0.16 + 0.4 * share)) * Math.min(1, size / 0.8)
    way = unit(plus(times(way, 1 - pull), times(wish, pull)))
    const before = place
    place = plus(place, times(way, size))
    if (!comb.tie) place = [place[0] + wind * share * size * 0.12, place[1], place[2]]
    const rise = off * smoothStep(share, 0, 0.3) * (comb.tie ? 0.6 : 1)
    place = outsideHead(nearer(place, rise, close), rise)
    // Short hair ends where the face begins.
    if (place[1] < 7.4 - (comb.fringe ?? 0) && place[2] > 0.5 && Math.abs(place[0]) < 7) break
    way = unit(minus(place, before))
    strand.line.push(pose.to(place))
    strand.out.push(turned(unit(minus(place, [0, clamp(place[1], -6, 4.5), -4]))))
  }
  return strand
}

/** A bent band along each strand, widest in its middle, ending in a point. */
export function bands(
  strands: readonly Strand[],
  width: (index: number, share: number) => number,
  curl: HairCut['curl'],
  surface: Surface,
  seed: number,
): Mesh {
  const rows = strands.reduce((sum, { line }) => sum + line.length, 0)
  const mesh = {
    points: new Float32Array(rows * 9),
    normals: new Float32Array(rows * 9),
    along: new Float32Array(rows * 9),
    uv: new Float32Array(rows * 6),
    triangles: new Uint32Array((rows - strands.length) * 12),
    surface,
  }
  const random = randomFrom(seed)
  let [corner, triangle] = [0, 0]
  strands.forEach(({ line, out, step }, index) => {
    const phase = random() * 6.28
    const turns = curl ? 1 / (curl.every * (0.8 + random() * 0.4)) : 0
    const last = line.length - 1
    const bent = line.map((place, at) => {
      if (!curl) return place
      const share = at / last
      const along = unit(minus(line[Math.min(last, at + 1)]!, line[Math.max(0, at - 1)]!))
      const side = unit(cross(along, out[at]!))
      const angle = phase + at * step * turns * 6.28
      const size = curl.size * smoothStep(share, 0, 0.35)
      return plus(
        place,
        plus(times(side, Math.cos(angle) * size), times(out[at]!, (Math.sin(angle) * 0.6 + 0.6) * size)),
      )
    })
    bent.forEach((place, at) => {
      const share = at / last
      const along = unit(minus(bent[Math.min(last, at + 1)]!, bent[Math.max(0, at - 1)]!))
      const side = unit(cross(along, out[at]!))
      const up = cross(side, along)
      const half = width(index, share) / 2
      for (let column = -1; column <= 1; column++) {
        const to = corner + column + 1
        const high = column ? 0 : half * 0.45
        mesh.points.set(plus(place, plus(times(side, column * half), times(up, high))), to * 3)
        mesh.normals.set(unit(plus(up, times(side, column * 0.75))), to * 3)
        mesh.along.set(along, to * 3)
        mesh.uv.set([index + 0.02 + (column + 1) * 0.48, share], to * 2)
      }
      if (at < last) {
        const [a, b] = [corner, corner + 3]
        mesh.triangles.set([a, b, a + 1, a + 1, b, b + 1, a + 1, b + 1, a + 2, a + 2, b + 1, b + 2], triangle)
        triangle += 12
      }
      corner += 3
    })
  })
  return mesh
}

export function hairMeshes(
  cut: HairCut,
  colour: HairColour,
  pose: Pose,
  hang: Pose,
  seed: number,
  wind = 0,
  highest = 1,
): Mesh[] {
  const random = randomFrom(seed)
  const { form } = cut
  const strands: Strand[] = []
  const widths: number[] = []
  // Even steps around a golden turn cover the head without rows.
  for (let index = 0; index < cut.strands; index++) {
    const high = (index + 0.5) / cut.strands
    const turn = ((index * 2.399963 + (random() - 0.5) * 0.3 + Math.PI) % (2 * Math.PI)) - Math.PI
    const root = rootAt(turn, high, random())
    const width = cut.width * (0.7 + random() * 0.6) * (highest < 1 ? 1.5 : 1)
    if (root.high > highest) continue
    if (!('tips' in form) && form.length(root) < 0.3) continue
    const strand = 'tips' in form ? fallen(root, cut.lift, form, pose, hang, wind) : combed(root, cut, form, pose, wind)
    if (strand.line.length < 4) continue
    strands.push(strand)
    widths.push(width)
  }
  // Short hair ends in points, long hair keeps its width down to the tips.
  const shape = (index: number, share: number) => {
    const long = smoothStep(strands[index]!.line.length * strands[index]!.step, 6, 16)
    const swell = mix(0.55 + 0.45 * Math.sin(Math.min(1, share * 2) * Math.PI * 0.5), 0.8 + 0.5 * share, long)
    const root = mix(0.25, 1, smoothStep(share, 0, mix(0.3, 0.1, long)))
    return widths[index]! * swell * root * (1 - smoothStep(share, mix(0.3, 0.8, long), 1) * mix(0.94, 0.75, long))
  }
  const meshes = [
    scalp(colour, pose, 1, 'tips' in form ? cut.lift * 0.5 : 0),
    bands(
      strands,
      shape,
      cut.curl,
      hairSurface('tips' in form ? colour : { ...colour, gloss: colour.gloss * 0.45 }),
      seed + 1,
    ),
  ]
  if ('tips' in form) meshes.push(lining({ ...cut, lift: cut.lift * 0.3 }, form, colour, pose, hang, wind))
  return meshes
}

/** Inside loose hair it is dark and close, without a view through to what stands behind. */
function lining(cut: HairCut, form: Loose, colour: HairColour, pose: Pose, hang: Pose, wind: number): Mesh {
  const columns = 56
  const even = { ...form, fringe: undefined, locks: 0, wave: undefined, volume: form.volume * 0.5 }
  const lines = Array.from({ length: columns + 1 }, (_, column) => {
    const turn = mix(-Math.PI + 0.55, Math.PI - 0.55, column / columns) + Math.PI
    const around = turn > Math.PI ? turn - 2 * Math.PI : turn
    return fallen(rootAt(around, 0.2, 0), cut.lift, even, pose, hang, wind).line
  })
  return sheet(
    columns,
    16,
    (u, v) => {
      const line = lines[Math.round(u * columns)]!
      const way = v * 0.94 * (line.length - 1)
      const from = Math.min(line.length - 2, Math.floor(way))
      const [x, y, z] = plus(times(line[from]!, 1 - way + from), times(line[from + 1]!, way - from))
      // A little inside the innermost strands.
      return [x * 0.96, y, mix(skull.centre[2], z, 0.96)]
    },
    {
      strands: true,
      paint(spot) {
        const streak = 0.16 + 0.12 * hash(Math.floor(spot.u * 260)) + 0.1 * hash(Math.floor(spot.u * 90))
        const own = blend(blend(colour.dark, colour.light, streak), [0.3, 0.3, 0.32], colour.grey * 0.8)
        ;[spot.red, spot.green, spot.blue] = scaled(own, 0.7)
      },
    },
  )
}

export interface Cloud {
  /** Thickness over the skull. */
  high(root: Root): number
  /** Size of the single curls. */
  curls: number
}

/** Dense curls: one round cloud with a surface of many small ones. */
export function cloudMesh(cloud: Cloud, colour: HairColour, pose: Pose, seed: number): Mesh {
  const { curls } = cloud
  const bump = puffs(seed)
  const mesh = sheet(
    220,
    110,
    (u, v) => {
      const root = rootAt(u * 2 * Math.PI - Math.PI, v, 0.5)
      const thick = cloud.high(root) * smoothStep(v, 0.02, 0.3) ** 0.7 + 0.12
      const [x, y, z] = root.place
      const curl = bump(x / curls, y / curls, z / curls)
      const place = plus(root.place, times(root.out, thick + curl * curls * 0.75 * smoothStep(v, 0, 0.2)))
      return pose.to(place)
    },
    {
      paint(spot) {
        const local = pose.back([spot.x, spot.y, spot.z])
        const fine = bump((local[0] / curls) * 2.3, (local[1] / curls) * 2.3, (local[2] / curls) * 2.3)
        const tone = clamp(0.2 + fine * 0.55)
        const ash = 0.3 + tone * 0.45
        spot.red = mix(mix(colour.dark[0], colour.light[0], tone), ash, colour.grey * 0.9)
        spot.green = mix(mix(colour.dark[1], colour.light[1], tone), ash, colour.grey * 0.9)
        spot.blue = mix(mix(colour.dark[2], colour.light[2], tone), ash, colour.grey * 0.9)
        spot.gloss = colour.gloss * 0.12
        spot.tight = 10
      },
      // At the hairline it runs out in single curls.
      cut: (u, v) => hash(Math.floor(u * 500) + Math.floor(v * 220) * 7.3) > smoothStep(v, 0, 0.045) * 1.1,
    },
    true,
  )
  return mesh
}

/** Height of the nearest of many balls scattered in space: 1 on top of one, 0 between them. */
function puffs(seed: number): (x: number, y: number, z: number) => number {
  return (x, y, z) => {
    const [left, low, back] = [Math.floor(x), Math.floor(y), Math.floor(z)]
    let nearest = 4
    for (let dx = -1; dx <= 1; dx++)
      for (let dy = -1; dy <= 1; dy++)
        for (let dz = -1; dz <= 1; dz++) {
          const key = (left + dx) * 17.3 + (low + dy) * 59.7 + (back + dz) * 113.1 + seed
          const [px, py, pz] = [
            left + dx + hash(key) - x,
            low + dy + hash(key + 0.31) - y,
            back + dz + hash(key + 0.67) - z,
          ]
          nearest = Math.min(nearest, px * px + py * py + pz * pz)
        }
    return Math.max(0, 1 - nearest)
  }
}

/** The skin under the hair takes its colour; at the hairline it runs out in single hairs. */
export function scalp(colour: HairColour, pose: Pose, thick = 1, lift = 0): Mesh {
  const [columns, rows] = [96, 20]
  const surface = hairSurface({ ...colour, gloss: 0 })
  const mesh = {
    points: new Float32Array((columns + 1) * (rows + 1) * 3),
    normals: new Float32Array((columns + 1) * (rows + 1) * 3),
    along: new Float32Array((columns + 1) * (rows + 1) * 3),
    uv: new Float32Array((columns + 1) * (rows + 1) * 2),
    triangles: new Uint32Array(columns * rows * 6),
    surface: {
      ...surface,
      light: true,
      paint(spot: Spot) {
        spot.u *= 500
        surface.paint(spot)
        for (const channel of ['red', 'green', 'blue'] as const) spot[channel] *= 0.6
      },
      cut: (u: number, v: number) =>
        hash(Math.floor(u * 900) + Math.floor(v * 260) * 7.3) > smoothStep(v, 0, 0.07) * thick,
    },
  }
  const zero = pose.to([0, 0, 0])
  let triangle = 0
  for (let row = 0; row <= rows; row++) {
    for (let column = 0; column <= columns; column++) {
      const at = row * (columns + 1) + column
      const root = rootAt((column / columns) * 2 * Math.PI - Math.PI, row / rows, 0.5)
      mesh.points.set(
        pose.to(plus(root.place, times(root.out, 0.16 + lift * smoothStep(row / rows, 0.08, 0.5)))),
        at * 3,
      )
      mesh.normals.set(minus(pose.to(root.out), zero), at * 3)
      mesh.along.set([0, 1, 0], at * 3)
      mesh.uv.set([column / columns, row / rows], at * 2)
      if (row === rows || column === columns) continue
      mesh.triangles.set([at, at + 1, at + columns + 1, at + 1, at + columns + 2, at + columns + 1], triangle)
      triangle += 6
    }
  }
  return mesh
}
