/*
 * Paints a city at street level or across water, as a slow flight past houses laid out in metres.
 * The houses, signs and lamps are placed once from one sequence of random numbers; a frame moves
 * the eye and projects them. The sky comes first, then the houses, which leave a map of distances.
 * Signs and lamps use that map to stay behind nearer walls. The ground comes last, since it
 * mirrors the picture above the horizon, and it fills just the pixels whose distance is still 0.
 */
import { eiffel } from '@server/generator/illustrated/town'
import { stamp } from '@server/generator/pixels/blend'
import { css, fromHsl, hex, mixed } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, type Picture } from '@server/generator/pixels/picture'
import { layered, noiseFrom, pick, type Random, randomFrom } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import type { Daylight } from '@server/generator/scenes/daylight'
import { sunDirection } from '@server/generator/scenes/land'
import { addGlow, paintSky, type View } from '@server/generator/scenes/sky'
import type { Stage } from '@server/generator/scenes/stage'
import { clamp, smoothStep } from '@/platform/numbers'

/** Lengths in metres; the viewer looks along y, down an avenue or over the water at the skyline. */
interface Building {
  /**
   * Across the view, with 0 in the middle of the street; near and far run along y, where the eye
   * starts at 0.
   */
  left: number
  right: number
  near: number
  far: number
  height: number
  wall: Colour
  glass: Colour
  floor: number
  window: number
  litShare: number
  /**
   * Feeds hashed, so that the same windows are lit in each frame.
   */
  id: number
  /** How far up the wall goes, where a slate roof follows. */
  eaves?: number
}

interface Sign {
  x: number
  y: number
  low: number
  high: number
  colour: Colour
}

interface CityWishes {
  /** Coloured signs, wet streets and haze in their light. */
  neon?: boolean
  acrossWater?: boolean
  /** Low houses of pale stone along a wide street, and the iron tower above them. */
  paris?: boolean
  /** Where the tower stands; else it keeps out of the sun. */
  sightAt?: 'left' | 'right'
}

export function cityStage(daylight: Daylight, seed: number, wishes: CityWishes = {}): Stage {
  // One sequence serves houses, then signs, then lamps: one draw more or less in an earlier step
  // changes what follows.
  const random = randomFrom(seed)
  const dark = daylight.time === 'night' || daylight.time === 'dusk'
  const buildings = wishes.paris
    ? boulevard(random, dark)
    : wishes.acrossWater
      ? skyline(random, dark)
      : avenue(random, dark)
  const signs = wishes.neon && !wishes.acrossWater ? hangSigns(buildings, random) : []
  const lamps = dark && !wishes.acrossWater ? streetLights(random) : []
  return {
    frame: async (width, height, seconds) => {
      const focal = Math.max(width, height) * (wishes.acrossWater ? 0.95 : 0.62)
      const view: View = { width, height, focal, horizon: height * (wishes.acrossWater ? 0.6 : 0.62) }
      // Over water the eye drifts sideways 5 metres a second at a height of 16; in a street it
      // goes forward as fast, swaying by 1.5 metres and rising slowly.
      const eye = wishes.acrossWater
        ? { x: seconds * 5, y: 0, z: 16 }
        : { x: Math.sin(seconds * 0.3) * 1.5, y: seconds * 5, z: 7.5 + seconds * 0.3 }
      const picture = emptyPicture(width, height)
      paintSky(picture, view, daylight, seed, seconds)
      // The tower is painted after the sky and before the houses, so that these cover it where
      // they stand in front; it leaves no distance of its own.
      if (wishes.paris)
        await standTower(picture, view, eye, daylight, wishes.sightAt ?? (daylight.sunSide < 0 ? 'right' : 'left'))
      const distance = drawCity(picture, view, eye, buildings, daylight, seed, wishes)
      for (const sign of signs) drawSign(picture, view, eye, sign, distance)
      for (const lamp of lamps) drawLamp(picture, view, eye, lamp, distance, seconds)
      mirrorGround(picture, view, eye, distance, daylight, seed, wishes, seconds)
      return picture
    },
  }
}

const walls = ['#8f8a86', '#a89a88', '#6d7680', '#b5aca0', '#7d6a60', '#565f6c', '#9c8478'].map(hex)
const glasses = ['#5f7f9c', '#4c6478', '#7f98a8', '#3f5468', '#6f8a92'].map(hex)

/**
 * The order of the draws is part of the result. In the dark litShare takes one more number, so a
 * seed gives other houses by night than by day.
 */
function makeBuilding(
  random: Random,
  left: number,
  right: number,
  near: number,
  far: number,
  height: number,
  dark: boolean,
): Building {
  return {
    left,
    right,
    near,
    far,
    height,
    wall: mixed(pick(random, walls), pick(random, walls), random()),
    glass: pick(random, glasses),
    floor: 3.1 + random() * 0.9,
    window: 1.7 + random() * 2.4,
    litShare: dark ? 0.2 + random() * 0.4 : 0.03,
    id: Math.floor(random() * 1e6),
  }
}

/**
 * Four rows on either side, with 22 metres more height from row to row, so that the ones behind
 * can show above the front. They start behind the eye, at y from -34 to -14, so houses stand
 * beside it too. A front house at y 300 gets 50 to 145 metres.
 */
function avenue(random: Random, dark: boolean): Building[] {
  const buildings: Building[] = []
  for (const side of [-1, 1]) {
    for (let row = 0; row < 4; row++) {
      let y = -14 - random() * 20
      while (y < 900) {
        const deep = 18 + random() * 24
        const wide = 20 + random() * 16
        const from = 15 + row * 42 + random() * 2.5
        const height = 20 + random() ** 2 * 95 + row * 22 + Math.min(60, y * 0.1)
        const [left, right] = side < 0 ? [-from - wide, -from] : [from, from + wide]
        buildings.push(makeBuilding(random, left, right, y, y + deep, height, dark))
        if (random() < 0.4) {
          const inset = 3 + random() * 4
          const upper = makeBuilding(
            random,
            left + inset,
            right - inset,
            y + inset,
            y + deep - inset,
            height * (1.25 + random() * 0.5),
            dark,
          )
          // The last house in the list is still the lower block while these arguments are read, so
          // the tower on it takes over its wall and glass.
          buildings.push({ ...upper, wall: buildings.at(-1)!.wall, glass: buildings.at(-1)!.glass })
        }
        y += deep + (random() < 0.22 ? 15 : 0.6)
      }
    }
  }
  // Something tall closes the view at the end of the street.
  buildings.push(makeBuilding(random, -22, 16, 760, 800, 210 + random() * 80, dark))
  return buildings
}

const stones = ['#e2d5b8', '#d8c8a6', '#ebe0c8', '#cfbf9f'].map(hex)

/**
 * Houses stand wall to wall at nearly the same height, with a gap of 13 metres after about one in
 * eight. The roof adds 4.5 metres above the eaves, where paintWall changes to slate.
 */
function boulevard(random: Random, dark: boolean): Building[] {
  const buildings: Building[] = []
  for (const side of [-1, 1])
    for (const row of [0, 1]) {
      let y = -14 - random() * 12
      while (y < 620) {
        const deep = 14 + random() * 12
        const from = 29 + row * 34
        const eaves = 19 + random() * 3 + row * 5
        const [left, right] = side < 0 ? [-from - 22, -from] : [from, from + 22]
        const house = makeBuilding(random, left, right, y, y + deep, eaves + 4.5, dark)
        buildings.push({ ...house, wall: pick(random, stones), floor: 3.5, window: 2.3 + random() * 0.5, eaves })
        y += deep + (random() < 0.12 ? 13 : 0)
      }
    }
  return buildings
}

/** It stands beside the street, where whoever is photographed leaves it to be seen. */
const tower = { away: 470, aside: 235, height: 330, colour: hex('#6e5f52') }

async function standTower(
  picture: Picture,
  { width, height, focal, horizon }: View,
  eye: { x: number; y: number; z: number },
  { ambient, haze, time }: Daylight,
  side: 'left' | 'right',
): Promise<void> {
  const metre = focal / (tower.away - eye.y)
  const isLit = time === 'night' || time === 'dusk'
  const iron = isLit
    ? hex('#d9a24e')
    : mixed(tower.colour.map((value, index) => value * ambient[index]!) as unknown as Colour, haze, 0.15)
  // In an upright picture the tower moves towards the middle: at 3 to 4 its 235 metres aside
  // become 176.
  const shape = eiffel(
    width / 2 + ((side === 'right' ? tower.aside : -tower.aside) * Math.min(1, width / height) - eye.x) * metre,
    horizon + eye.z * metre,
    (tower.height / 1.04) * metre,
    css(iron),
  )
  stamp(picture, await drawn(width, height, `0 0 ${width} ${height}`, shape), 0, 0)
}

function skyline(random: Random, dark: boolean): Building[] {
  const buildings: Building[] = []
  for (let row = 0; row < 5; row++) {
    let x = -520
    while (x < 560) {
      const wide = 14 + random() * 26
      const near = 330 + row * 45 + random() * 20
      // A bell curve with its top at x 40: the share of extra height is 1 there and 0.37 at 210
      // metres to either side, so the skyline rises to a centre.
      const centre = Math.exp(-(((x - 40) / 210) ** 2))
      const height = 14 + random() * 34 + (random() ** 2 * 130 + 18) * centre * (0.5 + row * 0.2)
      buildings.push(makeBuilding(random, x, x + wide, near, near + 24, height, dark))
      if (height > 90 && random() < 0.6) {
        const inset = wide * 0.2
        buildings.push({
          ...buildings.at(-1)!,
          left: x + inset,
          right: x + wide - inset,
          near: near + 4,
          far: near + 20,
          height: height * 1.2,
        })
        // Two back in the list is the house itself, as its crown was added just before. This one
        // is a mast 1.4 metres wide without lit windows.
        buildings.push({
          ...buildings.at(-2)!,
          left: x + wide / 2 - 0.7,
          right: x + wide / 2 + 0.7,
          near: near + 10,
          far: near + 12,
          height: height * 1.42,
          litShare: 0,
        })
      }
      x += wide + random() * 5
    }
  }
  return buildings
}

/** Answers the distance of every pixel; 0 where nothing stands. */
function drawCity(
  picture: Picture,
  view: View,
  eye: { x: number; y: number; z: number },
  buildings: Building[],
  daylight: Daylight,
  seed: number,
  wishes: CityWishes,
): Float32Array {
  // Each column is a ray over the ground plan; the houses it meets are painted from near to far,
  // each just above what is already covered.
  const { width, height, focal, horizon } = view
  const distance = new Float32Array(width * height)
  const [sunX, sunY, sunZ] = sunDirection(daylight)
  const reach = (wishes.acrossWater ? 1500 : wishes.neon ? 420 : 800) * daylight.hazeReach
  const dark = daylight.time === 'night' || daylight.time === 'dusk'
  const fog = wishes.neon ? mixed(daylight.haze, fromHsl((seed % 7) / 7, 0.65, 0.42), 0.4) : daylight.haze
  const noise = noiseFrom(seed + 5)
  const hits: { far: number; out: number; building: Building; along: number; side: boolean }[] = []
  for (let column = 0; column < width; column++) {
    const slope = (column - width / 2) / focal
    hits.length = 0
    for (const building of buildings) {
      // Where the ray enters and leaves the building's ground plan.
      const front = (building.near - eye.y) / 1
      const back = building.far - eye.y
      if (back < 1) continue
      // A ray straight ahead runs along the side walls, and dividing by 0 has to be avoided: the
      // house either holds the ray all the way or, with both values at 1e9, is dropped below.
      const [one, two] =
        slope === 0
          ? [building.left <= eye.x && building.right >= eye.x ? -1e9 : 1e9, 1e9]
          : [(building.left - eye.x) / slope, (building.right - eye.x) / slope]
      const [sideIn, sideOut] = one < two ? [one, two] : [two, one]
      const enter = Math.max(front, sideIn)
      const leave = Math.min(back, sideOut)
      if (enter >= leave || leave < 1) continue
      // The lower limit keeps the divisions by far finite when the eye is level with the front of
      // a house or past it.
      const far = Math.max(0.5, enter)
      const side = sideIn > front
      hits.push({ far, out: leave, building, side, along: side ? eye.y + far : eye.x + slope * far })
    }
    hits.sort((a, b) => a.far - b.far)
    // Rows from free downwards are taken by nearer houses, so a wall behind fills what is left
    // above them.
    let free = height
    for (const { far, out, building, along, side } of hits) {
      // An eye at 7.5 metres with a focal length of 620 sees the foot of a wall 50 metres away 93
      // pixels below the horizon. mirrorGround turns the same sum round to get the distance.
      const foot = Math.min(free, Math.ceil(horizon + (eye.z * focal) / far))
      const top = horizon - ((building.height - eye.z) * focal) / far
      if (top >= free) continue
      const clear = Math.exp(-((far / reach) ** 1.2))
      // Houses to the right show a wall that faces left, and the other way round, so the sign of
      // sunX changes with the slope. Front walls face the viewer, against y.
      const facing = side ? clamp((slope > 0 ? -1 : 1) * sunX) : clamp(-sunY + 0.25)
      const metre = focal / far
      for (let y = Math.max(0, Math.ceil(top)); y < foot; y++) {
        const up = eye.z + ((horizon - y) * far) / focal
        const at = y * width + column
        paintWall(picture, at, building, along, up, metre, facing, daylight, dark, sunZ, noise, side)
        // Low haze is thicker; lights at street level glow in it.
        picture.red[at] = picture.red[at]! * clear + fog[0] * (1 - clear)
        picture.green[at] = picture.green[at]! * clear + fog[1] * (1 - clear)
        picture.blue[at] = picture.blue[at]! * clear + fog[2] * (1 - clear)
        distance[at] = far
      }
      free = Math.min(free, Math.max(0, Math.ceil(top)))
      // A house lower than the eye shows its roof: it fills the rows between the front edge and
      // the back edge at out.
      if (building.height < eye.z) {
        const end = Math.max(0, Math.ceil(horizon - ((building.height - eye.z) * focal) / out))
        for (let y = end; y < free; y++) {
          const at = y * width + column
          picture.red[at] = building.wall[0] * daylight.ambient[0]
          picture.green[at] = building.wall[1] * daylight.ambient[1]
          picture.blue[at] = building.wall[2] * daylight.ambient[2]
          distance[at] = out
        }
        free = Math.min(free, end)
      }
      if (free <= 0) break
    }
  }
  return distance
}

const slate = hex('#66707c')

/** Writes straight into the picture: this runs for every pixel of every wall. */
function paintWall(
  picture: Picture,
  at: number,
  building: Building,
  along: number,
  up: number,
  metre: number,
  facing: number,
  daylight: Daylight,
  dark: boolean,
  sunZ: number,
  noise: (x: number, y: number) => number,
  side: boolean,
): void {
  const floor = Math.floor(up / building.floor)
  const column = Math.floor(along / building.window)
  const u = along / building.window - column
  const v = up / building.floor - floor
  // About 0.7 pixels as a share of a window, to soften the frames. At 6.2 pixels for a metre a
  // window of 2 metres gets 0.056; far away the limit of 0.5 lets panes and wall run together.
  const edge = Math.min(0.5, 0.7 / (metre * building.window))
  // Old houses have tall windows with much wall between them.
  const [left, right] = building.eaves ? [0.3, 0.72] : [0.14, 0.9]
  const pane =
    smoothStep(u, left - edge, left + edge) *
    smoothStep(u, right + edge, right - edge) *
    smoothStep(v, 0.2 - edge, 0.2 + edge) *
    smoothStep(v, 0.86 + edge, 0.86 - edge)
  const sun = (facing * 0.95 + sunZ * 0.1) * (dark ? 0.35 : 0.9)
  const stain = (0.86 + 0.28 * noise(along * 0.35, up * 0.12)) * (1 - pane)
  let [inside, red, green, blue] = [0, 0, 0, 0]
  // By day a pane shows the sky, brighter towards the top of the wall.
  let mirror = clamp(0.25 + up / 160) * (dark ? 0.25 : 0.42) * pane
  let glass = 0.6 * pane
  // The hash decides by house, floor and window, without a random number, so a window stays lit
  // from frame to frame. The 500 gives side walls another pattern than the front. A lit pane gives
  // up its mirror image and its glass.
  if (pane > 0 && up > 0.5 && hashed(building.id, floor, column + (side ? 500 : 0)) < building.litShare) {
    const warm = hashed(building.id, floor, column * 3 + 1)
    inside = (dark ? 0.55 + hashed(building.id, column, floor + 9) * 0.75 : 0.5) * (0.8 + 0.3 * v) * pane
    red = warm < 0.7 ? 1 : 0.8
    green = warm < 0.7 ? 0.78 + warm * 0.1 : 0.92
    blue = warm < 0.7 ? 0.46 + warm * 0.2 : 1
    mirror = 0
    glass = 0
  }
  const { ambient, sun: sunlight, middle } = daylight
  const { glass: tint, eaves } = building
  const wall = eaves && up > eaves ? slate : building.wall
  picture.red[at] =
    (ambient[0] * 0.62 + sunlight[0] * sun) * (wall[0] * stain + tint[0] * glass) + middle[0] * mirror + red * inside
  picture.green[at] =
    (ambient[1] * 0.62 + sunlight[1] * sun) * (wall[1] * stain + tint[1] * glass) + middle[1] * mirror + green * inside
  picture.blue[at] =
    (ambient[2] * 0.62 + sunlight[2] * sun) * (wall[2] * stain + tint[2] * glass) + middle[2] * mirror + blue * inside
}

/**
 * Three whole numbers become one from 0 to just below 1, the same for the same three. Math.imul
 * keeps the products to 32 bits, and the last shift makes the result positive before it is divided
 * by 2 to the power of 32.
 */
const hashed = (one: number, two: number, three: number): number => {
  let value = Math.imul(one + 7, 374761393) ^ Math.imul(two + 31, 668265263) ^ Math.imul(three + 101, 2147483647)
  value = Math.imul(value ^ (value >>> 13), 1274126177)
  return ((value ^ (value >>> 16)) >>> 0) / 4294967296
}

/**
 * Houses close to the street get one to three signs each, unless they are too near or too far
 * along it. A sign hangs 1.4 metres off the wall and reaches 1.2 metres to each side, so 0.2
 * metres stay free.
 */
function hangSigns(buildings: Building[], random: Random): Sign[] {
  return buildings
    .filter(
      (building) =>
        Math.min(Math.abs(building.left), Math.abs(building.right)) < 20 && building.near > 12 && building.near < 330,
    )
    .flatMap((building) =>
      Array.from({ length: 1 + Math.floor(random() * 2.4) }, () => {
        const low = 5 + random() * 18
        return {
          x: building.left > 0 ? building.left - 1.4 : building.right + 1.4,
          y: building.near + 1 + random() * 12,
          low,
          high: low + 4 + random() * 10,
          colour: fromHsl(pick(random, [0.9, 0.52, 0.58, 0.97, 0.78, 0.11, 0.45]), 1, 0.6),
        }
      }),
    )
}

/** A panel that stands out from the wall, with strokes that read as writing from afar. */
function drawSign(
  picture: Picture,
  view: View,
  eye: { x: number; y: number; z: number },
  sign: Sign,
  distance: Float32Array,
): void {
  const far = sign.y - eye.y
  if (far < 6) return
  const metre = view.focal / far
  const [x, top, bottom] = [
    view.width / 2 + (sign.x - eye.x) * metre,
    view.horizon - (sign.high - eye.z) * metre,
    view.horizon - (sign.low - eye.z) * metre,
  ]
  const wide = 1.2 * metre
  for (let row = Math.max(0, Math.ceil(top)); row < Math.min(view.height, bottom); row++) {
    for (let column = Math.max(0, Math.ceil(x - wide)); column < Math.min(view.width, x + wide); column++) {
      const at = row * view.width + column
      if (distance[at] && distance[at]! < far) continue
      const [u, v] = [(column - x) / wide, ((row - top) / metre) * 0.62]
      const sign8 = Math.floor(v)
      // About every 1.6 metres down the panel a new character begins, on a grid of 5 by 6 cells.
      // The outer columns and the top row stay empty as gaps, and the hash fills about 62 of 100
      // others.
      const [p, q] = [Math.floor((u * 0.5 + 0.5) * 5), Math.floor((v - sign8) * 6)]
      const ink = p > 0 && p < 4 && q > 0 && hashed(sign8 + Math.round(sign.y), p, q + Math.round(sign.low)) < 0.62
      const frame = Math.abs(u) > 0.88
      const light = ink || frame ? 1.25 : 0.16
      picture.red[at] = sign.colour[0] * light
      picture.green[at] = sign.colour[1] * light
      picture.blue[at] = sign.colour[2] * light
      // Lamps behind the panel are hidden by this, and mirrorGround leaves these pixels alone.
      distance[at] = far
    }
  }
  addGlow(picture, x, (top + bottom) / 2, Math.max(4, (bottom - top) * 0.75), sign.colour, 0.34)
}

interface Lamp {
  x: number
  y: number
  z: number
  colour: Colour
  speed: number
}

function streetLights(random: Random): Lamp[] {
  const lamps: Lamp[] = []
  for (let y = 16; y < 520; y += 26)
    for (const x of [-11.5, 11.5]) lamps.push({ x, y, z: 8.4, colour: [1, 0.8, 0.5], speed: 0 })
  for (let car = 0; car < 34; car++) {
    const right = random() < 0.5
    // Lanes lie 2.2 and 5.5 metres from the middle. On the right cars drive away and show red
    // lights, on the left they come closer with white ones.
    const lane = (right ? 1 : -1) * (2.2 + Math.floor(random() * 2) * 3.3)
    const y = 14 + random() ** 1.3 * 420
    for (const side of [-0.75, 0.75]) {
      lamps.push({
        x: lane + side,
        y,
        z: 0.8,
        colour: right ? [1, 0.12, 0.08] : [1, 0.95, 0.84],
        speed: right ? 7 : -9,
      })
    }
  }
  return lamps
}

function drawLamp(
  picture: Picture,
  view: View,
  eye: { x: number; y: number; z: number },
  lamp: Lamp,
  distance: Float32Array,
  seconds: number,
): void {
  // A car at 100 metres with speed -9 is at 82 after 2 seconds, and the eye at 10, which leaves
  // 72. Lights nearer than 5 metres are dropped, before the division can blow them up.
  const far = lamp.y + lamp.speed * seconds - eye.y
  if (far < 5) return
  const metre = view.focal / far
  const x = view.width / 2 + (lamp.x - eye.x) * metre
  const y = view.horizon - (lamp.z - eye.z) * metre
  if (x < 0 || y < 0 || x >= view.width || y >= view.height) return
  const before = distance[Math.floor(y) * view.width + Math.floor(x)]!
  if (before && before < far) return
  addGlow(picture, x, y, Math.max(1.2, metre * 0.24), lamp.colour, 1.3)
  addGlow(picture, x, y, Math.max(3, metre * 1.3), lamp.colour, 0.28)
}

/** Street or water: both show the city upside down, the street only where it is wet. */
function mirrorGround(
  picture: Picture,
  view: View,
  eye: { x: number; y: number; z: number },
  distance: Float32Array,
  daylight: Daylight,
  seed: number,
  wishes: CityWishes,
  seconds: number,
): void {
  const { width, height, focal, horizon } = view
  const noise = noiseFrom(seed + 2)
  const wet = wishes.acrossWater
    ? 1
    : wishes.neon || daylight.weather === 'rain' || daylight.weather === 'storm'
      ? 0.8
      : 0.1
  const water = wishes.acrossWater
  const lit = [0, 1, 2].map((index) => daylight.ambient[index]! * 0.9 + daylight.sun[index]! * 0.3) as unknown as Colour
  // The image is read from a copy, so that ground painted here is not mirrored again.
  const source = { red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  for (let y = Math.floor(horizon) + 1; y < height; y++) {
    const far = (eye.z * focal) / (y - horizon)
    const near = Math.min(1, 80 / far)
    const flat = 1 - Math.min(1, (y - horizon) / focal)
    const clear = Math.exp(-((far / (water ? 1500 : 700)) ** 1.2))
    const along = eye.y + far
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (distance[at]) continue
      const across = eye.x + ((x - width / 2) * far) / focal
      const wave = water
        ? layered(noise, across * 0.05 + seconds * 0.2, along * 0.12 - seconds * 0.4, 4, 0.62) - 0.5
        : (layered(noise, across * 0.5, along * 0.5, 3) - 0.5) * 0.4
      // Without waves row 700 under a horizon at 600 shows row 500. Beyond 80 metres the waves
      // shift this less and less, as the same swell covers fewer pixels there.
      const fromY = Math.round(clamp(2 * horizon - y - wave * (water ? 90 : 60) * near, 0, horizon))
      const fromX = Math.round(clamp(x + wave * (water ? 26 : 14), 0, width - 1))
      const from = fromY * width + fromX
      const mirror =
        wet *
        (water
          ? 0.35 + 0.5 * flat
          : (0.22 + 0.5 * flat * flat) * smoothStep(layered(noise, across * 0.12, along * 0.06, 3), 0.3, 0.6))
      const out = Math.abs(across)
      // The lines of the road: dashes 3.4 metres long in every 7 between the two lanes of a side,
      // and unbroken lines in the middle.
      const lane =
        Math.abs(out - 3.6) < 0.1 && along % 7 < 3.4 ? 0.5 : out < 0.09 || (out > 0.26 && out < 0.4) ? 0.45 : 0
      const tone = water ? 0.05 : 0.16 + (out > 9.6 ? 0.14 : 0) + lane + (noise(across * 4, along * 4) - 0.5) * 0.05
      // Ground, image and haze share the pixel and add up to 1: with mirror 0.5 and clear 0.8 they
      // get 0.4, 0.4 and 0.2.
      const ground = tone * (1 - mirror) * clear
      const image = mirror * clear
      picture.red[at] = lit[0] * ground + source.red[from]! * image + daylight.haze[0] * (1 - clear)
      picture.green[at] = lit[1] * ground + source.green[from]! * image + daylight.haze[1] * (1 - clear)
      picture.blue[at] = lit[2] * ground + source.blue[from]! * image + daylight.haze[2] * (1 - clear)
    }
  }
}
