/*
 * Offers the kept looks as a row of cards. Which one is chosen is up to the caller: a tap reports
 * the look, or null when it was the chosen one already.
 */
import { type ReactNode, useState } from 'react'
import styles from '@/funnel_stylmo/editor/editor.module.css'
import { type SavedLook, useSavedLooks } from '@/funnel_stylmo/looks/savedLooks'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'

interface SavedLooksPanelProps {
  chosen: SavedLook | null
  onPick: (look: SavedLook | null) => void
  action?: ReactNode
}

/** Looks that were kept, to be worn on this photo too. */
export function SavedLooksPanel({ chosen, onPick, action }: SavedLooksPanelProps) {
  const saved = useSavedLooks()
  const { noSavedLooksYet } = useTexts('stylmo')
  // One that was recommended is not kept yet.
  const [opened] = useState(chosen)
  // `useState` holds on to the look that was chosen when the panel first appeared, so its card
  // stays in the row after another is picked. It goes in front only if its id is not among the
  // saved ones, as it would otherwise show twice. As long as `saved` is not there, `looks` is not
  // either, and neither cards nor the notice appear.
  const looks = saved && opened && !saved.some(({ id }) => id === opened.id) ? [opened, ...saved] : saved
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
                <LookPicture path={look.thumbnailPath} />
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

/** A picture of the person, or that of an entry. */
const LookPicture = ({ path }: { path: string }) => (
  <span className={styles.shown}>
    {path.startsWith('packages/') ? (
      <MediaImage src={path} fit="cover" width="100%" height="100%" />
    ) : (
      path && <Thumbnail src={path} />
    )}
  </span>
)
