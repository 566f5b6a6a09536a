/*
 * Takes a marked area and a written wish, and starts a job that changes that area. Both are state
 * of the inner form, which is keyed by the tool's work, so a new picture starts with an empty wish
 * too. The AI panel around it makes the form inert while a job is there.
 */
import { useState } from 'react'
import { usePriceText } from '@/credits/prices'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { AiTool, useStart } from '@/gui_editor/tools/ai/AiTool'
import { flowRequest } from '@/gui_editor/tools/ai/requests'
import styles from '@/gui_editor/tools/alter/AlterPanel.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { TextField } from '@/gui_widgets/controls/TextField'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Changes a marked part of the photo as a person says. */
export function Panel() {
  const session = useSession()
  const { tool } = useValue(session.state)
  return (
    <AiTool>
      {/* A result brings a new picture, on which nothing is marked yet. */}
      <Alter key={tool?.work.at} />
    </AiTool>
  )
}

function Alter() {
  const texts = useTexts('editor')
  const start = useStart('alter')
  const price = usePriceText({ kind: 'alter' })
  const [mask, setMask] = useState<Blob | null>(null)
  const [wish, setWish] = useState('')
  // Spaces alone count as no wish and leave the button disabled.
  const prompt = wish.trim()
  // The choice from flowRequest is made of the words and the face only, so the same words on two
  // different masks would count as the same wish. Setting it to undefined after the spread drops
  // it.
  const apply = (marked: Blob) =>
    start(async () => ({ ...(await flowRequest('alter', { prompt })), choice: undefined, mask: marked }))
  return (
    <MarkupPanel onChange={setMask}>
      <form
        className={styles.wish}
        onSubmit={(event) => {
          event.preventDefault()
          if (mask && prompt) apply(mask)
        }}
      >
        <TextField
          value={wish}
          onChange={setWish}
          placeholder={texts.whatShouldBeThere}
          aria-label={texts.whatShouldBeThere}
          enterKeyHint="go"
        />
        <Button type="submit" kind="next" price={price} disabled={!mask || !prompt}>
          {texts.changeMarked}
        </Button>
      </form>
    </MarkupPanel>
  )
}
