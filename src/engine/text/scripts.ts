/** Scripts that most families of the text tools have no letters for. */
export type Script = 'cyrillic' | 'arabic' | 'devanagari' | 'korean' | 'japanese' | 'chinese' | 'traditional'

/** A few letters of each, to show how a font writes it. */
export const sampleOf: Readonly<Record<Script, string>> = {
  cyrillic: 'Жж',
  arabic: 'أب',
  devanagari: 'अब',
  korean: '가나',
  japanese: 'あア',
  chinese: '文字',
  traditional: '漢字',
}

const letters: readonly (readonly [Script, RegExp])[] = [
  ['arabic', /\p{Script=Arabic}/u],
  ['devanagari', /\p{Script=Devanagari}/u],
  ['cyrillic', /\p{Script=Cyrillic}/u],
  ['korean', /\p{Script=Hangul}/u],
  ['japanese', /[\p{Script=Hiragana}\p{Script=Katakana}]/u],
]

/** What the person reads; a worker that draws texts is named after it. */
export const readingLanguage = (): string => globalThis.document?.documentElement.lang ?? globalThis.self?.name ?? ''

/**
 * The script that a text is written in; null for Latin and for scripts that have one font only. Signs that Chinese and
 * Japanese share belong to who reads them.
 */
export function scriptOf(text: string, language = readingLanguage()): Script | null {
  const found = letters.find(([, own]) => own.test(text))
  if (found) return found[0]
  const signs = text.match(/\p{Script=Han}/gu)
  if (!signs) return null
  if (language === 'ja') return 'japanese'
  return signs.every((sign) => simplified().has(sign)) ? 'chinese' : 'traditional'
}

let known: ReadonlySet<string> | null = null

/** The signs of everyday Chinese, as its oldest encoding lists them: what the fonts for it write. */
function simplified(): ReadonlySet<string> {
  if (known) return known
  const bytes = Array.from({ length: 40 * 94 }, (_, at) => [0xb0 + Math.floor(at / 94), 0xa1 + (at % 94)])
  known = new Set(new TextDecoder('gb2312').decode(Uint8Array.from(bytes.flat())))
  return known
}

/** Families of one manner, and who writes so in other scripts. */
interface Manner {
  readonly families: readonly string[]
  readonly fonts: Readonly<Partial<Record<Script, string>>>
}

const manners: readonly Manner[] = [
  {
    families: ['Anton', 'Bangers', 'BebasNeue', 'Shrikhand'],
    fonts: {
      ...{ cyrillic: 'RussoOne', arabic: 'Lalezar', devanagari: 'Modak' },
      ...{ korean: 'BlackHanSans', japanese: 'DelaGothicOne', chinese: 'ZCOOLQingKeHuangYou' },
    },
  },
  {
    families: ['DancingScript', 'GreatVibes', 'Lobster', 'Pacifico', 'Satisfy'],
    fonts: {
      ...{ cyrillic: 'MarckScript', arabic: 'ArefRuqaa', devanagari: 'Amita', korean: 'NanumBrushScript' },
      ...{ japanese: 'Yomogi', chinese: 'MaShanZheng', traditional: 'LXGWWenKaiTC' },
    },
  },
  {
    families: ['AmaticSC', 'Caveat', 'PermanentMarker'],
    fonts: {
      ...{ cyrillic: 'Caveat', arabic: 'Lemonada', devanagari: 'Kalam', korean: 'NanumBrushScript' },
      ...{ japanese: 'Yomogi', chinese: 'MaShanZheng', traditional: 'LXGWWenKaiTC' },
    },
  },
  {
    families: ['AbrilFatface', 'Cinzel', 'PlayfairDisplay', 'SpecialElite'],
    fonts: {
      ...{ cyrillic: 'PlayfairDisplay', arabic: 'Amiri', devanagari: 'RozhaOne', korean: 'NanumMyeongjo' },
      ...{ japanese: 'ShipporiMincho', chinese: 'ZCOOLXiaoWei', traditional: 'LXGWWenKaiTC' },
    },
  },
  {
    families: ['Baloo2', 'Comfortaa', 'Fredoka'],
    fonts: {
      ...{ cyrillic: 'Comfortaa', arabic: 'BalooBhaijaan2', devanagari: 'Baloo2' },
      ...{ korean: 'Jua', japanese: 'MochiyPopOne', chinese: 'ZCOOLKuaiLe' },
    },
  },
  {
    families: ['Monoton', 'PressStart2P', 'Righteous'],
    fonts: {
      ...{ cyrillic: 'PressStart2P', arabic: 'ReemKufi', devanagari: 'Khand' },
      ...{ korean: 'Gugi', japanese: 'DotGothic16', chinese: 'ZCOOLQingKeHuangYou' },
    },
  },
]

const withCyrillic = new Set(['AmaticSC', 'Caveat', 'Comfortaa', 'GreatVibes', 'Lobster', 'Oswald', 'Pacifico'])

/** The font that writes a script in the manner of a family; null where the plain one does. */
export function writerOf(script: Script, family: string): string | null {
  if (script === 'cyrillic' && withCyrillic.has(family)) return family
  return manners.find(({ families }) => families.includes(family))?.fonts[script] ?? null
}
