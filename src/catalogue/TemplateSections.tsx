import { CardGrid, type OpenCard } from '@/catalogue/CardGrid'
import { SectionRow } from '@/catalogue/SectionRow'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import styles from '@/catalogue/TemplateSections.module.css'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { useTexts } from '@/l10n/useTexts'

interface TemplateSectionsProps {
  /** `filteredSections` leaves out what does not suit the project. */
  sections: readonly ContentSection[]
  onCard: OpenCard
  /** The place of the chosen section; all show, one below the other, while there is none. */
  selected: number
  onSelect: (index: number) => void
  /** The template that is marked. */
  chosen?: MediaItem
  /** Draws the still pictures beside the clips. */
  stills?: boolean
}

/** The templates to go on with, beside the results of a wide page. */
export function TemplateSections({
  sections,
  onCard,
  selected,
  onSelect,
  chosen: marked,
  stills,
}: TemplateSectionsProps) {
  const { chooseStyle } = useTexts('homepage')
  const chosen = sections[selected]
  return (
    <div className={styles.panel}>
      <h2 className={`textStyle06 ${styles.heading}`}>{chooseStyle}</h2>
      {chosen ? (
        <>
          <ChipStrip page="genres" sections={sections} selected={selected} onSelect={onSelect} />
          <CardGrid section={chosen} onCard={onCard} chosen={marked} stills={stills} />
        </>
      ) : (
        sections.map((section, index) => (
          <SectionRow key={section.name} section={section} onCard={onCard} onSeeAll={() => onSelect(index)} />
        ))
      )}
    </div>
  )
}
