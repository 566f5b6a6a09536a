import type { VideoProjectDocument } from '@/engine/film/film'
import { type ClipSource, newClip, placeClip } from '@/gui_editor_video/film/edits/add'

/** A film with more clips, behind the one that is named or at the end. */
export function withClips(
  film: VideoProjectDocument,
  sources: readonly ClipSource[],
  behind?: string,
): VideoProjectDocument {
  const ids = sources.map((_, at) => `clip_${film.nextClipId + at}`)
  const numbered = { ...film, nextClipId: film.nextClipId + sources.length }
  return sources.reduce((next, source, at) => placeClip(next, newClip(ids[at]!, source), { ids, behind }), numbered)
}
