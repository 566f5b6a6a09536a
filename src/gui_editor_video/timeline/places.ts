import type { TimelineItem } from '@/engine/film/film'
import { clamp } from '@/platform/numbers'

/** Where an item stands along the timeline, in pixels from the film's start. */
export interface Place {
  readonly left: number
  readonly width: number
}

export const placeOnTime = ({ startSec, durationSec }: TimelineItem, zoom: number): Place => ({
  left: startSec * zoom,
  width: durationSec * zoom,
})

/** While somebody puts clips in order, they are tiles of one width. */
export const tileWidth = 52
const tilePitch = tileWidth + 6

/** A clip that is lifted out of the row of tiles. */
export interface Lifted {
  readonly id: string
  /** Its place in the row when it was lifted. */
  readonly from: number
  /** Where the finger took it, and where the finger is now. */
  readonly start: number
  readonly x: number
  /** How far the row was pushed aside at the edges of the screen. */
  readonly pushed: number
}

/** Where the row of tiles begins: the lifted one does not move when it becomes a tile. */
const rowStart = ({ start, from, pushed }: Lifted): number => start - from * tilePitch - tileWidth / 2 - pushed

/** The place in the order that the lifted clip would take now. */
export const orderOf = (lifted: Lifted, count: number): number =>
  clamp(Math.round((lifted.x - tileWidth / 2 - rowStart(lifted)) / tilePitch), 0, count - 1)

/** How far the row may be pushed: its ends come no nearer than the middle of the screen. */
export function pushWithin(lifted: Lifted, count: number, middle: number): Lifted {
  const free = rowStart({ ...lifted, pushed: 0 })
  const last = free + (count - 1) * tilePitch
  return { ...lifted, pushed: clamp(lifted.pushed, Math.min(0, free - middle), Math.max(0, last - middle)) }
}

/** The tiles in their new order, with a gap where the lifted one would go. */
export function placesInOrder(ids: readonly string[], lifted: Lifted): Map<string, Place> {
  const start = rowStart(lifted)
  const others = ids.filter((id) => id !== lifted.id)
  const order = others.toSpliced(orderOf(lifted, ids.length), 0, lifted.id)
  return new Map(
    order.map((id, at) => [
      id,
      { left: id === lifted.id ? lifted.x - tileWidth / 2 : start + at * tilePitch, width: tileWidth },
    ]),
  )
}
