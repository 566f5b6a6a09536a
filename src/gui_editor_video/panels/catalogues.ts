import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { textsOf } from '@/l10n/useTexts'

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

/** What was just chosen is taken back when its file cannot be read, as on a device that has not seen it and is offline. */
export async function checkChosen(
  { shown }: FilmSession,
  { filePath }: MediaItem,
  takeBack: () => void,
): Promise<void> {
  const film = shown.value
  try {
    await platform().files.blob(filePath)
  } catch (error) {
    logWarning(`"${filePath}" cannot be used`, error)
    if (shown.value === film) takeBack()
    await showMessageBar(textsOf('editor').lookNotAvailable)
  }
}
