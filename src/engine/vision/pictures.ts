import { resized } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import type { Borders } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'

/** What a face crop shows around the face, in shares of it: hair and shoulders, which a portrait needs. */
const around = { beside: 1.2, above: 0.9, below: 1.9 }
/** So much is shown even where somebody else's face begins. */
const least = 0.4

/** The whole pixels of a face with what is around it, as far as the picture goes and no other face begins. */
export function faceCrop(face: Box, picture: Pixels, others: readonly Box[] = []): Box {
  let left = face.x - face.width * around.beside
  let right = face.x + face.width * (1 + around.beside)
  let top = face.y - face.height * around.above
  let bottom = face.y + face.height * (1 + around.below)
  for (const other of others) {
    const across = other.x + other.width / 2 - face.x - face.width / 2
    const down = other.y + other.height / 2 - face.y - face.height / 2
    if (Math.abs(across) > Math.abs(down)) {
      if (across > 0) right = Math.min(right, other.x)
      else left = Math.max(left, other.x + other.width)
    } else if (down > 0) bottom = Math.min(bottom, other.y)
    else if (down < 0) top = Math.max(top, other.y + other.height)
  }
  const x = Math.max(0, Math.floor(Math.min(left, face.x - face.width * least)))
  const y = Math.max(0, Math.floor(Math.min(top, face.y - face.height * least)))
  return {
    x,
    y,
    width: Math.min(picture.width, Math.ceil(Math.max(right, face.x + face.width * (1 + least)))) - x,
    height: Math.min(picture.height, Math.ceil(Math.max(bottom, face.y + face.height * (1 + least)))) - y,
  }
}

/** The part of a picture inside a box of whole pixels. What reaches beyond the picture is transparent. */
export function cropped(picture: Pixels, box: Box): Pixels {
  const data = new Uint8ClampedArray(box.width * box.height * 4)
  const left = Math.max(0, box.x)
  const right = Math.min(picture.width, box.x + box.width)
  for (let y = Math.max(0, box.y); y < Math.min(picture.height, box.y + box.height); y++) {
    const row = picture.data.subarray((y * picture.width + left) * 4, (y * picture.width + right) * 4)
    data.set(row, ((y - box.y) * box.width + left - box.x) * 4)
  }
  return { width: box.width, height: box.height, data }
}

export function withBorders(picture: Pixels, { top = 0, right = 0, bottom = 0, left = 0 }: Borders): Pixels {
  const x = -Math.round(left * picture.width)
  const y = -Math.round(top * picture.height)
  return cropped(picture, {
    x,
    y,
    width: Math.max(1, picture.width + Math.round(right * picture.width) - x),
    height: Math.max(1, picture.height + Math.round(bottom * picture.height) - y),
  })
}

/** The picture with at most so many pixels. */
export function withMostPixels(picture: Pixels, most: number): Pixels {
  const scale = Math.sqrt(most / (picture.width * picture.height))
  if (!(scale < 1)) return picture
  const side = (length: number) => Math.max(1, Math.floor(length * scale))
  return resized(picture, side(picture.width), side(picture.height))
}

/** The picture with everything transparent that the mask leaves out. */
export function cutOut(picture: Pixels, mask: Uint8ClampedArray): Pixels {
  const data = picture.data.slice()
  for (let at = 0; at < mask.length; at++) data[at * 4 + 3] = (data[at * 4 + 3]! * mask[at]!) / 255
  return { width: picture.width, height: picture.height, data }
}

/** A mask as an opaque picture. */
export function greys(mask: Uint8ClampedArray, { width, height }: { width: number; height: number }): Pixels {
  const data = new Uint8ClampedArray(mask.length * 4)
  for (let at = 0; at < mask.length; at++) {
    data.fill(mask[at]!, at * 4, at * 4 + 3)
    data[at * 4 + 3] = 255
  }
  return { width, height, data }
}

/** Two pictures of one size, laid over each other: 0 is the first, 1 the second. */
export function mixed(one: Pixels, other: Pixels, share: number): Pixels {
  const data = new Uint8ClampedArray(other.data.length)
  for (let at = 0; at < data.length; at += 4) {
    const [first, second] = [one.data[at + 3]! * (1 - share), other.data[at + 3]! * share]
    const alpha = first + second
    data[at + 3] = alpha
    // A colour counts as much as there is of it.
    for (let channel = at; alpha > 0 && channel < at + 3; channel++)
      data[channel] = (one.data[channel]! * first + other.data[channel]! * second) / alpha
  }
  return { width: other.width, height: other.height, data }
}
