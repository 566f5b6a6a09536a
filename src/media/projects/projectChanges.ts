import { platform } from '@/app/environment'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { addPendingBackgroundJob, removeBackgroundJob } from '@/jobs/pendingJobs'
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

/** Names a project. Answers its new folder, or "taken" when another one has that name. */
export async function renameProject(project: string, typed: string): Promise<string | 'taken'> {
  const { files } = platform()
  const old = withTrailingSlash(trimPath(project))
  const target = `${folderOf(trimPath(project))}/${folderNameFor(typed)}/`
  if (target === old) return old
  if (files.has(target) || nameOf(trimPath(target)).toLowerCase() === galleryName) return 'taken'
  await files.move(old, target)
  projectMoves().notify({ from: old, to: target })
  await writeProjectConfig(target, { ...(await readProjectConfig(target)), name: typed.trim() })
  if (readSelectedProject() === old) await setSelectedProject(target)
  for (const [feature, folder] of openProjects()) if (folder === old) openProjects().set(feature, target)
  for (const job of runningJobsOf(old)) await redirectJob(job, old, target)
  return target
}

const runningJobsOf = (folder: string): JobRecord[] =>
  backgroundJobs().jobs.filter((job) => isActive(job) && job.outputPath.startsWith(folder))

/** The result of a running job goes to where its project lies now, also after a restart. */
async function redirectJob({ id, featureName, outputPath, imagePath }: JobRecord, from: string, to: string) {
  const path = to + outputPath.slice(from.length)
  backgroundJobs().update(id, {
    outputPath: path,
    ...(imagePath?.startsWith(from) && { imagePath: to + imagePath.slice(from.length) }),
  })
  await removeBackgroundJob(id)
  await addPendingBackgroundJob(featureName, id, path)
}

/** Removes a project with all it holds. Nobody waits for the results of its running jobs any more. */
export async function deleteProject(project: string): Promise<void> {
  const folder = withTrailingSlash(trimPath(project))
  for (const { id } of runningJobsOf(folder)) await backgroundJobs().stopTrackingJob(id)
  await platform().files.remove(folder)
  if (readSelectedProject() === folder) await clearSelectedProject()
  for (const [feature, open] of openProjects()) if (open === folder) openProjects().delete(feature)
}
