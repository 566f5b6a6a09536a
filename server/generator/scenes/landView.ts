import { type Colour, emptyPicture, type Picture, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { clamp, smooth } from '@server/generator/pixels/values'
import type { Daylight } from '@server/generator/scenes/daylight'
import type { Land } from '@server/generator/scenes/land'
import type { View } from '@server/generator/scenes/sky'
import { paintSky } from '@server/generator/scenes/sky'

export interface Eye {
  x: number // cells; the middle of the land is 0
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

const farthest = 980
/** At this distance clear air has taken about two thirds of the colours. */
const hazeLength = 900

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
  const { height: heights, red: reds, green: greens, blue: blues } = land
  for (let column = 0; column < width; column++) {
    const side = (column - width / 2) / focal
    const [goX, goY] = [side * cos + sin, cos - side * sin]
    const fog = hazeColour(daylight, side, sunX)
    let free = height // rows from here up still show sky
    let [r0, g0, b0] = [0, 0, 0]
    let first = true
    for (let far = 4; far < farthest && free > 0; far += Math.max(0.35, far * stride)) {
      const x = eye.x + goX * far + half
      const y = eye.y + goY * far
      if (x < 1 || x > land.side - 3 || y < 1 || y > land.side - 3) {
        if (y > land.side - 3) break
        continue
      }
      // This runs a million times for a picture, so it makes no arrays and calls nothing.
      const cellX = x | 0
      const cellY = y | 0
      const u = x - cellX
      const v = y - cellY
      const cell = cellY * land.side + cellX
      const below = cell + land.side
      const w3 = u * v
      const w1 = u - w3
      const w2 = v - w3
      const w0 = 1 - u - v + w3
      let ground = heights[cell]! * w0 + heights[cell + 1]! * w1 + heights[below]! * w2 + heights[below + 1]! * w3
      const wet = land.water !== null && ground < land.water
      let grain = 1
      if (wet) ground = land.water!
      else if (far < 260) {
        // Nearby the cells are large on screen; a repeating tile of fine ground keeps them from looking smooth.
        const near = 1 - far / 260
        const rough = detail[((Math.floor(y * 9) & 511) << 9) + (Math.floor(x * 9) & 511)]!
        grain = 1 + (rough - 0.5) * 0.75 * near
        ground += (rough - 0.5) * 0.5 * near
      }
      const row = horizon - ((ground - eye.z) * focal) / far
      if (row >= free && !first) continue
      const clear = Math.exp(-((far / reach) ** 1.35))
      let r1 = 0
      let g1 = 0
      let b1 = 0
      if (!wet) {
        const light = grain * clear
        const dim = 1 - clear
        r1 =
          (reds[cell]! * w0 + reds[cell + 1]! * w1 + reds[below]! * w2 + reds[below + 1]! * w3) * light + fog[0] * dim
        g1 =
          (greens[cell]! * w0 + greens[cell + 1]! * w1 + greens[below]! * w2 + greens[below + 1]! * w3) * light +
          fog[1] * dim
        b1 =
          (blues[cell]! * w0 + blues[cell + 1]! * w1 + blues[below]! * w2 + blues[below + 1]! * w3) * light +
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
        const at = line * width + column
        picture.red[at] = r0 + (r1 - r0) * share
        picture.green[at] = g0 + (g1 - g0) * share
        picture.blue[at] = b0 + (b1 - b0) * share
        distance[at] = far
        isWater[at] = wet ? 1 : 0
      }
      // The crest covers its last row only in part.
      const edge = Math.ceil(row) - row
      if (top > 0 && edge > 0 && edge < 1 && top < free && !wet) {
        const at = (top - 1) * width + column
        picture.red[at]! += (r1 - picture.red[at]!) * edge
        picture.green[at]! += (g1 - picture.green[at]!) * edge
        picture.blue[at]! += (b1 - picture.blue[at]!) * edge
      }
      free = Math.min(free, top)
      r0 = r1
      g0 = g1
      b0 = b1
    }
  }
  standSprites(scene, eye, view, picture, distance, isWater, reach)
  if (land.water !== null) mirrorWater(picture, distance, isWater, eye, view, scene, seconds)
  return picture
}

function hazeColour(daylight: Daylight, side: number, sunX: number): Colour {
  const glow = Math.exp(-Math.abs(side - sunX) * 2.4) * (daylight.time === 'day' ? 0.1 : 0.35)
  return [0, 1, 2].map((index) => daylight.haze[index]! * (1 - glow) + daylight.sun[index]! * glow) as unknown as Colour
}

function readCell(plane: Values, side: number, x: number, y: number): number {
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
    const [top, left] = [foot - tall * 0.97, centre - wide / 2]
    // Small copies read one pixel out of several; the reduced copies keep them from flickering.
    const source = reducedFor(shape, tall)
    for (let y = Math.max(0, Math.ceil(top)); y < Math.min(height, top + tall); y++) {
      const fromY = Math.min(source.height - 1, Math.floor(((y - top) / tall) * source.height))
      for (let x = Math.max(0, Math.ceil(left)); x < Math.min(width, left + wide); x++) {
        const at = y * width + x
        if (distance[at]! < far * 0.985 - 2) continue
        const from = fromY * source.width + Math.min(source.width - 1, Math.floor(((x - left) / wide) * source.width))
        const cover = source.alpha![from]!
        if (cover < 0.02) continue
        picture.red[at]! += (source.red[from]! * clear + fog[0] * (1 - clear) - picture.red[at]!) * cover
        picture.green[at]! += (source.green[from]! * clear + fog[1] * (1 - clear) - picture.green[at]!) * cover
        picture.blue[at]! += (source.blue[from]! * clear + fog[2] * (1 - clear) - picture.blue[at]!) * cover
        if (cover > 0.5) {
          distance[at] = far
          isWater[at] = 0
        }
      }
    }
  }
}

const copies = new WeakMap<Picture, Picture[]>()

function reducedFor(shape: Picture, tall: number): Picture {
  let sizes = copies.get(shape)
  if (!sizes) {
    sizes = [shape]
    while (sizes.at(-1)!.height > 6) sizes.push(halvedCover(sizes.at(-1)!))
    copies.set(shape, sizes)
  }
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
  const source = { red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  for (let y = Math.max(0, Math.floor(horizon)); y < height; y++) {
    const far = ((eye.z - land.water!) * focal) / Math.max(0.5, y - horizon)
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (!isWater[at] || distance[at]! >= farthest) continue
      const side = (x - width / 2) / focal
      const wave =
        layered(noise, (eye.x + side * far) * 0.5 + seconds * 0.5, (eye.y + far) * 1.1 - seconds * 0.7, 3, 0.6) - 0.5
      const calm = Math.min(1, 60 / far)
      const fromY = Math.round(
        clamp(horizon - (y - horizon) * (1 + wave * 0.5 * calm) - wave * 26 * calm, 0, horizon - 1),
      )
      const fromX = Math.round(clamp(x + wave * 34 * calm, 0, width - 1))
      const from = fromY * width + fromX
      const flat = 1 - Math.min(1, (y - horizon) / focal / 0.9)
      const mirror = 0.28 + 0.62 * flat * flat
      const sparkle =
        smooth(0.12, 0.26, wave) * Math.exp(-Math.abs(side - sunX) * 5) * (daylight.clouds < 0.6 ? 0.9 : 0.15)
      const clear = Math.exp(-((far / reach) ** 1.35))
      const fog = daylight.haze
      picture.red[at] =
        (deep[0] * (1 - mirror) + source.red[from]! * mirror + daylight.sun[0] * sparkle) * clear + fog[0] * (1 - clear)
      picture.green[at] =
        (deep[1] * (1 - mirror) + source.green[from]! * mirror + daylight.sun[1] * sparkle) * clear +
        fog[1] * (1 - clear)
      picture.blue[at] =
        (deep[2] * (1 - mirror) + source.blue[from]! * mirror + daylight.sun[2] * sparkle) * clear +
        fog[2] * (1 - clear)
    }
  }
}
