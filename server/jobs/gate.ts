/** Where long work passes between two frames. */
export class Gate {
  /** Is told of each change. */
  onChange: ((isOpen: boolean) => void) | undefined
  #opened: Promise<void> | null = null
  #open = () => {}

  get isOpen(): boolean {
    return this.#opened === null
  }

  close(): void {
    if (this.#opened) return
    this.#opened = new Promise((resolve) => {
      this.#open = resolve
    })
    this.onChange?.(false)
  }

  open(): void {
    if (!this.#opened) return
    this.#opened = null
    this.#open()
    this.onChange?.(true)
  }

  async pass(): Promise<void> {
    while (this.#opened) await this.#opened
  }
}

/** That of a generator's own process, which works on one job at a time. */
export const workGate = new Gate()
