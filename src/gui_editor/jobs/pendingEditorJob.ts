import { platform, service } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logError } from '@/app/logging/log'
import { SharedRuns } from '@/app/logging/serialQueue'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { backgroundJobs, isActive } from '@/jobs/backgroundJobs'
import { currentUserId, fetchOwnJob } from '@/jobs/documents'
import { type GenerationJob, jobStatusOf } from '@/jobs/generationJob'
import { jobFailureText } from '@/jobs/jobFailure'
import { findResultFile } from '@/jobs/paths'
import { withTrailingSlash } from '@/projects/projectFolder'

/** A tool's job whose result belongs into a project, kept there until the result is in. */
export interface PendingEditorJob {
  jobId: string
  outputPath: string
  /** The step that was current when the job started. */
  stackActiveId: number
  feature: JobKind
}

const leftovers = ['pending_editor_job.json', 'pending_before.png', 'pending_markup.png', 'pending_result.png']

export const pendingEditorJobPath = (project: string): string => `${withTrailingSlash(project)}${leftovers[0]}`

export async function loadPendingEditorJob(project: string): Promise<PendingEditorJob | null> {
  const path = pendingEditorJobPath(project)
  const { files } = platform()
  if (!files.has(path)) return null
  try {
    const job = JSON.parse(new TextDecoder().decode(await files.read(path)))
    const isWhole =
      typeof job?.jobId === 'string' && typeof job.outputPath === 'string' && Number.isInteger(job.stackActiveId)
    if (!isWhole) throw new SyntaxError('A field is missing')
    return job
  } catch (error) {
    logError(`PendingEditorJob: Failed to load from ${path}`, error)
    return null
  }
}

export async function clearPendingEditorJob(project: string, jobId: string): Promise<void> {
  await backgroundJobs().stopTrackingJob(jobId)
  for (const name of leftovers) await platform().files.remove(withTrailingSlash(project) + name)
}

/**
 * Runs a tool's job. `run` hands `onCreated` on to the job, so that a page that is closed meanwhile finds it again. What
 * failed on its way stays recorded: the backend may still finish it.
 */
export async function runWithPendingEditorJob<T>(
  feature: JobKind,
  project: string | null,
  stackActiveId: number,
  run: (onCreated: (job: GenerationJob) => Promise<void>) => Promise<T | undefined>,
): Promise<T | undefined> {
  let jobId: string | null = null
  const result = await run(async (job) => {
    if (!project) return
    jobId = job.id
    const record: PendingEditorJob = { jobId, outputPath: String(job.metadataIn.output_path), stackActiveId, feature }
    await platform().files.write(pendingEditorJobPath(project), JSON.stringify(record))
  })
  if (result !== undefined && project && jobId) await clearPendingEditorJob(project, jobId)
  return result
}

const applying = service(() => new SharedRuns<string>())

/**
 * Brings the result of a job that outlived its editor into the project, once. A failed one is told and forgotten; one that
 * still runs is looked at again next time.
 */
export function applyCompletedEditorJob(
  project: string,
  apply: (job: PendingEditorJob, resultPath: string) => Promise<void>,
): Promise<void> {
  return applying().run(project, async () => {
    const job = await loadPendingEditorJob(project)
    if (!job) return
    const result = findResultFile(job.outputPath)
    if (result) {
      try {
        await apply(job, result)
        await platform().files.remove(result)
      } catch (error) {
        logError(`EditorLifecycle: Failed to apply completed job ${job.jobId}`, error)
      }
    } else {
      const failure = await failureOf(job.jobId)
      if (!failure) return
      void showMessageBar(failure)
    }
    await clearPendingEditorJob(project, job.jobId)
  })
}

/** Why the backend gave up. What only failed on its way here comes with the next start. */
async function failureOf(id: string): Promise<string | null> {
  const tracked = backgroundJobs().job(id)
  if (tracked && isActive(tracked)) return null
  // Its person may be back soon.
  if (!currentUserId()) return null
  try {
    const job = await fetchOwnJob(id)
    if (!job) return jobFailureText({ errorStatus: 404, errorCode: 'not_found' })
    const { status: errorStatus, errorCode } = job
    return jobStatusOf(errorStatus) === 'failed' ? jobFailureText({ errorStatus, errorCode }) : null
  } catch {
    return null
  }
}

/** Marks the running session for whoever looks at it after a crash. */
export const markEditStart = (): Promise<void> => runtimeStore().writeStored('editStartTime', new Date())
export const markEditorProcessing = (isProcessing: boolean): Promise<void> =>
  runtimeStore().writeStored('isProcessing', isProcessing)
