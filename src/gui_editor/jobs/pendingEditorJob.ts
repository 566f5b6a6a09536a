import { platform } from '@/app/environment'
import { jobKindByName } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { logError } from '@/app/logging/log'
import type { Borders, JobResult } from '@/engine/vision/visionEngine'
import type { History, Renumbering, Step } from '@/gui_editor/session/editState'
import { StepFiles } from '@/gui_editor/session/stepFiles'
import { findResultFile } from '@/jobs/paths'
import { procFolderOf, withTrailingSlash } from '@/projects/projectFolder'

/** An AI tool's job whose result belongs into a project. It stays recorded there until the result is a step. */
export interface PendingEditorJob {
  /** Empty until the backend has taken the job. */
  jobId: string
  outputPath: string
  /** The step that it was made from; -1 once that is gone. */
  stackActiveId: number
  feature: JobKind
  /** What the job paints around the photo. */
  borders?: Borders
}

const recordPath = (folder: string): string => `${withTrailingSlash(folder)}pending_editor_job.json`
/** The photo as it was sent. */
export const sentPath = (folder: string): string => `${withTrailingSlash(folder)}pending_before.png`
export const markupPath = (folder: string): string => `${withTrailingSlash(folder)}pending_markup.png`
export const resultPath = (folder: string): string => `${withTrailingSlash(folder)}pending_result.png`
/** Results that a person may come back to while the tool is open, and the pictures of an archive. */
export const keptFolder = (folder: string): string => `${withTrailingSlash(folder)}pending_results/`

/** What the open tool has made before, while it waits for a further job: a killed page would lose it else. */
export const madeBefore = (folder: string): StepFiles => new StepFiles(`${withTrailingSlash(folder)}pending_made/`)

export const writePendingEditorJob = (folder: string, job: PendingEditorJob): Promise<void> =>
  platform().files.write(recordPath(folder), JSON.stringify(job))

export async function loadPendingEditorJob(folder: string): Promise<PendingEditorJob | null> {
  const path = recordPath(folder)
  const { files } = platform()
  if (!files.has(path)) return null
  try {
    const job = JSON.parse(new TextDecoder().decode(await files.read(path)))
    const isWhole =
      typeof job?.jobId === 'string' && typeof job.outputPath === 'string' && Number.isInteger(job.stackActiveId)
    if (!isWhole) throw new SyntaxError('A field is missing')
    if (jobKindByName(job.feature) === 'none') throw new TypeError('not a feature this app composes')
    return job
  } catch (error) {
    logError(`PendingEditorJob: Failed to load from ${path}`, error)
    return null
  }
}

/** Notes the number that the backend knows a job by. */
export async function notePendingJobId(folder: string, jobId: string): Promise<void> {
  // Read anew: the steps may have got other numbers meanwhile.
  const job = await loadPendingEditorJob(folder)
  if (job) await writePendingEditorJob(folder, { ...job, jobId })
}

/** The step that a job was made from has another number now. */
export async function renumberPendingJob(folder: string, { removed, moved }: Renumbering): Promise<void> {
  const job = await loadPendingEditorJob(folder)
  if (!job) return
  const { stackActiveId: old } = job
  const stackActiveId = removed.includes(old) ? -1 : (moved.find(([from]) => from === old)?.[1] ?? old)
  if (stackActiveId !== old) await writePendingEditorJob(folder, { ...job, stackActiveId })
}

/**
 * The step that a result is laid on: the one that shows, with all that was edited while the job ran. Earlier results of the
 * same tool make room for it.
 */
export function stepUnder({ steps, at }: History, { feature, stackActiveId }: PendingEditorJob): Step {
  const isEarlierTry = ({ id, tool, job }: Step) => id > stackActiveId && tool === feature && job !== undefined
  let place = at
  while (place > 0 && isEarlierTry(steps[place]!)) place--
  return steps[place]!
}

/** Forgets a job. What came before it in the same tool still needs the photo that was sent. */
export async function dropPendingJob(folder: string): Promise<void> {
  // The record goes first: without it nobody takes the rest for a result.
  for (const path of [recordPath(folder), findResultFile(resultPath(folder))])
    if (path) await platform().files.remove(path)
}

/** Forgets what a closed tool has made before the job that still runs. */
export async function clearMade(folder: string): Promise<void> {
  await madeBefore(folder).clear()
  await platform().files.remove(keptFolder(folder))
}

/** Forgets the record and all files that belong to it. */
export async function clearPendingEditorJob(folder: string): Promise<void> {
  await dropPendingJob(folder)
  for (const path of [sentPath(folder), markupPath(folder)]) await platform().files.remove(path)
  await clearMade(folder)
}

/** What the engine needs to bring a job's result into the whole photo. */
export function jobResultOf(folder: string, job: PendingEditorJob, result: string): JobResult {
  const start = new StepFiles(procFolderOf(folder)).picture(job.stackActiveId)
  return {
    result,
    sent: sentPath(folder),
    start: platform().files.has(start) ? start : undefined,
    borders: job.borders,
    grows: job.feature === 'enhance',
    isOther: job.feature === 'variations',
  }
}
