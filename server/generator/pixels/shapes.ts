/*
 * Draws masks as one number per pixel, row after row: 1 is inside, 0 outside, with fractions along
 * the edges. `filled` finds the box around an outline, lets `inside` measure coverage in that box
 * alone, blurs it and copies it into a mask of full size. `grown` changes an outline beforehand,
 * and `spot` computes its round shape directly from a formula.
 */
import type { Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'

/** The inside of an outline as a mask, with an edge as soft as `feather` pixels. */
export function filled(width: number, height: number, outline: Point[], feather = 1): Values {
  const mask = new Float32Array(width * height)
  // Only a part of the picture has anything of it: a lid is small.
  const reach = Math.ceil(feather * 4) + 1
  const [across, down] = [outline.map(({ x }) => x), outline.map(({ y }) => y)]
  // The margin gives the blur room to fade out: a feather of 1 adds 5 pixels on each side, cut off
  // at the picture's border.
  const left = Math.max(0, Math.floor(Math.min(...across)) - reach)
  const top = Math.max(0, Math.floor(Math.min(...down)) - reach)
  const w = Math.min(width, Math.ceil(Math.max(...across)) + reach) - left
  const h = Math.min(height, Math.ceil(Math.max(...down)) + reach) - top
  // Put as a negation so that NaN ends here too, like an empty outline or one outside the picture.
  if (!(w > 0 && h > 0)) return mask
  const sharp = inside(
    w,
    h,
    outline.map(({ x, y }) => ({ x: x - left, y: y - top })),
  )
  const part = feather > 0.6 ? blurred(sharp, w, h, feather) : sharp
  for (let row = 0; row < h; row++) mask.set(part.subarray(row * w, row * w + w), (top + row) * width + left)
  return mask
}

function inside(width: number, height: number, outline: Point[]): Values {
  const mask = new Float32Array(width * height)
  const rows = 3 // readings per pixel row, so that slanted edges come out even
  for (let line = 0; line < height * rows; line++) {
    const y = (line + 0.5) / rows
    const cuts: number[] = []
    for (let index = 0; index < outline.length; index++) {
      const [one, other] = [outline[index]!, outline[(index + 1) % outline.length]!]
      // An end exactly on the line counts for one side only, so a shared corner is cut once and
      // level edges never divide by 0.
      if (one.y <= y === other.y <= y) continue
      cuts.push(one.x + ((y - one.y) / (other.y - one.y)) * (other.x - one.x))
    }
    cuts.sort((a, b) => a - b)
    const row = Math.floor(line / rows) * width
    // The shape lies between the first and second cut, the third and fourth, and so on; where an
    // outline overlaps itself twice, a hole appears.
    for (let cut = 0; cut + 1 < cuts.length; cut += 2) {
      const [from, to] = [Math.max(0, cuts[cut]!), Math.min(width, cuts[cut + 1]!)]
      // A span from 2.25 to 4.5 gives pixels 2, 3 and 4 shares of 0.75, 1 and 0.5, each divided by
      // the three lines.
      for (let x = Math.floor(from); x < to; x++)
        mask[row + x]! += Math.min(1, Math.min(x + 1, to) - Math.max(x, from)) / rows
    }
  }
  return mask
}

/** The outline moved away from its middle; below 1 it shrinks. */
export function grown(outline: Point[], by: number): Point[] {
  // The middle is the mean of the corners, not of the area, so closely set points pull it towards
  // them.
  const x = outline.reduce((sum, point) => sum + point.x, 0) / outline.length
  const y = outline.reduce((sum, point) => sum + point.y, 0) / outline.length
  return outline.map((point) => ({ x: x + (point.x - x) * by, y: y + (point.y - y) * by }))
}

/** A soft round spot. */
export function spot(
  width: number,
  height: number,
  centre: Point,
  radiusX: number,
  radiusY: number,
  angle = 0,
): Values {
  const mask = new Float32Array(width * height)
  // At 2.6 radii the value is down to about 0.001, so the cut does not show.
  const reach = Math.max(radiusX, radiusY) * 2.6
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  for (let y = Math.max(0, Math.floor(centre.y - reach)); y < Math.min(height, centre.y + reach); y++) {
    for (let x = Math.max(0, Math.floor(centre.x - reach)); x < Math.min(width, centre.x + reach); x++) {
      const [dx, dy] = [x - centre.x, y - centre.y]
      const [u, v] = [(dx * cos + dy * sin) / radiusX, (dy * cos - dx * sin) / radiusY]
      mask[y * width + x] = Math.exp(-(u * u + v * v))
    }
  }
  return mask
}
