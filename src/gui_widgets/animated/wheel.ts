import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { tween } from '@/gui_widgets/animated/clock'
import { type Curve, lerp } from '@/gui_widgets/animated/curves'
import { useHorizontalDrag } from '@/gui_widgets/animated/drag'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import type { Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** Released faster than this, in pixels a second, a wheel goes on to the next card. */
const flingSpeed = 300

const modulo = (value: number, count: number) => ((value % count) + count) % count

/** How many places item `index` stands to the right of `position`, the short way round a ring of `count`. */
export function wheelOffset(index: number, position: number, count: number): number {
  const ahead = modulo(index - position, count)
  return ahead > count / 2 ? ahead - count : ahead
}

const wheelIndex = (position: number, count: number): number => (count > 0 ? modulo(Math.round(position), count) : 0)

/** The place nearest to `position` where item `index` comes to the middle. */
export function nearestTurn(index: number, position: number, count: number): number {
  const from = Math.round(position)
  let turn = index
  while (turn - from > count / 2) turn -= count
  while (from - turn > count / 2) turn += count
  return turn
}

/** Where a wheel comes to rest after a drag; velocity is positive to the right. */
export function restAfterDrag(position: number, velocity: number): number {
  const nearest = Math.round(position)
  if (velocity < -flingSpeed && position >= nearest) return Math.floor(position) + 1
  if (velocity > flingSpeed && position <= nearest) return Math.ceil(position) - 1
  return nearest
}

interface WheelSettings {
  count: number
  initialIndex?: number
  durationMs: number
  curve: Curve
  /** Whether the first item follows the last one. Default true. */
  loop?: boolean
  /** The way from one item to the next, in pixels. */
  pitch: () => number
  /** Places the items. Called before the first paint, on every frame of a move and after every render. */
  draw: (position: number) => void
  /** The item in the middle changed for good. */
  onSettle?: (index: number) => void
  /** A person moved it. */
  onTouch?: () => void
}

export interface Wheel {
  /** The item in the middle, or on its way there. */
  index: number
  /** Moves by whole items; a wheel that does not loop stays within its ends. */
  advance: (by: number) => void
  /** Brings an item to the middle the short way round. */
  choose: (index: number) => void
  /** The same, without a move that anybody sees. */
  jump: (index: number) => void
}

/** A ring of items that is dragged, flung and moved one by one. */
export function useWheel(host: RefObject<HTMLElement | null>, settings: WheelSettings): Wheel {
  const { count, initialIndex = 0, loop = true } = settings
  const [state] = useState(() => ({
    position: clamp(initialIndex, 0, Math.max(count - 1, 0)),
    target: clamp(initialIndex, 0, Math.max(count - 1, 0)),
    stop: undefined as Stop | undefined,
  }))
  const [index, setIndex] = useState(state.target)
  const latest = useLatest(settings)

  const draw = (position: number) => {
    state.position = position
    latest.current.draw(position)
  }
  const goTo = (wanted: number, durationMs = latest.current.durationMs) => {
    const { count, curve, loop = true } = latest.current
    if (count === 0) return
    const target = loop ? wanted : clamp(wanted, 0, count - 1)
    state.stop?.()
    const from = state.position
    state.target = target
    const next = wheelIndex(target, count)
    setIndex(next)
    state.stop = tween(
      durationMs,
      (share) => draw(lerp(from, target, curve(share))),
      () => {
        state.stop = undefined
        state.target = next
        draw(next)
        latest.current.onSettle?.(next)
      },
    )
  }

  useHorizontalDrag(
    host,
    count > 1
      ? {
          start: () => state.stop?.(),
          move: (dx) => {
            const mirrored = getComputedStyle(host.current!).direction === 'rtl' ? -1 : 1
            const position = state.position - (dx * mirrored) / Math.max(latest.current.pitch(), 1)
            draw(loop ? position : clamp(position, -0.2, count - 0.8))
          },
          end: (velocity) => {
            const mirrored = getComputedStyle(host.current!).direction === 'rtl' ? -1 : 1
            goTo(restAfterDrag(state.position, velocity * mirrored))
            latest.current.onTouch?.()
          },
        }
      : null,
  )
  useLayoutEffect(() => latest.current.draw(state.position))
  useEffect(() => {
    if (count === 0 || state.target < count) return
    // Fewer items than before: the last one takes the place of what is gone.
    state.stop?.()
    state.target = count - 1
    state.position = count - 1
    setIndex(count - 1)
    latest.current.draw(count - 1)
  }, [count, state, latest])
  useEffect(() => () => state.stop?.(), [state])

  const turnTo = (next: number) => (loop ? nearestTurn(next, state.position, count) : next)
  return {
    index: Math.min(index, Math.max(count - 1, 0)),
    advance: (by) => goTo(Math.round(state.target) + by),
    choose: (next) => goTo(turnTo(next)),
    jump: (next) => goTo(turnTo(next), 0),
  }
}
