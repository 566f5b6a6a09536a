/*
 * Gives the chosen range of a clip one of five speeds and plays the result at once. A new speed
 * changes how long the part takes, so the range is worked out again from the clip before and after
 * the edit. Without a range the panel shows nothing.
 */
import { partAfter, setSpeed, speedOf } from '@/gui_editor_video/film/edits/speed'
import styles from '@/gui_editor_video/panels/SpeedPanel.module.css'
import { useEdits } from '@/gui_editor_video/session/useEdits'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import { Choices } from '@/gui_widgets/controls/Choices'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

const speeds = [0.25, 0.5, 1, 2, 4]

/** How fast the chosen part of a clip runs. It begins with the speed that it has. */
export function Panel() {
  const texts = useTexts('editor')
  const session = useFilmSession()
  const range = useValue(session.range)
  const show = useEdits()
  const speed = useOf(({ selectedItem }) => selectedItem && range && speedOf(selectedItem.item, range))
  if (!range) return null

  const choose = (next: number) => {
    // Has to be read before the edit, since the session hands out the changed clip afterwards and
    // the new range needs both.
    const before = session.selectedItem?.item
    // Choosing the speed that the part already has neither edits nor restarts anything.
    if (!before || next === speed) return
    show(`${range.from} ${range.to}`, (film) => setSpeed(film, before.clipId, next, range))
    const after = session.selectedItem!.item
    session.range.value = partAfter(before, after, range)
    // At once in the new speed, again and again.
    if (session.player.state.value === 'playing') session.player.pause()
    // This toggles, so a film that is playing is paused first; otherwise the call would stop it
    // instead of starting it.
    session.togglePlaying()
  }
  // Five steps take 20% each: speed 2 is at index 3, so the knob sits at 60%. A missing or
  // unlisted speed gives -1, and no knob is drawn.
  const at = speeds.indexOf(speed ?? 0)
  return (
    <div className={styles.panel}>
      <div className={styles.ends}>
        <span>{texts.slowDown}</span>
        <span>{texts.speedUp}</span>
      </div>
      <Choices role="radiogroup" className={styles.steps} aria-label={texts.speed}>
        {at >= 0 && <i className={styles.knob} style={{ insetInlineStart: `${at * 20}%` }} />}
        {speeds.map((one) => (
          // biome-ignore lint/a11y/useSemanticElements: the knob slides beneath
          <button
            key={one}
            type="button"
            role="radio"
            aria-checked={one === speed}
            className={styles.step}
            onClick={() => choose(one)}
          >
            <bdi dir="ltr">{one}x</bdi>
          </button>
        ))}
      </Choices>
    </div>
  )
}
