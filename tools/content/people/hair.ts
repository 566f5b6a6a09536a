import { randomFrom } from '@server/generator/pixels/random'
import type { Light } from '../render/colour'
import { type Mesh, type Spot, type Surface, sheet } from '../render/mesh'
import { clamp, cross, minus, mix, type Pose, plus, smooth, times, unit, type Vec } from '../render/vector'
import { skull, skullReach } from './face'

/** A place where hair starts, in the head's own space. */
export interface Root {
  place: Vec
  /** Away from the skull. */
  out: Vec
  /** -1 at the right ear of the person to 1 at the left one. */
  side: number
  /** 1 at the forehead, -1 at the back. */
  front: number
  /** 0 at the hairline, 1 at the crown. */
  high: number
  chance: number
}

export interface HairCut {
  strands: number
  /** In centimetres; 0 leaves the place bare. */
  length(root: Root): number
  /** Where the hair is combed to at its root. */
  comb(root: Root): Vec
  /** How far it stands off the head. */
  lift: number
  /** 0 stands as it is combed, 1 falls at once. */
  fall: number
  /** How closely it follows the form of the head; falling hair does by itself. */
  cling?: number
  width: number
  curl?: { size: number; every: number }
  /** Everything is drawn to this place behind the head. */
  tie?: Vec
  /** All of it falls on the back. */
  behind?: boolean
  /** How far a fringe hangs over the forehead. */
  fringe?: number
}

export interface HairColour {
  dark: Light
  light: Light
  /** Share of grey strands. */
  grey: number
  gloss: number
}

const hash = (value: number) => {
  const part = Math.sin(value * 127.1 + 11.7) * 43758.5453
  return part - Math.floor(part)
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
      const tone = clamp(0.12 + own * 0.5 + fine + spot.v * 0.28 - 0.35 * Math.abs(across - 0.5) ** 2 * 4)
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
    [0, 0.35],
    [0.1, 0.37],
    [0.18, 0.32],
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
  return mix(low, high, smooth(from, to, share))
}

function rootAt(turn: number, high: number, chance: number): Root {
  // Even steps of the sine are even areas of the skull.
  const tilt = Math.asin(clamp(mix(hairline(turn), 1, high), -1, 1))
  const way: Vec = [Math.sin(turn) * Math.cos(tilt), Math.sin(tilt), Math.cos(turn) * Math.cos(tilt)]
  const reach = skullReach(way)
  const place = plus(skull.centre, times(way, reach))
  const out = unit([way[0] / skull.radii[0] ** 2, way[1] / skull.radii[1] ** 2, way[2] / skull.radii[2] ** 2])
  return { place, out, side: way[0], front: way[2], high, chance }
}

/** Solid forms that hair lies on, in the head's space; `off` is the gap to them. */
const forms: { centre: Vec; radii: Vec }[] = [
  skull,
  { centre: [0, -1.4, -0.9], radii: [7.35, 8.7, 6.3] },
  { centre: [0, 0.8, -4.2], radii: [8.7, 6, 4.6] },
]

function outsideHead(place: Vec, off: number): Vec {
  let result = place
  for (const { centre, radii } of forms) {
    const from = minus(result, centre)
    const size = Math.hypot(from[0] / (radii[0] + off), from[1] / (radii[1] + off), from[2] / (radii[2] + off))
    if (size < 1) result = plus(centre, times(from, 1 / Math.max(size, 0.3)))
  }
  return result
}

/** Below the hairline, hair stays beside the face; a fringe may hang `fringe` centimetres lower. */
function besideFace([x, y, z]: Vec, side: number, fringe: number): Vec {
  if (z < -1 || y < -12) return [x, y, z]
  const free = smooth(7.6 - fringe, 5 - fringe, y) * smooth(-12, -9, y) * smooth(-1, 2, z)
  const least = mix(0, 6.4, free)
  return x * side >= least ? [x, y, z] : [least * side, y, z]
}

/** Hair that falls clings to the head instead of standing off it. */
function nearer(place: Vec, off: number, strength: number): Vec {
  const from = minus(place, skull.centre)
  const size = Math.hypot(
    from[0] / (skull.radii[0] + off),
    from[1] / (skull.radii[1] + off),
    from[2] / (skull.radii[2] + off),
  )
  return size <= 1 ? place : plus(skull.centre, times(from, mix(1, 1 / size, strength)))
}

/** Long hair parts before the shoulders: the front lies on the chest, the rest on the back. */
function outsideBody([x, y, z]: Vec, off: number, ahead: boolean): Vec {
  if (y > -3) return [x, y, z]
  const wide = Math.abs(x)
  const deep = (5.6 + smooth(-12, -26, y) * 3) * Math.sqrt(clamp(1 - (wide / 21) ** 2, 0.1)) + off
  const aim = ahead ? deep - 5.8 : -deep - 5.8
  const pull = smooth(-3, -11, y)
  const away = ahead ? Math.max(z, aim) : Math.min(z, aim)
  const least = ahead ? 4.8 * smooth(-3, -9, y) : 0
  return [wide < least ? Math.sign(x || 1) * least : x, y, mix(z, away, pull)]
}

export interface Strand {
  /** Distance between its places. */
  step: number
  line: Vec[]
  out: Vec[]
}

function grown(root: Root, cut: HairCut, pose: Pose, wind: number): Strand {
  const length = cut.length(root)
  const count = Math.max(7, Math.round(length / 0.9))
  const size = length / count
  const zero = pose.to([0, 0, 0])
  const turn = (way: Vec) => minus(pose.to(way), zero)
  const off = cut.lift * (0.35 + 0.65 * root.chance) + 0.12
  let place = pose.to(plus(root.place, times(root.out, 0.12)))
  let way = turn(unit(plus(cut.comb(root), times(root.out, 0.35 + cut.lift * 0.25))))
  const strand: Strand = { step: size, line: [place], out: [turn(root.out)] }
  const tie = cut.tie && pose.to(cut.tie)
  const ahead = root.front > -0.1 && Math.abs(root.side) > 0.25 + root.high * 0.2 && !cut.behind
  for (let index = 1; index <= count; index++) {
    const share = index / count
    let wish: Vec = [0, -1, 0]
    if (tie) {
      const to = minus(tie, place)
      if (Math.hypot(...to) < 1.3) break
      wish = unit(to)
    }
    const pull = (tie ? 0.55 : cut.fall * (0.16 + 0.4 * share)) * Math.min(1, size / 0.8)
    way = unit(plus(times(way, 1 - pull), times(wish, pull)))
    const sway = wind * share * share * 0.35
    place = plus(place, times(way, size))
    place = [place[0] + sway * size * 0.3, place[1], place[2] + sway * size * 0.1]
    const rise = off * smooth(0, 0.3, share) * (tie ? 0.6 : 1)
    place = pose.back(place)
    const cling = cut.cling ?? cut.fall * 0.5
    if (cling && place[1] > -3) place = nearer(place, rise, cling)
    place = outsideHead(place, rise)
    const beside = besideFace(place, cut.comb(root)[0] < 0 ? -1 : 1, cut.fringe ?? 0)
    // Short hair ends at the face, long hair falls beside it.
    if (length < 13 && index > 3 && Math.abs(beside[0] - place[0]) > 1) break
    place = beside
    place = outsideBody(pose.to(place), rise * 0.6 + 0.15, ahead)
    const before = strand.line[index - 1]!
    way = unit(minus(place, before))
    strand.line.push(place)
    const [x, y, z] = minus(place, pose.to([0, clamp(pose.back(place)[1], -6, 4.5), -4]))
    strand.out.push(unit([x, y * 0.5, z]))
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
      const size = curl.size * smooth(0, 0.35, share)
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

export function hairMeshes(cut: HairCut, colour: HairColour, pose: Pose, seed: number, wind = 0, highest = 1): Mesh[] {
  const random = randomFrom(seed)
  const surface = hairSurface(colour)
  const strands: Strand[] = []
  const widths: number[] = []
  // Even steps around a golden turn cover the head without rows.
  for (let index = 0; index < cut.strands; index++) {
    const high = (index + 0.5) / cut.strands
    const turn = ((index * 2.399963 + (random() - 0.5) * 0.3 + Math.PI) % (2 * Math.PI)) - Math.PI
    const root = rootAt(turn, high, random())
    if (root.high > highest) continue
    if (cut.length(root) < 0.3) continue
    strands.push(grown(root, cut, pose, wind))
    widths.push(cut.width * (0.7 + random() * 0.6))
  }
  // Short hair ends in points, long hair keeps its width down to the tips.
  const shape = (index: number, share: number) => {
    const long = smooth(6, 16, strands[index]!.line.length * strands[index]!.step)
    const swell = mix(0.55 + 0.45 * Math.sin(Math.min(1, share * 2) * Math.PI * 0.5), 0.8 + 0.5 * share, long)
    const root = mix(0.25, 1, smooth(0, mix(0.3, 0.1, long), share))
    return widths[index]! * swell * root * (1 - smooth(mix(0.3, 0.72, long), 1, share) * 0.94)
  }
  return [scalp(colour, pose), bands(strands, shape, cut.curl, surface, seed + 1)]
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
      const root = rootAt(u * 2 * Math.PI - Math.PI, Math.max(0, v * 1.06 - 0.06), 0.5)
      const thick = v < 0.057 ? 0 : cloud.high(root) * smooth(0.04, 0.3, v) ** 0.55 + 0.2
      const [x, y, z] = root.place
      const curl = bump(x / curls, y / curls, z / curls)
      const place = plus(
        root.place,
        times(root.out, thick + (v < 0.057 ? -0.3 : curl * curls * 0.75 * smooth(0.05, 0.15, v))),
      )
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
export function scalp(colour: HairColour, pose: Pose, thick = 1): Mesh {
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
        surface.paint(spot)
        for (const channel of ['red', 'green', 'blue'] as const) spot[channel] *= 0.6
      },
      cut: (u: number, v: number) => hash(Math.floor(u * 900) + Math.floor(v * 260) * 7.3) > smooth(0, 0.07, v) * thick,
    },
  }
  const zero = pose.to([0, 0, 0])
  let triangle = 0
  for (let row = 0; row <= rows; row++) {
    for (let column = 0; column <= columns; column++) {
      const at = row * (columns + 1) + column
      const root = rootAt((column / columns) * 2 * Math.PI - Math.PI, row / rows, 0.5)
      mesh.points.set(pose.to(plus(root.place, times(root.out, 0.16))), at * 3)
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
