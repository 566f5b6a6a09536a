/*
 * Shows two sliders for the fades of the selected item and writes each move into the film. Their
 * values are read from the item at each render, so nothing is kept here.
 */
import { OptionSlider } from '@/editing/panels/OptionSlider'
import panels from '@/editing/panels/panels.module.css'
import { fadesOf } from '@/engine/film/times'
import { setFades } from '@/gui_editor_video/film/edits/sound'
import styles from '@/gui_editor_video/panels/sound.module.css'
import { useEdits } from '@/gui_editor_video/session/useEdits'
import { useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { useTexts } from '@/l10n/useTexts'

/** Sliders count in tenths of a second. */
const tenth = 10
/**
 * In seconds, so the sliders run from 0 to 50. A fade of 1.2 seconds stands at 12, and a move to
 * 12 is stored as 12 / 10 = 1.2. Moving one end passes just that end to setFades.
 */
const longestSec = 5

/** How long a sound takes to grow loud at its start and quiet at its end. */
export function Panel() {
  const texts = useTexts('editor')
  const show = useEdits()
  const item = useSelectedItem()
  if (!item) return null
  const fades = fadesOf(item)
  return (
    <div className={`${panels.panel} ${styles.fades}`}>
      {(['in', 'out'] as const).map((end) => (
        <OptionSlider
          key={end}
          label={end === 'in' ? texts.fadeIn : texts.fadeOut}
          value={Math.round(fades[end] * tenth)}
          max={longestSec * tenth}
          text={fades[end].toFixed(1)}
          onChange={(value) => show(end, (film) => setFades(film, item.clipId, { [end]: value / tenth }))}
        />
      ))}
    </div>
  )
}
