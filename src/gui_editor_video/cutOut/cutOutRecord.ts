import type { JsonObject } from '@/app/json'
import { mediaItems, type VideoProjectDocument } from '@/engine/film/film'
import type { ClipNote } from '@/gui_editor_video/results/resultKind'

/** What was marked on one frame: the second of the file, and the file of its mask. */
export interface StoredMark {
  readonly second: number
  readonly mask: string
}

/** What belongs to a matte. It lies beside it, under the same name, and stays there: one goes on from its marks. */
export interface CutOutRecord extends ClipNote {
  readonly marks: readonly StoredMark[]
  readonly rangeStartPos?: number
  readonly rangeEndPos?: number
  /** The matte is in the film, or nobody wants it any more. */
  readonly isDone?: boolean
}

export const recordOf = (mattePath: string): string => mattePath.replace(/\.mp4$/, '.json')
export const matteOf = (recordPath: string): string => recordPath.replace(/\.json$/, '.mp4')

export function readRecord(json: JsonObject, path: string, film: VideoProjectDocument): CutOutRecord {
  if (typeof json.clipId !== 'string' || !Array.isArray(json.marks)) throw new TypeError('A field is missing')
  const record = json as unknown as CutOutRecord
  if (record.others) return record
  // An older version noted only the clip itself.
  const { clipId, version } = record
  const others = mediaItems(film).flatMap((one) => (one.clipId === clipId ? [] : one.clipId))
  return { ...record, medium: path.split('/')[1]!, version, others, fileSeconds: 0 }
}
