import { isMeasured, type MeasuredFace } from '@/engine/vision/face/geometry'
import { type Bust, bustOf, relit } from '@/engine/vision/face/light'
import { openVisionModels } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import type { Pixels } from '@/platform/codec'
import type { Plate } from './plate'

export const pixelsOf = ({ width, height, data }: Plate): Pixels => {
  const pixels = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let from = 0, to = 0; to < pixels.length; from += 3, to += 4) pixels.set(data.subarray(from, from + 3), to)
  return { width, height, data: pixels }
}

export const plateFrom = ({ width, height, data }: Pixels): Plate => {
  const colours = Buffer.allocUnsafe(width * height * 3)
  for (let from = 0, to = 0; to < colours.length; from += 4, to += 3) colours.set(data.subarray(from, from + 3), to)
  return { width, height, data: colours }
}

const vision = openVisionModels(visionFilesIn('public'))
const withoutPause = async () => {}

/** One of the editor's own tools for faces, which work on the device. */
export type FaceWork = (picture: Pixels, face: MeasuredFace) => Pixels | Promise<Pixels>

/** A photo whose face is known, for tools that try one thing after the other. */
export async function faceOf(photo: Plate): Promise<(work: FaceWork) => Promise<Plate>> {
  const picture = pixelsOf(photo)
  const faces = (await vision.findFaces(picture)).filter(isMeasured)
  const [found] = faces.sort((one, other) => other.box.width - one.box.width)
  if (!found) throw new Error('No face can be seen in this photo')
  const face = { ...found, surface: await vision.findSurface(picture, found) }
  return async (work) => plateFrom(await work(picture, face))
}

export const onFace = (work: FaceWork) => async (photo: Plate) => (await faceOf(photo))(work)

/** A lamp before the face of a photo, which can be moved: its place is told in shares of the photo. */
export async function lampBefore(photo: Plate): Promise<(x: number, y: number) => Promise<Plate>> {
  const change = await faceOf(photo)
  let bust: Promise<Bust> | undefined
  return (x, y) =>
    change(async (picture, face) => {
      bust ??= bustOf(picture, face, vision, withoutPause)
      return relit(picture, face, await bust, { x: x * photo.width, y: y * photo.height }, 1, withoutPause)
    })
}
