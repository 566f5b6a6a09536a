/*
 * Lists the entries of one area in a grid, with chips that narrow it to a section. The catalogue
 * is loaded for the category, and one key, open, decides both which chip is marked and which
 * sections are shown. A tap on an entry leads to its upload page.
 */
import { useEffect, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { CatalogueFailure } from '@/funnel_stylmo/editor/CatalogueGate'
import { useCategoryNames } from '@/funnel_stylmo/editor/PickerPanel'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { isFor, loadStyleCatalogue } from '@/funnel_stylmo/looks/catalogue'
import { colorSection, type LookCategory } from '@/funnel_stylmo/looks/look'
import { useSectionNames } from '@/funnel_stylmo/looks/sectionNames'
import { openStyleUpload } from '@/funnel_stylmo/navigation'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { EntryCard, TryOnHeader, TryOnPageFrame } from '@/funnel_stylmo/views'
import { ChipRow } from '@/gui_widgets/controls/ChipRow'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/**
 * Shares its space with the keys of sections: a section of this name would open everything.
 */
const everything = 'all'

/** All entries of one area. */
export function ListingPage({ category }: { category: LookCategory }) {
  const common = useTexts('common')
  const nameOf = useSectionNames()
  const names = useCategoryNames()
  const { gender } = useValue(tryOnState())
  // Raising the count changes what useLoaded depends on, and so loads the catalogue again.
  const [tries, setTries] = useState(0)
  // Stays null until a chip is tapped, so that the default can follow a catalogue that arrives
  // later.
  const [chosen, setChosen] = useState<string | null>(null)
  // A failed load becomes null, and only null brings up the retry.
  const catalogue = useLoaded(() => loadStyleCatalogue(category).catch(() => null), [category, tries])
  useEffect(() => logScreenView('sty_listing'), [])

  const sections = catalogue ?? []
  // Hair opens on its first section that isn't the colours, or on the colours if there is nothing
  // else. Before the catalogue is there the key is undefined.
  const first =
    category === 'hair' ? (sections.find(({ key }) => key !== colorSection) ?? sections[0])?.key : everything
  const open = chosen ?? first
  const chips = [
    ...(category === 'hair' ? [] : [{ key: everything, title: common.all }]),
    ...sections.map((section) => ({ key: section.key, title: nameOf(section) })),
  ]
  const shown = sections.filter(({ key }) => open === everything || key === open)
  // A single chip would leave no choice, so the row needs two. The card's key includes the
  // section, so that an entry listed in two sections doesn't clash with itself.
  return (
    <TryOnPageFrame header={<TryOnHeader title={names[category]} />}>
      <div className={funnel.column}>
        {chips.length > 1 && (
          <ChipRow
            items={chips.map(({ key, title }) => ({
              label: title,
              selected: key === open,
              onTap: () => setChosen(key),
            }))}
          />
        )}
        {catalogue === null && <CatalogueFailure onRetry={() => setTries((count) => count + 1)} />}
        <div className={funnel.grid}>
          {shown.flatMap(({ key, entries }) =>
            entries
              .filter((entry) => isFor(entry, gender))
              .map((entry) => (
                <EntryCard
                  key={`${key} ${entry.id}`}
                  entry={entry}
                  onTap={() => void openStyleUpload({ category, entry })}
                />
              )),
          )}
        </div>
      </div>
    </TryOnPageFrame>
  )
}
