/*
 * Keeps strokes and a position in one notifier value, so listeners hear of both together. The
 * strokes before the position show; stepping only moves it.
 */
import type { Push } from '@/engine/looks/looks'
import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import { ValueNotifier } from '@/platform/notifier'

/** The strokes that have pushed the picture. Those that were taken back can come again. */
export class Pushes implements StepHistory {
  readonly changes = new ValueNotifier<{ readonly strokes: readonly Push[]; readonly at: number }>({
    strokes: [],
    at: 0,
  })

  get shown(): readonly Push[] {
    const { strokes, at } = this.changes.value
    return strokes.slice(0, at)
  }

  add(stroke: Push): void {
    // Builds on what shows, so strokes taken back are dropped: with three strokes at position 1,
    // adding leaves two at position 2.
    const strokes = [...this.shown, stroke]
    this.changes.value = { strokes, at: strokes.length }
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
