import { useEffect } from 'react'
import { navigator } from '@/app/routing/navigator'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { redoResult, type StepHistory, undoResult } from '@/gui_widgets/bars/resultActions'
import { useRoute } from '@/gui_widgets/routeContext'
import { useValue, type Value } from '@/platform/notifier'

/** The browser asks before it closes a window in which something is still being written. */
export function useGuardedWindow(storing: Value<boolean>): void {
  const isStoring = useValue(storing)
  useEffect(() => {
    if (!isStoring) return
    const ask = (event: BeforeUnloadEvent) => event.preventDefault()
    addEventListener('beforeunload', ask)
    return () => removeEventListener('beforeunload', ask)
  }, [isStoring])
}

const writes = 'input:not([type=range]), textarea, [contenteditable]'

/**
 * Undo, redo and escape, as on every desk. What lies above the page, such as a sheet, keeps the keys for itself.
 * `onEscape` answers whether there was anything to let go of.
 */
export function useKeys(histories: readonly StepHistory[], onEscape: () => boolean): void {
  const route = useRoute()
  const latest = useLatest({ histories, onEscape })
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // Asked now: the sheet that a key closes is gone before the page is drawn again.
      if (event.defaultPrevented || (route && navigator().top?.key !== route.key)) return
      if ((event.target as HTMLElement).matches?.(writes)) return
      const { histories, onEscape } = latest.current
      const command = event.ctrlKey || event.metaKey
      const key = event.key.toLowerCase()
      const redoes = command && (key === 'y' || (key === 'z' && event.shiftKey))
      if (redoes || (command && key === 'z')) {
        event.preventDefault()
        void (redoes ? redoResult(histories) : undoResult(histories))
      } else if (key === 'escape' && onEscape()) event.preventDefault()
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [route, latest])
}
