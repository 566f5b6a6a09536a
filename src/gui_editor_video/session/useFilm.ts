import { createContext, useCallback, useContext, useSyncExternalStore } from 'react'
import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { find } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { type Notifier, useValue } from '@/platform/notifier'

export const FilmContext = createContext<FilmSession | null>(null)

/** The session of the film that a panel stands in. */
export function useFilmSession(): FilmSession {
  const session = useContext(FilmContext)
  if (!session) throw new Error('A tool of the video editor was shown outside of it')
  return session
}

/** The film as it shows now, also while a finger changes it. */
export const useFilm = (): VideoProjectDocument => useValue(useFilmSession().shown)

/** The chosen item as it shows now. */
export function useSelectedItem(): TimelineItem | null {
  const session = useFilmSession()
  const selected = useValue(session.selected)
  return find(useValue(session.shown), selected)?.item ?? null
}

/** Something that follows from the film alone: drawn anew only when the answer changes. */
export function useOfFilm<T>(read: (film: VideoProjectDocument) => T): T {
  const { shown } = useFilmSession()
  return useSyncExternalStore(
    useCallback((changed) => shown.listen(changed), [shown]),
    () => read(shown.value),
  )
}

/** Something that follows from the session, such as "is there a keyframe here": drawn anew only when the answer changes. */
export function useOf<T>(read: (session: FilmSession) => T): T {
  const session = useFilmSession()
  return useSyncExternalStore(
    useCallback(
      (changed) => {
        const sources = [session.shown, session.playhead, session.selected, session.zoom, session.alone]
        const stops = sources.map((one) => (one as Notifier<unknown>).listen(changed))
        stops.push(session.changes.listen(changed), session.levels.changes.listen(changed))
        return () => {
          for (const stop of stops) stop()
        }
      },
      [session],
    ),
    () => read(session),
  )
}
