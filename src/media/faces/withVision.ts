import { engine } from '@/app/environment'
import type { VisionSession } from '@/engine/vision/visionEngine'

/** Work on photos beside the editors, which have sessions of their own. */
export async function withVision<T>(work: (vision: VisionSession) => Promise<T>): Promise<T> {
  const vision = engine().vision.openSession()
  try {
    return await work(vision)
  } finally {
    // An engine that could not be started has nothing to close either.
    vision.close().catch(() => {})
  }
}
