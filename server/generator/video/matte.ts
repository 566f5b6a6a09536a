import type { Film, FilmFrame } from '@server/generator/video/film'
import type { FilmedPeople, Part } from '@server/generator/video/filmedPeople'
import { madeFrames } from '@server/generator/video/frameThreads'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'

const outlines = () => import('@server/generator/video/outlineFrames')

/**
 * A grey film in the clip's shape and times: white stays, black goes. Only the chosen part is told frame by frame; around
 * it one white frame stands. Many films begin or end a little before or after their pictures: there the nearest one shows.
 */
export async function* matteFrames(
  film: Film,
  { width, height }: { width: number; height: number },
  people: FilmedPeople,
  [from, until]: Part,
  { signal, onProgress }: Required<Watch>,
): AsyncGenerator<FilmFrame> {
  const all = (value: number): Pixels =>
    greyPicture({ width, height, data: new Uint8ClampedArray(width * height).fill(value) })
  const indexes = new Map(Array.from(people.seconds, (seconds, index) => [seconds, index]))
  const shown = async function* () {
    for await (const frame of film.frames(width, height, from, until)) {
      const index = indexes.get(frame.seconds)
      // Nothing was found where another scene begins.
      yield { ...frame, index: index ?? -1 }
    }
  }
  let end = 0
  let last: Pixels | null = null
  for await (const { frame, input } of madeFrames(outlines, people, shown(), signal)) {
    const pixels = greyPicture(frame)
    if (!last && input.seconds > 1e-3)
      yield { seconds: 0, duration: input.seconds, pixels: from > 1e-3 ? all(255) : pixels }
    last = pixels
    end = input.seconds + input.duration
    onProgress((input.seconds - from) / (until - from))
    yield { seconds: input.seconds, duration: input.duration, pixels }
  }
  if (end >= film.seconds - 1e-3) return
  const isWhole = until > film.seconds - 1e-3
  yield { seconds: end, duration: film.seconds - end, pixels: (isWhole && last) || all(255) }
}

function greyPicture({ width, height, data: mask }: Pixels): Pixels {
  const data = new Uint8ClampedArray(mask.length * 4)
  for (let at = 0, to = 0; at < mask.length; at++, to += 4) {
    data[to] = mask[at]!
    data[to + 1] = mask[at]!
    data[to + 2] = mask[at]!
    data[to + 3] = 255
  }
  return { width, height, data }
}
