/*
 * Shows all cards of one section and lets the person switch to the others. `openSeeAll` pushes the
 * page, whose only state is the name of the chosen section; index, section and card model are
 * derived from it. With a package, a remote page draws the cards and reports a press by `ref`;
 * otherwise `SectionCards` does the drawing. Both ways end in `open`.
 */
import { useMemo, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import { navigator } from '@/app/routing/navigator'
import { avatarContentMap, buildAvatarBrowseModel } from '@/content/browseModel'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { useClose } from '@/gui_widgets/routeContext'
import { SectionCards } from '@/home/catalogue/SectionCards'
import { activeLanguage } from '@/l10n/languages'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { useValue } from '@/platform/notifier'
import { ChipStrip } from '@/remote_ui/strips/ChipStrip'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

export interface SeeAllRequest {
  /** The package whose page "see_all" draws the cards; without one the app draws them itself. */
  package?: string
  /** Asked anew when the language changes. */
  title: () => string
  /**
   * The page finds a section by its name, so names must differ: of two equal ones the first would
   * show.
   */
  sections: readonly ContentSection[]
  /** The section that shows first. */
  section: ContentSection
  /** Called after the page has closed. */
  onCard: (item: MediaItem, section: ContentSection) => void
}

/** Shows all cards of a section, with the way to the other sections. */
export const openSeeAll = (request: SeeAllRequest): void =>
  void navigator().push({
    name: `${request.package ?? 'templates'}/see_all`,
    kind: 'page',
    content: <SeeAllPage {...request} />,
  })

function SeeAllPage({ package: key, title, sections, section, onCard }: SeeAllRequest) {
  const close = useClose()
  // The value is not used here. Listening renders the page again on a language change, so that
  // `title()` and the chip labels are resolved anew.
  useValue(activeLanguage)
  const [name, setName] = useState(section.name)
  // An unknown name gives -1, which is raised to 0 and selects the first section. Only an empty
  // list then leaves `shown` to fall back on the requested `section`.
  const index = Math.max(
    0,
    sections.findIndex((one) => one.name === name),
  )
  const shown = sections[index] ?? section
  // Kept until the section changes, so a `ref` sent back by the remote page is looked up in the
  // model it was drawn from.
  const model = useMemo(() => buildAvatarBrowseModel([shown]), [shown])
  const open = (item: MediaItem, from: ContentSection) => {
    close()
    onCard(item, from)
  }
  return (
    <FeaturePageScaffold title={title()} backIcon="back_arrow">
      {key ? (
        <RemoteSurfaceView
          package={key}
          page="see_all"
          data={{ page: { topInset: 0 }, content: avatarContentMap(model) }}
          slots={{
            // A section whose title is absent or resolves to an empty text is labelled with its
            // name.
            genres: () => (
              <ChipStrip
                page="genres"
                labels={sections.map((one) => resolveLanguageCode(one.title ?? {}) || one.name)}
                selected={index}
                onSelect={(next) => setName(sections[next]!.name)}
              />
            ),
          }}
          actions={{
            // The `ref` comes from the remote page, so its type is checked first, and an unknown
            // one is logged instead of opening a card.
            card: ({ ref }) => {
              const card = typeof ref === 'string' ? model.refs.get(ref) : undefined
              if (card) open(card.item, card.section)
              else logWarning(`See-All page of ${key} fired card with unknown ref "${ref}"`)
            },
          }}
        />
      ) : (
        <SectionCards sections={sections} shown={shown} onSelect={setName} onCard={(item) => open(item, shown)} />
      )}
    </FeaturePageScaffold>
  )
}
