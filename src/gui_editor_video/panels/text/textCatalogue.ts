/*
 * Loads the moving text presets and the fonts for text from two config files at once. The sections
 * of the first file are flattened into one list; each section of the second becomes a font group,
 * and groups without fonts are left out.
 */
import { logError } from '@/app/logging/log'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { itemName, sectionTitle } from '@/content/itemTitle'
import type { TextStylePreset } from '@/gui_editor/text/textStyles'

/** What a text can look like. */
export interface TextCatalogue {
  /** How it moves. */
  readonly presets: readonly MediaItem[]
  readonly fonts: readonly FontGroup[]
}

/** The width of a preset for its height. */
export const ratioIn = ({ presets }: TextCatalogue, path: string): number =>
  presets.find(({ filePath }) => filePath === path)?.aspectRatio ?? 1

export interface FontGroup {
  readonly name: string
  readonly title: string
  readonly fonts: readonly TextStylePreset[]
}

const fontMark = 'font:'

export async function loadTextCatalogue(): Promise<TextCatalogue> {
  const [moving, overlays] = await Promise.all(
    ['gui_editor_video/assets/lottie_texts', 'gui_editor/assets/text_overlay'].map((folder) =>
      loadContentSections(`packages/${folder}/config.json`).then(
        ({ sections }) => sections,
        (error): ContentSection[] => {
          // A file that fails counts as one without sections, so the other still fills its list
          // and the whole load does not reject.
          logError('Failed to load text overlay config', error)
          return []
        },
      ),
    ),
  )
  return {
    presets: moving!.flatMap(({ mediaItems }) => mediaItems),
    fonts: overlays!.map(fontGroup).filter(({ fonts }) => fonts.length),
  }
}

function fontGroup(section: ContentSection): FontGroup {
  const fonts = section.mediaItems.flatMap((item, id) => {
    const [mark] = item.metadata.attachments ?? []
    // An empty array makes `flatMap` drop the item. `id` is the place in the section before that:
    // with fonts at 0 and 2, the ids are 0 and 2.
    return mark?.startsWith(fontMark) ? { id, name: mark.slice(fontMark.length), displayName: itemName(item) } : []
  })
  return { name: section.name, title: sectionTitle(section), fonts }
}
