/*
 * Shows a carousel of the header tiles that can be opened, on portrait layouts only. A tile's
 * media is either one path or a list; for a list the first path is used and the names of all its
 * pictures go along.
 */
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { HeroBannerCarousel } from '@/gui_widgets/animated/HeroBannerCarousel'
import { openHomeTile } from '@/home/homeActions'
import { headerTiles, openTiles } from '@/home/sections'
import { useTexts } from '@/l10n/useTexts'
import { nameOf } from '@/platform/filePaths'

/**
 * A usable width of 390 gives (390 - 32) / 1.68, about 213 high; from about 424 on, the limit of
 * 233 applies.
 */
const [margin, aspect, highest] = [16, 1.68, 233]

/** Large moving examples at the top of a phone's home. Wide screens begin with the features. */
export function HomeHeader() {
  const texts = useTexts('common')
  const { usableWidth } = useScreenMetrics()
  if (!usePortraitLayout()) return null
  return (
    <div style={{ paddingInline: margin }}>
      <HeroBannerCarousel
        height={Math.min((usableWidth - 2 * margin) / aspect, highest)}
        items={openTiles(headerTiles).map((tile) => ({
          tile,
          title: texts[tile.title],
          path: typeof tile.media === 'string' ? tile.media : tile.media[0],
          pictureNames: typeof tile.media === 'string' ? [] : tile.media.map(nameOf),
        }))}
        onOpen={({ tile }) => openHomeTile(tile)}
      />
    </div>
  )
}
