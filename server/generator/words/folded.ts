const sameLetters: Record<string, string> = {
  ß: 'ss',
  ı: 'i',
  œ: 'oe',
  æ: 'ae',
  ø: 'o',
  ł: 'l',
  '\u0649': '\u064a',
  '\u0629': '\u0647',
  '\u0901': '\u0902',
}

/** Small letters without accents, and one form for letters that are written in several ways. */
export const folded = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f\u064b-\u0655\u093c\u200c\u200d]/g, '')
    .normalize('NFC')
    .replace(/[ßıœæøł\u0649\u0629\u0901]/g, (letter) => sameLetters[letter]!)
