/** How people type on a phone, and what they mean by it. */
const shortcuts: readonly (readonly [RegExp, string])[] = [
  [/\bw\/o\b/gi, 'without'],
  [/\bw(?:\/ ?| )(?=(?:an?|the|my|his|her|our|some)\b)/gi, 'with '],
  [/\b(can|could|would|will) u\b/gi, '$1 you'],
  [/\bpl[sz]+\b/gi, 'please'],
  [/\blil\b/gi, 'little'],
  [/\b(wan|gon)na\b/gi, 'want to'],
  [/\bnite\b/gi, 'night'],
  [/\bb-?day\b/gi, 'birthday'],
  [/\bpics?\b/gi, 'picture'],
  [/\bppl\b/gi, 'people'],
  [/\bbg\b/gi, 'background'],
  [/\bicecream/gi, 'ice cream'],
  [/\btake of (?=(?:the|my|his|her|our|their|this|that)\b)/gi, 'take off '],
]

/** The same sentence without shortcuts. */
export const spelledOut = (text: string): string =>
  shortcuts.reduce((whole, [shortcut, meant]) => whole.replace(shortcut, meant), text)
