import { type EventParameters, logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { PageId } from '@/app/routing/pageId'
import { pageIdForRoute, pushPage } from '@/app/routing/pages'
import type { MotionCard } from '@/catalogue/motion/MotionVideoCard'
import { openCatalogueSection, openItem, showCatalogueSection } from '@/catalogue/openItem'
import type { ContentSection } from '@/content/catalogue'
import type { ShowcaseDestination, ShowcaseGroup, ShowcaseItem } from '@/features/ai_video/motion/showcase'
import { openItemRoute } from '@/remote_ui/view/navigation'

/** The cards by the keys under which the hub's layout places them: "aivideo_1", and "2_1" for a card of a section. */
export function motionCards(
  showcase: readonly ShowcaseGroup[],
  sections: readonly ContentSection[],
): ReadonlyMap<string, MotionCard> {
  const row = showcase.find(({ name }) => name === 'aiVideo')?.items ?? []
  return new Map([
    ...row.map((card, index): [string, MotionCard] => [
      `aivideo_${index}`,
      { item: card.item, open: () => openShowcaseCard(card, sections) },
    ]),
    ...sections.flatMap((section, place) =>
      section.mediaItems.map((item, index): [string, MotionCard] => [
        `${place}_${index}`,
        { item, open: () => void openItem('motion', item, section) },
      ]),
    ),
  ])
}

const opened = (page: PageId, event: string, parameters?: EventParameters) => {
  logAnalyticsEvent(event, parameters)
  return pushPage(page)
}

/** The other motion features, each told from where it was opened. */
export const openAiVideoFilters = () => opened('page_init_aivideofilter', 'home_aivid_tap')
export const openCustomMotion = (source: 'btn' | 'try') => opened('page_custom_motion', 'home_custm_tap', { source })
const openPictureMotion = (source: 'vidcard' | 'vid') => opened('page_picture_motion', 'home_pictm_tap', { source })
const openParallax = () => opened('page_parallax', 'home_parlax_tap', { source: 'vid' })

interface OpeningOptions {
  /** Where a layout says the tap came from; else the card itself says it. */
  source?: unknown
  fromHero?: boolean
}

/** Opens where a card leads, unless that is not there. */
export function openShowcaseCard({ id, destination }: ShowcaseItem, sections: readonly ContentSection[]): void {
  const open = openingOf(destination, sections)
  if (open) void open()
  else logWarning(`Motion home card ${id} cannot open here`, new Error('no destination'))
}

/** What opens the page behind a card and ends when that closes; null when it is not there. */
export function openingOf(
  destination: ShowcaseDestination,
  sections: readonly ContentSection[],
  { source, fromHero }: OpeningOptions = {},
): (() => Promise<unknown>) | null {
  if ('route' in destination) {
    const { route } = destination
    return pageIdForRoute(route.path) && (async () => openItemRoute(route))
  }
  const { action, params } = destination
  const from = source ?? params.source
  switch (action) {
    case 'aiVideo':
      return openAiVideoFilters
    case 'customMotion':
      return () => openCustomMotion(from === 'btn' ? 'btn' : 'try')
    case 'pictureMotion':
      return () => openPictureMotion(from === 'vidcard' ? 'vidcard' : 'vid')
    case 'parallax':
      return openParallax
    case 'seeAll': {
      const section = params.section ? sections.find(({ name }) => name === params.section) : sections[0]
      const show = fromHero ? showCatalogueSection : openCatalogueSection
      return section ? () => show('motion', sections, section) : null
    }
  }
}
