import { sectionType, tileAspectsOf } from '@/catalogue/browseModel'
import type { OpenCard } from '@/catalogue/CardGrid'
import styles from '@/catalogue/SectionRow.module.css'
import { TemplateCard } from '@/catalogue/TemplateCard'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { sectionTitle } from '@/content/itemTitle'
import { KitText } from '@/gui_widgets/controls/KitText'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { useTexts } from '@/l10n/useTexts'

interface SectionRowProps {
  section: ContentSection
  onCard: OpenCard
  onSeeAll: (section: ContentSection) => void
  /** Of its cards. Sections that stand out are taller. */
  height?: number
  /** The card that is marked. */
  chosen?: MediaItem
}

/** A section of a catalogue: its title, the way to all of it, and its cards in a row. */
export function SectionRow({ section, onCard, onSeeAll, height = 168, chosen }: SectionRowProps) {
  const { seeAll } = useTexts('common')
  const aspects = tileAspectsOf(section)
  return (
    <section className={styles.section}>
      <header className={styles.head}>
        <span className={styles.titles}>
          <h2 className="textStyle06">
            <KitText maxLines={2}>{sectionTitle(section)}</KitText>
          </h2>
          {section.subtitle && (
            <KitText className={styles.subtitle} maxLines={2}>
              {resolveLanguageCode(section.subtitle)}
            </KitText>
          )}
        </span>
        <button type="button" className={styles.seeAll} onClick={() => onSeeAll(section)}>
          {`${seeAll} >`}
        </button>
      </header>
      <TileRow>
        {section.mediaItems.map((item, place) => (
          <div
            key={item.filePath}
            style={{ blockSize: sectionType(section) === 'grid' ? height : 260, aspectRatio: aspects[place] }}
          >
            <TemplateCard item={item} chosen={chosen && chosen === item} onTap={() => onCard(item, section)} />
          </div>
        ))}
      </TileRow>
    </section>
  )
}
