import { platform } from '@/app/environment'
import type { FeatureKind } from '@/app/features'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { folderOf, nameOf } from '@/platform/filePaths'
import { listProjectsByFeature, procFolderOf, projectsFolder } from '@/projects/projectFolder'

/** What jobs put there stands for results that are still being made. */
const progressName = 'progress'

export const isInProgressFolder = (path: string): boolean => nameOf(folderOf(path)) === progressName

/** Stands for everything that was made from words, which lies in its projects. */
export const artsFolder = 'arts/'
const artKinds: ReadonlySet<FeatureKind> = new Set(['textToImage', 'textToVideo'])

/** Where changes of what a folder shows happen. */
export const watchedFolder = (folder: string): string => (folder === artsFolder ? projectsFolder : folder)

/** The pictures and videos of a folder, newest first, with those on their way. */
export async function loadFolderMedia(folder: string): Promise<string[]> {
  const { files } = platform()
  const folders = folder === artsFolder ? (await listProjectsByFeature(artKinds)).map(procFolderOf) : [folder]
  const found = folders.flatMap((one) => [
    ...files.list(one).filter(({ path }) => ['image', 'video'].includes(mediaKindOf(path))),
    ...files.list(`${one}/${progressName}`).filter(({ path }) => /\.(png|txt)$/.test(path)),
  ])
  return found.sort((a, b) => b.modifiedMs - a.modifiedMs).map(({ path }) => path)
}
