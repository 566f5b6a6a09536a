import { platform } from '@/app/environment'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { addPendingBackgroundJob, removeBackgroundJob, settledPendingJobs } from '@/jobs/pendingJobs'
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
  const config = await readProjectConfig(target)
  // What is left of a damaged one may still tell something.
  if (config) await writeProjectConfig(target, { ...config, name: typed.trim() })
  if (readSelectedProject() === old) await setSelectedProject(target)
  for (const [feature, folder] of openProjects()) if (folder === old) openProjects().set(feature, target)
  for (const job of jobsOf(old)) await redirectJob(job, old, target)
  return target
}

const jobsOf = (folder: string): JobRecord[] => backgroundJobs().jobs.filter((job) => job.outputPath.startsWith(folder))

/** A job belongs to where its project lies now, also after a restart and when it is asked for again. */
async function redirectJob({ id, featureName, outputPath, wish }: JobRecord, from: string, to: string) {
  const moved = (path: string) => (path.startsWith(from) ? to + path.slice(from.length) : path)
  const uploads = Object.entries(wish?.uploads ?? {}).map(([name, path]) => [name, moved(path)])
  const change = {
    outputPath: moved(outputPath),
    wish: wish && {
      ...wish,
      uploads: Object.fromEntries(uploads),
      imagePath: wish.imagePath && moved(wish.imagePath),
    },
  }
  const isPending = isActive(backgroundJobs().job(id)!)
  backgroundJobs().update(id, change)
  if (!isPending) return
  await removeBackgroundJob(id)
  await addPendingBackgroundJob(featureName, id, change.outputPath, change.wish)
}

/** Removes a project with all it holds. Its jobs end, and what they cost comes back. */
export async function deleteProject(project: string): Promise<void> {
  const folder = withTrailingSlash(trimPath(project))
  // Also those that other windows have started.
  const pending = (await settledPendingJobs()).filter(({ outputPath }) => outputPath.startsWith(folder))
  const ids = new Set([...jobsOf(folder).map(({ id }) => id), ...pending.map(({ jobId }) => jobId)])
  for (const id of ids) await backgroundJobs().cancelJob(id)
  await deleteDirectoryTree(folder)
  if (readSelectedProject() === folder) await clearSelectedProject()
  for (const [feature, open] of openProjects()) if (open === folder) openProjects().delete(feature)
}
