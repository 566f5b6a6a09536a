import { platform } from '@/app/environment'
import { logError, logWarning } from '@/app/logging/log'
import { nextTimeMs } from '@/platform/files'

/** The two parents of the child maker. */
export type ParentSlot = 1 | 2

const slots = [1, 2] as const

const folder = 'var/'

/**
 * The faces that were picked for a parent while the page is open, the newest last: a reload brings that back. Each has a name
 * of its own, which tells what was made of it from what is made of the next one.
 */
const facesOf = (slot: ParentSlot): string[] =>
  platform()
    .files.list(folder)
    .map(({ path }) => path)
    .filter((path) => path.startsWith(`${folder}${slot - 1}`))

/** Keeps a face for its place. Answers the file to show; when that cannot be written, the crop itself. */
export async function saveParentFace(slot: ParentSlot, crop: string): Promise<string> {
  const { codec, files } = platform()
  const path = `${folder}${slot - 1}_${nextTimeMs()}.jpg`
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
  const [one, other] = slots.map((slot) => facesOf(slot).at(-1) ?? null)
  return [one!, other!]
}

export async function clearParentFaces(): Promise<void> {
  try {
    for (const path of slots.flatMap(facesOf)) await platform().files.remove(path)
  } catch (error) {
    logWarning(`Error clearing persistent faces: ${error}`)
  }
}
