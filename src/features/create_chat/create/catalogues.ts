import { service } from '@/app/environment'
import { logError } from '@/app/logging/log'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { itemName, resolveItemTitle } from '@/content/itemTitle'
import { useLoaded } from '@/gui_widgets/useLoaded'

const folder = 'packages/funnel_aicreate/assets/imgen'

type Sections = readonly ContentSection[]

/** The styles and example prompts, read once and kept for every page of AI create. */
const aiCreateCatalogues = service(() => ({ styles: [] as Sections, inspirations: [] as Sections }))

const failures = {
  styles: 'AI Create could not read its styles; the page shows none',
  inspirations: 'Error loading inspiration data',
}

/** One of the catalogues; none of it when it cannot be read. */
async function load(name: keyof typeof failures): Promise<Sections> {
  const kept = aiCreateCatalogues()
  if (!kept[name].length)
    try {
      kept[name] = (await loadContentSections(`${folder}/${name}/config.json`)).sections
    } catch (error) {
      logError(failures[name], error)
    }
  return kept[name]
}

/** What a style adds to the prompt. Backends read English best. The style that stands for none adds nothing. */
export const aiCreateStyleName = (style: MediaItem | undefined): string => (style ? resolveItemTitle(style, 'en') : '')

/** The style that an example was made in. */
export function styleIndexOf(example: MediaItem, styles: readonly MediaItem[]): number | null {
  const wanted = example.styleConfig?.defaultStyle
  if (!wanted || wanted === '-') return null
  const index = styles.findIndex((style) => itemName(style, 'en').toLowerCase() === wanted.toLowerCase())
  return index < 0 ? null : index
}

/** One of the examples, another one with every moment. */
export function pickRandomInspiration(sections: readonly ContentSection[], now = Date.now()): MediaItem | undefined {
  const items = sections[0]?.mediaItems ?? []
  return items[now % items.length]
}

/** Both catalogues, as soon as they are there. */
export function useAiCreateCatalogues() {
  const loaded = useLoaded(() => Promise.all([load('styles'), load('inspirations')]), [])
  const { styles, inspirations } = aiCreateCatalogues()
  return { styles: styles[0]?.mediaItems ?? noStyles, inspirations, loading: !loaded }
}

const noStyles: readonly MediaItem[] = []
