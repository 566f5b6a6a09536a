import type { Colour, Picture } from '@server/generator/pixels/picture'
import { pick, type Random, randomFrom } from '@server/generator/pixels/random'
import type { Daylight } from '@server/generator/scenes/daylight'
import { type Land, type LandKind, makeLand } from '@server/generator/scenes/land'
import { type Eye, groundAt, type Landscape, type Sprite, viewLand } from '@server/generator/scenes/landView'
import { type PlantKind, paintPlant } from '@server/generator/scenes/plants'
import { builtOnce, type Stage, type Works } from '@server/generator/scenes/stage'
import { smoothStep } from '@/platform/numbers'

interface LandWishes {
  leaves?: Colour
  flowers?: Colour
  ground?: Colour
  /** Stands in sight of the viewer: a house, a lighthouse, an animal. */
  subjects?: { shape: Picture; size: number; home: 'ground' | 'water' | 'air' }[]
  /** They leave the rest of the picture to somebody who stands in front. */
  sightAt?: 'left' | 'right'
  /** Eyes this far above the ground, in cells, for somebody who stands in front. */
  above?: number
}

interface Growth {
  kind: PlantKind
  count: number
  size: [number, number] // cells
  near?: number // only this far from the viewer
  bare?: boolean // also where little grows
}

const growths: Record<LandKind, Growth[]> = {
  mountains: [
    { kind: 'fir', count: 5200, size: [9, 17] },
    { kind: 'rock', count: 160, size: [0.8, 4], near: 160, bare: true },
    { kind: 'grass', count: 2600, size: [1, 2.4], near: 90, bare: true },
    { kind: 'flower', count: 260, size: [1.4, 2.6], near: 60, bare: true },
  ],
  snow: [
    { kind: 'fir', count: 4200, size: [9, 17] },
    { kind: 'rock', count: 90, size: [1, 5], near: 200, bare: true },
  ],
  hills: [
    { kind: 'tree', count: 520, size: [9, 17] },
    { kind: 'bush', count: 700, size: [2, 5] },
    { kind: 'grass', count: 3400, size: [1, 2.6], near: 90, bare: true },
    { kind: 'flower', count: 300, size: [1.4, 2.6], near: 70, bare: true },
  ],
  meadow: [
    { kind: 'tree', count: 260, size: [10, 18] },
    { kind: 'grass', count: 3400, size: [1.2, 3], near: 90, bare: true },
    { kind: 'flower', count: 5200, size: [1.6, 3.2], near: 170, bare: true },
  ],
  forest: [
    { kind: 'fir', count: 9000, size: [12, 26], bare: true },
    { kind: 'tree', count: 700, size: [10, 17] },
    { kind: 'grass', count: 1800, size: [1.2, 3], near: 80, bare: true },
  ],
  desert: [
    { kind: 'cactus', count: 46, size: [5, 11], bare: true },
    { kind: 'rock', count: 60, size: [0.8, 3], near: 260, bare: true },
  ],
  canyon: [
    { kind: 'cactus', count: 110, size: [3, 7], bare: true },
    { kind: 'bush', count: 700, size: [1, 2.6], bare: true },
    { kind: 'rock', count: 420, size: [0.8, 4], near: 300, bare: true },
  ],
  coast: [
    { kind: 'palm', count: 620, size: [10, 17], near: 420 },
    { kind: 'bush', count: 1800, size: [2, 5] },
    { kind: 'rock', count: 240, size: [1, 5], near: 260 },
    { kind: 'grass', count: 900, size: [1, 2.4], near: 90 },
  ],
  beach: [
    { kind: 'palm', count: 160, size: [10, 17] },
    { kind: 'bush', count: 1400, size: [2, 5] },
  ],
  moon: [{ kind: 'rock', count: 420, size: [0.3, 2.6], near: 300, bare: true }],
}

/** How far the viewer stands above the ground, in cells. */
const eyeHeights: Record<LandKind, number> = {
  mountains: 9,
  snow: 14,
  hills: 12,
  meadow: 7,
  forest: 40,
  desert: 27,
  canyon: 26,
  coast: 13,
  beach: 6,
  moon: 10,
}

export function landscapeStage(
  kind: LandKind,
  daylight: Daylight,
  seed: number,
  wishes: LandWishes = {},
  works: Works = new Map(),
): Stage {
  const { scene, eye, pace } = builtOnce(works, 'landscape', () => buildLandscape(kind, daylight, seed, wishes))
  const { land } = scene
  return {
    frame: (width, height, seconds) => {
      // The film moves slowly forward and a little upward, as from a drone.
      const at = {
        ...eye,
        x: eye.x + Math.sin(seconds * 0.25) * pace,
        y: eye.y + seconds * pace,
        turn: eye.turn + Math.sin(seconds * 0.3) * 0.03,
      }
      at.z = Math.max(eye.z, groundAt(land, at.x, at.y) + Math.min(4, pace)) + seconds * 0.14 * pace
      // Somebody's feet are at the bottom of wide pictures, too.
      const side =
        wishes.above === undefined ? Math.max(width, height) : Math.min(Math.max(width, height), height * 1.25)
      const focal = side * 0.78
      return viewLand(scene, at, { width, height, focal, horizon: height * (kind === 'forest' ? 0.4 : 0.56) }, seconds)
    },
  }
}

function buildLandscape(
  kind: LandKind,
  daylight: Daylight,
  seed: number,
  wishes: LandWishes,
): { scene: Landscape; eye: Eye; pace: number } {
  const random = randomFrom(seed + 1)
  const land = makeLand(kind, daylight, seed, wishes.ground)
  const subjects = wishes.subjects ?? []
  // Whoever looks at a cat kneels down; a castle is seen from a hill.
  const above = subjects.length
    ? Math.min(eyeHeights[kind], Math.max(...subjects.map(({ size }) => size)) * 0.62)
    : (wishes.above ?? eyeHeights[kind])
  const eye = standpoint(land, above, kind === 'beach' ? dryFeet : 0, random)
  const placed = subjects.map((subject, index) =>
    placeSubject(land, eye, above, subject, index, subjects.length, random, wishes.sightAt),
  )
  const plants = plantAround(land, kind, eye, daylight, random, wishes)
  const sprites = [...plants.filter((plant) => !placed.some((one) => covers(land, eye, plant, one))), ...placed]
  // The camera comes nearer to a subject, but never passes it.
  const nearest = Math.min(...placed.map(({ x, y }) => Math.hypot(x - eye.x, y - eye.y)))
  return { scene: { land, daylight, sprites, seed }, eye, pace: Math.min(5, nearest * 0.04) }
}

/** Whoever is at the beach stands on the sand: so high above the water, in cells. */
const dryFeet = 5

/** Tries many places and takes the one with the best view: open in front, heights behind, water if there is any. */
function standpoint(land: Land, above: number, dry: number, random: Random): Eye {
  let best: Eye = { x: 0, y: 8, z: Math.max(groundAt(land, 0, 8), land.water ?? 0) + above, turn: 0 }
  let bestScore = Number.NEGATIVE_INFINITY
  for (let attempt = 0; attempt < 90 || (attempt < 400 && bestScore === Number.NEGATIVE_INFINITY); attempt++) {
    // Where all of that lies under water there is land further on.
    const wide = attempt < 90 ? 1 : 2.4
    const x = (random() - 0.5) * 330 * wide
    const y = 8 + random() * 170 * wide
    const turn = (random() - 0.5) * 0.5 - x * 0.0009
    const ground = groundAt(land, x, y)
    if (land.water !== null && ground < land.water + dry) continue
    const z = Math.max(ground, land.water ?? ground) + above
    let score = 0
    for (let ray = -3; ray <= 3; ray++) {
      const [goX, goY] = [Math.sin(turn + ray * 0.16), Math.cos(turn + ray * 0.16)]
      let [crest, water] = [-1, 0]
      for (let far = 8; far < 760; far += 6 + far * 0.03) {
        const height = groundAt(land, x + goX * far, y + goY * far)
        const rise = (height - z) / far
        if (far < 110 && rise > -0.02) score -= 2.2 // something stands in the way
        if (land.water !== null && height < land.water && far < 330 && crest < 0) water += 1
        crest = Math.max(crest, rise)
      }
      // A skyline at about a quarter of the picture above the horizon, not the same everywhere.
      score += Math.min(water, 9) * 0.4 - Math.abs(crest - 0.2 - (ray % 2) * 0.06) * 9
    }
    if (score > bestScore) [best, bestScore] = [{ x, y, z, turn }, score]
  }
  return best
}

function plantAround(
  land: Land,
  kind: LandKind,
  eye: Eye,
  daylight: Daylight,
  random: Random,
  wishes: LandWishes,
): Sprite[] {
  const sprites: Sprite[] = []
  const white = kind === 'snow' || daylight.snowy || daylight.weather === 'snow'
  for (const growth of growths[kind]) {
    if (white && (growth.kind === 'grass' || growth.kind === 'flower')) continue
    const colour = growth.kind === 'flower' ? wishes.flowers : growth.kind === 'rock' ? undefined : wishes.leaves
    const forms = Array.from({ length: growth.kind === 'flower' ? 9 : 6 }, () => {
      const shape = paintPlant(growth.kind, daylight, random, colour)
      return white ? snowed(shape, daylight) : shape
    })
    for (let attempt = 0; attempt < growth.count; attempt++) {
      // Near growth is denser towards the viewer, who would otherwise see bare ground between large plants.
      const far = growth.near ? 5 + random() ** 1.7 * growth.near : 14 + Math.sqrt(random()) * 900
      const angle = eye.turn + (random() - 0.5) * 1.5
      const x = eye.x + Math.sin(angle) * far
      const y = eye.y + Math.cos(angle) * far
      if (Math.abs(x) > land.side / 2 - 4 || y < 2 || y > land.side - 4) continue
      const cell = Math.floor(y) * land.side + Math.floor(x + land.side / 2)
      if (land.water !== null && land.height[cell]! < land.water + 0.8) continue
      if (random() > (growth.bare ? Math.max(0.45, land.growth[cell]!) : land.growth[cell]!)) continue
      const size = growth.size[0] + random() ** 1.6 * (growth.size[1] - growth.size[0])
      // Tall plants right at the viewer would hide the view.
      if (size > 5 && far < size * (kind === 'forest' ? 2.2 : 4.5)) continue
      if (growth.kind === 'rock' && far < size * 14) continue
      // Blades at the lens would fill the picture with blur.
      if (far < size * 4.2) continue
      sprites.push({ x, y, size, shape: pick(random, forms) })
    }
  }
  return sprites
}

/** Snow lies on what faces upwards: the topmost parts of each column. */
export function snowed(shape: Picture, daylight: Daylight): Picture {
  const { width, height, alpha } = shape
  const result = { ...shape, red: shape.red.slice(), green: shape.green.slice(), blue: shape.blue.slice() }
  for (let x = 0; x < width; x++) {
    let since = 99
    for (let y = 0; y < height; y++) {
      const at = y * width + x
      const before = y ? at - width : at
      const light = shape.green[at]! - shape.green[before]!
      since = alpha![before]! < 0.4 || light > 0.035 ? 0 : since + 1
      const white = Math.max(0, 1 - since / 9) * 0.85
      for (const [index, plane] of [result.red, result.green, result.blue].entries()) {
        const value = daylight.ambient[index]! * 0.7 + daylight.sun[index]! * 0.42
        plane[at]! += (value - plane[at]!) * white
      }
    }
  }
  return result
}

/** Whether a plant stands in front of a subject and hides more of it than its feet. */
function covers(land: Land, eye: Eye, plant: Sprite, subject: Sprite): boolean {
  const seen = ({ x, y }: Sprite) => ({
    far: Math.hypot(x - eye.x, y - eye.y),
    turn: Math.atan2(x - eye.x, y - eye.y),
    foot: groundAt(land, x, y) - eye.z,
  })
  const [one, other] = [seen(plant), seen(subject)]
  if (one.far > other.far * 1.05) return false
  if (Math.abs(one.turn - other.turn) > (subject.size * 0.5) / other.far + (plant.size * 0.4) / one.far) return false
  return (one.foot + plant.size) / one.far > (other.foot + subject.size * 0.24) / other.far
}

function placeSubject(
  land: Land,
  eye: Eye,
  above: number,
  subject: NonNullable<LandWishes['subjects']>[number],
  index: number,
  count: number,
  random: Random,
  sightAt?: 'left' | 'right',
): Sprite {
  // Near enough to fill a third of the picture, far enough that its feet are in it.
  const wished = Math.max(subject.size * 1.85, above * 2.2) * (sightAt ? 1.5 : 1)
  const side = random() < 0.5 ? -1 : 1
  const aside = sightAt
    ? (sightAt === 'left' ? -1 : 1) * 0.25
    : count === 1
      ? side * 0.14
      : (index / (count - 1) - 0.5) * 0.56
  let best = {
    x: eye.x + Math.sin(eye.turn + aside) * wished,
    y: eye.y + Math.cos(eye.turn + aside) * wished,
    score: Number.NEGATIVE_INFINITY,
  }
  for (let attempt = 0; attempt < 240; attempt++) {
    // The search widens until it finds the right ground.
    const wide = attempt / 240
    const far = wished * (0.9 + random() * (subject.home === 'water' ? 4 : 0.6 + wide * 3))
    const angle = eye.turn + aside * (1 - wide * 0.5) + (random() - 0.5) * (0.12 + wide * 0.6)
    const [x, y] = [eye.x + Math.sin(angle) * far, eye.y + Math.cos(angle) * far]
    const ground = groundAt(land, x, y)
    const depth = land.water === null ? -1 : land.water - ground
    if (subject.home === 'water' ? depth < 0.4 : subject.home === 'ground' && depth > -0.3) continue
    let hidden = 0
    for (let step = 0.2; step < 0.95; step += 0.1) {
      const between = groundAt(land, eye.x + (x - eye.x) * step, eye.y + (y - eye.y) * step)
      hidden = Math.max(hidden, between - (eye.z + (ground + subject.size * 0.1 - eye.z) * step))
    }
    const deep = eye.z - Math.max(ground, land.water ?? ground)
    const score = -hidden * 4 - (Math.abs(far - wished) / wished) * 9 - Math.max(0, deep / far - 0.42) * 90
    if (score > best.score) best = { x, y, score }
  }
  const away = Math.hypot(best.x - eye.x, best.y - eye.y)
  const turned = Math.atan2(best.x - eye.x, best.y - eye.y) - eye.turn
  if (subject.home === 'ground' && (best.score < -1e9 || away > wished * 1.5 || Math.abs(turned) > 0.3)) {
    // No good ground near enough: a level place is made where the subject looks best.
    best = {
      x: eye.x + Math.sin(eye.turn + aside) * wished,
      y: eye.y + Math.cos(eye.turn + aside) * wished,
      score: 0,
    }
    levelGround(land, best, eye, eye.z - above, subject.size)
  }
  return {
    x: best.x,
    y: best.y,
    size: subject.size,
    shape: subject.shape,
    lift: subject.home === 'air' ? subject.size * 0.5 : subject.home === 'water' ? -subject.size * 0.04 : 0,
  }
}

/** An even place to stand on; in water it becomes an islet in the colours of the shore where the viewer stands. */
function levelGround(land: Land, at: { x: number; y: number }, eye: Eye, level: number, size: number): void {
  const { side, height, water, red, green, blue, growth } = land
  const reach = size * 0.95
  const [middle, row] = [at.x + side / 2, at.y]
  const shore = Math.round(eye.y) * side + Math.round(eye.x + side / 2)
  for (let y = Math.max(1, Math.floor(row - reach)); y < Math.min(side - 1, row + reach); y++) {
    for (let x = Math.max(1, Math.floor(middle - reach)); x < Math.min(side - 1, middle + reach); x++) {
      const angle = Math.atan2(y - row, x - middle)
      const outline = reach * (0.84 + 0.1 * Math.sin(angle * 3) + 0.06 * Math.sin(angle * 7 + 1))
      const away = Math.hypot(x - middle, y - row) / outline
      if (away >= 1) continue
      const cell = y * side + x
      growth[cell] = 0
      if (water === null || height[cell]! > water) {
        height[cell]! += (level - height[cell]!) * smoothStep(away, 1, 0.5)
        continue
      }
      height[cell] = Math.max(height[cell]!, water - 1 + (1 + size * 0.09) * smoothStep(away, 1, 0.55))
      const shade = 0.8 + 0.3 * smoothStep(away, 0.95, 0.6)
      red[cell] = red[shore]! * shade
      green[cell] = green[shore]! * shade
      blue[cell] = blue[shore]! * shade
    }
  }
}
