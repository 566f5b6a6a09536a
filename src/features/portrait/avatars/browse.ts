import { useEffect, useMemo, useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { PageId } from '@/app/routing/pageId'
import type { ContentSection } from '@/content/catalogue'
import {
  type AvatarBanner,
  type AvatarsContent,
  filterAvatarSections,
  loadContent,
  loadingContent,
} from '@/features/portrait/avatars/avatarContent'
import { noFilters } from '@/features/portrait/avatars/filters'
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

/** Opens what a banner among the styles leads to. */
export const bannerAction =
  (banners: readonly AvatarBanner[], onBanner: (banner: AvatarBanner) => void): ActionHandlers[string] =>
  ({ route }) => {
    const banner = banners.find(({ routePath }) => routePath === route)
    if (banner) onBanner(banner)
    else logWarning(`Avatars browse fired banner with unknown route "${route}"`)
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
