/** How wishes in another language are read. */
export interface Language {
  /** The painter's English words, each with its words in this language; hyphens join what belongs together. */
  words: Record<string, string>
  /** Polite and small words: nobody asks for them. Those that English has, too, are left out. */
  small?: string
  /** What may follow a listed word (whole, and without accents), or stand before it. */
  endings?: RegExp
  beginnings?: RegExp
  /** Other words that only look like a listed one with an ending, or without its accents. */
  lookalikes?: string
  /** "Chat noir": colours stand behind their noun and have to change places with it. */
  coloursFollow?: boolean
  /** Words that differ by their accents alone. */
  accents?: boolean
}
