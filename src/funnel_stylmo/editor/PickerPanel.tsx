/*
 * Draws the tabs, the row of cards for the open tab and the chips that narrow those cards down.
 * The picker holds what is open: tabs and chips write to it, and the components here read it back
 * through `useValue`. The cards come from `choicesForTab`, which joins the picker's state with the
 * catalogues and what is known of the person. A tap on a card leaves the picker alone and goes to
 * the caller through `onPick`; the caller also tells which cards are worn, chosen or refused.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import styles from '@/funnel_stylmo/editor/editor.module.css'
import {
  type Catalogues,
  choicesForTab,
  colorFamilies,
  type EditorPanel,
  editorPanels,
  hairSectionKeys,
  isColorMode,
  type Picker,
  recommendedCategories,
  sectionOf,
  tabCategory,
} from '@/funnel_stylmo/editor/picking'
import { colorSection, type EntrySelection, entryName, type LookCategory } from '@/funnel_stylmo/looks/look'
import { useSectionNames } from '@/funnel_stylmo/looks/sectionNames'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { tryOnIcon } from '@/funnel_stylmo/views'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { ChipRow } from '@/gui_widgets/controls/ChipRow'
import { KitText } from '@/gui_widgets/controls/KitText'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** What the areas are called. */
export function useCategoryNames(): Readonly<Record<LookCategory, string>> {
  const { hair, clothes, makeup, retouch } = useTexts('common')
  const { nails } = useTexts('stylmo')
  return { hair, clothes, makeup, retouch, nails }
}

interface TabBarProps {
  picker: Picker
  catalogues: Catalogues
  /** Off where several photos are dressed at once. */
  hasLooks: boolean
}

/**
 * Colours have no tab of their own: while their panel is open, the hair tab shows as pressed.
 */
const tabIcons: Readonly<Record<Exclude<EditorPanel, 'color'>, string>> = {
  forYou: 'for_you',
  hair: 'hair',
  clothes: 'clothes',
  nails: 'nails',
  makeup: 'makeup',
  retouch: 'retouch',
  myLooks: 'my_looks',
}

/** The areas that have something to offer. */
export function CategoryTabBar({ picker, catalogues, hasLooks }: TabBarProps) {
  const { panel } = useValue(picker)
  const person = useValue(tryOnState())
  const names = useCategoryNames()
  const { forYouLabel, myLooks } = useTexts('stylmo')
  // A missing catalogue and one without sections both count as nothing to offer. For the
  // recommendations, one area with a single fitting entry is enough.
  const isOffered = (tab: EditorPanel) => {
    if (tab === 'myLooks') return hasLooks
    if (tab === 'forYou') return recommendedCategories(catalogues, person).length > 0
    return Boolean(catalogues.get(tab as LookCategory)?.length)
  }
  // The tabs keep the order of `editorPanels`. The type guard rules out `color`, so each tab that
  // is left has an icon.
  const tabs = editorPanels.filter((tab): tab is keyof typeof tabIcons => tab !== 'color' && isOffered(tab))
  return (
    <nav className={styles.tabs}>
      {tabs.map((tab) => (
        <button
          key={tab}
          type="button"
          aria-pressed={panel === tab || (tab === 'hair' && panel === 'color')}
          className={styles.tab}
          onClick={() => picker.togglePanel(tab)}
        >
          <AppIcon icon={tryOnIcon(tabIcons[tab])} size={24} label="" />
          <KitText mode="fit" minSize={9} maxLines={2} align="center">
            {tab === 'forYou' ? forYouLabel : tab === 'myLooks' ? myLooks : names[tab as LookCategory]}
          </KitText>
        </button>
      ))}
    </nav>
  )
}

interface PickerPanelProps {
  picker: Picker
  catalogues: Catalogues
  /** What the person has on in the picture that shows. */
  isWorn: (choice: EntrySelection) => boolean
  isChosen: (choice: EntrySelection) => boolean
  /** Why a photo cannot wear an entry, as a sentence. */
  refusalOf: (choice: EntrySelection) => string | null
  onPick: (choice: EntrySelection) => void
  /** What can be done with the choice. */
  action?: ReactNode
}

/** The entries of the open area, and what narrows them down. */
export function PickerPanel({ picker, catalogues, action, ...card }: PickerPanelProps) {
  const picking = useValue(picker)
  const person = useValue(tryOnState())
  const { forYouPicksEmpty } = useTexts('stylmo')
  const choices = choicesForTab(catalogues, picking, person)
  const list = useRef<HTMLDivElement>(null)
  // Only the id is kept, because a string compares equal between renders. The selections are built
  // anew each time and would set off the effect below at every render.
  const chosen = choices.find(card.isChosen)?.entry.id
  // Runs once the cards are drawn, so the pressed one can be found. `nearest` moves the page up or
  // down no more than needed, while `center` brings the card to the middle of the row.
  useEffect(() => {
    if (chosen)
      list.current
        ?.querySelector('[aria-pressed=true]')
        ?.scrollIntoView({ behavior: scrollBehavior(), block: 'nearest', inline: 'center' })
  }, [chosen])
  return (
    <section className={styles.panel}>
      {choices.length ? (
        <div ref={list}>
          <TileRow gap={8}>
            {choices.map((choice) => (
              <ChoiceCard key={`${choice.section} ${choice.entry.id}`} choice={choice} {...card} />
            ))}
          </TileRow>
        </div>
      ) : (
        <p className={styles.notice}>{forYouPicksEmpty}</p>
      )}
      <Chips picker={picker} catalogues={catalogues} />
      {action}
    </section>
  )
}

type ChoiceCardProps = { choice: EntrySelection } & Pick<
  PickerPanelProps,
  'isWorn' | 'isChosen' | 'refusalOf' | 'onPick'
>

function ChoiceCard({ choice, isWorn, isChosen, refusalOf, onPick }: ChoiceCardProps) {
  // `refusalOf` gives a sentence or null, and `filter(Boolean)` drops whatever does not hold. A
  // refused card only looks different: it is not disabled, and a tap on it still reaches `onPick`.
  const classes = [styles.choice, isWorn(choice) && styles.isWorn, refusalOf(choice) && styles.refused]
  return (
    <button
      type="button"
      aria-pressed={isChosen(choice)}
      className={classes.filter(Boolean).join(' ')}
      onClick={() => onPick(choice)}
    >
      <span className={styles.shown}>
        <MediaImage src={choice.entry.item.filePath} fit="cover" width="100%" height="100%" />
      </span>
      <span className={styles.choiceName}>{entryName(choice.entry)}</span>
    </button>
  )
}

/** The sections of an area, or the families of hair colours. */
function Chips({ picker, catalogues }: Pick<PickerPanelProps, 'picker' | 'catalogues'>) {
  const picking = useValue(picker)
  const person = useValue(tryOnState())
  const texts = useTexts('stylmo')
  const { red, fantasy } = useTexts('common')
  const names = useCategoryNames()
  const nameOf = useSectionNames()
  const category = tabCategory(picking.panel)
  // `change` cannot carry a selection, and `turn` clears the current one, so a tap on a chip also
  // lets go of the chosen card.
  const chip = (label: string, selected: boolean, change: Parameters<Picker['turn']>[0]) => ({
    label,
    selected,
    onTap: () => picker.turn(change),
  })
  const items = () => {
    // Has to come before the check on `category`, which is null for this panel and would leave it
    // without chips.
    if (picking.panel === 'forYou') {
      const all = recommendedCategories(catalogues, person)
      return all.map((recommended) => chip(names[recommended], recommended === picking.recommended, { recommended }))
    }
    if (!category) return []
    if (isColorMode(picking)) {
      // A family without a label here is shown by its key from the catalogue.
      const families: Readonly<Record<string, string>> = {
        blonde: texts.blondeLabel,
        brown: texts.brownLabel,
        black: texts.blackLabel,
        red,
        fantasy,
      }
      // The chip in front leads back to the hairstyles, and is left out where hair has a single
      // section. It sets both values, since the `color` panel or a `hairSection` still on the
      // colours would each keep colour mode on.
      return [
        ...(hairSectionKeys(catalogues).length > 1
          ? [chip(`‹ ${texts.hairstyleLabel}`, false, { panel: 'hair', hairSection: 'style' })]
          : []),
        ...colorFamilies(catalogues, person.gender).map((colorFamily) =>
          chip(families[colorFamily] ?? colorFamily, colorFamily === picking.colorFamily, { colorFamily }),
        ),
      ]
    }
    const sections = catalogues.get(category) ?? []
    const titleOf = (key: string) => nameOf(sections.find((one) => one.key === key) ?? { key, title: key })
    // Hair remembers its section in `hairSection`, not in `sections`. Its colour chip opens the
    // `color` panel instead, so that the families take the place of these chips.
    if (category === 'hair')
      return hairSectionKeys(catalogues).map((key) =>
        chip(
          titleOf(key),
          key === picking.hairSection,
          key === colorSection ? { panel: 'color' } : { hairSection: key },
        ),
      )
    const open = sectionOf(catalogues, category, picking)
    // `turn` replaces `sections` as a whole, so the picks of the other areas are copied along:
    // with nails on `a`, choosing `b` for makeup gives `{ nails: 'a', makeup: 'b' }`.
    return sections.map(({ key }) =>
      chip(titleOf(key), key === open, { sections: { ...picking.sections, [category]: key } }),
    )
  }
  const all = items()
  // One chip alone leaves nothing to choose, so the row starts at two.
  return all.length > 1 ? <ChipRow scrolling items={all} /> : null
}
