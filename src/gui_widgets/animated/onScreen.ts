import { type RefObject, useEffect, useRef, useState } from 'react'
import type { Stop } from '@/platform/notifier'

type Listener = (entry: IntersectionObserverEntry) => void
const listeners = new Map<Element, Set<Listener>>()
let observer: IntersectionObserver | undefined

/** Tells how much of `element` is on the screen, now and when it enters, leaves or passes 30 %. */
export function watchOnScreen(element: Element, listener: Listener): Stop {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const entry of entries) for (const one of listeners.get(entry.target) ?? []) one(entry)
    },
    { threshold: [0, 0.3] },
  )
  const own = listeners.get(element) ?? new Set()
  listeners.set(element, own)
  own.add(listener)
  // Observing anew makes the observer report the present state to the newcomer.
  observer.unobserve(element)
  observer.observe(element)
  return () => {
    own.delete(listener)
    if (own.size > 0) return
    listeners.delete(element)
    observer?.unobserve(element)
  }
}

export function useOnScreen(host: RefObject<Element | null>): boolean {
  const [onScreen, setOnScreen] = useState(false)
  useEffect(() => {
    if (!host.current) return
    return watchOnScreen(host.current, (entry) => setOnScreen(entry.isIntersecting))
  }, [host])
  return onScreen
}

/** Keeps the newest value of something that a running timer or listener reads. */
export function useLatest<T>(value: T): RefObject<T> {
  const latest = useRef(value)
  latest.current = value
  return latest
}
