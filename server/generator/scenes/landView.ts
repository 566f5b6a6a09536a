/*
 * Draws a land of heights and colours in perspective. viewLand has the sky painted first, walks
 * each picture column over the ground from near to far, sets in the sprites from far to near and
 * finally turns the water into a mirror of the result. Two buffers link these passes: the distance
 * of what a pixel shows, which decides whether a sprite is hidden, and a mark for water, which
 * sprites clear where they cover it. What is derived from a land or a sprite's picture is kept per
 * object, so neither may change after it was first drawn.
 */
import { type Colour, emptyPicture, type Picture, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import type { Daylight } from '@server/generator/scenes/daylight'
import type { Land } from '@server/generator/scenes/land'
import type { View } from '@server/generator/scenes/sky'
import { paintSky } from '@server/generator/scenes/sky'
import { clamp, smoothStep } from '@/platform/numbers'

export interface Eye {
  x: number // cells; the middle of the land is 0
  /**
   * Counted from the near edge of the land, not from its middle: groundAt shifts only x.
   */
  y: number
  z: number
  turn: number // radians to the right
}

/** A plant or building that stands on the land: a picture with transparency, its light already in it. */
export interface Sprite {
  x: number
  y: number
  size: number // height in cells
  lift?: number // how far above the ground it floats
  shape: Picture
}

export interface Landscape {
  land: Land
  daylight: Daylight
  sprites: Sprite[]
  seed: number
}

/**
 * Also the mark for sky in the distance buffer; mirrorWater leaves pixels with this value alone.
 */
const farthest = 980
/** At this distance clear air has taken about two thirds of the colours. */
const hazeLength = 900

/**
 * Where water lies this gives the bed, not the surface, so standSprites takes the larger of this
 * and land.water.
 */
export function groundAt(land: Land, x: number, y: number): number {
  return readCell(land.height, land.side, x + land.side / 2, y)
}

/** The landscape as seen from one place. Every column of the picture walks away from the viewer over the ground. */
export function viewLand(scene: Landscape, eye: Eye, view: View, seconds: number): Picture {
  const { land, daylight } = scene
  const { width, height, focal, horizon } = view
  const picture = emptyPicture(width, height)
  paintSky(picture, view, daylight, scene.seed, seconds)
  const distance = new Float32Array(width * height).fill(farthest)
  const isWater = new Uint8Array(width * height)
  const detail = detailTile()
  const reach = hazeLength * daylight.hazeReach
  const [cos, sin] = [Math.cos(eye.turn), Math.sin(eye.turn)]
  const half = land.side / 2
  const sunX = Math.sin(daylight.sunSide)
  // Steps that are finer than a pixel row show nothing more.
  const stride = Math.min(0.007, 5 / height)
  // Computed once, since each column walks the same distances. For a picture 1000 rows high the
  // stride is 0.005: steps stay at 0.35 up to 70 cells and have grown to 2.5 at 500.
  const steps: { far: number; clear: number }[] = []
  for (let far = 4; far < farthest; far += Math.max(0.35, far * stride))
    steps.push({ far, clear: Math.exp(-((far / reach) ** 1.35)) })
  const { cells, top: summit } = walkwaysOf(land)
  const next = land.side * 4
  // A column at a time would touch the whole picture for every column: a few stand upright beside each other instead.
  const strip = emptyPicture(height, stripWidth)
  // The strip lies on its side: a picture column is a run of height neighbouring values. It is not
  // cleared between strips, so rows above a column's skyline may hold old colours and must not be
  // copied.
  const { red, green, blue } = strip
  const [farness, wetness] = [new Float32Array(red.length), new Uint8Array(red.length)]
  const skylines = new Int32Array(stripWidth)
  for (let column = 0; column < width; column++) {
    const upright = (column % stripWidth) * height
    const side = (column - width / 2) / focal
    // far counts along the direction of view, not along the slanted ray. standSprites measures the
    // same way, which makes the two distances comparable.
    const [goX, goY] = [side * cos + sin, cos - side * sin]
    const fog = hazeColour(daylight, side, sunX)
    let free = height // rows from here up still show sky
    let begins = height
    let [r0, g0, b0] = [0, 0, 0]
    let first = true
    for (const { far, clear } of steps) {
      // Not even the highest summit would still show above what stands in front.
      if (free <= 0 || (summit > eye.z && horizon - ((summit - eye.z) * focal) / far >= free)) break
      const x = eye.x + goX * far + half
      const y = eye.y + goY * far
      // Within these limits x | 0 rounds down and all four corners read below exist. Beside or
      // before the land the ray may still enter it, hence continue; beyond the far edge the walk
      // ends.
      if (x < 1 || x > land.side - 3 || y < 1 || y > land.side - 3) {
        if (y > land.side - 3) break
        continue
      }
      // This runs a million times for a picture, so it makes no arrays and calls nothing.
      const cellX = x | 0
      const cellY = y | 0
      const u = x - cellX
      const v = y - cellY
      const cell = cellX * next + cellY * 4
      const beside = cell + next
      // Weights of the four corners, which add up to 1: u = 0.25 and v = 0.5 give w3 = 0.125, w1 =
      // 0.125, w2 = 0.375 and w0 = 0.375.
      const w3 = u * v
      const w1 = u - w3
      const w2 = v - w3
      const w0 = 1 - u - v + w3
      let ground = cells[cell]! * w0 + cells[beside]! * w1 + cells[cell + 4]! * w2 + cells[beside + 4]! * w3
      const wet = land.water !== null && ground < land.water
      let grain = 1
      if (wet) ground = land.water!
      else if (far < 260) {
        // Nearby the cells are large on screen; a repeating tile of fine ground keeps them from looking smooth.
        const near = 1 - far / 260
        // Nine tile points to a cell, wrapped by the mask. At far = 130 near is 0.5, so a rough of
        // 0.7 brightens the ground by 7.5 % and lifts it by 0.05 cells.
        const rough = detail[(((x * 9) & 511) << 9) + ((y * 9) & 511)]!
        grain = 1 + (rough - 0.5) * 0.75 * near
        ground += (rough - 0.5) * 0.5 * near
      }
      const row = horizon - ((ground - eye.z) * focal) / far
      // Hidden behind nearer ground. The very first point goes on even below the picture, because
      // its colour starts the blend.
      if (row >= free && !first) continue
      // Water stays black here, as mirrorWater later writes its whole colour.
      let r1 = 0
      let g1 = 0
      let b1 = 0
      if (!wet) {
        const light = grain * clear
        const dim = 1 - clear
        r1 =
          (cells[cell + 1]! * w0 + cells[beside + 1]! * w1 + cells[cell + 5]! * w2 + cells[beside + 5]! * w3) * light +
          fog[0] * dim
        g1 =
          (cells[cell + 2]! * w0 + cells[beside + 2]! * w1 + cells[cell + 6]! * w2 + cells[beside + 6]! * w3) * light +
          fog[1] * dim
        b1 =
          (cells[cell + 3]! * w0 + cells[beside + 3]! * w1 + cells[cell + 7]! * w2 + cells[beside + 7]! * w3) * light +
          fog[2] * dim
      }
      if (first) {
        r0 = r1
        g0 = g1
        b0 = b1
        first = false
      }
      const top = Math.max(0, Math.ceil(row))
      const span = Math.max(1, free - row)
      for (let line = Math.min(height, free) - 1; line >= top; line--) {
        const share = clamp((free - line) / span)
        const at = upright + line
        red[at] = r0 + (r1 - r0) * share
        green[at] = g0 + (g1 - g0) * share
        blue[at] = b0 + (b1 - b0) * share
        farness[at] = far
        wetness[at] = wet ? 1 : 0
      }
      // The crest covers its last row only in part.
      const edge = Math.ceil(row) - row
      if (top > 0 && edge > 0 && edge < 1 && top < free && !wet) {
        const at = upright + top - 1
        const sky = (top - 1) * width + column
        red[at] = r1 * edge + picture.red[sky]! * (1 - edge)
        green[at] = g1 * edge + picture.green[sky]! * (1 - edge)
        blue[at] = b1 * edge + picture.blue[sky]! * (1 - edge)
        farness[at] = farthest
        wetness[at] = 0
        begins = top - 1
      } else if (top < free) {
        begins = top
      }
      free = Math.min(free, top)
      r0 = r1
      g0 = g1
      b0 = b1
    }
    skylines[column % stripWidth] = begins
    // The last strip may be narrower: a width of 40 is copied after columns 15, 31 and 39.
    if (column % stripWidth === stripWidth - 1 || column === width - 1) {
      const first = column - (column % stripWidth)
      const count = column - first + 1
      for (let y = Math.min(...skylines.subarray(0, count)); y < height; y++) {
        for (let x = 0; x < count; x++) {
          if (y < skylines[x]!) continue
          const [from, at] = [x * height + y, y * width + first + x]
          picture.red[at] = red[from]!
          picture.green[at] = green[from]!
          picture.blue[at] = blue[from]!
          distance[at] = farness[from]!
          isWater[at] = wetness[from]!
        }
      }
    }
  }
  // Sprites come before the water, or they would have no reflection.
  standSprites(scene, eye, view, picture, distance, isWater, reach)
  if (land.water !== null) mirrorWater(picture, distance, isWater, eye, view, scene, seconds)
  return picture
}

interface Walkways {
  cells: Values
  top: number
}
/**
 * Keyed by the land object: changes to its heights or colours after the first view would not show.
 * buildLandscape therefore levels its ground before any frame is drawn.
 */
const walkways = new WeakMap<Land, Walkways>()

/** Height and colour of each cell side by side, in the order in which one walks over them away from the viewer. */
function walkwaysOf(land: Land): Walkways {
  const known = walkways.get(land)
  if (known) return known
  const { side, height, red, green, blue } = land
  const cells = new Float32Array(side * side * 4)
  let top = 0
  for (let x = 0; x < side; x++) {
    for (let y = 0; y < side; y++) {
      // The land is stored row by row along x, the walkway along y. With side = 100, the cell x =
      // 2, y = 3 moves from 302 to 812, and the next cell ahead is only four values further.
      const [from, to] = [y * side + x, (x * side + y) * 4]
      cells[to] = height[from]!
      cells[to + 1] = red[from]!
      cells[to + 2] = green[from]!
      cells[to + 3] = blue[from]!
      if (height[from]! > top) top = height[from]!
    }
  }
  const made = { cells, top }
  walkways.set(land, made)
  return made
}

const stripWidth = 16

function hazeColour(daylight: Daylight, side: number, sunX: number): Colour {
  // The haze takes on the sun's colour towards the sun: outside daytime 35 % straight at it, and
  // about 10 % at a side 0.5 away.
  const glow = Math.exp(-Math.abs(side - sunX) * 2.4) * (daylight.time === 'day' ? 0.1 : 0.35)
  return [0, 1, 2].map((index) => daylight.haze[index]! * (1 - glow) + daylight.sun[index]! * glow) as unknown as Colour
}

function readCell(plane: Values, side: number, x: number, y: number): number {
  // Stopping at side - 2 keeps the right and lower neighbours inside the plane.
  const column = clamp(Math.floor(x), 0, side - 2)
  const row = clamp(Math.floor(y), 0, side - 2)
  const [u, v] = [clamp(x - column), clamp(y - row)]
  const at = row * side + column
  return (
    (plane[at]! * (1 - u) + plane[at + 1]! * u) * (1 - v) +
    (plane[at + side]! * (1 - u) + plane[at + side + 1]! * u) * v
  )
}

let tile: Values | null = null

/** Fine ground, 512 × 512, the same for every land. */
function detailTile(): Values {
  if (tile) return tile
  const noise = noiseFrom(20)
  tile = new Float32Array(512 * 512)
  for (let y = 0; y < 512; y++) {
    for (let x = 0; x < 512; x++) {
      // Four shifted copies fade into each other, so that the tile repeats without an edge.
      const [u, v] = [x / 512, y / 512]
      // At x = 511 nearly all weight is on the copy shifted by 512, which reads the noise just
      // before that of x = 0. The 60 keeps the coordinates positive: -512 * 0.09 + 60 = 13.92.
      const read = (dx: number, dy: number) => layered(noise, (x - dx) * 0.09 + 60, (y - dy) * 0.09 + 60, 4, 0.62)
      tile[y * 512 + x] =
        (read(0, 0) * (1 - u) + read(512, 0) * u) * (1 - v) + (read(0, 512) * (1 - u) + read(512, 512) * u) * v
    }
  }
  return tile
}

function standSprites(
  scene: Landscape,
  eye: Eye,
  view: View,
  picture: Picture,
  distance: Values,
  isWater: Uint8Array,
  reach: number,
): void {
  const { width, height, focal, horizon } = view
  const [cos, sin] = [Math.cos(eye.turn), Math.sin(eye.turn)]
  const seen = scene.sprites
    .map((sprite) => {
      const [dx, dy] = [sprite.x - eye.x, sprite.y - eye.y]
      return { sprite, far: dy * cos + dx * sin, side: dx * cos - dy * sin }
    })
    .filter(({ far, side }) => far > 5 && Math.abs(side / far) < width / focal)
    .sort((one, other) => other.far - one.far)
  const sunX = Math.sin(scene.daylight.sunSide)
  for (const { sprite, far, side } of seen) {
    // Height in pixels: size 10 at far = 200 with a focal of 800 gives 40.
    const scale = (sprite.size * focal) / far
    if (scale < 1.2) continue
    const ground =
      Math.max(groundAt(scene.land, sprite.x, sprite.y), scene.land.water ?? Number.NEGATIVE_INFINITY) +
      (sprite.lift ?? 0)
    const foot = horizon - ((ground - eye.z) * focal) / far
    const tall = scale
    const wide = (scale * sprite.shape.width) / sprite.shape.height
    const centre = width / 2 + (side / far) * focal
    const clear = Math.exp(-((far / reach) ** 1.35))
    const fog = hazeColour(scene.daylight, side / far, sunX)
    const { shape } = sprite
    // The lowest 3 % of the sprite sink below the foot line.
    const [top, left] = [foot - tall * 0.97, centre - wide / 2]
    // Small copies read one pixel out of several; the reduced copies keep them from flickering.
    const source = reducedFor(shape, tall)
    const { red, green, blue } = source
    const alpha = source.alpha!
    const spans = spansOf(source)
    const [firstX, endX, endY] = [
      Math.max(0, Math.ceil(left)),
      Math.min(width, left + wide),
      Math.min(height, top + tall),
    ]
    const [stepX, stepY] = [source.width / wide, source.height / tall]
    const [fogRed, fogGreen, fogBlue] = [fog[0] * (1 - clear), fog[1] * (1 - clear), fog[2] * (1 - clear)]
    // Some tolerance, or the ground at its own foot would cut into the sprite: at far = 100 it
    // still covers whatever is at least 96.5 away.
    const behind = far * 0.985 - 2
    for (let y = Math.max(0, Math.ceil(top)); y < endY; y++) {
      const line = Math.min(source.height - 1, ((y - top) * stepY) | 0)
      const fromRow = line * source.width
      const start = Math.max(firstX, Math.floor(left + spans[line * 2]! / stepX))
      const end = Math.min(endX, left + spans[line * 2 + 1]! / stepX + 1)
      const row = y * width
      for (let x = start; x < end; x++) {
        const from = fromRow + (((x - left) * stepX) | 0)
        const cover = alpha[from]!
        if (cover < 0.02) continue
        const at = row + x
        if (distance[at]! < behind) continue
        picture.red[at]! += (red[from]! * clear + fogRed - picture.red[at]!) * cover
        picture.green[at]! += (green[from]! * clear + fogGreen - picture.green[at]!) * cover
        picture.blue[at]! += (blue[from]! * clear + fogBlue - picture.blue[at]!) * cover
        // Without clearing the mark, mirrorWater would paint over the sprite. Faint edges keep the
        // distance of what is behind them.
        if (cover > 0.5) {
          distance[at] = far
          isWater[at] = 0
        }
      }
    }
  }
}

const knownSpans = new WeakMap<Picture, Int16Array>()

/** Where each row begins and ends to show something: most of a blade's or a flower's picture is empty. */
function spansOf(picture: Picture): Int16Array {
  const known = knownSpans.get(picture)
  if (known) return known
  const { width, height, alpha } = picture
  const spans = new Int16Array(height * 2)
  for (let y = 0; y < height; y++) {
    // An empty row keeps first = width and end = 0. The limit of 0.02 must not exceed the one in
    // standSprites, or visible pixels would be cut off.
    let [first, end] = [width, 0]
    for (let x = 0; x < width; x++) {
      if (alpha![y * width + x]! < 0.02) continue
      if (first === width) first = x
      end = x + 1
    }
    spans[y * 2] = first
    spans[y * 2 + 1] = end
  }
  knownSpans.set(picture, spans)
  return spans
}

const copies = new WeakMap<Picture, Picture[]>()

function reducedFor(shape: Picture, tall: number): Picture {
  let sizes = copies.get(shape)
  if (!sizes) {
    sizes = [shape]
    while (sizes.at(-1)!.height > 6) sizes.push(halvedCover(sizes.at(-1)!))
    copies.set(shape, sizes)
  }
  // A shape 256 high drawn 50 high gives 2.36 + 0.3, so level 2, the copy 64 high. Enlarged shapes
  // use the original.
  const level = Math.max(0, Math.floor(Math.log2(shape.height / Math.max(1, tall)) + 0.3))
  return sizes[Math.min(sizes.length - 1, level)]!
}

/** Half the size; colours count by their cover, or the clear parts would darken every edge. */
function halvedCover(picture: Picture): Picture {
  const width = Math.max(1, picture.width >> 1)
  const height = Math.max(1, picture.height >> 1)
  const half: Picture = { ...emptyPicture(width, height), alpha: new Float32Array(width * height) }
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const to = y * width + x
      let cover = 0
      for (const at of [0, 1, picture.width, picture.width + 1].map((add) => y * 2 * picture.width + x * 2 + add)) {
        // One opaque pixel of red 0.8 among three clear ones gives red 0.8 with a cover of 0.25.
        const share = picture.alpha![at]!
        cover += share
        half.red[to]! += picture.red[at]! * share
        half.green[to]! += picture.green[at]! * share
        half.blue[to]! += picture.blue[at]! * share
      }
      if (cover > 0) {
        half.red[to]! /= cover
        half.green[to]! /= cover
        half.blue[to]! /= cover
      }
      half.alpha![to] = cover / 4
    }
  }
  return half
}

/** Water shows what stands above it, upside down and broken by small waves, the more the flatter one looks at it. */
function mirrorWater(
  picture: Picture,
  distance: Values,
  isWater: Uint8Array,
  eye: Eye,
  view: View,
  scene: Landscape,
  seconds: number,
): void {
  const { width, height, focal, horizon } = view
  const { daylight, land } = scene
  const noise = noiseFrom(scene.seed + 3)
  const reach = hazeLength * daylight.hazeReach
  const sunX = Math.sin(daylight.sunSide)
  const deep: Colour = [daylight.ambient[0] * 0.1, daylight.ambient[1] * 0.24, daylight.ambient[2] * 0.3]
  const glitter = Float32Array.from(
    { length: width },
    (_, x) => Math.exp(-Math.abs((x - width / 2) / focal - sunX) * 5) * (daylight.clouds < 0.6 ? 0.9 : 0.15),
  )
  // Reflections read this copy, so that water already written is not mirrored again: with a
  // horizon of 26.88, row 26 can be both read and written.
  const source = { red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  for (let y = Math.max(0, Math.floor(horizon)); y < height; y++) {
    // Where this row meets the water: 13 cells below the eye, with a focal of 800, 100 rows under
    // the horizon means 104 cells. The 0.5 prevents division by zero at the horizon.
    const far = ((eye.z - land.water!) * focal) / Math.max(0.5, y - horizon)
    // Scales the shift by the waves: full up to 60 cells, a quarter at 240.
    const calm = Math.min(1, 60 / far)
    const flat = 1 - Math.min(1, (y - horizon) / focal / 0.9)
    const clear = Math.exp(-((far / reach) ** 1.35))
    // Mirror and body share the clear light: 0.9 and 0.1 at the horizon, 0.28 and 0.72 looking
    // steeply down.
    const mirror = (0.28 + 0.62 * flat * flat) * clear
    const body = (0.72 - 0.62 * flat * flat) * clear
    const [r, g, b] = [0, 1, 2].map((index) => deep[index]! * body + daylight.haze[index]! * (1 - clear)) as [
      number,
      number,
      number,
    ]
    // Ripples that are smaller than a row are not seen from afar.
    const octaves = far > 160 ? 2 : 3
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (!isWater[at] || distance[at]! >= farthest) continue
      const side = (x - width / 2) / focal
      const wave =
        layered(noise, (eye.x + side * far) * 0.5 + seconds * 0.5, (eye.y + far) * 1.1 - seconds * 0.7, octaves, 0.6) -
        0.5
      // 20 rows below the horizon, a wave of 0.1 with calm = 1 reads 20 * 1.05 + 2.6 = 23.6 rows
      // above it. The clamp keeps the reading above the horizon.
      const fromY = Math.round(
        clamp(horizon - (y - horizon) * (1 + wave * 0.5 * calm) - wave * 26 * calm, 0, horizon - 1),
      )
      const fromX = Math.round(clamp(x + wave * 34 * calm, 0, width - 1))
      const from = fromY * width + fromX
      const sparkle = wave > 0.12 ? smoothStep(wave, 0.12, 0.26) * glitter[x]! * clear : 0
      picture.red[at] = r + source.red[from]! * mirror + daylight.sun[0] * sparkle
      picture.green[at] = g + source.green[from]! * mirror + daylight.sun[1] * sparkle
      picture.blue[at] = b + source.blue[from]! * mirror + daylight.sun[2] * sparkle
    }
  }
}
