import { type Probe, probeOf } from '@server/generator/models/photos'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { sumOf } from '@/platform/numbers'

/** A picture taken apart, on the tap model's coarse grid. */
export interface Apart {
  width: number
  height: number
  /** The largest first: smaller ones lie on top of them. */
  things: Values[]
}

/** Taps lie this far apart, as a share of the longer side. */
const step = 1 / 11
const most = 70

/** Taps everywhere until each place belongs to something. */
export async function thingsApart(picture: Picture): Promise<Apart> {
  const probe = await probeOf(picture)
  const { width, height } = probe
  const covered = new Float32Array(width * height)
  const things: { mask: Values; size: number }[] = []
  for (const tap of tapsOn(width, height)) {
    if (things.length === most) break
    if (covered[tap]! > 0.5) continue
    const mask = await thingUnder(probe, tap, picture)
    if (!mask) continue
    for (let at = 0; at < covered.length; at++) covered[at] = Math.max(covered[at]!, mask[at]!)
    things.push({ mask, size: sumOf(mask) })
  }
  return { width, height, things: things.sort((one, other) => other.size - one.size).map(({ mask }) => mask) }
}

/** From the middle outwards, as people look. */
function tapsOn(width: number, height: number): number[] {
  const gap = Math.max(4, Math.round(Math.max(width, height) * step))
  const taps: number[] = []
  for (let y = gap >> 1; y < height; y += gap) for (let x = gap >> 1; x < width; x += gap) taps.push(y * width + x)
  const away = (at: number) => Math.hypot((at % width) - width / 2, Math.floor(at / width) - height / 2)
  return taps.sort((one, other) => away(one) - away(other))
}

async function thingUnder({ width, height, ask }: Probe, tap: number, picture: Picture): Promise<Values | null> {
  const x = ((tap % width) / width) * picture.width
  const y = (Math.floor(tap / width) / height) * picture.height
  for (const values of await ask([{ x, y, inside: true }])) {
    if (values[tap]! <= 0) continue
    const thing = blurred(values, width, height, 0.8).map((value) => 1 / (1 + Math.exp(-2 * value)))
    const share = sumOf(thing) / thing.length
    if (share > 0.0008 && share < 0.75) return thing
  }
  return null
}
