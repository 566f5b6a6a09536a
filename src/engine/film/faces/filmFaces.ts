import type { Cover } from '@/engine/film/faces/cover'
import type { Seen } from '@/engine/film/faces/faceLooks'
import { clamp, mix } from '@/platform/numbers'

/** All faces of a film. Places are pixels of frames of this size. */
export interface FilmFaces {
  readonly width: number
  readonly height: number
  /** When each of the looked-at frames begins to show. */
  readonly seconds: readonly number[]
  readonly tracks: readonly Track[]
}

/** One face for as long as nobody can take it for another one. */
export interface Track {
  /** The frame on which it shows first. */
  readonly from: number
  /** Frame by frame; null where it was not found. */
  readonly seen: readonly (Seen | null)[]
  /** Of hair, face and clothes, in shares of their common brightness. */
  readonly colours: readonly number[]
  readonly covers: StoredCovers
}

/** What hides a face. That begins before it is seen, and ends later. */
export interface StoredCovers {
  readonly from: number
  /** Five numbers for each cover of a frame, as those of `Cover`: places in shares of both sides, lengths of the width. */
  readonly frames: readonly (readonly number[])[]
}

export function storedCovers(
  covers: ReadonlyMap<number, readonly Cover[]>,
  { width, height }: { width: number; height: number },
): StoredCovers {
  const from = Math.min(...covers.keys())
  const frames = Array.from({ length: Math.max(...covers.keys()) - from + 1 }, (_, at) =>
    (covers.get(from + at) ?? []).flatMap(({ x, y, across, down, angle }) => [
      ...[x / width, y / height, across / width, down / width, angle],
    ]),
  )
  return { from, frames }
}

/** The looked-at frame that shows at a second of the file. Files and decoders round their times differently. */
export const frameAt = ({ seconds }: Pick<FilmFaces, 'seconds'>, second: number): number =>
  Math.max(
    0,
    seconds.findLastIndex((one) => one <= second + 0.002),
  )

export const seenOn = ({ from, seen }: Pick<Track, 'from' | 'seen'>, frame: number): Seen | null =>
  seen[frame - from] ?? null

/** The track of the face that is seen at a place, in pixels. */
export function trackAt({ tracks }: FilmFaces, frame: number, x: number, y: number): number {
  const near = tracks.flatMap((track, at) => {
    const seen = seenOn(track, frame)
    const far = seen ? Math.hypot(seen.x - x, seen.y - y) / seen.size : 9
    return far < 1.2 ? [{ at, far }] : []
  })
  return near.sort((one, two) => one.far - two.far)[0]?.at ?? -1
}

/** Two covers so near to each other, in their own width, are of one head that moves. */
const sameHead = 1.5
/** What moves farther than this in its own width, or changes its size by more, can be two heads with a cut between them. */
const [quietWay, quietChange] = [0.4, 0.25]
/** How much larger the cover is in the middle between two frames that were looked at. */
const betweenRoom = 0.05

/** What hides a face at a second of the file. Between two frames that were looked at, a head is on its way. */
export function coversAt({ seconds }: Pick<FilmFaces, 'seconds'>, { covers }: Track, second: number): Cover[] {
  const at = frameAt({ seconds }, second)
  const [before, after] = [at, at + 1].map((frame) => coversIn(covers.frames[frame - covers.from])) as [
    Cover[],
    Cover[],
  ]
  const share = clamp((second - seconds[at]!) / (seconds[at + 1]! - seconds[at]!) || 0)
  if (share < 0.05) return before
  const joined = before.flatMap((one) => {
    const next = after.find((two) => Math.hypot(one.x - two.x, one.y - two.y) < sameHead * one.across)
    if (!next) return [one]
    after.splice(after.indexOf(next), 1)
    const room = 1 + betweenRoom * 4 * share * (1 - share)
    const middle = {
      x: mix(one.x, next.x, share),
      y: mix(one.y, next.y, share),
      across: mix(one.across, next.across, share) * room,
      down: mix(one.down, next.down, share) * room,
      angle: mix(one.angle, next.angle, share),
    }
    const isQuiet =
      Math.hypot(one.x - next.x, one.y - next.y) < quietWay * one.across &&
      Math.abs(Math.log(one.across / next.across)) < quietChange
    return isQuiet ? [middle] : [one, middle, next]
  })
  return [...joined, ...after]
}

const coversIn = (numbers: readonly number[] = []): Cover[] =>
  Array.from({ length: numbers.length / 5 }, (_, index) => {
    const [x, y, across, down, angle] = numbers.slice(5 * index) as [number, number, number, number, number]
    return { x, y, across, down, angle }
  })
