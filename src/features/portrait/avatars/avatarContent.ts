import { isJsonObject, type JsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { leadsSomewhere } from '@/app/routing/doors'
import type { PageId } from '@/app/routing/pageId'
import { pageIdForRoute } from '@/app/routing/pages'
import { type avatarContentMap, cardKind, filteredSections } from '@/catalogue/browseModel'
import { type ContentSection, type MediaItem, parseContentFile } from '@/content/catalogue'
import { type LocalizedText, parseLocalizedText, resolveLanguageCode } from '@/l10n/localizedText'
import { readPackageContent } from '@/remote_ui/packages/surfaces'

/** Leads to a feature; stands before the section of its index. */
export interface AvatarBanner {
  readonly index: number
  readonly routePath: string
  readonly key: PageId
  readonly item: MediaItem
  readonly title?: LocalizedText
  readonly subtitle?: LocalizedText
}

export interface AvatarFilterGroup {
  /** What of an item's metadata the chips are compared with. */
  readonly metadataKey: string
  readonly chips: readonly { readonly value: string; readonly title: LocalizedText }[]
  /** Values that suit every chip, in lower case. */
  readonly alsoMatches: ReadonlySet<string>
}

export interface AvatarsContent {
  readonly state: 'loading' | 'ready' | 'failed'
  readonly sections: readonly ContentSection[] | null
  readonly heroItems: readonly MediaItem[]
  readonly filterGroups: readonly AvatarFilterGroup[]
  readonly banners: readonly AvatarBanner[]
}

export const loadingContent: AvatarsContent = {
  state: 'loading',
  sections: null,
  heroItems: [],
  filterGroups: [],
  banners: [],
}

interface ContentOptions {
  withHero?: boolean
  withFilters?: boolean
  /** The features that banners may lead to; without any no banner is read. */
  bannerPages?: ReadonlySet<PageId>
}

/**
 * Loads the avatar styles and what stands around them; `label` names the page in the log. Only the styles are needed:
 * another part that cannot be read costs that part.
 */
export async function loadContent(
  label: string,
  { withHero = false, withFilters = false, bannerPages = new Set() }: ContentOptions = {},
): Promise<AvatarsContent> {
  const content = readPackageContent('avatars')
  async function part<T>(wanted: boolean, read: (json: JsonObject) => readonly T[], loss: string) {
    if (!wanted) return []
    try {
      return read(await content)
    } catch (error) {
      logError(`${label} could not read its ${loss}`, error)
      return []
    }
  }
  const heroItems = await part(withHero, readHero, '"home" list; it shows no hero')
  const filterGroups = await part(withFilters, readAvatarFilterGroups, 'filter chips; it shows none')
  const banners = await part(
    bannerPages.size > 0,
    (json) => readAvatarBanners(parseContentFile(json, 'banners').sections),
    '"banners" list; it shows no banner',
  )
  try {
    const { sections } = parseContentFile(await content, 'thumbnails')
    const asked = banners.filter(({ key }) => bannerPages.has(key) && leadsSomewhere([key]))
    return { state: 'ready', sections, heroItems, filterGroups, banners: asked }
  } catch (error) {
    logError(`${label} could not read its content; it shows no template`, error)
    return { state: 'failed', sections: null, heroItems, filterGroups, banners: [] }
  }
}

function readHero(json: JsonObject): readonly MediaItem[] {
  const [first] = parseContentFile(json, 'home').sections
  if (!first) throw new SyntaxError('The list "home" has no section')
  return first.mediaItems
}

/** The banners of pages that exist. A banner that makes no sense refuses them all. */
export const readAvatarBanners = (sections: readonly ContentSection[]): AvatarBanner[] =>
  sections.flatMap((section): AvatarBanner[] => {
    const { name, mediaItems, title, subtitle } = section
    const [item] = mediaItems
    if (!/^\d+$/.test(name))
      throw new SyntaxError(`Banner "${name}" is not named by the index of the section it goes before`)
    if (!item || mediaItems.length > 1)
      throw new SyntaxError(`Banner "${name}" has ${mediaItems.length} media, not one`)
    if (!item.route) throw new SyntaxError(`Banner "${name}" names no route`)
    const page = pageIdForRoute(item.route.path)
    return page ? [{ index: Number(name), routePath: item.route.path, key: page, item, title, subtitle }] : []
  })

export function readAvatarFilterGroups({ filters }: JsonObject): AvatarFilterGroup[] {
  if (!Array.isArray(filters)) throw new SyntaxError('The content file has no `filters` list')
  return filters.map((group: unknown, place) => {
    const refuse = (what: string, value: unknown): never => {
      throw new SyntaxError(`Filter group ${place} has ${what}: ${JSON.stringify(value)}`)
    }
    const { metadata, chips, alsoMatches } = isJsonObject(group) ? group : {}
    if (typeof metadata !== 'string' || !Array.isArray(chips))
      return refuse('no `metadata` string and `chips` list', group)
    const also = alsoMatches ?? []
    if (!Array.isArray(also)) return refuse('an `alsoMatches` that is no list', also)
    return {
      metadataKey: metadata,
      alsoMatches: new Set(
        also.map((value: unknown) =>
          typeof value === 'string' ? value.toLowerCase() : refuse('an `alsoMatches` value that is no string', value),
        ),
      ),
      chips: chips.map((chip: unknown) => {
        const { value, title } = isJsonObject(chip) ? chip : {}
        if (typeof value !== 'string' || title === undefined || title === null)
          return refuse('a chip without a `value` string and a `title`', chip)
        return { value, title: parseLocalizedText(title) }
      }),
    }
  })
}

/** What each filter group is set to, by its index. */
export type FilterSelection = ReadonlyMap<number, string>

/** The sections with only those items that suit every chosen chip; a section without any is left out. */
export function filterAvatarSections(
  sections: readonly ContentSection[],
  groups: readonly AvatarFilterGroup[],
  selection: FilterSelection,
): readonly ContentSection[] {
  if (selection.size === 0) return sections
  const suits = ({ metadata }: MediaItem) =>
    [...selection].every(([group, wanted]) => {
      const { metadataKey, alsoMatches } = groups[group]!
      const value = (metadata as unknown as JsonObject)[metadataKey]
      if (typeof value !== 'string') return false
      return value.toLowerCase() === wanted.toLowerCase() || alsoMatches.has(value.toLowerCase())
    })
  return filteredSections(sections, suits)
}

/** The id under which a banner's place can be scrolled to. */
export const bannerTarget = (routePath: string): string => `avatars_banner_${routePath}`

/** Adds to each section the banner that stands before it, or false. */
export function attachBanners(content: ReturnType<typeof avatarContentMap>, banners: readonly AvatarBanner[]) {
  const byIndex = new Map(banners.map((banner) => [banner.index, banner]))
  const data = ({ routePath, title, subtitle, item }: AvatarBanner) => ({
    route: routePath,
    target: bannerTarget(routePath),
    title: resolveLanguageCode(title ?? {}),
    subtitle: resolveLanguageCode(subtitle ?? {}),
    src: item.filePath,
    kind: cardKind(item.filePath),
  })
  return {
    ...content,
    sections: content.sections.map((section) => {
      const banner = byIndex.get(section.index)
      return { ...section, banner: banner ? data(banner) : false }
    }),
  }
}
