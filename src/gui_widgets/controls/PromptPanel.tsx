import { Button } from '@/gui_widgets/controls/Button'
import styles from '@/gui_widgets/controls/PromptPanel.module.css'
import { TextField } from '@/gui_widgets/controls/TextField'
import { useTexts } from '@/l10n/useTexts'

interface PromptPanelProps {
  prompt: string
  onPrompt: (prompt: string) => void
  hint: string
  onCreate: () => void
  /** Offers ideas. */
  onInspiration: () => void
  /** Decides alone whether something can be created; without it every prompt will do. */
  canCreate?: boolean
  /** The price as text; empty when it is free. */
  price: string
}

/** A prompt, a way to ideas for it, and the button that makes something of it. */
export function PromptPanel({ prompt, onPrompt, hint, onCreate, onInspiration, canCreate, price }: PromptPanelProps) {
  const { create } = useTexts('common')
  const { inspiration } = useTexts('aicreate')
  return (
    <div className={styles.panel}>
      <TextField multiline value={prompt} onChange={onPrompt} placeholder={hint} aria-label={hint} />
      <div className={styles.buttons}>
        <Button icon="bulb" size="large" onClick={onInspiration}>
          {inspiration}
        </Button>
        <Button
          kind="next"
          icon="apply"
          size="large"
          price={price}
          disabled={!(canCreate ?? prompt !== '')}
          onClick={onCreate}
        >
          {create}
        </Button>
      </div>
    </div>
  )
}
