import type { Stop, Value } from '@/platform/notifier'

interface Stack {
  /** How many steps back there are. */
  depth: Value<number>
  /** One step back as a person asks for it; false when it was refused. */
  leave(): Promise<boolean>
}

/** Often something opens right after something else has closed: the entry is the new one's then. */
const settleMs = 300

/**
 * Keeps as many entries in the browser's history as the app has steps back, so that the back button closes the top
 * page, sheet or dialog. History calls finish later and out of order with pushes, therefore there is a single place
 * that compares what is with what should be, and it waits for each move to end.
 */
export function followHistory(stack: Stack): Stop {
  const at = () => (history.state as { depth?: number } | null)?.depth ?? 0
  let depth = 0
  let moving = false
  let settling: ReturnType<typeof setTimeout> | undefined
  history.replaceState({ depth: 0 }, '')

  const reconcile = () => {
    if (moving) return
    const wanted = stack.depth.value
    while (depth < wanted) history.pushState({ depth: ++depth }, '')
    clearTimeout(settling)
    if (depth > wanted) settling = setTimeout(goBack, settleMs)
  }
  const goBack = async () => {
    moving = true
    const by = stack.depth.value - depth
    const entry = 'navigation' in window ? navigation.entries()[navigation.currentEntry!.index + by] : undefined
    if (!entry) return history.go(by)
    // Named instead of counted: together with a person's own step that is on its way it would lead out of the app.
    const { committed, finished } = navigation.traverseTo(entry.key)
    await Promise.allSettled([committed, finished])
    // Nothing is told of a move to where one is already.
    setTimeout(() => moving && moved())
  }
  const moved = async () => {
    clearTimeout(settling)
    const before = depth
    depth = at()
    if (moving) {
      moving = false
    } else {
      for (let steps = before - depth; steps > 0; steps--) if (!(await stack.leave())) break
    }
    reconcile()
  }
  // A step back would end the loading of the next page, and somebody who reloads this one would stay on it.
  const unloads = () => clearTimeout(settling)
  const stopListening = stack.depth.listen(reconcile)
  addEventListener('popstate', moved)
  addEventListener('beforeunload', unloads)
  reconcile()
  return () => {
    moving = false
    clearTimeout(settling)
    stopListening()
    removeEventListener('popstate', moved)
    removeEventListener('beforeunload', unloads)
  }
}
