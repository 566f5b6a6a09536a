import { fromPixels, type Picture, type Values } from '@server/generator/pixels/picture'
import { combine, luminanceOf, reducedValues } from '@server/generator/pixels/values'
import type { Film } from '@server/generator/video/film'
import { sizeWithin } from '@server/generator/video/sizes'
import type { GenerationRequest } from '@server/jobs/generator'
import { mix, sumOf } from '@/platform/numbers'

/** What was understood of a film at one of its moments. */
export interface Moment {
  seconds: number
  /** Nothing goes over from the moment before. */
  isCut: boolean
  planes: Values[]
}

/** Understanding a frame takes seconds: so many seconds lie between two moments, or more in a long film. */
const apart = 2
const mostMoments = 40
const lookSide = 640
/** How much of the whole work this is. */
export const lookingShare = 0.2
/** The grid on which neighbouring frames are compared, and how far they differ at a cut. */
const [columns, rows, cut] = [32, 18, 0.13]

/** Looks closely at a film now and then, and wherever a new shot begins. */
export async function momentsOf(
  film: Film,
  look: (frame: Picture) => Promise<Values[]>,
  { signal, onProgress }: Pick<GenerationRequest, 'signal' | 'onProgress'>,
): Promise<Moment[]> {
  const { width, height } = sizeWithin(film, lookSide)
  const step = Math.max(apart, film.seconds / mostMoments)
  const moments: Moment[] = []
  let before: Values | null = null
  for await (const { seconds, pixels } of film.frames(width, height)) {
    signal.throwIfAborted()
    onProgress(lookingShare * Math.min(1, seconds / Math.max(0.1, film.seconds)))
    const picture = fromPixels(pixels)
    const coarse = reducedValues(luminanceOf(picture), width, height, columns, rows)
    const isCut = !before || sumOf(combine(coarse, before, (one, other) => Math.abs(one - other))) > cut * coarse.length
    before = coarse
    const last = moments.at(-1)
    // Lightning and flashes are no shots of their own.
    const isDue = !last || seconds - last.seconds >= step || (isCut && seconds - last.seconds > 0.3)
    if (isDue) moments.push({ seconds, isCut, planes: await look(picture) })
  }
  return moments
}

/** One moment goes over into the next. */
export function planesAt(moments: Moment[], seconds: number): Values[] {
  const next = moments.find((moment) => moment.seconds > seconds)
  const last = moments.findLast((moment) => moment.seconds <= seconds) ?? next
  if (!last) return []
  if (!next || next === last || next.isCut) return last.planes
  const share = (seconds - last.seconds) / (next.seconds - last.seconds)
  return last.planes.map((plane, index) => combine(plane, next.planes[index]!, (one, other) => mix(one, other, share)))
}
