import { type Cover, coverOf, frameAt, holdOf, shotAround, trackAt } from '@/engine/film/faces/cover'
import type { FilmFaces } from '@/engine/film/faces/faceTracks'
import type { FaceBlurConfig, TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import type { HiddenFaces } from '@/engine/film/scene'
import { clamp, mix } from '@/platform/numbers'

/** A face that was chosen: its middle and size in shares of the picture, and the second of the file in which it was seen. */
export type ChosenFace = FaceBlurConfig['targetFaces'][number]

// Versions that only sound other have the same pictures, so their faces need not be found again.
const folderOf = (item: TimelineItem): string => versionFolder(item, item.thumbnailVersion)

/** Where it is written down who shows when in an item's file. */
export const facesFile = (item: TimelineItem): string => `${folderOf(item)}faces.json`

/** Where it is written down what hides one of its faces. */
export const coversFile = (item: TimelineItem, { cx, cy, t = 0 }: ChosenFace): string =>
  `${folderOf(item)}covers_${[t, cx, cy].map((value) => Math.round(value * 1000)).join('_')}.json`

export interface FaceJob {
  /** A film or a photo. */
  readonly path: string
  /** Where it is written down who shows when; read where it is there already. */
  readonly facesPath: string
  /** Faces to follow, each with the file that tells what hides it. */
  readonly covers: readonly { readonly face: ChosenFace; readonly path: string }[]
}

export const isCoversFile = (path: string): boolean => /\/covers_[^/]+\.json$/.test(path)

/** What finds all faces of an item's file, and follows those of its hidden ones whose covers `isMissing`. */
export function faceJobFor(item: TimelineItem, folder: string, isMissing: (path: string) => boolean): FaceJob {
  const covers = (item.faceBlurConfig?.targetFaces ?? []).flatMap((face) => {
    const path = filmFilePath(folder, coversFile(item, face))
    return isMissing(path) ? { face, path } : []
  })
  return { path: filmFilePath(folder, mediumOf(item)), facesPath: filmFilePath(folder, facesFile(item)), covers }
}

/** What hides one face through a whole file. */
export interface StoredCovers {
  /** When each of the looked-at frames begins to show. */
  readonly seconds: readonly number[]
  /** Five numbers for each cover of a frame, as those of `Cover`: places in shares of both sides, lengths of the width. */
  readonly covers: readonly (readonly number[])[]
}

export const storedCovers = (
  path: readonly (readonly Cover[])[],
  seconds: readonly number[],
  { width, height }: { width: number; height: number },
): StoredCovers => ({
  seconds,
  covers: path.map((covers) =>
    covers.flatMap(({ x, y, across, down, angle }) =>
      [x / width, y / height, across / width, down / width, angle].map((value) => Math.round(value * 1e4) / 1e4),
    ),
  ),
})

/** Two covers so near to each other, in their own width, are of one head that moves. */
const sameHead = 1.5
/** How much larger the cover is in the middle between two frames that were looked at. */
const betweenRoom = 0.05

/** What hides the face on the frame of that second. Between two that were looked at, a head is on its way. */
export function coversAt({ seconds, covers }: StoredCovers, second: number): Cover[] {
  const at = frameAt({ seconds }, second)
  const [before, after] = [coversIn(covers[at]), coversIn(covers[at + 1])]
  const share = clamp((second - seconds[at]!) / (seconds[at + 1]! - seconds[at]!) || 0)
  if (share < 0.05) return before
  const joined = before.map((one) => {
    const next = after.find((two) => Math.hypot(one.x - two.x, one.y - two.y) < sameHead * one.across)
    if (!next) return one
    after.splice(after.indexOf(next), 1)
    const room = 1 + betweenRoom * 4 * share * (1 - share)
    return {
      x: mix(one.x, next.x, share),
      y: mix(one.y, next.y, share),
      across: mix(one.across, next.across, share) * room,
      down: mix(one.down, next.down, share) * room,
      angle: mix(one.angle, next.angle, share),
    }
  })
  return [...joined, ...after]
}

const coversIn = (numbers: readonly number[] = []): Cover[] =>
  Array.from({ length: numbers.length / 5 }, (_, index) => {
    const [x, y, across, down, angle] = numbers.slice(5 * index) as [number, number, number, number, number]
    return { x, y, across, down, angle }
  })

const sameFrame = 0.02

/**
 * Around its sights a face is hidden where it would be if it went on as it did, with each frame a little more. Its speed is
 * taken from so many frames.
 */
const [roughGrowth, speedFrames] = [0.03, 5]

/**
 * What hides a face until it is followed: where it was seen, with room around. Null for one that was not found among the
 * others.
 */
export function roughCovers(faces: FilmFaces, { cx, cy, t = 0 }: ChosenFace): StoredCovers | null {
  const track = faces.tracks[trackAt(faces, frameAt(faces, t), cx * faces.width, cy * faces.height)]
  if (!track) return null
  const path: Cover[][] = faces.seconds.map(() => [])
  const last = track.seen.length - 1
  const shot = shotAround(faces, track.from)
  const hold = holdOf(track)
  for (const [at, seen] of track.seen.entries()) {
    if (!seen) continue
    for (const step of [-1, 1]) {
      const before = track.seen[clamp(at - step * speedFrames, 0, last)] ?? seen
      for (let away = 1; away <= hold && !track.seen[at + step * away]; away++) {
        const [x, y] = [seen.x - before.x, seen.y - before.y].map((way) => (way / speedFrames) * away) as [
          number,
          number,
        ]
        const room = 1.15 + away * roughGrowth
        path[track.from + at + step * away]?.push(coverOf({ ...seen, x: seen.x + x, y: seen.y + y, room }))
      }
    }
    path[track.from + at]!.push(coverOf({ ...seen, room: 1.15 }))
  }
  const inShot = path.map((covers, frame) => (frame >= shot.start && frame < shot.end ? covers : []))
  return storedCovers(inShot, faces.seconds, faces)
}

/** Until a face is followed, one knows where it is only on the frame on which it was chosen. */
const coversWhereChosen = ({ cx, cy, w, t = 0 }: ChosenFace, second: number): Cover[] | null =>
  Math.abs(second - t) < sameFrame ? [{ x: cx, y: cy, across: 0.8 * w, down: 0.95 * w, angle: 0 }] : null

/**
 * All that is known of how to hide a face: its whole way, else where it was seen, else nothing. `read` answers null for a
 * file that is not there yet, or damaged.
 */
export async function knownCovers(
  { face, path }: HiddenFaces['faces'][number],
  known: string,
  read: <T>(path: string) => Promise<T | null>,
): Promise<StoredCovers | null> {
  const followed = await read<StoredCovers>(path)
  const all = followed ? null : await read<FilmFaces>(known)
  return followed ?? (all && roughCovers(all, face))
}

/** A frame that begins earlier still shows then. */
const longestFrame = 0.1

/** What hides the chosen faces at a second of the file; "all" while nobody knows where one of them is. */
export function hidingAt(
  { faces, from, to }: HiddenFaces,
  covers: readonly (StoredCovers | null)[],
  second: number,
): readonly Cover[] | 'all' {
  if (second < from - longestFrame || second > to) return []
  const each = faces.map(({ face }, at) =>
    covers[at] ? coversAt(covers[at], second) : coversWhereChosen(face, second),
  )
  return each.includes(null) ? 'all' : each.flatMap((one) => one!)
}
