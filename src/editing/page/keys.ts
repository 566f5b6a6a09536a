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
 * What the keys do on a page. Those that lie above it, such as a sheet, keep them for themselves, and so does a field that
 * one writes in.
 */
export function usePageKeys(press: (event: KeyboardEvent) => void): void {
  const route = useRoute()
  const latest = useLatest(press)
  useEffect(() => {
    const listener = (event: KeyboardEvent) => {
      // Asked now: the sheet that a key closes is gone before the page is drawn again.
      if (event.defaultPrevented || (route && navigator().top?.key !== route.key)) return
      if (!(event.target as HTMLElement).matches?.(writes)) latest.current(event)
    }
    addEventListener('keydown', listener)
    return () => removeEventListener('keydown', listener)
  }, [route, latest])
}

/** Undo, redo and escape, as on every desk. `onEscape` answers whether there was anything to let go of. */
export function useKeys(histories: readonly StepHistory[], onEscape: () => boolean): void {
  usePageKeys((event) => {
    const command = event.ctrlKey || event.metaKey
    const key = event.key.toLowerCase()
    const redoes = command && (key === 'y' || (key === 'z' && event.shiftKey))
    if (redoes || (command && key === 'z')) {
      event.preventDefault()
      void (redoes ? redoResult(histories) : undoResult(histories))
    } else if (key === 'escape' && onEscape()) event.preventDefault()
  })
}
