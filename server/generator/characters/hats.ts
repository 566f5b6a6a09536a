import { hexOf } from '@server/generator/characters/colours'
import { skull } from '@server/generator/characters/skull'
import { solid } from '@server/generator/characters/surfaces'
import { medianOf } from '@server/generator/faces/study'
import { brightness, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { blend, type Light } from '@server/generator/render/colour'
import { type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { plus, times, type Vec } from '@server/generator/render/vector'
import { clamp, smoothStep } from '@/platform/numbers'

/** A hat with a brim; lengths in the head's centimetres. */
interface HatForm {
  /** From the middle to the side of the brim. */
  wide: number
  /** Where it lies on the forehead. */
  low: number
  /** How far it is pushed back, in radians. */
  back: number
  /** Height of the crown. */
  tall: number
  /** A dent along the crown, as in felt and straw hats for town; others are round. */
  isDented: boolean
}

export interface OwnHat extends HatForm {
  colour: string
  band: string
}

const step = 0.25
/** The mean of some numbers, or nothing. */
const meanOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / (values.length || 1)

/**
 * Reads a hat off a head that is seen from the front and upright: null where it has no brim, as caps and woolly hats.
 * `colourAt` is null beside the hat.
 */
export function brimmedHat(colourAt: (x: number, y: number) => Colour | null, skinColour: Colour): OwnHat | null {
  const columns: { x: number; top: number; low: number }[] = []
  for (let x = -18; x <= 18; x += step) {
    let [top, low] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
    for (let y = -3; y <= 22; y += step) {
      if (!colourAt(x, y)) continue
      top = Math.max(top, y)
      low = Math.min(low, y)
    }
    if (top - low > 0.6) columns.push({ x, top, low })
  }
  const ahead = columns.filter(({ x }) => Math.abs(x) < 3)
  if (ahead.length < 8) return null
  const [left, right] = [-columns[0]!.x, columns.at(-1)!.x]
  // The photo can cut off one side, or the head hide it.
  const wide = Math.max((left + right) / 2, Math.max(left, right) * 0.85)
  const top = Math.max(...columns.filter(({ x }) => Math.abs(x) < 6).map((column) => column.top))
  const low = meanOf(ahead.map((column) => column.low))
  const crown = columns.filter((column) => column.top > top - 3.5)
  const narrow = (crown.at(-1)!.x - crown[0]!.x) / 2
  if (wide < 10 || (wide < 11.2 && wide < narrow * 1.2)) return null
  // The thick edge of a woolly hat stands out as well, and ends high above a brim's.
  const edges = columns.filter(({ x }) => Math.abs(x) > wide * 0.85)
  if (wide < 12 && meanOf(edges.map((one) => one.top - one.low)) > 4) return null
  // Seen from below, a brim is an oval: the thicker, the further the hat is pushed back.
  const thick = meanOf(
    columns.filter(({ x }) => Math.abs(Math.abs(x) / wide - 0.82) < 0.06).map((one) => one.top - one.low),
  )
  const back = low < 6 ? 0 : Math.asin(clamp((thick - 1.5) / (1.14 * wide), 0, 0.3))
  const colours = (from: number, to: number): Colour[] => {
    const found: Colour[] = []
    for (let y = from; y < to; y += step)
      for (let x = -5; x <= 5; x += step) {
        const seen = colourAt(x, y)
        if (seen) found.push(seen)
      }
    return found
  }
  const half = low + (top - low) * 0.5
  const main = medianOf(colours(half, top))
  const away = (colour: Colour) => Math.hypot(...colour.map((value, channel) => value - main[channel]!))
  const band: Colour[] = []
  for (let y = low + 0.5; y < half + 1; y += step) {
    const row = colours(y, y + step / 2)
    const colour = row.length > 12 ? medianOf(row) : main
    if (away(colour) > 0.24) band.push(colour)
  }
  const colour = byDay(main, skinColour)
  const usual = brightness(colour) < 0.3 ? mixed(colour, [0.62, 0.58, 0.56], 0.4) : scaled(colour, 0.55)
  return {
    ...{ wide: clamp(wide * 0.94, 11.5, 14.5), low: clamp(low, 6.8, 9.6), back, tall: clamp(top - low - 1, 7.5, 10) },
    isDented: wide < 13,
    colour: hexOf(colour),
    band: hexOf(band.length > 3 && back < 0.3 ? byDay(medianOf(band), skinColour) : usual),
  }
}

/** Hats lie in the shade or against the sky: white straw looks blue there, and black felt has no form. */
function byDay(seen: Colour, skinColour: Colour): Colour {
  const lit = scaled(seen, clamp(0.62 / Math.max(0.05, brightness(skinColour)), 1, 1.4))
  const [most, least] = [Math.max(...lit), Math.min(...lit)]
  const light = brightness(lit)
  const plain = mixed(
    lit,
    [light * 1.03, light, light * 0.95],
    0.75 * smoothStep((most - least) / (most + 0.05), 0.45, 0.3),
  )
  return mixed(plain, [0.2, 0.19, 0.2], smoothStep(light, 0.2, 0.05))
}

/** Crown, band and brim on the drawn head. */
export function hatMeshes({ wide, low, back, tall, isDented }: HatForm, colour: Light, band: Light): Mesh[] {
  const up: Vec = [0, Math.cos(back), -Math.sin(back)]
  const ahead: Vec = [0, Math.sin(back), Math.cos(back)]
  const high = clamp((low - skull.centre[1]) * up[1] + 9 * up[2], -2, 5)
  const round = Math.sqrt(1 - (high / 9.2) ** 2)
  const [side, deep] = [skull.radii[0] * round + 0.9, skull.radii[2] * round + 0.9]
  const at = (right: number, front: number, above: number): Vec =>
    plus(plus(skull.centre, [right, 0, 0]), plus(times(ahead, front), times(up, high + above)))
  const felt = solid(colour, 0.02, 6)
  const light = 0.3 * colour[0] + 0.6 * colour[1] + 0.1 * colour[2]
  // Without a lighter rim a dark brim is one with the hair below it.
  const rim = solid(light < 0.2 ? blend(colour, [0.6, 0.56, 0.54], 0.3) : times(colour, 0.72), 0.2, 16)
  const wall = (from: number, to: number, more: number, surface: Surface) =>
    sheet(
      96,
      40,
      (u, v) => {
        const turn = u * 2 * Math.PI
        const tilt = (from + (to - from) * v) * (Math.PI / 2)
        const [out, rise] = [Math.cos(tilt) ** (isDented ? 0.42 : 0.62), Math.sin(tilt) ** 0.9]
        const front = Math.cos(turn)
        const pinched = isDented ? 1 - 0.2 * smoothStep(front, 0, 0.9) * smoothStep(rise, 0.3, 0.9) : 1
        const right = Math.sin(turn) * out * (side * (1 - 0.1 * rise) * pinched + more)
        const dent = isDented ? 1.9 * Math.exp(-((right / 2.4) ** 2)) * smoothStep(rise, 0.8, 1) : 0
        return at(right, front * out * (deep * (1 - 0.1 * rise) + more), tall * rise - dent)
      },
      surface,
      true,
    )
  const brim = (turn: number, share: number, above: number): Vec => {
    const [x, z] = [Math.sin(turn), Math.cos(turn)]
    const reach = share * (wide - side)
    // Small brims turn up at the sides, wide ones hang.
    const bend = isDented ? 1.5 * x * x - 0.5 * z : -1.1 * x * x
    return at(x * (side + reach), z * (deep + reach * 0.85), above + bend * share * share)
  }
  const flat = (above: number, surface: Surface, down: boolean) =>
    sheet(96, 10, (u, v) => brim((down ? -u : u) * 2 * Math.PI, v, above), surface, true)
  const edge = Array.from({ length: 97 }, (_, index) => brim((index / 96) * 2 * Math.PI, 1, 0))
  return [
    wall(0, 1, 0, felt),
    wall(0, 0.2, 0.25, solid(band, 0.12, 16)),
    flat(0.25, felt, false),
    flat(-0.25, solid(times(colour, 0.8), 0.03, 12), true),
    tube(edge, () => 0.36, rim, 10, true),
  ]
}
