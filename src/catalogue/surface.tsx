import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { AvatarBrowseModel } from '@/catalogue/browseModel'
import { CardColumns, CardGrid, type OpenCard } from '@/catalogue/CardGrid'
import { SectionRow } from '@/catalogue/SectionRow'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { sectionEnglishTitle } from '@/content/itemTitle'
import type { ActionHandlers } from '@/remote_ui/view/RemoteSurfaceView'
import type { SlotBuilders } from '@/remote_ui/view/surfaceRequest'

interface Catalogue {
  /** The page's name in the log. */
  label: string
  model: AvatarBrowseModel
  onCard: OpenCard
  onSeeAll: (section: ContentSection) => void
  /** The card that is marked. */
  chosen?: MediaItem
}

/**
 * What the layout of a page that shows a catalogue may place and do: whole sections as the app draws them, each by its
 * name, and the events of a layout that draws the cards by itself.
 */
export function catalogueParts({ label, model, onCard, onSeeAll, chosen }: Catalogue): {
  slots: SlotBuilders
  actions: ActionHandlers
} {
  const sectionOf = (name: unknown) => model.sections.find((one) => one.name === name)
  const seeAll = (section: ContentSection) => {
    logAnalyticsEvent('ps_all_tap', { category: sectionEnglishTitle(section) })
    onSeeAll(section)
  }
  return {
    slots: {
      section: ({ name, height }) => {
        const section = sectionOf(name)
        const own = typeof height === 'number' ? height : undefined
        return section ? (
          <SectionRow section={section} onCard={onCard} onSeeAll={seeAll} height={own} chosen={chosen} />
        ) : null
      },
      grid: ({ name }) => {
        const section = sectionOf(name)
        return section ? <CardGrid section={section} onCard={onCard} chosen={chosen} /> : null
      },
      columns: ({ name }) => {
        const section = sectionOf(name)
        return section ? <CardColumns section={section} onCard={onCard} /> : null
      },
    },
    actions: {
      card: cardAction(label, model, onCard),
      see_all: ({ section: name }) => {
        const section = sectionOf(name)
        if (section) seeAll(section)
        else logWarning(`${label} fired see_all with unknown section "${name}"`)
      },
    },
  }
}

/** Opens the card that a layout names by its "ref". */
export const cardAction =
  (label: string, { refs }: AvatarBrowseModel, onCard: OpenCard): ActionHandlers[string] =>
  ({ ref }) => {
    const card = typeof ref === 'string' ? refs.get(ref) : undefined
    if (card) onCard(card.item, card.section)
    else logWarning(`${label} fired card with unknown ref "${ref}"`)
  }
