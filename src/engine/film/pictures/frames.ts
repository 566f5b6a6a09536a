import type { Frames } from '@/engine/film/pictures/frame'
import { gifFrames } from '@/engine/film/pictures/gifFrames'
import { webpFrames } from '@/engine/film/pictures/webpFrames'

/** The frames of a GIF or WebP that moves; null for any other picture. */
export async function framesOf(file: Blob): Promise<Frames | null> {
  const start = new TextDecoder('latin1').decode(await file.slice(0, 12).arrayBuffer())
  const read = start.startsWith('GIF8') ? gifFrames : /^RIFF.{4}WEBP$/s.test(start) ? webpFrames : null
  if (!read) return null
  const all = read(new DataView(await file.arrayBuffer()))
  return all.frames.length > 1 ? all : null
}
