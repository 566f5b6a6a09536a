import { copyOf, cropped, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { clothesBelow, type Frame } from '@server/generator/repair/clothesBelow'
import { filledIn } from '@server/generator/repair/inpaint'

/** Each step goes on from the one before and adds so much to each side: what lies further out is a guess upon a guess. */
const step = 0.25
/** The first step down leads to clothes that begin here. */
const clothesFrom = 0.8

/** Continues the photo into the empty border around it: clear pixels, or a border in a single colour. */
export async function outpainted(picture: Picture, signal?: AbortSignal): Promise<Picture> {
  const { width, height } = picture
  const empty = picture.alpha ? picture.alpha.map((value) => (value < 0.98 ? 1 : 0)) : plainBorder(picture)
  // The last rows of the photo are often mixed with the border when it was added.
  const mask = blurred(empty, width, height, 1).map((value) => (value > 0.04 ? 1 : 0))
  const { alpha: _, ...solid } = picture
  let frame = frameOf(mask, width, height)
  if (!frame) return solid
  const result = copyOf(solid)
  const room = widened(frame, width, height).bottom - frame.bottom
  const row = frame.bottom + Math.ceil(room * clothesFrom)
  const clothes = room > 0 ? await clothesBelow(result, mask, frame, row) : null
  do {
    frame = widened(frame, width, height)
    const { left, top } = frame
    const [across, down] = [frame.right - left + 1, frame.bottom - top + 1]
    const hole = cutValues(mask, width, height, left, top, across, down)
    const part = await filledIn(cropped(result, left, top, across, down), hole, { signal })
    for (const [channel, plane] of planesOf(result).entries()) {
      const from = planesOf(part)[channel]!
      for (let y = 0; y < down; y++) plane.set(from.subarray(y * across, (y + 1) * across), (top + y) * width + left)
    }
    for (let y = top; y <= frame.bottom; y++) mask.fill(0, y * width + left, y * width + frame.right + 1)
  } while (frame.left > 0 || frame.top > 0 || frame.right < width - 1 || frame.bottom < height - 1)
  // They only showed the way.
  return clothes ? filledIn(result, clothes, { signal }) : result
}

function widened({ left, top, right, bottom }: Frame, width: number, height: number): Frame {
  // A last small rest goes along.
  const [across, down] = [step * (right - left + 1), step * (bottom - top + 1)].map(Math.ceil) as [number, number]
  const low = (from: number, by: number) => (from <= by * 1.4 ? 0 : from - by)
  return {
    left: low(left, across),
    top: low(top, down),
    right: width - 1 - low(width - 1 - right, across),
    bottom: height - 1 - low(height - 1 - bottom, down),
  }
}

function frameOf(mask: Values, width: number, height: number): Frame | null {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y)
  }
  return right > left && bottom > top ? { left, top, right, bottom } : null
}

function plainBorder({ width, height, red, green, blue }: Picture): Values {
  const mask = new Float32Array(width * height)
  const plain = (indices: number[]) =>
    indices.every(
      (at) =>
        Math.abs(red[at]! - red[indices[0]!]!) +
          Math.abs(green[at]! - green[indices[0]!]!) +
          Math.abs(blue[at]! - blue[indices[0]!]!) <
        0.012,
    )
  let [top, bottom, left, right] = [0, height, 0, width]
  const row = (y: number) => Array.from({ length: width }, (_, x) => y * width + x)
  const column = (x: number) => Array.from({ length: bottom - top }, (_, y) => (y + top) * width + x)
  while (top < height * 0.48 && plain(row(top))) top++
  while (bottom > height * 0.52 && plain(row(bottom - 1))) bottom--
  while (left < width * 0.48 && plain(column(left))) left++
  while (right > width * 0.52 && plain(column(right - 1))) right--
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) if (y < top || y >= bottom || x < left || x >= right) mask[y * width + x] = 1
  return mask
}
