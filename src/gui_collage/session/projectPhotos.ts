import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { pathExtension } from '@/app/storage/mediaKind'
import { type FramePhoto, fitted } from '@/gui_collage/layout/collage'
import { nameOf } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { createProject } from '@/projects/projectFolder'

/** The copies of photos that replaced others: "source_<frame>_<time>.<extension>". */
const editedSourcePattern = /^source_\d+_\d+\./

/** Makes a project with copies of the photos; the originals stay where they are. */
export async function createTavimoCollageProject(photos: readonly string[]): Promise<string> {
  const { files } = platform()
  return createProject({ feature: 'collage' }, async (folder) => {
    const copy = (photo: string, index: number) =>
      files.copy(photo, `${folder}source_${index}${pathExtension(photo) || '.png'}`)
    await Promise.all(photos.map(copy))
  })
}

const numberIn = (path: string): number => {
  const rest = nameOf(path).replace(/source_|\.\w+$/g, '')
  return /^\d+$/.test(rest) ? Number(rest) : 0
}

export const compareProjectPhotoNames = (one: string, other: string): number => numberIn(one) - numberIn(other)

/** The photos that a collage was made from, in their order. */
export const listCollageProjectImages = (folder: string): string[] =>
  platform()
    .files.list(folder)
    .filter((entry) => !entry.folder && nameOf(entry.path).startsWith('source_') && !isEdited(entry.path))
    .map(({ path }) => path)
    .sort(compareProjectPhotoNames)

const isEdited = (path: string): boolean => editedSourcePattern.test(nameOf(path))

/** Removes edited photos that no frame shows any more. */
export async function removeUnusedEdits(folder: string, photos: readonly FramePhoto[]): Promise<void> {
  const { files } = platform()
  for (const { path } of files.list(folder))
    if (isEdited(path) && !photos.some(({ file }) => file === nameOf(path))) await files.remove(path)
}

/** A photo of the project as it first lies in its frame. One that cannot be opened is shown as such later. */
export async function framePhotoOf(path: string): Promise<FramePhoto> {
  const size = await platform()
    .codec.size(path)
    .catch((error) => {
      logWarning(`The size of ${path} cannot be read`, error)
      return { width: 1, height: 1 }
    })
  return { file: nameOf(path), width: size.width, height: size.height, ...fitted }
}

/** Copies a photo into the project, to take the place of the one in this frame. */
export async function addFramePhoto(folder: string, frame: number, photo: string): Promise<FramePhoto> {
  const path = `${folder}source_${frame}_${nextTimeMs()}${pathExtension(photo) || '.png'}`
  await platform().files.copy(photo, path)
  return framePhotoOf(path)
}
