import type { Scene } from '@/engine/vision/fill/material'
import type { Offset } from '@/engine/vision/fill/offsets'
import { sumOf } from '@/platform/numbers'

/** So often light is evened out in each size, and in the smallest one, where the hole has less than so many pixels. */
const [rounds, firstRounds, fewPixels] = [12, 80, 400]
/** Beyond the usual pace. */
const haste = 1.6
/** How much pieces keep of their own light. */
const own = 0.002
/** Steps of so much between two pieces are no light. */
const edge = 90

/** Pieces of a photo laid into its hole, their light evened out so that no seam shows. */
export function evenedOut({ width, height, colours, known, wanted }: Scene, labels: Int16Array, offsets: Offset[]) {
  const result = colours.slice()
  const from = (x: number, y: number, label: number) => {
    const [right, down] = offsets[label]!
    const [column, row] = [x + right, y + down]
    if (!right && !down) return known[y * width + x] || wanted[y * width + x] ? y * width + x : -1
    if (column < 0 || row < 0 || column >= width || row >= height) return -1
    return known[row * width + column] ? row * width + column : -1
  }
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      const source = wanted[at] ? from(x, y, labels[at]!) : -1
      if (source >= 0) for (let c = 0; c < 3; c++) result[at * 3 + c] = colours[source * 3 + c]!
    }
  // What each pixel lacks so that colours change here as they do in the photo.
  const lacks = new Float32Array(colours.length)
  const beside = [
    [1, 0],
    [0, 1],
  ] as const
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++)
      for (const [right, down] of beside) {
        if (x + right >= width || y + down >= height) continue
        const next = at + right + down * width
        if (!(wanted[at] || wanted[next]) || !(wanted[at] || known[at]) || !(wanted[next] || known[next])) continue
        if (wanted[at] && wanted[next] && labels[at] === labels[next]) continue
        // What was only painted goes on from the photo without a step.
        const pieces = [at, next]
          .filter((place) => wanted[place] && offsets[labels[place]!]!.some(Boolean))
          .map((place) => labels[place]!)
        for (let c = 0; c < 3; c++) {
          let [sum, count] = [0, 0]
          for (const label of pieces) {
            const [one, other] = [from(x, y, label), from(x + right, y + down, label)]
            if (one < 0 || other < 0) continue
            sum += colours[one * 3 + c]! - colours[other * 3 + c]!
            count++
          }
          const step = (count ? sum / count : 0) - (result[at * 3 + c]! - result[next * 3 + c]!)
          // Light differs by little; what differs by more is an edge.
          const differs = step / (1 + (step / edge) ** 4)
          if (wanted[at]) lacks[at * 3 + c]! += differs
          if (wanted[next]) lacks[next * 3 + c]! -= differs
        }
      }
  const light = solved({ width, height, lacks, known, wanted })
  for (let at = 0; at < wanted.length; at++)
    if (wanted[at])
      for (let c = at * 3; c < at * 3 + 3; c++) result[c] = Math.max(0, Math.min(255, result[c]! + light[c]!))
  return result
}

interface Field extends Omit<Scene, 'colours'> {
  lacks: Float32Array
}

/** From afar first: light that changes slowly takes long to be found up close. */
function solved(field: Field): Float32Array {
  const { width, height, lacks, known, wanted } = field
  const light = new Float32Array(lacks.length)
  const isSmallest = sumOf(wanted) < fewPixels
  if (!isSmallest) {
    const far = solved(smaller(field))
    const across = width >> 1
    for (let y = 0, at = 0; y < height; y++)
      for (let x = 0; x < width; x++, at++) {
        if (!wanted[at]) continue
        const near = Math.min((height >> 1) - 1, y >> 1) * across + Math.min(across - 1, x >> 1)
        for (let c = 0; c < 3; c++) light[at * 3 + c] = far[near * 3 + c]!
      }
  }
  for (let round = 0; round < (isSmallest ? firstRounds : rounds); round++)
    for (let parity = 0; parity < 2; parity++)
      for (let y = 0; y < height; y++)
        for (let x = (y + parity) & 1; x < width; x += 2) {
          const at = y * width + x
          if (!wanted[at]) continue
          let [count, red, green, blue] = [own, lacks[at * 3]!, lacks[at * 3 + 1]!, lacks[at * 3 + 2]!]
          const add = (place: number) => {
            if (wanted[place]) {
              red += light[place * 3]!
              green += light[place * 3 + 1]!
              blue += light[place * 3 + 2]!
              count++
            } else if (known[place]) count++
          }
          if (x) add(at - 1)
          if (x + 1 < width) add(at + 1)
          if (y) add(at - width)
          if (y + 1 < height) add(at + width)
          light[at * 3]! += haste * (red / count - light[at * 3]!)
          light[at * 3 + 1]! += haste * (green / count - light[at * 3 + 1]!)
          light[at * 3 + 2]! += haste * (blue / count - light[at * 3 + 2]!)
        }
  return light
}

function smaller({ width, height, lacks, known, wanted }: Field): Field {
  const [across, down] = [width >> 1, height >> 1]
  const small = {
    width: across,
    height: down,
    lacks: new Float32Array(across * down * 3),
    known: new Uint8Array(across * down),
    wanted: new Uint8Array(across * down),
  }
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      const near = Math.min(down - 1, y >> 1) * across + Math.min(across - 1, x >> 1)
      if (wanted[at]) small.wanted[near] = 1
      if (known[at]) small.known[near] = 1
      // A step in light stays as high, and is met half as often.
      for (let c = 0; c < 3; c++) small.lacks[near * 3 + c]! += lacks[at * 3 + c]! / 2
    }
  for (let at = 0; at < small.known.length; at++) if (small.wanted[at]) small.known[at] = 0
  return small
}
