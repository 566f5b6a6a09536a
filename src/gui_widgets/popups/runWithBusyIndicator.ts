import { service } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { generalErrorText, showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { ValueNotifier } from '@/platform/notifier'

interface BusyState {
  busy: boolean
  /** The element that the overlay covers; none means the whole screen. */
  anchor: HTMLElement | null
  /** What goes on, where that takes long enough to ask. */
  label?: string
}

export const busyState = service(() => new ValueNotifier<BusyState>({ busy: false, anchor: null }))

/** A part of what a person waits for that takes long enough to be given up. */
interface BusyStep {
  /** How much of it is done, 0 to 1, where somebody can tell. */
  share?: number
  /** What is done; a share without it is that of an upload. */
  label?: string
  cancel: () => void
  /** Aborted once nobody waits for it any more. */
  given?: AbortSignal
}

export const busyStep = service(() => new ValueNotifier<BusyStep | null>(null))

/** A step that was a part of another has ended: that one shows again, as long as somebody waits for it. */
export function endStep(around: BusyStep | null): void {
  busyStep().value = around?.given?.aborted ? null : around
}

/** Tells a person what went wrong; true when that solved it, for instance by a sign-in. */
type ErrorPresenter = (error: unknown) => Promise<boolean>

/** The job services put theirs in place of this plain one, which knows no causes. */
export const errorPresenter = service(() => ({
  present: (async (error) => {
    logError('Operation failed', error)
    await showMessageBar(generalErrorText())
    return false
  }) as ErrorPresenter,
}))

const shown = service(() => new Map<unknown, Promise<boolean>>())

/** Two quick taps may wait for the same thing: its failure is told once. */
function present(error: unknown): Promise<boolean> {
  const answer = shown().get(error) ?? errorPresenter().present(error)
  shown().set(error, answer)
  return answer.finally(() => shown().delete(error))
}

/**
 * Does something that a person may give up: they go on at once, while the work ends when it notices. `label` says what goes
 * on. Answers whether it was done.
 */
export async function unlessGivenUp(
  work: (signal: AbortSignal, tell: (share: number) => void) => Promise<unknown>,
  label = textsOf('common').pleaseWait,
): Promise<boolean> {
  const given = new AbortController()
  const { signal } = given
  const over = new AbortController()
  const stopped = new Promise<false>((resolve) => signal.addEventListener('abort', () => resolve(false)))
  const around = busyStep().value
  let step: BusyStep = { label, cancel: () => given.abort(), given: over.signal }
  busyStep().value = step
  const tell = (share: number) => {
    if (busyStep().value !== step) return
    step = { ...step, share }
    busyStep().value = step
  }
  const done = work(signal, tell).then(
    () => true,
    (error) => {
      if (!signal.aborted) throw error
      return false
    },
  )
  try {
    return await Promise.race([done, stopped])
  } finally {
    over.abort()
    if (busyStep().value === step) endStep(around)
  }
}

/** The same for what has an answer; nothing when it was given up. */
export async function answerUnlessGivenUp<T>(
  work: (signal: AbortSignal, tell: (share: number) => void) => Promise<T>,
  label?: string,
): Promise<T | undefined> {
  let answer: T | undefined
  const isDone = await unlessGivenUp(async (signal, tell) => {
    answer = await work(signal, tell)
  }, label)
  return isDone ? answer : undefined
}

/** What people wait for, the oldest first. Nothing but its own end takes one away, in whichever order they end. */
const awaited = service(() => new Set<Pick<BusyState, 'anchor' | 'label'>>())

function showAwaited(): void {
  const all = [...awaited()]
  const next = {
    busy: all.length > 0,
    anchor: all.findLast(({ anchor }) => anchor)?.anchor ?? null,
    label: all[0]?.label,
  }
  const { busy, anchor, label } = busyState().value
  if (next.busy !== busy || next.anchor !== anchor || next.label !== label) busyState().value = next
}

interface BusyOptions {
  /** Called after a failure was shown, with the presenter's answer. Without it, what was solved runs again by itself. */
  onError?: (solved: boolean) => void | Promise<void>
  /** How long the task may take before the overlay shows, in milliseconds. */
  showAfter?: number
  /** Covers only this element. */
  anchor?: HTMLElement | null
  /** Says what goes on. */
  label?: string
  /** Hands failures to the caller instead of showing them. */
  rethrow?: boolean
}

/**
 * Runs one thing that a person asked for: covers the screen when it takes longer than a moment, and shows its failure.
 * Answers nothing when it failed.
 */
export async function runWithBusyIndicator<T>(
  task: () => T | Promise<T>,
  { onError, showAfter = 100, anchor = null, label, rethrow = false }: BusyOptions = {},
): Promise<T | undefined> {
  hideKeyboard()
  const own = { anchor, label }
  const timer = setTimeout(() => {
    awaited().add(own)
    showAwaited()
  }, showAfter)
  const restore = () => {
    clearTimeout(timer)
    if (awaited().delete(own)) showAwaited()
  }
  try {
    return await task()
  } catch (error) {
    restore()
    if (rethrow) throw error
    const solved = await present(error)
    if (onError) await onError(solved)
    else if (solved) return runWithBusyIndicator(task, { showAfter, anchor, label })
    return undefined
  } finally {
    restore()
  }
}

// Only text fields give way: the focus of a button must be there again when the task is done.
function hideKeyboard(): void {
  const focused = globalThis.document?.activeElement as HTMLElement | null | undefined
  if (focused?.matches('input, textarea, [contenteditable]')) focused.blur()
}
