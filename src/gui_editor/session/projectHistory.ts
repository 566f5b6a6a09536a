import { renumberPendingJob } from '@/gui_editor/jobs/pendingEditorJob'
import { type History, type Renumbering, renumbered } from '@/gui_editor/session/editState'
import { StepFiles } from '@/gui_editor/session/stepFiles'
import { procFolderOf, readProjectConfig, writeProjectConfig } from '@/projects/projectFolder'

/** The steps of a project as they were left, and the one that showed. Null when it has no picture. */
export async function loadHistory(project: string): Promise<History | null> {
  const files = new StepFiles(procFolderOf(project))
  const ids = files.ids()
  if (!ids.length) return null
  const steps = await Promise.all(ids.map((id) => files.readRecord(id)))
  const shown = (await readProjectConfig(project))?.step
  const place = ids.indexOf(typeof shown === 'number' ? shown : -1)
  const loaded = { steps, at: place < 0 ? steps.length - 1 : place }
  // A page that was killed while the oldest step went has left a gap.
  const { history, files: changes } = renumbered(loaded)
  await renumberSteps(project, changes)
  return history
}

/** Gives the files of steps other numbers, also where a job that still runs names the step that it was made from. */
export async function renumberSteps(project: string, changes: Renumbering): Promise<void> {
  if (!changes.removed.length && !changes.moved.length) return
  await renumberPendingJob(project, changes)
  await new StepFiles(procFolderOf(project)).apply(changes)
}

/** Notes which step shows, for the next time; null is the last one. */
export async function noteShownStep(project: string, step: number | null): Promise<void> {
  const config = await readProjectConfig(project)
  if (!config || (config.step ?? null) === step) return
  const { step: _old, ...others } = config
  await writeProjectConfig(project, step === null ? others : { ...others, step })
}
