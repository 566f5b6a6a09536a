import { logWarning } from '@/app/logging/log'
import { pageIdForRoute, pushPage } from '@/app/routing/pages'
import { openCatalogueSection, openItem } from '@/catalogue/openItem'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import type { ShowcaseDestination, ShowcaseGroup, ShowcaseItem } from '@/features/ai_video/motion/showcase'
import { openItemRoute } from '@/remote_ui/view/navigation'

/** A card of the hub, and what a tap on it does. */
export interface MotionCard {
  readonly item: MediaItem
  readonly open: () => void
}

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

const pages = {
  aiVideo: 'page_init_aivideofilter',
  customMotion: 'page_custom_motion',
  pictureMotion: 'page_picture_motion',
  parallax: 'page_parallax',
} as const

/** Opens where a card leads, unless that is not there. */
export function openShowcaseCard({ id, destination }: ShowcaseItem, sections: readonly ContentSection[]): void {
  const open = openingOf(destination, sections)
  if (open) void open()
  else logWarning(`Motion home card ${id} cannot open here`, new Error('no destination'))
}

function openingOf(destination: ShowcaseDestination, sections: readonly ContentSection[]): (() => unknown) | null {
  if ('route' in destination) {
    const { route } = destination
    return pageIdForRoute(route.path) && (() => openItemRoute(route))
  }
  const { action, params } = destination
  if (action !== 'seeAll') return () => pushPage(pages[action])
  const section = params.section ? sections.find(({ name }) => name === params.section) : sections[0]
  return section ? () => openCatalogueSection('motion', sections, section) : null
}
