import { withTrailingSlash } from '@/projects/projectFolder'

/** Clips of a video project: a folder for each clip, and in it one for each version. */
export const clipsDirPath = (project: string): string => `${withTrailingSlash(project)}clips/`
export const clipDirPath = (project: string, clip: string): string => `${clipsDirPath(project)}${clip}/`
export const projectIndexedFolder = (project: string, clip: string, index: number): string =>
  `${clipDirPath(project, clip)}${index}/`
export const projectVideoPath = (project: string, clip: string, index: number): string =>
  `${projectIndexedFolder(project, clip, index)}video.mp4`
