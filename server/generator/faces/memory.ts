import type { Values } from '@server/generator/pixels/picture'

/** Numbers in half their size, or less: most masks are empty above and below the face. */
class PackedValues {
  readonly #length: number
  readonly #from: number
  readonly #least: number
  readonly #step: number
  readonly #steps: Uint16Array

  constructor(values: Values) {
    let [from, until] = [0, values.length]
    while (from < until && values[from] === 0) from++
    while (until > from && values[until - 1] === 0) until--
    let [least, most] = [0, 0]
    for (let at = from; at < until; at++) {
      least = Math.min(least, values[at]!)
      most = Math.max(most, values[at]!)
    }
    this.#length = values.length
    this.#from = from
    this.#least = least
    this.#step = (most - least) / 65535 || 1
    this.#steps = new Uint16Array(until - from)
    for (let at = from; at < until; at++) this.#steps[at - from] = Math.round((values[at]! - this.#least) / this.#step)
  }

  get bytes(): number {
    return this.#steps.byteLength
  }

  opened(): Values {
    const values = new Float32Array(this.#length)
    for (let at = 0; at < this.#steps.length; at++)
      values[this.#from + at] = this.#least + this.#steps[at]! * this.#step
    return values
  }
}

/** The same data with `change` done to each of its parts that is a `kind`. */
function withEach<Part extends object>(
  data: unknown,
  kind: new (...args: never[]) => Part,
  change: (part: Part) => unknown,
): unknown {
  if (data instanceof kind) return change(data)
  if (typeof data !== 'object' || data === null) return data
  if (Array.isArray(data)) return data.map((part) => withEach(part, kind, change))
  return Object.fromEntries(Object.entries(data).map(([name, part]) => [name, withEach(part, kind, change)]))
}

/** What jobs leave behind for the next ones; each gets numbers of its own, so none can spoil them for another. */
class Memory {
  bytes = 0
  readonly #fields = new Map<string, unknown>()
  /** Several fields share some of their planes. */
  readonly #packed = new WeakMap<Values, PackedValues>()
  readonly #onKept: () => void

  constructor(onKept: () => void) {
    this.#onKept = onKept
  }

  has(name: string): boolean {
    return this.#fields.has(name)
  }

  keep(name: string, data: unknown): void {
    const pack = (values: Values) => {
      const packed = this.#packed.get(values) ?? new PackedValues(values)
      if (!this.#packed.has(values)) this.bytes += packed.bytes
      this.#packed.set(values, packed)
      return packed
    }
    this.#fields.set(name, withEach(data, Float32Array, pack))
    this.#onKept()
  }

  /** `opened` holds what the same job has taken out before. */
  recall(name: string, opened: Map<PackedValues, Values>): unknown {
    return withEach(this.#fields.get(name), PackedValues, (packed) => {
      const values = opened.get(packed) ?? packed.opened()
      opened.set(packed, values)
      this.#packed.set(values, packed)
      return values
    })
  }
}

/** The last few, as far as they have room. */
export class Memories {
  readonly #mostBytes: number
  /** The longest unused first. */
  readonly #all = new Map<string, Memory>()

  constructor(mostBytes: number) {
    this.#mostBytes = mostBytes
  }

  of(key: string): Memory {
    const memory = this.#all.get(key) ?? new Memory(() => this.#forgetOldest())
    this.#all.delete(key)
    this.#all.set(key, memory)
    return memory
  }

  #forgetOldest(): void {
    let bytes = 0
    for (const memory of this.#all.values()) bytes += memory.bytes
    for (const [key, memory] of this.#all) {
      if (bytes <= this.#mostBytes || this.#all.size === 1) return
      this.#all.delete(key)
      bytes -= memory.bytes
    }
  }
}

/**
 * What a job finds out, each part once. With a memory the next job has it too; then it must be plain data: numbers, texts,
 * planes, lists and records.
 */
export class Findings {
  readonly #memory: Memory | undefined
  readonly #asked = new Map<string, Promise<unknown>>()
  readonly #opened = new Map<PackedValues, Values>()

  constructor(memory?: Memory) {
    this.#memory = memory
  }

  get<T>(name: string, find: () => T | Promise<T>): Promise<T> {
    const known = this.#asked.get(name) as Promise<T> | undefined
    if (known) return known
    const found = this.#find(name, find)
    this.#asked.set(name, found)
    // What failed once is tried again.
    found.catch(() => this.#asked.delete(name))
    return found
  }

  async #find<T>(name: string, find: () => T | Promise<T>): Promise<T> {
    if (!this.#memory) return find()
    if (!this.#memory.has(name)) this.#memory.keep(name, await find())
    // The first job, too, works with the rounded numbers: the same request gives the same result.
    return this.#memory.recall(name, this.#opened) as T
  }
}
