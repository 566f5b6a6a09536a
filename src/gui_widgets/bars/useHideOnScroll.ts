import { useRef, useState } from 'react'

/** Scrolling less than this is a resting finger. */
const slack = 6

/** Whether a bar shows above a scrolled page: it leaves on the way down and is back on the way up and at the start. */
export function useHideOnScroll(enabled: boolean) {
  const [visible, setVisible] = useState(true)
  const lastTops = useRef(new WeakMap<EventTarget, number>())
  const onScrollCapture = ({ target }: React.UIEvent) => {
    if (!enabled) return
    const { scrollTop, scrollHeight, clientHeight } = target as HTMLElement
    const last = lastTops.current.get(target) ?? 0
    if (Math.abs(scrollTop - last) < slack) return
    lastTops.current.set(target, scrollTop)
    // Past its end a page springs back, which nobody asked for.
    if (scrollTop > scrollHeight - clientHeight) return
    setVisible(scrollTop < last || scrollTop <= 0)
  }
  return { visible: visible || !enabled, setVisible, onScrollCapture }
}
