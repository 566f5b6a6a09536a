/*
 * Runs through part of a film at a small size and yields the time of each frame that `isCut` tells
 * apart from the one before.
 */
import { isCut } from '@server/generator/motion/follow'
import { type Lights, lightsIn } from '@server/generator/motion/lights'
import { smallSide } from '@server/generator/motion/strip'
import type { Film } from '@server/generator/video/film'
import type { Part } from '@server/generator/video/filmedPeople'
import { sizeWithin } from '@server/generator/video/sizes'

/** The moments of a part of a film in which another scene begins. */
export async function* cutsIn(film: Film, [from, until]: Part): AsyncGenerator<number> {
  const { width, height } = sizeWithin(film, smallSide)
  let last: Lights | null = null
  for await (const { seconds, pixels } of film.frames(width, height, from, until)) {
    const lights = lightsIn(pixels)
    // The first frame has no predecessor, so the start of the part is never yielded.
    if (last && isCut(last, lights)) yield seconds
    last = lights
  }
}
