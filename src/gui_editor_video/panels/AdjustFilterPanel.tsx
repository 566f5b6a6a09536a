/*
 * Chooses the controls by what the selected item carries: without tune values a slider for the
 * intensity, otherwise the panel for colors or the one for tuning.
 */
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { Panel as ColorsPanel } from '@/gui_editor_video/panels/ColorsPanel'
import { Panel as TunePanel } from '@/gui_editor_video/panels/TunePanel'
import { useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { useItemValues } from '@/gui_editor_video/session/useItemValues'
import { useTexts } from '@/l10n/useTexts'

/** What can be changed of a filter: its strength, or the values that it consists of. */
export function Panel() {
  // Without a selected item there are no tune values either, so the slider shows.
  const { tuneValues } = useSelectedItem() ?? {}
  if (!tuneValues) return <Intensity />
  // One key that begins with `color` is enough for the colors panel.
  return Object.keys(tuneValues).some((key) => key.startsWith('color')) ? <ColorsPanel /> : <TunePanel />
}

function Intensity() {
  const texts = useTexts('common')
  const [{ intensity }, change] = useItemValues(['intensity'])
  return (
    <div className={styles.panel}>
      <OptionSlider
        label={texts.intensity}
        value={intensity}
        neutral={100}
        onChange={(value) => change({ intensity: value })}
      />
    </div>
  )
}
