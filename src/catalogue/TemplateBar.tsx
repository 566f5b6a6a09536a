import { type ReactNode, useState } from 'react'
import { platform } from '@/app/environment'
import styles from '@/catalogue/TemplateBar.module.css'
import { TemplateInputs } from '@/catalogue/TemplateInputs'
import type { Order } from '@/credits/priceList'
import { GenerateButton } from '@/generate/GenerateButton'
import type { LocalizedText } from '@/l10n/localizedText'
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
      <TemplateInputs inputs={inputs} texts={texts} onChange={setTexts} />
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
