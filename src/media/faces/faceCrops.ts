import { engine, platform } from '@/app/environment'
import { runWithStagedFiles } from '@/media/faces/stagedRun'
import { enginePath, ImageProcessingException, type Rect, rectOf } from '@/media/faces/visionBridge'
import { PlatformError } from '@/platform/errors'

export interface FaceCrop {
  /** The file with the face and what is around it. */
  path: string
  /** The file's place in the photo, in pixels. */
  bounds: Rect
}

const operation = 'cropAllFaces'
const faceModels = ['onnxBlazeFace', 'onnxFaceMesh'] as const

/** Writes every face of a photo to `<prefix>0.png` and on, from left to right. A photo without faces gives none. */
export async function cropAllFaces(photo: string, prefix: string): Promise<FaceCrop[]> {
  const command = `103 ${enginePath(photo)} ${enginePath(prefix)}`
  const { reply } = await runWithStagedFiles(() => engine().vision.set(command), { models: faceModels })
  // Only a failure answers so: taken for a count, it would call a photo faceless that nobody could read.
  if (reply === '-1') {
    await requireRoomFor(photo, `${prefix}room`)
    throw new ImageProcessingException('The photo cannot be read', operation)
  }
  return parseFaceCropReply(reply).map((bounds, index) => ({ path: `${prefix}${index}.png`, bounds }))
}

/** The engine does not say why it failed. A full disk shows as soon as the photo itself finds no room. */
async function requireRoomFor(photo: string, place: string): Promise<void> {
  const { files } = platform()
  try {
    await files.copy(photo, place)
    await files.remove(place)
  } catch (error) {
    if (error instanceof PlatformError && error.code === 'no-space') throw error
  }
}

/** Reads "<count> x y width height …". */
export function parseFaceCropReply(reply: string): Rect[] {
  const [first = '', ...values] = reply.trim().split(/\s+/)
  const count = /^\+?\d+$/.test(first) ? Number(first) : 0
  if (count === 0) return []
  if (values.length !== count * 4)
    throw new ImageProcessingException(
      `Native reported ${count} face crops without their bounds (reply: "${reply}")`,
      operation,
    )
  const numbers = values.map(Number)
  if (numbers.some(Number.isNaN))
    throw new ImageProcessingException(`Native face crop bounds are not numeric (reply: "${reply}")`, operation)
  return Array.from({ length: count }, (_, face) =>
    rectOf(numbers.slice(face * 4, face * 4 + 4) as [number, number, number, number]),
  )
}

/** Finds the faces of a step of the open project, for the commands that change faces. */
export async function detectFaceMeshForImage(step: number): Promise<string> {
  return (await runWithStagedFiles(() => engine().vision.set(`10 ${step}`), { models: faceModels })).reply
}
