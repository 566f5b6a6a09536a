/*
 * Writes an info.json for media versions that have none, and enters the peak of a sound into the
 * film once it is measured. Both are tried at the start and again whenever the session changes, so
 * items that come later are covered, until the returned function ends the listening.
 */
import { engine, platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { itemsIn, mediaItems, type TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import { setPeak } from '@/gui_editor_video/film/edits/sound'
import { mediaInfoOf, pictureInfoOf } from '@/gui_editor_video/film/mediaInfo'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import type { Stop } from '@/platform/notifier'

/** Stores what is known of a film's files, for whoever reads the project: what each version holds, and how loud sounds are. */
export function keepFacts(session: FilmSession): Stop {
  const known = new Set<string>()
  const look = () => {
    for (const item of mediaItems(session.kept)) {
      const path = `${session.procFolder}${versionFolder(item)}info.json`
      if (known.has(path) || platform().files.has(path)) continue
      // Marked before the probe ends, so that a change in between starts no second one. A failed
      // attempt is not repeated while this session lasts.
      known.add(path)
      // The film is whole without it.
      noteInfo(session, item, path).catch((error) => logWarning(`No "${path}"`, error))
    }
  }
  const hear = () => {
    for (const { audioFilePath: path, peakAmplitude } of itemsIn(session.kept, 'sounds')) {
      // A peak of 0 is a number and gets stored, too; a sound without one is asked for again when
      // the levels change.
      const peak = path && peakAmplitude === undefined && session.levels.peakOf(filmFilePath(session.procFolder, path))
      if (typeof peak === 'number') session.media.amend((film) => setPeak(film, path!, peak))
    }
  }
  look()
  hear()
  const stops = [session.changes.listen(look), session.changes.listen(hear), session.levels.changes.listen(hear)]
  return () => {
    for (const stop of stops) stop()
  }
}

async function noteInfo({ procFolder, project }: FilmSession, item: TimelineItem, path: string): Promise<void> {
  const { sourceWidth: width, sourceHeight: height } = item
  const probe = isPicture(item) ? null : await engine().probe(filmFilePath(procFolder, mediumOf(item)))
  const info = isPicture(item) ? pictureInfoOf({ width, height }) : probe && mediaInfoOf(probe)
  // The probe takes time in which the project may go, so this is checked only now.
  if (info && project.exists) await platform().files.write(path, JSON.stringify(info))
}
