import type { FrameStyle } from '@/engine/looks/camera/cameras'
import type { DevelopWorker } from '@/engine/looks/developWorker'
import type { Looks } from '@/engine/looks/looks'
import { callsToLasting } from '@/platform/browser/workerCalls'

/** How a photo becomes the picture that people see. */
export interface Development {
  readonly looks: Looks
  /** Shares of the photo from its left and upper edge. */
  readonly crop?: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number }
  /** Stands around the picture. */
  readonly frame?: FrameStyle
}

const worker = callsToLasting<DevelopWorker>(
  () => new Worker(new URL('./developWorker.ts', import.meta.url), { type: 'module' }),
)

/** A photo with its looks as a JPEG file, in full size. */
export const developPhoto = (path: string, development: Development): Promise<Blob> => worker.develop(path, development)
