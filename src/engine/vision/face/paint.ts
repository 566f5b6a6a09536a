import { between, boundsOf, type FaceFrame, type Point, roomAround, type Side } from '@/engine/vision/face/geometry'
import { filledShapes } from '@/engine/vision/outlines'
import type { Box, Surface } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

export type Color = readonly [red: number, green: number, blue: number]

export const colorOf = (hex: string): Color =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Color

export const lightOf = ([red, green, blue]: Color): number => 0.2126 * red + 0.7152 * green + 0.0722 * blue

/** One coat of colour on a face. */
export interface Paint {
  /** Closed lines in pixels of the picture. */
  readonly shapes: readonly (readonly Point[])[]
  /** How far its edge fades, in pixels. */
  readonly soft: number
  /** Ends softly before this line, even where it is cut off: the outline of a face. */
  readonly within?: readonly Point[]
  /** Stays free up to its edge: an open eye. */
  readonly free?: readonly Point[]
  /** Here only lips are painted, no teeth: an open mouth. */
  readonly mouth?: readonly Point[]
  readonly color: Color
  readonly strength: number
  /** 0 lets skin keep its own light and shade, like powder; 1 hides them, like ink. */
  readonly cover: number
  /** Above 1 it shines, below it is matt. */
  readonly shine?: number
  /** Makes the skin lighter above 1, and darker below. */
  readonly gain?: number
  /** How much of the colour counts beside that of the skin, from 0 to 1. */
  readonly tone?: number
  /** On skin, hair and glasses before it stay free; on hair, the skin beside it gets little; on lips, beard and hands. */
  readonly on?: 'skin' | 'hair' | 'lips'
  /** How likely something lies over the lips, from 0 to 1. */
  readonly covered?: number
  /** The side that it lies on, unless it crosses the middle of the face. */
  readonly side?: Side
}

/** The mean colour of skin in white light, as shares of its lightness. */
const plainSkin: Color = [1.27, 0.94, 0.8]
/** The palest and the brownest skin in white light: all others lie between the two. */
const [palest, brownest]: readonly [Color, Color] = [
  [1.1, 0.98, 0.91],
  [1.45, 0.9, 0.63],
]
/** How light fair skin is in good light. */
const fairSkin = 160
/** Places that are bare skin on nearly everybody. */
const barePlaces = [151, 9, 5, 50, 280, 205, 425, 118, 347, 199]

/** The skin's colour around a place. */
export function skinNear(picture: Pixels, frame: FaceFrame, place: Point): Color {
  const reach = Math.max(1, Math.round(frame.width * 0.02))
  const sum = [0, 0, 0]
  let whole = 0
  for (const landmark of barePlaces) {
    const { x, y } = frame.at(landmark)
    const weight = 1 / ((x - place.x) ** 2 + (y - place.y) ** 2 + (0.15 * frame.width) ** 2)
    for (const [u, v] of [
      [0, 0],
      [-reach, 0],
      [reach, 0],
      [0, -reach],
      [0, reach],
    ] as const) {
      const column = Math.round(x + u)
      const row = Math.round(y + v)
      if (column < 0 || row < 0 || column >= picture.width || row >= picture.height) continue
      const at = (row * picture.width + column) * 4
      // Where the light burns out, the skin has lost its colour.
      const counts = weight * (1.03 - smoothStep(picture.data[at]!, 225, 253))
      for (let channel = 0; channel < 3; channel++) sum[channel]! += picture.data[at + channel]! * counts
      whole += counts
    }
  }
  return sum.map((value) => value / (whole || 1)) as unknown as Color
}

/** The colour of the light that falls on skin: what no skin has of its own. */
export function lightOn(skin: Color): Color {
  const light = Math.max(4, lightOf(skin))
  const way = brownest.map((value, channel) => Math.log(value / palest[channel]!))
  const own = skin.map((value, channel) => Math.log(Math.max(0.05, value / light) / palest[channel]!))
  const along = own.reduce((sum, value, channel) => sum + value * way[channel]!, 0)
  const brown = clamp(along / way.reduce((sum, value) => sum + value ** 2, 0))
  return own.map((value, channel) => Math.exp(value - brown * way[channel]!)) as unknown as Color
}

/** A soft mask over a box: one value from 0 to 1 for each of its own pixels, which may be larger than the picture's. */
interface Mask {
  readonly box: Box
  readonly width: number
  readonly height: number
  readonly data: Float32Array
}

/** Sharp shapes are drawn at most so large, which is as sharp as a lens. */
const longestMask = 1400

export function softMask(paint: Pick<Paint, 'shapes' | 'soft' | 'free' | 'within'>, picture: Pixels): Mask | null {
  const { soft } = paint
  const room = Math.ceil(soft * 2 + 2)
  const bounds = boundsOf(paint.shapes.flat())
  const box = roomAround(bounds, { left: room, top: room, right: room, bottom: room }, picture)
  if (!(box.width > 0 && box.height > 0)) return null
  const scale = Math.min(1, 4 / Math.max(1, soft), longestMask / Math.max(box.width, box.height))
  const [width, height] = [Math.max(1, Math.ceil(box.width * scale)), Math.max(1, Math.ceil(box.height * scale))]
  let data = Float32Array.from(filledShapes(paint.shapes, box, width, height), (value) => value / 255)
  const reach = Math.round((soft * scale) / 1.7)
  for (let turn = 0; turn < 3 && reach > 0; turn++) data = blurred(data, width, height, reach)
  if (paint.within) {
    const inside = Float32Array.from(filledShapes([paint.within], box, width, height))
    const edge = blurred(inside, width, height, Math.max(1, reach))
    // A narrow shape has lost strength by its softness.
    const peak = data.reduce((most, value) => Math.max(most, value), 0.2)
    for (let at = 0; at < data.length; at++) data[at]! *= smoothStep(edge[at]!, 128, 235) / peak
  }
  if (paint.free) {
    const free = filledShapes([paint.free], box, width, height)
    for (let at = 0; at < data.length; at++) data[at]! *= 1 - free[at]! / 255
  }
  return { box, width, height, data }
}

/** The mean of each value and its neighbours, first along the rows, then along the columns. */
export function blurred(values: Float32Array, width: number, height: number, reach: number): Float32Array<ArrayBuffer> {
  const pass = (from: Float32Array, length: number, count: number, step: number, next: number) => {
    const to = new Float32Array(from.length)
    const whole = 2 * reach + 1
    for (let line = 0; line < count; line++) {
      const start = line * next
      const last = length - 1
      let sum = 0
      for (let at = -reach; at <= reach; at++) sum += from[start + Math.min(last, Math.max(0, at)) * step]!
      for (let at = 0; at < length; at++) {
        to[start + at * step] = sum / whole
        sum += from[start + Math.min(last, at + reach + 1) * step]! - from[start + Math.max(0, at - reach) * step]!
      }
    }
    return to
  }
  return pass(pass(values, width, height, 1, width), height, width, width, 1)
}

/** Calls `use` for each pixel that the mask touches, with its place in the data and its share. */
export function eachPixel(
  { box, width, height, data }: Mask,
  picture: Pixels,
  use: (at: number, share: number) => void,
): void {
  const row = new Float32Array(width + 1)
  for (let y = 0; y < box.height; y++) {
    blendRow(data, width, height, ((y + 0.5) * height) / box.height - 0.5, row)
    let at = ((box.y + y) * picture.width + box.x) * 4
    for (let x = 0; x < box.width; x++, at += 4) {
      const along = Math.min(width - 1, Math.max(0, ((x + 0.5) * width) / box.width - 0.5))
      const left = Math.floor(along)
      const share = row[left]! + (row[left + 1]! - row[left]!) * (along - left)
      if (share > 0.004 || share < -0.004) use(at, share)
    }
  }
}

/** What lies between two rows of a plane; its last value stands twice, so that every one has a right neighbour. */
export function blendRow(plane: Float32Array, width: number, height: number, place: number, row: Float32Array): void {
  const down = Math.min(height - 1, Math.max(0, place))
  const upper = Math.floor(down) * width
  const lower = Math.min(height - 1, Math.floor(down) + 1) * width
  const share = down % 1
  for (let x = 0; x < width; x++) row[x] = plane[upper + x]! * (1 - share) + plane[lower + x]! * share
  row[width] = row[width - 1]!
}

/** From 0, white light on any skin, to 1, neon: by how much the colours of skin differ from those of plain skin. */
const colorOfLight = (red: number, green: number, blue: number): number =>
  smoothStep(Math.max(red, green, blue) / Math.max(0.1, Math.min(red, green, blue)), 1.5, 2.1)

/** Takes out of a mask what is not the face itself. */
function keepToFace({ box, width, height, data }: Mask, surface: Surface): void {
  for (let at = 0; at < data.length; at++) {
    if (!data[at]) continue
    const x = box.x + (((at % width) + 0.5) * box.width) / width
    const y = box.y + ((Math.floor(at / width) + 0.5) * box.height) / height
    data[at]! *= surface.bareAt(x, y)
  }
}

/** Gives each pixel its colour under a coat. */
type Coat = (data: ArrayLike<number>, at: number, painted: number[]) => void

/** A coat in the light that falls on this skin; `under` is the mean of what it lies on. */
function coatOn({ color, cover, shine = 1, gain = 1, tone: own = 1, on }: Paint, skin: Color, under: Color): Coat {
  const skinLight = Math.max(4, lightOf(skin))
  // In a photo without colours paint is only lighter or darker.
  const tone = own * colourfulness(skin)
  const mean = Math.max(2, lightOf(under))
  const usual = under.map((value) => Math.max(0.05, value / mean))
  // Ink lies on dark lashes and light skin alike: the skin tells how light it is there.
  const lit = cover > 0.8 ? Math.max(mean, skinLight) : mean
  const colorLight = Math.max(3, lightOf(color))
  // Pigment reflects the light that is there: its colour and its strength show on the skin beside.
  const opaque = colorLight * (skinLight / fairSkin) ** 0.9
  const cast = lightOn(skin)
  // Through powder the skin itself shows.
  const follows = Math.min(0.9, 0.9 - 0.2 * cover + 0.2 * colorOfLight(...cast))
  // Beside skin of little colour it would glow like neon.
  const vivid = Math.sqrt(Math.min(1, spreadOf(skin) / spreadOf(palest)))
  const pigment = color.map(
    (value, channel) => (1 + (value / colorLight - 1) * vivid) * cast[channel]! ** follows,
  ) as unknown as Color
  // Powder lets the skin through: in coloured light, which often comes from one side, it tints what is there.
  const tint = color.map((value, channel) => (value / colorLight / plainSkin[channel]!) ** tone)
  const depth = gain ** -0.9
  // In a dim photo lips cannot glow: they throw back hardly more light of any colour than skin does.
  const fullest = on === 'lips' ? Math.min(250, 1.25 * Math.max(...skin)) : 250
  const brightest = Math.min(
    fullest / Math.max(...pigment),
    cover > 0 ? 1.6 * lit ** (1 - cover) * opaque ** cover : 255,
  )
  const sheen = cover > 0 ? clamp(shine - 0.4) : 0
  return (data, at, painted) => {
    const light = 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!
    const lighter = gain * (shine === 1 ? light : mean * (light / mean) ** shine)
    const wanted = lighter ** (1 - cover) * (opaque * (0.2 + (0.8 * lighter) / lit)) ** cover
    // A strong colour can only be so light; what is lighter is a reflection, and white.
    const target = wanted / (1 + (wanted / brightest) ** 4) ** 0.25
    const pale = 1 - Math.min(1, opaque / target) ** (0.85 * cover)
    const reflection = sheen * (wanted - target)
    const tinted =
      cover === 0
        ? colorOfLight(data[at]! / plainSkin[0], data[at + 1]! / plainSkin[1], data[at + 2]! / plainSkin[2])
        : 0
    // What lies in the shade gets light of another colour, and so does the paint on it.
    const shade = 0.8 * cover * (1 - smoothStep(light / mean, 0.45, 0.85))
    for (let channel = 0; channel < 3; channel++) {
      // Skin in the shade is more colourful, not greyer.
      const skinTone = (data[at + channel]! / Math.max(1, light)) ** depth
      const shaded = clamp(data[at + channel]! / Math.max(1, light) / usual[channel]!, 0.5, 1.6) ** shade
      const full = skinTone + (pigment[channel]! * shaded - skinTone) * tone
      const hue = full + (skinTone * tint[channel]! - full) * tinted
      painted[channel] = target * (hue + (1 - hue) * pale) + reflection
    }
  }
}

/** How far the parts of a colour lie from each other, as a share of its light. */
const spreadOf = (color: Color): number => (Math.max(...color) - Math.min(...color)) / Math.max(0.5, lightOf(color))
/** How much colour a photo has, from 0 to 1, by its skin. */
const colourfulness = (skin: Color): number => smoothStep(spreadOf(skin), 0.015, 0.05)

/** Whom powder is made for: fair skin in good light. */
const fair = plainSkin.map((value) => value * fairSkin) as unknown as Color
/** The least that lipstick has to change for somebody to see it without comparing. */
const leastOnLips = 1.2

/** How much stronger a coat has to be, so that it shows on any skin and in any light. */
function evenness(paint: Paint, skin: Color, under: Color): number {
  // Lines cover what is there, and hairs have their own colour.
  if (paint.cover > 0.8 || paint.on === 'hair') return 1
  const stepOn = (skin: Color, under: Color) => {
    const painted = [0, 0, 0]
    coatOn(paint, skin, under)(under, 0, painted)
    const light = lightOf(painted as unknown as Color) - lightOf(under)
    const hue = painted.map((value, channel) => value - under[channel]! - light)
    // Eyes get used to the light of a photo.
    return Math.hypot(1.5 * light, ...hue) / Math.max(20, lightOf(skin)) ** 0.7
  }
  const wanted = paint.on === 'lips' ? leastOnLips : stepOn(fair, fair)
  const even = clamp(wanted / (stepOn(skin, under) + 0.01), paint.on === 'skin' ? 0.75 : 1, 1.5)
  return 1 + (even - 1) * colourfulness(skin)
}

function meanUnder(mask: Mask, picture: Pixels): Color {
  const sum = [0, 0, 0]
  let whole = 1e-6
  eachPixel(mask, picture, (at, share) => {
    for (let channel = 0; channel < 3; channel++) sum[channel]! += share * picture.data[at + channel]!
    whole += share
  })
  return sum.map((value) => value / whole) as unknown as Color
}

/** Paints in place, under the light that falls on the person there. `bare` is the face without any paint. */
export function applyPaint(picture: Pixels, bare: Pixels, frame: FaceFrame, surface: Surface, paint: Paint): void {
  const mask = softMask(paint, picture)
  if (!mask) return
  keepToFace(mask, surface)
  const { data } = picture
  const { on, mouth, covered = 0 } = paint
  const { box } = mask
  const skin = skinNear(picture, frame, { x: box.x + box.width / 2, y: box.y + box.height / 2 })
  // Lipstick ends with the lip: its edge is no softer than the photo.
  if (on === 'lips') for (let at = 0; at < mask.data.length; at++) mask.data[at] = smoothStep(mask.data[at]!, 0.2, 0.8)
  if (on === 'lips' && covered > 0) keepToLips(mask, frame, bare, covered)
  if (mouth) keepTeeth(mask, mouth, bare)
  const skinLight = Math.max(4, lightOf(skin))
  const [under, own] = [meanUnder(mask, picture), meanUnder(mask, bare)]
  const mean = Math.max(2, lightOf(under))
  const coat = coatOn(paint, skin, under)
  const strength = paint.strength * evenness(paint, skin, own)
  const painted = [0, 0, 0]
  eachPixel(mask, picture, (at, share) => {
    const light = 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!
    let part = Math.min(1, share * strength)
    // Powder does not show where the skin shines white.
    if (on === 'skin') part *= smoothStep(light / mean, 0.35, 0.7) * (1 - 0.7 * smoothStep(light, 205, 245))
    else if (on === 'hair') part *= 1 - 0.75 * smoothStep(light / skinLight, 0.68, 0.95)
    coat(data, at, painted)
    for (let channel = 0; channel < 3; channel++)
      data[at + channel]! += (painted[channel]! - data[at + channel]!) * part
  })
}

/** Light and tint of a pixel of the picture under each place of a mask. */
const tintsUnder =
  ({ box, width, height }: Mask, picture: Pixels) =>
  (at: number) => {
    const x = box.x + Math.floor((((at % width) + 0.5) * box.width) / width)
    const y = box.y + Math.floor(((Math.floor(at / width) + 0.5) * box.height) / height)
    const from = (y * picture.width + x) * 4
    const [red, green, blue] = [picture.data[from]!, picture.data[from + 1]!, picture.data[from + 2]!]
    const sum = red + green + blue + 3
    return { light: sum, red: red / sum, blue: blue / sum }
  }

/** How far the tint of lips must lie from that of the skin, or the beard, beside them to tell the two. */
const distinct = { least: 0.03, clearly: 0.06 }

/** Takes out of a mask over lips what has the colour of their surroundings: beard, fingers, skin. */
function keepToLips(mask: Mask, frame: FaceFrame, picture: Pixels, covered: number): void {
  const { box, width, height, data } = mask
  const tint = tintsUnder(mask, picture)
  const [from, middle, to] = [frame.at(61), between(frame.at(13), frame.at(14)), frame.at(291)]
  const along = { x: to.x - from.x, y: to.y - from.y }
  const length = along.x ** 2 + along.y ** 2
  const placeOf = ({ x, y }: Point) => [
    ((x - from.x) * along.x + (y - from.y) * along.y) / length,
    ((y - from.y) * along.x - (x - from.x) * along.y) / length,
  ]
  const bend = placeOf(middle)[1]!
  const isUpper = Uint8Array.from(data, (_, at) => {
    const x = box.x + (((at % width) + 0.5) * box.width) / width
    const y = box.y + ((Math.floor(at / width) + 0.5) * box.height) / height
    const [u, v] = placeOf({ x, y }) as [number, number]
    return v < 4 * bend * u * (1 - u) ? 1 : 0
  })
  const likeness = new Float32Array(data.length)
  const [red, green, blue] = skinNear(picture, frame, frame.at(5))
  // The upper lip is often darker and browner than the lower one.
  for (const upper of [0, 1]) {
    const meanOf = (takes: (share: number) => boolean) => {
      let [light, red, blue, count] = [0, 0, 0, 1e-6]
      for (let at = 0; at < data.length; at++) {
        if (isUpper[at] !== upper || !takes(data[at]!)) continue
        const one = tint(at)
        light += one.light
        red += one.red
        blue += one.blue
        count++
      }
      return { light: light / count, red: red / count, blue: blue / count }
    }
    const [lips, around] = [meanOf((share) => share > 0.9), meanOf((share) => share < 0.05)]
    const way = { red: lips.red - around.red, blue: lips.blue - around.blue }
    const apart = Math.hypot(way.red, way.blue)
    const differs = smoothStep(apart, distinct.least, distinct.clearly)
    const trust = covered * differs
    // Under a dark beard that looks the same, lips cannot be seen.
    const beard = 1 - smoothStep(around.light / (red + green + blue), 0.5, 0.75)
    const hidden = 0.85 * covered * (1 - differs) * beard
    for (let at = 0; at < data.length; at++) {
      if (isUpper[at] !== upper) continue
      const { red, blue } = tint(at)
      const share = ((red - around.red) * way.red + (blue - around.blue) * way.blue) / (apart * apart + 1e-9)
      likeness[at] = (1 - hidden) * (1 - trust * (1 - smoothStep(share, -0.1, 0.3)))
    }
  }
  // One look at a pixel tells little: what covers lips is larger.
  const reach = Math.max(1, Math.round(height * 0.04))
  const even = blurred(blurred(likeness, width, height, reach), width, height, reach)
  for (let at = 0; at < data.length; at++) data[at]! *= even[at]!
}

/** Takes teeth and the dark of the mouth out of a mask. The mouth's line is rough: inside of it, colours tell lips from teeth. */
function keepTeeth(mask: Mask, mouth: readonly Point[], picture: Pixels): void {
  const { box, width, height, data } = mask
  const open = filledShapes([mouth], box, width, height)
  // Lips reach over the line a little, never into the middle of a smile.
  const deep = blurred(Float32Array.from(open), width, height, Math.max(1, Math.round(height * 0.05)))
  const pixel = tintsUnder(mask, picture)
  const meanOf = (takes: (at: number) => boolean) => {
    let [light, red, blue, count] = [0, 0, 0, 0]
    for (let at = 0; at < data.length; at++) {
      if (!takes(at)) continue
      const one = pixel(at)
      light += one.light
      red += one.red
      blue += one.blue
      count++
    }
    return count ? { light: light / count, red: red / count, blue: blue / count } : null
  }
  const lips = meanOf((at) => data[at]! > 0.8 && !open[at])
  let lightest = 0
  for (let at = 0; at < data.length; at++) if (deep[at]! > 150) lightest = Math.max(lightest, pixel(at).light)
  const pale = meanOf((at) => deep[at]! > 150 && pixel(at).light > lightest * 0.75)
  if (!lips) {
    for (let at = 0; at < data.length; at++) data[at]! *= 1 - open[at]! / 255
    return
  }
  // What shines on closed lips has their colour.
  const teeth = pale && Math.hypot(pale.red - lips.red, pale.blue - lips.blue) > 0.035 ? pale : null
  const lip = new Float32Array(data.length)
  for (let at = 0; at < data.length; at++) {
    if (!open[at]) continue
    const { light, red, blue } = pixel(at)
    const toLips = Math.hypot(red - lips.red, blue - lips.blue)
    const toTeeth = teeth ? Math.hypot(red - teeth.red, blue - teeth.blue) : 1
    lip[at] =
      smoothStep((toTeeth - toLips) / (toTeeth + toLips + 0.01), -0.25, 0.25) *
      smoothStep(light / lips.light, 0.4, 0.65) *
      (1 - smoothStep(deep[at]!, 200, 252))
  }
  fillTowardsLips(lip, open, width, (at) => pixel(at).light > lips.light * 0.6)
  for (let at = 0; at < data.length; at++) data[at]! *= 1 - (open[at]! / 255) * (1 - lip[at]!)
}

/** Where an open mouth is lower than this share of the lips, they touch. */
const narrow = 0.07

/** What shines on the wet inside of a lip looks like teeth, but lies between lip and lip. */
function fillTowardsLips(
  lip: Float32Array,
  open: ArrayLike<number>,
  width: number,
  isLit: (at: number) => boolean,
): void {
  for (let x = 0; x < width; x++) {
    let [first, last] = [-1, -1]
    for (let at = x; at < lip.length; at += width) {
      if (!open[at]) continue
      if (first < 0) first = at
      last = at
    }
    if (first < 0) continue
    if (last - first < lip.length * narrow)
      for (let at = first; at <= last; at += width) if (isLit(at)) lip[at] = Math.max(lip[at]!, 0.9)
    const middle = first + Math.floor((last - first) / width / 2) * width
    for (const step of [-width, width])
      for (let at = middle, most = 0; at >= first && at <= last; at += step) {
        most = Math.max(most, lip[at]!)
        lip[at] = most
      }
  }
}
