/*
 * Loads the catalogue of texts and then shows a field for the words, buttons for alignment and a
 * choice of styles. All three send partial changes to one function and show the text that comes
 * back with it. The panel holds no copy of the words, so an undo reaches the field as well.
 */
import { useCallback, useEffect, useRef } from 'react'
import { useUpright } from '@/editing/page/useUpright'
import panels from '@/editing/panels/panels.module.css'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import styles from '@/gui_editor_video/panels/text/TextPanel.module.css'
import { TextStyles } from '@/gui_editor_video/panels/text/TextStyles'
import { loadTextCatalogue, ratioIn, type TextCatalogue } from '@/gui_editor_video/panels/text/textCatalogue'
import { useTextTool } from '@/gui_editor_video/panels/text/useTextTool'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/** Writes texts on the film: what they say, how they move, and what they look like. */
export function Panel() {
  // The controls are a component of their own so that their hooks run only once there is a
  // catalogue.
  const catalogue = useLoaded(loadTextCatalogue, [])
  return catalogue ? <TextControls catalogue={catalogue} /> : <ProgressRing className={panels.waiting} />
}

/** As films store them. */
const alignments = [
  { justify: 0, icon: 'alignLeft' },
  { justify: 2, icon: 'alignMiddle' },
  { justify: 1, icon: 'alignRight' },
] as const

function TextControls({ catalogue }: { catalogue: TextCatalogue }) {
  const texts = useTexts('editor')
  const upright = useUpright()
  // Keeps its identity until the catalogue changes, so a hook that depends on it does not start
  // over at each render.
  const ratioOf = useCallback((path: string) => ratioIn(catalogue, path), [catalogue])
  // The first preset is handed over as the look to begin with.
  const { text, change, isNew } = useTextTool(catalogue.presets[0]?.filePath ?? '', ratioOf)
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    // Only a new text takes the focus by itself. The browser would otherwise scroll the page to
    // bring the field into view.
    if (isNew) field.current!.focus({ preventScroll: true })
  }, [isNew])
  // A tap on the active alignment sets it to undefined, so a text can return to having none of its
  // own. That differs from left, which is stored as 0.
  return (
    <div className={`${styles.panel} ${upright ? styles.low : ''}`}>
      <div className={styles.words}>
        <textarea
          ref={field}
          rows={1}
          dir="auto"
          className={styles.field}
          value={text.customText}
          placeholder={texts.enterText}
          aria-label={texts.enterText}
          onChange={({ target }) => change({ customText: target.value })}
          // A second time it closes the tool.
          onKeyDown={({ key, currentTarget }) => key === 'Escape' && currentTarget.blur()}
        />
        <div role="toolbar" aria-label={texts.textAlignment} className={styles.alignments}>
          {alignments.map(({ justify, icon }) => (
            <IconButton
              key={icon}
              icon={filmIcon(icon)}
              label={texts[icon]}
              size={40}
              active={text.justify === justify}
              onClick={() => change({ justify: text.justify === justify ? undefined : justify })}
            />
          ))}
        </div>
      </div>
      <TextStyles catalogue={catalogue} text={text} onChange={change} />
    </div>
  )
}
