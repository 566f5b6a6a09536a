import { logWarning } from '@/app/logging/log'
import type { CopyFailureNote, CopyKind, ShownKind } from '@/remote_ui/packages/copies'
import { reportSurfaceOutcome } from '@/remote_ui/packages/outcomes'
import type { LayoutFailure } from '@/remote_ui/view/RemoteLayoutView'

/** What one attempt to show a popup or card has come to, told once it is known. */
export class PopupAttempt {
  /** True once an outcome has been told. */
  shown = false
  #rendering: readonly CopyFailureNote[] = []

  constructor(
    readonly popupId: string,
    /** The copies that may show, in the order in which they are tried. */
    readonly copies: readonly CopyKind[],
    readonly notes: readonly CopyFailureNote[],
  ) {}

  /** What became of the layouts on the screen: `index` is that of the design that shows. */
  reportScreens(index: number | null, failures: readonly LayoutFailure[]): void {
    this.#rendering = failures.map((failure) => ({
      copy: this.copies[failure.index] ?? 'bundled',
      reason: failure.reason,
      detail: failure.reason === 'parse' ? this.popupId : failure.detail,
    }))
    if (index !== null) this.reportShown(this.copies[index] ?? 'bundled')
  }

  reportShown(shown: ShownKind): void {
    this.shown = true
    const { popupId: design } = this
    reportSurfaceOutcome({
      kind: 'popup',
      design,
      screen: design,
      shown,
      notes: [...this.notes, ...this.#rendering],
    })
  }

  reportNotShown(): void {
    const reasons = [...new Set([...this.notes, ...this.#rendering].map((note) => note.reason))].join(', ')
    logWarning(`rfw popup "${this.popupId}" not shown (${reasons || 'no copy to show'})`)
    this.reportShown('none')
  }
}
