import { type ReactNode, useContext } from 'react'
import { createPortal } from 'react-dom'
import { StageContext } from '@/editing/canvas/stage'

/**
 * Lays what a tool needs over the picture, exactly as large as it: places are percentages, under any zoom. The layer takes
 * no touches itself; parts that do have `pointer-events: auto`.
 */
export function OverPicture({ children }: { children: ReactNode }) {
  const overlay = useContext(StageContext)?.overlay
  return overlay ? createPortal(children, overlay) : null
}

/** Lays something over the whole place of the picture, which does not zoom with it. */
export function OverStage({ children }: { children: ReactNode }) {
  const stage = useContext(StageContext)?.stage
  return stage ? createPortal(children, stage) : null
}
