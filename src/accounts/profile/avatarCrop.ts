import { mostPhotoBytes } from '@/accounts/profile/documents'
import { platform } from '@/app/environment'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

export interface Box {
  left: number
  top: number
  width: number
  height: number
}

export interface Square {
  left: number
  top: number
  side: number
}

const avatarSide = 200
const qualities = [0.75, 0.65, 0.55, 0.45, 0.35]
/** A square that a finger can still hold. */
const smallestSquare = 80

/** Where a picture lies in its area: as large as possible, centred. */
export function fitInto(image: { width: number; height: number }, area: { width: number; height: number }): Box {
  const scale = Math.min(area.width / image.width, area.height / image.height)
  const [width, height] = [image.width * scale, image.height * scale]
  return { left: (area.width - width) / 2, top: (area.height - height) / 2, width, height }
}

export function firstSquare(image: Box): Square {
  const side = 0.7 * Math.min(image.width, image.height)
  return { left: image.left + (image.width - side) / 2, top: image.top + (image.height - side) / 2, side }
}

/** Shifts the square until it lies in the image; its size stays. */
export function clampSquareIntoImage({ left, top, side }: Square, image: Box): Square {
  const within = (start: number, from: number, length: number) =>
    Math.min(Math.max(start, from), Math.max(from, from + length - side))
  return { left: within(left, image.left, image.width), top: within(top, image.top, image.height), side }
}

/** Moves the lower right corner; the upper left one stays. */
export function resizeSquare(square: Square, by: number, image: Box): Square {
  const room = Math.min(image.left + image.width - square.left, image.top + image.height - square.top)
  return { ...square, side: clamp(square.side + by, smallestSquare, room) }
}

/** The same part of the picture after its place on the screen has changed. */
export function carrySquare({ left, top, side }: Square, from: Box, to: Box): Square {
  const [scaleX, scaleY] = [to.width / from.width, to.height / from.height]
  const next = side * Math.min(scaleX, scaleY)
  const centreX = to.left + (left + side / 2 - from.left) * scaleX
  const centreY = to.top + (top + side / 2 - from.top) * scaleY
  return clampSquareIntoImage({ left: centreX - next / 2, top: centreY - next / 2, side: next }, to)
}

/** Cuts a square out of a picture and makes it the small JPEG that profiles hold. */
export async function cropAvatarJpeg(image: ImageBitmap, square: Square): Promise<Uint8Array> {
  const { codec } = platform()
  const small = averageSquare(codec.pixels(image), squareWithin(square, image), avatarSide)
  for (const quality of qualities) {
    const jpeg = await codec.encode(small, 'jpeg', quality)
    if (jpeg.size <= mostPhotoBytes) return new Uint8Array(await jpeg.arrayBuffer())
  }
  throw new Error(`Avatar JPEG would not fit in ${mostPhotoBytes} bytes even at quality 30.`)
}

/** The square in whole pixels, cut to the room that the picture leaves it. */
export function squareWithin({ left, top, side }: Square, image: { width: number; height: number }): Square {
  const x = clamp(Math.round(left), 0, image.width - 1)
  const y = clamp(Math.round(top), 0, image.height - 1)
  return { left: x, top: y, side: Math.min(Math.max(Math.round(side), 1), image.width - x, image.height - y) }
}

/** Each new pixel is the mean of those that it stands for. */
export function averageSquare({ data, width }: Pixels, { left, top, side }: Square, size: number): Pixels {
  const out = new Uint8ClampedArray(size * size * 4)
  for (let y = 0; y < size; y++) {
    const [fromY, toY] = spanOf(y, side, size)
    for (let x = 0; x < size; x++) {
      const [fromX, toX] = spanOf(x, side, size)
      const sum = [0, 0, 0, 0]
      for (let row = fromY; row < toY; row++)
        for (let column = fromX; column < toX; column++) {
          const at = ((top + row) * width + left + column) * 4
          for (let channel = 0; channel < 4; channel++) sum[channel]! += data[at + channel]!
        }
      const count = (toY - fromY) * (toX - fromX)
      for (let channel = 0; channel < 4; channel++) out[(y * size + x) * 4 + channel] = sum[channel]! / count
    }
  }
  return { width: size, height: size, data: out }
}

const spanOf = (index: number, side: number, size: number): [from: number, to: number] => {
  const from = Math.floor((index * side) / size)
  return [from, Math.max(from + 1, Math.floor(((index + 1) * side) / size))]
}
