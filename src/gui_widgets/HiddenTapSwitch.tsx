import { type ReactNode, useRef } from 'react'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'

const tapsNeeded = 5
const windowMs = 2000

/** A hidden switch around anything: five taps, none more than two seconds after the one before. */
export function HiddenTapSwitch({ onSwitch, children }: { onSwitch?: () => void; children: ReactNode }) {
  const taps = useRef({ count: 0, last: 0 })
  const tap = () => {
    const now = Date.now()
    const count = now - taps.current.last > windowMs ? 1 : taps.current.count + 1
    taps.current = { count: count === tapsNeeded ? 0 : count, last: now }
    if (count < tapsNeeded) return
    void showMessageBar(textsOf('common').tappedChangingMode({ count }), { success: true })
    onSwitch?.()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it is hidden on purpose
    // biome-ignore lint/a11y/useKeyWithClickEvents: it is hidden on purpose
    <div style={{ display: 'contents' }} onClick={tap}>
      {children}
    </div>
  )
}
