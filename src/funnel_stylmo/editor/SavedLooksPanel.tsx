import type { ReactNode } from 'react'
import styles from '@/funnel_stylmo/editor/editor.module.css'
import { type SavedLook, useSavedLooks } from '@/funnel_stylmo/looks/savedLooks'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'

interface SavedLooksPanelProps {
  chosen: SavedLook | null
  onPick: (look: SavedLook | null) => void
  action?: ReactNode
}

/** Looks that were kept, to be worn on this photo too. */
export function SavedLooksPanel({ chosen, onPick, action }: SavedLooksPanelProps) {
  const looks = useSavedLooks()
  const { noSavedLooksYet } = useTexts('stylmo')
  return (
    <section className={styles.panel}>
      {looks?.length ? (
        <div>
          <TileRow gap={8}>
            {looks.map((look) => (
              <button
                key={look.id}
                type="button"
                aria-pressed={look.id === chosen?.id}
                className={styles.choice}
                onClick={() => onPick(look.id === chosen?.id ? null : look)}
              >
                <span className={styles.shown}>{look.thumbnailPath && <Thumbnail src={look.thumbnailPath} />}</span>
                <span className={styles.choiceName}>{look.name}</span>
              </button>
            ))}
          </TileRow>
        </div>
      ) : (
        looks && <p className={styles.notice}>{noSavedLooksYet}</p>
      )}
      {action}
    </section>
  )
}
