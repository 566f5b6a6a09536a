import { platform } from '@/app/environment'
import type { JsonObject } from '@/app/json'
import { mediaItems, type VideoProjectDocument } from '@/engine/film/film'
import { itemsOfClip } from '@/gui_editor_video/film/edits/changePart'
import { setMatte } from '@/gui_editor_video/film/edits/cutOut'
import type { ResultKind, ResultNote } from '@/gui_editor_video/results/resultKind'

/** What was marked on one frame: the second of the file, and the file of its mask. */
export interface StoredMark {
  readonly second: number
  readonly mask: string
}

/** What belongs to a matte. It lies beside it, under the same name, and stays there: one goes on from its marks. */
export interface CutOutRecord extends ResultNote {
  readonly marks: readonly StoredMark[]
  readonly rangeStartPos?: number
  readonly rangeEndPos?: number
  /** The matte is in the film, or nobody wants it any more. */
  readonly isDone?: boolean
}

export const recordOf = (mattePath: string): string => mattePath.replace(/\.mp4$/, '.json')
const matteOf = (recordPath: string): string => recordPath.replace(/\.json$/, '.mp4')

export function readRecord(json: JsonObject, path: string, film: VideoProjectDocument): CutOutRecord {
  if (typeof json.clipId !== 'string' || !Array.isArray(json.marks)) throw new TypeError('A field is missing')
  const record = json as unknown as CutOutRecord
  if (record.others) return record
  // An older version noted only the clip itself.
  const { clipId, version } = record
  const others = mediaItems(film).flatMap((one) => (one.clipId === clipId ? [] : one.clipId))
  return { ...record, medium: path.split('/')[1]!, version, others, fileSeconds: 0 }
}

/** Mattes: grey films that tell who or what of a clip stands alone. */
export const cutOuts: ResultKind<CutOutRecord> = {
  jobs: ['backgroundImage'],
  working: 'video.cuttingOutOfClip',
  isNote: (path) => /\/cut_\d+\.json$/.test(path),
  read(json, path, film) {
    const record = readRecord(json, path, film)
    return record.isDone ? null : record
  },
  resultOf: matteOf,
  isIn: (film, _record, result) => mediaItems(film).some(({ cutOut }) => cutOut?.mattePath === result),
  async open(_session, record, mattePath) {
    const { rangeStartPos, rangeEndPos } = record
    const matte = { mattePath, rangeStartPos, rangeEndPos }
    return (film) => itemsOfClip(film, record).reduce((now, { clipId }) => setMatte(now, clipId, matte), film)
  },
  settle: ({ procFolder }, path, record) =>
    platform().files.write(procFolder + path, JSON.stringify({ ...record, isDone: true })),
  async drop({ procFolder }, path) {
    const { files } = platform()
    const own = procFolder + path.replace(/\.json$/, '')
    const folder = own.slice(0, own.lastIndexOf('/'))
    for (const entry of files.list(folder)) if (entry.path.startsWith(own)) await files.remove(entry.path)
  },
}
