import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { useIsCurrentFlowPage } from '@/gui_widgets/animated/flowPageScope'
import { onStep } from '@/gui_widgets/animated/frames'
import { useLatest, useOnScreen, watchOnScreen } from '@/gui_widgets/animated/onScreen'
import { type Stop, useValue } from '@/platform/notifier'

export const useReducedMotion = (): boolean => useValue(platform().device.reducedMotion)

/** How a page scrolls to a place by itself: at once for people who want no motion. */
export const scrollBehavior = (): ScrollBehavior => (platform().device.reducedMotion.value ? 'instant' : 'smooth')

export interface ClockTimes {
  /** One run from 0 to 1. */
  durationMs: number
  /** Before the first run. */
  delayMs?: number
  repeat?: boolean
  /** Every second run goes back from 1 to 0. */
  reverse?: boolean
}

/** Where a clock stands, from 0 to 1, once it has run for `elapsedMs`. */
export function clockValue(elapsedMs: number, { durationMs, delayMs = 0, repeat, reverse }: ClockTimes): number {
  const sinceStart = elapsedMs - delayMs
  if (durationMs <= 0) return sinceStart >= 0 ? 1 : 0
  const runs = Math.max(sinceStart, 0) / durationMs
  if (!repeat) return Math.min(runs, 1)
  const share = runs % 1
  return reverse && Math.floor(runs) % 2 === 1 ? 1 - share : share
}

interface ClockSettings extends ClockTimes {
  /** Holds the clock where it stands. Default true. */
  run?: boolean
  /** Where it starts. */
  startMs?: number
  /** What stands still for people who want no motion. Default: the end of a single run, the start of a repeating one. */
  restAt?: number
  onEnd?: () => void
}

export interface Clock {
  elapsedMs: number
}

/**
 * Runs while `host` is on the screen and its page is the current one, and stands still otherwise. `draw` writes the
 * value straight to the elements, before the first paint, on every frame and after every render: no frame of an
 * animation goes through React, and a change of properties shows at once.
 */
export function useClock(
  host: RefObject<Element | null>,
  settings: ClockSettings,
  draw: (value: number, elapsedMs: number) => void,
): Clock {
  const [clock] = useState<Clock>(() => ({ elapsedMs: settings.startMs ?? 0 }))
  const current = useIsCurrentFlowPage()
  const still = useReducedMotion()
  const latest = useLatest({ settings, draw })
  const { run = true, repeat = false, restAt = repeat ? 0 : 1 } = settings

  const show = () => {
    const { settings, draw } = latest.current
    if (still) draw(restAt, restAt * settings.durationMs + (settings.delayMs ?? 0))
    else draw(clockValue(clock.elapsedMs, settings), clock.elapsedMs)
  }
  const showLatest = useLatest(show)
  useLayoutEffect(show)

  useEffect(() => {
    const hasEnded = () => {
      const { repeat, durationMs, delayMs = 0 } = latest.current.settings
      return !repeat && clock.elapsedMs >= durationMs + delayMs
    }
    if (!run || !current || !host.current) return
    if (still) {
      if (!repeat && !hasEnded()) {
        const { durationMs, delayMs = 0 } = latest.current.settings
        clock.elapsedMs = durationMs + delayMs
        latest.current.settings.onEnd?.()
      }
      return
    }
    let stop: Stop | undefined
    const pause = () => {
      stop?.()
      stop = undefined
    }
    const step = (passedMs: number) => {
      clock.elapsedMs += passedMs
      showLatest.current()
      if (!hasEnded()) return
      pause()
      latest.current.settings.onEnd?.()
    }
    const unwatch = watchOnScreen(host.current, ({ isIntersecting }) => {
      if (!isIntersecting) pause()
      else if (!hasEnded()) stop ??= onStep(step)
    })
    return () => {
      unwatch()
      pause()
    }
  }, [run, repeat, current, still, host, clock, latest, showLatest])
  return clock
}

/** One move from 0 to 1, at once for people who want no motion. The answer stops it where it stands. */
export function tween(durationMs: number, draw: (value: number) => void, done?: () => void): Stop {
  if (durationMs <= 0 || platform().device.reducedMotion.value) {
    draw(1)
    done?.()
    return () => {}
  }
  let elapsed = 0
  const stop = onStep((passedMs) => {
    elapsed += passedMs
    const value = Math.min(elapsed / durationMs, 1)
    if (value === 1) stop()
    draw(value)
    if (value === 1) done?.()
  })
  return stop
}

/**
 * Calls `tick` every `everyMs` while `host` can be seen on the current page. Nothing advances by itself for people who
 * want no motion. The answer starts the interval anew.
 */
export function useTicks(
  host: RefObject<Element | null>,
  everyMs: number,
  active: boolean,
  tick: () => void,
): () => void {
  const onScreen = useOnScreen(host)
  const current = useIsCurrentFlowPage()
  const still = useReducedMotion()
  const [round, setRound] = useState(0)
  const latest = useLatest(tick)
  const runs = active && onScreen && current && !still && everyMs > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round starts the interval anew
  useEffect(() => {
    if (!runs) return
    const timer = setInterval(() => {
      if (platform().device.lifecycle.value === 'resumed') latest.current()
    }, everyMs)
    return () => clearInterval(timer)
  }, [runs, everyMs, round, latest])
  return () => setRound((count) => count + 1)
}
