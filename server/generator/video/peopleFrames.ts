import { visionModels } from '@server/generator/models/visionModels'
import { type FrameInput, frameModule } from '@server/generator/video/frameThread'
import type { Box } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'

export interface SearchedFrame extends FrameInput {
  pixels: Pixels
  /** Where people are looked for; without it everywhere. */
  parts?: Box[]
}

/** Finds everybody: masks of one byte a pixel. */
export const frames = frameModule(import.meta.url, () => async ({ pixels, parts }: SearchedFrame) => {
  const mask = parts ? visionModels.findPersonIn(pixels, parts) : visionModels.findPerson(pixels)
  return { width: pixels.width, height: pixels.height, data: await mask }
})
