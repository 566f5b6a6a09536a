import { createContext, useContext } from 'react'
import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import type { PanZoomController } from '@/gui_widgets/images/panZoom'

/** Where an editor shows what is edited. Tools lay their handles and strokes over it. */
export interface EditingStage {
  /** The element that lies exactly over the picture; the canvas brings it. */
  readonly overlay: HTMLElement | null
  readonly setOverlay: (element: HTMLElement | null) => void
  /** The place that the picture stands in. */
  readonly stage: HTMLElement | null
  /** How the picture stands on the canvas, and who draws on it. */
  readonly zoom: PanZoomController
  /** Where undo and redo look, the first one that can step. */
  readonly histories: readonly StepHistory[]
  /** Undo and redo look here first: a tool's strokes and boxes can be taken back before they become steps. */
  readonly setOwnHistory: (history: StepHistory | null) => void
}

export const StageContext = createContext<EditingStage | null>(null)

/** The stage of the editor that a tool stands in. */
export function useStage(): EditingStage {
  const stage = useContext(StageContext)
  if (!stage) throw new Error('A tool was shown outside of an editor')
  return stage
}
