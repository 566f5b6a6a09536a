import type { Placement } from '@/engine/vision/visionEngine'
import type { TextStylePreset } from '@/gui_editor/text/textStyles'
import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import { ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** One text on the picture. */
export interface TextItem {
  readonly key: number
  readonly text: string
  readonly style: TextStylePreset | null
  readonly place: Placement
}

interface TextItemsState {
  /** Later ones lie above earlier ones. */
  readonly items: readonly TextItem[]
  readonly selected: number | null
  /** Whether the selected one is being typed into. */
  readonly typing: boolean
}

interface Size {
  readonly width: number
  readonly height: number
}

/** How far a turned box reaches from its middle, in shares of the picture's sides. */
function reachOf({ width, height, angle }: Placement, picture: Size): [x: number, y: number] {
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const half = Math.max(picture.width, picture.height) / 2
  return [((width * cos + height * sin) * half) / picture.width, ((width * sin + height * cos) * half) / picture.height]
}

/** Texts also hold on to slanting lines, from this near. */
const slanting = (5 * Math.PI) / 180

export function slanted(place: Placement): Placement {
  const nearest = Math.round(place.angle / (Math.PI / 4)) * (Math.PI / 4)
  return Math.abs(place.angle - nearest) < slanting ? { ...place, angle: nearest } : place
}

/** The box within the picture: at its edge it slides on, and it grows no larger. */
export function inside(place: Placement, picture: Size): Placement {
  const [across, down] = reachOf(place, picture)
  const scale = Math.min(1, 0.5 / across, 0.5 / down)
  return {
    ...place,
    ...{ width: place.width * scale, height: place.height * scale },
    ...{ x: clamp(place.x, across * scale, 1 - across * scale), y: clamp(place.y, down * scale, 1 - down * scale) },
  }
}

/** The box with its upper right corner dragged to give it these sides, as far as the picture goes; the lower left one stays. */
export function shapedBox(from: Placement, width: number, height: number, picture: Size): Placement {
  const longer = Math.max(picture.width, picture.height)
  const [cos, sin] = [Math.cos(from.angle), Math.sin(from.angle)]
  const sized = (wide: number, high: number): Placement => {
    const [right, up] = [(wide - from.width) / 2, (high - from.height) / 2]
    const x = from.x + ((right * cos + up * sin) * longer) / picture.width
    const y = from.y + ((right * sin - up * cos) * longer) / picture.height
    return { ...from, x, y, width: wide, height: high }
  }
  const fits = (place: Placement) => {
    const [across, down] = reachOf(place, picture)
    return Math.abs(place.x - 0.5) <= 0.5001 - across && Math.abs(place.y - 0.5) <= 0.5001 - down
  }
  /** The length between two that is nearest to the second and fits. */
  const reached = (start: number, end: number, placed: (length: number) => Placement) => {
    if (fits(placed(end))) return end
    let [least, most] = [0, 1]
    for (let step = 0; step < 20; step++) {
      const middle = (least + most) / 2
      if (fits(placed(start + (end - start) * middle))) least = middle
      else most = middle
    }
    return start + (end - start) * least
  }
  const wide = reached(from.width, width, (length) => sized(length, from.height))
  return sized(
    wide,
    reached(from.height, height, (length) => sized(wide, length)),
  )
}

export const isBlank = ({ text }: TextItem): boolean => !text.trim()

/** The texts on a picture, until they become part of it. */
export class TextItemsModel implements StepHistory {
  readonly changes: ValueNotifier<TextItemsState>
  #trail: (readonly TextItem[])[]
  #at = 0
  #lastKey = 0

  constructor(
    style: TextStylePreset | null,
    /** The picture's. */
    readonly size: Size,
  ) {
    const first: TextItem = { key: 0, text: '', style, place: { x: 0.5, y: 0.5, width: 0.5, height: 0.25, angle: 0 } }
    this.changes = new ValueNotifier<TextItemsState>({ items: [first], selected: 0, typing: true })
    this.#trail = [[first]]
  }

  get selected(): TextItem | undefined {
    const { items, selected } = this.changes.value
    return items.find(({ key }) => key === selected)
  }

  select(key: number, typing = false): void {
    const { selected } = this.changes.value
    if (selected !== key) this.finish()
    this.#set({ selected: key, typing })
  }

  /** Changes the selected text; `settle` makes what has changed one step to take back. */
  change(change: Partial<Omit<TextItem, 'key'>>): void {
    const { items, selected } = this.changes.value
    const changed = { ...change, ...(change.place && { place: inside(change.place, this.size) }) }
    this.#set({ items: items.map((item) => (item.key === selected ? { ...item, ...changed } : item)) })
  }

  /** A copy of the selected box without its text, below it, ready to type into. */
  addAfterSelected(): void {
    const { selected } = this
    if (!selected) return
    const next = { ...selected, key: ++this.#lastKey, text: '', place: this.#beside(selected.place) }
    this.#set({ items: [...this.changes.value.items, next], selected: next.key, typing: true })
    this.settle()
  }

  /** The next line below a box; above it, where the picture ends below. */
  #beside(place: Placement): Placement {
    const { width, height } = this.size
    const step = place.height * Math.max(width, height)
    const [right, down] = [(-Math.sin(place.angle) * step) / width, (Math.cos(place.angle) * step) / height]
    const below = { ...place, x: place.x + right, y: place.y + down }
    const isInside = Math.abs(below.x - 0.5) < 0.45 && Math.abs(below.y - 0.5) < 0.45
    return inside(isInside ? below : { ...place, x: place.x - right, y: place.y - down }, this.size)
  }

  removeSelected(): void {
    const items = this.changes.value.items.filter(({ key }) => key !== this.changes.value.selected)
    this.#set({ items, selected: items.at(-1)?.key ?? null, typing: false })
    this.settle()
  }

  /** Lets go of the selected text. An empty box goes with it, unless it is the only one. */
  finish(): void {
    const { items } = this.changes.value
    const { selected } = this
    const only = items.length < 2
    const left = selected && isBlank(selected) && !only ? items.filter((item) => item !== selected) : items
    this.#set({ items: left, selected: selected && isBlank(selected) && only ? selected.key : null, typing: false })
    this.settle()
  }

  settle = (): void => {
    const { items } = this.changes.value
    if (items === this.#trail[this.#at]) return
    this.#trail = [...this.#trail.slice(0, ++this.#at), items]
    this.#set({})
  }

  canStepBack = (): boolean => this.#at > 0
  canStepForward = (): boolean => this.#at < this.#trail.length - 1
  stepBack = (): void => this.#step(-1)
  stepForward = (): void => this.#step(1)

  #step(by: number): void {
    this.#at += by
    const items = this.#trail[this.#at]!
    const { selected } = this.changes.value
    this.#set({ items, selected: items.some(({ key }) => key === selected) ? selected : null, typing: false })
  }

  #set(change: Partial<TextItemsState>): void {
    this.changes.value = { ...this.changes.value, ...change }
  }
}
