import { cropped, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { blurred, clamp, smooth, stretchedValues } from '@server/generator/pixels/values'
import { type Canvas, canvasOf, enlarge, search, spreadInwards, startMap, vote } from '@server/generator/repair/patches'

/** The longest side at which squares are searched; finer detail is copied from the places found there. */
const searchSide = { small: 420, large: 300, quick: 150 }

export interface FillWishes {
  /** Nothing is copied from where this is set: whoever is taken out of a group should not come back as a neighbour. */
  avoid?: Values
  /** A first idea of what belongs there, in the size of the picture; without it the edges flow into the hole. */
  guess?: Picture
  /** For the many frames of a film: searched on a smaller copy. */
  quick?: boolean
}

/**
 * Fills the marked part with what the rest of the picture looks like. Squares that fit the surroundings are searched on a
 * small copy first and refined on larger ones, so that large shapes go on before texture does.
 */
export async function filledIn(
  picture: Picture,
  mask: Values,
  seed: number,
  { avoid, guess, quick }: FillWishes = {},
): Promise<Picture> {
  const bounds = boundsOf(mask, picture.width, picture.height)
  if (!bounds) return picture
  // Far-away parts of a large photo would only be searched in vain.
  const around = Math.max(48, Math.round(Math.max(bounds.right - bounds.left, bounds.bottom - bounds.top) * 0.9))
  const left = Math.max(0, bounds.left - around)
  const top = Math.max(0, bounds.top - around)
  const width = Math.min(picture.width, bounds.right + around) - left
  const height = Math.min(picture.height, bounds.bottom + around) - top
  const cut = (values: Values) => cutValues(values, picture.width, picture.height, left, top, width, height)
  const piece = cropped(picture, left, top, width, height)
  const hole = cut(mask)
  const { canvas, map } = await searchedPiece(piece, hole, seed, {
    avoid: avoid && cut(avoid),
    guess: guess && cropped(guess, left, top, width, height),
    quick,
  })
  const patched = evened(fineCopy(piece, hole, canvas, map), hole)
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const soft = blurred(
    hole.map((value) => (value > 0.02 ? 1 : 0)),
    width,
    height,
    Math.max(0.8, width / 500),
  )
  const [planes, news] = [planesOf(result), planesOf(patched)]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const from = y * width + x
      const share = hole[from]! > 0.02 ? 1 : smooth(0.05, 0.5, soft[from]!)
      if (share <= 0) continue
      const at = (y + top) * picture.width + x + left
      for (let index = 0; index < 3; index++) planes[index]![at]! += (news[index]![from]! - planes[index]![at]!) * share
    }
  }
  return result
}

function boundsOf(mask: Values, width: number, height: number) {
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (mask[y * width + x]! <= 0.02) continue
      left = Math.min(left, x)
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = Math.max(bottom, y + 1)
    }
  }
  return right > left ? { left, top, right, bottom } : null
}

async function searchedPiece(
  piece: Picture,
  mask: Values,
  seed: number,
  { avoid, guess, quick }: FillWishes,
): Promise<{ canvas: Canvas; map: Int32Array }> {
  const random = randomFrom(seed)
  const share = mask.reduce((sum, value) => sum + value, 0) / mask.length
  const scale = Math.min(
    1,
    (quick ? searchSide.quick : share > 0.2 ? searchSide.large : searchSide.small) /
      Math.max(piece.width, piece.height),
  )
  const size = {
    width: Math.max(16, Math.round(piece.width * scale)),
    height: Math.max(16, Math.round(piece.height * scale)),
  }
  const levels: Canvas[] = []
  for (let level = 0; level < 7; level++) {
    const [width, height] = [Math.round(size.width / 1.7 ** level), Math.round(size.height / 1.7 ** level)]
    if (Math.min(width, height) < 18 && level) break
    levels.push(await canvasOf(piece, mask, width, height, avoid))
  }
  let known: { canvas: Canvas; map: Int32Array } | null = null
  for (let level = levels.length - 1; level >= 0; level--) {
    const canvas = levels[level]!
    if (known) enlarge(known.canvas, canvas)
    else if (guess) enlarge(await canvasOf(guess, mask, canvas.width, canvas.height), canvas)
    else spreadInwards(canvas)
    const map = startMap(canvas, known, random)
    // At this size nothing is free of holes; a finer copy may still have something to offer.
    if (!map) continue
    for (let round = 0; round < (level > 1 ? 7 : level === 1 ? 4 : 2); round++) {
      vote(canvas, map, search(canvas, map, random, level > 1 ? 4 : 2))
    }
    known = { canvas, map }
  }
  return known ?? smeared(piece, mask)
}

/** The full size takes its detail from the places that the search found, and its colours from the searched copy. */
function fineCopy(piece: Picture, mask: Values, canvas: Canvas, map: Int32Array): Picture {
  const { width, height } = piece
  const [scaleX, scaleY] = [width / canvas.width, height / canvas.height]
  const result = { ...piece, red: piece.red.slice(), green: piece.green.slice(), blue: piece.blue.slice() }
  const [planes, sources] = [planesOf(result), planesOf(piece)]
  const coarse = planes.map((_, channel) => {
    const plane = new Float32Array(canvas.width * canvas.height)
    for (let at = 0; at < plane.length; at++) plane[at] = canvas.colours[at * 3 + channel]!
    return stretchedValues(plane, canvas.width, canvas.height, width, height)
  })
  if (scaleX < 1.15) {
    for (let at = 0; at < mask.length; at++)
      if (mask[at]! > 0.01) for (let index = 0; index < 3; index++) planes[index]![at] = coarse[index]![at]!
    return result
  }
  const softened = sources.map((plane) => blurred(plane, width, height, scaleX * 0.8))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (mask[at]! <= 0.01) continue
      const [column, row] = [
        Math.min(canvas.width - 1, Math.floor(x / scaleX)),
        Math.min(canvas.height - 1, Math.floor(y / scaleY)),
      ]
      const place = map[row * canvas.width + column]!
      if (place < 0) {
        for (let index = 0; index < 3; index++) planes[index]![at] = coarse[index]![at]!
        continue
      }
      const fromX = Math.round(clamp(x + ((place % canvas.width) - column) * scaleX, 0, width - 1))
      const fromY = Math.round(clamp(y + (Math.floor(place / canvas.width) - row) * scaleY, 0, height - 1))
      const from = fromY * width + fromX
      for (let index = 0; index < 3; index++) {
        planes[index]![at] = clamp(coarse[index]![at]! + (sources[index]![from]! - softened[index]![from]!))
      }
    }
  }
  return result
}

/** Takes away the steps in brightness along the border, which would show the outline of the hole. */
function evened(picture: Picture, mask: Values): Picture {
  const { width, height } = picture
  const inside = mask.map((value) => (value > 0.02 ? 1 : 0))
  const outside = inside.map((value) => 1 - value)
  const near = Math.max(1.5, Math.max(width, height) / 260)
  const far = near * 14
  const rim = blurred(inside, width, height, near).map((value) => (value > 0.25 && value < 0.75 ? 1 : 0))
  const weight = blurred(rim, width, height, far)
  const [insideWeight, outsideWeight] = [
    blurred(inside, width, height, near * 2),
    blurred(outside, width, height, near * 2),
  ]
  const fix = (plane: Values) => {
    const own = blurred(
      plane.map((value, at) => value * inside[at]!),
      width,
      height,
      near * 2,
    )
    const other = blurred(
      plane.map((value, at) => value * outside[at]!),
      width,
      height,
      near * 2,
    )
    const step = rim.map((value, at) =>
      value
        ? clamp(
            other[at]! / Math.max(0.02, outsideWeight[at]!) - own[at]! / Math.max(0.02, insideWeight[at]!),
            -0.18,
            0.18,
          )
        : 0,
    )
    const spread = blurred(step, width, height, far)
    return plane.map((value, at) => (inside[at] ? clamp(value + (spread[at]! / (weight[at]! + 0.012)) * 0.9) : value))
  }
  return { ...picture, red: fix(picture.red), green: fix(picture.green), blue: fix(picture.blue) }
}

/** Nearly everything is marked: only a soft continuation of what is left is honest. */
async function smeared(piece: Picture, mask: Values): Promise<{ canvas: Canvas; map: Int32Array }> {
  const canvas = await canvasOf(piece, mask, Math.min(piece.width, 64), Math.min(piece.height, 64))
  spreadInwards(canvas)
  return { canvas, map: new Int32Array(canvas.width * canvas.height).fill(-1) }
}
