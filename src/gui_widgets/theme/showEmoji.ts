import { emojiFont, hasEmoji } from '@/engine/text/emoji'
import { fontPath } from '@/engine/text/fonts'
import { fontFamily } from '@/gui_widgets/theme/textStyles'

/** Gives the app's font emoji on devices that have none. They are fetched once somebody writes one. */
export function showEmoji(): void {
  if (hasEmoji()) return
  const unicodeRange = 'U+200D, U+2600-27BF, U+2B00-2BFF, U+FE0F, U+1F000-1FAFF'
  // The weights of the font's other parts, or this one would stand for all of it.
  const part = { unicodeRange, weight: '100 900' }
  document.fonts.add(new FontFace(fontFamily, `url(/${fontPath(emojiFont)})`, part))
}
