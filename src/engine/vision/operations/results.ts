import { decodedPixels, fittedPixels } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import { intoPhoto, isSamePhoto, surrounded } from '@/engine/vision/jobResults'
import { mixed, withBorders } from '@/engine/vision/pictures'
import { keyOf, mostPixels, type SessionState } from '@/engine/vision/session'
import type { JobResult } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** A backend may round the sides: that is no other shape yet. */
const sameShape = 0.02
const shapeOf = ({ width, height }: Pixels): number => Math.log(width / height)

export async function takeResult(
  session: SessionState,
  { result, start, sent, borders, grows = false }: JobResult,
  most = mostPixels,
): Promise<void> {
  const [resultFile, startFile, sentFile] = await Promise.all([result, start, sent].map(sourceFile))
  if (borders) {
    const { top = 0, right = 0, bottom = 0, left = 0 } = borders
    const { pixels } = await decodedPixels(startFile!, most / ((1 + left + right) * (1 + top + bottom)))
    const canvas = withBorders(pixels, borders)
    session.output = surrounded(canvas, await fittedPixels(resultFile!, canvas), borders)
    return
  }
  const { pixels: made } = await decodedPixels(resultFile!, most)
  const { pixels: photo } = await decodedPixels(startFile!, most)
  const before = await fittedPixels(sentFile!, made)
  if (Math.abs(shapeOf(made) - shapeOf(photo)) > sameShape || !isSamePhoto(photo, before)) session.output = made
  else {
    const whole = grows && made.width > photo.width ? await fittedPixels(startFile!, made) : photo
    session.output = await intoPhoto(whole, before, made, grows, session.tasks.breathe)
  }
}

export async function fade(session: SessionState, before: string, share: number): Promise<void> {
  const { pixels } = session.needBase()
  const file = await sourceFile(before)
  const key = keyOf(before, file)
  if (session.before?.key !== key) session.before = { key, pixels: await fittedPixels(file, pixels) }
  session.output = mixed(session.before.pixels, pixels, clamp(share))
}
