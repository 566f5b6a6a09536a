import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { plainPictures } from '@/gui_editor/jobs/archive'
import {
  clearPendingEditorJob,
  jobResultOf,
  keptFolder,
  loadPendingEditorJob,
  type PendingEditorJob,
  resultPath,
} from '@/gui_editor/jobs/pendingEditorJob'
import { renumbered, type Step } from '@/gui_editor/session/editState'
import { loadHistory, noteShownStep, StepFiles } from '@/gui_editor/session/stepFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { backgroundJobs, isActive, newJobRecord } from '@/jobs/backgroundJobs'
import { currentUserId, fetchOwnJob } from '@/jobs/documents'
import { type GenerationJob, jobStatusOf } from '@/jobs/generationJob'
import { jobFailureText } from '@/jobs/jobFailure'
import { findResultFile } from '@/jobs/paths'
import { withVision } from '@/media/faces/withVision'
import { procFolderOf } from '@/projects/projectFolder'

const smallPixels = 2_000_000

/**
 * Before a project opens: brings in the result of a job that outlived its editor. It becomes the step after the one it was
 * made from; newer steps stand behind it, where redo finds them. A job that still runs is left to the open editor.
 */
export async function bringLateResult(project: string): Promise<void> {
  const job = await loadPendingEditorJob(project)
  if (!job) return
  const tracked = backgroundJobs().jobs.find(({ outputPath }) => outputPath.startsWith(resultStem(project)))
  if (tracked && isActive(tracked)) return
  const result = findResultFile(resultPath(project))
  if (result) {
    try {
      await insertResult(project, job, result)
    } catch (error) {
      logError(`EditorLifecycle: Failed to apply completed job ${job.jobId}`, error)
      return
    }
  } else {
    const found = await stateOf(job)
    if (found === 'unknown') return
    if (found && jobStatusOf(found.status) !== 'failed') {
      await backgroundJobs().track(newJobRecord(found.id, job.feature, resultPath(project)))
      return
    }
    if (found) void showMessageBar(jobFailureText({ errorStatus: found.status, errorCode: found.errorCode }))
  }
  if (tracked) await backgroundJobs().stopTrackingJob(tracked.id)
  await clearPendingEditorJob(project)
}

/** The beginning of a result's path: its ending is that of the file which was really made. */
export const resultStem = (folder: string): string => resultPath(folder).slice(0, -'png'.length)

/** What the backend says of a job; null when it never took it. */
async function stateOf({ jobId }: PendingEditorJob): Promise<GenerationJob | null | 'unknown'> {
  if (!jobId) return null
  // Its person may be back soon.
  if (!currentUserId()) return 'unknown'
  return fetchOwnJob(jobId).catch(() => 'unknown' as const)
}

async function insertResult(project: string, job: PendingEditorJob, result: string): Promise<void> {
  const history = await loadHistory(project)
  if (!history || (job.jobId && history.steps.some((step) => step.job === job.jobId))) return
  const files = new StepFiles(procFolderOf(project))
  const place = history.steps.findIndex(({ id }) => id === job.stackActiveId)
  const start = history.steps.at(place)!
  const later = history.steps.slice(history.steps.indexOf(start) + 1)
  const step: Step = { id: start.id + 1, tool: job.feature, distorted: job.borders !== undefined, job: job.jobId }
  const picture = result.endsWith('.zip') ? (await plainPictures(result, keptFolder(project)))[0] : result
  if (!picture) return
  await withVision(async (vision) => {
    await vision.takeResult(jobResultOf(project, { ...job, stackActiveId: start.id }, picture))
    const small = await vision.output(smallPixels)
    for (const { id } of later.toReversed()) await files.take(files, id, id + 1)
    await files.writeRecord(step)
    await platform().files.write(files.small(step.id), await platform().codec.encode(small, 'webp', 0.92))
    // Last: the step exists once its picture lies there.
    await vision.saveOutput(files.picture(step.id))
  })
  const moved = later.map((one) => ({ ...one, id: one.id + 1 }))
  const steps = [...history.steps.slice(0, history.steps.indexOf(start) + 1), step, ...moved]
  const next = renumbered({ steps, at: steps.indexOf(step) })
  await files.apply(next.files)
  await noteShownStep(project, later.length ? next.history.steps[next.history.at]!.id : null)
}
