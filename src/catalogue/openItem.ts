import type { FeatureKind } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { PageId } from '@/app/routing/pageId'
import { pushPage, type RouteArguments } from '@/app/routing/pages'
import type { OpenCard } from '@/catalogue/CardGrid'
import { withProject } from '@/catalogue/itemProject'
import { pushMotionSeeAll } from '@/catalogue/motion/MotionSeeAllPage'
import { openSeeAll } from '@/catalogue/SeeAllPage'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { itemEnglishTitle, sectionEnglishTitle } from '@/content/itemTitle'
import { textsOf } from '@/l10n/useTexts'
import {
  aiVideoFilterInputSpec,
  avatarCardInputSpec,
  itemInputSpec,
  type MediaPickSpec,
} from '@/media/pick/mediaPickSpec'
import { nameOf } from '@/platform/filePaths'

interface Catalogue {
  /** The list of the package's content that holds the templates. */
  readonly list: string
  /** Whose projects its templates are used in. */
  readonly feature: FeatureKind
  readonly title: () => string
  /** What a person picks for a template. */
  readonly inputOf: (item: MediaItem) => MediaPickSpec
  /** Where it is used, once its project is selected. */
  readonly resultOf: (item: MediaItem, section: ContentSection) => readonly [PageId, RouteArguments]
  /** The event of a template that was picked. */
  readonly pickEvent?: string
  readonly seeAllEvent: (section: ContentSection) => readonly [name: string, category: string]
}

/** The catalogues of templates, by the packages that they come in. */
export const catalogues = {
  avatars: {
    list: 'thumbnails',
    feature: 'avatar',
    title: () => textsOf('common').aiPhoto,
    inputOf: avatarCardInputSpec,
    resultOf: (item, { name }) => ['page_result_avatars', { selectedCategory: name, template: item.filePath }],
    pickEvent: 'ps_style_pick',
    seeAllEvent: (section) => ['ps_all_tap', sectionEnglishTitle(section)],
  },
  aivideofilter: {
    list: 'styles',
    feature: 'aiVideoFilter',
    title: () => textsOf('common').seeAll,
    inputOf: aiVideoFilterInputSpec,
    resultOf: (item) => ['page_result_aivideofilter', { selectedMedia: item }],
    seeAllEvent: (section) => ['ps_all_tap', sectionEnglishTitle(section)],
  },
  motion: {
    list: 'home',
    feature: 'faceMotion',
    title: () => textsOf('common').motion,
    inputOf: itemInputSpec,
    resultOf: (item, { name }) => ['page_motion_result', { selectedCategory: name, title: itemEnglishTitle(item) }],
    seeAllEvent: ({ name }) => ['home_seeall_tap', name],
  },
} as const satisfies Record<string, Catalogue>

export type CatalogueName = keyof typeof catalogues

/** Opens a template where it is used, with an earlier project that suits it or with newly picked media. */
export async function openItem(catalogue: CatalogueName, item: MediaItem, section: ContentSection): Promise<void> {
  const { feature, inputOf, resultOf }: Catalogue = catalogues[catalogue]
  logItemPick(catalogue, item, section)
  await withProject(feature, () => void pushPage(...resultOf(item, section)), inputOf(item))
}

/** Lets a person pick what a template needs, or an earlier project that has it. It is then the selected one. */
export function pickForItem(catalogue: CatalogueName, item: MediaItem): Promise<void> {
  const { feature, inputOf }: Catalogue = catalogues[catalogue]
  return withProject(feature, () => {}, inputOf(item))
}

export function logItemPick(catalogue: CatalogueName, item: MediaItem, section: ContentSection): void {
  const { pickEvent }: Catalogue = catalogues[catalogue]
  if (pickEvent) logAnalyticsEvent(pickEvent, { item: nameOf(item.filePath), category: sectionEnglishTitle(section) })
}

/** Shows all templates of a section; a tap opens one. Ends when the person has left them. */
export function openCatalogueSection(
  catalogue: CatalogueName,
  sections: readonly ContentSection[],
  section: ContentSection,
): Promise<unknown> {
  const [event, category] = (catalogues[catalogue] as Catalogue).seeAllEvent(section)
  logAnalyticsEvent(event, { category })
  return showCatalogueSection(catalogue, sections, section)
}

/** The same without a word to the statistics. */
export function showCatalogueSection(
  catalogue: CatalogueName,
  sections: readonly ContentSection[],
  section: ContentSection,
): Promise<unknown> {
  const onCard: OpenCard = (item, from) => void openItem(catalogue, item, from)
  if (catalogue === 'motion') return pushMotionSeeAll(sections, section, onCard)
  return openSeeAll({ package: catalogue, title: catalogues[catalogue].title, sections, section, onCard })
}
