/*
 * Keeps track of what somebody is browsing in the editor and works out which cards that comes to.
 * `Picker` holds the state as one `Picking`, replaced as a whole at each change. The functions
 * below it hold nothing themselves: they take that state, the catalogues and the person, and lead
 * from the open panel to an area, from there to a section, and on to the entries meant for the
 * person's gender.
 */
import { isFor, type StyleCatalogue } from '@/funnel_stylmo/looks/catalogue'
import { colorSection, type EntrySelection, type LookCategory, type LookGender } from '@/funnel_stylmo/looks/look'
import type { TryOn, TryOnIntent } from '@/funnel_stylmo/tryOnState'
import { ValueNotifier } from '@/platform/notifier'

/** What can lie open below the photo. */
export const editorPanels = ['forYou', 'hair', 'color', 'clothes', 'nails', 'makeup', 'retouch', 'myLooks'] as const
export type EditorPanel = (typeof editorPanels)[number]

export type Catalogues = ReadonlyMap<LookCategory, StyleCatalogue>

export interface Picking {
  /**
   * Null while nothing lies open.
   */
  readonly panel: EditorPanel | null
  readonly hairSection: string
  readonly colorFamily: string
  /**
   * Areas where no section was picked are absent, and `sectionOf` then falls back to the first
   * one. Hair uses `hairSection` instead.
   */
  readonly sections: { readonly [category in LookCategory]?: string }
  /** What the panel of recommendations shows. */
  readonly recommended: LookCategory
  /** What a tap on the button puts on. */
  readonly selection: EntrySelection | null
}

const firstHairSection = 'style'
const firstColorFamily = 'blonde'

/** What somebody leafs through while they choose. */
export class Picker extends ValueNotifier<Picking> {
  constructor(panel: EditorPanel | null) {
    super({
      panel,
      hairSection: firstHairSection,
      colorFamily: firstColorFamily,
      sections: {},
      recommended: 'hair',
      selection: null,
    })
  }

  /** Whatever else shows, a card that is no longer there is not chosen either. */
  turn(change: Partial<Omit<Picking, 'selection'>>): void {
    // `selection` comes last so that it wins over the old value spread in before it.
    this.value = { ...this.value, ...change, selection: null }
  }

  togglePanel(panel: EditorPanel): void {
    // Colours count as part of hair, so a tap on the hair tab closes the colour panel rather than
    // going back to the styles.
    const isOpen = this.value.panel === panel || (panel === 'hair' && this.value.panel === 'color')
    // Hair starts over at its styles each time. Without that, a `hairSection` left on the colours
    // by `select` would bring up colours under the hair tab. The sections of the other areas are
    // kept.
    this.turn({
      panel: isOpen ? null : panel,
      ...(panel === 'hair' && { hairSection: firstHairSection }),
      ...(panel === 'color' && { colorFamily: firstColorFamily }),
    })
  }

  closePanel(): void {
    // Does nothing when already closed, since `turn` would clear the selection even then.
    if (this.value.panel) this.turn({ panel: null })
  }

  toggleSelection(selection: EntrySelection): void {
    // Compared by id, so tapping the chosen entry again lets go of it.
    const isChosen = this.value.selection?.entry.id === selection.entry.id
    this.value = { ...this.value, selection: isChosen ? null : selection }
  }

  clearSelection(): void {
    if (this.value.selection) this.value = { ...this.value, selection: null }
  }

  /** Opens the place of an entry, with it chosen. */
  select(selection: EntrySelection): void {
    const { category, section, entry } = selection
    const isColor = category === 'hair' && section === colorSection
    // Set directly, because `turn` would drop the selection. An entry without a colour family,
    // such as a hairstyle, leaves the current family as it was.
    this.value = {
      ...this.value,
      panel: isColor ? 'color' : category,
      ...(category === 'hair'
        ? { hairSection: section, colorFamily: entry.colorFamily ?? this.value.colorFamily }
        : { sections: { ...this.value.sections, [category]: section } }),
      selection,
    }
  }
}

/**
 * Intents without a panel of their own are sent to colours or hair; the rest share their name with
 * a panel.
 */
export function panelForIntent(intent: TryOnIntent): EditorPanel {
  if (intent === 'skin' || intent === 'color') return 'color'
  return intent === 'full' || intent === 'face' ? 'hair' : intent
}

export const tabCategory = (panel: EditorPanel | null): LookCategory | null => {
  if (panel === null || panel === 'forYou' || panel === 'myLooks') return null
  return panel === 'color' ? 'hair' : panel
}

/**
 * Both forms occur: the colour chip changes only the panel, while `hairSection` can point at the
 * colours as well.
 */
export const isColorMode = ({ panel, hairSection }: Picking): boolean =>
  panel === 'color' || (panel === 'hair' && hairSection === colorSection)

/** What a section offers to somebody. */
export const sectionSelections = (
  catalogues: Catalogues,
  category: LookCategory,
  key: string | undefined,
  gender: LookGender | null,
): EntrySelection[] =>
  (catalogues.get(category) ?? [])
    .filter((section) => section.key === key)
    .flatMap(({ entries }) => entries.filter((entry) => isFor(entry, gender)))
    .map((entry) => ({ entry, category, section: key! }))

/** The sections of hair: its colours first. */
export function hairSectionKeys(catalogues: Catalogues): string[] {
  const keys = (catalogues.get('hair') ?? []).map(({ key }) => key)
  // The other sections keep the order of the catalogue.
  return keys.includes(colorSection) ? [colorSection, ...keys.filter((key) => key !== colorSection)] : keys
}

/**
 * The set drops repeats and keeps the order in which families first appear. Entries without a
 * family add nothing.
 */
export const colorFamilies = (catalogues: Catalogues, gender: LookGender | null): string[] => [
  ...new Set(
    sectionSelections(catalogues, 'hair', colorSection, gender).flatMap(({ entry }) => entry.colorFamily ?? []),
  ),
]

export const sectionOf = (catalogues: Catalogues, category: LookCategory, { sections }: Picking): string =>
  sections[category] ?? catalogues.get(category)?.[0]?.key ?? ''

/** Entries with these ids, for this person. */
export const selectionsOf = (
  catalogues: Catalogues,
  category: LookCategory,
  ids: readonly string[],
  gender: LookGender | null,
): EntrySelection[] => {
  const sections = catalogues.get(category) ?? []
  // The result follows the order of `ids`, not that of the catalogue. The first section that has
  // the id decides: if that entry is not for this gender, later sections are not searched. Unknown
  // ids are skipped.
  return ids.flatMap((id) => {
    for (const { key, entries } of sections) {
      const entry = entries.find((one) => one.id === id)
      if (entry) return isFor(entry, gender) ? [{ entry, category, section: key }] : []
    }
    return []
  })
}

/** What suits the person, as their photo was measured. */
export function recommendedEntries(
  catalogues: Catalogues,
  category: LookCategory,
  { faceShape, season, gender }: Pick<TryOn, 'faceShape' | 'season' | 'gender'>,
): EntrySelection[] {
  // Hairstyles follow the shape of the face and come before the colours, which follow the season.
  // Whatever has not been measured adds no ids, and retouch has none at all.
  const ids: { readonly [category in LookCategory]?: readonly string[] } = {
    hair: [...(faceShape?.recommendedStyleIds ?? []), ...(season?.recommendedColorIds ?? [])],
    makeup: season?.recommendedMakeupIds,
    nails: season?.recommendedNailIds,
    clothes: season?.recommendedClothesIds,
  }
  return selectionsOf(catalogues, category, ids[category] ?? [], gender)
}

const recommendedIn = ['hair', 'nails', 'clothes', 'makeup'] as const

/**
 * Asks for the entries themselves, so an area drops out when its ids are missing from the
 * catalogue or meant for another gender.
 */
export const recommendedCategories = (
  catalogues: Catalogues,
  person: Pick<TryOn, 'faceShape' | 'season' | 'gender'>,
): LookCategory[] => recommendedIn.filter((category) => recommendedEntries(catalogues, category, person).length > 0)

/** The cards of the open panel. */
export function choicesForTab(catalogues: Catalogues, picking: Picking, person: TryOn): EntrySelection[] {
  const { gender } = person
  if (picking.panel === 'forYou') return recommendedEntries(catalogues, picking.recommended, person)
  const category = tabCategory(picking.panel)
  if (!category) return []
  // Checked before the section, as `hairSection` may still be on the styles while the `color`
  // panel is open.
  if (isColorMode(picking))
    return sectionSelections(catalogues, 'hair', colorSection, gender).filter(
      ({ entry }) => entry.colorFamily === picking.colorFamily,
    )
  const key = category === 'hair' ? picking.hairSection : sectionOf(catalogues, category, picking)
  return sectionSelections(catalogues, category, key, gender)
}
