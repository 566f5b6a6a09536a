import { baseAspectOf } from '@/catalogue/browseModel'
import styles from '@/catalogue/CardGrid.module.css'
import { TemplateCard } from '@/catalogue/TemplateCard'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { scrollBehavior } from '@/gui_widgets/animated/clock'

export type OpenCard = (item: MediaItem, section: ContentSection) => void

interface CardsProps {
  section: ContentSection
  onCard: OpenCard
}

/** All cards of a section in one shape, three beside each other. A tapped one moves to the middle of the page. */
export const CardGrid = ({
  section,
  onCard,
  chosen,
  stills,
}: CardsProps & { chosen?: MediaItem; stills?: boolean }) => (
  <div className={styles.grid}>
    {section.mediaItems.map((item) => (
      <TemplateCard
        key={item.filePath}
        item={item}
        aspect={baseAspectOf(section)}
        still={stills}
        chosen={chosen && chosen === item}
        onTap={(card) => {
          card.scrollIntoView({ block: 'center', behavior: scrollBehavior() })
          onCard(item, section)
        }}
      />
    ))}
  </div>
)

/** All cards of a section in their own shapes, in two columns. */
export const CardColumns = ({ section, onCard }: CardsProps) => (
  <div className={styles.columns}>
    {balancedColumns(section.mediaItems).map((items, index) => (
      <div key={index} className={styles.column}>
        {items.map((item) => (
          <TemplateCard key={item.filePath} item={item} aspect={item.aspectRatio} onTap={() => onCard(item, section)} />
        ))}
      </div>
    ))}
  </div>
)

/** Two columns; each item goes into the one that is shorter by then. */
export function balancedColumns(items: readonly MediaItem[]): readonly (readonly MediaItem[])[] {
  const columns: { items: MediaItem[]; height: number }[] = [
    { items: [], height: 0 },
    { items: [], height: 0 },
  ]
  for (const item of items) {
    const column = columns[0]!.height <= columns[1]!.height ? columns[0]! : columns[1]!
    column.items.push(item)
    column.height += 1 / item.aspectRatio
  }
  return columns.map((column) => column.items)
}
