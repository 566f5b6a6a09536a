import { boxAround } from '@server/generator/faces/seenParts'
import type { Study, Wearer } from '@server/generator/faces/study'
import { bodyPartsIn, lookCloser } from '@server/generator/models/bodyParts'
import { scaled } from '@server/generator/pixels/colour'
import { type Colour, cropped, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, reducedValues } from '@server/generator/pixels/values'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import type { Box } from '@/engine/vision/seen'
import { smoothStep } from '@/platform/numbers'

/** What people wear on the body around somebody: coarse, as the model sees it. */
export interface Worn {
  /** The part of the photo that was looked at, and the size of the mask that shows it. */
  area: Box
  width: number
  height: number
  clothes: Values
  /** Face, neck, arms and whatever else is bare. */
  skin: Values
  hair: Values
}

/** From the whole figure to the chest, in sizes of the face: beside, above and below it. */
const looks: [number, number, number][] = [
  [4, 1.4, 8.4],
  [3.1, 1.3, 4.9],
  [1.9, 1.1, 2.7],
]

/** The looks are laid together at this many pixels for a face. */
const seenSize = 64

/** The model leaves this much to every kind that it does not see. */
const unsure = 0.02

export async function wornBy({ picture }: Study, wearer: Wearer): Promise<Worn> {
  const area = boxAround(wearer, picture, ...looks[0]!)
  const scale = Math.min(1, seenSize / wearer.size)
  const [width, height] = [Math.ceil(area.width * scale), Math.ceil(area.height * scale)]
  const coarse = (values: Values) => reducedValues(values, area.width, area.height, width, height)
  const parts = await looksAt(picture, wearer, area, scale)
  const colours = planesOf(cropped(picture, area.x, area.y, area.width, area.height)).map(coarse)
  const colourAt = (at: number) => colours.map((plane) => plane[at]!) as unknown as Colour
  const faceColour = colours.map((plane) => meanWithin(plane, parts.face)) as unknown as Colour
  const isGrey = Math.max(...faceColour) - Math.min(...faceColour) < 0.02
  const { chin, size } = wearer
  const clothes = parts.clothes.map((value, at) => {
    const [right, down] = [(at % width) / scale + area.x - chin.x, Math.floor(at / width) / scale + area.y - chin.y]
    // Without colours a neck in the shade looks like a collar.
    if (isGrey && Math.abs(right) < size * 0.5 && down < size * 0.5)
      if ([1, 0.6, 0.38].some((shade) => clothDistance(colourAt(at), scaled(faceColour, shade)) < 0.16)) return 0
    // Black cloth in a dark room looks like nothing: what is the person's, but neither skin nor hair, is clothes.
    const guess = 0.1 * smoothStep(down / size, 0.1, 0.6) * smoothStep(Math.max(...colourAt(at)), 0.3, 0.15)
    const known = Math.max(0, 1 - parts.background[at]! - 5 * unsure)
    return smoothStep((Math.max(0, value - unsure) + guess) / (known + guess + 0.04), 0.3, 0.85)
  })
  const skin = combine(parts.body, parts.face, (body, face) => body + face)
  return { area, width, height, clothes, skin, hair: parts.hair }
}

function meanWithin(values: Values, mask: Values): number {
  let [sum, weight] = [0, 1e-6]
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.6) continue
    sum += values[at]!
    weight++
  }
  return sum / weight
}

async function looksAt(picture: Picture, face: Wearer, area: Box, scale: number): Promise<BodyKinds> {
  const whole = await bodyPartsIn(picture, area, Math.ceil(area.width * scale), Math.ceil(area.height * scale), true)
  let last = area
  for (const [beside, above, below] of looks.slice(1)) {
    const box = boxAround(face, picture, beside, above, below)
    // In a portrait the wider look saw the same.
    if (box.width * box.height > last.width * last.height * 0.8) continue
    last = box
    await lookCloser(whole, picture, area, scale, { box, trust: 0.75, fade: face.size * 0.4 }, true)
  }
  return whole
}

/** Light changes the brightness of a thing more than its tint; between greys only brightness is left. */
function clothDistance(one: Colour, other: Colour): number {
  const [a, b] = [one, other].map(([red, green, blue]) => (red + green + blue) / 3) as [number, number]
  const tint = Math.max(...[one, other].map((colour) => Math.max(...colour) - Math.min(...colour)))
  let sum = (Math.log((a + 0.08) / (b + 0.08)) * (0.35 + 0.25 * smoothStep(tint, 0.12, 0.03))) ** 2
  for (let index = 0; index < 3; index++)
    sum += ((one[index]! - a) / (a + 0.15) - (other[index]! - b) / (b + 0.15)) ** 2
  return Math.sqrt(sum)
}
