import { procFolderOf } from '@/projects/projectFolder'

export const projectStatePath = (project: string): string => `${procFolderOf(project)}project_state.json`

/** Lies beside the medium of a clip that is not in the film yet, and tells where it belongs. */
export const arrivalNote = 'arriving.json'

/** Lies where a version of a clip belongs that is still being made, and tells which part of the film it changes. */
export const changeNote = 'changing.json'

/** Whether a file's folder is waited for although no step names it. */
export const isNote = (name: string): boolean => name === arrivalNote || name === changeNote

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
