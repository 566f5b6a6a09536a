import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { textOf } from '@server/values'
import type { FoundSticker } from '@/platform/cloud/cloud'

/**
 * Stickers for a word in a language, the best first. Those that do not come with the app name the address of their file, on
 * this server or on the host of the content.
 */
export type SearchStickers = (word: string, language: string) => FoundSticker[] | Promise<FoundSticker[]>

const folder = 'packages/gui_editor_video/assets/stickers/'
const longestWord = 100
const most = 60

/** A text in several languages. */
type Texts = Readonly<Record<string, string>>
interface Card {
  readonly name: Texts
  readonly aspectRatio?: number
}

/** The same letters, however they are written: accents and capitals make no other word. */
const plain = (text: string): string => text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase()

const inLanguage = (texts: Texts, language: string): string =>
  texts[language.replace('_', '-')] ?? texts[language.split(/[-_]/)[0]!] ?? ''

/** How well a word fits: as a whole one, as the beginning of one, or somewhere, as in scripts without spaces. */
function fitOf(sought: string, words: readonly string[]): number {
  const fits = (word: string) => (word === sought ? 3 : word.startsWith(sought) ? 2 : word.includes(sought) ? 1 : 0)
  return Math.max(0, ...words.map(fits))
}

/** Searches the stickers that come with the app. */
export function ownStickers(contentFolder: string): SearchStickers {
  const read = (name: string) => JSON.parse(readFileSync(join(contentFolder, folder, name), 'utf8'))
  let files: { cards: Record<string, Card>; words: Record<string, Texts> } | undefined
  return (word, language) => {
    files ??= { cards: read('config.json').all.data, words: read('words.json') }
    const { cards, words } = files
    const parts = plain(word).split(/\s+/).filter(Boolean)
    if (!parts.length) return []
    const found = Object.entries(cards).map(([file, { name, aspectRatio = 1 }]) => {
      // Many know some English words for such pictures.
      const known = [language, 'en'].flatMap((one) => [inLanguage(name, one), inLanguage(words[file] ?? {}, one)])
      const texts = known.flatMap((text) => plain(text).split(/[\s,]+/))
      const fits = parts.map((part) => fitOf(part, texts))
      const sticker = { path: folder + file, label: inLanguage(name, language) || inLanguage(name, 'en') }
      return { sticker: { ...sticker, ratio: aspectRatio }, fit: fits.includes(0) ? 0 : Math.min(...fits) }
    })
    return found
      .filter(({ fit }) => fit > 0)
      .sort((one, other) => other.fit - one.fit)
      .map(({ sticker }) => sticker)
  }
}

/** What the app asks for. `module` names another search to put in the place of the own one. */
export function stickerFunctions(contentFolder: string, module: string | null) {
  let search: Promise<SearchStickers> | undefined
  const open = async (): Promise<SearchStickers> =>
    module ? (await import(pathToFileURL(resolve(module)).href)).searchStickers : ownStickers(contentFolder)
  return {
    async sticker_search(_caller: unknown, { word, language }: Readonly<Record<string, unknown>>) {
      search ??= open()
      const stickers = await (await search)(textOf(word).slice(0, longestWord), textOf(language))
      return { stickers: stickers.slice(0, most) }
    },
  }
}
