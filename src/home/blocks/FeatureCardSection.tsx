/*
 * Shows one example under a heading. The small button and the large picture both pass the same
 * tile to `openHomeTile`, so they lead to the same place.
 */
import { Button } from '@/gui_widgets/controls/Button'
import styles from '@/home/blocks/FeatureCardSection.module.css'
import { SectionHead } from '@/home/blocks/SectionHead'
import { TileMedia } from '@/home/blocks/TileMedia'
import { openHomeTile } from '@/home/homeActions'
import { type FeatureCard, openTiles } from '@/home/sections'
import { useTexts } from '@/l10n/useTexts'

/** One large example with the way into its feature. */
export function FeatureCardSection({ title, description, icon, tile }: FeatureCard) {
  const common = useTexts('common')
  const app = useTexts('app')
  // A single tile is wrapped in a list for the shared filter; an empty result hides the whole
  // section. The hooks stand above this return because React needs them called at every render.
  if (!openTiles([tile]).length) return null
  return (
    <div className={styles.section}>
      <SectionHead title={common[title]} description={app[description] as string} icon={icon}>
        <Button size="small" onClick={() => openHomeTile(tile)}>
          {common.tryNow}
        </Button>
      </SectionHead>
      <button type="button" className={styles.card} aria-label={common[title]} onClick={() => openHomeTile(tile)}>
        <TileMedia media={tile.media} />
      </button>
    </div>
  )
}
