import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { textsOf } from '@/l10n/useTexts'
import { folderOf } from '@/platform/filePaths'

/**
 * The file that an entry stands for: its first attachment, whatever the entry itself shows. Shaders lie in a folder of their
 * own, as GLSL. An entry without an attachment is the file.
 */
export function withOwnFile(catalogue: string, item: MediaItem): MediaItem {
  const folder = `${folderOf(catalogue)}/`
  const name = item.metadata.attachments?.[0]?.split('/').at(-1)
  if (!name) return item
  const filePath = name.endsWith('.cube') ? folder + name : `${folder}glsl/${name.split('.')[0]}.glsl`
  return { ...item, filePath }
}

/** The sections of some catalogues. Those of the same name are one. */
async function loadSections(
  configs: readonly string[],
  fileOf = (_catalogue: string, item: MediaItem) => item,
): Promise<readonly ContentSection[]> {
  const first = new Map<string, ContentSection>()
  for (const { path, sections } of await Promise.all(configs.map(loadContentSections)))
    for (const section of sections) {
      const same = first.get(section.name)
      const own = section.mediaItems.map((item) => fileOf(path, item))
      first.set(section.name, { ...section, ...same, mediaItems: [...(same?.mediaItems ?? []), ...own] })
    }
  return [...first.values()]
}

export const useSections = (...configs: readonly string[]): readonly ContentSection[] | undefined =>
  useLoaded(() => loadSections(configs), configs)

/** The same for catalogues of shaders and colour tables. */
export const useLookSections = (...configs: readonly string[]): readonly ContentSection[] | undefined =>
  useLoaded(() => loadSections(configs, withOwnFile), configs)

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
