import { logError } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { Notifier, type Stop, ValueNotifier } from '@/platform/notifier'
import type { HeldProject } from '@/projects/heldProject'

/** The steps of a document, the oldest first, and the one that counts. */
export interface Steps<T> {
  readonly all: readonly T[]
  readonly at: number
}

/** How long changes that come in a row count as one. */
const oneChangeMs = 400

/**
 * A plain document that is being edited: what shows, what is kept of it, and the steps back. Nothing in it is changed in
 * place. Each step is in the project at once.
 */
export abstract class DocumentSession<T> {
  /** What shows: the document, or a change of it that still goes on. */
  readonly shown: ValueNotifier<T>
  /** Tells of each new step, and of each way back and forth. */
  readonly changes = new Notifier()
  /** Whether the last change is still being written: closing the window now would lose it. */
  readonly storing = new ValueNotifier(false)
  #steps: Steps<T>
  #timer: ReturnType<typeof setTimeout> | undefined
  #closing: Promise<void> | undefined
  #isFailing = false
  #isOver = false

  protected constructor(
    readonly project: HeldProject,
    steps: Steps<T>,
    readonly mostSteps: number,
  ) {
    this.#steps = steps
    this.shown = new ValueNotifier(this.kept)
    project.lost.listen((why) => why === 'reopened' && void this.close())
  }

  /** Writes the steps into the project. Only the newest are written when several change in a row. */
  protected abstract write(steps: Steps<T>): Promise<void>

  get folder(): string {
    return this.project.folder
  }

  get steps(): Steps<T> {
    return this.#steps
  }

  /** The document without a change that still goes on. */
  get kept(): T {
    return this.#steps.all[this.#steps.at]!
  }

  /** Whether a change goes on. */
  get isMoving(): boolean {
    return this.shown.value !== this.kept
  }

  /** Shows a change that goes on, such as the one of a finger on its way. It is worked out from `kept` each time. */
  show(next: T): void {
    this.shown.value = next
  }

  /** Makes a step of what shows. */
  keep(): void {
    if (this.isMoving) this.#add(this.shown.value)
  }

  /** The same for changes that come in a row and have no end of their own. */
  keepSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.keep(), oneChangeMs)
  }

  /** Shows the document without the change that goes on. */
  drop(): void {
    this.shown.value = this.kept
  }

  /** Changes the document at once. A change that goes on stays above it, so that neither is lost. */
  change(change: (document: T) => T): void {
    const next = change(this.kept)
    const shown = this.isMoving ? change(this.shown.value) : next
    if (next !== this.kept) this.#add(next, shown)
  }

  /** Changes the document with something that comes by itself, such as a result: the steps forth stay, and get it, too. */
  protected changeWithRest(change: (document: T) => T): void {
    const { all, at } = this.#steps
    const next = change(this.kept)
    if (next === this.kept) return
    const shown = this.isMoving ? change(this.shown.value) : next
    const steps = [...all.slice(0, at + 1), next, ...all.slice(at + 1).map(change)]
    const tooMany = Math.max(0, steps.length - this.mostSteps)
    this.#go({ all: steps.slice(tooMany), at: at + 1 - tooMany }, shown)
  }

  /**
   * Puts something into the steps that it belongs to, such as a clip that arrives late. It can't be taken back by itself.
   * `change` is told which step a document is.
   */
  protected amend(change: (document: T, at: number) => T): void {
    const shown = this.isMoving ? change(this.shown.value, this.#steps.at) : undefined
    this.#go({ ...this.#steps, all: this.#steps.all.map(change) }, shown)
  }

  #add(next: T, shown = next): void {
    const { all, at } = this.#steps
    const steps = [...all.slice(0, at + 1), next].slice(-this.mostSteps)
    this.#go({ all: steps, at: steps.length - 1 }, shown)
  }

  canStep(by: -1 | 1): boolean {
    return (by < 0 && this.isMoving) || this.#steps.all[this.#steps.at + by] !== undefined
  }

  /** One step back or forth. The first thing to take back is a change that still goes on. */
  step(by: -1 | 1): void {
    if (!this.canStep(by)) return
    clearTimeout(this.#timer)
    if (by < 0 && this.isMoving) this.drop()
    else this.#go({ ...this.#steps, at: this.#steps.at + by })
  }

  #go(steps: Steps<T>, shown: T = steps.all[steps.at] as T): void {
    this.#steps = steps
    this.shown.value = shown
    this.changes.notify()
    void this.store()
  }

  /**
   * Takes back what was done since a step, but for what `stays` answers: that is done again there. One step forth brings all
   * of it back. False when there was nothing to take back.
   */
  protected takeBack(since: number, stays: (document: T) => ((document: T) => T) | undefined): boolean {
    const { all, at } = this.#steps
    const done = since < 0 ? [] : all.slice(since + 1, at + 1)
    const staying = done.flatMap((document) => stays(document) ?? [])
    if (staying.length === done.length) return false
    const steps = all.slice(0, since + 1)
    for (const change of staying) steps.push(change(steps.at(-1)!))
    if (staying.length) this.#go({ all: [...steps, this.kept], at: steps.length - 1 })
    else this.#go({ all, at: since })
    return true
  }

  /** Brings the project up to date, also with what only stands beside the steps. */
  async store(): Promise<void> {
    this.storing.value = true
    await this.#write()
    this.storing.value = false
  }

  readonly #write = newestOnly<void>(async () => {
    try {
      // What comes late must not write over whoever has the project now.
      if (this.project.exists && !this.#isOver) await this.write(this.#steps)
      this.#isFailing = false
    } catch (error) {
      logError(`${this.folder} could not be stored`, error)
      // Said once: the next change tries again.
      if (!this.#isFailing) void errorPresenter().present(error)
      this.#isFailing = true
    }
  })

  /** Ends the session with everything stored; asked for again it is the same end. */
  close(): Promise<void> {
    this.#closing ??= this.#close()
    return this.#closing
  }

  async #close(): Promise<void> {
    clearTimeout(this.#timer)
    this.keep()
    await this.store()
    await this.leave()
    if (this.storing.value) await this.store()
    this.#isOver = true
    await this.project.letGo()
  }

  /** Ends what else belongs to the session. */
  protected async leave(): Promise<void> {}
}

interface Stepping {
  readonly changes: { listen(listener: () => void): Stop }
  canStep(by: -1 | 1): boolean
  step(by: -1 | 1): void | Promise<void>
}

/** Undo and redo for the bar of the page. */
export const historyOf = (session: Stepping) => ({
  canStepBack: () => session.canStep(-1),
  canStepForward: () => session.canStep(1),
  stepBack: () => session.step(-1),
  stepForward: () => session.step(1),
  changes: { listen: (listener: () => void) => session.changes.listen(listener) },
})
