// What a sentence puts on people or into the sky, such as a crown, blue eyes or a rainbow.
import type { Bench } from '@server/generator/byWords/bench'
import { closeUp, type KnownPerson, paintedOn } from '@server/generator/faces/knownPerson'
import { exposureOf } from '@server/generator/people/folds'
import { hex } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf } from '@server/generator/pixels/picture'
import { meanInside } from '@server/generator/portraits/strokes'
import { wornThings } from '@server/generator/portraits/style'
import { keepsOwn, type Worn, wearing } from '@server/generator/portraits/worn'
import { filledIn } from '@server/generator/repair/inpaint'
import { noSky, skyOf } from '@server/generator/repair/sky'
import { inEnglish } from '@server/generator/words/languages'
import { readWish, type Wish } from '@server/generator/words/wish'
import { GenerationError } from '@server/jobs/generator'
import { withEyeColor } from '@/engine/vision/face/irisColor'
import { clamp, mix, smoothStep } from '@/platform/numbers'

interface Extra {
  /** The part of the sentence that asks for it, in the painter's English. */
  written: string
  put(bench: Bench): Promise<boolean>
}

const giving = /\b(?:put|add|give|place|set|wear(?:s|ing)?|get|with)\b/i
const eyes = /\b(?:make|turn|change|colou?r|give|dye)\b[^.,;]*\beyes?\b[^.,;]*/i
const rainbow = /\b(?:add|put|draw|paint|with|make|place)\b[^.,;]*\brainbow\b(?! (?:light|hair|colou?r|neon))[^.,;]*/i

/** As eyes have them: the sky is never that pale, nor a leaf. */
const irises: Readonly<Record<string, string>> = {
  blue: '#4f7fb8',
  green: '#5d8a5c',
  brown: '#6b4226',
  grey: '#7d8a92',
  gray: '#7d8a92',
  hazel: '#8a6a3a',
}

/** What of a sentence is put on as it is, beside all that changes what is there. */
export function extrasIn(prompt: string): Extra[] {
  const english = inEnglish(prompt)
  const wish = readWish(english)
  const found: Extra[] = []
  const worn = giving.test(english) ? wish.find(hats) : undefined
  if (worn) found.push({ written: english, put: (bench) => hatted(bench, wish, worn) })
  const [asked] = eyes.exec(english) ?? []
  const tone = asked?.toLowerCase().match(/\b(?:blue|green|brown|gr[ae]y|hazel)\b/)?.[0]
  const colour = asked && (tone ? hex(irises[tone]!) : readWish(asked).colours[0])
  if (asked && colour) found.push({ written: asked, put: (bench) => withEyes(bench, wish, colour) })
  const [arch] = rainbow.exec(english) ?? []
  if (arch) found.push({ written: arch, put: underRainbow })
  return found
}

/** Glasses have a tool of their own. */
const hats = Object.fromEntries(
  Object.entries(wornThings).filter(([thing]) => !['sunglasses', 'cat', 'round'].includes(thing)),
) as Partial<typeof wornThings> as typeof wornThings

const withEyes = (bench: Bench, wish: Wish, colour: Colour): Promise<boolean> =>
  bench.each(wish, (face) =>
    paintedOn(bench.study.picture, bench.shareOf(face), async (part, measured) =>
      withEyeColor(part, measured, colour.map((value) => value * 255) as unknown as Colour, 1),
    ),
  )

const hatted = (bench: Bench, wish: Wish, worn: Worn): Promise<boolean> =>
  bench.each(wish, async (face) => {
    const { picture } = await closeUp(bench.study.picture, bench.shareOf(face), 'bust', async (person) => ({
      picture: await under(person, worn),
    }))
    return picture
  })

/** Somebody in their own photo, with something on their head. */
async function under(person: KnownPerson, worn: Worn): Promise<Picture> {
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
  const dressed = await wearing(sitter.picture, sitter, worn, lamps)
  const [before, after] = [sitter.picture.alpha!, dressed.alpha!]
  const hidden = before.map((value, at) => (value - after[at]! > 0.05 ? 1 : 0))
  const behind = hidden.some(Boolean) ? await filledIn(picture, hidden, { avoid: everybody, isAside: true }) : picture
  const result = copyOf(picture)
  const [was, is, ground] = [planesOf(sitter.picture), planesOf(dressed), planesOf(behind)]
  const planes = planesOf(result)
  for (let at = 0; at < after.length; at++) {
    const isNew = is.some((plane, index) => Math.abs(plane[at]! - was[index]![at]!) > 0.002)
    if (!isNew && !hidden[at]) continue
    for (const [index, plane] of planes.entries()) {
      // What only lies in the hat's shadow keeps all that the photo shows.
      const shade = is[index]![at]! / (was[index]![at]! + 1e-3)
      const isShade = before[at]! > 0.95 && shade < 1.01 && shade > 0.3
      plane[at] = isShade ? plane[at]! * Math.min(1, shade) : mix(ground[index]![at]!, is[index]![at]!, after[at]!)
    }
  }
  return result
}

/** From the outer edge inwards, as the sun paints them. */
const bow = ['#d8493a', '#ee8a3a', '#f4d85a', '#5fb86a', '#4a8fd8', '#6a5ac8'].map((colour) => hex(colour))

/** Rain far away shows a rainbow before the sky, and faintly before the hills under it. */
async function underRainbow(bench: Bench): Promise<boolean> {
  const { picture } = bench.study
  const { width, height } = picture
  const sky = await skyOf(bench.study)
  if (!sky) throw noSky()
  const low = sky.findLastIndex((value) => value > 0.5) / width
  const [x, y, radius] = [width * 0.62, Math.max(low, height * 0.35) + width * 0.1, width * 0.55]
  const broad = width * 0.045
  const result = copyOf(picture)
  for (const [index, plane] of planesOf(result).entries())
    for (let at = 0; at < plane.length; at++) {
      if (sky[at]! < 0.02) continue
      const [column, row] = [at % width, Math.floor(at / width)]
      const place = (radius - Math.hypot(column - x, row - y)) / broad
      if (place <= 0 || place >= 1) continue
      const way = place * (bow.length - 1)
      const tone = mix(bow[Math.floor(way)]![index]!, bow[Math.ceil(way)]![index]!, way % 1)
      const share = 0.42 * smoothStep(place, 0, 0.2) * smoothStep(place, 1, 0.75) * smoothStep(row, y, y - radius * 0.5)
      // Light is added to that of the sky.
      plane[at] = clamp(plane[at]! + (1 - (1 - plane[at]!) * (1 - tone * 0.6) - plane[at]! * 0.75) * share * sky[at]!)
    }
  return bench.put(result)
}
