import type { Face } from '@/engine/vision/seen'
import type { VisionSession } from '@/engine/vision/visionEngine'
import { withVision } from '@/media/faces/withVision'

/** Where a face stands in its photo, in shares of the photo's width and height: right for every size of the photo. */
export interface FaceBox {
  x: number
  y: number
  width: number
  height: number
}

/** The faces of a photo that can be exchanged, from left to right: a full profile cannot. */
export const findFaceBoxes = (photo: string): Promise<FaceBox[]> =>
  withVision((vision) => boxesIn(vision, photo, ({ landmarks }) => landmarks !== null))

/** Opens the photo in the session and finds its faces. */
export async function boxesIn(
  vision: VisionSession,
  photo: string,
  isWanted: (face: Face) => boolean = () => true,
): Promise<FaceBox[]> {
  const size = await vision.setBase(photo)
  return (await vision.faces()).filter(isWanted).map(({ box }) => ({
    x: box.x / size.width,
    y: box.y / size.height,
    width: box.width / size.width,
    height: box.height / size.height,
  }))
}

/** The middles of faces in a picture of this size, as "x,y,x,y…" in whole pixels. */
export const faceCentresText = (faces: readonly FaceBox[], size: { width: number; height: number }): string =>
  faces
    .flatMap(({ x, y, width, height }) => [(x + width / 2) * size.width, (y + height / 2) * size.height])
    .map(Math.trunc)
    .join(',')
