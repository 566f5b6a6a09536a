import { useEffect } from 'react'
import type { EditSession } from '@/gui_editor/session/EditSession'

/** For tools that close holes: what does so is loaded while a person still marks them. */
export function useReadyToFill(session: EditSession): void {
  useEffect(() => {
    // Whatever fails here fails again where the person can be told.
    void session.ask((vision) => vision.readyToFill()).catch(() => {})
  }, [session])
}
