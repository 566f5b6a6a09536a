import type { FaceFrame, Point, Side } from '@/engine/vision/face/geometry'
import { endWithLips, keepTeeth, keepToLips } from '@/engine/vision/face/lips'
import { eachPixel, type Mask, type Shaped, softMask } from '@/engine/vision/face/softMask'
import type { Surface } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

export type Color = readonly [red: number, green: number, blue: number]

export const colorOf = (hex: string): Color =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Color

export const lightOf = ([red, green, blue]: Color): number => 0.2126 * red + 0.7152 * green + 0.0722 * blue

/** One coat of colour on a face. */
export interface Paint extends Shaped {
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

/** Lipstick in middling light is so bright, as a share of the most that its colour can be. */
const roomOnLips = 0.76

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
  // Below the brightest that its colour can be there is room for the lines and the gloss of lips.
  const level = on === 'lips' ? Math.min(1, (roomOnLips * brightest) / (mean ** (1 - cover) * opaque ** cover)) : 1
  return (data, at, painted) => {
    const light = 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!
    const lighter = gain * (shine === 1 ? light : mean * (light / mean) ** shine)
    const wanted = level * lighter ** (1 - cover) * (opaque * (0.2 + (0.8 * lighter) / lit)) ** cover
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
  if (on === 'lips') {
    for (let at = 0; at < mask.data.length; at++) mask.data[at] = smoothStep(mask.data[at]!, 0.2, 0.8)
    endWithLips(mask, frame, bare, mouth)
    if (covered > 0) keepToLips(mask, frame, bare, sumOf(skinNear(bare, frame, frame.at(5))), covered)
  }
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
