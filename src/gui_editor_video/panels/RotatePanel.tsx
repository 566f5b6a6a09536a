import { useRef } from 'react'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import styles from '@/editing/panels/panels.module.css'
import { mirror, turn } from '@/gui_editor_video/film/edits/canvas'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { useGlide } from '@/gui_editor_video/session/useGlide'
import { lerp } from '@/gui_widgets/animated/curves'
import { useTexts } from '@/l10n/useTexts'

const turnMs = 300

/** How the clip was mirrored and turned since the tool was opened; `reached` is on its way to `quarters`. */
const untouched = { isMirrored: false, quarters: 0, reached: 0 }

/** Turns a clip by quarters, and mirrors it. */
export function Panel() {
  const texts = useTexts('editor')
  const session = useFilmSession()
  const item = useSelectedItem()
  const glide = useGlide(turnMs)
  const done = useRef(untouched)
  if (!item) return null

  const go = (change: (now: typeof untouched) => typeof untouched) => {
    const seconds = session.settle()
    // An undo has taken back what was done.
    const next = change(session.isMoving ? done.current : untouched)
    const { isMirrored, quarters, reached: from } = next
    glide((share) => {
      const reached = lerp(from, quarters, share)
      done.current = { isMirrored, quarters, reached }
      session.preview((film) => turn(isMirrored ? mirror(film, item.clipId) : film, item.clipId, reached, seconds))
    })
  }
  const press = {
    turn: () => go((now) => ({ ...now, quarters: now.quarters + 1 })),
    // In a mirror a turn goes the other way.
    mirror: () => go((now) => ({ isMirrored: !now.isMirrored, quarters: 0 - now.quarters, reached: 0 - now.reached })),
  }
  return (
    <div className={styles.panel}>
      <OptionIconStrip
        options={[
          { key: 'turn', label: texts.turnRight, icon: 'rotateImage' },
          { key: 'mirror', label: texts.mirror, icon: 'flipImageHorizontal' },
        ]}
        selected={item.transform.mirrored ? 'mirror' : null}
        onSelect={(key) => press[key]()}
      />
    </div>
  )
}
