/*
 * Converts the engine's face boxes into centre points and sizes relative to the picture.
 */
import type { FacePlace, VisionSession } from '@/engine/vision/visionEngine'

/** Where faces are, in shares of the picture. */
export async function findFaces(vision: VisionSession): Promise<FacePlace[]> {
  // In a picture 500 wide, a box at x 100 and 50 wide gives x 0.25, width 0.1.
  const [faces, { width, height }] = [await vision.faces(), await vision.size()]
  return faces.map(
    ({ box }): FacePlace => ({
      x: (box.x + box.width / 2) / width,
      y: (box.y + box.height / 2) / height,
      width: box.width / width,
      height: box.height / height,
    }),
  )
}
