/*
 * Composites RGBA pixels by hand and uses a 2D canvas only to scale, turn and read back. One
 * function lays a bitmap over the rectangle of a picture it can reach; the other makes a small
 * blurred copy of a photo in which covered pixels hardly count. If the bitmap misses the picture,
 * the caller gets the same object back, not a copy.
 */
import { resized } from '@/engine/vision/sampling'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import type { Placement } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'

/** A picture with another one laid over it, turned and scaled. */
export function laidOver(picture: Pixels, image: ImageBitmap, { x, y, width, height, angle }: Placement): Pixels {
  // Sizes are shares of the longer side, positions shares of their own side: on 600 by 400, width
  // 0.2 is 120 pixels and y 0.5 is 200.
  const longer = Math.max(picture.width, picture.height)
  const [across, down] = [width * longer, height * longer]
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const [middleX, middleY] = [x * picture.width, y * picture.height]
  // Half the box around the turned rectangle, plus a pixel for smoothed edges: 100 by 40 at a
  // quarter turn gives 21 and 51.
  const [halfX, halfY] = [(across * cos + down * sin) / 2 + 1, (across * sin + down * cos) / 2 + 1]
  // Only the part that changes goes through a canvas.
  const left = Math.max(0, Math.floor(middleX - halfX))
  const top = Math.max(0, Math.floor(middleY - halfY))
  const right = Math.min(picture.width, Math.ceil(middleX + halfX))
  const bottom = Math.min(picture.height, Math.ceil(middleY + halfY))
  if (right <= left || bottom <= top) return picture
  const context = new OffscreenCanvas(right - left, bottom - top).getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  // Move first, then rotate, so that the image turns around its own middle.
  context.translate(middleX - left, middleY - top)
  context.rotate(angle)
  context.drawImage(image, -across / 2, -down / 2, across, down)
  const over = context.getImageData(0, 0, right - left, bottom - top)
  const data = picture.data.slice()
  for (let row = 0, from = 0; row < over.height; row++) {
    for (let to = ((top + row) * picture.width + left) * 4, end = to + over.width * 4; to < end; to += 4, from += 4) {
      const share = over.data[from + 3]! / 255
      if (!share) continue
      // Alpha is not premultiplied, so colours are weighted and divided again: a share of 0.5 over
      // alpha 0.5 leaves 0.25 below and 0.75 in all.
      const below = (data[to + 3]! / 255) * (1 - share)
      for (let channel = 0; channel < 3; channel++)
        data[to + channel] = (over.data[from + channel]! * share + data[to + channel]! * below) / (share + below)
      data[to + 3] = (share + below) * 255
    }
  }
  return { width: picture.width, height: picture.height, data }
}

const blurSide = 480
/** How far a light spreads, in pixels of that copy. */
const blurReach = 7

/**
 * A photo out of focus, as it looks behind the one who was cut out of it: their own colours stay out of it, or a glow in
 * the colour of their clothes would surround them.
 */
export function blurredBehind(front: Pixels, photo: ImageBitmap): Pixels {
  const scale = Math.min(1, blurSide / Math.max(front.width, front.height))
  const width = Math.max(1, Math.round(front.width * scale))
  const height = Math.max(1, Math.round(front.height * scale))
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  context.drawImage(photo, 0, 0, width, height)
  const { data } = context.getImageData(0, 0, width, height)
  const small = resized(front, width, height).data
  const weights = new Float32Array(width * height)
  // A half covered pixel counts 0.0625. The tiny rest keeps the total above zero where a window is
  // covered completely.
  for (let at = 0; at < weights.length; at++) weights[at] = (1 - small[at * 4 + 3]! / 255) ** 4 + 1e-6
  const soft = (values: Float32Array) => {
    let result = values
    for (let pass = 0; pass < 3; pass++) result = windowMeans(result, width, height, blurReach)
    return result
  }
  const total = soft(weights)
  const blurred = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let channel = 0; channel < 3; channel++) {
    const sum = soft(weights.map((weight, at) => weight * data[at * 4 + channel]!))
    // Dividing by the equally blurred weights keeps the brightness next to covered pixels.
    for (let at = 0; at < sum.length; at++) blurred[at * 4 + channel] = sum[at]! / total[at]!
  }
  return { width, height, data: blurred }
}
