/*
 * Shows three groups under one heading: a row of tall tiles, a wide button for the camera, and
 * plain buttons with icons. Each group has its own test of what can be reached: `openTiles` for
 * the tiles, `canRun` for the camera and `leadsSomewhere` for the plain buttons. Tiles open
 * through `openHomeTile`, the camera through its home action with the source 'row', and the plain
 * buttons push their page directly. The heading shows even if all three groups turn out empty.
 */
import { leadsSomewhere } from '@/app/routing/doors'
import type { PageId } from '@/app/routing/pageId'
import { pushPage } from '@/app/routing/pages'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import styles from '@/home/blocks/FeaturedSection.module.css'
import { SectionHead } from '@/home/blocks/SectionHead'
import { TileMedia } from '@/home/blocks/TileMedia'
import { canRun, homeActions, openHomeTile } from '@/home/homeActions'
import { featuredTiles, openTiles } from '@/home/sections'
import { useTexts } from '@/l10n/useTexts'

/** Features that have no clip of their own. */
const furtherFeatures = [
  {
    page: 'page_init_logo_maker',
    label: 'logoCreator',
    icon: { path: 'assets/icons/logoMakerAppBar.svg', package: 'funnel_logomaker' },
  },
  {
    page: 'page_init_face_emotions',
    label: 'faceEmotions',
    icon: { path: 'assets/icons/emotion.svg', package: 'gui_editor' },
  },
] as const satisfies readonly { page: PageId; label: string; icon: SvgAssetRef }[]

/** The newest features as tall clips, and below them the ways to the old camera and to what has no clip. */
export function FeaturedSection() {
  const { newAndFeatured } = useTexts('homepage')
  // Tile and button labels are keys from two text sets, merged so that one lookup serves both
  // groups. Where both sets have a key, the one from 'common' wins, because it is spread last.
  const names = { ...useTexts('avatars'), ...useTexts('common') }
  const { oldCam, applyEffectsToYourCamera } = useTexts('vintagecam')
  const tiles = openTiles(featuredTiles)
  // `leadsSomewhere` takes a list of pages, hence the brackets around the single one. A feature
  // whose page leads nowhere gets no button.
  const further = furtherFeatures.filter(({ page }) => leadsSomewhere([page]))
  return (
    <>
      <SectionHead title={newAndFeatured} />
      <TileRow>
        {tiles.map((tile) => (
          <button key={tile.label} type="button" className={styles.tile} onClick={() => openHomeTile(tile)}>
            <TileMedia media={tile.media} />
            <span className={styles.shade} />
            <span className={styles.label}>{names[tile.label]}</span>
          </button>
        ))}
      </TileRow>
      {canRun('vintagecam') && (
        <button
          type="button"
          className={styles.camera}
          onClick={() => void homeActions().vintagecam!({ source: 'row' })}
        >
          <img src="/packages/funnel_vintagecam/assets/home_button/vintagecam_dark.svg" alt="" />
          <span>
            <span className={styles.name}>{oldCam}</span>
            <span className={styles.note}>{applyEffectsToYourCamera}</span>
          </span>
          <AppIcon icon="back_arrow" size={20} directional label="" className={styles.onward} />
        </button>
      )}
      <div className={styles.further}>
        {further.map(({ page, label, icon }) => (
          <button key={page} type="button" onClick={() => void pushPage(page)}>
            <AppIcon icon={icon} size={28} label="" />
            {names[label]}
          </button>
        ))}
      </div>
    </>
  )
}
