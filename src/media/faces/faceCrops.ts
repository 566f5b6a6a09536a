import type { FaceCrop } from '@/engine/vision/visionEngine'
import { withVision } from '@/media/faces/withVision'

/** Writes every face of a photo to `<prefix>0.png` and on, from left to right. A photo without faces gives none. */
export const cropAllFaces = (photo: string, prefix: string): Promise<FaceCrop[]> =>
  withVision((vision) => vision.cropFaces(photo, prefix))
