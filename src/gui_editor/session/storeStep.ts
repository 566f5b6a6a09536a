import { forgetAsked } from '@/gui_editor/session/askedSteps'
import { type Debt, owe } from '@/gui_editor/session/debts'
import type { Renumbering, Step } from '@/gui_editor/session/editState'
import { noteShownStep, renumberSteps } from '@/gui_editor/session/projectHistory'
import { StepFiles } from '@/gui_editor/session/stepFiles'
import { procFolderOf } from '@/projects/projectFolder'

/** A step that comes into a project. */
export interface NewStep {
  readonly step: Step
  /** Where a tool has made it, and under which number. */
  readonly work: StepFiles
  readonly made: number
  /** The steps behind it. They go, unless it is set `aside`: then they stay behind it. */
  readonly later: readonly number[]
  readonly aside: boolean
  /** Its small copy lies in the project already. */
  readonly isThere: boolean
  /** The step that shows from now on; null for the last one. */
  readonly shown: number | null
  readonly changes: Renumbering
  readonly debt?: Debt
}

/** Stores a step. Whenever the page is killed, what is left is a whole history. */
export async function storeStep(project: string, added: NewStep): Promise<void> {
  const { step, work, made, later, aside, isThere, shown, changes, debt } = added
  const steps = new StepFiles(procFolderOf(project))
  const fromLast = later.toReversed()
  if (aside) await renumberSteps(project, { removed: [], moved: fromLast.map((id) => [id, id + 1]) })
  else for (const old of fromLast) await steps.remove(old, { small: !isThere || old !== step.id })
  await noteShownStep(project, shown)
  await steps.writeRecord(step)
  await steps.take(work, made, step.id)
  if (debt) await owe(debt)
  await forgetAsked(steps, step.id)
  await renumberSteps(project, changes)
  await work.clear()
}
