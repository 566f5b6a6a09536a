/*
 * Serves several tools that each change a whole clip. The tool that is open decides on the hint,
 * the button and the wish handed to `start`; more frames also need a factor and show the rates
 * before and after.
 */
import { useState } from 'react'
import { toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import { ClipTool } from '@/gui_editor_video/changing/ClipTool'
import styles from '@/gui_editor_video/changing/changing.module.css'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useTexts } from '@/l10n/useTexts'

/**
 * The panel fits just these kinds: the cast below relies on it, and any other would find no hint.
 */
const hints = {
  enhance: 'sharperClipHint',
  colorize: 'coloredClipHint',
  fpsIncrease: 'moreFramesHint',
} as const satisfies { readonly [kind in JobKind]?: string }

/** So many times as many pictures a second. */
const faster = 2

/** Does one thing to a whole clip. */
export function Panel() {
  const session = useFilmSession()
  const texts = useTexts('video')
  const editor = useTexts('editor')
  // Kept from the first render, so the panel stays with its tool even if the session's state
  // changes.
  const [kind] = useState(() => session.state.value.tool?.kind as keyof typeof hints)
  const wish =
    kind === 'fpsIncrease' ? { kind, keepsPictures: true, parameters: { factor: faster, fps_boost: 'true' } } : { kind }
  return (
    <ClipTool>
      {({ item, start }) => (
        <>
          <p className={styles.hint}>{texts[hints[kind]]}</p>
          {kind === 'fpsIncrease' && (
            <p className={styles.rates}>
              <bdi dir="ltr">{`${Math.round(item.fps)} → ${Math.round(item.fps * faster)} ${editor.fps}`}</bdi>
            </p>
          )}
          <ApplyButtonBar kind={kind} label={toolNameFor(kind)} onApply={() => start(wish)} />
        </>
      )}
    </ClipTool>
  )
}
