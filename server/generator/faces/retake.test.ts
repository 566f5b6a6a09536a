/*
 * Checks `retaken` against a known truth: a head is cropped from a demo photo and studied, its
 * irises are pushed sideways by sculpting, and `retaken` has to bring them back. The untouched
 * crop gives the places to compare with, so crop, pushed picture and result must share one pixel
 * grid.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { measuredFace } from '@server/generator/faces/measured'
import { retaken } from '@server/generator/faces/retake'
import { type FaceStudy, headsIn, mainFace, studied } from '@server/generator/faces/study'
import { cropped, fromPixels, openPicture, toPixels, within } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'
import { sculpted } from '@/engine/vision/face/sculpt'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

it('brings a look aside back into the camera', async () => {
  const photo = await within(await openPicture(join(photos, 'sample3.jpg')), 1400)
  const { centre, size } = mainFace(await headsIn(photo))!
  const [left, top] = [centre.x - size, centre.y - size].map(Math.round) as [number, number]
  const ahead = cropped(photo, left, top, Math.round(size * 2), Math.round(size * 2.2))
  const face = mainFace(await headsIn(ahead))!
  let aside = await studied(ahead)
  // The second round starts from the first one's result, so it has to be studied again: measuring
  // needs landmarks of the irises where they lie now.
  for (let round = 0; round < 2; round++) {
    const measured = await measuredFace(aside, mainFace(aside)!)
    const moved = await sculpted(toPixels(aside.picture), measured, { eyesBallHor: -50 }, async () => {})
    aside = await studied(fromPixels(moved))
  }
  const after = mainFace(await headsIn(await retaken(aside, mainFace(aside)!)))!
  /** How far both irises lie from where they were in the first photo. */
  const away = (other: FaceStudy) =>
    [468, 473].reduce((sum, iris) => sum + Math.abs(other.at(iris).x - face.at(iris).x), 0)
  // The way back need not be complete: irises 20 pixels off in sum must end less than 15 off.
  expect(away(after)).toBeLessThan(away(mainFace(aside)!) * 0.75)
})
