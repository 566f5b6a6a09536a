import { platform } from '@/app/environment'
import { logError, logWarning } from '@/app/logging/log'

/** The two parents of the child maker. */
export type ParentSlot = 1 | 2

const slots = [1, 2] as const

/** Where a parent's face is kept while the page is open: a reload brings it back. */
const parentFacePath = (slot: ParentSlot): string => `var/${slot - 1}.jpg`

/** Keeps a face for its place. Answers the file to show; when that cannot be written, the crop itself. */
export async function saveParentFace(slot: ParentSlot, crop: string): Promise<string> {
  const { codec, files } = platform()
  const path = parentFacePath(slot)
  try {
    const image = await codec.decode(crop)
    await files.write(path, await codec.encode(image, 'jpeg', 0.95))
    image.close()
    return path
  } catch (error) {
    logError('Error saving face image to persistent location', error)
    return crop
  }
}

/** The faces that an earlier visit left, by their places. */
export const restoreParentFaces = (): [string | null, string | null] => {
  const [one, other] = slots.map((slot) => (platform().files.has(parentFacePath(slot)) ? parentFacePath(slot) : null))
  return [one!, other!]
}

export async function clearParentFaces(): Promise<void> {
  try {
    for (const slot of slots) await platform().files.remove(parentFacePath(slot))
  } catch (error) {
    logWarning(`Error clearing persistent faces: ${error}`)
  }
}
