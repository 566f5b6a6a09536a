// Puts a hat, a crown or headphones onto people in their own photo.
import type { Bench } from '@server/generator/byWords/bench'
import { closeUp, type KnownPerson } from '@server/generator/faces/knownPerson'
import { softnessOf } from '@server/generator/faces/softness'
import { exposureOf } from '@server/generator/people/folds'
import { type Colour, copyOf, type Picture, planesOf } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { meanInside } from '@server/generator/portraits/strokes'
import { keepsOwn, type Worn, wearing } from '@server/generator/portraits/worn'
import { filledIn } from '@server/generator/repair/inpaint'
import type { Wish } from '@server/generator/words/wish'
import { GenerationError } from '@server/jobs/generator'
import { clamp, mix } from '@/platform/numbers'

/** `colour` as a style sheet has it; without one each thing has its own. */
export const hatted = (bench: Bench, wish: Wish, worn: Worn, colour?: string): Promise<boolean> =>
  bench.each(wish, async (face) => {
    const { picture } = await closeUp(bench.study.picture, bench.shareOf(face), 'bust', async (person) => ({
      picture: await under(person, worn, colour),
    }))
    return picture
  })

/** Somebody in their own photo, with something on their head. */
async function under(person: KnownPerson, worn: Worn, colour?: string): Promise<Picture> {
  const { picture, light, person: everybody } = person.study
  const { width, height } = picture
  const sitter = await person.cutOut()
  if (keepsOwn(worn, sitter)) throw new GenerationError(422, 'hidden_hair', 'There is a hat on this head already.')
  // The room's light comes from the side where the face is brighter.
  const { face, skin } = sitter
  const lit = meanInside(light, skin, width, height, face.size * 0.15)
  const [left, right] = [234, 454].map((index) => {
    const { x, y } = face.from(index, index === 234 ? 0.15 : -0.15, 0)
    return lit[clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)]!
  }) as [number, number]
  const bright = exposureOf(light, everybody)
  const white: Colour = [1, 1, 1]
  const lamps = {
    fill: white.map((value) => value * 0.62 * bright) as unknown as Colour,
    lamps: [{ from: [clamp((right - left) * 4, -0.7, 0.7), 0.55, 0.6] as const, colour: white, power: 0.8 * bright }],
  }
  const dressed = await wearing(sitter.picture, sitter, worn, lamps, colour)
  const [before, after] = [sitter.picture.alpha!, dressed.alpha!]
  const hidden = before.map((value, at) => (value - after[at]! > 0.05 ? 1 : 0))
  const behind = hidden.some(Boolean) ? await filledIn(picture, hidden, { avoid: everybody, isAside: true }) : picture
  const result = copyOf(picture)
  const [was, is, ground] = [planesOf(sitter.picture), planesOf(dressed), planesOf(behind)]
  const planes = planesOf(result)
  const thing = new Float32Array(after.length)
  for (let at = 0; at < after.length; at++) {
    const isNew = is.some((plane, index) => Math.abs(plane[at]! - was[index]![at]!) > 0.002)
    if (!isNew && !hidden[at]) continue
    for (const [index, plane] of planes.entries()) {
      // What only lies in the hat's shadow keeps all that the photo shows.
      const shade = is[index]![at]! / (was[index]![at]! + 1e-3)
      const isShade = before[at]! > 0.95 && shade < 1.01 && shade > 0.3
      if (!isShade) thing[at] = 1
      plane[at] = isShade ? plane[at]! * Math.min(1, shade) : mix(ground[index]![at]!, is[index]![at]!, after[at]!)
    }
  }
  // A thing as sharp as no camera is looks glued on.
  const soft = 1.3 * softnessOf(light, skin, width, height)
  const near = blurred(thing, width, height, soft)
  for (const plane of planes) {
    const softened = blurred(plane, width, height, soft)
    for (let at = 0; at < near.length; at++) plane[at] = mix(plane[at]!, softened[at]!, Math.min(1, near[at]! * 2))
  }
  return result
}
