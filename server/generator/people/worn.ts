import { boxAround } from '@server/generator/faces/seenParts'
import type { Study, Wearer } from '@server/generator/faces/study'
import { meanColour } from '@server/generator/found'
import { bodyPartsIn, lookCloser } from '@server/generator/models/bodyParts'
import { fitted, softened } from '@server/generator/models/photos'
import { scaled } from '@server/generator/pixels/colour'
import { type Colour, cropped, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import type { Box } from '@/engine/vision/seen'
import { smoothStep } from '@/platform/numbers'

/** All that one person wears on the body, in a part of the photo. */
export interface Worn {
  area: Box
  picture: Picture
  mask: Values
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

export async function wornBy(study: Study, face: Wearer, person: Values): Promise<Worn> {
  const { width, height } = study.picture
  const area = boxAround(face, study.picture, ...looks[0]!)
  const scale = Math.min(1, seenSize / face.size)
  const [w, h] = [Math.ceil(area.width * scale), Math.ceil(area.height * scale)]
  const part = (values: Values) => cutValues(values, width, height, area.x, area.y, area.width, area.height)
  const own = part(person)
  const parts = await looksAt(study.picture, face, area, scale)
  const near = reducedValues(own, area.width, area.height, w, h)
  const picture = cropped(study.picture, area.x, area.y, area.width, area.height)
  const colours = planesOf(picture).map((plane) => reducedValues(plane, area.width, area.height, w, h))
  const colourAt = (at: number) => colours.map((plane) => plane[at]!) as unknown as Colour
  const faceColour = colours.map((plane) => meanWithin(plane, parts.face)) as unknown as Colour
  const isGrey = Math.max(...faceColour) - Math.min(...faceColour) < 0.02
  const chin = face.chin
  const clothes = parts.clothes.map((value, at) => {
    const [right, down] = [(at % w) / scale + area.x - chin.x, Math.floor(at / w) / scale + area.y - chin.y]
    // Without colours a neck in the shade looks like a collar.
    if (isGrey && Math.abs(right) < face.size * 0.5 && down < face.size * 0.5)
      if ([1, 0.6, 0.38].some((shade) => clothDistance(colourAt(at), scaled(faceColour, shade)) < 0.16)) return 0
    // Black cloth in a dark room looks like nothing: what is the person's, but neither skin nor hair, is clothes.
    const guess = 0.1 * smoothStep(down / face.size, 0.1, 0.6) * smoothStep(Math.max(...colourAt(at)), 0.3, 0.15)
    const known = Math.max(0, 1 - parts.background[at]! - 5 * unsure)
    return near[at]! * smoothStep((Math.max(0, value - unsure) + guess) / (known + guess + 0.04), 0.3, 0.85)
  })
  const edged = kept(fitted(picture, clothes, w, h), clothes, area, w, h, face.size * scale * 0.022)
  const locks = await locksOver(picture, clothes, parts.hair, w, h, face.size)
  return { area, picture, mask: locks ? combine(edged, locks, (value, free) => value * free) : edged }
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

/** Only the edge is the photo's to tell: colours that return elsewhere, in a neck or a hand, mean nothing. */
function kept(edged: Values, rough: Values, area: Box, width: number, height: number, spread: number): Values {
  const near = stretchedValues(blurred(rough, width, height, spread), width, height, area.width, area.height)
  return combine(edged, near, (value, sure) =>
    Math.max(value * smoothStep(sure, 0.03, 0.25), smoothStep(sure, 0.9, 0.99)),
  )
}

/** Where long hair hangs over the clothes, how much of them is seen between the locks. */
async function locksOver(
  picture: Picture,
  clothes: Values,
  hair: Values,
  width: number,
  height: number,
  size: number,
): Promise<Values | null> {
  const scale = width / picture.width
  const near = blurred(clothes, width, height, size * scale * 0.08)
  const touching = hair.map((value, at) => value * smoothStep(near[at]!, 0.05, 0.3))
  if (touching.reduce((sum, value) => sum + value, 0) < (size * scale) ** 2 * 0.01) return null
  const top = Math.max(0, Math.floor(touching.findIndex((value) => value > 0.3) / width / scale - size * 0.2))
  const bottom = Math.min(
    picture.height,
    Math.ceil(touching.findLastIndex((value) => value > 0.3) / width / scale + size * 0.3),
  )
  const part = cropped(picture, 0, top, picture.width, bottom - top)
  const rough = cutValues(
    stretchedValues(hair, width, height, picture.width, picture.height),
    ...([picture.width, picture.height, 0, top, picture.width, bottom - top] as const),
  )
  const locks = await softened(part, rough, size * 0.085)
  const colour = meanColour(
    part,
    locks.map((value) => smoothStep(value, 0.9, 1)),
  )
  const free = new Float32Array(picture.red.length).fill(1)
  for (let from = 0; from < locks.length; from++) {
    const at = from + top * picture.width
    // Cloth in another colour shows between braids.
    const away = clothDistance([part.red[from]!, part.green[from]!, part.blue[from]!], colour)
    free[at] = 1 - smoothStep(locks[from]!, 0.08, 0.9) * smoothStep(away, 0.6, 0.4)
  }
  return free
}

async function looksAt(picture: Picture, face: Wearer, area: Box, scale: number): Promise<BodyKinds> {
  const whole = await bodyPartsIn(picture, area, Math.ceil(area.width * scale), Math.ceil(area.height * scale))
  let last = area
  for (const [beside, above, below] of looks.slice(1)) {
    const box = boxAround(face, picture, beside, above, below)
    // In a portrait the wider look saw the same.
    if (box.width * box.height > last.width * last.height * 0.8) continue
    last = box
    await lookCloser(whole, picture, area, scale, { box, trust: 0.75, fade: face.size * 0.4 })
  }
  return whole
}

/** Light changes the brightness of a thing more than its tint; between greys only brightness is left. */
export function clothDistance(one: Colour, other: Colour): number {
  const [a, b] = [one, other].map(([red, green, blue]) => (red + green + blue) / 3) as [number, number]
  const tint = Math.max(...[one, other].map((colour) => Math.max(...colour) - Math.min(...colour)))
  let sum = (Math.log((a + 0.08) / (b + 0.08)) * (0.35 + 0.25 * smoothStep(tint, 0.12, 0.03))) ** 2
  for (let index = 0; index < 3; index++)
    sum += ((one[index]! - a) / (a + 0.15) - (other[index]! - b) / (b + 0.15)) ** 2
  return Math.sqrt(sum)
}
