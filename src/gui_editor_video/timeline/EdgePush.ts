import { onStep } from '@/gui_widgets/animated/frames'
import type { Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** A share of the width on both sides. */
const zone = 0.25
/** In pixels for each step of 16 ms. */
const fastest = 8
const stepMs = 16
const smoothing = 0.15
const slowest = 0.1

/** Moves the timeline along while a finger drags something at the edge of the screen: the further out, the faster. */
export class EdgePush {
  #wanted = 0
  #speed = 0
  #stop: Stop | null = null

  constructor(readonly push: (pixels: number) => void) {}

  /** `by` is how far the finger has gone: one that begins at an edge and goes inwards pushes nothing. */
  at(x: number, width: number, by: number): void {
    const edge = width * zone
    const out = by < 0 ? edge - x : x - (width - edge)
    this.#wanted = Math.sign(by) * fastest * clamp(out / edge) ** 3
    if (this.#wanted) this.#stop ??= onStep((ms) => this.#step(ms / stepMs))
  }

  #step(steps: number): void {
    this.#speed += (this.#wanted - this.#speed) * (1 - (1 - smoothing) ** steps)
    if (Math.abs(this.#speed) >= slowest) this.push(this.#speed * steps)
    else if (!this.#wanted) this.stop()
  }

  stop(): void {
    this.#stop?.()
    this.#stop = null
    this.#speed = this.#wanted = 0
  }
}
