/*
 * Shows what can be tried on: shortcuts that start the editor, and below them a row of entries for
 * each area on offer, with a banner for the full analysis in between. The catalogues decide what
 * is drawn: undefined shows a placeholder, null a failure with a retry, and a map the rows. The
 * gender in the shared state filters the entries of a row.
 */
import { useState } from 'react'
import { CatalogueFailure } from '@/funnel_stylmo/editor/CatalogueGate'
import { useCategoryNames } from '@/funnel_stylmo/editor/PickerPanel'
import type { Catalogues } from '@/funnel_stylmo/editor/picking'
import { useCatalogues } from '@/funnel_stylmo/editor/useCatalogues'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { isFor, selectionsIn, selectionsNamed } from '@/funnel_stylmo/looks/catalogue'
import type { EntrySelection, LookCategory } from '@/funnel_stylmo/looks/look'
import { openListing, openStyleUpload, openUploadWithIntent, startTryOn } from '@/funnel_stylmo/navigation'
import styles from '@/funnel_stylmo/pages/pages.module.css'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { EntryCard, tryOnIcon } from '@/funnel_stylmo/views'
import { KitText } from '@/gui_widgets/controls/KitText'
import { Skeleton } from '@/gui_widgets/controls/Skeleton'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** The areas in the order of the home's shortcuts. */
const shortcuts: readonly LookCategory[] = ['hair', 'retouch', 'nails', 'clothes', 'makeup']
/**
 * Retouching has a shortcut but no row.
 */
const rows: readonly LookCategory[] = ['hair', 'nails', 'clothes', 'makeup']
const mostInRow = 8
const featuredHair = ['classic-bob', 'pixie-crop', 'wolf-cut', 'beach-waves', 'loose-curls', 'curtain-bangs', 'blowout']

/** What the home shows of an area. */
function featured(catalogues: Catalogues, category: LookCategory): EntrySelection[] {
  const catalogue = catalogues.get(category) ?? []
  if (category !== 'hair') return selectionsIn(category, catalogue)
  // Only hair is picked by name; the other areas show their selections as the catalogue gives
  // them.
  const cuts = selectionsNamed(featuredHair, category, catalogue)
  // Without cuts that are good enough the row shows colours.
  return cuts.length ? cuts : selectionsIn(category, catalogue)
}

/** What there is to try, by areas. */
export function HomePage() {
  const texts = useTexts('stylmo')
  const common = useTexts('common')
  const names = useCategoryNames()
  const { gender } = useValue(tryOnState())
  const { catalogues, again } = useCatalogues()
  const [isStarting, setStarting] = useState(false)
  const start = async (category: LookCategory) => {
    // Starting can wait for the photo picker, so a second tap in that time is ignored. The flag is
    // cleared in finally, which also covers a cancelled pick and an error.
    if (isStarting) return
    setStarting(true)
    await startTryOn(category).finally(() => setStarting(false))
  }
  // An area with a missing or empty catalogue drops out. Until the catalogues are there the list
  // is empty.
  const offered = rows.filter((category) => catalogues?.get(category)?.length)
  // It needs a key of its own because it stands in one array with the rows.
  const banner = (
    <button key="banner" type="button" className={styles.banner} onClick={() => void openUploadWithIntent('full')}>
      <span>
        <span className={funnel.caption}>{texts.analyzeRecommendApply}</span>
        <span className={styles.title}>{texts.startYourTransformation}</span>
      </span>
      <span className={styles.go}>
        <AppIcon icon={tryOnIcon('chevron_right_strong')} size={22} directional label="" />
      </span>
    </button>
  )
  const row = (category: LookCategory) => {
    // The catalogues are there, as rows are only built behind that check. Filtering comes before
    // the cut to eight: of 12 entries with 3 that don't fit, 9 remain and 8 are shown.
    const all = featured(catalogues!, category).filter(({ entry }) => isFor(entry, gender))
    return (
      <section key={category}>
        <div className={styles.head}>
          <h2 className={funnel.caption}>{names[category]}</h2>
          <button type="button" className={styles.more} onClick={() => void openListing(category)}>
            {common.seeAll} ›
          </button>
        </div>
        <div className={funnel.row}>
          <TileRow gap={12}>
            {all.slice(0, mostInRow).map((selection) => (
              <div key={selection.entry.id} className={funnel.slot}>
                <EntryCard entry={selection.entry} onTap={() => void openStyleUpload(selection)} />
              </div>
            ))}
          </TileRow>
        </div>
      </section>
    )
  }
  // After the nails, or where there are none after the second row.
  const bannerAfter = offered.includes('nails') ? offered.indexOf('nails') : Math.min(1, offered.length - 1)
  // With hair, clothes and makeup on offer bannerAfter is 1, so the banner follows the clothes;
  // with hair alone it is 0. With nothing on offer it is -1, which no index meets, and the banner
  // stays away. The shortcuts are all shown while the catalogues load or after they failed, and
  // are narrowed once they are known.
  return (
    <div className={funnel.column}>
      <div className={styles.shortcuts}>
        {shortcuts
          .filter((category) => !catalogues || catalogues.get(category)?.length)
          .map((category) => (
            <button key={category} type="button" onClick={() => void start(category)}>
              <AppIcon icon={tryOnIcon(category)} size={36} label="" />
              <KitText mode="fit" minSize={10}>
                {names[category]}
              </KitText>
            </button>
          ))}
      </div>
      {catalogues === null && <CatalogueFailure onRetry={again} />}
      {catalogues === undefined && <Skeleton height={260} />}
      {catalogues && offered.flatMap((category, index) => [row(category), index === bannerAfter && banner])}
    </div>
  )
}
