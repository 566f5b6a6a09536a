import { useMemo, useState } from 'react'
import { navigator } from '@/app/routing/navigator'
import { avatarContentMap, buildAvatarBrowseModel } from '@/catalogue/browseModel'
import { CardColumns, type OpenCard } from '@/catalogue/CardGrid'
import styles from '@/catalogue/SeeAllPage.module.css'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import { catalogueParts } from '@/catalogue/surface'
import type { ContentSection } from '@/content/catalogue'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { useRoute } from '@/gui_widgets/routeContext'
import { activeLanguage } from '@/l10n/languages'
import { useValue } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

interface SeeAllRequest {
  /** The package that may lay the page out, as its page "see_all". */
  package: string
  /** Asked anew when the language changes. */
  title: () => string
  sections: readonly ContentSection[]
  /** The section that shows first. */
  section: ContentSection
  /** Called after the page has closed. */
  onCard: OpenCard
}

/** Shows all cards of a section, with the way to the other sections. */
export const openSeeAll = (request: SeeAllRequest): Promise<unknown> =>
  navigator().push({ name: `${request.package}/see_all`, kind: 'page', content: <SeeAllPage {...request} /> })

function SeeAllPage({ package: key, title, sections, section, onCard }: SeeAllRequest) {
  const route = useRoute()
  useValue(activeLanguage)
  const [name, setName] = useState(section.name)
  const shown = sections.find((one) => one.name === name) ?? section
  const model = useMemo(() => buildAvatarBrowseModel([shown]), [shown])
  const open: OpenCard = (item, from) => {
    if (route) navigator().close(route)
    onCard(item, from)
  }
  const parts = catalogueParts({ label: `See-All page of ${key}`, model, onCard: open, onSeeAll: () => {} })
  const genres = () => (
    <ChipStrip
      page="genres"
      sections={sections}
      selected={Math.max(0, sections.indexOf(shown))}
      onSelect={(next) => setName(sections[next]!.name)}
    />
  )
  return (
    <FeaturePageScaffold title={title()} backIcon="back_arrow">
      <div className={styles.surface}>
        <RemoteSurfaceView
          package={key}
          page="see_all"
          data={{ page: { topInset: 0 }, content: avatarContentMap(model) }}
          slots={{ ...parts.slots, genres }}
          actions={parts.actions}
          builtIn={
            <>
              {genres()}
              <CardColumns section={shown} onCard={open} />
            </>
          }
        />
      </div>
    </FeaturePageScaffold>
  )
}
