/*
 * Shows a catalogue either as one chosen section or as all of them. TemplateSections filters first
 * and then looks selectedIndex up among the sections left: a hit gives Category, with chips and a
 * scrolling grid, a miss gives Overview, which draws each section as carousel, single card or row.
 * The choice belongs to the caller, which hears of chips through onSelect and of templates through
 * onItemTap.
 */
import { useRef } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { videoThumbName } from '@/content/browseModel'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { AppCarousel } from '@/gui_widgets/animated/AppCarousel'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { Button } from '@/gui_widgets/controls/Button'
import { Chip } from '@/gui_widgets/controls/Chip'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { TemplatePicture } from '@/home/catalogue/TemplatePicture'
import styles from '@/home/catalogue/TemplateSections.module.css'
import { sectionEnglishTitle } from '@/home/catalogue/templateCards'
import { filteredSections, type TemplateFilter, tappedRowTop, tileAspectOf } from '@/home/catalogue/templateSections'
import { openSeeAll } from '@/home/SeeAllPage'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { useTexts } from '@/l10n/useTexts'

interface TemplateSectionsProps {
  sections: readonly ContentSection[]
  onItemTap: (item: MediaItem) => void
  /**
   * These shift what an index means: a section that loses all its items drops out, and those
   * behind it move up.
   */
  filters?: readonly TemplateFilter[]
  /** The place of the chosen section among those that have something to show. */
  selectedIndex: number
  /**
   * Counts as selectedIndex does, so the caller can pass the number straight back.
   */
  onSelect: (index: number) => void
  /** Draws the still pictures beside the clips. */
  stills?: boolean
}

/**
 * Accepts every item, though sections that have no items still drop out.
 */
const noFilters: readonly TemplateFilter[] = []
const nameOfSection = ({ title, name }: ContentSection) => resolveLanguageCode(title ?? {}) || name

/** The templates of a catalogue: one section as a grid below the names of all, or every section by its own kind. */
export function TemplateSections(props: TemplateSectionsProps) {
  const shown = filteredSections(props.sections, props.filters ?? noFilters)
  // -1 or an index past the end finds nothing and so leads to the overview.
  const chosen = shown[props.selectedIndex]
  return chosen ? <Category {...props} shown={shown} chosen={chosen} /> : <Overview {...props} shown={shown} />
}

function Category({
  shown,
  chosen,
  selectedIndex,
  onSelect,
  onItemTap,
  stills,
}: TemplateSectionsProps & { shown: readonly ContentSection[]; chosen: ContentSection }) {
  const texts = useTexts('homepage')
  const scroller = useRef<HTMLDivElement>(null)
  // Brings the tapped row towards the middle and reports the item at once, without waiting for the
  // scroll to end.
  const tap = (item: MediaItem, index: number) => {
    // Measured at the tap, because scrolling changes these values without a render. The ref is set
    // by then, as only a mounted tile can be tapped.
    const { scrollTop: top, clientHeight: height, scrollHeight } = scroller.current!
    // `highest` is the farthest scroll position: content of 2800 in a view of 800 gives 2000.
    // tappedRowTop reckons with three tiles to a row and fixed sizes for gap and head, so a change
    // to the grid's layout must be carried over to its constants.
    const target = tappedRowTop(index, { top, height, highest: Math.max(scrollHeight - height, 0) })
    scroller.current!.scrollTo({ top: target, behavior: scrollBehavior() })
    onItemTap(item)
  }
  // All tiles take the one shape that tileAspectOf finds for the section, whatever a single item
  // asks for, which keeps the rows even.
  return (
    <div className={styles.category}>
      <h2 className={`textStyle06 ${styles.heading}`}>{texts.chooseStyle}</h2>
      <div ref={scroller} className={styles.scroller}>
        <div className={styles.chips}>
          {shown.map((section, index) => (
            <Chip key={section.name} selected={index === selectedIndex} onClick={() => onSelect(index)}>
              {nameOfSection(section)}
            </Chip>
          ))}
        </div>
        <div className={styles.grid}>
          {chosen.mediaItems.map((item, index) => (
            <button
              key={item.filePath}
              type="button"
              className={styles.tile}
              style={{ aspectRatio: tileAspectOf(chosen) }}
              aria-label={resolveLanguageCode(item.metadata.name ?? {}) || undefined}
              onClick={() => tap(item, index)}
            >
              <MediaImage
                src={stills ? videoThumbName(item.filePath) : item.filePath}
                fit="cover"
                width="100%"
                height="100%"
              />
            </button>
          ))}
        </div>
      </div>
    </div>
  )
}

interface SectionProps {
  section: ContentSection
  onItemTap: (item: MediaItem) => void
}

/**
 * Picks the form by the section's name; names without a form of their own become a row. Each
 * section here has at least one item, because filteredSections drops the empty ones.
 */
const Overview = ({ shown, sections, onItemTap }: TemplateSectionsProps & { shown: readonly ContentSection[] }) =>
  shown.map((section) => {
    const props = { section, onItemTap }
    if (section.name === 'header') return <Carousel key={section.name} {...props} />
    if (section.name === 'featured' || section.name === 'hero') return <SingleCard key={section.name} {...props} />
    return <Row key={section.name} {...props} sections={sections} />
  })

const Titles = ({ section: { title, subtitle } }: Pick<SectionProps, 'section'>) => (
  <span className={styles.titles}>
    {title && <span className="textStyle08">{resolveLanguageCode(title)}</span>}
    {subtitle && <span className={styles.subtitle}>{resolveLanguageCode(subtitle)}</span>}
  </span>
)

/**
 * Pages, actions and preloaded paths are matched by position alone, so all three must come from
 * the same items in the same order. The titles are the section's and repeat on each page.
 */
function Carousel({ section, onItemTap }: SectionProps) {
  const { mediaItems: items } = section
  return (
    <div className={styles.carousel}>
      <AppCarousel
        height={180}
        radius={10}
        autoPlayMs={10_000}
        pages={items.map((item) => (
          <span key={item.filePath} className={styles.page}>
            <MediaImage src={item.filePath} fit="cover" width="100%" height="100%" />
            <Titles section={section} />
          </span>
        ))}
        pageActions={items.map((item) => () => onItemTap(item))}
        preload={items.map(({ filePath }) => filePath)}
      />
    </div>
  )
}

function SingleCard({ section, onItemTap }: SectionProps) {
  // Only the first item is shown. The `!` below holds because empty sections never get this far.
  const [item] = section.mediaItems
  return (
    <button type="button" className={styles.single} onClick={() => onItemTap(item!)}>
      <MediaImage src={item!.filePath} fit="cover" width="100%" height="100%" />
      <Titles section={section} />
    </button>
  )
}

function Row({ section, sections, onItemTap }: SectionProps & { sections: readonly ContentSection[] }) {
  const texts = useTexts('common')
  // The event carries the English title, or the section's name without one, so that the statistics
  // don't split by language. The page's title is a function and is resolved when called, in the
  // language of that moment.
  const seeAll = () => {
    logAnalyticsEvent('ps_all_tap', { category: sectionEnglishTitle(section) })
    openSeeAll({ title: () => nameOfSection(section), sections, section, onCard: onItemTap })
  }
  // A card is 200 pixels wide times its multisize, so 1.5 gives 300.
  return (
    <section className={styles.row}>
      <header className={styles.head}>
        <Titles section={section} />
        <Button kind="text" size="small" onClick={seeAll}>
          {texts.seeAll}
        </Button>
      </header>
      <div className={styles.tiles}>
        {section.mediaItems.map((item) => (
          <button
            key={item.filePath}
            type="button"
            className={styles.card}
            style={{ inlineSize: 200 * item.multisize }}
            aria-label={resolveLanguageCode(item.metadata.name ?? {}) || undefined}
            onClick={() => onItemTap(item)}
          >
            <TemplatePicture item={item} />
          </button>
        ))}
      </div>
    </section>
  )
}
