import { useEffect, useRef, useState } from 'react'
import { isEmptyMask } from '@/editing/marking/isEmptyMask'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { BackdropPanel } from '@/gui_editor/tools/cut/BackdropPanel'
import styles from '@/gui_editor/tools/cut/cut.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Cuts people or anything marked out of the picture, and puts something else behind them. */
export function Panel() {
  const session = useSession()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const { tool } = useValue(session.state)
  /** The photo that was cut: it can come back out of focus. */
  const photo = useRef<ImageBitmap | null>(null)
  const [tries, setTries] = useState(0)

  useEffect(() => {
    // Most people take the button, which then answers at once; a failure shows there.
    session.ask((vision) => vision.prepare('person')).catch(() => {})
  }, [session])

  const cut = (mask: Blob, signal?: AbortSignal) => {
    photo.current = session.shown.value!.image
    return session.make(['cutOutMarked', mask], { signal })
  }
  const cutPeople = () =>
    runWithBusyIndicator(() =>
      unlessGivenUp(async (signal) => {
        const mask = await session.ask((vision) => vision.personMask())
        if (signal.aborted) return
        if (await isEmptyMask(mask)) return void showMessageBar(texts.nobodyToCut)
        await cut(mask, signal)
        setTries((count) => count + 1)
      }, texts.cuttingOut),
    )

  if (tool && tool.work.at > 0) return <BackdropPanel photo={photo.current} />
  return (
    <MarkupPanel key={tries} action={texts.cutOut} working={texts.cuttingOut} onDone={cut}>
      <Button size="small" className={styles.people} icon={removeIcon} onClick={() => void cutPeople()}>
        {common.removeBackground}
      </Button>
    </MarkupPanel>
  )
}

const removeIcon = { path: 'assets/icons/removeBackground.svg', package: 'gui_editor' }
