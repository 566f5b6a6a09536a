import { createContext, useContext, useEffect, useState, useSyncExternalStore } from 'react'
import type { Collage } from '@/gui_collage/layout/collage'
import type { CollageStyleSettings } from '@/gui_collage/layout/collageStyle'
import type { CollageSession } from '@/gui_collage/session/CollageSession'
import type { Notifier } from '@/platform/notifier'

export const CollageContext = createContext<CollageSession | null>(null)

/** The session of the collage that a panel stands in. */
export function useCollageSession(): CollageSession {
  const session = useContext(CollageContext)
  if (!session) throw new Error('A collage tool was shown outside of a collage')
  return session
}

/** The collage with its session. A finger on its way does not draw the panels again. */
export function useCollage(): { session: CollageSession; collage: Collage } {
  const session = useCollageSession()
  useChanges(session.changes)
  return { session, collage: session.kept }
}

/** The style as it shows now, also while a slider moves. */
export function useShownStyle(): CollageStyleSettings {
  const { shown } = useCollageSession()
  return useSyncExternalStore(
    (changed) => shown.listen(changed),
    () => shown.value.style,
  )
}

/** Draws the component again whenever `changes` tells of something. */
export function useChanges(changes: Notifier): void {
  const [, redraw] = useState(0)
  useEffect(() => changes.listen(() => redraw((count) => count + 1)), [changes])
}
