/*
 * Builds a table from icon name to glyph, whose strings are SVG path data laid out around the
 * point 12, 12. Small helpers return pieces of path that are joined as text, and those that take a
 * height let a shape slide aside so that a measure or arrow fits next to it. Everything is
 * computed once, when the module loads. Entries taken from kitIcons or editorTools are the same
 * objects, so an edit there changes the icon here too. The icon script turns each key into a file
 * name and writes editorTools into the same folder, where its glyph would win over one of the same
 * name here.
 */
import { editorTools } from './editorTools'
import { arc, arrow, circle, type Glyph, head, lines, polygon, rays, rect, sparkle } from './glyph'
import { kitIcons } from './kit'

/**
 * Reaches from 3.5 to 20.5 across and from 4 to 20 down, so its middle is 12, 12. The details of
 * replace, transparent and vignette are placed by hand inside these bounds and don't follow when
 * they change.
 */
const frame = rect(3.5, 4, 17, 16, 3.5)
/**
 * Four separate strokes that leave each side open between 8 and 16. The entry free puts a dash
 * from 11 to 13 into each gap, which stays in the middle only while the gaps do.
 */
const corners =
  'M3.5 8V6.5a3 3 0 0 1 3-3H8M16 3.5h1.5a3 3 0 0 1 3 3V8M20.5 16v1.5a3 3 0 0 1-3 3H16M8 20.5H6.5a3 3 0 0 1-3-3V16'

/** A measure between two points, with a tip at each end. */
const span = (x1: number, y1: number, x2: number, y2: number, size = 1.8) => {
  // In SVG y grows downwards, so 90 degrees points down and -90 up. The Scale icon goes from 5, 19
  // to 19, 5: atan2(-14, 14) gives -45, which is up and to the right. Two equal points give 0 and
  // not an error, but then both tips sit on one spot.
  const degrees = (Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI
  // The first tip is turned by 180 degrees so that both point outwards. For a level measure from 6
  // to 18 the angle is 0, so the tip at 6 gets 180 and the one at 18 gets 0. Swapping the two ends
  // gives the same picture, since the angle turns with them.
  return `${lines([x1, y1], [x2, y2])}${head(x1, y1, degrees + 180, size)}${head(x2, y2, degrees, size)}`
}
/**
 * The height comes first here and then the two ends from left to right: across(18, 6, 18) runs
 * from 6, 18 to 18, 18.
 */
const across = (y: number, from = 4, to = 20) => span(from, y, to, y)
/**
 * Here the first number is x and the other two are heights, the reverse of across. upright(12, 14,
 * 20.5) runs from 12, 14 down to 12, 20.5, with an angle of 90 at its lower tip and 270 at its
 * upper one.
 */
const upright = (x: number, from: number, to: number) => span(x, from, x, to)

/** Parts of the face, drawn so that a measure fits beside them. */
const faceOutline = 'M12 3.5c-3.7 0-6.2 2.8-6.2 6.6 0 4.9 2.8 10.4 6.2 10.4s6.2-5.5 6.2-10.4c0-3.8-2.5-6.6-6.2-6.6z'
/**
 * The dots lie 2.4 to either side of 12, the middle of faceOutline. Icons that need the forehead
 * or the cheeks free, such as wrinkle with its eyes at 12.4, draw their own pair, so moving these
 * doesn't move those.
 */
const eyes = `${circle(9.6, 10.4, 0.95)}${circle(14.4, 10.4, 0.95)}`
/**
 * The y is the height of both corners of the eye, which lie at x 3 and 21, and the lids are drawn
 * 5.2 above and below it. openEye(12) therefore fills 6.8 to 17.2, while openEye(15) starts at 9.8
 * and leaves the top free for a brow line or an arc. The curves are relative, so only the starting
 * point has to change.
 */
const openEye = (y: number) => `M3 ${y}s3.3-5.2 9-5.2 9 5.2 9 5.2-3.3 5.2-9 5.2-9-5.2-9-5.2z`
/**
 * Stays at x 12, the middle of openEye, and needs the same y as the eye around it, or it slips off
 * centre. irisVertical has a narrower eye around x 10 and so calls circle itself.
 */
const iris = (y: number, r = 2.3) => circle(12, y, r)
/**
 * The y is the height of the left end; the right end, at x 20.6, lies 2.2 higher. A small value
 * makes room below, as in eyebrowVerPos with the brow at 10 and the measure from 14 to 20.5, and a
 * large one makes room above.
 */
const brow = (y: number) => `M3.4 ${y}c3.2-4 10.4-5.6 17.2-2.2-6-.4-11.4.2-16.2 3.2-.9.5-1.6-.3-1-1z`
/**
 * Three open strokes: the left side, its mirror image around x 12, and the curve under the tip.
 * They aren't closed, so the nose icons use them as line and not as body. The nose has no height
 * to set, so each measure goes around it: noseHorSize has its own at 20.5, below the tip, and
 * noseVerSize has its own at x 20.5, to the right.
 */
const nose =
  'M10 3.5c0 4.2-.4 6.6-2.5 9.3-1 1.3-.2 3 1.4 3M14 3.5c0 4.2.4 6.6 2.5 9.3 1 1.3.2 3-1.4 3M9.8 16.3q2.2 1.7 4.4 0'
/**
 * The y is the height of the corners, at x 4 and 20. The upper lip rises 3.5 above it and the
 * lower one reaches 4 below. mouth(9.5) thus ends at 13.5 and leaves room for the arrow from 16.5
 * down to 21, and mouth(14.5) starts at 11, below the arrow that ends its run between 8 and 3.5.
 */
const mouth = (y: number) =>
  `M4 ${y}c2-1.2 3.5-3.5 5.4-3.5 1.1 0 1.7.7 2.6.7s1.5-.7 2.6-.7c1.9 0 3.4 2.3 5.4 3.5-1.7 2.3-4.4 4-8 4s-6.3-1.7-8-4z`
/**
 * The line between the lips, sagging by 0.5 at the middle. It takes the same y as the mouth it is
 * drawn on and ends at x 7.2 and 16.8, inside the corners.
 */
const lipLine = (y: number) => `M7.2 ${y}c1.8.1 3 .5 4.8.5s3-.4 4.8-.5`
/**
 * Lies between x 7.5 and 18.5, right of the middle, which keeps the left side free for the measure
 * of earSize and the arc of earRotate. That arc ends at 200 degrees on a circle of radius 10
 * around 12, 12, which is about 2.6, 8.6, the point where its tip is set. Changing the arc means
 * working out the tip again.
 */
const ear =
  'M7.5 9.3a5.5 5.5 0 0 1 11 0c0 3.4-2.7 4.4-3.2 6.9-.4 2.3-1.5 4.3-3.6 4.3a3.2 3.2 0 0 1-3.2-3.3c0-2.8-1-4.6-1-7.9z'
/**
 * An open stroke that belongs to ear and is placed to match it, so the two have to be moved
 * together.
 */
const earInside = 'M10.7 9.5a2.3 2.3 0 0 1 4.6 0c0 1.9-1.9 2.3-1.9 4.2'
/**
 * Read while this module loads, so editorTools has to be complete by then and must not import
 * anything from here. hairColor spreads this glyph into a new object, sets line to undefined to
 * take away the curve of the face, and adds a drop as mark. The spread leaves the icon in
 * editorTools as it was.
 */
const hair = editorTools.hair!
/**
 * The point x, y is the tip at the top, and s scales the shape, which is 6 wide and 8 high at 1.
 * drop(12, 12.5, 0.8) is 4.8 wide, has its widest place at 16.5 and ends at 18.9. Some numbers
 * have a minus sign written before them in the text, so s must be positive: a negative one would
 * give two signs in a row and break the path.
 */
const drop = (x: number, y: number, s = 1) =>
  `M${x} ${y}s${3 * s} ${2.9 * s} ${3 * s} ${5 * s}a${3 * s} ${3 * s} 0 0 1-${6 * s} 0c0-${2.1 * s} ${3 * s}-${5 * s} ${3 * s}-${5 * s}z`
/**
 * Shared by hairShine and highlight, whose outlines are left unclosed towards the upper right so
 * that the spark doesn't run into them.
 */
const smallSpark = sparkle(18.6, 5.4, 3.1)

/** A frame of the given proportions, as large as the grid allows. */
const ratioFrame = (width: number, height: number): Glyph => {
  // The longer side always becomes 17.5 and the shorter one follows, so only the proportion
  // counts: 16 to 9 and 32 to 18 give the same frame. For 5 to 4 the scale is 3.5 and the frame
  // measures 17.5 by 14. Both numbers must be above zero.
  const scale = 17.5 / Math.max(width, height)
  // Rounds to one decimal, which keeps the path text short. For 16 to 9 the height of 9.84375
  // becomes 9.8. The cast tells the compiler that there are exactly two values, which map doesn't
  // keep in its type.
  const [w, h] = [width * scale, height * scale].map((value) => Math.round(value * 10) / 10) as [number, number]
  // Centres the frame on 12, 12 in tenths: 120 is the middle and w * 5 is half the width. It uses
  // the rounded size, so position and size agree. For 5 to 4 the left edge is 120 - 87.5 = 32.5,
  // rounded to 33 and so 3.3, and the top is 5. Rounding can thus shift the middle by up to 0.05.
  // portrait and story spread the result and add a detail of their own.
  return { body: rect(Math.round(120 - w * 5) / 10, Math.round(120 - h * 5) / 10, w, h, 2.4) }
}

/** What the editor's tools offer: values, shapes, parts of face and body. Package gui_editor. */
export const editorDetails: Record<string, Glyph> = {
  acne: {
    body: faceOutline,
    mark: `${circle(9, 9, 0.9)}${circle(14.6, 11, 0.9)}${circle(10.4, 14.4, 0.9)}${circle(13.8, 7, 0.7)}`,
  },
  ankle: {
    body: 'M9 3.5h5.5v8.7c0 1 .5 1.9 1.4 2.4l3 1.8a3.4 3.4 0 0 1 1.6 2.9v1.2H9.5c-1.3 0-2-1-1.8-2.2z',
    detail: 'M8.3 12.5h6.3',
  },
  arm: editorTools.muscle!,
  backMenu: { line: 'M14.5 5.5L8 12l6.5 6.5' },
  backMenu2: { line: 'M17.5 6l-6 6 6 6M11.5 6l-6 6 6 6' },
  blur: {
    mark: [5, 9.7, 14.3, 19]
      .flatMap((x, column) =>
        [5, 9.7, 14.3, 19].map((y, row) => circle(x, y, Math.round(17 - 2 * Math.max(column, row) * 1.8) / 10)),
      )
      .join(''),
  },
  blush: {
    body: faceOutline,
    detail: 'M8 13.4l1.4-1.2M8.6 15l1.6-1.4M15.8 13.4l-1.4-1.2M15.4 15l-1.6-1.4',
    mark: `${circle(9.6, 9, 0.9)}${circle(14.4, 9, 0.9)}`,
  },
  bokehCircle: { body: circle(12, 12, 8) },
  bokehHeart: kitIcons.heart!,
  bokehHexagon: { body: polygon(12, 12, 8.8, 6) },
  bokehRectangle: { body: rect(4, 4, 16, 16, 2.5) },
  bokehTriangle: { body: polygon(12, 13.6, 9.2, 3) },
  boobs: {
    body: 'M8.5 3.5v2.8c0 1.8-1.2 3-2.7 4V19a1.5 1.5 0 0 0 1.5 1.5h9.4a1.5 1.5 0 0 0 1.5-1.5v-8.7c-1.5-1-2.7-2.2-2.7-4V3.5a4 4 0 0 1-7 0z',
    detail: 'M6.2 14.6q3 2.4 5.8-.2 2.8 2.6 5.8.2',
  },
  brightness: kitIcons.sun!,
  brush: editorTools.editpaint!,
  brushSize: { solid: `${circle(5, 12, 0.6)}${circle(10, 12, 1.5)}`, body: circle(17.3, 12, 3.6) },
  colorPen: {
    body: 'M4 15.5L12.5 7l4.5 4.5L8.5 20H4zM14 5.5l1.2-1.2a2.1 2.1 0 0 1 3 0l1.5 1.5a2.1 2.1 0 0 1 0 3L18.5 10z',
    line: 'M13 20h7',
  },
  concealer: {
    body: `${rect(8, 10.5, 8, 10, 2)}M10 10.5V5.8a2 2 0 0 1 1-1.7l1.6-.9a1 1 0 0 1 1.4.9v6.4z`,
    detail: 'M8 14h8',
  },
  contour: { body: faceOutline, detail: 'M7.8 12.5l2.7 2M16.2 12.5l-2.7 2', mark: eyes },
  contrast: { body: circle(12, 12, 8.6), mark: 'M12 4.5a7.5 7.5 0 0 1 0 15z' },
  curveIn: { line: 'M5 4.5q5 7.5 0 15M19 4.5q-5 7.5 0 15', solid: circle(12, 12, 0.7) },
  curveOut: { line: 'M8 4.5q-6 7.5 0 15M16 4.5q6 7.5 0 15', solid: circle(12, 12, 0.7) },
  details: {
    body: 'M12 3.5l2 4.6 4.9-1.7-1.8 4.9 4.4 2.2-4.7 1.7 1.2 5-4.5-2.4L12 20.8l-1.5-3L6 20.2l1.2-5-4.7-1.7 4.4-2.2-1.8-4.9L10 8.1z',
  },
  dragAggressive: { line: `${arrow(4, 12, 20, 12, 4)}M4 7h7M4 17h7` },
  dragModerate: { body: circle(7, 12, 3.2), line: arrow(12, 12, 20, 12, 3.4) },
  earRotate: { body: ear, detail: earInside, line: `${arc(12, 12, 10, 150, 200)}${head(2.6, 8.6, -74, 2.2)}` },
  earSize: { body: ear, detail: earInside, line: upright(3.4, 5, 19) },
  eyebrow: { body: brow(13.5) },
  eyebrowAngle: { body: brow(15.5), line: `${arc(6, 14, 11, -74, -38)}${head(14.7, 7.2, 54, 2)}` },
  eyebrowMidPos: { body: brow(14), line: `${upright(12, 3.4, 7.4)}${upright(12, 16.6, 20.6)}` },
  eyebrowSeperation: {
    body: 'M2.8 11.5c1.8-2.6 4-3.5 7-2.8-2.4.5-4 1.4-5.8 3.4zM21.2 11.5c-1.8-2.6-4-3.5-7-2.8 2.4.5 4 1.4 5.8 3.4z',
    line: across(17, 6, 18),
  },
  eyebrowVerPos: { body: brow(10), line: upright(12, 14, 20.5) },
  eyebrowVerSize: { body: brow(13), line: `M12 3v3.5M12 17.5V21${head(12, 7.4, 90, 1.9)}${head(12, 16.8, -90, 1.9)}` },
  eyeBallSize: { body: openEye(12), detail: `${iris(12, 3.3)}${iris(12, 0.5)}` },
  eyeColor: { body: openEye(12), mark: iris(12, 3) },
  eyelashes: {
    line: 'M3.5 10.5c2 3 5 4.6 8.5 4.6s6.5-1.6 8.5-4.6M12 15.3v3.7M7.2 14l-1.6 3.2M16.8 14l1.6 3.2M4 11.5l-1.5 2M20 11.5l1.5 2',
  },
  eyeliner: { body: openEye(13.5), detail: iris(13.5), line: 'M3.2 12.5C5.5 8.8 8.6 7 12 7c4 0 6.5 1.5 9.3-1' },
  eyesAngle: { body: openEye(15), detail: iris(15), line: `M4.5 7.5q7-4.5 13.5-1.5${head(18.6, 6.4, 28, 2.2)}` },
  eyesDarkCircles: { body: openEye(9.5), detail: iris(9.5), line: 'M6 16.6q6 3.4 12 0M8.5 20.2q3.5 1.3 7 0' },
  eyeShadow: { body: openEye(15), detail: iris(15), line: 'M5 9.5q7-5 14 0M7 6q5-3.2 10 0' },
  eyesSeperation: { body: `${circle(6.6, 9.5, 3.4)}${circle(17.4, 9.5, 3.4)}`, line: across(18, 6, 18) },
  eyesSize: { body: openEye(12), detail: iris(12), line: 'M3 6.5V4.5h2M21 6.5V4.5h-2M3 17.5v2h2M21 17.5v2h-2' },
  eyesVerSize: {
    body: openEye(12),
    detail: iris(12),
    line: `M12 2.6v1.6M12 19.8v1.6${head(12, 2.4, -90, 1.8)}${head(12, 21.6, 90, 1.8)}`,
  },
  eyesWhiten: { body: openEye(14), detail: iris(14), solid: sparkle(18.8, 5.4, 3) },
  face: { body: faceOutline, detail: 'M9.8 15.7q2.2 1.6 4.4 0', mark: eyes },
  faceCheekboneSize: {
    body: faceOutline,
    mark: eyes,
    line: 'M2 13h2.2M22 13h-2.2M3 11.5L4.5 13 3 14.5M21 11.5L19.5 13l1.5 1.5',
  },
  faceChinHorSize: {
    body: faceOutline,
    mark: eyes,
    detail: 'M9.2 16h5.6M10.2 14.9L9 16l1.2 1.1M13.8 14.9L15 16l-1.2 1.1',
  },
  faceChinVerSize: {
    body: faceOutline,
    mark: eyes,
    detail: 'M12 13.2v4.6M10.8 14.3l1.2-1.2 1.2 1.2M10.8 16.8L12 18l1.2-1.2',
  },
  faceForeheadVerSize: {
    body: faceOutline,
    mark: `${circle(9.6, 13.4, 0.95)}${circle(14.4, 13.4, 0.95)}`,
    detail: 'M12 5.8v4.6M10.8 7L12 5.8 13.2 7M10.8 9.3l1.2 1.2 1.2-1.2',
  },
  faceHorSize: {
    body: 'M12 3.5c-2.9 0-4.8 2.7-4.8 6.5 0 4.9 2.1 10.5 4.8 10.5s4.8-5.6 4.8-10.5c0-3.8-1.9-6.5-4.8-6.5z',
    line: `M5.2 12H2.5M18.8 12h2.7${head(2.4, 12, 180, 1.9)}${head(21.6, 12, 0, 1.9)}`,
  },
  fill: {
    body: 'M11 3.6l8 8a1.8 1.8 0 0 1 0 2.5L13.6 19.3a2.5 2.5 0 0 1-3.5 0l-5-5a2.5 2.5 0 0 1 0-3.5z',
    detail: 'M4.8 13h14.4',
    solid: 'M20.6 17.6q1.2 1.5 0 2.4-1.2-.9 0-2.4z',
  },
  flipImageHorizontal: { body: 'M9 6.5v11H3.4z', line: 'M12 3.5v17M15 6.5v11h5.6z' },
  foundation: {
    body: `${rect(6.5, 9, 11, 11.5, 2.8)}${rect(9.5, 3.5, 5, 5.5, 1.3)}`,
    detail: 'M6.5 14.5q2.7-2 5.5 0t5.5 0',
  },
  free: { line: `${corners}M11 3.5h2M11 20.5h2M3.5 11v2M20.5 11v2` },
  freeze: {
    line: `${rays(12, 12, 0, 8.8, 6, 30)}${rays(12, 12, 5.6, 5.6, 6, 30)}M12 5.8l-2-2M12 5.8l2-2M12 18.2l-2 2M12 18.2l2 2M6.6 8.9l-.7-2.7M6.6 8.9l-2.7.7M17.4 15.1l.7 2.7M17.4 15.1l2.7-.7M6.6 15.1l-.7 2.7M6.6 15.1l-2.7-.7M17.4 8.9l.7-2.7M17.4 8.9l2.7.7`,
  },
  goImage: kitIcons.gallery!,
  hairColor: { ...hair, line: undefined, mark: drop(12, 12.5, 0.8) },
  hairShine: {
    body: 'M10.5 4.5a7 7 0 0 0-7 7v6.9A1.6 1.6 0 0 0 5.1 20h2.3v-7.5c3-.3 5-1.5 6.2-3.5.3 1.1.4 2.3.4 3.5V20h2.3a1.6 1.6 0 0 0 1.6-1.6v-6.9a7 7 0 0 0-.6-2.9',
    solid: smallSpark,
  },
  highlight: {
    body: 'M10.5 5.5c-3.5 0-6 2.7-6 6.2 0 4.6 2.8 8.8 6 8.8s6-4.2 6-8.8a7 7 0 0 0-.4-2.3',
    mark: `${circle(8.2, 12, 0.95)}${circle(12.8, 12, 0.95)}`,
    solid: smallSpark,
  },
  hips: {
    body: 'M8.2 3.5h7.6c0 2.5.5 4 1.7 6 1.3 2.2 2 4 2 6.5v4.5h-6.2L12 15l-1.3 5.5H4.5V16c0-2.5.7-4.3 2-6.5 1.2-2 1.7-3.5 1.7-6z',
  },
  hue: { line: `${arc(12, 17, 9, 180, 360)}${arc(12, 17, 5.8, 180, 360)}${arc(12, 17, 2.6, 180, 360)}` },
  irisHorizontal: { body: openEye(9.5), detail: iris(9.5), line: across(18.5, 7, 17) },
  irisVertical: {
    body: 'M2.5 12s2.8-4.7 7.5-4.7 7.5 4.7 7.5 4.7-2.8 4.7-7.5 4.7S2.5 12 2.5 12z',
    detail: circle(10, 12, 2),
    line: upright(21, 7, 17),
  },
  jacket: {
    body: 'M9 3.5L4.8 5.6a2 2 0 0 0-1.1 1.5L2.8 17a1 1 0 0 0 1 1.1H7v1.4a1 1 0 0 0 1 1h8a1 1 0 0 0 1-1v-1.4h3.2a1 1 0 0 0 1-1.1l-.9-9.9a2 2 0 0 0-1.1-1.5L15 3.5l-3 3.5z',
    detail: 'M12 7v13.5M7 10.5V18M17 10.5V18',
  },
  lasso: {
    line: 'M8 15.6c-2.8-1-4.6-2.9-4.6-5.2C3.4 7 7.2 4.3 12 4.3S20.6 7 20.6 10.4s-3.8 6.1-8.6 6.1c-.8 0-1.6-.1-2.3-.2M9.7 17.6c0 1.8-1.3 3.1-3.7 3.1',
    body: circle(7.6, 16.4, 2.1),
  },
  legs: {
    body: 'M7 3.5h10l-.8 16a1 1 0 0 1-1 1h-1.4a1 1 0 0 1-1-.9L12 9.5l-.8 10.1a1 1 0 0 1-1 .9H8.8a1 1 0 0 1-1-1z',
  },
  lipsLowerSize: { body: mouth(9.5), detail: lipLine(9.5), line: arrow(12, 16.5, 12, 21, 2.3) },
  lipsSize: { body: mouth(12), detail: lipLine(12), line: 'M3 6.5V4.5h2M21 6.5V4.5h-2M3 17.5v2h2M21 17.5v2h-2' },
  lipsSmile: { line: 'M4 9.5c1.6 4.8 4.5 7.2 8 7.2s6.4-2.4 8-7.2M2.8 10.5l2.4-1.7M21.2 10.5l-2.4-1.7' },
  lipsUpperSize: { body: mouth(14.5), detail: lipLine(14.5), line: arrow(12, 8, 12, 3.5, 2.3) },
  lipsVerPos: { body: mouth(10), detail: lipLine(10), line: upright(12, 16, 21.4) },
  matte: { body: faceOutline, mark: eyes, detail: 'M9 5.8h6M8 7.8h8' },
  Move: editorTools.panOmnidirectional!,
  moveImageDown: { body: rect(5, 3.5, 14, 9, 2.5), line: arrow(12, 15, 12, 21, 2.8) },
  moveImageLeft: { body: rect(11.5, 5, 9, 14, 2.5), line: arrow(9, 12, 3, 12, 2.8) },
  moveImageRight: { body: rect(3.5, 5, 9, 14, 2.5), line: arrow(15, 12, 21, 12, 2.8) },
  moveImageUp: { body: rect(5, 11.5, 14, 9, 2.5), line: arrow(12, 9, 12, 3, 2.8) },
  moveRotate: editorTools.rotate!,
  neck: {
    body: circle(12, 7, 3.6),
    line: 'M9.8 10.5V14c0 1.5-1 2.3-2.5 2.7-2.2.6-3.6 1.8-4 3.8M14.2 10.5V14c0 1.5 1 2.3 2.5 2.7 2.2.6 3.6 1.8 4 3.8',
  },
  none: { line: `${circle(12, 12, 8.2)}${lines([6.2, 6.2], [17.8, 17.8])}` },
  noseBridge: { line: `${nose}M3 7.5h3M21 7.5h-3${head(6.4, 7.5, 0, 1.7)}${head(17.6, 7.5, 180, 1.7)}` },
  noseCartilageSize: { line: `${nose}M2.5 13.5H5M21.5 13.5H19${head(2.4, 13.5, 180, 1.7)}${head(21.6, 13.5, 0, 1.7)}` },
  noseHoleSize: { line: nose, solid: `${circle(9.9, 14.2, 0.5)}${circle(14.1, 14.2, 0.5)}` },
  noseHorSize: { line: `${nose}${across(20.5, 6, 18)}` },
  noseTipVerSize: { line: `${nose}${arrow(12, 18.5, 12, 22, 1.8)}` },
  noseVerSize: { line: `${nose}${upright(20.5, 4, 18)}` },
  overlay_box_rotate: editorTools.rotate!,
  pants: {
    body: 'M7 3.5h10l1.6 16a1 1 0 0 1-1 1h-2.8a1 1 0 0 1-1-.8L12 10l-1.8 9.7a1 1 0 0 1-1 .8H6.4a1 1 0 0 1-1-1z',
    detail: 'M6.7 7h10.6',
  },
  pauseButton: kitIcons.pause!,
  playButton: kitIcons.play!,
  plusIcon: kitIcons.plus!,
  ratio: kitIcons.ratio!,
  fiveFour: ratioFrame(5, 4),
  fourFive: ratioFrame(4, 5),
  fourThree: ratioFrame(4, 3),
  nineTwenty: ratioFrame(9, 20),
  oneOne: ratioFrame(1, 1),
  oneTwo: ratioFrame(1, 2),
  portrait: { ...ratioFrame(3, 4), detail: `${circle(12, 9.8, 2.2)}M8.3 16.5a3.8 3.8 0 0 1 7.4 0` },
  sixteenNine: ratioFrame(16, 9),
  story: { ...ratioFrame(9, 16), detail: 'M10.5 17.5h3' },
  threeFour: ratioFrame(3, 4),
  threeTwo: ratioFrame(3, 2),
  twoThree: ratioFrame(2, 3),
  removeBackground: editorTools.bgdImage2!,
  replace: {
    body: frame,
    detail: `M8 11a4.3 4.3 0 0 1 7.6-1.5M16 13a4.3 4.3 0 0 1-7.6 1.5${head(15.8, 9.8, 58, 1.7)}${head(8.2, 14.2, 238, 1.7)}`,
  },
  reset: { line: arc(12, 12, 8, -108, 200) + head(9.5, 4.4, 166, 3.4) },
  rotateImage: {
    body: rect(3.5, 10.5, 10, 10, 2.5),
    line: `M9.5 4.5h3.7a5.8 5.8 0 0 1 5.8 5.8V14${head(19, 14.4, 90, 2.6)}`,
  },
  rotationHorizontal: {
    body: 'M12 3.5c-2.9 0-4.9 2.3-4.9 5.4 0 3.9 2.2 7.6 4.9 7.6s4.9-3.7 4.9-7.6c0-3.1-2-5.4-4.9-5.4z',
    line: `M3 15c1 3 4.6 5 9 5s8-2 9-5${head(21.2, 14.6, -68, 2.1)}${head(2.8, 14.6, -112, 2.1)}`,
  },
  rotationVertical: {
    body: 'M14 3.5c-3 0-5 2.6-5 6.4 0 4.9 2.3 10.6 5 10.6s5-5.7 5-10.6c0-3.8-2-6.4-5-6.4z',
    line: `M6.5 5C4.3 6.5 3 9 3 12s1.3 5.5 3.5 7${head(6.8, 4.8, -28, 2.1)}${head(6.8, 19.2, 28, 2.1)}`,
  },
  saturation: {
    body: 'M12 3.3s6.4 6.2 6.4 10.8a6.4 6.4 0 0 1-12.8 0C5.6 9.5 12 3.3 12 3.3z',
    mark: 'M7.2 13.5h9.6a4.8 4.8 0 0 1-9.6 0z',
  },
  Scale: { line: span(5, 19, 19, 5, 3.6) },
  sharpness: { body: polygon(12, 13.4, 9.6, 3), detail: 'M12 8.5v9' },
  shoulder: { body: `${circle(12, 6.6, 3)}M3.5 20.5v-2.8a4.7 4.7 0 0 1 4.7-4.7h7.6a4.7 4.7 0 0 1 4.7 4.7v2.8z` },
  sizeScaller: { line: span(6, 18, 18, 6, 3.4) },
  skintone: { body: faceOutline, mark: 'M12.3 5v14c2.3-.6 4.4-4.8 4.4-8.9 0-2.9-1.7-5-4.4-5.1z' },
  smooth: { line: 'M3.5 9q4.250-4.5 8.5 0t8.5 0M3.5 15.5q4.250-4.5 8.5 0t8.5 0' },
  stretchCircular: {
    body: circle(12, 12, 4.2),
    line: `${rays(12, 12, 6.6, 8.6, 4, 45)}${[45, 135, 225, 315].map((degrees) => head(12 + 9 * Math.cos((degrees * Math.PI) / 180), 12 + 9 * Math.sin((degrees * Math.PI) / 180), degrees, 1.9)).join('')}`,
  },
  stretchLinearHor: { line: `M4 4.5v15M20 4.5v15${across(12, 7, 17)}` },
  stretchLinearVer: { line: `M4.5 4h15M4.5 20h15${upright(12, 7, 17)}` },
  subtract: { body: circle(12, 12, 9), detail: 'M8 12h8' },
  swap: { line: `${arrow(4, 8.5, 20, 8.5, 3.4)}${arrow(20, 15.5, 4, 15.5, 3.4)}` },
  touch: {
    body: 'M9.3 13V5.8a1.8 1.8 0 0 1 3.6 0v4.9l4.9.9a2.5 2.5 0 0 1 2 2.9l-.6 3.2a3.5 3.5 0 0 1-3.5 2.8h-2.8a4 4 0 0 1-3.2-1.6l-3.6-4.9a1.6 1.6 0 0 1 2.4-2.1z',
  },
  transparent: {
    body: frame,
    mark: `${rect(7.2, 7.7, 3.2, 3.2, 0.3)}${rect(13.6, 7.7, 3.2, 3.2, 0.3)}${rect(10.4, 10.9, 3.2, 3.2, 0.3)}${rect(7.2, 14.1, 3.2, 2.6, 0.3)}${rect(13.6, 14.1, 3.2, 2.6, 0.3)}`,
  },
  unfreeze: { body: circle(12, 12, 4.2), line: rays(12, 12, 7, 9, 8, 22.5) },
  vignette: { body: frame, detail: 'M5.8 12a6.2 5.4 0 1 0 12.4 0 6.2 5.4 0 1 0-12.4 0z' },
  waist: {
    body: 'M7.5 3.5h9c-.3 2.5-1.5 4.5-1.5 7.5s1.8 5.5 2.5 9.5h-11c.7-4 2.5-6.5 2.5-9.5S7.8 6 7.5 3.5z',
    line: `M6 11H3M18 11h3${head(6.4, 11, 0, 1.8)}${head(17.6, 11, 180, 1.8)}`,
  },
  warmness: {
    body: 'M10 13.6V6a2.2 2.2 0 0 1 4.4 0v7.6a4 4 0 1 1-4.4 0z',
    detail: 'M12.2 9v7.5',
    line: 'M17.5 5.5h2.5M17.5 9h2.5',
  },
  weight: { body: circle(12, 12, 8.6), mark: circle(12, 12, 2.6) },
  wrinkle: {
    body: faceOutline,
    mark: `${circle(9.6, 12.4, 0.95)}${circle(14.4, 12.4, 0.95)}`,
    detail: 'M9 6.8q3-1.2 6 0M8.8 9.2q3.2-1.2 6.4 0',
  },
  wrist: {
    body: 'M8.5 3.5h7v6.2l1.8 3.8a6 6 0 0 1 .2 4.6l-.9 2.4H7.4l-.9-2.4a6 6 0 0 1 .2-4.6l1.8-3.8z',
    detail: 'M8.5 7.5h7',
  },
}
