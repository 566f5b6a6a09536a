import { engine } from '@/app/environment'
import { runWithStagedFiles } from '@/media/faces/stagedRun'
import { enginePath, ImageProcessingException } from '@/media/faces/visionBridge'

/** Cuts the people out of a photo on this device; the rest becomes transparent. Answers a PNG file. */
export async function cutOutPeople(photo: string): Promise<Uint8Array> {
  const output = 'cutout'
  const { vision } = engine()
  const { buffers } = await runWithStagedFiles(
    async () => {
      for (const command of [`6 ${enginePath(photo)}`, '61', `31 ${output}`])
        if ((await vision.set(command)) === '-1')
          throw new ImageProcessingException('The background could not be removed', 'removeBackground')
      return ''
    },
    { models: ['onnxSelfieSegmenter'], pull: [output] },
  )
  await vision.deleteBytes(output)
  if (!buffers[0]) throw new ImageProcessingException('Native returned invalid image data', 'removeBackground')
  return buffers[0]
}
