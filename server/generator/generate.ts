// Provisional: answers the first road until the real generator takes this file over.
import { join } from 'node:path'
import { type EstimateSeconds, type Generate, GenerationError } from '@server/jobs/generator'
import sharp from 'sharp'

export const estimateSeconds: EstimateSeconds = () => 3

export const generate: Generate = async ({ inputs, outputFolder, extension }) => {
  if (extension !== 'png') throw new GenerationError(404, 'unknown_route', 'Only pictures are made so far')
  const file = join(outputFolder, 'result.png')
  const picture = inputs.image
    ? sharp(inputs.image).rotate().modulate({ saturation: 1.2 })
    : sharp({ create: { width: 1024, height: 1024, channels: 3, background: '#7b5cff' } })
  await picture.png().toFile(file)
  return { file, standIn: true }
}
