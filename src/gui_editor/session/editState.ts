import type { JobKind } from '@/app/jobKind'
import type { Edit } from '@/gui_editor/session/edits'

/** One state of the picture. Its number names its files. */
export interface Step {
  readonly id: number
  /** The tool that made it; none for the photo itself. */
  readonly tool: JobKind | null
  /** Whether it has another size or shape than the one before: places in the picture do not carry over. */
  readonly distorted: boolean
  /** The job whose result it holds: a late result is brought in only once. */
  readonly job?: string
  /** What an open tool has done to the step before it. */
  readonly edit?: Edit
}

/** Steps in their order, and the place of the one that shows. Those behind it can be redone. */
export interface History {
  readonly steps: readonly Step[]
  readonly at: number
}

/** A tool works above the step it was opened on: what it makes becomes one step of the project, or nothing. */
export interface OpenTool {
  readonly kind: JobKind
  /** Begins with the step that it was opened on. */
  readonly work: History
  /** Whether the canvas shows something that is not stored yet, such as a moved slider. */
  readonly previews: boolean
  /** Whether such a thing was taken back, and can come again. */
  readonly undone?: boolean
}

export interface EditState {
  readonly history: History
  readonly tool: OpenTool | null
}

/** Step 0 is the photo. At the limit step 1 goes, never the photo. */
export const mostSteps = 50

export const shownStep = ({ steps, at }: History): Step => steps[at]!

/** The history that undo and redo walk through: that of the open tool, else the project's. */
const activeHistory = ({ history, tool }: EditState): History => tool?.work ?? history

export const currentStep = (state: EditState): Step => shownStep(activeHistory(state))

/** Whether the open tool holds something that would be lost without a confirm. */
export const hasResult = ({ tool }: EditState): boolean => tool !== null && (tool.previews || tool.work.at > 0)

/** Adds a step behind the one that shows; those that could be redone are gone. */
export const withStep = ({ steps, at }: History, step: Step): History => ({
  steps: [...steps.slice(0, at + 1), step],
  at: at + 1,
})

/** Adds a step behind the one that shows, where redo finds it before those that were there. */
export const withStepBehind = ({ steps, at }: History, step: Step): History => ({
  steps: [...steps.slice(0, at + 1), step, ...steps.slice(at + 1).map((later) => ({ ...later, id: later.id + 1 }))],
  at,
})

export const nextId = (history: History): number => shownStep(history).id + 1

const atStep = (history: History, at: number): History => ({ ...history, at })

/** One step back or forth in the active history; the same state where there is none. */
export function stepped(state: EditState, by: -1 | 1): EditState {
  const active = activeHistory(state)
  const at = active.at + by
  if (at < 0 || at >= active.steps.length) return state
  return state.tool
    ? { ...state, tool: { ...state.tool, work: atStep(active, at), previews: false, undone: false } }
    : { ...state, history: atStep(active, at) }
}

export const canStep = (state: EditState, by: -1 | 1): boolean =>
  // The first thing to take back is what only shows.
  (by < 0 && state.tool?.previews === true) || (by > 0 && state.tool?.undone === true) || stepped(state, by) !== state

export const opened = (state: EditState, kind: JobKind): EditState => ({
  ...state,
  tool: { kind, work: { steps: [shownStep(state.history)], at: 0 }, previews: false },
})

export const closed = (state: EditState): EditState => ({ ...state, tool: null })

/** What has to happen to the files of a project when a step is added: which ones go, and which get another number. */
export interface Renumbering {
  readonly removed: readonly number[]
  readonly moved: readonly (readonly [from: number, to: number])[]
}

/** Numbers the steps without gaps again and within the limit: after the limit was reached, or a page was killed. */
export function renumbered({ steps, at }: History): { history: History; files: Renumbering } {
  const surplus = Math.max(0, steps.length - mostSteps)
  const kept = steps.filter((_step, place) => place === 0 || place > surplus)
  return {
    history: { steps: kept.map((step, id) => ({ ...step, id })), at: Math.max(0, at - surplus) },
    files: {
      removed: steps.filter((step) => !kept.includes(step)).map(({ id }) => id),
      moved: kept.flatMap((step, id) => (step.id === id ? [] : [[step.id, id] as const])),
    },
  }
}

/** The one step that a tool's work becomes. */
export function madeStep(history: History, { kind, work }: OpenTool): Step {
  const made = work.steps.slice(1, work.at + 1)
  const distorted = made.some((step) => step.distorted)
  return { id: nextId(history), tool: kind, distorted, job: made.findLast((step) => step.job)?.job }
}
