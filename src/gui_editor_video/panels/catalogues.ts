import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { useLoaded } from '@/gui_widgets/useLoaded'

/** The sections of some catalogues. Those of the same name are one. */
export const useSections = (...configs: readonly string[]): readonly ContentSection[] | undefined =>
  useLoaded(async () => {
    const all = (await Promise.all(configs.map(loadContentSections))).flatMap(({ sections }) => sections)
    const first = new Map<string, ContentSection>()
    for (const section of all) {
      const same = first.get(section.name)
      const mediaItems = [...(same?.mediaItems ?? []), ...section.mediaItems]
      first.set(section.name, { ...section, ...same, mediaItems })
    }
    return [...first.values()]
  }, configs)

export const itemWithPath = (sections: readonly ContentSection[], path: string | undefined): MediaItem | null =>
  sections.flatMap(({ mediaItems }) => mediaItems).find(({ filePath }) => filePath === path) ?? null
