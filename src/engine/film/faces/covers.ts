import type { Cover } from '@/engine/film/faces/cover'
import { coversAt, type FilmFaces, frameAt, trackAt } from '@/engine/film/faces/filmFaces'
import type { FaceBlurConfig, TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import type { HiddenFaces } from '@/engine/film/scene'

/** A face that was chosen: its middle and size in shares of the picture, and the second of the file in which it was seen. */
export type ChosenFace = FaceBlurConfig['targetFaces'][number]

/**
 * Where it is written down who shows when in an item's file, and what hides them. Versions that only sound other have the same
 * pictures, so their faces need not be found again.
 */
export const facesFile = (item: TimelineItem): string => `${versionFolder(item, item.thumbnailVersion)}heads.json`

export const isFacesFile = (path: string): boolean => path.endsWith('/heads.json')

export interface FaceJob {
  /** A film or a photo. */
  readonly path: string
  /** Where it is written down who shows when; read where it is there already. */
  readonly facesPath: string
  /** What is known of it while the search goes on. */
  readonly searchedPath: string
}

export function faceJobFor(item: TimelineItem, folder: string): FaceJob {
  const facesPath = filmFilePath(folder, facesFile(item))
  const searchedPath = facesPath.replace(/heads\.json$/, 'heads_searched.json')
  return { path: filmFilePath(folder, mediumOf(item)), facesPath, searchedPath }
}

export const trackOf = (faces: FilmFaces, { cx, cy, t = 0 }: ChosenFace): number =>
  trackAt(faces, frameAt(faces, t), cx * faces.width, cy * faces.height)

/** Before the faces are found, one knows where a chosen one is only on the frame on which it was chosen. */
const sameFrame = 0.02
/** A frame that begins earlier still shows then. */
const longestFrame = 0.1

const coverWhereChosen = ({ cx, cy, w }: ChosenFace): Cover => ({
  ...{ x: cx, y: cy, angle: 0 },
  ...{ across: 0.8 * w, down: 0.95 * w },
})

/** What hides the chosen faces at a second of the file; "all" where nobody knows where one of them is. */
export function hidingAt(
  { faces, from, to }: HiddenFaces,
  known: FilmFaces | null,
  second: number,
): readonly Cover[] | 'all' {
  if (second < from - longestFrame || second > to) return []
  if (!known) return faces.every(({ t = 0 }) => Math.abs(second - t) < sameFrame) ? faces.map(coverWhereChosen) : 'all'
  const tracks = [...new Set(faces.map((face) => trackOf(known, face)))].map((at) => known.tracks[at])
  // Somebody who was chosen long ago may be nobody to the search of today.
  return tracks.every((track) => track !== undefined)
    ? tracks.flatMap((track) => coversAt(known, track, second))
    : 'all'
}
