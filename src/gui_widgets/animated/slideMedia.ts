import { type RefObject, useEffect, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { useReducedMotion } from '@/gui_widgets/animated/clock'
import { useIsCurrentFlowPage } from '@/gui_widgets/animated/flowPageScope'
import { useLatest, useOnScreen } from '@/gui_widgets/animated/onScreen'
import { videoPlayerPool } from '@/gui_widgets/video/playerPool'
import type { Stop } from '@/platform/notifier'
import type { Player } from '@/platform/player'

const options = { autoplay: false, looping: true, muted: true }

/** Whether a page's video has shown everything: it is near its end, or jumped back to its start. */
export const hasPlayedThrough = (position: number, duration: number, lastPosition: number): boolean =>
  (duration > 0 && position >= duration - 0.25) || lastPosition - position > 1

interface SlideMedia {
  index: number
  count: number
  /** The medium of each page; a missing one counts as a picture. */
  paths: readonly string[]
  pageMs: number
  active: boolean
  next: () => void
}

/**
 * Lets the pages of a carousel follow one another: a video page stays until its video has ended, any other for its time.
 * The player of the following page is opened ahead.
 */
export function useSlideMedia(
  host: RefObject<Element | null>,
  { index, count, paths, pageMs, active, next }: SlideMedia,
): void {
  const latestNext = useLatest(next)
  const onScreen = useOnScreen(host)
  const current = useIsCurrentFlowPage()
  const still = useReducedMotion()
  const held = useHeld(host)
  const runs = active && onScreen && current && !still && !held && count > 1
  const path = paths[index] ?? ''
  const following = paths[(index + 1) % Math.max(count, 1)] ?? ''

  // biome-ignore lint/correctness/useExhaustiveDependencies: two pages may show the same medium
  useEffect(() => {
    if (!runs) return
    return mediaKindOf(path) === 'video'
      ? playThrough(path, pageMs, () => latestNext.current())
      : after(pageMs, () => latestNext.current())
  }, [runs, path, pageMs, latestNext, index])

  useEffect(() => {
    if (!runs || following === path || mediaKindOf(following) !== 'video') return
    const pool = videoPlayerPool()
    const ahead = pool.acquireVideoPlayer(following, options)
    return () => void ahead.then((player) => player && pool.releasePooledController(following))
  }, [runs, following, path])
}

/** Whether a finger, the mouse or the focus is on the carousel: it must not slip away from under them. */
function useHeld(host: RefObject<Element | null>): boolean {
  const [holders, setHolders] = useState({ finger: false, mouse: false, focus: false })
  useEffect(() => {
    const element = host.current
    if (!element) return
    const listening = new AbortController()
    const { signal } = listening
    const on = (target: EventTarget, name: string, change: Partial<typeof holders>, counts = (_: Event) => true) =>
      target.addEventListener(name, (event) => counts(event) && setHolders((old) => ({ ...old, ...change })), {
        signal,
      })
    const isMouse = (event: Event) => (event as PointerEvent).pointerType === 'mouse'
    const leaves = (event: Event) => !element.contains((event as FocusEvent).relatedTarget as Node | null)
    on(element, 'pointerdown', { finger: true })
    on(window, 'pointerup', { finger: false })
    on(window, 'pointercancel', { finger: false })
    on(element, 'pointerenter', { mouse: true }, isMouse)
    on(element, 'pointerleave', { mouse: false })
    // A tap leaves the focus as well, but nobody goes on from there by keys.
    on(element, 'focusin', { focus: true }, ({ target }) => (target as Element).matches(':focus-visible'))
    on(element, 'focusout', { focus: false }, leaves)
    return () => listening.abort()
  }, [host])
  return holders.finger || holders.mouse || holders.focus
}

function after(ms: number, done: () => void): Stop {
  const timer = setTimeout(done, ms)
  return () => clearTimeout(timer)
}

/** Plays a page's video from its start and tells when it is through; without a player the page's time counts. */
function playThrough(path: string, pageMs: number, done: () => void): Stop {
  const pool = videoPlayerPool()
  let stopped = false
  let stop: Stop = () => {}
  const waitInstead = () => {
    if (!stopped) stop = after(pageMs, done)
  }
  const watch = async (player: Player | null) => {
    if (!player) return waitInstead()
    if (stopped) return pool.releasePooledController(path)
    let last = 0
    let isOver = false
    let unlisten: Stop = () => {}
    const unwatch = pool.evictedKeys.listen((key) => {
      if (key !== path) return
      // Another video got its player, so nobody tells of its end.
      end()
      waitInstead()
    })
    const end = () => {
      isOver = true
      unwatch()
      unlisten()
    }
    stop = () => {
      end()
      void pool.releasePooledController(path)
    }
    try {
      await player.seek(0)
      await player.play()
    } catch (error) {
      logWarning(`The page of ${path} counts as a picture's`, error)
      if (isOver) return
      stop()
      return waitInstead()
    }
    if (isOver) return
    unlisten = player.state.listen(({ position, duration }) => {
      const through = hasPlayedThrough(position, duration, last)
      last = position
      if (!through) return
      unlisten()
      done()
    })
  }
  void pool.acquireVideoPlayer(path, options).then(watch)
  return () => {
    stopped = true
    stop()
  }
}
