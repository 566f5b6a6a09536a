/*
 * Draws styles as picture tiles in a radio group, with a button that switches between one row and
 * several. Which style is selected and whether the grid is expanded both belong to the parent; the
 * grid reports taps and waits for new props.
 */
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import styles from '@/features/create_chat/create/StyleTileGrid.module.css'
import { Choices } from '@/gui_widgets/controls/Choices'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface StyleTileGridProps {
  /**
   * The file path is the key of a tile, so no two items may share one.
   */
  items: readonly MediaItem[]
  /**
   * Position in items; a number outside the list leaves each tile unchecked.
   */
  selected: number
  /**
   * Called for a tap on the selected tile too, unlike the option tiles, so picking the same style
   * twice must do no harm.
   */
  onSelect: (index: number) => void
  /** Rows while it is expanded; else there is one. */
  rows: number
  /**
   * Changes the number of rows, not the items: every style is rendered in both states.
   */
  expanded: boolean
  onExpanded: (expanded: boolean) => void
}

/** The styles to choose from, in rows that scroll sideways. */
export function StyleTileGrid({ items, selected, onSelect, rows, expanded, onExpanded }: StyleTileGridProps) {
  const { chooseStyle } = useTexts('homepage')
  return (
    <div className={styles.grid}>
      <Choices
        className={styles.tiles}
        role="radiogroup"
        aria-label={chooseStyle}
        style={{ gridTemplateRows: `repeat(${expanded ? rows : 1}, auto)` }}
      >
        {items.map((item, index) => {
          // Used for the caption and the spoken label, so the two cannot differ.
          const name = itemName(item)
          return (
            // biome-ignore lint/a11y/useSemanticElements: a picture, not a small circle
            <button
              key={item.filePath}
              type="button"
              role="radio"
              aria-checked={index === selected}
              aria-label={name}
              className={styles.tile}
              onClick={() => onSelect(index)}
            >
              <span className={styles.picture}>
                <MediaImage src={item.filePath} fit="cover" radius={12} />
              </span>
              <span className={styles.name}>{name}</span>
            </button>
          )
        })}
      </Choices>
      <IconButton
        icon="up"
        size={36}
        className={styles.more}
        aria-expanded={expanded}
        label={chooseStyle}
        onClick={() => onExpanded(!expanded)}
      />
    </div>
  )
}
