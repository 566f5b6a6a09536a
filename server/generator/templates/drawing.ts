import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import type { Box } from '@/engine/vision/seen'
import { clamp, smoothStep } from '@/platform/numbers'

/** A colour that is being worked on. */
export type Ink = [red: number, green: number, blue: number]

/** Changes every pixel of a picture in place: `work` gets its colour and changes that. */
export function each(picture: Picture, work: (ink: Ink, at: number, x: number, y: number) => void): Picture {
  const { width, height, red, green, blue } = picture
  const ink: Ink = [0, 0, 0]
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      ink[0] = red[at]!
      ink[1] = green[at]!
      ink[2] = blue[at]!
      work(ink, at, x, y)
      red[at] = ink[0]
      green[at] = ink[1]
      blue[at] = ink[2]
    }
  return picture
}

export function towards(ink: Ink, colour: Colour, share: number): void {
  ink[0] += (colour[0] - ink[0]) * share
  ink[1] += (colour[1] - ink[1]) * share
  ink[2] += (colour[2] - ink[2]) * share
}

export function dim(ink: Ink, by: number): void {
  ink[0] *= by
  ink[1] *= by
  ink[2] *= by
}

/** Adds light, which never burns out at once. */
export function shine(ink: Ink, colour: Colour, share: number): void {
  ink[0] = 1 - (1 - ink[0]) * (1 - Math.min(1, colour[0] * share))
  ink[1] = 1 - (1 - ink[1]) * (1 - Math.min(1, colour[1] * share))
  ink[2] = 1 - (1 - ink[2]) * (1 - Math.min(1, colour[2] * share))
}

export const lightOf = (colour: Colour): number => 0.299 * colour[0] + 0.587 * colour[1] + 0.114 * colour[2]

/** A place as it looks at night. */
export function nightfall(ink: Ink, share: number): void {
  const light = lightOf(ink)
  towards(ink, [light * 0.12 + 0.01, light * 0.1 + 0.008, light * 0.22 + 0.035], share)
}

/** Where a value lies within one turn, from 0 to 1. */
export const turned = (value: number): number => value - Math.floor(value)

/** Colours around a circle, each softly going over into the next. */
export function colourAt(colours: readonly Colour[], turn: number): Colour {
  const at = turned(turn) * colours.length
  const [one, other] = [colours[Math.floor(at) % colours.length]!, colours[(Math.floor(at) + 1) % colours.length]!]
  const share = at - Math.floor(at)
  return [0, 1, 2].map((part) => one[part]! + (other[part]! - one[part]!) * share) as unknown as Colour
}

/** Printed dots in a turned grid of this many pixels: how far a pixel lies outside of its dot, which covers `share`. */
export function dotAt(x: number, y: number, grid: number, share: number): number {
  const [p, q] = [turned((x + y) / grid) - 0.5, turned((x - y) / grid) - 0.5]
  return Math.sqrt(p * p + q * q) - share
}

/** People who were cut out of a frame. */
export interface CutOut {
  picture: Picture
  person: Values
  /** How far each pixel lies outside of them. */
  outline: Values
  place: Box
}

export interface Copy {
  /** The point of the people that is laid on `to`. */
  from: { x: number; y: number }
  to: { x: number; y: number }
  scale: number
  angle?: number
  mirrored?: boolean
  strength?: number
  /** Around them, in pixels of the copy. */
  border?: { width: number; colour?: Colour }
  shadow?: number
  dye?: (ink: Ink, x: number, y: number) => void
}

/** Lays cut-out people anywhere into a picture. */
export function pasted(to: Picture, { picture, person, outline, place }: CutOut, copy: Copy): void {
  const { from, scale, angle = 0, mirrored = false, strength = 1, shadow = 0, dye } = copy
  const [border, borderColour] = [copy.border?.width ?? 0, copy.border?.colour ?? ([1, 1, 1] as const)]
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [across, down] = [mirrored ? -scale : scale, scale]
  const room = (border + shadow * 2) / scale + 8
  const corners = [place.x - room, place.x + place.width + room].flatMap((x) =>
    [place.y - room, place.y + place.height + room].map((y) => {
      const [u, v] = [(x - from.x) * across, (y - from.y) * down]
      return [copy.to.x + u * cos - v * sin, copy.to.y + u * sin + v * cos] as const
    }),
  )
  const span = (axis: 0 | 1, most: number) => {
    const values = corners.map((corner) => corner[axis])
    return [Math.max(0, Math.floor(Math.min(...values))), Math.min(most, Math.max(...values))] as const
  }
  const [left, right] = span(0, to.width)
  const [top, bottom] = span(1, to.height)
  const { width, height, red, green, blue } = picture
  const isPlain = !border && !shadow
  const ink: Ink = [0, 0, 0]
  for (let y = top; y < bottom; y++)
    for (let x = left; x < right; x++) {
      const [dx, dy] = [x - copy.to.x, y - copy.to.y]
      const u = from.x + (dx * cos + dy * sin) / across
      const v = from.y + (dy * cos - dx * sin) / down
      const [column, row] = [Math.floor(u), Math.floor(v)]
      if (column < 0 || row < 0 || column >= width - 1 || row >= height - 1) continue
      const at = row * width + column
      // Reading between pixels is dear, and most of them show nobody.
      const isFree = !person[at] && !person[at + 1] && !person[at + width] && !person[at + width + 1]
      if (isFree && (isPlain || (outline[at]! - 2) * scale > border + shadow)) continue
      const [s, t] = [u - column, v - row]
      const [a, b, c, d] = [(1 - s) * (1 - t), s * (1 - t), (1 - s) * t, s * t]
      const read = (plane: Values) =>
        plane[at]! * a + plane[at + 1]! * b + plane[at + width]! * c + plane[at + width + 1]! * d
      let share = read(person)
      const away = isPlain ? 0 : read(outline) * scale
      const goal = y * to.width + x
      if (shadow && away > border - 1) {
        const dark = 1 - 0.4 * strength * smoothStep(away, border + shadow, border - 1)
        to.red[goal]! *= dark
        to.green[goal]! *= dark
        to.blue[goal]! *= dark
      }
      ink[0] = read(red)
      ink[1] = read(green)
      ink[2] = read(blue)
      dye?.(ink, x, y)
      if (border) {
        towards(ink, borderColour, 1 - share)
        share = Math.max(share, smoothStep(away, border + 0.8, border - 0.8))
      }
      share *= strength
      to.red[goal]! += (clamp(ink[0]) - to.red[goal]!) * share
      to.green[goal]! += (clamp(ink[1]) - to.green[goal]!) * share
      to.blue[goal]! += (clamp(ink[2]) - to.blue[goal]!) * share
    }
}
