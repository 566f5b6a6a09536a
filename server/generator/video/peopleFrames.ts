/*
 * Answers each frame with a mask of its own size, searching either the given parts or the whole
 * picture.
 */
import { visionModels } from '@server/generator/models/visionModels'
import { findFarPeople } from '@server/generator/video/farPeople'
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
  const { width, height } = pixels
  // An empty list counts as given too, and this way never falls back to the search for far people.
  if (parts) return { width, height, data: await visionModels.findPersonIn(pixels, parts) }
  const mask = await visionModels.findPerson(pixels)
  // A single value above 127 is enough to skip the second search.
  const isAnybody = mask.some((value) => value > 127)
  return { width, height, data: isAnybody ? mask : await findFarPeople(pixels) }
})
