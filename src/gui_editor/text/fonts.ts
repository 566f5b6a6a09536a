import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { scriptOf, writerOf } from '@/gui_editor/text/scripts'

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
  // And those that mainland China does not write, either.
  ['NotoSansTC-Regular', /^(?!.*[\p{Script=Hiragana}\p{Script=Katakana}]).*\p{Script=Han}/su],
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

/** The families that a text is written with, if its letters are not in the first of them. */
function familiesFor(text: string, family: string | null): string[] {
  const script = scriptOf(text)
  const writer = script && family && writerOf(script, family)
  return [family, writer].flatMap((name) => name || [])
}

/** Everything that a text needs to be drawn in a family. */
export async function loadFontsFor(text: string, family: string | null): Promise<void> {
  const needed = fallbackFonts.filter(([, letters]) => letters.test(text)).map(([name]) => name)
  await Promise.all([...familiesFor(text, family), ...needed].map(loadOnceByKey))
}

/** For the style of an element or of a canvas. */
export const fontFamilies = (text: string, family: string | null): string =>
  [...familiesFor(text, family), ...fallbackFonts.map(([name]) => name)]
    .map((name) => `"${name}"`)
    .concat('sans-serif')
    .join(', ')
