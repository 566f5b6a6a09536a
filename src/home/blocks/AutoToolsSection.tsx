/*
 * Shows a row of tool cards with media, each of which runs its home action with empty arguments.
 */
import { TileRow } from '@/gui_widgets/controls/TileRow'
import styles from '@/home/blocks/AutoToolsSection.module.css'
import { SectionHead } from '@/home/blocks/SectionHead'
import { TileMedia } from '@/home/blocks/TileMedia'
import { canRun, homeActions } from '@/home/homeActions'
import { autoToolTiles, withMedia } from '@/home/sections'
import { useTexts } from '@/l10n/useTexts'

/** Tools that need nothing but a photo. */
export function AutoToolsSection() {
  const texts = useTexts('common')
  // The click handler calls the action without checking that it exists, so tools that cannot run
  // have to be dropped here.
  const tiles = withMedia(autoToolTiles).filter(({ action }) => canRun(action))
  // With no tile left the heading disappears as well, instead of standing above an empty row.
  if (!tiles.length) return null
  return (
    <>
      <SectionHead title={texts.autoTools} />
      <TileRow gap={12}>
        {tiles.map(({ action, title, media }) => (
          <button key={action} type="button" className={styles.card} onClick={() => void homeActions()[action]!({})}>
            <span className={styles.media}>
              <TileMedia media={media} />
            </span>
            <span className={styles.title}>{texts[title]}</span>
          </button>
        ))}
      </TileRow>
    </>
  )
}
