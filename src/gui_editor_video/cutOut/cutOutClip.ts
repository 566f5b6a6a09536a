/*
 * Starts the job that makes the matte of a clip, and reads back the marks that an earlier matte
 * was made with. The path of the matte is settled first, and the record and the new masks take
 * their names from it, so that one path leads to all of them. The record is handed to the film's
 * results together with a function that stores the masks and starts the job; how the matte gets
 * into the film is told in `cutOuts`.
 */
import { platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import { maskName } from '@/gui_editor_video/changing/changeClip'
import { readRecord, recordOf, type StoredMark } from '@/gui_editor_video/cutOut/cutOutRecord'
import { cutOuts } from '@/gui_editor_video/cutOut/cutOuts'
import { fileEnd, sentClip } from '@/gui_editor_video/film/edits/changePart'
import type { FileRange } from '@/gui_editor_video/range/fileRange'
import { filmResults } from '@/gui_editor_video/results/FilmResults'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { startLateJob } from '@/jobs/lateResults'
import { nextTimeMs } from '@/platform/files'
import { clamp } from '@/platform/numbers'

/** The marks that a clip was cut out with. */
export async function marksOf(
  { procFolder, kept }: FilmSession,
  { cutOut }: TimelineItem,
): Promise<readonly StoredMark[]> {
  const { files } = platform()
  const path = cutOut?.mattePath && recordOf(cutOut.mattePath)
  if (!path || !files.has(procFolder + path)) return []
  // `path` is passed on without `procFolder`, because `readRecord` may take the medium from its
  // second part: `clips/clip_0/0/cut_5.json` gives `clip_0`.
  const json: unknown = JSON.parse(new TextDecoder().decode(await files.read(procFolder + path)))
  return isJsonObject(json) ? readRecord(json, path, kept).marks : []
}

/** Cuts out what was marked, or everybody. `range` is the part of the file in which they stand alone. */
export async function cutOutClip(
  session: FilmSession,
  item: TimelineItem,
  marks: readonly { second: number; mask: Blob | string }[],
  range: FileRange,
): Promise<void> {
  const { procFolder, folder: project } = session
  const matte = `${versionFolder(item)}cut_${nextTimeMs()}.mp4`
  // A mask given as a string is a file from an earlier matte and is used where it lies. A new one
  // is named after this matte and its place in the list: the second mark of `cut_5.mp4` gets
  // `cut_5_1.png`.
  const stored = marks.map(({ second, mask }, at) => ({
    second,
    mask: typeof mask === 'string' ? mask : matte.replace(/\.mp4$/, `_${at}.png`),
  }))
  const record = {
    ...sentClip(session.kept, item),
    marks: stored,
    rangeStartPos: range.from,
    rangeEndPos: range.to,
  }
  await filmResults(session).start(cutOuts, recordOf(matte), record, async (outputPath) => {
    // The masks must be stored before the job starts, since its uploads are read from these paths.
    for (const [at, { mask }] of marks.entries())
      if (typeof mask !== 'string') await platform().files.write(procFolder + stored[at]!.mask, mask)
    // The whole file is sent, trimmed parts as well: shares of it say what is meant.
    const share = (second: number | undefined) => (second === undefined ? undefined : clamp(second / fileEnd(item)))
    // In a file of 8 seconds, 2 becomes 0.25, and an open end stays undefined. `maskName` names
    // both the upload and the mark, which is how the two find each other.
    await startLateJob('backgroundImage', {
      video: true,
      project,
      uploads: {
        'video.mp4': filmFilePath(procFolder, mediumOf(item)),
        ...Object.fromEntries(stored.map(({ mask }, at) => [`${maskName(at)}.png`, procFolder + mask])),
      },
      parameters: {
        start_pos: share(range.from),
        end_pos: share(range.to),
        marks: stored.map(({ second }, at) => ({ second, mask: `user:${maskName(at)}` })),
      },
      outputPath,
    })
  })
}
