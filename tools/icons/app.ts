/*
 * Holds the glyphs that the icon script writes in ones and twos into folders of their own. The
 * script passes most of them by shorthand, so renaming an export renames its file too; oldCamera
 * gets its key there.
 */
import { circle, type Glyph, rect, sparkle } from './glyph'
import { kitIcons } from './kit'

/**
 * Fits aiChat and imgGenAppBar, whose lines leave the upper right corner open.
 */
const cornerSparkle = sparkle(18.2, 5.8, 3.6)

export const aiChat: Glyph = {
  line: 'M12.5 4.5H7.2A3.7 3.7 0 0 0 3.5 8.2v6.6a3.7 3.7 0 0 0 3.7 3.7h1.3v2.6l4.2-2.6h4.1a3.7 3.7 0 0 0 3.7-3.7v-2.6',
  solid: `${cornerSparkle}${circle(8.6, 11.6, 0.4)}${circle(12, 11.6, 0.4)}${circle(15.4, 11.6, 0.4)}`,
}
/**
 * The same object as in kitIcons, so a change there shows here as well.
 */
export const editorAppBar: Glyph = kitIcons.editPhoto!
export const headshotAppBar: Glyph = {
  line: 'M3.5 8V6.5a3 3 0 0 1 3-3H8M16 3.5h1.5a3 3 0 0 1 3 3V8M20.5 16v1.5a3 3 0 0 1-3 3H16M8 20.5H6.5a3 3 0 0 1-3-3V16',
  body: `${circle(12, 9.2, 2.8)}M7 17.6c.4-2.6 2.4-4.2 5-4.2s4.6 1.6 5 4.2z`,
}
export const imgGenAppBar: Glyph = {
  line: 'M12.5 4H7a3.5 3.5 0 0 0-3.5 3.5V17A3.5 3.5 0 0 0 7 20.5h9.5A3.5 3.5 0 0 0 20 17v-5.5M3.8 16.4l3.6-3.3a2 2 0 0 1 2.8 0l2.6 2.5 1.1-1a2 2 0 0 1 2.7 0l3.2 3',
  solid: cornerSparkle,
}
export const logoMakerAppBar: Glyph = {
  body: `${circle(8, 8, 4.5)}${rect(12.2, 12.2, 8.3, 8.3, 2)}`,
  line: 'M16.4 3.6l4.1 7.1h-5.2M3.6 20.4L8 15.9',
}
export const oldCamera: Glyph = {
  body: rect(2.8, 7, 18.4, 12.5, 3),
  detail: `${circle(12, 13.3, 3.4)}M6 10.4h1.6`,
  line: 'M8.5 6.8l.9-1.9a1.6 1.6 0 0 1 1.4-.9h2.4a1.6 1.6 0 0 1 1.4.9l.9 1.9M17.4 4.4h1.4',
}
