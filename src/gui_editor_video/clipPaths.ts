import type { TimelineItem } from '@/engine/film/film'
import { nameOf } from '@/platform/filePaths'
import { procFolderOf } from '@/projects/projectFolder'

/** Clips of a video project: a folder for each clip, and in it one for each version. */
export const clipsDirPath = (project: string): string => `${procFolderOf(project)}clips/`
export const clipDirPath = (project: string, clip: string): string => `${clipsDirPath(project)}${clip}/`
export const projectIndexedFolder = (project: string, clip: string, index: number): string =>
  `${clipDirPath(project, clip)}${index}/`
export const projectVideoPath = (project: string, clip: string, index: number): string =>
  `${projectIndexedFolder(project, clip, index)}video.mp4`

/**
 * What a voice filter makes of a sound lies here, named from "proc/" on. The name tells the source, or a replaced sound
 * would play the old one.
 */
export function filteredSoundPath(
  { clipId, mediaClipId = clipId, originalAudioFilePath = '' }: TimelineItem,
  filter: string,
): string {
  return `audio_filtered/${mediaClipId}_${nameOf(originalAudioFilePath).replace(/\.[^.]*$/, '')}_${filter}.wav`
}

/** A sound with another voice filter, or with none. The session makes the file where it is missing. */
export const withAudioFilter = (item: TimelineItem, audioFilter: string | undefined): TimelineItem => ({
  ...item,
  audioFilter,
  audioFilePath: audioFilter ? filteredSoundPath(item, audioFilter) : item.originalAudioFilePath,
})
