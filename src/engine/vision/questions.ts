import type { Face } from '@/engine/vision/models'
import type { SessionState } from '@/engine/vision/session'

// These are answered at once, beside whatever is running.

export const faces = (session: SessionState): Promise<Face[]> => session.needBase().faces()
