/*
 * Shows the current feature as a button that opens a list of the other shortcuts. One open flag
 * drives both the style class and aria-expanded, while the list itself stays rendered. The flag is
 * cleared by Escape, by focus leaving the whole switcher or by choosing a shortcut.
 */
import { useState } from 'react'
import type { FeatureKind } from '@/app/features'
import type { FeatureShortcut } from '@/gui_widgets/bars/barServices'
import styles from '@/gui_widgets/bars/FeatureSwitcher.module.css'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { assetUrl } from '@/gui_widgets/images/svgAsset'
import { useTexts } from '@/l10n/useTexts'

interface FeatureSwitcherProps {
  shortcuts: readonly FeatureShortcut[]
  current: FeatureKind | null
  /** The name of the page. */
  title?: string
}

/** Shows the feature that a page belongs to, and the way to the others. */
export function FeatureSwitcher({ shortcuts, current, title }: FeatureSwitcherProps) {
  const [open, setOpen] = useState(false)
  const texts = useTexts('common')
  // Stands after the hooks, which React needs in the same order on every render, even when the
  // list goes from empty to filled.
  if (!shortcuts.length) return null
  // Most features have no shortcut.
  const shown = shortcuts.find(({ kind }) => kind === current) ?? { label: title ?? texts.apps }
  // Blur bubbles in React, so moving from one button to another inside also arrives here;
  // relatedTarget, where the focus goes, tells that apart from leaving. It is null when nothing
  // takes the focus, which closes the list too.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys of the buttons within
    <div
      className={`${styles.switcher} ${open ? styles.open : ''}`}
      onKeyDown={(event) => event.key === 'Escape' && setOpen(false)}
      onBlur={(event) => !event.currentTarget.contains(event.relatedTarget) && setOpen(false)}
    >
      <button type="button" aria-expanded={open} className={styles.button} onClick={() => setOpen(!open)}>
        <Shortcut shortcut={shown} />
        <AppIcon icon="down_arrow" size={14} label="" className={styles.chevron} />
      </button>
      <div className={styles.list}>
        <div>
          {shortcuts
            .filter(({ kind }) => kind !== current)
            .map((shortcut) => (
              <button
                key={shortcut.kind}
                type="button"
                className={styles.button}
                onClick={() => {
                  setOpen(false)
                  shortcut.open()
                }}
              >
                <Shortcut shortcut={shortcut} />
              </button>
            ))}
        </div>
      </div>
    </div>
  )
}

const Shortcut = ({
  shortcut: { icon, label, background },
}: {
  /**
   * Only the label is needed, because the fallback for a feature without a shortcut has nothing
   * else; icon and background are then left out.
   */
  shortcut: Pick<FeatureShortcut, 'label' | 'background'> & Partial<FeatureShortcut>
}) => (
  <>
    {background && <img src={assetUrl(background)} alt="" className={styles.ground} />}
    {icon && <AppIcon icon={icon} size={22} label="" />}
    <KitText mode="fit" minSize={11} className={styles.label}>
      {label}
    </KitText>
  </>
)
