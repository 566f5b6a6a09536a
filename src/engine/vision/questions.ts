import { warmedUp } from '@/engine/vision/fill/fill'
import type { Face } from '@/engine/vision/seen'
import type { SessionState } from '@/engine/vision/session'
import { browserSessions } from '@/engine/vision/trained/browserSessions'

// These are answered at once, beside whatever is running.

export const faces = (session: SessionState): Promise<Face[]> => session.needBase().faces()

export const size = async (session: SessionState): Promise<{ width: number; height: number }> => {
  const { width, height } = session.needBase().pixels
  return { width, height }
}

let ready: Promise<void> | null = null

export const readyToFill = (_session: SessionState): Promise<void> => {
  ready ??= warmedUp(browserSessions).catch((error: unknown) => {
    ready = null
    throw error
  })
  return ready
}
