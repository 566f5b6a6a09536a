/*
 * Asks for a text in a popup and answers it trimmed. The popup itself only ever answers "cancel";
 * the text travels through a small object that the dialog keeps up to date and the caller reads
 * once the popup is gone. That is why closing by a tap beside it still yields the text.
 */
import { useEffect, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { usePriceText } from '@/credits/prices'
import { Button } from '@/gui_widgets/controls/Button'
import { TextField } from '@/gui_widgets/controls/TextField'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

interface TextPrompt {
  title: string
  multiline?: boolean
  /** The button that confirms says what this costs. */
  costKey?: JobKind
}

/** Asks for one text. Null when the person cancelled; a tap beside the dialog takes what was typed. */
export async function showTextPromptDialog(prompt: TextPrompt): Promise<string | null> {
  // Made anew for each call, so no text carries over from an earlier prompt.
  const typed = { text: '' }
  const answer = await showAppPopup<'cancel'>(<TextPromptDialog {...prompt} typed={typed} />, {
    routeName: 'text_prompt',
  })
  // "  Clay " gives "Clay". Closing beside an untouched field gives an empty text, not null, so
  // callers must check for both.
  return answer === 'cancel' ? null : typed.text.trim()
}

function TextPromptDialog({ title, multiline, costKey, typed }: TextPrompt & { typed: { text: string } }) {
  const texts = useTexts('common')
  const price = usePriceText(costKey && { kind: costKey })
  const close = useClose<'cancel'>()
  const [text, setText] = useState('')
  useEffect(() => {
    typed.text = text
  }, [typed, text])
  return (
    <PopupCard>
      <form
        onSubmit={(event) => {
          event.preventDefault()
          // Blank text keeps the dialog open. Closing without an answer is what marks the text as
          // accepted.
          if (text.trim()) close()
        }}
      >
        <h2 className="textStyle08" style={{ marginBlockEnd: 16 }}>
          {title}
        </h2>
        <TextField value={text} onChange={setText} multiline={multiline} aria-label={title} autoFocus />
        <PopupActions>
          <Button icon="cancel" onClick={() => close('cancel')}>
            {texts.cancel}
          </Button>
          <Button type="submit" icon="done" kind="filled" disabled={!text.trim()} price={price}>
            {texts.confirm}
          </Button>
        </PopupActions>
      </form>
    </PopupCard>
  )
}
