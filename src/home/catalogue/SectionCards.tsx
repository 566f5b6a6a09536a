/*
 * Draws a chip for each section and, below, the cards of the one that is shown. It keeps no state:
 * onSelect reports a name, and the view changes only when the parent passes another `shown`.
 * balancedColumns deals the cards out by their shapes before they are drawn.
 */
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { Chip } from '@/gui_widgets/controls/Chip'
import styles from '@/home/catalogue/SectionCards.module.css'
import { TemplatePicture } from '@/home/catalogue/TemplatePicture'
import { resolveLanguageCode } from '@/l10n/localizedText'

interface SectionCardsProps {
  sections: readonly ContentSection[]
  /**
   * Matched to its chip by name, so section names must be unique.
   */
  shown: ContentSection
  onSelect: (name: string) => void
  onCard: (item: MediaItem) => void
}

/** All cards of one section in two columns, below the way to the others. */
export const SectionCards = ({ sections, shown, onSelect, onCard }: SectionCardsProps) => (
  <>
    <div className={styles.chips}>
      {sections.map(({ name, title }) => (
        <Chip key={name} selected={name === shown.name} onClick={() => onSelect(name)}>
          {resolveLanguageCode(title ?? {}) || name}
        </Chip>
      ))}
    </div>
    <div className={styles.columns}>
      {balancedColumns(shown.mediaItems).map((items, index) => (
        <div key={index} className={styles.column}>
          {items.map((item) => (
            <button
              key={item.filePath}
              type="button"
              className={styles.card}
              style={{ aspectRatio: item.aspectRatio }}
              aria-label={resolveLanguageCode(item.metadata.name ?? {}) || undefined}
              onClick={() => onCard(item)}
            >
              <TemplatePicture item={item} />
            </button>
          ))}
        </div>
      ))}
    </div>
  </>
)

/** Two columns; each item goes into the one that is shorter by then. */
export function balancedColumns(items: readonly MediaItem[]): readonly (readonly MediaItem[])[] {
  const columns: { items: MediaItem[]; height: number }[] = [
    { items: [], height: 0 },
    { items: [], height: 0 },
  ]
  // Equal columns favour the left one. Shapes 0.5, 1, 1 and 2 have the heights 2, 1, 1 and 0.5:
  // the first goes left, the next two right, and at 2 against 2 the last goes left.
  for (const item of items) {
    const column = columns[0]!.height <= columns[1]!.height ? columns[0]! : columns[1]!
    column.items.push(item)
    // Height in units of the column's width: a shape of 0.5 is twice as tall as wide and adds 2.
    // Gaps between cards aren't counted.
    column.height += 1 / item.aspectRatio
  }
  return columns.map((column) => column.items)
}
