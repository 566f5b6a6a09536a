import { cropped, cutValues, type Picture, planesOf, resized, type Values } from '@server/generator/pixels/picture'
import { type Random, randomFrom } from '@server/generator/pixels/random'
import { blurred, clamp, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'

/** Half the side of the squares that are compared: 3 gives 7 × 7 pixels. */
const half = 3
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

interface Canvas {
  width: number
  height: number
  colours: Float32Array // red, green, blue by turns
  hole: Uint8Array
  /** The hole and everything else that nothing may be copied from. */
  closed: Uint8Array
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
  const { width, height } = picture
  const bounds = boundsOf(mask, width, height)
  if (!bounds) return picture
  // Far-away parts of a large photo would only be searched in vain.
  const around = Math.max(48, Math.round(Math.max(bounds.right - bounds.left, bounds.bottom - bounds.top) * 0.9))
  const left = Math.max(0, bounds.left - around)
  const top = Math.max(0, bounds.top - around)
  const part = {
    width: Math.min(width, bounds.right + around) - left,
    height: Math.min(height, bounds.bottom + around) - top,
  }
  const piece = cropped(picture, left, top, part.width, part.height)
  const hole = cutValues(mask, width, height, left, top, part.width, part.height)
  const closed = avoid && cutValues(avoid, width, height, left, top, part.width, part.height)
  const idea = guess && cropped(guess, left, top, part.width, part.height)
  const patched = evened(await patchedPiece(piece, hole, seed, closed, idea, quick), hole)
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const soft = blurred(
    hole.map((value) => (value > 0.02 ? 1 : 0)),
    part.width,
    part.height,
    Math.max(0.8, part.width / 500),
  )
  const [planes, news] = [planesOf(result), planesOf(patched)]
  for (let y = 0; y < part.height; y++) {
    for (let x = 0; x < part.width; x++) {
      const from = y * part.width + x
      const share = hole[from]! > 0.02 ? 1 : smooth(0.05, 0.5, soft[from]!)
      if (share <= 0) continue
      const at = (y + top) * width + x + left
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

async function patchedPiece(
  piece: Picture,
  mask: Values,
  seed: number,
  avoid?: Values,
  guess?: Picture,
  quick?: boolean,
): Promise<Picture> {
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
    const usable = usablePlaces(canvas)
    // At this size nothing is free of holes; a finer copy may still have something to offer.
    if (!usable.length) continue
    if (known) enlarge(known.canvas, canvas)
    else if (guess) enlarge(await canvasOf(guess, mask, canvas.width, canvas.height), canvas)
    else spreadInwards(canvas)
    const map = startMap(canvas, known, usable, random)
    for (let round = 0; round < (level > 1 ? 7 : level === 1 ? 4 : 2); round++) {
      search(canvas, map, random, level > 1 ? 4 : 2)
      vote(canvas, map)
    }
    known = { canvas, map }
  }
  return known ? fineCopy(piece, mask, known.canvas, known.map) : smeared(piece, mask)
}

async function canvasOf(piece: Picture, mask: Values, width: number, height: number, avoid?: Values): Promise<Canvas> {
  const small = await resized(piece, width, height)
  const cover = reducedValues(mask, piece.width, piece.height, width, height)
  const colours = new Float32Array(width * height * 3)
  for (let at = 0; at < width * height; at++) {
    colours[at * 3] = small.red[at]!
    colours[at * 3 + 1] = small.green[at]!
    colours[at * 3 + 2] = small.blue[at]!
  }
  const closed = avoid && reducedValues(avoid, piece.width, piece.height, width, height)
  return {
    width,
    height,
    colours,
    hole: Uint8Array.from(cover, (value) => (value > 0.01 ? 1 : 0)),
    closed: Uint8Array.from(cover, (value, at) => (value > 0.01 || (closed && closed[at]! > 0.15) ? 1 : 0)),
  }
}

/** Middles of squares that lie fully outside what is closed and inside the picture. */
function usablePlaces({ width, height, closed }: Canvas): Int32Array {
  const places: number[] = []
  const sums = new Int32Array((width + 1) * (height + 1))
  for (let y = 0; y < height; y++) {
    let line = 0
    for (let x = 0; x < width; x++) {
      line += closed[y * width + x]!
      sums[(y + 1) * (width + 1) + x + 1] = sums[y * (width + 1) + x + 1]! + line
    }
  }
  for (let y = half; y < height - half; y++) {
    for (let x = half; x < width - half; x++) {
      const [a, b] = [(y - half) * (width + 1) + x - half, (y + half + 1) * (width + 1) + x - half]
      const side = 2 * half + 1
      if (sums[b + side]! - sums[b]! - sums[a + side]! + sums[a]! === 0) places.push(y * width + x)
    }
  }
  return Int32Array.from(places)
}

/** A first guess: the colours of the edge flow into the hole. */
function spreadInwards({ width, height, colours, hole }: Canvas): void {
  const left = new Set<number>()
  for (let at = 0; at < hole.length; at++) if (hole[at]) left.add(at)
  while (left.size) {
    const done: [number, number, number, number][] = []
    for (const at of left) {
      const x = at % width
      let [count, r, g, b] = [0, 0, 0, 0]
      for (const other of [x > 0 ? at - 1 : -1, x < width - 1 ? at + 1 : -1, at - width, at + width]) {
        if (other < 0 || other >= width * height || left.has(other)) continue
        count++
        r += colours[other * 3]!
        g += colours[other * 3 + 1]!
        b += colours[other * 3 + 2]!
      }
      if (count) done.push([at, r / count, g / count, b / count])
    }
    if (!done.length) return
    for (const [at, r, g, b] of done) {
      colours[at * 3] = r
      colours[at * 3 + 1] = g
      colours[at * 3 + 2] = b
      left.delete(at)
    }
  }
}

function enlarge(from: Canvas, to: Canvas): void {
  for (let channel = 0; channel < 3; channel++) {
    const plane = new Float32Array(from.width * from.height)
    for (let at = 0; at < plane.length; at++) plane[at] = from.colours[at * 3 + channel]!
    const large = stretchedValues(plane, from.width, from.height, to.width, to.height)
    for (let at = 0; at < large.length; at++) if (to.hole[at]) to.colours[at * 3 + channel] = large[at]!
  }
}

/** For every square that touches the hole, the middle of the square it takes after; −1 elsewhere. */
function startMap(
  canvas: Canvas,
  known: { canvas: Canvas; map: Int32Array } | null,
  usable: Int32Array,
  random: Random,
): Int32Array {
  const { width, height, hole } = canvas
  const map = new Int32Array(width * height).fill(-1)
  const allowed = new Uint8Array(width * height)
  for (const at of usable) allowed[at] = 1
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      let touches = false
      for (let dy = -half; dy <= half && !touches; dy++) {
        for (let dx = -half; dx <= half; dx++) {
          const [column, row] = [x + dx, y + dy]
          if (column >= 0 && row >= 0 && column < width && row < height && hole[row * width + column]) {
            touches = true
            break
          }
        }
      }
      if (!touches) continue
      let place = -1
      if (known) {
        const [scaleX, scaleY] = [width / known.canvas.width, height / known.canvas.height]
        const [oldX, oldY] = [
          Math.min(known.canvas.width - 1, Math.floor(x / scaleX)),
          Math.min(known.canvas.height - 1, Math.floor(y / scaleY)),
        ]
        const old = known.map[oldY * known.canvas.width + oldX]!
        if (old >= 0) {
          const column = Math.round(x + ((old % known.canvas.width) - oldX) * scaleX)
          const row = Math.round(y + (Math.floor(old / known.canvas.width) - oldY) * scaleY)
          if (column >= 0 && row >= 0 && column < width && row < height && allowed[row * width + column])
            place = row * width + column
        }
      }
      map[y * width + x] = place >= 0 ? place : usable[Math.floor(random() * usable.length)]!
    }
  }
  return map
}

function difference({ width, height, colours }: Canvas, x: number, y: number, place: number, limit: number): number {
  const [fromX, fromY] = [place % width, Math.floor(place / width)]
  let sum = 0
  for (let dy = -half; dy <= half; dy++) {
    const row = y + dy
    if (row < 0 || row >= height) continue
    for (let dx = -half; dx <= half; dx++) {
      const column = x + dx
      if (column < 0 || column >= width) continue
      const a = (row * width + column) * 3
      const b = ((fromY + dy) * width + fromX + dx) * 3
      const [r, g, l] = [
        colours[a]! - colours[b]!,
        colours[a + 1]! - colours[b + 1]!,
        colours[a + 2]! - colours[b + 2]!,
      ]
      sum += r * r + g * g + l * l
    }
    if (sum > limit) return sum
  }
  return sum
}

/** Good neighbours are mostly good for oneself too; now and then something farther away is better. */
function search(canvas: Canvas, map: Int32Array, random: Random, sweeps: number): void {
  const { width, height, closed } = canvas
  const allowed = (column: number, row: number): number => {
    if (column < half || row < half || column >= width - half || row >= height - half) return -1
    for (const dy of [-half, 0, half])
      for (const dx of [-half, 0, half]) if (closed[(row + dy) * width + column + dx]) return -1
    return row * width + column
  }
  const costs = new Float32Array(map.length)
  for (let at = 0; at < map.length; at++)
    if (map[at]! >= 0) costs[at] = difference(canvas, at % width, Math.floor(at / width), map[at]!, 1e9)
  for (let sweep = 0; sweep < sweeps; sweep++) {
    const back = sweep % 2 === 1
    const step = back ? -1 : 1
    for (let index = 0; index < map.length; index++) {
      const at = back ? map.length - 1 - index : index
      if (map[at]! < 0) continue
      const [x, y] = [at % width, Math.floor(at / width)]
      const attempt = (place: number) => {
        if (place < 0 || place === map[at]) return
        const cost = difference(canvas, x, y, place, costs[at]!)
        if (cost < costs[at]!) {
          costs[at] = cost
          map[at] = place
        }
      }
      const beside = x - step >= 0 && x - step < width ? map[at - step]! : -1
      if (beside >= 0) attempt(allowed((beside % width) + step, Math.floor(beside / width)))
      const above = y - step >= 0 && y - step < height ? map[at - step * width]! : -1
      if (above >= 0) attempt(allowed(above % width, Math.floor(above / width) + step))
      for (let reach = Math.max(width, height); reach > 1; reach *= 0.45) {
        const best = map[at]!
        attempt(
          allowed(
            Math.round((best % width) + (random() * 2 - 1) * reach),
            Math.round(Math.floor(best / width) + (random() * 2 - 1) * reach),
          ),
        )
      }
    }
  }
}

/** Every pixel of the hole becomes the weighted mean of what the squares over it propose. */
function vote(canvas: Canvas, map: Int32Array): void {
  const { width, height, colours, hole } = canvas
  const next = new Float32Array(colours)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (!hole[at]) continue
      let [total, r, g, b] = [0, 0, 0, 0]
      for (let dy = -half; dy <= half; dy++) {
        for (let dx = -half; dx <= half; dx++) {
          const [column, row] = [x + dx, y + dy]
          if (column < 0 || row < 0 || column >= width || row >= height) continue
          const place = map[row * width + column]!
          if (place < 0) continue
          const from = (place - dy * width - dx) * 3
          const weight = Math.exp(-difference(canvas, column, row, place, 3) * 2.2) + 1e-4
          total += weight
          r += colours[from]! * weight
          g += colours[from + 1]! * weight
          b += colours[from + 2]! * weight
        }
      }
      if (total > 0) {
        next[at * 3] = r / total
        next[at * 3 + 1] = g / total
        next[at * 3 + 2] = b / total
      }
    }
  }
  colours.set(next)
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
async function smeared(piece: Picture, mask: Values): Promise<Picture> {
  const canvas = await canvasOf(piece, mask, Math.min(piece.width, 64), Math.min(piece.height, 64))
  spreadInwards(canvas)
  return fineCopy(piece, mask, canvas, new Int32Array(canvas.width * canvas.height).fill(-1))
}
