import { type ReactNode, useState } from 'react'
import { platform } from '@/app/environment'
import styles from '@/catalogue/TemplateBar.module.css'
import type { Order } from '@/credits/priceList'
import { GenerateButton } from '@/generate/GenerateButton'
import { TextField } from '@/gui_widgets/controls/TextField'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'
import { useValue } from '@/platform/notifier'

interface TemplateBarProps {
  /** What the chosen template asks a person to write. */
  inputs: readonly LocalizedText[]
  /** Null while nobody knows yet what it will cost. */
  order: Order | null
  /** Whether the chosen template is being made. */
  busy?: boolean
  /** Whether free photos pay for it first. */
  mayBeFree?: boolean
  /** Absent until a template is chosen. */
  onGenerate?: (texts: readonly string[]) => void
}

/** Stands below the templates, and makes the chosen one. */
export function TemplateBar({ inputs, order, busy, mayBeFree, onGenerate }: TemplateBarProps) {
  const [texts, setTexts] = useState(() => inputs.map(() => ''))
  const { keyboard } = useValue(platform().device.metrics)
  return (
    <div className={styles.bar} style={{ marginBlockEnd: keyboard }}>
      {inputs.map((input, index) => {
        const label = resolveLanguageCode(input)
        return (
          <TextField
            key={index}
            value={texts[index]!}
            placeholder={label}
            aria-label={label}
            onChange={(text) => setTexts(texts.with(index, text))}
          />
        )
      })}
      <GenerateButton
        id="template_generate_button"
        order={order}
        busy={busy}
        mayBeFree={mayBeFree}
        onClick={onGenerate && (() => onGenerate(texts.map((text) => text.trim())))}
      />
    </div>
  )
}

/** Keeps a bar in sight below the templates of a side panel. */
export const DockedBar = ({ children }: { children: ReactNode }) => <div className={styles.foot}>{children}</div>
