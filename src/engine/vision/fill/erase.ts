import { type FillWishes, filled } from '@/engine/vision/fill/fill'
import { holeOf, type Taken } from '@/engine/vision/fill/hole'
import type { MarkedPart } from '@/engine/vision/fill/material'
import { reduced } from '@/engine/vision/sampling'
import { stretched } from '@/engine/vision/trained/colourFit'
import { matted } from '@/engine/vision/trained/matting'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'

/** The picture without what is marked and without its shadow, filled as the rest goes on. `hidden` are people who stay. */
export function erased(
  picture: Pixels,
  marked: MarkedPart,
  sessions: Sessions,
  wishes: FillWishes & Pick<Taken, 'shadow' | 'exactly' | 'closely'> = {},
): Promise<Pixels> {
  const hole = holeOf(picture, marked, { ...wishes, staying: wishes.hidden })
  return filled(picture, hole, sessions, wishes)
}

/** Loose hair is matted on a copy of this size: of a hole only the border counts. */
const hairSide = 360

/** Marks on a person with the hair that stands off. `reach` is how far it does, in shares of the longer side. */
export async function withHair(
  picture: Pixels,
  { width, height, values }: MarkedPart,
  reach: number,
  breathe?: () => Promise<void>,
): Promise<MarkedPart> {
  const small = reduced(picture, hairSide)
  const marked = stretched(values, width, height, small.width, small.height)
  const mask = Uint8ClampedArray.from(marked, (value) => value * 255)
  const fine = await matted(small, mask, reach * Math.max(small.width, small.height), breathe)
  return { ...small, values: marked.map((value, at) => Math.max(value, fine[at]! / 60)) }
}
