import { type RefObject, useEffect, useRef } from 'react'
import { scrollBehavior } from '@/gui_widgets/animated/clock'

const marks = '[aria-pressed=true], [aria-checked=true], [aria-selected=true]'

/** Moves the chosen one of a strip into its middle, also when the strip first shows. `chosen` tells which one that is. */
export function useChosenInMiddle(strip: RefObject<HTMLElement | null>, chosen: unknown): void {
  const wasShown = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one was chosen
  useEffect(() => {
    const behavior = wasShown.current ? scrollBehavior() : 'instant'
    wasShown.current = true
    strip.current?.querySelector(marks)?.scrollIntoView({ behavior, block: 'nearest', inline: 'center' })
  }, [strip, chosen])
}
