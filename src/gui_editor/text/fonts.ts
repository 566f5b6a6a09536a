import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'

const folder = 'packages/gui_editor/assets/text_overlay/fonts/'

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
  ['NotoSansKR-Regular', /\p{Script=Hangul}/u],
]

const loads = new Map<string, Promise<void>>()

/** Loads a family of the text tools once. Where it fails, its texts stand in the fallback fonts. */
export function loadOnceByKey(family: string): Promise<void> {
  const known = loads.get(family)
  if (known) return known
  const load = loadTextOverlayFont(family)
  loads.set(family, load)
  return load
}

async function loadTextOverlayFont(family: string): Promise<void> {
  try {
    const bytes = await platform().files.read(`${folder}${family}.ttf`)
    document.fonts.add(await new FontFace(family, bytes as Uint8Array<ArrayBuffer>).load())
  } catch (error) {
    logError(`Error loading text overlay font: ${family}`, error)
  }
}

/** Everything that a text needs to be drawn in a family. */
export async function loadFontsFor(text: string, family: string | null): Promise<void> {
  const needed = fallbackFonts.filter(([, letters]) => letters.test(text)).map(([name]) => name)
  await Promise.all([...(family ? [family] : []), ...needed].map(loadOnceByKey))
}

/** For the style of an element or of a canvas. */
export const fontFamilies = (family: string | null): string =>
  [...(family ? [family] : []), ...fallbackFonts.map(([name]) => name)]
    .map((name) => `"${name}"`)
    .concat('sans-serif')
    .join(', ')
