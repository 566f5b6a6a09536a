/*
 * Sends the photos through one shared vision session and hands each result to onFound as it comes.
 * A photo that fails is logged and the next one follows; failing to get vision is logged too, so
 * callers need no catch.
 */
import { logWarning } from '@/app/logging/log'
import type { FramePhoto } from '@/gui_collage/layout/collage'
import { boxesIn, type FaceBox } from '@/media/faces/faceBoxes'
import { withVision } from '@/media/faces/withVision'

/** Looks for the faces of each photo, one photo after the other. */
export function findFaces(
  folder: string,
  photos: readonly FramePhoto[],
  onFound: (file: string, faces: FaceBox[]) => void,
): Promise<void> {
  return withVision(async (vision) => {
    for (const { file } of photos)
      try {
        onFound(file, await boxesIn(vision, folder + file))
      } catch (error) {
        logWarning(`No faces were looked for in ${file}`, error)
      }
  }).catch((error) => logWarning('Faces cannot be found here', error))
}
