import { platform } from '@/app/environment'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { folderOf, nameOf } from '@/platform/filePaths'

/** What jobs put there stands for results that are still being made. */
const progressName = 'progress'

export const isInProgressFolder = (path: string): boolean => nameOf(folderOf(path)) === progressName

/** The pictures and videos of a folder, newest first, with those on their way. */
export function loadFolderMedia(folder: string): string[] {
  const { files } = platform()
  const media = files.list(folder).filter(({ path }) => ['image', 'video'].includes(mediaKindOf(path)))
  const coming = files.list(`${folder}/${progressName}`).filter(({ path }) => /\.(png|txt)$/.test(path))
  return [...media, ...coming].sort((a, b) => b.modifiedMs - a.modifiedMs).map(({ path }) => path)
}
