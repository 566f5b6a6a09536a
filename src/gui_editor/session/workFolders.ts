/*
 * Hands out working folders under one parent and clears away those whose lock can be claimed
 * again. Both functions build the lock's name from the folder's name, which is how the removal
 * passes over a folder that is still held.
 */
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { keepWhatIsNoted } from '@/gui_editor/session/askedSteps'
import { nameOf } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { claim, type Release } from '@/platform/oneTabAtATime'

const parent = 'tmp/edit/'
const lockOf = (name: string): string => `working folder ${name}`

/** A working folder that nobody else touches, until it is released or its window is gone. */
export interface WorkFolder {
  readonly folder: string
  readonly release: Release
}

export async function claimWorkFolder(): Promise<WorkFolder> {
  const name = String(nextTimeMs())
  const release = await claim(lockOf(name))
  return { folder: `${parent}${name}/`, release: release ?? (async () => {}) }
}

/** Removes what killed windows have left. */
export async function removeLeftWorkFolders(): Promise<void> {
  const { files } = platform()
  for (const { path } of files.list(parent)) {
    const release = await claim(lockOf(nameOf(path)))
    if (!release) continue
    // This has to come before the removal, which takes the folder's contents with it. A failure is
    // logged and the folder goes all the same.
    await keepWhatIsNoted(path).catch((error) => logWarning(`A step may need what lies in ${path}`, error))
    await files.remove(path)
    await release()
  }
}
