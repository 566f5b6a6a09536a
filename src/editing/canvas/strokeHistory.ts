import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import { ValueNotifier } from '@/platform/notifier'

/** What a person has drawn, stroke by stroke. Those that were taken back can come again until the next one. */
export class StrokeHistory<Stroke> implements StepHistory {
  readonly changes = new ValueNotifier<{ readonly strokes: readonly Stroke[]; readonly at: number }>({
    strokes: [],
    at: 0,
  })

  /** The strokes that count, in their order. */
  get shown(): readonly Stroke[] {
    const { strokes, at } = this.changes.value
    return strokes.slice(0, at)
  }

  add(stroke: Stroke): void {
    const { strokes, at } = this.changes.value
    this.changes.value = { strokes: [...strokes.slice(0, at), stroke], at: at + 1 }
  }

  clear = (): void => {
    this.changes.value = { strokes: [], at: 0 }
  }

  canStepBack = (): boolean => this.changes.value.at > 0
  canStepForward = (): boolean => this.changes.value.at < this.changes.value.strokes.length
  stepBack = (): void => this.#step(-1)
  stepForward = (): void => this.#step(1)

  #step(by: number): void {
    const { strokes, at } = this.changes.value
    this.changes.value = { strokes, at: at + by }
  }
}
