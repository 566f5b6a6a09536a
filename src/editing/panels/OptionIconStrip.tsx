/*
 * Draws a row of buttons from the options it is given and keeps no state of its own: selected and
 * changed both come from the parent, and a tap only reports a key. The two marks are independent,
 * so an option can be changed without being selected. A changed option also gets a text that is
 * unseen, so the mark does not rest on looks alone.
 */
import { useRef } from 'react'
import { useChosenInMiddle } from '@/editing/panels/middle'
import styles from '@/editing/panels/panels.module.css'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

export interface IconOption<K extends string = string> {
  /**
   * Has to be unique within a strip: it identifies the button to React and is what selected is
   * compared with.
   */
  readonly key: K
  readonly label: string
  /** An icon file of the editor. */
  readonly icon: string
  /** Marked, since it changes the picture. */
  readonly changed?: boolean
  readonly disabled?: boolean
}

interface OptionIconStripProps<K extends string> {
  options: readonly IconOption<K>[]
  selected: K | null
  /**
   * Called for the selected option as well, so the parent decides what a second tap means;
   * AdjustPanel, for one, then hides its slider.
   */
  onSelect: (key: K) => void
}

/** What a tool can change, one round button each. */
export function OptionIconStrip<K extends string>({ options, selected, onSelect }: OptionIconStripProps<K>) {
  const texts = useTexts('editor')
  const strip = useRef<HTMLDivElement>(null)
  useChosenInMiddle(strip, selected)
  return (
    <div ref={strip} className={styles.strip}>
      {options.map(({ key, label, icon, changed, disabled }) => (
        <button
          key={key}
          type="button"
          className={styles.option}
          aria-pressed={key === selected}
          data-changed={changed || undefined}
          disabled={disabled}
          onClick={() => onSelect(key)}
        >
          <span className={styles.circle}>
            <AppIcon icon={{ path: `assets/icons/${icon}.svg`, package: 'gui_editor' }} size={22} label="" />
          </span>
          <KitText maxLines={1}>{label}</KitText>
          {changed && <span className="unseen">{texts.changed}</span>}
        </button>
      ))}
    </div>
  )
}
