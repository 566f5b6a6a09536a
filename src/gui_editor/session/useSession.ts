import { createContext, useContext } from 'react'
import type { EditSession } from '@/gui_editor/session/EditSession'
import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import type { PanZoomController } from '@/gui_widgets/images/panZoom'

export interface OpenEditor {
  readonly session: EditSession
  /** The element that lies exactly over the picture: tools draw their handles and strokes into it. */
  readonly overlay: HTMLElement | null
  /** The place that the picture stands in. */
  readonly stage: HTMLElement | null
  /** How the picture stands on the canvas, and who draws on it. */
  readonly zoom: PanZoomController
  /** Undo and redo look here first: a tool's strokes and boxes can be taken back before they become steps. */
  readonly setOwnHistory: (history: StepHistory | null) => void
}

export const EditorContext = createContext<OpenEditor | null>(null)

/** The editor that a panel stands in. */
export function useEditor(): OpenEditor {
  const editor = useContext(EditorContext)
  if (!editor) throw new Error('A tool was shown outside of an editor')
  return editor
}

export const useSession = (): EditSession => useEditor().session
