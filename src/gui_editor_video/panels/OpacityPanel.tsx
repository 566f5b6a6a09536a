import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { useItemValues } from '@/gui_editor_video/session/useItemValues'
import { useTexts } from '@/l10n/useTexts'

/** How much of a clip, or of a picture on top, can be seen. */
export function Panel() {
  const texts = useTexts('editor')
  const [{ opacity }, change] = useItemValues(['opacity'])
  return (
    <div className={styles.panel}>
      <OptionSlider
        label={texts.opacity}
        value={opacity}
        neutral={100}
        onChange={(value) => change({ opacity: value })}
      />
    </div>
  )
}
