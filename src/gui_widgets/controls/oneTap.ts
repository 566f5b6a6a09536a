import { useRef } from 'react'

/** Two taps within this time are one that slipped. */
const oneTapMs = 700

/**
 * Tells whether a tap counts: what costs something is not started twice by quick hands. Another price is another thing to
 * start.
 */
export function useOneTap(price?: string | number): () => boolean {
  const last = useRef({ price, at: Number.NEGATIVE_INFINITY })
  return () => {
    const at = performance.now()
    if (last.current.price === price && at - last.current.at < oneTapMs) return false
    last.current = { price, at }
    return true
  }
}
