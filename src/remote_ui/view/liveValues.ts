import type { Notifier } from '@/platform/notifier'
import type { Path } from '@/remote_ui/format/tree'
import { Real } from '@/remote_ui/widgets/types'

export type Values = Readonly<Record<string, unknown>>

/** The data or the state that a layout on the screen reads. Every change is told through the notifier of its layout. */
export class LiveValues {
  constructor(
    public values: Values,
    readonly changes: Notifier,
  ) {}

  at(path: Path): unknown {
    let value: unknown = this.values
    for (const part of path) {
      if (typeof value !== 'object' || value === null || !Object.hasOwn(value, part)) return undefined
      value = (value as Values)[part]
    }
    return value
  }

  /** Lays new values over the old ones; equal ones tell nobody. */
  merge(values: Values): void {
    const news = Object.entries(values).filter(([key, value]) => !isSame(value, this.values[key]))
    if (!news.length) return
    this.values = { ...this.values, ...Object.fromEntries(news) }
    this.changes.notify()
  }

  set(path: Path, value: unknown): void {
    if (this.at(path) === undefined)
      throw new Error(`The layout sets state.${path.join('.')}, which its widget does not declare`)
    this.values = replaced(this.values, path, value) as Values
    this.changes.notify()
  }
}

function replaced(whole: unknown, [part, ...rest]: Path, value: unknown): unknown {
  if (part === undefined) return value
  const copy = Array.isArray(whole) ? [...whole] : { ...(whole as Values) }
  const slots = copy as Record<string | number, unknown>
  slots[part] = replaced(slots[part], rest, value)
  return copy
}

/** What one drawing of a widget read. It has to be drawn again only when one of these values differs. */
export class Reads {
  readonly #seen: { live: LiveValues; path: Path; read: (value: unknown) => unknown; value: unknown }[] = []

  value(live: LiveValues, path: Path): unknown {
    return this.#remember(live, path, whole)
  }

  has(live: LiveValues, path: Path): boolean {
    return this.#remember(live, path, isThere) as boolean
  }

  /** How many items a list holds; 0 for anything else. */
  count(live: LiveValues, path: Path): number {
    return this.#remember(live, path, lengthOf) as number
  }

  get current(): boolean {
    return this.#seen.every(({ live, path, read, value }) => isSame(read(live.at(path)), value))
  }

  #remember(live: LiveValues, path: Path, read: (value: unknown) => unknown): unknown {
    const value = read(live.at(path))
    this.#seen.push({ live, path, read, value })
    return value
  }
}

const whole = (value: unknown) => value
const isThere = (value: unknown) => value !== undefined && value !== null
const lengthOf = (value: unknown) => (Array.isArray(value) ? value.length : 0)

/** Whether two values of layout data are equal, maps and lists by their content. */
export function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (typeof one !== 'object' || typeof other !== 'object' || one === null || other === null) return false
  if (one instanceof Real || other instanceof Real)
    return one instanceof Real && other instanceof Real && one.value === other.value
  if (Array.isArray(one) !== Array.isArray(other)) return false
  const keys = Object.keys(one)
  return (
    keys.length === Object.keys(other).length &&
    keys.every((key) => Object.hasOwn(other, key) && isSame((one as Values)[key], (other as Values)[key]))
  )
}
