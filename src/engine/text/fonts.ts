import { emoji, emojiFont, hasEmoji } from '@/engine/text/emoji'
import { scriptOf, writerOf } from '@/engine/text/scripts'

const folder = 'packages/gui_editor/assets/text_overlay/fonts/'
export const fontPath = (family: string): string => `${folder}${family}.ttf`

/** What draws the letters that a chosen family lacks. */
const fallbackFonts: readonly (readonly [family: string, letters: RegExp])[] = [
  ['NotoSans-Regular', /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]/u],
  ['NotoSansArabic-Regular', /\p{Script=Arabic}/u],
  ['NotoSansDevanagari-Regular', /\p{Script=Devanagari}/u],
  ['NotoSansHebrew-Regular', /\p{Script=Hebrew}/u],
  ['NotoSansThai-Regular', /\p{Script=Thai}/u],
  ['MPLUS1p-Regular', /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u],
  // Only the characters that Japanese does not write.
  ['NotoSansSC-Regular', /^(?!.*[\p{Script=Hiragana}\p{Script=Katakana}]).*\p{Script=Han}/su],
  // And those that mainland China does not write, either.
  ['NotoSansTC-Regular', /^(?!.*[\p{Script=Hiragana}\p{Script=Katakana}]).*\p{Script=Han}/su],
  ['NotoSansKR-Regular', /\p{Script=Hangul}/u],
]

/**
 * All fonts that a text needs to be drawn in a family: that one, who writes for it in another script, and for both. The
 * writer comes first, or the spaces between its words would be as wide as the family's.
 */
function fontsFor(text: string, family: string | null): string[] {
  const script = scriptOf(text)
  const writer = script && family && writerOf(script, family)
  const others = fallbackFonts.flatMap(([name, letters]) => (letters.test(text) ? name : []))
  const pictures = emoji.test(text) && !hasEmoji() && emojiFont
  return [...new Set([writer, family, ...others, pictures].flatMap((name) => name || []))]
}

/**
 * For the style of an element or of a canvas. Only what the text needs: workers go on measuring with the fonts that were there
 * when they first met such a list.
 */
export const fontFamilies = (text: string, family: string | null): string =>
  [...fontsFor(text, family).map((name) => `"${name}"`), 'sans-serif'].join(', ')

/** The fonts of a page or of a worker, each of them loaded once. While one fails, its texts stand in the others. */
export class Fonts {
  readonly #loads = new Map<string, Promise<void>>()

  constructor(
    readonly set: FontFaceSet,
    readonly read: (path: string) => Promise<BufferSource>,
    readonly failed: (family: string, error: unknown) => void,
  ) {}

  load(family: string): Promise<void> {
    const known = this.#loads.get(family)
    if (known) return known
    const load = this.#load(family).catch((error) => {
      // What was out of reach may be there later.
      this.#loads.delete(family)
      this.failed(family, error)
    })
    this.#loads.set(family, load)
    return load
  }

  /** Everything that a text needs to be drawn in a family. */
  async loadFor(text: string, family: string | null): Promise<void> {
    await Promise.all(fontsFor(text, family).map((name) => this.load(name)))
  }

  async #load(family: string): Promise<void> {
    this.set.add(await new FontFace(family, await this.read(fontPath(family))).load())
  }
}
