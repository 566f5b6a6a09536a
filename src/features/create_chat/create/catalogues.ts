import { service } from '@/app/environment'
import { logError } from '@/app/logging/log'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { resolveItemTitle } from '@/content/itemTitle'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { resolveLanguageCode } from '@/l10n/localizedText'

const folder = 'packages/funnel_aicreate/assets/imgen'

/** The styles and example prompts, read once and kept for every page of AI create. */
const aiCreateCatalogues = service(() => ({
  styles: [] as readonly MediaItem[],
  inspirations: [] as readonly ContentSection[],
}))

/** The styles; none when they cannot be read. */
async function loadAiCreateStyles(): Promise<readonly MediaItem[]> {
  const kept = aiCreateCatalogues()
  if (!kept.styles.length)
    try {
      kept.styles = (await loadContentSections(`${folder}/styles/config.json`)).sections[0]?.mediaItems ?? []
    } catch (error) {
      logError('AI Create could not read its styles; the page shows none', error)
    }
  return kept.styles
}

/** Example prompts with their pictures; none when they cannot be read. */
async function loadInspirations(): Promise<readonly ContentSection[]> {
  const kept = aiCreateCatalogues()
  if (!kept.inspirations.length)
    try {
      kept.inspirations = (await loadContentSections(`${folder}/inspirations/config.json`)).sections
    } catch (error) {
      logError('Error loading inspiration data', error)
    }
  return kept.inspirations
}

/** What a style adds to the prompt. Backends read English best. The style that stands for none adds nothing. */
export const aiCreateStyleName = (style: MediaItem | undefined): string => (style ? resolveItemTitle(style, 'en') : '')

/** The style that an example was made in. */
export function styleIndexOf(example: MediaItem, styles: readonly MediaItem[]): number | null {
  const wanted = example.styleConfig?.defaultStyle
  if (!wanted || wanted === '-') return null
  const index = styles.findIndex(
    ({ metadata }) => resolveLanguageCode(metadata.name ?? {}, 'en').toLowerCase() === wanted.toLowerCase(),
  )
  return index < 0 ? null : index
}

/** One of the examples, another one with every moment. */
export function pickRandomInspiration(sections: readonly ContentSection[], now = Date.now()): MediaItem | undefined {
  const items = sections[0]?.mediaItems ?? []
  return items[now % items.length]
}

/** Both catalogues, as soon as they are there. */
export function useAiCreateCatalogues() {
  const loaded = useLoaded(() => Promise.all([loadAiCreateStyles(), loadInspirations()]), [])
  return { ...aiCreateCatalogues(), loading: !loaded }
}
