import { useEffect, useMemo, useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { PageId } from '@/app/routing/pageId'
import type { AvatarBrowseModel } from '@/content/browseModel'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import {
  type AvatarBanner,
  type AvatarsContent,
  filterAvatarSections,
  loadContent,
  loadingContent,
} from '@/features/portrait/avatars/avatarContent'
import { noFilters } from '@/features/portrait/avatars/filters'
import { nameOf } from '@/platform/filePaths'
import type { ActionHandlers } from '@/remote_ui/view/RemoteSurfaceView'

/** The features that banners among the styles may lead to. */
export const bannerPages: ReadonlySet<PageId> = new Set([
  'page_faceswap',
  'page_init_age_changer',
  'page_init_child_maker',
  'page_init_little_figures',
  'page_parallax',
])

/** The content of a page, and its sections narrowed down by the filters. */
export function useAvatarCatalogue(label: string, options: Parameters<typeof loadContent>[1]) {
  const [content, setContent] = useState<AvatarsContent>(loadingContent)
  const [filters, setFilters] = useState(noFilters)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a page reads its content once
  useEffect(() => {
    void loadContent(label, options).then(setContent)
  }, [])
  const { sections, filterGroups } = content
  const filtered = useMemo(
    () => sections && filterAvatarSections(sections, filterGroups, filters.selected),
    [sections, filterGroups, filters.selected],
  )
  return { content, filtered, filters, setFilters }
}

/** What statistics call a section. */
const englishTitle = ({ title, name }: ContentSection): string => title?.en ?? name

export function logStylePickEvent(item: MediaItem, sections: readonly ContentSection[]): void {
  const section = sections.find(({ mediaItems }) => mediaItems.includes(item))
  logAnalyticsEvent('ps_style_pick', {
    item: nameOf(item.filePath),
    ...(section && { category: englishTitle(section) }),
  })
}

interface BrowseActions {
  model: AvatarBrowseModel
  /** Where "see all" looks for its section. */
  sections: readonly ContentSection[]
  banners: readonly AvatarBanner[]
  onCard: (item: MediaItem, section: ContentSection) => void
  onSeeAll: (section: ContentSection) => void
  onBanner: (banner: AvatarBanner) => void
}

/** What the layouts that show the styles can do. */
export function browseActions(page: BrowseActions): ActionHandlers {
  const unknown = (event: string, what: string, value: unknown) =>
    logWarning(`Avatars browse fired ${event} with unknown ${what} "${value}"`)
  return {
    card: ({ ref }) => {
      const card = typeof ref === 'string' ? page.model.refs.get(ref) : undefined
      if (card) page.onCard(card.item, card.section)
      else unknown('card', 'ref', ref)
    },
    see_all: ({ section: name }) => {
      const section = page.sections.find((one) => one.name === name)
      if (!section) return unknown('see_all', 'section', name)
      logAnalyticsEvent('ps_all_tap', { category: englishTitle(section) })
      page.onSeeAll(section)
    },
    banner: ({ route }) => {
      const banner = page.banners.find(({ routePath }) => routePath === route)
      if (banner) page.onBanner(banner)
      else unknown('banner', 'route', route)
    },
  }
}

/** The section that a link asks for; null when there is none of that name. */
export function findLinkedSection(
  category: string | undefined,
  sections: readonly ContentSection[],
): ContentSection | null {
  if (category === undefined) return null
  const section = sections.find(({ name }) => name === category)
  if (section) return section
  logWarning(`Avatar category link names no loaded section: ${category}`)
  logAnalyticsEvent('ps_link_fail', { category })
  return null
}
