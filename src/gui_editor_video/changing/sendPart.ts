import { engine } from '@/app/environment'
import { JobCancelledException } from '@/app/errors'
import { newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { mediumOf } from '@/engine/film/filmFiles'
import { fileSecond } from '@/engine/film/times'
import type { Size } from '@/engine/media/frameSize'
import { type FilePart, fileEnd } from '@/gui_editor_video/film/edits/changePart'
import type { DrawnIn } from '@/gui_editor_video/film/edits/replace'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { clamp } from '@/platform/numbers'

/** A sentence or a template changes at most so much of a clip at once. */
export const longestPart = 8
/** Less than this around the part is sent along: cutting it off would change nothing that anybody sees or pays. */
const leastLeftOut = 0.15
const longestSide = 1920
/** As sharp as what a camera writes. */
export const sharpSettings = { bitrate: 20_000_000, audioBitrate: 192_000 }

/** The part of its file that an item shows, whatever its speed. */
export const shownPart = (item: TimelineItem): FilePart => ({
  from: fileSecond(item, 0),
  to: fileSecond(item, item.durationSec),
})

export const secondsOf = ({ from, to }: FilePart): number => to - from

/**
 * So much of a part as may be changed at once, from a second on, as far as there is enough behind it. It begins and ends with
 * the part where only a few frames lie between: left as they were, they would flash.
 */
export function windowAt(part: FilePart, second: number): FilePart {
  const last = part.to - longestPart
  if (last - part.from <= leastLeftOut) return part
  const wanted = clamp(second, part.from, last)
  const from = [part.from, last].find((edge) => Math.abs(wanted - edge) <= leastLeftOut) ?? wanted
  return { from, to: from + longestPart }
}

/** As large as a picture may be sent, in the even sides that encoders take; null for one that stays as it is. */
export function evenFitSize({ width, height }: Size, side: number): Size | null {
  if (!(side > 0 && width > 0 && height > 0) || Math.max(width, height) <= side) return null
  const scale = side / Math.max(width, height)
  const even = (length: number) => Math.floor(length * scale + 1e-9) & ~1
  return { width: even(width), height: even(height) }
}

/** Whether the file can be sent as it is. */
export function isSentWhole(item: TimelineItem, part: FilePart): boolean {
  const size = { width: item.sourceWidth, height: item.sourceHeight }
  return !isPicture(item) && fileEnd(item) - secondsOf(part) <= leastLeftOut && evenFitSize(size, longestSide) === null
}

/**
 * The part alone, as it was filmed but for what is `drawn` into it: its speed, looks and place belong to the clip, which keeps
 * them.
 */
export function filmOfPart(item: TimelineItem, part: FilePart, drawn: DrawnIn = {}): VideoProjectDocument {
  const { clipId, mediaClipId, activeVersion, thumbnailVersion, sourceWidth, sourceHeight, fps } = item
  const clip = newItem({
    ...{ clipId, mediaClipId, activeVersion, thumbnailVersion, sourceWidth, sourceHeight, fps },
    ...drawn,
    label: '',
    startSec: 0,
    durationSec: secondsOf(part),
    trimStartSec: part.from,
    contentDurationSec: fileEnd(item),
    ...(isPicture(item) && { isImage: true, imageSourcePath: mediumOf(item) }),
  })
  return { ...emptyFilm(), videoClips: [clip], canvasWidth: sourceWidth, canvasHeight: sourceHeight }
}

/** Writes the part into a file of its own. The person sees how far that is, and may give it up. */
export async function writePart(
  session: FilmSession,
  item: TimelineItem,
  part: FilePart,
  path: string,
  drawn: DrawnIn = {},
): Promise<void> {
  const { sourceWidth: width, sourceHeight: height } = item
  const size = evenFitSize({ width, height }, longestSide) ?? { width: width & ~1, height: height & ~1 }
  const isWritten = await session.operations.waitFor(async (watch) => {
    const film = filmOfPart(item, part, drawn)
    await engine().writeFilm(film, session.procFolder, path, { ...size, ...sharpSettings, fps: item.fps || 30 }, watch)
    return true
  })
  if (!isWritten) throw new JobCancelledException('The clip was not cut to its end')
}
