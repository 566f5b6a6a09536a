import { outlinesOf, studied } from '@server/generator/faces/study'
import { sessions } from '@server/generator/models/sessions'
import { fromPixels, type Picture, planesOf, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf, reducedValues, statisticsOf } from '@server/generator/pixels/values'
import { isGrey } from '@server/generator/repair/colourise'
import { endsOf, fadingOf, isEven, levelled, levelsOf } from '@server/generator/repair/levels'
import { reduced } from '@/engine/vision/sampling'
import { type LightField, lightOf, lit } from '@/engine/vision/trained/light'
import type { Pixels } from '@/platform/codec'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/** Light and people show in a copy of this size as well. */
const seenSide = 1000

export async function inBetterLight(picture: Picture): Promise<Picture> {
  const photo = toPixels(picture)
  const better = await withBetterLight(photo)
  return better === photo ? picture : fromPixels(better)
}

/** Better light and colour for photos of any size: all that has to be understood is understood on a small copy. */
export const withBetterLight = (photo: Pixels): Promise<Pixels> => relit(photo, () => 1)

/** The same, as far as a photo lacks light: a good one keeps its sky, its skin and its contrast. */
export const withMissingLight = (photo: Pixels): Promise<Pixels> => relit(photo, lackOfLight)

async function relit(photo: Pixels, strengthFor: (picture: Picture) => number): Promise<Pixels> {
  const small = fromPixels(reduced(photo, seenSide))
  if (isEven(small)) return photo
  const fading = fadingOf(small)
  const field = await lightFor(small, levelled(small, fading), strengthFor(small))
  return lit(fading ? relevelled(photo, small, fading) : photo, field)
}

/** From the little that suits a good photo to 1 for one that is dark all over, up to its brightest places. */
function lackOfLight(picture: Picture): number {
  const light = luminanceOf(picture)
  const dark = smoothStep(sumOf(light) / light.length, 0.32, 0.16) * smoothStep(endsOf(light).high, 0.97, 0.8)
  return mix(0.2, 1, Math.max(dark, smoothStep(endsOf(light).high, 0.72, 0.55)))
}

/** The light that suits one frame of a film and those around it. */
export const lightForFrame = (frame: Picture): Promise<LightField> => lightFor(frame, frame)

function relevelled({ width, height, data }: Pixels, small: Picture, strength: number): Pixels {
  const tables = levelsOf(small, strength).map((level) =>
    Uint8ClampedArray.from({ length: 256 }, (_, value) => level(value / 255) * 255),
  )
  const result = data.slice()
  for (let at = 0; at < result.length; at += 4)
    for (let channel = 0; channel < 3; channel++) result[at + channel] = tables[channel]![data[at + channel]!]!
  return { width, height, data: result }
}

/** People get only so much of the light that their faces keep their own tone: neither pale, nor cold, nor orange. */
async function lightFor(before: Picture, full: Picture, strength = 1): Promise<LightField> {
  const pixels = toPixels(full)
  const withoutColours = isGrey(before)
  const field = inPart(withTrueColours(await lightOf(pixels, sessions), full, withoutColours), strength)
  const study = await studied(before)
  if (!study.faces.length) return field
  const { width, height } = before
  const after = fromPixels(lit(pixels, field))
  const tooMuch = study.faces.map((face) => {
    const { face: skin } = outlinesOf(face, width, height)
    const [old, now] = [toneOf(before, skin), toneOf(after, skin)]
    // A face that is hardly seen was in the dark, whatever its tone; one that is bright already would turn white.
    const most = mix(1.5, 1.14, smoothStep(old.light, 0.14, 0.3)) - 0.12 * smoothStep(old.light, 0.4, 0.58)
    return Math.max(shareBeyond(now.light / old.light, 0.85, most), shareBeyond(now.warmth / old.warmth, 0.92, 1.1))
  })
  const share = Math.max(0, ...tooMuch)
  const people = reducedValues(study.person, width, height, field.side, field.side)
  const matrices = field.matrices.map((value, at) =>
    mix(value, isOwn(at) ? 1 : 0, people[Math.floor(at / 12)]! * share),
  )
  if (withoutColours) return { ...field, matrices }
  const casts = study.faces.map((face) => castOn(after, outlinesOf(face, width, height).face))
  return withoutCast({ ...field, matrices }, Math.min(...casts))
}

const inPart = (field: LightField, strength: number): LightField => ({
  ...field,
  matrices: field.matrices.map((value, at) => mix(isOwn(at) ? 1 : 0, value, strength)),
})

/** Even the palest skin has more green than blue. */
const mostBlue = 0.93

/** How much bluer than any skin a face is, as a share. Light that is coloured on purpose, as on a stage, is no fault. */
function castOn(picture: Picture, skin: Values): number {
  const [green, blue] = [picture.green, picture.blue].map((plane) => statisticsOf(plane, skin).mean) as [number, number]
  const cast = blue / Math.max(0.02, green) / mostBlue
  return Math.max(1, cast) ** smoothStep(cast, 1.5, 1.3)
}

/** A pink or violet cast lies over everything: green comes back, red and blue give way a little. */
function withoutCast(field: LightField, cast: number): LightField {
  if (cast <= 1) return field
  const gains = [cast ** -0.2, cast ** 0.45, cast ** -0.55]
  return { ...field, matrices: field.matrices.map((value, at) => value * gains[Math.floor((at % 12) / 4)]!) }
}

/** How much of a change has to be taken back so that it stays between two gains. */
function shareBeyond(gain: number, least: number, most: number): number {
  if (gain > most) return (gain - most) / (gain - 1)
  return gain < least ? (least - gain) / (1 - gain) : 0
}

/**
 * A teal wall stays teal and a white one white: where a colour would turn into another one, or get much stronger, it only
 * gets its light, and so does all of a photo without colours.
 */
function withTrueColours({ side, matrices }: LightField, picture: Picture, withoutColours: boolean): LightField {
  const planes = planesOf(picture).map((plane) => reducedValues(plane, picture.width, picture.height, side, side))
  const [drift, gain] = [new Float32Array(side * side), new Float32Array(side * side)]
  for (let at = 0; at < drift.length; at++) {
    const [r, g, b] = planes.map((plane) => plane[at]!) as [number, number, number]
    const [r2, g2, b2] = [0, 4, 8].map((channel) => {
      const [toRed, toGreen, toBlue, base] = matrices.subarray(at * 12 + channel, at * 12 + channel + 4)
      return toRed! * r + toGreen! * g + toBlue! * b + base!
    }) as [number, number, number]
    const [light, light2] = [lightIn(r, g, b), lightIn(r2, g2, b2)]
    const [x, y, x2, y2] = [r - light, b - light, r2 - light2, b2 - light2]
    const alike = (x * x2 + y * y2) / (Math.hypot(x, y) * Math.hypot(x2, y2) + 1e-5)
    const [strength, strength2] = [Math.hypot(x, y) / light, Math.hypot(x2, y2) / light2]
    const turned = smoothStep(1 - alike, 0.01, 0.06) * smoothStep(strength, 0.25, 0.6)
    drift[at] = withoutColours ? 1 : Math.max(turned, smoothStep(strength2 - strength * 1.12, 0, 0.04))
    gain[at] = light2 / light
  }
  const share = blurred(drift, side, side, 2)
  const result = matrices.map((value, at) => {
    const place = Math.floor(at / 12)
    return mix(value, isOwn(at) ? gain[place]! : 0, share[place]!)
  })
  return { side, matrices: result }
}

const lightIn = (red: number, green: number, blue: number): number => 0.299 * red + 0.587 * green + 0.114 * blue + 0.01

/** Whether a number of a field says how much a colour keeps of itself. */
const isOwn = (at: number): boolean => Math.floor((at % 12) / 4) === (at % 12) % 4

function toneOf(picture: Picture, skin: Values): { light: number; warmth: number } {
  const [red, green, blue] = planesOf(picture).map((plane) => statisticsOf(plane, skin).mean) as [
    number,
    number,
    number,
  ]
  const light = lightIn(red, green, blue)
  return { light, warmth: Math.max(0.1, (red - blue) / light) }
}
