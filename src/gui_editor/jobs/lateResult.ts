import { logError } from '@/app/logging/log'
import { plainPictures } from '@/gui_editor/jobs/archive'
import {
  clearPendingEditorJob,
  jobResultOf,
  keptFolder,
  loadPendingEditorJob,
  madeBefore,
  type PendingEditorJob,
  resultPath,
  stepUnder,
} from '@/gui_editor/jobs/pendingEditorJob'
import { type History, renumbered, type Step, shownStep, withStepBehind } from '@/gui_editor/session/editState'
import { loadHistory, noteShownStep, renumberSteps } from '@/gui_editor/session/projectHistory'
import { StepFiles } from '@/gui_editor/session/stepFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { currentUserId, fetchOwnJob } from '@/jobs/documents'
import { type GenerationJob, jobStatusOf } from '@/jobs/generationJob'
import { jobFailureText } from '@/jobs/jobFailure'
import { lateResult } from '@/jobs/lateResults'
import { textsOf } from '@/l10n/useTexts'
import { withVision } from '@/media/faces/withVision'
import { procFolderOf } from '@/projects/projectFolder'

/**
 * Before a project opens: brings in the result of a job that outlived its editor. It is laid on the picture that shows, and
 * becomes the step after it. A job that still runs is left to the open editor.
 */
export async function bringLateResult(project: string): Promise<void> {
  await bringMade(project).catch((error) => logError(`What was made before could not be brought in: ${project}`, error))
  const job = await loadPendingEditorJob(project)
  if (!job) return
  const result = await lateResult(resultPath(project))
  if (result.state === 'coming') return
  if (result.state === 'unfetched') return backgroundJobs().fetchAgain(result.job.id)
  if (result.state === 'there') {
    try {
      await insertResult(project, job, result.path)
    } catch (error) {
      logError(`EditorLifecycle: Failed to apply completed job ${job.jobId}`, error)
      return
    }
  } else if (result.job) void showMessageBar(jobFailureText(result.job))
  else {
    const found = await stateOf(job)
    if (found === 'unknown') return
    if (found && jobStatusOf(found.status) !== 'failed') {
      await backgroundJobs().track(newJobRecord(found.id, job.feature, resultPath(project)))
      return
    }
    if (found) void showMessageBar(jobFailureText({ errorStatus: found.status, errorCode: found.errorCode }))
  }
  if (result.job) await backgroundJobs().stopTrackingJob(result.job.id)
  await clearPendingEditorJob(project)
}

/** What the backend says of a job; null when it never took it. */
async function stateOf({ jobId }: PendingEditorJob): Promise<GenerationJob | null | 'unknown'> {
  if (!jobId) return null
  // Its person may be back soon.
  if (!currentUserId()) return 'unknown'
  return fetchOwnJob(jobId).catch(() => 'unknown' as const)
}

/** What a tool showed when its page was killed while it waited for a further job. */
async function bringMade(project: string): Promise<void> {
  const made = madeBefore(project)
  for (const id of made.ids()) {
    const { tool, distorted, job } = await made.readRecord(id)
    const history = await historyWithout(project, job)
    if (history) await insertStep(project, history, { tool, distorted, job }, (files, as) => files.take(made, id, as))
  }
  await made.clear()
}

async function insertResult(project: string, job: PendingEditorJob, result: string): Promise<void> {
  const history = await historyWithout(project, job.jobId)
  // What gave steps other numbers has noted that.
  const pending = await loadPendingEditorJob(project)
  const picture = result.endsWith('.zip') ? (await plainPictures(result, keptFolder(project)))[0] : result
  if (!history || !pending || !picture) return
  await withVision(async (vision) => {
    await vision.setBase(new StepFiles(procFolderOf(project)).picture(stepUnder(history, pending).id))
    const isLaid = await vision.takeResult(jobResultOf(project, pending, picture))
    const made = { tool: job.feature, distorted: job.borders !== undefined || !isLaid, job: job.jobId }
    await insertStep(project, history, made, (files, id) => files.keep(vision, id))
    if (!isLaid) tellOfOldShape()
  })
}

/** The result shows what was cut off or turned meanwhile. */
export const tellOfOldShape = (): void => void showMessageBar(textsOf('editor').resultOfOldShape, { maxLines: 6 })

/** The steps of a project; null when the result of this job is among them already. */
async function historyWithout(project: string, job: string | undefined): Promise<History | null> {
  const history = await loadHistory(project)
  return history && !(job && history.steps.some((step) => step.job === job)) ? history : null
}

/**
 * Adds a step after the one that shows, and shows it; those that could be redone stand behind it. `store` brings the files,
 * the picture last: the step exists once that lies at its place.
 */
async function insertStep(
  project: string,
  history: History,
  made: Omit<Step, 'id'>,
  store: (files: StepFiles, id: number) => Promise<unknown>,
): Promise<void> {
  const files = new StepFiles(procFolderOf(project))
  const later = history.steps.slice(history.at + 1)
  const step: Step = { ...made, id: shownStep(history).id + 1 }
  await renumberSteps(project, { removed: [], moved: later.toReversed().map(({ id }) => [id, id + 1]) })
  await files.writeRecord(step)
  await store(files, step.id)
  const { steps } = withStepBehind(history, step)
  const next = renumbered({ steps, at: history.at + 1 })
  await renumberSteps(project, next.files)
  await noteShownStep(project, later.length ? next.history.steps[next.history.at]!.id : null)
}
