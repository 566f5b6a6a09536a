import type { ContentSection, MediaItem } from '@/content/catalogue'

/** A section by its name and a template by its file. Without a section it is the one that holds the template. */
export interface TemplateChoice {
  section?: string
  template?: string
}

/** What is chosen among the sections: the place of the section, its templates, and the place of the template or −1. */
export function placeOf({ section, template }: TemplateChoice, sections: readonly ContentSection[]) {
  const isChosen = ({ filePath }: MediaItem) => filePath === template
  const named = sections.findIndex(({ name }) => name === section)
  const holding = sections.findIndex(({ mediaItems }) => mediaItems.some(isChosen))
  const index = Math.max(0, named < 0 ? holding : named)
  const items = sections[index]?.mediaItems ?? []
  return { index, items, place: items.findIndex(isChosen) }
}
