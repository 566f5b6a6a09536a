/*
 * Draws a titled row of example tiles, where a tap passes the tile to openHomeTile. The title and
 * description arrive as keys and are looked up in the `common` and `app` texts. openTiles decides
 * which tiles show, and if none is left the head goes too.
 */
import { toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { textForKey } from '@/gui_widgets/images/iconLabels'
import { SectionHead } from '@/home/blocks/SectionHead'
import { TileMedia } from '@/home/blocks/TileMedia'
import styles from '@/home/blocks/ToolRowSection.module.css'
import { openHomeTile } from '@/home/homeActions'
import { openTiles, type ToolRow, toolIconOf } from '@/home/sections'
import { useTexts } from '@/l10n/useTexts'

/** A row of small examples, each with the tool that makes them. */
export function ToolRowSection({ title, description, tiles, tile: [width, height] }: ToolRow) {
  const common = useTexts('common')
  const app = useTexts('app')
  const shown = openTiles(tiles)
  if (!shown.length) return null
  return (
    <>
      <SectionHead title={common[title]} description={app[description] as string} />
      <TileRow>
        {shown.map((tile, index) => {
          // Relies on toolIconOf having an icon for each tile that openTiles returns. The label is
          // looked up by this icon first and falls back to the tool's name.
          const icon = toolIconOf(tile)!
          // `--width` and `--height` reach the style sheet as bare numbers, since React adds no
          // unit to custom properties.
          return (
            <button
              key={index}
              type="button"
              className={styles.tile}
              style={{ '--width': width, '--height': height } as React.CSSProperties}
              onClick={() => openHomeTile(tile)}
            >
              <TileMedia media={tile.media} />
              <span className={styles.foot}>
                <AppIcon icon={icon} size={18} label="" />
                {textForKey(icon) || toolNameFor(tile.opens as JobKind)}
              </span>
            </button>
          )
        })}
      </TileRow>
    </>
  )
}
