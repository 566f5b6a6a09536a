import { cutsIn } from '@server/generator/motion/cuts'
import { type Followed, followed } from '@server/generator/motion/follow'
import { stripsFrom } from '@server/generator/motion/strip'
import { subjectOn } from '@server/generator/motion/subject'
import type { Film } from '@server/generator/video/film'
import { boxIn, type FilmedPeople, type Part } from '@server/generator/video/filmedPeople'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'
import { clamp, mix } from '@/platform/numbers'

/** Somebody or something that was marked on one frame. */
export interface Mark {
  /** Of the file. */
  second: number
  /** Brings the mask, one byte a pixel, to the size of that frame. */
  maskIn(width: number, height: number): Promise<Uint8ClampedArray>
}

/** Subjects are looked at in frames of this size. */
const longestSide = 1280
/** Where two marks meet, one gives way to the other within so many seconds. */
const meeting = 0.2

/** Follows what was marked through a part of a film: from each mark both ways, until two of them meet. */
export async function followedMarks(
  film: Film,
  marks: readonly Mark[],
  [from, until]: Part,
  sessions: Sessions,
  { signal, onProgress }: Required<Watch>,
): Promise<FilmedPeople> {
  const scale = Math.min(1, longestSide / Math.max(film.width, film.height))
  const [width, height] = [film.width, film.height].map((side) => Math.round(side * scale)) as [number, number]
  const inOrder = [...marks].sort((one, other) => one.second - other.second)
  // Where another scene begins between two marks, each leads as far as its own does.
  const meetings: (number | null)[] = []
  for (const [index, { second }] of inOrder.slice(1).entries()) {
    const before = inOrder[index]!.second
    meetings.push((await hasCut(film, before, second)) ? null : (before + second) / 2)
  }
  const found = new Map<number, Uint8Array>()
  let [smallWidth, done] = [0, 0]
  for (const [index, mark] of inOrder.entries()) {
    const frame = await frameAt(film, width, height, mark.second)
    const subject = await subjectOn(frame.pixels, await mark.maskIn(width, height), sessions)
    smallWidth = subject.small.width
    put(found, { seconds: frame.seconds, mask: subject.mask }, 1)
    const [before, after] = [inOrder[index - 1], inOrder[index + 1]]
    const [middle, next] = [meetings[index - 1] ?? null, meetings[index] ?? null]
    const back = middle === null ? (before?.second ?? from) : middle - meeting / 2
    const on = next === null ? (after?.second ?? until) : next + meeting / 2
    // A mark outside of the part still leads into it.
    for (const end of [...(back < frame.seconds ? [back] : []), ...(on > frame.seconds ? [on] : [])]) {
      const strips = stripsFrom(film, { width, height }, frame.seconds, end)
      for await (const one of followed(subject, strips, sessions)) {
        signal.throwIfAborted()
        put(found, one, middle === null ? 1 : clamp(0.5 + (one.seconds - middle) / meeting))
        onProgress(Math.min(1, ++done / Math.max(1, (until - from) * film.fps)))
      }
    }
  }
  return joined(found, smallWidth, [from, until])
}

async function hasCut(film: Film, from: number, until: number): Promise<boolean> {
  for await (const _ of cutsIn(film, [from, until])) return true
  return false
}

/** Lays a frame's mask over what another mark has said of it. */
function put(found: Map<number, Uint8Array>, { seconds, mask }: Followed, share: number): void {
  const known = found.get(seconds)
  const bytes = Uint8Array.from(mask, (value, at) => {
    const own = 255 / (1 + Math.exp(-2 * value))
    return known ? mix(known[at]!, own, share) : own
  })
  found.set(seconds, bytes)
}

function joined(found: ReadonlyMap<number, Uint8Array>, width: number, [from, until]: Part): FilmedPeople {
  const seconds = [...found.keys()].filter((at) => at >= from - 1e-3 && at <= until + 1e-3).sort((a, b) => a - b)
  const length = found.values().next().value!.length
  const masks = new Uint8Array(new SharedArrayBuffer(length * seconds.length))
  for (const [index, at] of seconds.entries()) masks.set(found.get(at)!, index * length)
  const boxes = seconds.map((at) => boxIn(found.get(at)!, width, 0))
  return { width, height: length / width, masks, seconds: Float64Array.from(seconds), boxes }
}

async function frameAt(
  film: Film,
  width: number,
  height: number,
  second: number,
): Promise<{ seconds: number; pixels: Pixels }> {
  for await (const frame of film.frames(width, height, second)) return frame
  for await (const frame of film.frames(width, height)) return frame
  throw new Error('The film has no frames')
}
