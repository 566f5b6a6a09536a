import { platform } from '@/app/environment'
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
} from '@/gui_editor/jobs/pendingEditorJob'
import { type History, renumbered, type Step } from '@/gui_editor/session/editState'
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
  await bringMade(project).catch((error) => logError(`What was made before could not be brought in: ${project}`, error))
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

/** What a tool showed when its page was killed while it waited for a further job. */
async function bringMade(project: string): Promise<void> {
  const made = madeBefore(project)
  for (const id of made.ids()) {
    const { tool, distorted, job } = await made.readRecord(id)
    const place = await placeFor(project, job, id - 1)
    if (place) await insertStep(place, { tool, distorted, job }, (files, as) => files.take(made, id, as))
  }
  await made.clear()
}

async function insertResult(project: string, job: PendingEditorJob, result: string): Promise<void> {
  const place = await placeFor(project, job.jobId, job.stackActiveId)
  const picture = result.endsWith('.zip') ? (await plainPictures(result, keptFolder(project)))[0] : result
  if (!place || !picture) return
  await withVision(async (vision) => {
    await vision.takeResult(jobResultOf(project, { ...job, stackActiveId: place.start.id }, picture))
    const small = await platform().codec.encode(await vision.output(smallPixels), 'webp', 0.92)
    const made = { tool: job.feature, distorted: job.borders !== undefined, job: job.jobId }
    await insertStep(place, made, async (files, id) => {
      await platform().files.write(files.small(id), small)
      await vision.saveOutput(files.picture(id))
    })
  })
}

interface Place {
  project: string
  history: History
  /** The step that the new one comes after. */
  start: Step
}

/** Where the result of a job belongs; null when it is there already. */
async function placeFor(project: string, job: string | undefined, startId: number): Promise<Place | null> {
  const history = await loadHistory(project)
  if (!history || (job && history.steps.some((step) => step.job === job))) return null
  return { project, history, start: history.steps.find(({ id }) => id === startId) ?? history.steps.at(-1)! }
}

/** `store` brings the files, the picture last: the step exists once that lies at its place. */
async function insertStep(
  { project, history, start }: Place,
  made: Omit<Step, 'id'>,
  store: (files: StepFiles, id: number) => Promise<void>,
): Promise<void> {
  const files = new StepFiles(procFolderOf(project))
  const later = history.steps.slice(history.steps.indexOf(start) + 1)
  const step: Step = { ...made, id: start.id + 1 }
  for (const { id } of later.toReversed()) await files.take(files, id, id + 1)
  await files.writeRecord(step)
  await store(files, step.id)
  const moved = later.map((one) => ({ ...one, id: one.id + 1 }))
  const steps = [...history.steps.slice(0, history.steps.indexOf(start) + 1), step, ...moved]
  const next = renumbered({ steps, at: steps.indexOf(step) })
  await files.apply(next.files)
  await noteShownStep(project, later.length ? next.history.steps[next.history.at]!.id : null)
}
