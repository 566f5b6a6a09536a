import type { Place, Seen } from '@/engine/film/faces/faceLooks'
import type { FilmFaces, Track } from '@/engine/film/faces/faceTracks'

/** An ellipse that hides a head: its middle, half its width and height, and its lean, in pixels of the frame. */
export interface Cover {
  readonly x: number
  readonly y: number
  readonly across: number
  readonly down: number
  readonly angle: number
}

/** From the hairline to the chin and from ear to ear. */
export function coverOf({ x, y, size, angle, room }: Place & { readonly angle: number; readonly room: number }): Cover {
  const up = 0.07 * size
  // The less is known, the rounder it is.
  const round = Math.min(1, (room - 1) * 2)
  return {
    x: x + Math.sin(angle) * up,
    y: y - Math.cos(angle) * up,
    across: size * (0.72 + 0.16 * round) * room,
    down: size * 0.88 * room,
    angle,
  }
}

export const seenOn = ({ from, seen }: Track, frame: number): Seen | null => seen[frame - from] ?? null

/** The looked-at frame that shows at a second of the file. Files and decoders round their times differently. */
export const frameAt = ({ seconds }: Pick<FilmFaces, 'seconds'>, second: number): number =>
  Math.max(
    0,
    seconds.findLastIndex((one) => one <= second + 0.002),
  )

/** The track of the face that is seen at a place, in pixels. */
export function trackAt({ tracks }: FilmFaces, frame: number, x: number, y: number): number {
  const near = tracks.flatMap((track, at) => {
    const seen = seenOn(track, frame)
    const far = seen ? Math.hypot(seen.x - x, seen.y - y) / seen.size : 9
    return far < 1.2 ? [{ at, far }] : []
  })
  return near.sort((one, two) => one.far - two.far)[0]?.at ?? -1
}
