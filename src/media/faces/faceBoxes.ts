import { engine } from '@/app/environment'
import { runWithStagedFiles } from '@/media/faces/stagedRun'
import { enginePath, getStrChecked, ImageProcessingException } from '@/media/faces/visionBridge'

/** Where a face stands in its photo, in shares of the photo's width and height: right for every size of the photo. */
export interface FaceBox {
  x: number
  y: number
  width: number
  height: number
}

const operation = 'findFaceBoxes'

/** The faces of a photo, from left to right. */
export async function findFaceBoxes(photo: string): Promise<FaceBox[]> {
  let boxes: FaceBox[] = []
  await runWithStagedFiles(
    async () => {
      const { vision } = engine()
      // Questions are about the picture that was opened last, so all of them belong to this one turn.
      if ((await vision.set(`6 ${enginePath(photo)}`)) === '-1')
        throw new ImageProcessingException('The photo cannot be read', operation)
      const [width = 0, height = 0] = (await vision.set('30 imageOut')).split(' ').map(Number)
      const count = Number((await getStrChecked('4'))[0])
      boxes = []
      for (let face = 0; face < count; face++) {
        const [x, y, across, down] = (await getStrChecked(`6 ${face}`)).map(Number) as [number, number, number, number]
        boxes.push({ x: x / width, y: y / height, width: across / width, height: down / height })
      }
      return ''
    },
    { models: ['onnxBlazeFace', 'onnxFaceMesh'] },
  )
  return boxes
}

/** The middles of faces in a picture of this size, as "x,y,x,y…" in whole pixels. */
export const faceCentresText = (faces: readonly FaceBox[], size: { width: number; height: number }): string =>
  faces
    .flatMap(({ x, y, width, height }) => [(x + width / 2) * size.width, (y + height / 2) * size.height])
    .map(Math.trunc)
    .join(',')
