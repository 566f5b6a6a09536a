import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, clamp, luminanceOf } from '@server/generator/pixels/values'
import { denoised, noiseOf, sharpened } from '@server/generator/repair/enhance'
import { filledIn } from '@server/generator/repair/inpaint'

/** An old print as it once was: scratches and dust closed, the yellow cast and the grey veil gone, noise calmed. */
export async function restored(picture: Picture, seed: number): Promise<Picture> {
  const clean = await unscratched(picture, seed)
  return sharpened(levelled(denoised(clean, 2.4)), 1)
}

/** Dust and scratches are thin and much brighter or darker than everything around them. */
async function unscratched(picture: Picture, seed: number): Promise<Picture> {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const unit = Math.max(1, Math.max(width, height) / 1000)
  const noise = noiseOf(light, width, height)
  const step = Math.max(2, Math.round(2.4 * unit))
  const marks = new Float32Array(light.length)
  let count = 0
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const read = (dx: number, dy: number) =>
        light[Math.min(height - 1, Math.max(0, y + dy)) * width + Math.min(width - 1, Math.max(0, x + dx))]!
      const [left, right, up, down] = [read(-step, 0), read(step, 0), read(0, -step), read(0, step)]
      // A scratch differs from both of its sides alike; an edge of the picture itself differs from one.
      const bright = Math.max(light[at]! - Math.max(left, right), light[at]! - Math.max(up, down))
      const dark = Math.max(Math.min(left, right) - light[at]!, Math.min(up, down) - light[at]!)
      if (bright > 0.1 + noise * 2.6 || dark > 0.2 + noise * 3.2) {
        marks[at] = 1
        count++
      }
    }
  }
  if (!count || count > light.length * 0.06) return picture
  const wide = blurred(marks, width, height, 0.9 * unit).map((value) => (value > 0.12 ? 1 : 0))
  return quickFill(picture, wide) ?? filledIn(picture, wide, seed)
}

/** Thin marks close from their edges inwards; wider damage needs the search for matching pieces. */
function quickFill(picture: Picture, mask: Values): Picture | null {
  const { width, height } = picture
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const planes = planesOf(result)
  let open: number[] = []
  for (let at = 0; at < mask.length; at++) if (mask[at]) open.push(at)
  const closed = mask.slice()
  for (let round = 0; round < 14 && open.length; round++) {
    const next: number[] = []
    const done: [number, number, number, number][] = []
    for (const at of open) {
      const [x, y] = [at % width, Math.floor(at / width)]
      let [count, r, g, b] = [0, 0, 0, 0]
      for (let dy = -1; dy <= 1; dy++) {
        for (let dx = -1; dx <= 1; dx++) {
          const [column, row] = [x + dx, y + dy]
          if (column < 0 || row < 0 || column >= width || row >= height || closed[row * width + column]) continue
          const from = row * width + column
          count++
          r += planes[0]![from]!
          g += planes[1]![from]!
          b += planes[2]![from]!
        }
      }
      if (count > 1) done.push([at, r / count, g / count, b / count])
      else next.push(at)
    }
    for (const [at, r, g, b] of done) {
      planes[0]![at] = r
      planes[1]![at] = g
      planes[2]![at] = b
      closed[at] = 0
    }
    open = next
  }
  return open.length ? null : result
}

/** Each colour reaches from dark to bright again, which also takes the cast of old paper away. */
export function levelled(picture: Picture, strength = 0.85): Picture {
  const ends = planesOf(picture).map((plane) => endsOf(plane))
  const mean = {
    low: (ends[0]!.low + ends[1]!.low + ends[2]!.low) / 3,
    high: (ends[0]!.high + ends[1]!.high + ends[2]!.high) / 3,
  }
  let index = 0
  return mapPlanes(picture, (plane) => {
    const { low, high } = ends[index++]!
    const [from, to] = [low * 0.75 + mean.low * 0.25, high * 0.75 + mean.high * 0.25]
    const span = Math.max(0.25, to - from)
    return plane.map((value) => clamp(value + ((value - from) / span - value) * strength))
  })
}

function endsOf(plane: Values): { low: number; high: number } {
  const counts = new Uint32Array(256)
  for (let at = 0; at < plane.length; at++) counts[Math.min(255, Math.max(0, Math.round(plane[at]! * 255)))]!++
  const find = (share: number) => {
    let sum = 0
    for (let level = 0; level < 256; level++) {
      sum += counts[level]!
      if (sum >= plane.length * share) return level / 255
    }
    return 1
  }
  return { low: find(0.006), high: find(0.992) }
}
