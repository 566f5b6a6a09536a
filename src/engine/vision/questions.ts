import type { Face } from '@/engine/vision/models'
import type { SessionState } from '@/engine/vision/session'

// These are answered at once, beside whatever is running.

export const faces = (session: SessionState): Promise<Face[]> => session.needBase().faces()

export const size = async (session: SessionState): Promise<{ width: number; height: number }> => {
  const { width, height } = session.needBase().pixels
  return { width, height }
}
