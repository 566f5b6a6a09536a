import { useEffect, useLayoutEffect, useState } from 'react'
import { Button } from '@/gui_widgets/controls/Button'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import styles from '@/gui_widgets/popups/BusyOverlay.module.css'
import { busyState, busyStep } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** What takes longer is put into words, with its way out: sooner they would only flash by. */
const wordsAfterMs = 400

/** Covers the screen, or one element of it, while something runs that a person waits for. Nothing else can be started. */
export function BusyOverlay({ theme }: { theme?: 'dark' }) {
  const { busy, anchor, label: work } = useValue(busyState())
  const step = useValue(busyStep())
  const texts = useTexts('common')

  // Whoever sees it cannot press a key a moment too early.
  useLayoutEffect(() => {
    if (!busy) return
    const swallow = (event: KeyboardEvent) => {
      event.preventDefault()
      event.stopPropagation()
      if (event.key === 'Escape') busyStep().value?.cancel()
    }
    document.addEventListener('keydown', swallow, true)
    return () => document.removeEventListener('keydown', swallow, true)
  }, [busy])

  const [lasts, setLasts] = useState(false)
  useEffect(() => {
    if (!busy) return setLasts(false)
    const timer = setTimeout(() => setLasts(true), wordsAfterMs)
    return () => clearTimeout(timer)
  }, [busy])

  if (!busy) return null
  const label = step?.label ?? (step?.share === undefined ? (work ?? texts.pleaseWait) : texts.uploading)
  const place = anchor?.isConnected ? anchor.getBoundingClientRect() : null
  const cover = place && {
    inset: 'auto',
    top: place.top,
    left: place.left,
    width: place.width,
    height: place.height,
    borderRadius: getComputedStyle(anchor!).borderRadius,
  }
  return (
    // A press would take the focus from where the person goes on afterwards.
    <div className={styles.blocker} data-theme={theme} role="alert" onMouseDown={(event) => event.preventDefault()}>
      <div className={styles.cover} style={cover ?? undefined}>
        <span className={`${styles.card} ${lasts ? styles.step : ''}`}>
          <ProgressRing size={40} stroke={3} share={step?.share} label={label} />
          {lasts && <span>{label}</span>}
          {lasts && step && (
            <Button size="small" icon="cancel" onClick={step.cancel}>
              {texts.cancel}
            </Button>
          )}
        </span>
      </div>
    </div>
  )
}
