import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/** What takes an element out of reach while it stays where it is. */
const barriers = ['disabled', 'inert', 'hidden']

const isReachable = (element: HTMLElement): boolean =>
  element.isConnected && !element.matches(':disabled') && !element.closest('[inert], [hidden]')

/**
 * Keeps the place of somebody who goes through a layer by keys. Whatever has the focus may go, such as the button of a job
 * that is over, or be of no use for a while, such as "Undo" once everything is undone. Answers what has to hear of every
 * focus within the layer.
 */
export function useKeptFocus(layer: RefObject<HTMLElement | null>, current: boolean): (target: HTMLElement) => void {
  /** What had the focus last, and what it lay in. */
  const last = useRef<readonly HTMLElement[]>([])
  /** Has the focus in place of something that is out of reach. */
  const standIn = useRef<HTMLElement | null>(null)

  const focusNearest = useRef(() => {
    const target = last.current.find(isReachable) ?? layer.current
    if (!target) return
    const isOther = target !== last.current[0]
    if (isOther && !target.hasAttribute('tabindex')) target.tabIndex = -1
    standIn.current = isOther ? target : null
    target.focus({ preventScroll: true })
  }).current

  useLayoutEffect(() => {
    if (current && !layer.current?.contains(document.activeElement)) focusNearest()
  }, [current, layer, focusNearest])

  useEffect(() => {
    const element = layer.current
    if (!current || !element) return
    const observer = new MutationObserver(() => {
      const [focused] = last.current
      const { activeElement } = document
      if (!focused) return
      const isBack = isReachable(focused)
      const isHeld = activeElement === standIn.current && activeElement !== null
      // Browsers take the focus from what is disabled a moment later.
      const isLost = activeElement === document.body || activeElement === focused
      if (isHeld ? isBack : isLost && !isBack) focusNearest()
    })
    observer.observe(element, { childList: true, subtree: true, attributeFilter: barriers })
    return () => observer.disconnect()
  }, [current, layer, focusNearest])

  return (target) => {
    if (target === layer.current || target === standIn.current) return
    standIn.current = null
    last.current = pathOf(target, layer.current)
  }
}

/** An element and everything around it, up to the layer. */
function pathOf(target: HTMLElement, layer: HTMLElement | null): HTMLElement[] {
  const path = []
  for (let one: HTMLElement | null = target; one && one !== layer; one = one.parentElement) path.push(one)
  return path
}
