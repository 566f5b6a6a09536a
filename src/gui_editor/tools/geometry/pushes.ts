import type { Moves } from '@/engine/gpu/moves'
import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import { ValueNotifier } from '@/platform/notifier'

/** A grid takes half a megabyte, and nobody counts further back. */
const mostStrokes = 30

/** How the picture was bent after each stroke. */
export class Pushes implements StepHistory {
  readonly changes: ValueNotifier<{ readonly steps: readonly Moves[]; readonly at: number }>

  constructor(readonly first: Moves) {
    this.changes = new ValueNotifier({ steps: [first] as readonly Moves[], at: 0 })
  }

  get shown(): Moves {
    const { steps, at } = this.changes.value
    return steps[at]!
  }

  add(moves: Moves): void {
    const { steps, at } = this.changes.value
    const next = [...steps.slice(0, at + 1), moves].slice(-mostStrokes)
    this.changes.value = { steps: next, at: next.length - 1 }
  }

  canStepBack = (): boolean => this.changes.value.at > 0
  canStepForward = (): boolean => this.changes.value.at < this.changes.value.steps.length - 1
  stepBack = (): void => this.#step(-1)
  stepForward = (): void => this.#step(1)

  #step(by: number): void {
    const { steps, at } = this.changes.value
    this.changes.value = { steps, at: at + by }
  }
}
