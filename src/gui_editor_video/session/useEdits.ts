import { useRef } from 'react'
import type { FilmEdit } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'

/**
 * Shows what the open tool does, one edit after the other. One of the same kind as the last takes its place, as those of a
 * slider on its way do.
 */
export function useEdits(): (kind: string, edit: FilmEdit) => void {
  const session = useFilmSession()
  const shown = useRef<readonly { kind: string; edit: FilmEdit }[]>([])
  return (kind, edit) => {
    // An undo has taken all of them back.
    const earlier = session.isMoving ? shown.current : []
    const others = earlier.at(-1)?.kind === kind ? earlier.slice(0, -1) : earlier
    const edits = [...others, { kind, edit }]
    shown.current = edits
    session.preview((film) => edits.reduce((next, { edit }) => edit(next), film))
  }
}
