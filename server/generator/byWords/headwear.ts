// Puts a hat, a crown or headphones onto people in their own photo.
import type { Bench } from '@server/generator/byWords/bench'
import { closeUp, type KnownPerson, nothingStays } from '@server/generator/faces/knownPerson'
import { softnessOf } from '@server/generator/faces/softness'
import { type Headwear, placed } from '@server/generator/headwear/headwear'
import { laidOver } from '@server/generator/headwear/shown'
import { exposureOf } from '@server/generator/people/folds'
import { greyOf } from '@server/generator/pixels/colour'
import { type Colour, copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { blurred, combine } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import type { Sitter } from '@server/generator/portraits/sitter'
import { meanInside } from '@server/generator/portraits/strokes'
import { keepsOwn } from '@server/generator/portraits/worn'
import { isGrey } from '@server/generator/repair/colourise'
import { filledIn } from '@server/generator/repair/inpaint'
import type { Wish } from '@server/generator/words/wish'
import { GenerationError } from '@server/jobs/generator'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** `colour` as a style sheet has it; without one each thing has its own. */
export const hatted = (bench: Bench, wish: Wish, worn: Headwear, colour?: string): Promise<boolean> =>
  bench.each(wish, async (face) => {
    // The study is read inside the callback, so each face works on whatever the bench holds at
    // that moment.
    const { picture: before } = bench.study
    const worked = async (person: KnownPerson) => ({ picture: await under(person, worn, colour) })
    const { picture } = await closeUp(before, bench.shareOf(face), 'hat', worked, before, nothingStays)
    return picture
  })

/** Somebody in their own photo, with something on their head. */
export async function under(person: KnownPerson, worn: Headwear, colour?: string): Promise<Picture> {
  const { picture, light, person: everybody } = person.study
  const { width, height } = picture
  const sitter = await person.cutOut()
  // Stops before anything is placed or filled in: a second hat would only lie on the first.
  if (keepsOwn('crown', sitter)) throw new GenerationError(422, 'hidden_hair', 'There is a hat on this head already.')
  const lamps = lampsIn(light, everybody, sitter)
  // The photo's own colours under the alpha of the cut-out, so both need the same width and
  // height.
  const onHead = { ...sitter, picture: { ...picture, alpha: sitter.picture.alpha } }
  const { shot, left, top, cover, alpha, scale } = await placed(onHead, worn, lamps, picture, colour)
  // The person's outline without the thing on their head. Less the new alpha it is positive where
  // hair has gone: 1 before and 0.2 now give 0.8.
  const before = sitter.picture.alpha!
  // Single hairs stand off what was cut out.
  const gone = blurred(
    combine(before, alpha, (one, other) => one - other),
    width,
    height,
    sitter.face.size * 0.04,
  )
  // Marks the pixels whose background has to be made up. The low threshold also takes in the faint
  // rim that the blur spreads, such as 0.02. Where the hat covers 0.95 or the person still fills
  // as much, nothing behind shows, so that 0.02 with a cover of 0.97 stays 0.
  const hidden = gone.map((value, at) => (value > 0.012 && cover[at]! < 0.95 && alpha[at]! < 0.95 ? 1 : 0))
  const behind = hidden.some(Boolean) ? await filledIn(picture, hidden, { avoid: everybody, isAside: true }) : picture
  // As sharp and as grainy as the photo: anything else looks glued on.
  const soft = softnessOf(light, sitter.skin, width, height)
  const rough = grainOf(light, width, height)
  const noise = grain(shot.width, shot.height, 5)
  // The blur comes before the noise, or it would smooth the grain away again. The planes share one
  // noise, so the grain changes lightness and leaves no coloured specks.
  const taken = mapPlanes(isGrey(picture) ? greyOf(shot) : shot, (plane) =>
    blurred(plane, shot.width, shot.height, soft).map((value, at) => value + noise[at]! * rough),
  )
  const edge = blurred(cover, width, height, soft)
  const dressed = planesOf(laidOver({ ...picture, alpha }, taken, left, top, edge, scale, lamps))
  const grounds = planesOf(behind)
  // Work goes into a copy, and a pixel where hidden, edge and alpha are all 0 keeps its value.
  const result = copyOf(picture)
  for (const [index, plane] of planesOf(result).entries())
    for (let at = 0; at < plane.length; at++) {
      // Alpha 0 takes the filled ground, 0.95 or more the photo's own pixel, and 0.475 half of
      // each, so thin hair fades out without a seam.
      const ground = hidden[at] ? mix(grounds[index]![at]!, plane[at]!, smoothStep(alpha[at]!, 0, 0.95)) : plane[at]!
      // Only on the person themselves lies the shadow.
      plane[at] = mix(ground, dressed[index]![at]!, Math.max(edge[at]!, alpha[at]!))
    }
  return result
}

/** The spread of a photo's grain, where it shows nothing else. */
function grainOf(light: Values, width: number, height: number): number {
  const even = blurred(light, width, height, 1)
  const size = 12
  const spreads: number[] = []
  // Tiles of 12 pixels stand 24 apart, which samples about a quarter of the photo. Tiles that
  // would cross the border are left out.
  for (let top = 0; top + size <= height; top += size * 2)
    for (let left = 0; left + size <= width; left += size * 2) {
      let [sum, mean] = [0, 0]
      for (let y = top; y < top + size; y++)
        for (let x = left; x < left + size; x++) {
          sum += (light[y * width + x]! - even[y * width + x]!) ** 2
          mean += light[y * width + x]!
        }
      mean /= size * size
      // Near black or white the values are cut off, and grain would seem weaker than it is.
      if (mean > 0.12 && mean < 0.92) spreads.push(Math.sqrt(sum / size / size))
    }
  // Texture and edges raise the spread, so a low one is taken: of 50 tiles the eighth lowest.
  // Without a single usable tile the grain is 0, and it never exceeds 0.03.
  return Math.min(0.03, spreads.sort((one, other) => one - other)[Math.floor(spreads.length * 0.15)] ?? 0)
}

/** The room's light comes from the side where the face is brighter. */
function lampsIn(light: Values, everybody: Values, { face, skin, picture }: Sitter): SceneLight {
  const { width, height } = picture
  const lit = meanInside(light, skin, width, height, face.size * 0.15)
  const [left, right] = [234, 454].map((index) => {
    const { x, y } = face.from(index, index === 234 ? 0.15 : -0.15, 0)
    // A face at the border can have points outside the photo, hence the clamping before the
    // lookup.
    return lit[clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)]!
  }) as [number, number]
  const bright = exposureOf(light, everybody)
  const white: Colour = [1, 1, 1]
  // Left 0.4 and right 0.5 move the lamp 0.3 to the side; from a difference of about 0.17 it stays
  // at 0.5. Fill and power both follow the exposure, so a dim room dims the hat too.
  return {
    fill: white.map((value) => value * 0.82 * bright) as unknown as Colour,
    lamps: [{ from: [clamp((right - left) * 3, -0.5, 0.5), 0.6, 0.7], colour: white, power: 0.56 * bright }],
  }
}
