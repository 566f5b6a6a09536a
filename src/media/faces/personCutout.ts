import { boxesIn } from '@/media/faces/faceBoxes'
import { withVision } from '@/media/faces/withVision'

/**
 * Cuts the people out of a photo on this device and writes them to `path`; the rest becomes transparent. Writes nothing
 * and answers false unless a face takes `leastFaceShare` of the photo.
 */
export const cutOutPeople = (photo: string, path: string, leastFaceShare: number): Promise<boolean> =>
  withVision(async (vision) => {
    const faces = await boxesIn(vision, photo)
    if (!faces.some(({ width, height }) => width * height >= leastFaceShare)) return false
    await vision.cutOutPeople()
    await vision.saveOutput(path)
    return true
  })
