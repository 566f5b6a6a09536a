import { peopleSeen } from '@server/generator/faces/seenPeople'
import { outlinesOf, studied } from '@server/generator/faces/study'
import { cleaned, lightened, sharpened as unshaken } from '@server/generator/models/photos'
import { blended } from '@server/generator/pixels/blend'
import { tones, untoned } from '@server/generator/pixels/colour'
import {
  fromBytes,
  interleaved,
  mapPlanes,
  type Picture,
  planesOf,
  resized,
  type Values,
  within,
} from '@server/generator/pixels/picture'
import { blurred, guided, luminanceOf, product, statisticsOf, stretchedValues } from '@server/generator/pixels/values'
import sharp from 'sharp'
import type { Watch } from '@/platform/errors'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Above this, noise is what people see first. */
const noisy = 0.012
/** Below this, even the hardest edges of a photo are soft. */
const shaken = 0.4

/** More than twice the size shows nothing new, and takes the memory of all. */
export const largestFactor = 2
/** The longer side of the copy in which people are looked for. */
const seenSide = 2000
/** So many rows of a picture are sharpened at once. */
const stripRows = 256

/** Better light and colour for every photo. Noise and shake take a trained model half a minute, so they are looked for first. */
export async function enhanced(picture: Picture, watch?: Watch): Promise<Picture> {
  const better = await bettered(picture, watch)
  const large = await resized(better, picture.width, picture.height)
  return sharpened(large, picture.width / better.width, 0.45)
}

/**
 * The same into a file, `factor` times as large. The large picture is never there as planes, which would take gigabytes:
 * it is sharpened in strips of its bytes.
 */
export async function saveEnlarged(picture: Picture, factor: number, file: string, watch?: Watch): Promise<void> {
  const [width, height] = [Math.round(picture.width * factor), Math.round(picture.height * factor)]
  const better = await bettered(picture, watch)
  const scale = width / better.width
  const { width: from, height: tall, alpha } = better
  const channels = alpha ? 4 : 3
  const bytes = await sharp(interleaved(better, channels), { raw: { width: from, height: tall, channels } })
    .resize(width, height, { fit: 'fill', kernel: 'lanczos3' })
    .raw()
    .toBuffer()
  const result = Buffer.alloc(bytes.length)
  const row = width * channels
  for (const strip of stripsOf(height, scale)) {
    const part = fromBytes(bytes.subarray(strip.from * row, strip.until * row), width, channels)
    const done = interleaved(sharpened(part, scale, 0.45), channels)
    result.set(done.subarray((strip.top - strip.from) * row, (strip.bottom - strip.from) * row), strip.top * row)
  }
  await sharp(result, { raw: { width, height, channels } }).png({ compressionLevel: 4 }).toFile(file)
}

/** The rows from `top` to `bottom`, each time with those around them that sharpening looks at. */
function* stripsOf(height: number, scale: number) {
  // Blurs look at every eighth row at least, and have to find the same ones in each strip.
  const beside = Math.ceil((30 * scale) / 8) * 8
  for (let top = 0; top < height; top += stripRows) {
    const bottom = Math.min(height, top + stripRows)
    yield { top, bottom, from: Math.max(0, top - beside), until: Math.min(height, bottom + beside) }
  }
}

async function bettered(picture: Picture, watch?: Watch): Promise<Picture> {
  const { width, height } = picture
  const light = luminanceOf(picture)
  let clean = picture
  if (noiseOf(light, width, height) > noisy) clean = await cleaned(picture, watch)
  else if (crispnessOf(light, width, height) < shaken) clean = await unshaken(picture, watch)
  return inBetterLight(clean)
}

/**
 * Better light and colour. It must not make brown skin pale: people get only so much of it that their faces keep their own
 * tone.
 */
export async function inBetterLight(before: Picture): Promise<Picture> {
  if (isEven(before)) return before
  const after = await lightened(unfaded(before))
  // Who is in a photo, and how bright, shows in a part of its pixels as well.
  const small = await within(before, seenSide)
  const { width, height } = small
  const study = await studied(small)
  if (!study.faces.length) return after
  const light = luminanceOf(await resized(after, width, height))
  const parts = await peopleSeen(study)
  const tooMuch = study.faces.map((face) => {
    const skin = product(outlinesOf(face, width, height).face, parts.face)
    const old = statisticsOf(study.light, skin).mean + 0.01
    const gain = (statisticsOf(light, skin).mean + 0.01) / old
    // A face that is hardly seen was in the dark, whatever its tone.
    const most = mix(1.5, 1.14, smoothStep(old, 0.14, 0.3))
    return gain > most ? (gain - most) / (gain - 1) : 0
  })
  const share = Math.max(0, ...tooMuch)
  if (!share) return after
  const less = study.person.map((value) => value * share)
  return blended(after, before, stretchedValues(less, width, height, before.width, before.height))
}

/** How much of a hard edge's step lies between two neighbouring pixels, at the sharpest places of the picture. */
export function crispnessOf(light: Values, width: number, height: number): number {
  const found: number[] = []
  const every = Math.max(1, Math.round(Math.sqrt(light.length / 250_000)))
  for (let y = 4; y < height - 4; y += every) {
    for (let x = 4; x < width - 4; x += every) {
      const at = y * width + x
      for (const step of [1, width]) {
        const whole = Math.abs(light[at + 4 * step]! - light[at - 3 * step]!)
        if (whole < 0.25) continue
        let steepest = 0
        for (let part = -3; part < 4; part++)
          steepest = Math.max(steepest, Math.abs(light[at + (part + 1) * step]! - light[at + part * step]!))
        found.push(steepest / whole)
      }
    }
  }
  // A picture without hard edges, such as fog, is soft on purpose.
  if (found.length < 100) return 1
  found.sort((one, other) => one - other)
  return found[Math.floor(found.length * 0.9)]!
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

/** The spread of the finest differences in the evenest parts, which only noise can explain. */
export function noiseOf(light: Values, width: number, height: number): number {
  const found: number[] = []
  const step = Math.max(8, Math.floor(Math.sqrt((width * height) / 4000)))
  for (let y = 1; y < height - 9; y += step) {
    for (let x = 1; x < width - 9; x += step) {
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
  return ((found[Math.floor(found.length * 0.25)] ?? 0) / 6) * 1.25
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

/** Faded pictures reach from dark to bright again; all others stay as they are. */
export const unfaded = (picture: Picture): Picture =>
  isEven(picture) ? picture : levelled(picture, 0.9 * smoothStep(spanOf(picture), 0.85, 0.6))

/**
 * Fog, snow and a plain colour use as little of the way from black to white as a faded picture does, but light and dark
 * meet nowhere in them: they are right as they are.
 */
export function isEven(picture: Picture): boolean {
  const light = luminanceOf(picture)
  const { low, high } = endsOf(light)
  const span = high - low
  if (span > 0.6) return false
  if (span < 0.08) return true // nothing but noise
  const [step, every] = [Math.max(2, Math.round(picture.width / 150)), Math.max(1, Math.floor(light.length / 50_000))]
  let [edges, places] = [0, 0]
  for (let at = 0; at + step < light.length; at += every, places++)
    if (Math.abs(light[at + step]! - light[at]!) > span * 0.3) edges++
  return edges < places * 0.008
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

/** The darkest and the brightest tone that more than a few pixels have. */
export function endsOf(plane: Values): { low: number; high: number } {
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

/** How much of the way from black to white a picture uses. */
function spanOf(picture: Picture): number {
  const { low, high } = endsOf(luminanceOf(picture))
  return high - low
}

/** Portraits that come as small crops leave in a size worth looking at. */
export async function portraitSize(picture: Picture): Promise<Picture> {
  const longer = Math.max(picture.width, picture.height)
  if (longer > 1600) {
    return resized(picture, Math.round((picture.width * 1600) / longer), Math.round((picture.height * 1600) / longer))
  }
  return longer >= 1000 ? picture : enlargedPortrait(picture, 1024 / longer)
}
