/** Scripts that most families of the text tools have no letters for. */
export type Script =
  'cyrillic' | 'greek' | 'arabic' | 'hebrew' | 'devanagari' | 'thai' | 'korean' | 'japanese' | 'chinese' | 'traditional'

/** A few letters of each, to show how a font writes it. */
export const sampleOf: Readonly<Record<Script, string>> = {
  cyrillic: 'Жж',
  greek: 'Ωω',
  arabic: 'أب',
  hebrew: 'אב',
  devanagari: 'अब',
  thai: 'กข',
  korean: '가나',
  japanese: 'あア',
  chinese: '文字',
  traditional: '漢字',
}

const letters: readonly (readonly [Script, RegExp])[] = [
  ['arabic', /\p{Script=Arabic}/u],
  ['hebrew', /\p{Script=Hebrew}/u],
  ['devanagari', /\p{Script=Devanagari}/u],
  ['thai', /\p{Script=Thai}/u],
  ['cyrillic', /\p{Script=Cyrillic}/u],
  ['greek', /\p{Script=Greek}/u],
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
  /** The letters of a word hang together, so that nobody can read it in capitals. */
  readonly joins?: boolean
}

const manners: readonly Manner[] = [
  {
    families: ['Anton', 'Bangers', 'BebasNeue', 'Shrikhand'],
    fonts: {
      ...{ cyrillic: 'RussoOne', greek: 'SofiaSansExtraCondensed', arabic: 'Lalezar', hebrew: 'Rubik' },
      ...{ devanagari: 'Modak', thai: 'Kanit' },
      ...{ korean: 'BlackHanSans', japanese: 'DelaGothicOne', chinese: 'ZCOOLQingKeHuangYou' },
    },
  },
  {
    families: ['DancingScript', 'GreatVibes', 'Lobster', 'Pacifico', 'Satisfy'],
    joins: true,
    fonts: {
      ...{ cyrillic: 'MarckScript', greek: 'Mynerve', arabic: 'Lemonada', hebrew: 'GveretLevin' },
      ...{ devanagari: 'Amita', thai: 'Charm' },
      ...{ korean: 'NanumBrushScript', japanese: 'Yomogi', chinese: 'MaShanZheng', traditional: 'LXGWWenKaiTC' },
    },
  },
  {
    families: ['AmaticSC', 'Caveat', 'PermanentMarker'],
    fonts: {
      ...{ cyrillic: 'Caveat', greek: 'Mansalva', arabic: 'Lemonada', hebrew: 'AmaticSC' },
      ...{ devanagari: 'Kalam', thai: 'Mali' },
      ...{ korean: 'NanumBrushScript', japanese: 'Yomogi', chinese: 'MaShanZheng', traditional: 'LXGWWenKaiTC' },
    },
  },
  {
    families: ['AbrilFatface', 'Cinzel', 'PlayfairDisplay', 'SpecialElite'],
    fonts: {
      ...{ cyrillic: 'PlayfairDisplay', greek: 'GFSDidot', arabic: 'Amiri', hebrew: 'FrankRuhlLibre' },
      ...{ devanagari: 'RozhaOne', thai: 'Trirong' },
      ...{ korean: 'NanumMyeongjo', japanese: 'ShipporiMincho', chinese: 'ZCOOLXiaoWei', traditional: 'LXGWWenKaiTC' },
    },
  },
  {
    families: ['Baloo2', 'Comfortaa', 'Fredoka', 'Righteous'],
    fonts: {
      ...{ cyrillic: 'Comfortaa', greek: 'Comfortaa', arabic: 'BalooBhaijaan2', hebrew: 'Fredoka' },
      ...{ devanagari: 'Baloo2', thai: 'Mitr' },
      ...{ korean: 'Jua', japanese: 'MochiyPopOne', chinese: 'ZCOOLKuaiLe' },
    },
  },
  {
    families: ['Monoton', 'PressStart2P'],
    fonts: {
      ...{ cyrillic: 'PressStart2P', greek: 'PressStart2P', arabic: 'Lalezar', hebrew: 'Handjet' },
      ...{ devanagari: 'Khand', thai: 'ChakraPetch' },
      ...{ korean: 'Gugi', japanese: 'DotGothic16', chinese: 'ZCOOLQingKeHuangYou' },
    },
  },
]

const mannerOf = (family: string) => manners.find(({ families }) => families.includes(family))

export const isJoined = (family: string): boolean => mannerOf(family)?.joins === true

const withCyrillic = new Set(['AmaticSC', 'Caveat', 'Comfortaa', 'GreatVibes', 'Lobster', 'Oswald', 'Pacifico'])

/** The font that writes a script in the manner of a family; null where the plain one does. */
export function writerOf(script: Script, family: string): string | null {
  if (script === 'cyrillic' && withCyrillic.has(family)) return family
  return mannerOf(family)?.fonts[script] ?? null
}
