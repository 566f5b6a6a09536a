import type { Film } from '@server/generator/video/film'
import {
  type FilmedPeople,
  filmedPeople,
  type Glance,
  glanceAt,
  type Part,
  peopleFinders,
} from '@server/generator/video/filmedPeople'
import { GenerationError } from '@server/jobs/generator'
import type { Watch } from '@/platform/errors'

/** The masks of a longer part would take more memory than one job may have. */
const longestPart = 60

export function expectShort([from, until]: Part): void {
  if (until - from > longestPart)
    throw new GenerationError(415, 'long_clip', `At most ${longestPart} seconds of a clip can be worked on at once`)
}

/**
 * Whether anybody is there at all. Now and then shreds of a blanket pass for somebody, but not in one look after the other;
 * of a short film there are too few to say so.
 */
export const isAnybodyIn = ({ looks }: Pick<Glance, 'looks'>): boolean =>
  looks.some(({ box }, at) => box && (looks.length < 3 || looks[at + 1]?.box))

/** Everybody in a part of a film. Without anybody there is nothing to do. */
export async function everybodyIn(
  film: Film,
  part: Part,
  { signal, onProgress }: Required<Watch>,
): Promise<FilmedPeople> {
  expectShort(part)
  const finders = peopleFinders()
  try {
    const glance = await glanceAt(film, finders, { signal, onProgress: (share) => onProgress(share * 0.25) }, { part })
    if (!isAnybodyIn(glance)) throw nobody()
    const onward = (share: number) => onProgress(0.25 + share * 0.75)
    const people = await filmedPeople(film, finders, glance, { signal, onProgress: onward })
    if (people.boxes.some(Boolean)) return people
  } finally {
    await finders.close()
  }
  throw nobody()
}

const nobody = () => new GenerationError(415, 'no_people', 'Nobody can be seen in this clip')
