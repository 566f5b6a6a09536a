import { cleaned, sharpened as steady } from '@server/generator/models/photos'
import { tones, untoned } from '@server/generator/pixels/colour'
import {
  fromPixels,
  mapPlanes,
  type Picture,
  planesOf,
  resized,
  toPixels,
  type Values,
} from '@server/generator/pixels/picture'
import { blurred, guided, luminanceOf, stretchedValues } from '@server/generator/pixels/values'
import { withMissingLight } from '@server/generator/repair/betterLight'
import { twiceAsLarge } from '@server/generator/repair/clearer'
import { inToneOf, isGrey } from '@server/generator/repair/colourise'
import { focused, softnessOf } from '@server/generator/repair/focus'
import { reduced } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** Up to this size photos are looked at closely. Larger ones show enough as they are, and would take minutes. */
const mostClose = 1_500_000
/** A shaken photo shows no more than this. */
const mostShaken = 700_000
/** Of noise this much hides what a photo shows. */
const noisy = 0.0055
/** Noise is taken from so many pixels; a larger photo gets what changed there. */
const mostClean = 1_100_000
/** A noisy photo shows no more than this. */
const mostNoisy = 500_000
/** So many rows of a photo are worked on at once: as planes a large one would take gigabytes. */
const stripRows = 256

/** Clearer, sharper and in better light; small photos also grow up to `factor` times. Nothing is invented. */
export async function enhanced(photo: Pixels, factor = 1, watch?: Watch): Promise<Pixels> {
  // Light shows the noise that the dark hid.
  const lit = await withMissingLight(photo)
  watch?.signal?.throwIfAborted()
  const isSmall = sizeOf(photo) <= mostClose
  const clean = await withoutNoise(lit, isSmall && factor > 1, watch)
  const softness = softnessOf(fromPixels(withMost(clean, mostClose)))
  const sharp = isSmall && softness.spread ? toPixels(focused(fromPixels(clean), softness.spread)) : clean
  // What is noisy tells nothing more from close by.
  const isClose = (isSmall && (clean === lit || factor > 1)) || softness.isShaken
  if (!isClose) {
    // What was taken away on a smaller copy has left the finest grain of a large photo.
    const isGrainy = clean !== lit && sizeOf(photo) > mostClean
    return inStrips(sharp, 1, (strip) => sharpened(isGrainy ? denoised(strip, 3) : strip, 1, isGrainy ? 0.3 : 0.45))
  }
  const seen = await seenClosely(sharp, softness.isShaken, photo, isSmall ? factor : 1, watch)
  const close = await inOwnColours(lit, softness.isShaken ? seen : await withOwnGrain(sharp, seen))
  const scale = close.width / photo.width
  return inStrips(close, scale, (strip) => sharpened(strip, scale, 0.3))
}

/** The close look leaves skin and hair as smooth as if they were painted: a part of what the photo shows goes over it. */
async function withOwnGrain(photo: Pixels, { width, height, data }: Pixels): Promise<Pixels> {
  const own = toPixels(await resized(fromPixels(photo), width, height)).data
  return { width, height, data: data.map((value, at) => mix(value, own[at]!, ownGrain)) }
}
const ownGrain = 0.35

/** The close look finds colours in every photo; one that has none stays without. */
async function inOwnColours(photo: Pixels, close: Pixels): Promise<Pixels> {
  const picture = fromPixels(photo)
  return isGrey(picture)
    ? toPixels(inToneOf(await resized(picture, close.width, close.height), fromPixels(close)))
    : close
}

/**
 * Photos taken in the dark lose their noise; all others come back as they are. One that grows later may come back smaller,
 * in the size that its noise has left something to see in.
 */
async function withoutNoise(photo: Pixels, grows: boolean, watch?: Watch): Promise<Pixels> {
  const small = fromPixels(withMost(photo, mostClean))
  if (noiseOf(luminanceOf(small), small.width, small.height, 0.05, [0.12, 0.9]) < noisy) return photo
  if (grows) return toPixels(await cleaned(fromPixels(withMost(photo, mostNoisy)), watch))
  const clean = await cleaned(small, watch)
  if (small.width === photo.width) return toPixels(clean)
  const { width, height, data } = photo
  const result = data.slice()
  for (const [channel, plane] of planesOf(clean).entries()) {
    const before = planesOf(small)[channel]!
    const change = stretchedValues(
      plane.map((value, at) => value - before[at]!),
      small.width,
      small.height,
      width,
      height,
    )
    for (let at = 0; at < change.length; at++) result[at * 4 + channel] = data[at * 4 + channel]! + change[at]! * 255
  }
  return { width, height, data: result }
}

/** The same in the photo's own size. */
export const clearer = async (picture: Picture, watch?: Watch): Promise<Picture> =>
  fromPixels(await enhanced(toPixels(picture), 1, watch))

const sizeOf = ({ width, height }: Pixels): number => width * height

const withMost = (photo: Pixels, pixels: number): Pixels =>
  reduced(photo, Math.max(photo.width, photo.height) * Math.sqrt(pixels / sizeOf(photo)))

/** Each look makes the photo twice as large; it comes back in `factor` times its `own` size, or the largest that there is. */
async function seenClosely(
  photo: Pixels,
  isShaken: boolean,
  own: Pick<Pixels, 'width' | 'height'>,
  factor: number,
  watch: Watch = {},
): Promise<Pixels> {
  const { signal, onProgress } = watch
  const looks = factor > 2 && own.width * own.height * 4 <= mostClose ? 2 : 1
  // Taking away the shake is as much work as the first look; the second one has four times as much to see.
  const works = [isShaken ? 1 : 0, 1, looks === 2 ? 4 : 0]
  const after = (index: number) => sumOf(works.slice(0, index)) / sumOf(works)
  const during = (index: number): Watch => ({
    signal,
    onProgress: (share) => onProgress?.(mix(after(index), after(index + 1), share)),
  })
  let clear = isShaken ? toPixels(await steady(fromPixels(withMost(photo, mostShaken)), during(0))) : photo
  for (let look = 1; look <= looks; look++) clear = await twiceAsLarge(clear, during(look))
  const scale = Math.min(factor, 2 ** looks)
  const [width, height] = [own.width, own.height].map((side) => Math.round(side * scale)) as [number, number]
  return clear.width === width ? clear : toPixels(await resized(fromPixels(clear), width, height))
}

/** `scale` is that of what `work` looks at. */
function inStrips(photo: Pixels, scale: number, work: (strip: Picture) => Picture): Pixels {
  const { width, height, data } = photo
  const result = new Uint8ClampedArray(data.length)
  const row = width * 4
  // Blurs look at every eighth row at least, and have to find the same ones in each strip.
  const beside = Math.ceil((30 * scale) / 8) * 8
  for (let top = 0; top < height; top += stripRows) {
    const bottom = Math.min(height, top + stripRows)
    const [from, until] = [Math.max(0, top - beside), Math.min(height, bottom + beside)]
    const strip = fromPixels({ width, height: until - from, data: data.subarray(from * row, until * row) })
    const done = toPixels(work(strip)).data
    result.set(done.subarray((top - from) * row, (bottom - from) * row), top * row)
  }
  return { width, height, data: result }
}

/**
 * A small picture several times as large. What compression left behind would grow into squares and worms, so it is
 * smoothed away first, and edges get back only a part of their sharpness.
 */
export async function enlargedPortrait(picture: Picture, factor: number): Promise<Picture> {
  const { width, height } = picture
  const [light, warm, rose] = tones(picture)
  const share = clamp((factor - 1) / 2.5)
  const even = guided(light, light, width, height, 2, 0.045)
  const kept = light.map((value, at) => value + (even[at]! - value) * 0.85 * share)
  const calm = (plane: Values) => guided(plane, light, width, height, 4, 0.03)
  const clean = { ...picture, ...untoned(kept, calm(warm), calm(rose)) }
  const large = await resized(clean, Math.round(width * factor), Math.round(height * factor))
  return sharpened(large, factor, 0.42)
}

/** Judges the noise first: a clean picture keeps all of its texture. */
export function denoised(picture: Picture, strength: number): Picture {
  const { width, height } = picture
  const [light, warm, rose] = tones(picture)
  const noise = noiseOf(light, width, height) * strength
  if (noise < 0.002) return picture
  const fine = guided(light, light, width, height, 2, Math.min(0.12, noise * 1.5))
  const wide = guided(fine, fine, width, height, 5, Math.min(0.1, noise))
  const kept = new Float32Array(light.length)
  for (let at = 0; at < kept.length; at++) kept[at] = (fine[at]! * 0.45 + wide[at]! * 0.55) * 0.7 + light[at]! * 0.3
  // Colour noise is coarser and less missed than brightness: it may go further.
  const calm = (plane: Values) => guided(plane, light, width, height, 6, 0.035)
  return { ...picture, ...untoned(kept, calm(warm), calm(rose)) }
}

/**
 * The spread of the finest differences in the evenest parts, which only noise can explain. `between` leaves out what is too
 * dark or too bright to have any.
 */
export function noiseOf(
  light: Values,
  width: number,
  height: number,
  evenest = 0.25,
  between: readonly [number, number] = [0, 1],
): number {
  const found: number[] = []
  const step = Math.max(8, Math.floor(Math.sqrt((width * height) / 4000)))
  for (let y = 1; y < height - 9; y += step) {
    for (let x = 1; x < width - 9; x += step) {
      const middle = light[(y + 4) * width + x + 4]!
      if (middle < between[0] || middle > between[1]) continue
      let sum = 0
      for (let row = 0; row < 8; row++) {
        for (let column = 0; column < 8; column++) {
          const at = (y + row) * width + x + column
          sum += Math.abs(
            4 * light[at]! -
              2 * (light[at - 1]! + light[at + 1]! + light[at - width]! + light[at + width]!) +
              light[at - width - 1]! +
              light[at - width + 1]! +
              light[at + width - 1]! +
              light[at + width + 1]!,
          )
        }
      }
      found.push(sum / 64)
    }
  }
  found.sort((one, other) => one - other)
  return ((found[Math.floor(found.length * evenest)] ?? 0) / 6) * 1.25
}

/** Edges get steeper instead of brighter: no pixel leaves the range of its neighbours, so there are no halos. */
export function sharpened(picture: Picture, scale: number, strength = 1): Picture {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const fine = blurred(light, width, height, 0.75 * scale)
  const middle = blurred(light, width, height, 1.9 * scale)
  const wide = blurred(light, width, height, 9 * scale)
  const reach = Math.max(1, Math.round(scale))
  const gain = new Float32Array(light.length)
  for (let y = 0; y < height; y++) {
    const row = y * width
    const above = Math.max(0, y - reach) * width
    const below = Math.min(height - 1, y + reach) * width
    for (let x = 0; x < width; x++) {
      const at = row + x
      const left = x < reach ? 0 : x - reach
      const right = Math.min(width - 1, x + reach)
      const [a, b, c, d] = [light[above + left]!, light[above + x]!, light[above + right]!, light[row + left]!]
      const [e, f, g, h] = [light[row + right]!, light[below + left]!, light[below + x]!, light[below + right]!]
      const low = Math.min(a, b, c, d, e, f, g, h, light[at]!)
      const high = Math.max(a, b, c, d, e, f, g, h, light[at]!)
      const edge = smoothStep(high - low, 0.006, 0.03)
      const wanted =
        light[at]! +
        ((light[at]! - fine[at]!) * 1.7 + (fine[at]! - middle[at]!) * 0.85) * edge +
        (light[at]! - wide[at]!) * 0.07
      const room = (high - low) * 0.12 + 0.004
      gain[at] = (clamp(wanted, low - room, high + room) - light[at]!) * strength
    }
  }
  return mapPlanes(picture, (plane) => {
    const result = new Float32Array(plane.length)
    for (let at = 0; at < result.length; at++) result[at] = clamp(plane[at]! + gain[at]!)
    return result
  })
}
