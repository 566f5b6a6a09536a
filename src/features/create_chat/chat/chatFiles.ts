import { platform } from '@/app/environment'
import { logError, logWarning } from '@/app/logging/log'
import { mediaKindOf, pathExtension } from '@/app/storage/mediaKind'
import { isVideo } from '@/features/create_chat/chat/chatState'
import type { ChatMessage } from '@/features/create_chat/chat/messages'
import { nameOf } from '@/platform/filePaths'
import { createProject, procFolderOf, readProjectConfig, writeProjectConfig } from '@/projects/projectFolder'

/*
 * A chat's project: "source_<n>" are the files that it began with, "chatinput/<turn>/input_<k>" what was added to a
 * turn later, "proc/<time>" the results.
 */

const inputsFolder = 'chatinput/'

/** Whether a file came to a chat that had a result already. */
export const isAddedLater = (path: string): boolean => path.includes(`/${inputsFolder}`)

/** The number in a name such as "source_12.jpg"; 0 without one. */
const numberIn = (path: string): number => Number.parseInt(nameOf(path).replace(/^[a-z]+_/, ''), 10) || 0

/** The media files of a folder whose names begin so, by their numbers. */
const numberedMedia = (folder: string, start = ''): string[] =>
  platform()
    .files.list(folder)
    .filter(
      ({ path, folder: isFolder }) => !isFolder && nameOf(path).startsWith(start) && mediaKindOf(path) !== 'unknown',
    )
    .map(({ path }) => path)
    .sort((a, b) => numberIn(a) - numberIn(b))

export const listSourceInputs = (folder: string): string[] => numberedMedia(folder, 'source_')
export const listOutputs = (folder: string): string[] => numberedMedia(procFolderOf(folder))

/** What was added to the next turn and never sent: every other file stands in a message. */
export function listUnsentAttachments(folder: string, messages: readonly ChatMessage[]): string[] {
  const sent = new Set(messages.flatMap((message) => message.imagePaths))
  const files = platform().files.list(folder + inputsFolder, true)
  return files.filter((entry) => !entry.folder && !sent.has(entry.path)).map((entry) => entry.path)
}

/** Makes the project of a new chat, and its copies of the files; null when none of them could be copied. */
export async function createChatProject(
  paths: readonly string[],
): Promise<{ folder: string; copies: (string | null)[] } | null> {
  const folder = await createProject({ feature: 'aiChatEdit' })
  const copies: (string | null)[] = []
  for (const path of paths) copies.push(await appendSourceInput(folder, path))
  if (copies.some(Boolean)) return { folder, copies }
  logWarning('ProjectManager: Failed to copy any inputs to AI chat project')
  await platform().files.remove(folder)
  return null
}

/** Copies a file into the chat; the person's own file stays. Null when that fails. */
export async function appendSourceInput(folder: string, path: string): Promise<string | null> {
  const copy = await copyNumbered(path, folder, 'source_')
  if (copy) await writeInputTypes(folder)
  return copy
}

/** The folder for what is added to the next turn. Those of earlier turns keep theirs. */
export function nextTurnFolder(folder: string): string {
  const numbers = platform()
    .files.list(folder + inputsFolder)
    .filter((entry) => entry.folder && /^\d+$/.test(nameOf(entry.path)))
    .map((entry) => Number(nameOf(entry.path)))
  return `${folder}${inputsFolder}${Math.max(-1, ...numbers) + 1}/`
}

export const copyTurnAttachment = (turnFolder: string, path: string): Promise<string | null> =>
  copyNumbered(path, turnFolder, 'input_')

async function copyNumbered(path: string, folder: string, start: string): Promise<string | null> {
  const last = numberedMedia(folder, start).at(-1)
  const target = `${folder}${start}${last ? numberIn(last) + 1 : 0}${pathExtension(path)}`
  try {
    await platform().files.copy(path, target)
    return target
  } catch (error) {
    logError(`ProjectManager: AI chat input could not be copied: ${path}`, error)
    return null
  }
}

/** Removes one of the files that the chat began with. */
export async function removeSourceInput(folder: string, path: string): Promise<void> {
  await removeInputFile(path)
  await writeInputTypes(folder)
}

export async function removeInputFile(path: string): Promise<void> {
  try {
    await platform().files.remove(path)
  } catch (error) {
    logWarning('ProjectManager: Failed to delete AI chat input', error)
  }
}

/** Lists of projects read from the configuration what a chat began with. */
async function writeInputTypes(folder: string): Promise<void> {
  try {
    const config = (await readProjectConfig(folder)) ?? { feature: 'aiChatEdit' }
    const inputtypes = listSourceInputs(folder).map((path) => (isVideo(path) ? 'video' : 'image'))
    await writeProjectConfig(folder, { ...config, inputtypes })
  } catch (error) {
    logWarning('ProjectManager: Failed to update AI chat inputtypes', error)
  }
}
