// "Write happy birthday mum on it": words in large letters over a photo, where they hide no face.

import { studied } from '@server/generator/faces/study'
import { lettering } from '@server/generator/illustrated/card'
import { over } from '@server/generator/pixels/blend'
import { openPicture, type Picture } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import sharp from 'sharp'
import { clamp } from '@/platform/numbers'

/**
 * The words hold at least one letter or digit, and at most 80 characters.
 */
export interface Caption {
  words: string
  isAbove: boolean
  /** What else was asked for. */
  rest: string
}

const kinds =
  'text|words?|caption|title|message|wort|schriftzug|texto|frase|palabras?|texte|mots?|testo|scritta|frase|tekst|napis|текст|надпись|напис|texten|teksten'
const writing = [
  'write',
  'schreibe?n?',
  'écri(?:s|re|vez)',
  'escrib[ea]r?',
  'escrev[ea]r?',
  'scriv[ia]',
  'schrijf',
  'napisz',
  'напиши(?:те)?',
  'skriv',
].join('|')
/**
 * These verbs ask for many other things too, so they count only before a word for text or an
 * opening quotation mark. The verbs of writing need neither.
 */
const adding =
  'add|put|insert|füge|setz|pon|añade|agrega|ajoute|mets|aggiungi|metti|adicione|coloque|zet|dodaj|добавь|додай|lägg till|tilføj'
/**
 * Three groups come out: the quoted words, what follows them, or else all that follows without
 * quotation marks. A lookbehind for letters stands in for a word boundary, which knows only
 * unaccented Latin ones.
 */
const asking = new RegExp(
  `(?<!\\p{L})(?:(?:${writing})(?:\\s+(?:me|mir|bitte|mal|please))*(?:\\s+(?:(?:the|den|das|el|la|le|les|il|o|a|de)\\s+)?(?:${kinds}))?|(?:${adding})(?:\\s+(?:(?:the|a|den|das|el|la|le|les|il|o|de)\\s+)?(?:${kinds})|(?=\\s+["“„«])))(?:\\s+(?:that says|saying))?[:\\s]+(?:["'“”„«»‘]+([^"“”„«»]+?)["'“”«»’]+(.*)|(.+))`,
  'isu',
)
/** Where they are to stand, behind the words. */
const place = new RegExp(
  [
    String.raw`\s+(?:on|onto|in|at|to|over|under|below|above|across|auf|unter|über|sur|en|sobre|na|no|su|sulla|sull['’]|op|på|на)\s+(?:[\p{L}'’]+\s+){0,3}?`,
    String.raw`(?:it|this|top|bottom|middle|photo|picture|image|letters|foto|bild|imagen|imagem|immagine|фото|картинке|zdjęciu|bildet|billedet|bilden)(?!\p{L}).*$`,
    String.raw`|\s+(?:drauf|darauf|drunter|darunter|drüber|dazu|hinzu|rein|oben|unten|dessus|encima|arriba|abajo|erop|below|above|underneath|en haut|en bas|in alto|in basso|сверху|снизу)(?!\p{L}).*$`,
  ].join(''),
  'iu',
)
/**
 * Has no capturing group, so a split returns only the parts between. The verb is merely looked
 * ahead at and stays with its own wish.
 */
const nextWish =
  /(?:,|\s)\s*(?:and|then|und|y|et|e|и)\s+(?=(?:make|turn|change|remove|blur|add|give|mach|haz|fais|fai|faça|сделай)\p{L}*\s)/iu
const above =
  /(?<!\p{L})(?:top|above|over|oben|über|drüber|arriba|haut|alto|cima|bovenaan|överst|øverst|сверху)(?!\p{L})/iu
/** Known to whoever asks, but not to us. */
const untold = /^(?:my|our|his|her|their|meinen?|mi|mon|il mio|meu) (?:name|text|nombre|nom|nome)$/i

/** The words that are to be read on a photo, if somebody wants any. */
export function captionIn(prompt: string): Caption | undefined {
  // "Add the text SALE 50% at the top and make the car blue" leaves "SALE 50% at the top" here,
  // then the words "SALE 50%", the place " at the top", and "make the car blue" as the rest.
  const found = asking.exec(prompt)
  if (!found) return undefined
  const [, quoted, behind = '', rest = ''] = found
  // "And make the car blue" is a wish of its own.
  const [open = '', ...others] = (quoted ? behind : rest).split(nextWish)
  // Quoted words are taken as they stand; only unquoted ones lose a place and a "please" at their
  // end.
  const words = (quoted ?? open.replace(place, '').replace(/[\s,.;]*\b(?:please|bitte|por favor)\b\W*$/iu, '')).trim()
  if (!/[\p{L}\p{N}]/u.test(words) || words.length > 80 || untold.test(words)) return undefined
  // Only what stands behind the words is searched for a place, so a caption such as "Over the
  // moon" does not move itself to the top.
  const where = quoted ? open : open.slice(words.length)
  return {
    words: words.charAt(0).toUpperCase() + words.slice(1),
    isAbove: above.test(where),
    rest: [prompt.slice(0, found.index), ...others].join(' '),
  }
}

export async function captioned(picture: Picture, { words, isAbove }: Caption): Promise<Picture> {
  const { width, height } = picture
  const { faces } = await studied(picture)
  const side = Math.min(width, height)
  // At most 88% of the width and 17% of the shorter side: 264 by 34 in a photo of 300 by 200.
  const written = await lettering(words, { width: width * 0.88, height: side * 0.17 }, '#ffffff')
  const size = (await sharp(written).metadata()) as { width: number; height: number }
  const rim = side * 0.05
  // Faces that share rows with the letters, reckoned as 0.7 of their size up and down. Where they
  // are from left to right does not matter.
  const hidden = (top: number) =>
    faces.filter(({ centre, size: face }) => centre.y + face * 0.7 > top && centre.y - face * 0.7 < top + size.height)
  const [low, high] = [height - rim - size.height, rim]
  const [first, other] = isAbove ? [high, low] : [low, high]
  // The other edge is taken only if it hides fewer faces; with as many, the wish decides.
  const top = hidden(first).length > hidden(other).length ? other : first
  // A transparent sheet as large as the photo, so that the letters and their shade need no offset
  // later.
  const sheet = await sharp({ create: { width, height, channels: 4, background: '#ffffff00' } })
    .composite([{ input: written, left: Math.round((width - size.width) / 2), top: Math.round(top) }])
    .png()
    .toBuffer()
  const letters = await openPicture(sheet)
  const none = new Float32Array(width * height)
  // White letters are read before a bright sky, too.
  const shade = blurred(letters.alpha!, width, height, side / 90).map((value) => clamp(value * 1.3) * 0.62)
  const shaded = over(picture, { ...letters, red: none, green: none, blue: none, alpha: shade })
  return over(shaded, letters)
}
