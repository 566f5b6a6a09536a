import { useEffect, useRef, useState } from 'react'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { BackdropPanel } from '@/gui_editor/tools/cut/BackdropPanel'
import styles from '@/gui_editor/tools/cut/cut.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Cuts what a picture is of, or anything marked, out of it, and puts something else behind them. */
export function Panel() {
  const session = useSession()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const { tool } = useValue(session.state)
  /** The photo that was cut: it can come back out of focus. */
  const photo = useRef<ImageBitmap | null>(null)
  const [tries, setTries] = useState(0)

  useEffect(() => {
    // Most people take the button, which then answers sooner; a failure shows there.
    session.ask((vision) => vision.prepare('shape')).catch(() => {})
  }, [session])

  const cut = (mask: Blob, signal?: AbortSignal) => {
    photo.current = session.shown.value!.image
    return session.make(['cutOutMarked', mask], { signal })
  }
  const cutSubject = () =>
    runWithBusyIndicator(() =>
      unlessGivenUp(async (signal) => {
        const whole = session.shown.value!.image
        let isCut = false
        try {
          // Shows what is coming while the edges are worked out.
          session.preview(['cutOutRoughly'])
          const isFound = await session.ask((vision) => vision.cutOutRoughly())
          if (signal.aborted) return
          if (!isFound) return void showMessageBar(texts.nothingToCut)
          photo.current = whole
          await session.make(['cutOutSubject'], { signal })
          isCut = !signal.aborted
        } finally {
          if (!isCut) session.preview(null)
        }
        setTries((count) => count + 1)
      }, texts.cuttingOut),
    )

  if (tool && tool.work.at > 0) return <BackdropPanel photo={photo.current} />
  return (
    <MarkupPanel key={tries} action={texts.cutOut} working={texts.cuttingOut} onDone={cut}>
      <Button size="small" className={styles.people} icon={removeIcon} onClick={() => void cutSubject()}>
        {common.removeBackground}
      </Button>
    </MarkupPanel>
  )
}

const removeIcon = { path: 'assets/icons/removeBackground.svg', package: 'gui_editor' }
