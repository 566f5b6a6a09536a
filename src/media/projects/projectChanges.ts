import { platform } from '@/app/environment'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { settledPendingJobs } from '@/jobs/pendingJobs'
import { folderOf, nameOf, trimPath } from '@/platform/filePaths'
import {
  clearSelectedProject,
  folderNameFor,
  galleryName,
  openProjects,
  projectMoves,
  readProjectConfig,
  readSelectedProject,
  setSelectedProject,
  withTrailingSlash,
  writeProjectConfig,
} from '@/projects/projectFolder'
import { deleteDirectoryTree } from '@/storage/storedFiles'

/** Names a project. Answers its new folder, or "taken" when another one has that name. */
export async function renameProject(project: string, typed: string): Promise<string | 'taken'> {
  const { files } = platform()
  const old = withTrailingSlash(trimPath(project))
  const target = `${folderOf(trimPath(project))}/${folderNameFor(typed)}/`
  if (target === old) return old
  if (files.has(target) || nameOf(trimPath(target)).toLowerCase() === galleryName) return 'taken'
  await files.move(old, target)
  projectMoves().notify({ from: old, to: target })
  await backgroundJobs().followFolder(old, target)
  const config = await readProjectConfig(target)
  // What is left of a damaged one may still tell something.
  if (config) await writeProjectConfig(target, { ...config, name: typed.trim() })
  if (readSelectedProject() === old) await setSelectedProject(target)
  for (const [feature, folder] of openProjects()) if (folder === old) openProjects().set(feature, target)
  return target
}

/** Removes a project with all it holds. Its jobs end, and what they cost comes back. */
export async function deleteProject(project: string): Promise<void> {
  const folder = withTrailingSlash(trimPath(project))
  const isWithin = ({ outputPath }: { outputPath: string }) => outputPath.startsWith(folder)
  const own = backgroundJobs().jobs.filter(isWithin)
  // Also those that other windows have started.
  const pending = (await settledPendingJobs()).filter(isWithin)
  const ids = new Set([...own.map(({ id }) => id), ...pending.map(({ jobId }) => jobId)])
  for (const id of ids) await backgroundJobs().cancelJob(id)
  await deleteDirectoryTree(folder)
  if (readSelectedProject() === folder) await clearSelectedProject()
  for (const [feature, open] of openProjects()) if (open === folder) openProjects().delete(feature)
}
