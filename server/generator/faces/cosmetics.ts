/*
 * Turns a wish in words into make-up settings and paints them onto a studied face. makeUpIn picks
 * the areas, looks and colours, or a whole set when only make-up in general is asked for;
 * withMakeUp runs them on a byte copy and carries back just what changed.
 */
import { measuredFace } from '@server/generator/faces/measured'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { type Colour, copyOf, type Picture, planesOf, toPixels } from '@server/generator/pixels/picture'
import type { Wish } from '@server/generator/words/wish'
import { type MakeUp, madeUp } from '@/engine/vision/face/makeUp'

const areas = {
  lips: 'lips lip lipstick mouth gloss',
  blush: 'blush rouge cheek',
  eyeShadow: 'eyeshadow eye-shadow shadow eyelid lid',
  eyeliner: 'eyeliner liner kohl',
  eyelashes: 'mascara lash eyelash',
  eyebrows: 'eyebrow brow',
  contour: 'contour contouring bronzer',
  highlight: 'highlighter',
} as const

/** The editor's looks that words mean; a colour that is named takes the place of their own. */
const usualLook = {
  ...{ lips: 2, blush: 1, eyeShadow: 1, eyeliner: 1 },
  ...{ eyelashes: 2, eyebrows: 1, contour: 1, highlight: 1 },
} as const
const sets = { evening: 4, natural: 1 } as const
const occasions = { evening: 'evening party glam glamorous dramatic smoky smokey', natural: 'natural subtle' } as const

/** Only what was asked for: whoever wants red lips has said nothing about cheeks. */
export function makeUpIn(wish: Wish): MakeUp | null {
  const named = wish.all(areas)
  const { own, free } = wish.coloursOf(areas)
  if (!named.length) {
    // Null tells the caller that the words ask for no make-up at all.
    if (!wish.has('makeup', 'make-up', 'cosmetic')) return null
    // Evening make-up asks for no sunset.
    const look = wish.spend(occasions) ?? 'natural'
    return { sets: { look: sets[look], strength: 0.85 } }
  }
  return Object.fromEntries(
    named.map((area, index) => {
      // A colour tied to the area comes first; otherwise the next free one is used up, so later
      // areas cannot get it again. With none left, the look keeps its own colour.
      const colour = own[index] ?? free.shift()
      return [area, { look: usualLook[area], strength: 0.85, ...(colour && { color: inBytes(colour) }) }]
    }),
  )
}

/**
 * Scales shares to 0 to 255 without rounding: 0.5 becomes 127.5.
 */
const inBytes = ([red, green, blue]: Colour) => [red * 255, green * 255, blue * 255] as const

export async function withMakeUp(study: Study, face: FaceStudy, makeUp: MakeUp): Promise<Picture> {
  const { picture } = study
  const measured = await measuredFace(study, face)
  const before = toPixels(picture)
  const { data } = await madeUp(before, measured, makeUp, async () => {})
  // The rest keeps its finer steps.
  const result = copyOf(picture)
  // Bytes lie four to a pixel, so each plane starts at its channel and steps by 4. An untouched
  // value of 0.503 stays, where a trip through byte 128 would make it 0.502.
  for (const [channel, plane] of planesOf(result).entries())
    for (let at = 0, from = channel; at < plane.length; at++, from += 4)
      if (data[from] !== before.data[from]) plane[at] = data[from]! / 255
  return result
}
