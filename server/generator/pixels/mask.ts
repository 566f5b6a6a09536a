import { openPicture, resized, type Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'

/** Marked is what is white, or opaque where the mask has no colours. */
export async function maskOf(file: string, width: number, height: number): Promise<Values> {
  const mask = await resized(await openPicture(file), width, height)
  const light = luminanceOf(mask)
  return light.map((value, at) => (value * (mask.alpha?.[at] ?? 1) > 0.35 ? 1 : 0))
}
