import { useEffect, useRef } from 'react'
import { usePageKeys } from '@/editing/page/keys'
import { clipAt } from '@/gui_editor_video/film/timeline'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { canDelete, deleteItem } from '@/gui_editor_video/toolActions'

const ownArrows = 'input, select, [role=slider], [role=radio], [role=tab]'

/** Space plays, arrows go from frame to frame, and the chosen item can be deleted. */
export function useFilmKeys(view: TimelineView): void {
  const { session } = view
  const reached = useRef<EventTarget | null>(null)
  useEffect(() => {
    // Asked when it gets the focus: with the first key every button that has it looks as if it was reached by one.
    const note = ({ target }: FocusEvent) => {
      reached.current = (target as Element).matches(':focus-visible') ? target : null
    }
    addEventListener('focusin', note)
    return () => removeEventListener('focusin', note)
  }, [])
  usePageKeys((event) => {
    const target = event.target as HTMLElement
    if (event.ctrlKey || event.metaKey || event.altKey) return
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (event.key === ' ') {
      // A button that somebody has gone to by keys is pressed by this one. After a click it only has the focus by chance.
      if (target.matches('button') && target === reached.current) return
      target.blur?.()
      session.togglePlaying()
    } else if (step && !target.closest?.(ownArrows)) {
      const fps = clipAt(session.shown.value, session.playhead.value)?.fps || 30
      view.rest()
      view.scrub(session.playhead.value + step / fps)
    } else if (event.key === 'Delete' || event.key === 'Backspace') {
      if (view.isWorking || !session.selected.value || !canDelete(session)) return
      deleteItem(session)
    } else return
    event.preventDefault()
  })
}
