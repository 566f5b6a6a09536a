import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import { facesFile } from '@/engine/film/faces/covers'
import type { VideoProjectDocument } from '@/engine/film/film'
import { playedFrame } from '@/gui_editor_video/cutOut/cutOutPictures'
import { filesNamedBy } from '@/gui_editor_video/film/projectFile'
import { isSetAside, isStillNeeded, notedBy } from '@/gui_editor_video/session/filmFiles'
import type { HeldProject } from '@/projects/heldProject'
import { ownCoverOf, procFolderOf, readProjectConfig, writeProjectConfig } from '@/projects/projectFolder'

type Film = VideoProjectDocument

const coverSide = 512

/** Draws the project's tile, which shows the first frame of its first clip, whenever that is another one. */
export function coverPainter(project: HeldProject, film: () => Film): () => Promise<void> {
  let shown = ''
  return newestOnly<void>(async () => {
    const clip = film().videoClips[0]
    if (!clip) return
    const { files, codec } = platform()
    const folder = procFolderOf(project.folder)
    const { mediaClipId = clip.clipId, thumbnailVersion, trimStartSec, faceBlurConfig } = clip
    const cut = [clip.cutOut, clip.chromaKeyTransparent, clip.chromaKeyColor]
    // Until somebody who is hidden there is found, all of it is.
    const isFound = faceBlurConfig && files.has(folder + facesFile(clip))
    const key = JSON.stringify([mediaClipId, thumbnailVersion, trimStartSec, faceBlurConfig, isFound, cut])
    if (key === shown) return
    shown = key
    try {
      const image = await playedFrame(clip, folder, clip.contentOffsetSec + trimStartSec, coverSide)
      if (image && project.exists) await files.write(ownCoverOf(project.folder), await codec.encode(image, 'png'))
      image?.close()
    } catch (error) {
      logWarning('Project thumbnail refresh failed', error)
    }
  })
}

/** Where the playhead rests, for the next time. */
export async function notePlayhead(project: string, playhead: number): Promise<void> {
  const config = await readProjectConfig(project)
  if (config && config.playhead !== playhead) await writeProjectConfig(project, { ...config, playhead })
}

/** Files go once none of these films names them. What a history has named that could not be read may still be wanted. */
export async function removeUnused(project: string, films: readonly Film[]): Promise<void> {
  const { files } = platform()
  const folder = procFolderOf(project)
  const paths = files.list(folder, true).flatMap((entry) => (entry.folder ? [] : entry.path.slice(folder.length)))
  if (paths.some(isSetAside)) return
  const named = filesNamedBy(films)
  for (const path of paths.flatMap(notedBy)) named.add(path)
  for (const path of paths) if (!isStillNeeded(path, named)) await files.remove(folder + path)
}
