import { folderOf, nameOf } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { procFolderOf } from '@/projects/projectFolder'

export const projectStatePath = (project: string): string => `${procFolderOf(project)}project_state.json`

/** Where the steps of a film are kept that could not be read. */
export const asidePath = (project: string): string => `${procFolderOf(project)}project_state_${nextTimeMs()}.json`
export const isSetAside = (path: string): boolean => /^project_state_\d+\.json$/.test(path)

/** Lies beside the medium of a clip that is not in the film yet, and tells where it belongs. */
export const arrivalNote = 'arriving.json'

/** Lies where a version of a clip belongs that is still being made, and tells which part of the film it changes. */
export const changeNote = 'changing.json'

/** Lies where captions come that are still being written, and tells of the film that they belong to. */
export const captionsNote = 'listening.json'

/** Lies beside a voice that is not in the film yet, under the same name, and tells where it belongs. */
export const voiceNoteOf = (voice: string): string => voice.replace(/\.m4a$/, '.json')
export const voiceOfNote = (note: string): string => note.replace(/\.json$/, '.m4a')
export const isVoiceNote = (path: string): boolean => /\/voice_over_\d+\.json$/.test(path)

/** What a note is about: it has to stay although no step names it. */
export function notedBy(path: string): string[] {
  if ([arrivalNote, changeNote, captionsNote].includes(nameOf(path))) return [`${folderOf(path)}/`]
  return isVoiceNote(path) ? [path, voiceOfNote(path)] : []
}

/** What lies in a film's folder and is no medium of one of its items. */
const ownFiles = /^(project_state[^/]*\.json|0\.png|export_final\.\w+)$/

/**
 * Whether a file below "proc/" has to stay, by its path from there: it belongs to the film itself, or a step names it or the
 * folder that it lies in.
 */
export function isStillNeeded(path: string, named: ReadonlySet<string>): boolean {
  // What is known of a sound stays and goes with it.
  if (ownFiles.test(path) || named.has(path.replace(/\.levels$/, ''))) return true
  const parts = path.split('/')
  return parts.some((_part, at) => named.has(`${parts.slice(0, at + 1).join('/')}/`))
}
