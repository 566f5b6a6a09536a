import { createContext, useContext } from 'react'
import type { EditSession } from '@/gui_editor/session/EditSession'

export interface OpenEditor {
  readonly session: EditSession
  /** The element that lies exactly over the picture: tools draw their handles and strokes into it. */
  readonly overlay: HTMLElement | null
}

export const EditorContext = createContext<OpenEditor | null>(null)

/** The session of the editor that a panel stands in. */
export function useSession(): EditSession {
  const editor = useContext(EditorContext)
  if (!editor) throw new Error('A tool was shown outside of an editor')
  return editor.session
}
