import { blurAt } from '@server/generator/nails/focus'
import type { Polish } from '@server/generator/nails/polish'
import { type Nail, placeOn, rimsOf } from '@server/generator/nails/shape'
import { bedOf, linear, roundOf, surfaceOf } from '@server/generator/nails/surface'
import { type Picture, planesOf } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

interface Light {
  lit: number
  skin: readonly number[]
  /** How bright the red of old polish is on most nails: the others are in the shade. */
  old: number
}

/** A part of the photo with one nail, in light instead of tones. */
interface Part {
  width: number
  height: number
  colours: Float32Array[]
  /** How many pixels inside the nail each one lies. */
  rims: Float32Array
  /** So many pixels from its edge nothing lies beside the nail any more. */
  band: number
}

/** What was on the nail before. */
interface Old {
  tone: readonly number[]
  amountIn: (colour: readonly number[]) => number
}

const middleOf = (values: number[]): number => values.sort((one, other) => one - other)[values.length >> 1] ?? 0

/**
 * Red polish gives each pixel red light without green or blue; skin, shine and what lies behind give all three in a fixed
 * ratio. So each pixel tells how much of it is old polish, and just that much is exchanged: light, shine, blur and whatever
 * hides a part of the nail stay as they are.
 */
export async function recoat(from: Picture, to: Picture, nail: Nail, polish: Polish, light: Light, index: number) {
  const { wide, long } = nail
  const reach = Math.max(long, wide) * 2.2 + 4
  const [left, top] = [Math.max(0, Math.floor(nail.x - reach)), Math.max(0, Math.floor(nail.y - reach))]
  const width = Math.min(from.width, Math.ceil(nail.x + reach)) - left
  const height = Math.min(from.height, Math.ceil(nail.y + reach)) - top
  const placeAt = (here: number) => (top + Math.floor(here / width)) * from.width + left + (here % width)
  const rims = rimsOf(nail, { left, top, width, height })
  const colours = planesOf(from).map((plane) => rims.map((_, here) => linear(plane[placeAt(here)]!)))
  const part = { width, height, colours, rims, band: Math.max(1.6, wide * 0.17) }
  const old = oldOn(part, Math.max(3, wide * 0.3))
  const { shares, amounts, usual, outside } = coverOf(part, old)

  const page = Math.min(light.lit, paperIn(part, light.skin))
  // Deep red gets dark faster than the light on it.
  const lit = page * clamp(old.tone[0]! / light.old, 0.3, 1.5) ** 0.7
  const surface = await surfaceOf(polish, nail, index, 0.3)
  const bed = bedOf(light.skin, page)
  const tints = colours.map((plane) => new Float32Array(plane.length))
  for (const here of rims.keys()) {
    const [x, y] = [here % width, Math.floor(here / width)]
    const [u, v] = placeOn(nail, left + x + 0.5, top + y + 0.5)
    const { base, shine } = surface(u, v, x, y, bed)
    const form = roundOf(u)
    for (const [channel, plane] of tints.entries()) plane[here] = base[channel]! * form + shine
  }
  // Patterns are as sharp as the photo is there.
  const blur = blurAt(from, rims, { left, top, width, height }, wide)
  const laid = tints.map((plane) => blurred(plane, width, height, blur))
  for (const [here, share] of shares.entries()) {
    const near = smoothStep(rims[here]!, -2.2 * part.band, -part.band)
    if (!near) continue
    const amount = amounts[here]!
    const bare = colours.map((plane, channel) => Math.max(0, plane[here]! - share * amount * old.tone[channel]!))
    // Photos are stored with coarser colours than light: some red has run out over the edge.
    const over = old.amountIn(bare) - old.amountIn(outside.map((plane) => plane[here]!))
    const run = near * clamp(over, 0, Math.max(0, bare[0]! - bare[1]!))
    const rest = bare.map((value, channel) => value + run * (channel ? 0.25 : -0.75))
    const mirrored = polish.finish === 'matte' ? 0.7 * share * Math.min(...rest) : 0
    // Dark polish shows every shade of the light; most others are calmer.
    const shade = share * lit * smoothStep(amount, 0, 0.35) * (0.5 + 0.5 * usual[here]!)
    for (const [channel, plane] of planesOf(to).entries()) {
      const coat = shade * laid[channel]![here]!
      // What is white already hardly gets brighter by a shine.
      plane[placeAt(here)] = clamp((rest[channel]! - mirrored) * (1 - 0.6 * clamp(coat)) + coat) ** (1 / 2.2)
    }
  }
}

/** How bright white paper is beside the nail: as the brightest that lies there, or else by far brighter than the skin. */
function paperIn({ colours, rims, band }: Part, skin: readonly number[]): number {
  const brightness = ([red, green, blue]: readonly number[]) => 0.25 * red! + 0.65 * green! + 0.1 * blue!
  const beside = Array.from(rims.keys())
    .filter((here) => rims[here]! < -band)
    .map((here) => brightness(colours.map((plane) => plane[here]!)))
    .sort((one, other) => one - other)
  return Math.max(beside[Math.floor(beside.length * 0.93)] ?? 0, 2.6 * brightness(skin))
}

function oldOn({ colours, rims }: Part, gap: number): Old {
  const [red, green, blue] = colours as [Float32Array, Float32Array, Float32Array]
  const most = rims.reduce((one, other) => Math.max(one, other), 0)
  // On skin the step from red to green goes along with the one from green to blue.
  let [both, square] = [0, 1e-5]
  for (const [here, rim] of rims.entries()) {
    if (rim > -gap || rim < -gap * 3 || red[here]! < green[here]! * 1.15 || green[here]! < blue[here]!) continue
    both += (red[here]! - green[here]!) * (green[here]! - blue[here]!)
    square += (green[here]! - blue[here]!) ** 2
  }
  const ratio = clamp(both / square, 1, 4)
  return {
    tone: colours.map((plane) => middleOf([...plane].filter((_, here) => rims[here]! > most * 0.4))),
    amountIn: ([r, g, b]) => r! - g! - ratio * (g! - b!),
  }
}

/**
 * How much of each pixel the nail covers, and how much old polish is there. At the edge a pixel lies somewhere between the
 * colours inside and outside, and the polish is lit as further in.
 */
function coverOf({ width, height, colours, rims, band }: Part, { tone, amountIn }: Old) {
  const all = Math.max(0.004, amountIn(tone))
  const most = rims.reduce((one, other) => Math.max(one, other), 0)
  const seen = rims.map((_, here) => clamp(amountIn(colours.map((plane) => plane[here]!)) / all, 0, 1.6))
  const around = (values: Float32Array, weights: Float32Array) => {
    const weighted = values.map((value, here) => value * weights[here]!)
    const whole = blurred(weights, width, height, band)
    return blurred(weighted, width, height, band).map((sum, here) => sum / whole[here]!)
  }
  const within = rims.map((rim) => (rim > Math.min(band, most * 0.5) ? 1 : 1e-4))
  const beside = rims.map((rim, here) => (rim < -band && seen[here]! < 0.4 ? 1 : 1e-4))
  const signs = [...colours, seen.map((amount) => amount * Math.hypot(...tone) * 1.5)]
  const inside = signs.map((plane) => around(plane, within))
  const outside = signs.map((plane) => around(plane, beside))
  const usual = around(seen, within)
  const deep = rims.map((rim) => smoothStep(rim, 0.3 * band, 1.2 * band))
  const shares = rims.map((rim, here) => {
    let [along, far] = [0, 1e-5]
    for (const [index, plane] of signs.entries()) {
      const way = inside[index]![here]! - outside[index]![here]!
      along += (plane[here]! - outside[index]![here]!) * way
      far += way * way
    }
    // What lies over the nail, or beside it, may be as dark as polish, but it is not red.
    const isRed = smoothStep(seen[here]!, 0.04, 0.2)
    const share = clamp((along / far - 0.08) / 0.84) * smoothStep(rim, -1.6 * band, -0.6 * band) * isRed
    return mix(share, 1, deep[here]!)
  })
  return {
    shares: blurred(alongEdge(shares, rims, width, band), width, height, 0.6),
    amounts: seen.map((amount, here) => mix(usual[here]!, amount, deep[here]!)),
    usual,
    outside,
  }
}

/** Photos keep colours in coarse blocks, which give the edge teeth: it is as even as its neighbours on the same line. */
function alongEdge(shares: Float32Array, rims: Float32Array, width: number, band: number): Float32Array {
  const reach = Math.round(clamp(band * 2, 3, 6))
  const steps = Array.from({ length: 2 * reach + 1 }, (_, index) => index - reach)
  return shares.map((share, here) => {
    const rim = rims[here]!
    if (Math.abs(rim) > 1.6 * band) return share
    let [sum, all] = [0, 0]
    for (const down of steps)
      for (const right of steps) {
        const at = here + down * width + right
        const alike = 1 - Math.abs((rims[at] ?? Number.POSITIVE_INFINITY) - rim)
        if (alike <= 0) continue
        sum += alike * shares[at]!
        all += alike
      }
    return sum / all
  })
}
