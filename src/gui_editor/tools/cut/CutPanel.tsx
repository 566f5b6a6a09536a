import { useRef, useState } from 'react'
import { MarkupPanel } from '@/gui_editor/mask/MarkupPanel'
import { maskOf } from '@/gui_editor/mask/marks'
import { touchedThings } from '@/gui_editor/mask/touchedThings'
import type { EditSession } from '@/gui_editor/session/EditSession'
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
  const photo = useRef<ImageBitmap | null>(null)
  const [tries, setTries] = useState(0)

  const cut = (mask: Blob, signal?: AbortSignal) => {
    photo.current = session.shown.value!.image
    return session.make((vision) => vision.cutOutMarked(mask), { signal })
  }
  const cutPeople = () =>
    runWithBusyIndicator(async () => {
      const mask = await everybodyIn(session)
      if (!mask) return showMessageBar(texts.nobodyToCut)
      await cut(mask)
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

async function everybodyIn(session: EditSession): Promise<Blob | null> {
  const faces = await session.ask((vision) => vision.faces())
  // One person alone is found at once; to take a group apart the device looks at the photo for seconds.
  if (faces.length === 1) return session.ask((vision) => vision.personMask())
  const people = await touchedThings().people(session)
  return people && maskOf(session.shown.value!, [{ tool: 'touch', points: [], width: 0, thing: people }])
}

const removeIcon = { path: 'assets/icons/removeBackground.svg', package: 'gui_editor' }
