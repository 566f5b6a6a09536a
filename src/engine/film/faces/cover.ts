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

/** The scene that a frame belongs to: from its first frame up to the next scene's. */
export const shotAround = ({ cuts, seconds }: Pick<FilmFaces, 'cuts' | 'seconds'>, frame: number) => ({
  start: cuts.findLast((cut) => cut <= frame) ?? 0,
  end: cuts.find((cut) => cut > frame) ?? seconds.length,
})

/** So many frames a head is hidden that nobody sees. What is mostly no head is soon let go. */
export const holdOf = (track: Track | undefined): number => (track?.isDoubtful ? 4 : 45)

/** The track of the face that is seen at a place, in pixels. */
export function trackAt({ tracks }: FilmFaces, frame: number, x: number, y: number): number {
  const near = tracks.flatMap((track, at) => {
    const seen = seenOn(track, frame)
    const far = seen ? Math.hypot(seen.x - x, seen.y - y) / seen.size : 9
    return far < 1.2 ? [{ at, far }] : []
  })
  return near.sort((one, two) => one.far - two.far)[0]?.at ?? -1
}
