import { type RefObject, useEffect } from 'react'

/** Where somebody has begun to go through a part. Who is there has not lost their place. */
const beginnings = new WeakSet<Element>()

/**
 * Whoever opens a part of a page by keys goes on in it: the focus begins there, and comes back to what has opened it.
 * `opened` tells one thing in that place from the next.
 */
export function useOpenedFocus(part: RefObject<HTMLElement | null>, opened: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const opener = document.activeElement as HTMLElement | null
    const element = part.current
    if (!element || !opener?.matches(':focus-visible') || element.contains(opener)) return
    beginnings.add(element)
    element.focus({ preventScroll: true })
    return () => {
      // What was open is still going: only then it shows whether somebody has lost their place.
      setTimeout(() => {
        const { activeElement: now } = document
        const isLost = !now || now === document.body || (now.matches('[tabindex="-1"]') && !beginnings.has(now))
        if (isLost && opener.isConnected && opener.tabIndex >= 0) opener.focus({ preventScroll: true })
      })
    }
  }, [part, opened])
}
