/*
 * Shows the page of one option in a scaffold and lists the options in its side panel, where a tap
 * changes the selected index. The title comes from the live value while that has text, and
 * otherwise from the option's label.
 */
import { type ReactNode, useState } from 'react'
import type { FeatureKind } from '@/app/features'
import styles from '@/gui_editor/ToolPageHost.module.css'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { useTexts } from '@/l10n/useTexts'
import { useValue, type Value, ValueNotifier } from '@/platform/notifier'

export interface ToolOption {
  label?: string
  thumbnail: ReactNode
  page: ReactNode
}

interface ToolPageHostProps {
  /**
   * The type demands at least one option, which is what lets the fallback to the first one always
   * find a page.
   */
  options: readonly [ToolOption, ...ToolOption[]]
  feature?: FeatureKind
  /** Takes the place of the option's label, and can be read in full from the bar. */
  liveTitle?: Value<string | null>
  onBack?: () => void
}

/**
 * Shared by the hosts that get no live title, so it must stay null.
 */
const noTitle = new ValueNotifier<string | null>(null)

/** A tool's page; on wide screens a side panel offers the tool's other forms. */
export function ToolPageHost({ options, feature, liveTitle = noTitle, onBack }: ToolPageHostProps) {
  const texts = useTexts('common')
  const title = useValue(liveTitle)
  const [selected, setSelected] = useState(0)
  // The index outlives a change of the options. If the third was selected (2) and only two remain,
  // the last one (1) is shown.
  const current = options[Math.min(selected, options.length - 1)] ?? options[0]
  return (
    <FeaturePageScaffold
      title={title ?? current.label}
      backIcon="back_arrow"
      onBack={onBack}
      feature={feature}
      onInfo={title ? () => void showSheet(<p className={styles.note}>{title}</p>) : undefined}
      sidePanel={
        <>
          <h2 className={`textStyle08 ${styles.head}`}>{texts.select}</h2>
          <div className={styles.options}>
            {options.map((option, index) => (
              <button
                key={index}
                type="button"
                className={styles.option}
                aria-pressed={option === current}
                onClick={() => setSelected(index)}
              >
                <span>{option.label}</span>
                <span>{option.thumbnail}</span>
              </button>
            ))}
          </div>
        </>
      }
    >
      {current.page}
    </FeaturePageScaffold>
  )
}
