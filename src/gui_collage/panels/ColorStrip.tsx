/*
 * Shows a free colour input followed by a row of fixed colours. Either way the colour goes to
 * onShow first and the session keeps it afterwards, so onShow must have put the colour into the
 * shown collage by the time it returns.
 */
import { Choice } from '@/gui_collage/panels/Choice'
import styles from '@/gui_collage/panels/collagePanels.module.css'
import { useCollageSession } from '@/gui_collage/session/useCollage'
import { Choices } from '@/gui_widgets/controls/Choices'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

/** Their names stand in the same order among the texts. */
const colors = [
  '#ffffff',
  '#f4efe6',
  '#d9dde5',
  '#8e95a5',
  '#1d2030',
  '#000000',
  '#f9c6d0',
  '#ef6f6c',
  '#f7a84a',
  '#ffe08a',
  '#a8d8a0',
  '#3f9b84',
  '#8fc7f0',
  '#3b6bff',
  '#b79cf0',
  '#6a3d8f',
]

interface ColorStripProps {
  label: string
  /** As "#rrggbb". */
  selected: string | null
  /** Changes the collage that shows. */
  onShow: (color: string) => void
}

/** Some colours, and any other one. */
export function ColorStrip({ label, selected, onShow }: ColorStripProps) {
  const texts = useTexts('common')
  // The names come as one text parted by blank lines and are matched to the colours by index. A
  // colour without a name is labelled with its hex code.
  const names = useTexts('editor').collageColorNames.split('\n\n')
  const session = useCollageSession()
  return (
    <div className={styles.strip}>
      <span className={`${styles.color} ${styles.custom}`}>
        <AppIcon icon="plus" size={16} label="" />
        <input
          type="color"
          aria-label={texts.color}
          value={selected ?? '#ffffff'}
          onChange={(event) => {
            // The input reports many colours while a person drags in the picker, hence keepSoon
            // here instead of a keep for each.
            onShow(event.currentTarget.value)
            session.keepSoon()
          }}
        />
      </span>
      <Choices role="radiogroup" aria-label={label} style={{ display: 'contents' }}>
        {colors.map((color, index) => (
          <Choice
            key={color}
            checked={color === selected}
            label={names[index] ?? color}
            className={styles.color}
            style={{ background: color }}
            onClick={() => {
              // A tap is a finished choice, so it is kept at once.
              onShow(color)
              session.keep()
            }}
          />
        ))}
      </Choices>
    </div>
  )
}
