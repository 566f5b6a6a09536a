import { useRef, useState } from 'react'
import { MarkupPanel } from '@/gui_editor/mask/MarkupPanel'
import { maskOf } from '@/gui_editor/mask/marks'
import { touchedThings } from '@/gui_editor/mask/touchedThings'
import { useSession } from '@/gui_editor/session/useSession'
import { BackdropPanel } from '@/gui_editor/tools/cut/BackdropPanel'
import styles from '@/gui_editor/tools/cut/cut.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Cuts people or anything marked out of the picture, and puts something else behind them. */
export function Panel() {
  const session = useSession()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const { tool } = useValue(session.state)
  /** The photo that was cut: it can come back out of focus. */
  const photo = useRef<string | null>(null)
  const [tries, setTries] = useState(0)

  const cut = (mask: Blob) =>
    session.make((vision) => {
      photo.current = session.shown.value!.path
      return vision.cutOutMarked(mask)
    })
  const cutPeople = () =>
    runWithBusyIndicator(async () => {
      const people = await touchedThings().people(session)
      if (!people) return showMessageBar(texts.nobodyToCut)
      await cut(await maskOf(session.shown.value!, [{ tool: 'touch', points: [], width: 0, thing: people }]))
      setTries(tries + 1)
    })

  if (tool && tool.work.at > 0) return <BackdropPanel photo={photo.current} />
  return (
    <MarkupPanel key={tries} action={texts.cutOut} onDone={cut}>
      <Button size="small" className={styles.people} icon={removeIcon} onClick={() => void cutPeople()}>
        {common.removeBackground}
      </Button>
    </MarkupPanel>
  )
}

const removeIcon = { path: 'assets/icons/removeBackground.svg', package: 'gui_editor' }
