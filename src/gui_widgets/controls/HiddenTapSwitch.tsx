import { type ReactNode, useEffect, useRef } from 'react'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { useTexts } from '@/l10n/useTexts'

const neededTaps = 5

interface HiddenTapSwitchProps {
  children: ReactNode
  onSwitch?: () => void
  /** Longest pause between two taps, in milliseconds. */
  windowMs?: number
  /** Makes a box of its own; without one its content stands in the surroundings as if it were not there. */
  className?: string
}

/** Runs its action at the fifth quick tap: a way into the app's inner workings that nobody takes by accident. */
export function HiddenTapSwitch({ children, onSwitch, windowMs = 2000, className }: HiddenTapSwitchProps) {
  const texts = useTexts('common')
  const taps = useRef({ count: 0, timer: undefined as ReturnType<typeof setTimeout> | undefined })
  useEffect(() => () => clearTimeout(taps.current.timer), [])
  const onTap = () => {
    const state = taps.current
    clearTimeout(state.timer)
    state.timer = setTimeout(() => {
      state.count = 0
    }, windowMs)
    if (++state.count < neededTaps) return
    state.count = 0
    showOverlayToast(texts.tappedChangingMode({ count: neededTaps }))
    onSwitch?.()
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: no button for anyone who looks for one
    // biome-ignore lint/a11y/noStaticElementInteractions: the same
    <span className={className} style={className ? undefined : { display: 'contents' }} onClick={onTap}>
      {children}
    </span>
  )
}
