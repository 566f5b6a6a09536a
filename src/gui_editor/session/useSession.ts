import { createContext, useContext } from 'react'
import { type EditingStage, useStage } from '@/editing/canvas/stage'
import type { EditSession } from '@/gui_editor/session/EditSession'

export const SessionContext = createContext<EditSession | null>(null)

/** The photo that a panel works on. */
export function useSession(): EditSession {
  const session = useContext(SessionContext)
  if (!session) throw new Error('A photo tool was shown outside of the photo editor')
  return session
}

/** The same with the stage that the photo stands on. */
export const useEditor = (): EditingStage & { readonly session: EditSession } => ({
  ...useStage(),
  session: useSession(),
})
