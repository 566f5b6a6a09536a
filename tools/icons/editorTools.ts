/*
 * Builds a table from tool name to glyph, each made of SVG path data around the point 12, 12 and
 * computed once when the module loads. Shapes from the helpers and handwritten paths are joined as
 * text, so each added piece begins with its own move. Nothing ties neighbouring pieces together:
 * the arc of rotate starts at -108 degrees on a circle of radius 8, which is about 9.5, 4.4, and
 * its tip is set there by hand. The details table takes entries such as hair, muscle and rotate
 * from here, so this module must not import that one.
 */
import { arc, arrow, circle, type Glyph, head, hills, lines, rect, sparkle } from './glyph'
import { kitIcons } from './kit'

/**
 * Takes any string, so a misspelt name compiles and yields undefined when the module loads. What
 * follows depends on the use: retake reads body from the result and would throw, while
 * duplicateItem spreads it and would quietly end up with nothing but its plus. The glyph is handed
 * out itself and not as a copy, so light and the kit's sun are one object and must not be changed
 * in place. duplicateItem makes a new object by its spread, and there the plus replaces any detail
 * of the copied glyph. The function has to stand above the table, which calls it while being
 * built.
 */
const kit = (name: string): Glyph => kitIcons[name]!
/**
 * Covers 3.5 to 20.5 across and 4 to 20 down. Several details repeat these edges as plain numbers:
 * collageLayout draws its upright line from 4 to 20 and its level one from 11 to 20.5, so that
 * both meet the border, and the inner box of collageMargin, at 7.5, 8 and 9 by 8 in size, keeps a
 * distance of 4 on all four sides. Another size or position here means adjusting those entries,
 * and those of stretch, by hand. The details table has a frame of its own with the same numbers,
 * which doesn't follow this one.
 */
const frame = rect(3.5, 4, 17, 16, 3.5)
/**
 * The outline behind faceBlur, 5.2 to 18.8 wide and 3.5 to 20.5 high. It is somewhat wider than
 * the face in the details table, so the two can't be swapped without checking what is drawn on
 * them. The squares of faceBlur have a side of 2.3 and are set in steps of 2.3: the one at 8.4,
 * 7.4 ends at 10.7, 9.7, just where the next begins. They touch at their corners and form a
 * chequered pattern, so side and step have to change together.
 */
const face = 'M12 3.5c-4 0-6.8 3-6.8 7 0 5.2 3.2 10 6.8 10s6.8-4.8 6.8-10c0-4-2.8-7-6.8-7z'
/**
 * Four strokes for the corners of a square from 3.5 to 20.5, each side open between 8 and 16. They
 * are open paths and therefore go into line, while the thing they surround goes into body. In
 * collageBorder that is a box from 7.2 to 16.8, which stays 3.7 away from the corners' outer
 * edges. bgdImage2 puts a person there, with the shoulders ending at 17.4. A larger body would
 * come close to the strokes or cross them.
 */
const corners =
  'M3.5 8V6.5a3 3 0 0 1 3-3H8M16 3.5h1.5a3 3 0 0 1 3 3V8M20.5 16v1.5a3 3 0 0 1-3 3H16M8 20.5H6.5a3 3 0 0 1-3-3V16'
/**
 * Starts at the tip, 13.3, 20.4, and runs up to the right at 45 degrees. The blunt end is an arc
 * between two points 2.3 apart in both directions, about 3.25 in a straight line. That is slightly
 * more than twice the radius of 1.6, so SVG enlarges the radius until it fits and the end becomes
 * a half circle. In editText the foot of the letter stops at its stem, at 10.5, and doesn't go on
 * to the right, which leaves this corner to the pencil.
 */
const pencil = 'M13.3 20.4l.6-2.9 5-5a1.6 1.6 0 0 1 2.3 2.3l-5 5z'
/**
 * Two crossing strokes with the middle at 18, 16 and arms 3 long. addAudio and addText append it
 * to their line, and it can follow any path there because both strokes begin with an absolute
 * move; a relative one would start wherever the text before it ended. The lower right has to stay
 * free from x 15 on: the foot of the letter in addText ends at 12.2. addEffect, addSticker and
 * duplicateItem draw a plus of their own in other places.
 */
const smallPlus = 'M18 13v6M15 16h6'
/** A picture whose upper right corner is left open for a sparkle. */
const openFrame = 'M12.5 4H7a3.5 3.5 0 0 0-3.5 3.5V17A3.5 3.5 0 0 0 7 20.5h9.5A3.5 3.5 0 0 0 20 17v-5.5'
/**
 * Goes with outlines that are open at the upper right, as in aiEdit, aiEditFree and groupAiEdit.
 * Their top strokes stop at x 12.5 and their right sides reach no higher than 11.5, so a sparkle
 * that is larger or set further down and left would run into them. aiEditCommon has a whole
 * quarter of the picture free and uses a bigger one around 17, 7. The app icons define a sparkle
 * with the same numbers for themselves, so a change meant for both has to be made twice.
 */
const cornerSparkle = sparkle(18.2, 5.8, 3.6)

/** Tools and tool groups of both editors, package gui_editor. */
export const editorTools: Record<string, Glyph> = {
  addAudio: {
    body: circle(6.3, 17.3, 2.6),
    line: `M8.9 17.3V6.8a1.5 1.5 0 0 1 1.2-1.5l6.4-1.3v4.4L8.9 10${smallPlus}`,
  },
  addEffect: { body: sparkle(15.6, 8.4, 5.6), line: 'M4 20l7.6-7.6M6 4.5v3.6M4.2 6.3h3.6M19 16v3.6M17.2 17.8h3.6' },
  addSticker: {
    body: 'M13.5 20.5h-6a4 4 0 0 1-4-4v-9a4 4 0 0 1 4-4h9a4 4 0 0 1 4 4v6c0 .5-.2 1-.6 1.4l-5 5c-.4.4-.9.6-1.4.6z',
    detail: 'M13.9 20.2v-2.6a3.6 3.6 0 0 1 3.6-3.6h2.7M10.2 7.6v5.2M7.6 10.2h5.2',
  },
  addText: { line: `M4 7.6V5h12v2.6M10 5v14M7.8 19h4.4${smallPlus}` },
  aiEdit: {
    line: 'M12.5 6H6a3 3 0 0 0-3 3v7a3 3 0 0 0 3 3h11a3 3 0 0 0 3-3v-4',
    solid: cornerSparkle,
    body: 'M10 10v5l4-2.5z',
  },
  aiEditCommon: {
    body: `${rect(3.5, 3.5, 7, 7, 2)}${rect(3.5, 13.5, 7, 7, 2)}${rect(13.5, 13.5, 7, 7, 2)}`,
    solid: sparkle(17, 7, 3.9),
  },
  aiEditFree: {
    line: 'M12.5 4.5H7A3.5 3.5 0 0 0 3.5 8v7A3.5 3.5 0 0 0 7 18.5h1.5v2.6l4-2.6H17a3.5 3.5 0 0 0 3.5-3.5v-3M7.5 10.5H12M7.5 14h7',
    solid: cornerSparkle,
  },
  animations: { body: circle(14.8, 12, 5.8), line: 'M3.8 8.2h4.4M2.8 12h3.6M3.8 15.8h4.4' },
  audio: {
    body: `${circle(6.3, 17.5, 2.7)}${circle(16.6, 15.6, 2.7)}`,
    line: 'M9 17.5V7a1.6 1.6 0 0 1 1.3-1.6l7-1.4a1.6 1.6 0 0 1 2 1.6v10M9 10.3l10.3-2',
  },
  avatar: { body: circle(12, 12, 9), detail: `${circle(12, 9.8, 3)}M6.4 18.6a6.2 6.2 0 0 1 11.2 0` },
  beard: {
    line: 'M5.4 10.2a6.6 6.6 0 0 1 13.2 0',
    body: 'M5.4 10.4c1.6.2 2.3 1 2.9 2 .6 1 1.6 1.3 3.7 1.3s3.1-.3 3.7-1.3c.6-1 1.3-1.8 2.9-2 .2 6-2.7 10.1-6.6 10.1s-6.8-4.1-6.6-10.1z',
    detail: 'M10.4 16.6h3.2',
  },
  beautify: { body: sparkle(10, 12.5, 7.5), solid: `${sparkle(18.4, 5.6, 3)}${sparkle(18.4, 18.8, 2.4)}` },
  bgdImage: { body: frame, detail: `${circle(12, 10, 2.7)}M6.8 19.6c.5-2.7 2.6-4.3 5.2-4.3s4.7 1.6 5.2 4.3` },
  bgdImage2: { line: corners, body: `${circle(12, 9.2, 2.6)}M7.5 17.4c.4-2.4 2.2-3.9 4.5-3.9s4.1 1.5 4.5 3.9z` },
  body: {
    body: `${circle(12, 5, 2.2)}M9.2 9.4h5.6a1.6 1.6 0 0 1 1.6 1.9l-.8 3.9h-1.2l-.5 4.5a1 1 0 0 1-1 .9h-1.8a1 1 0 0 1-1-.9l-.5-4.5H8.4l-.8-3.9a1.6 1.6 0 0 1 1.6-1.9z`,
  },
  bokeh: { body: `${circle(9.2, 9.6, 6)}${circle(17.6, 16.6, 3.2)}`, solid: circle(9, 19.6, 0.6) },
  captions: { body: rect(3, 5.5, 18, 13, 3.2), detail: 'M6.8 11h3M13 11h4.2M6.8 14.6h5.6M15.6 14.6h1.6' },
  clothes: {
    body: 'M8.4 4L4 6.3a1.2 1.2 0 0 0-.5 1.6L5 10.7a1.2 1.2 0 0 0 1.6.5l.9-.4V18a2 2 0 0 0 2 2h5a2 2 0 0 0 2-2v-7.2l.9.4a1.2 1.2 0 0 0 1.6-.5l1.5-2.8a1.2 1.2 0 0 0-.5-1.6L15.6 4a3.7 3.7 0 0 1-7.2 0z',
  },
  collageBackgroundColor: { body: frame, detail: 'M12 7.5s3.4 3.3 3.4 5.6a3.4 3.4 0 0 1-6.8 0c0-2.3 3.4-5.6 3.4-5.6z' },
  collageBorder: { line: corners, body: rect(7.2, 7.2, 9.6, 9.6, 2.2) },
  collageLayout: { body: frame, detail: 'M11 4v16M11 12h9.5' },
  collageMargin: { body: frame, detail: rect(7.5, 8, 9, 8, 1.6) },
  collageRatio: kit('ratio'),
  colorize: {
    body: 'M12 3.5a8.5 8.5 0 1 0 0 17c1.4 0 2-1 1.6-2.1-.5-1.4.4-2.6 1.8-2.6h1.9a3.2 3.2 0 0 0 3.2-3.3C20.4 7.4 16.6 3.5 12 3.5z',
    mark: `${circle(8.2, 10, 1.15)}${circle(12, 7.6, 1.15)}${circle(16, 9.8, 1.15)}${circle(7.9, 14.3, 1.15)}`,
  },
  colors: {
    body: `${circle(12, 8.7, 5)}${circle(8.4, 15, 5)}${circle(15.6, 15, 5)}`,
    detail: `${arc(12, 8.7, 5, 16, 164)}${arc(8.4, 15, 5, -104, 44)}${arc(15.6, 15, 5, 136, 284)}`,
  },
  crop: { line: 'M7 3.5V14a3 3 0 0 0 3 3h10.5M3.5 7H14a3 3 0 0 1 3 3v10.5' },
  cropRoterate: {
    line: `M6.5 6.5v8a3 3 0 0 0 3 3h8M3.5 9.5h8a3 3 0 0 1 3 3v8M13.5 3.5a7 7 0 0 1 7 6.5${head(20.5, 10.2, 92, 2.6)}`,
  },
  danceMotion: {
    body: circle(13.4, 4.9, 2),
    line: 'M4.8 8l4.6 2.1 5.2-1 4.4-3M12.2 9.8l-.8 4.8 3.8 2.3-.8 4.1M11.4 14.6L7.6 20.6',
  },
  deleteItem: kit('clear'),
  deNoise: { line: 'M3.2 12h.6M7 7.6v8.8M10.4 4.8v14.4M13.8 9v6M17 11v2M20.2 12h.6' },
  duplicateItem: { ...kit('copy'), detail: 'M14.5 11.7v5.6M11.7 14.5h5.6' },
  easing: { line: 'M6.4 19c8 0 3.2-14 11.2-14', body: `${circle(4.6, 19, 1.8)}${circle(19.4, 5, 1.8)}` },
  editpaint: {
    body: 'M20 4a1.8 1.8 0 0 0-2.6.1l-7.3 8.1 2.8 2.8L20.1 6.6A1.8 1.8 0 0 0 20 4zM9.8 13a3.5 3.5 0 0 0-3.7 3.4c0 1.6-1.2 2.5-2.6 2.7 1.4 1.2 3.1 1.7 4.9 1.4a4.1 4.1 0 0 0 3.7-4.1z',
  },
  editText: { line: 'M4 7.6V5h13v2.6M10.5 5v14M8.3 19h2.2', body: pencil },
  editVideo: { body: `${circle(6.3, 6.8, 2.8)}${circle(6.3, 17.2, 2.8)}`, line: 'M8.6 8.4L20 17.6M8.6 15.6L20 6.4' },
  emotion: {
    body: circle(12, 12, 9),
    detail: 'M8 13.9a4.6 4.6 0 0 0 8 0',
    mark: `${circle(9, 9.6, 1.1)}${circle(15, 9.6, 1.1)}`,
  },
  enhance2: {
    body: rect(2.8, 5.5, 18.4, 13, 3.2),
    detail: 'M6.6 9.2v5.6M10.4 9.2v5.6M6.6 12h3.8M13.6 9.2v5.6h1.2a2.8 2.8 0 0 0 0-5.6z',
  },
  extractAudio: {
    line: 'M20.5 9V7a3 3 0 0 0-3-3h-11a3 3 0 0 0-3 3v9a3 3 0 0 0 3 3h2.6M16.9 18.4v-6.2l3.9 1.4',
    body: `${circle(14.6, 18.4, 2.3)}M9 9v5l4-2.5z`,
  },
  eye: { body: 'M2.8 12s3.4-6.3 9.2-6.3S21.2 12 21.2 12s-3.4 6.3-9.2 6.3S2.8 12 2.8 12z', detail: circle(12, 12, 2.9) },
  faceBlur: {
    body: face,
    mark: [
      [8.4, 7.4],
      [13, 7.4],
      [10.7, 9.7],
      [8.4, 12],
      [13, 12],
      [10.7, 14.3],
    ]
      .map(([x, y]) => rect(x!, y!, 2.3, 2.3, 0.3))
      .join(''),
  },
  facelight: {
    body: circle(13.8, 13.8, 6.7),
    detail: 'M11 15.6a3.6 3.6 0 0 0 5.6 0',
    mark: `${circle(11.6, 12.2, 0.95)}${circle(16, 12.2, 0.95)}`,
    line: 'M2.8 11.2H4M5.2 5.2L6.4 6.4M11.2 2.8V4',
  },
  faceMotion: {
    body: circle(9.8, 12, 6.6),
    detail: 'M7 13.8a3.6 3.6 0 0 0 5.6 0',
    mark: `${circle(7.6, 10.4, 0.95)}${circle(12, 10.4, 0.95)}`,
    line: `${arc(9.8, 12, 9.4, -32, 32)}${arc(9.8, 12, 12, -22, 22)}`,
  },
  faceSwap: {
    body: `${circle(7.6, 7.6, 4.3)}${circle(16.4, 16.4, 4.3)}`,
    line: `M14.5 4h2.3A2.7 2.7 0 0 1 19.5 6.7V9${head(19.5, 9.4, 90, 2.5)}M9.5 20H7.2a2.7 2.7 0 0 1-2.7-2.7V15${head(4.5, 14.6, -90, 2.5)}`,
  },
  fade: { body: 'M4 17.2L18.7 6.4a1.1 1.1 0 0 1 1.8.9v9.2a2 2 0 0 1-2 2H4.4a.7.7 0 0 1-.4-1.3z' },
  filters: {
    body: `${circle(9, 12, 5.9)}${circle(15, 12, 5.9)}`,
    detail: `${arc(9, 12, 5.9, -59, 59)}${arc(15, 12, 5.9, 121, 239)}`,
  },
  floating: {
    body: 'M12 3.2a6 6 0 0 0-6 6c0 3.6 2.9 6.6 6 6.6s6-3 6-6.6a6 6 0 0 0-6-6z',
    detail: 'M9.2 8.6a3 3 0 0 1 2.2-2.3',
    line: 'M12 16c0 2.4-1.8 2-1.8 4.8',
  },
  fpsIncrease: {
    body: rect(3.3, 9.6, 11, 11, 3),
    mark: 'M7.4 12.6v5l4.2-2.5z',
    line: 'M7.8 6.4h6.4a3.2 3.2 0 0 1 3.2 3.2V16M12.2 3.3h5.2a3.2 3.2 0 0 1 3.2 3.2v5.2',
  },
  glasses: {
    body: `${circle(6.9, 14, 3.9)}${circle(17.1, 14, 3.9)}`,
    line: 'M10.6 13a2 2 0 0 1 2.8 0M3.2 12.6L5 7M20.8 12.6L19 7',
  },
  groupAdjust: {
    line: 'M4 6h9.6M19 6h1M4 12h1M10.4 12H20M4 18h7.6M17 18h3',
    body: `${circle(16.3, 6, 2.2)}${circle(7.7, 12, 2.2)}${circle(14.3, 18, 2.2)}`,
  },
  groupAiEdit: {
    line: `${openFrame}M3.8 16.4l3.6-3.3a2 2 0 0 1 2.8 0l2.6 2.5 1.1-1a2 2 0 0 1 2.7 0l3.2 3`,
    solid: cornerSparkle,
  },
  groupBeauty: {
    body: 'M10.5 6c-3.6 0-6.2 2.7-6.2 6.2 0 4.5 2.9 8.5 6.2 8.5s6.2-4 6.2-8.5C16.7 8.7 14.1 6 10.5 6z',
    detail: 'M8.2 16.2q2.3 1.6 4.6 0',
    mark: `${circle(8, 12.4, 0.95)}${circle(13, 12.4, 0.95)}`,
    solid: sparkle(18.8, 5.4, 3.2),
  },
  groupEdit: kit('editPhoto'),
  hair: {
    body: 'M12 3.4a7.6 7.6 0 0 0-7.6 7.6v7.4a1.6 1.6 0 0 0 1.6 1.6h2.5v-8c3.2-.3 5.4-1.6 6.6-3.7.3 1.2.4 2.4.4 3.7v8H18a1.6 1.6 0 0 0 1.6-1.6V11A7.6 7.6 0 0 0 12 3.4z',
    line: 'M8.6 13.2c.2 2.8 1.5 4.9 3.4 4.9s3.2-2.1 3.4-4.9',
  },
  imageOverlay: {
    body: rect(8, 8, 12.5, 12.5, 3),
    detail: hills(8.2, 14.2, 12.1, 4),
    mark: circle(16.8, 11.7, 1),
    line: 'M15.5 5.2a2.5 2.5 0 0 0-2.4-1.7H6.5a3 3 0 0 0-3 3v6.6a2.5 2.5 0 0 0 1.7 2.4',
  },
  inpaint: {
    body: 'M8.4 19.6l-4.2-4.2a2.2 2.2 0 0 1 0-3.1l8.1-8.1a2.2 2.2 0 0 1 3.1 0l4.8 4.8a2.2 2.2 0 0 1 0 3.1l-7.5 7.5z',
    detail: 'M8.4 8.2l7.8 7.8',
    line: 'M8.4 19.6h11.4',
  },
  inpaintOverlays: {
    line: 'M4 7.6V5h12v2.6M10 5v10.5M14.3 20.5h6.2',
    body: 'M14.3 20.5l-2.1-2.1a1.5 1.5 0 0 1 0-2.1l3.9-3.9a1.5 1.5 0 0 1 2.1 0l2.3 2.3a1.5 1.5 0 0 1 0 2.1l-3.7 3.7z',
  },
  keyframeDiamond: { solid: 'M12 6l6 6-6 6-6-6z' },
  light: kit('sun'),
  lips: {
    body: 'M2.8 12.3c2.5-1.5 4.2-4.8 6.5-4.8 1.3 0 1.8.9 2.7.9s1.4-.9 2.7-.9c2.3 0 4 3.3 6.5 4.8-2 2.9-5 5.2-9.2 5.2s-7.2-2.3-9.2-5.2z',
    detail: 'M6.4 12.3c2 .1 3.7.7 5.6.7s3.6-.6 5.6-.7',
  },
  makeup: {
    body: `M9.2 10.8V7a1.2 1.2 0 0 1 .6-1l3.2-2a1.2 1.2 0 0 1 1.8 1v5.8z${rect(7.7, 10.8, 8.6, 9.7, 2)}`,
    detail: 'M7.7 14.6h8.6',
  },
  mediaOverlay: {
    body: 'M11.1 4a2 2 0 0 1 1.8 0l7 3.6a.9.9 0 0 1 0 1.6l-7 3.6a2 2 0 0 1-1.8 0l-7-3.6a.9.9 0 0 1 0-1.6z',
    line: 'M3.8 12.6l7.3 3.7a2 2 0 0 0 1.8 0l7.3-3.7M3.8 16.6l7.3 3.7a2 2 0 0 0 1.8 0l7.3-3.7',
  },
  mover: {
    body: circle(15, 9, 5.6),
    line: `${arc(9, 15, 5.6, 20, 55)}${arc(9, 15, 5.6, 80, 115)}${arc(9, 15, 5.6, 140, 175)}${arc(9, 15, 5.6, 200, 235)}`,
  },
  muscle: {
    body: 'M6.2 4.2l2.6-.7a1.4 1.4 0 0 1 1.8 1.4l-.1 2a1.4 1.4 0 0 1-1.2 1.3l-1 .2c-.1 1.9.3 3.3 1.2 4.3 1-1.5 2.8-2.3 4.7-2 3.3.4 6 2.7 6.5 5.6.3 1.8-.7 3.1-2.5 3.5-4.9 1.2-10.6.7-13.6-1.3C2.7 15.8 2.9 9.6 4.9 5.4a2 2 0 0 1 1.3-1.2z',
    detail: 'M13.4 14.6a2.7 2.7 0 0 1 2.8-.6',
  },
  opacity: {
    body: 'M12 3.3s6.4 6.2 6.4 10.8a6.4 6.4 0 0 1-12.8 0C5.6 9.5 12 3.3 12 3.3z',
    detail: 'M9.2 17.2l6.4-6.4M12.6 18l4-4',
  },
  orientation: {
    body: rect(3.5, 9.8, 13, 10.4, 2.8),
    line: `M11.5 4.2h4.6a3.8 3.8 0 0 1 3.8 3.8v4.2${head(19.9, 12.6, 90, 2.7)}`,
  },
  outpaint: {
    body: rect(8.8, 8.8, 6.4, 6.4, 1.6),
    line: `M3.6 7.8V3.6h4.2M16.2 3.6h4.2v4.2M20.4 16.2v4.2h-4.2M7.8 20.4H3.6v-4.2${lines([3.8, 3.8], [6.2, 6.2])}${lines([20.2, 3.8], [17.8, 6.2])}${lines([20.2, 20.2], [17.8, 17.8])}${lines([3.8, 20.2], [6.2, 17.8])}`,
  },
  panHorizontal: { line: `${lines([3.5, 12], [20.5, 12])}${head(3.5, 12, 180, 3)}${head(20.5, 12, 0, 3)}` },
  panOmnidirectional: {
    line: `M3.2 12h17.6M12 3.2v17.6${head(3.2, 12, 180, 2.4)}${head(20.8, 12, 0, 2.4)}${head(12, 3.2, -90, 2.4)}${head(12, 20.8, 90, 2.4)}`,
  },
  replaceItem: {
    body: `${rect(3.5, 3.5, 8, 8, 2.2)}${rect(12.5, 12.5, 8, 8, 2.2)}`,
    line: `M14.8 5h1.7A2.5 2.5 0 0 1 19 7.5V9${head(19, 9.4, 90, 2.3)}M9.2 19H7.5A2.5 2.5 0 0 1 5 16.5V15${head(5, 14.6, -90, 2.3)}`,
  },
  restore: { body: frame, detail: 'M13.6 4l-2 4.4 3 3.2-2.6 4 1.4 4.4', mark: circle(7.6, 8.6, 1.3) },
  retake: { body: kit('camera').body!, detail: `${arc(12, 12.8, 3.7, 0, 270)}${head(12.4, 9.1, 8, 2)}` },
  retouch: {
    body: 'M4.8 13.1l8.3-8.3a4.3 4.3 0 0 1 6.1 6.1l-8.3 8.3a4.3 4.3 0 0 1-6.1-6.1z',
    mark: [
      [12, 12],
      [9.8, 12],
      [14.2, 12],
      [12, 9.8],
      [12, 14.2],
    ]
      .map(([x, y]) => circle(x!, y!, 0.85))
      .join(''),
  },
  rotate: { line: arc(12, 12, 8, -108, 200) + head(9.5, 4.4, 166, 3.4) },
  sculpt: {
    body: 'M12 4c-3 0-5 2.4-5 5.6 0 4.6 2.3 10.4 5 10.4s5-5.8 5-10.4C17 6.4 15 4 12 4z',
    mark: `${circle(10, 10.6, 0.95)}${circle(14, 10.6, 0.95)}`,
    line: 'M2.2 9.2l2.2 2.8-2.2 2.8M21.8 9.2L19.6 12l2.2 2.8',
  },
  sky: {
    body: 'M7.4 19.2a4 4 0 0 1-.6-8 5.4 5.4 0 0 1 10.2 1.2 3.4 3.4 0 0 1-.2 6.8z',
    line: `${arc(16, 8.2, 3.8, -140, 50)}M16 2v.4M21.2 4.6l-.3.3`,
  },
  speed: { line: `M5 18.2a8.8 8.8 0 1 1 14 0M12 13.6l3.6-4.4`, solid: circle(12, 13.6, 0.9) },
  splitVideo: {
    body: 'M8.6 5.5H6A2.8 2.8 0 0 0 3.2 8.3v7.4A2.8 2.8 0 0 0 6 18.5h2.6zM15.4 5.5H18a2.8 2.8 0 0 1 2.8 2.8v7.4a2.8 2.8 0 0 1-2.8 2.8h-2.6z',
    line: 'M12 3.2v17.6',
  },
  stretch: {
    body: frame,
    detail: 'M9 4.2q2.6 7.8 0 15.6M15 4.2q-2.6 7.8 0 15.6M3.8 9q8.2 2.4 16.4 0M3.8 15q8.2-2.4 16.4 0',
  },
  teethWhiten: {
    body: 'M7.6 3.8c1.7 0 2.8 1.1 4.4 1.1s2.7-1.1 4.4-1.1c2.6 0 4 2.1 3.7 5-.3 2.6-1.4 3.8-1.8 6.4-.3 2.3-.6 5.3-2.3 5.3-2 0-1.5-5.6-4-5.6s-2 5.6-4 5.6c-1.7 0-2-3-2.3-5.3-.4-2.6-1.5-3.8-1.8-6.4-.3-2.9 1.1-5 3.7-5z',
    detail: 'M7 8.4A1.8 1.8 0 0 1 8.6 7',
  },
  text: { line: 'M5 7.8V5h14v2.8M12 5v14M9.2 19h5.6' },
  tune: {
    line: 'M6 4v6.2M6 15.8V20M12 4v.8M12 10.4V20M18 4v8M18 17.6V20',
    body: `${circle(6, 13, 2.4)}${circle(12, 7.6, 2.4)}${circle(18, 14.8, 2.4)}`,
  },
  upload: { line: `${arrow(12, 15, 12, 3.5, 4.2)}M4 15.5v1.8a3 3 0 0 0 3 3h10a3 3 0 0 0 3-3v-1.8` },
  variations: {
    body: `${rect(3.5, 3.5, 7.4, 7.4, 2.2)}${rect(13.1, 3.5, 7.4, 7.4, 2.2)}${rect(3.5, 13.1, 7.4, 7.4, 2.2)}`,
    line: 'M16.8 13.6v6.4M13.6 16.8H20',
  },
  videoAspectRatio: { line: `${rect(2.8, 7.8, 18.4, 8.4, 2.4)}${rect(7.8, 2.8, 8.4, 18.4, 2.4)}` },
  videoEffect: { body: rect(3, 5, 18, 14, 3.2), mark: sparkle(12, 12, 4.6) },
  videoOverlay: { body: rect(3, 5, 18, 14, 3.2), detail: rect(11.2, 10.8, 7, 5.4, 1.4) },
  videoVolume: kit('mute'),
  voiceOver: { body: rect(9, 3.2, 6, 11, 3), line: 'M5.4 11.4a6.6 6.6 0 0 0 13.2 0M12 18v2.8' },
}
