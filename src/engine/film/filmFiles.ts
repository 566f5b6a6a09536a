import type { TimelineItem } from '@/engine/film/film'

/**
 * Files of a film lie in the project's folder "proc/" and are named from there on, so that a project can be renamed. All
 * other paths, such as those of the catalogues, begin at the root.
 */
const own = /^(clips|audio|audio_filtered)\//

export const isFilmFile = (path: string): boolean => own.test(path)

/** Whether a file of the app belongs to the clips or captions of a film. */
export const isInFilm = (path: string): boolean => /\/proc\/(clips|captions)\//.test(path)

/** Where a file that the film names lies; `folder` is the project's "proc/". */
export const filmFilePath = (folder: string, path: string): string => (isFilmFile(path) ? folder + path : path)

/** The folder of a version of a clip, or of a film that lies on the film. */
export const versionFolder = (item: TimelineItem, version = item.activeVersion): string =>
  `clips/${item.mediaClipId ?? item.clipId}/${version}/`

/** The picture or film of a clip, or of what lies on the film as one. */
export const mediumOf = (item: TimelineItem): string =>
  (item.isImage ? item.imageSourcePath : item.mediaOverlayPath) ?? `${versionFolder(item)}video.mp4`
