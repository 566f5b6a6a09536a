/*
 * Sets the picture that a session works on, and shows or writes what has been made of it. The base
 * is what tools start from, and `output` is a result not yet taken over; while that is null, the
 * base stands in for it. `setBase` and `keepOutput` both clear `output` and `before`, which belong
 * to the base they were made with.
 */
import { bitmapOf } from '@/engine/pixels'
import { withBorders, withMostPixels } from '@/engine/vision/pictures'
import type { SessionState } from '@/engine/vision/session'
import { type Borders, mostPixels, type OpenedPhoto } from '@/engine/vision/visionEngine'

export async function openPhoto(session: SessionState, photo: string, path: string): Promise<OpenedPhoto> {
  const opened = await setBase(session, photo)
  await session.write(path, session.needBase())
  return opened
}

/**
 * Nothing in the session's fields is changed here until the photo is open: if that fails, the old
 * base and output remain.
 */
export async function setBase(session: SessionState, path: string): Promise<OpenedPhoto> {
  const { scene, reduced } = await session.open(path)
  session.base = scene
  session.output = null
  session.before = null
  return { width: scene.pixels.width, height: scene.pixels.height, reduced }
}

export function output(session: SessionState, mostPixels?: number): Promise<ImageBitmap> {
  const pixels = session.output ?? session.needBase().pixels
  // This `mostPixels` is the parameter, not the imported limit. Left out or 0, it leaves the
  // picture at full size.
  return bitmapOf(mostPixels ? withMostPixels(pixels, mostPixels) : pixels)
}

export const saveOutput = (session: SessionState, path: string): Promise<void> =>
  session.write(path, session.output ?? session.needBase())

/** Reading the file again would cost as much as writing it: the picture goes on from memory. */
export async function keepOutput(session: SessionState, path: string): Promise<Omit<OpenedPhoto, 'reduced'>> {
  if (session.output) session.base = session.newScene(session.output)
  session.output = null
  session.before = null
  // Asked for after the swap: it is the new scene if there was an output, otherwise the base as
  // before.
  const base = session.needBase()
  await session.write(path, base)
  return { width: base.pixels.width, height: base.pixels.height }
}

export function exportBase(session: SessionState, path: string, mostPixels: number): Promise<void> {
  const base = session.needBase()
  const picture = withMostPixels(base.pixels, mostPixels)
  // The same object back means that nothing was scaled, and then the scene itself is written
  // instead of its bare pixels.
  return session.write(path, picture === base.pixels ? base : picture)
}

export const exportWithBorders = (
  session: SessionState,
  path: string,
  borders: Borders,
  most = mostPixels,
): Promise<void> => session.write(path, withMostPixels(withBorders(session.needBase().pixels, borders), most))
