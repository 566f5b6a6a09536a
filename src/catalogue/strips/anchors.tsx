import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import styles from '@/catalogue/strips/anchors.module.css'
import { tween } from '@/gui_widgets/animated/clock'
import { type Curve, lerp } from '@/gui_widgets/animated/curves'

/** The elements that stand inside the items of a strip while these are on the page, by index. */
class Anchors {
  readonly #elements = new Map<number, HTMLElement>()
  /** Told when an item appears. */
  onAdded: (index: number) => void = () => {}

  at(index: number): HTMLElement | undefined {
    return this.#elements.get(index)
  }

  /** Any element that is there. */
  get some(): HTMLElement | undefined {
    return this.#elements.values().next().value
  }

  add(index: number, element: HTMLElement): () => void {
    this.#elements.set(index, element)
    this.onAdded(index)
    return () => {
      if (this.#elements.get(index) === element) this.#elements.delete(index)
    }
  }
}

export const useAnchors = (): Anchors => useState(() => new Anchors())[0]

/** Fills the room that the layout gives it, and lets the strip find its item. */
export function Anchor({ anchors, index, children }: { anchors: Anchors; index: number; children?: ReactNode }) {
  const element = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => anchors.add(index, element.current!), [anchors, index])
  return (
    <span ref={element} className={children ? styles.thumb : styles.anchor}>
      {children}
    </span>
  )
}

/** The nearest part around an element that scrolls sideways; nothing when that one scrolls up and down. */
export function sidewaysScroller(element: HTMLElement): HTMLElement | null {
  for (let around = element.parentElement; around; around = around.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(around)
    const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll'
    if (scrolls(overflowX) && around.scrollWidth > around.clientWidth) return around
    if (scrolls(overflowY) && around.scrollHeight > around.clientHeight) return null
  }
  return null
}

/** Scrolls sideways until the element stands in the middle, as far as the content reaches. */
export function ensureCentred(element: HTMLElement, durationMs: number, curve: Curve): void {
  const scroller = sidewaysScroller(element)
  if (!scroller) return
  const own = element.getBoundingClientRect()
  const view = scroller.getBoundingClientRect()
  const from = scroller.scrollLeft
  const to = from + own.left + own.width / 2 - (view.left + view.width / 2)
  tween(durationMs, (value) => {
    scroller.scrollLeft = lerp(from, to, curve(value))
  })
}
