import { studied } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { cropped, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, smooth } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'

interface Frame {
  left: number
  top: number
  right: number // the last column and row of the photo itself
  bottom: number
}

/** Continues the photo into the empty border around it: clear pixels, or a border in a single colour. */
export async function outpainted(picture: Picture, seed: number, contentFolder: string): Promise<Picture> {
  const { width, height } = picture
  const empty = picture.alpha ? picture.alpha.map((value) => (value < 0.98 ? 1 : 0)) : plainBorder(picture)
  // The last rows of the photo are often mixed with the border when it was added.
  const mask = blurred(empty, width, height, 1).map((value) => (value > 0.04 ? 1 : 0))
  const { alpha: _, ...solid } = picture
  const frame = frameOf(mask, width, height)
  if (!frame) return solid
  const guess = reflected(solid, frame)
  const person = await peopleIn(solid, frame, contentFolder)
  const body = continuedBody(person, frame, width, height)
  const people = person.some((value) => value > 0.5)
  const behind = filledIn(solid, mask, seed, people ? { avoid: person } : { guess })
  if (!body) return behind
  // Clothes go on as their own mirror image, which fits at the edge without a step.
  return blended(behind, guess, body)
}

/** People are looked for in the photo alone: the empty border would mislead the search. */
async function peopleIn(picture: Picture, { left, top, right, bottom }: Frame, contentFolder: string): Promise<Values> {
  const photo = cropped(picture, left, top, right - left + 1, bottom - top + 1)
  const study = await studied(photo, contentFolder)
  const person = new Float32Array(picture.width * picture.height)
  for (let y = 0; y < photo.height; y++) {
    for (let x = 0; x < photo.width; x++) {
      const at = (y + top) * picture.width + x + left
      person[at] = study.person[y * photo.width + x]!
    }
  }
  return person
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

/** Where people would go on beyond the edges: straight down below, and falling away like shoulders at the sides. */
function continuedBody(
  person: Values,
  { left, top, right, bottom }: Frame,
  width: number,
  height: number,
): Values | null {
  const body = new Float32Array(width * height)
  let found = false
  // A few marked pixels at a side are no arm.
  const atSide = (x: number) => {
    let count = 0
    for (let y = top; y <= bottom; y++) if (person[y * width + x]! > 0.5) count++
    return count > (bottom - top) * 0.18
  }
  const [leftSide, rightSide] = [atSide(left), atSide(right)]
  for (let y = top; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (x >= left && x <= right && y <= bottom) continue
      if ((x < left && !leftSide) || (x > right && !rightSide)) continue
      const aside = Math.max(0, left - x, x - right)
      const under = Math.max(0, y - bottom)
      // Back to the edge: up by the slope of a shoulder for each step aside, slightly inwards for each step down.
      const column =
        x < left
          ? left
          : x > right
            ? right
            : Math.round(x + ((left + right) / 2 - x) * Math.min(0.3, (under / height) * 0.5))
      const row = Math.min(bottom, Math.round(y - aside * 0.75))
      if (row < top || person[row * width + column]! < 0.5) continue
      body[y * width + x] = 1
      found = true
    }
  }
  if (!found) return null
  return blurred(body, width, height, Math.max(1, width / 500)).map((value) => smooth(0.25, 0.75, value))
}

/** The photo mirrored at its own edges: the best first idea of what lies beyond them. */
function reflected(picture: Picture, { left, top, right, bottom }: Frame): Picture {
  const { width } = picture
  const back = (at: number, low: number, high: number) => {
    const span = high - low
    const turn = (((at - low) % (2 * span)) + 2 * span) % (2 * span)
    return low + (turn <= span ? turn : 2 * span - turn)
  }
  const read = (plane: Values) =>
    plane.map((_, at) => plane[back(Math.floor(at / width), top, bottom) * width + back(at % width, left, right)]!)
  return { ...picture, red: read(picture.red), green: read(picture.green), blue: read(picture.blue) }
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
