import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { itemName } from '@/content/itemTitle'
import { activeLanguage } from '@/l10n/languages'
import type { FoundSticker } from '@/platform/cloud/cloud'

/** A picture that decorates a photo or a film; it may move by itself. */
export type Sticker = Readonly<FoundSticker>

export const stickerTabs = [
  'emoji',
  'gifs',
  'love',
  'happy',
  'funny',
  'lol',
  'party',
  'mood',
  'happyDays',
  'monday',
  'weekend',
  'food',
  'travel',
  'sport',
  'game',
  'retro',
  'heart',
  'animals',
  'cats',
  'dogs',
] as const
export type StickerTab = (typeof stickerTabs)[number]

export interface StickerCatalogue {
  readonly all: readonly Sticker[]
  readonly tabs: { readonly [tab in StickerTab]: readonly Sticker[] }
}

const stickerOf = (item: MediaItem): Sticker => ({
  path: item.filePath,
  label: itemName(item),
  ratio: item.aspectRatio,
})

/** The stickers that come with the app. */
export async function loadStickers(): Promise<StickerCatalogue> {
  const { sections } = await loadContentSections('packages/gui_editor_video/assets/stickers/config.json')
  const itemsOf = (name: string) => sections.find((section) => section.name === name)?.mediaItems ?? []
  // Each has its name once, and stands in several tabs.
  const all = new Map(itemsOf('all').map((item) => [item.filePath, stickerOf(item)]))
  const tabs = stickerTabs.map((tab) => [tab, itemsOf(tab).flatMap(({ filePath }) => all.get(filePath) ?? [])])
  return { all: [...all.values()], tabs: Object.fromEntries(tabs) }
}

/** Stickers for a word in the person's language, the best first. Without a connection those that bear it in their name. */
export async function findStickers(word: string, { all }: StickerCatalogue): Promise<readonly Sticker[]> {
  try {
    const { stickers } = await platform().cloud.call('sticker_search', { word, language: activeLanguage.value })
    return stickers
  } catch (error) {
    logWarning('Stickers are only searched by their names', error)
    const sought = word.toLocaleLowerCase()
    return all.filter(({ label }) => label.toLocaleLowerCase().includes(sought))
  }
}

/** Makes sure that a sticker can be drawn: one from elsewhere is kept on the device. */
export async function bringSticker({ path, url }: Sticker): Promise<void> {
  const { files } = platform()
  if (!url || files.has(path)) return
  const { status, body } = await platform().http(url)
  if (status !== 200) throw new Error(`"${url}" answers ${status}`)
  await files.write(path, body)
}
