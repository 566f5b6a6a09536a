import type { FilmedPeople } from '@server/generator/video/filmedPeople'
import { type FrameInput, frameModule } from '@server/generator/video/frameThread'
import { outlineOn } from '@server/generator/video/outline'
import type { Pixels } from '@/platform/codec'

interface Outlined extends FrameInput {
  pixels: Pixels
  /** Which frame of its film it is. */
  index: number
}

/** Fits the outlines of people who were found before: masks of one byte a pixel. */
export const frames = frameModule(import.meta.url, (people: FilmedPeople) => async ({ pixels, index }: Outlined) => ({
  width: pixels.width,
  height: pixels.height,
  data: outlineOn(pixels, people, index),
}))
