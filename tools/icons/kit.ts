/*
 * Maps icon names to path data on the 24-pixel grid, partly written by hand and partly built with
 * the helpers of glyph.ts. The field a path is put in decides how glyphSvg treats it: a body is
 * outlined in the plain form and filled in the active one, with detail and mark cut out, while
 * line and solid look the same in both. An icon without a body gets no active form at all.
 * Outlines that several icons share stand as constants before the table. layouts.ts looks up some
 * entries by name while it loads, so renaming a key here also affects that table.
 */
import { arc, arrow, circle, type Glyph, head, hills, lines, rays, rect, sparkle, star } from './glyph'

/**
 * Shared by `apply` and `tick`, and through the latter by `check` in layouts.ts. It is an open
 * stroke and belongs in `line`. `done` has its own smaller tick, because this one, from x 4.5 to
 * 19.5, would run over the edge of its circle.
 */
const tick = 'M4.5 12.8l4.8 4.7L19.5 6.8'
/**
 * Two separate strokes from 6 to 18, so they cross exactly at the middle, 12. layouts.ts shows the
 * same picture under `x`.
 */
const cross = 'M6 6l12 12M18 6L6 18'
/**
 * Both strokes are 14 long and centred on 12. `add` does not use this constant but draws arms from
 * 8 to 16, which leave room inside its circle of radius 9.
 */
const plus = 'M12 5v14M5 12h14'
/**
 * The body of both `mute` and `unmute`, which differ in what stands to its right. The outline ends
 * at x 12.8. The inner sound wave has its ends at 13.2 + 3.8 * cos 42°, about 16, and the cross
 * starts at 16.5, so widening the speaker would soon touch them. Waves and cross are `line`, so
 * they remain strokes beside the filled speaker.
 */
const speaker =
  'M3.8 10.2a1.2 1.2 0 0 1 1.2-1.2h2.3l4-3.6a.9.9 0 0 1 1.5.7v11.8a.9.9 0 0 1-1.5.7L7.3 15H5a1.2 1.2 0 0 1-1.2-1.2z'
/**
 * The closed housing without the lens, which both camera icons add as `detail`. In the active form
 * the mask cuts out just the ring of the lens, as the detail is stroked and not filled, so a solid
 * disc remains in its middle. `camera2` differs by one mark, which becomes a small hole there.
 */
const camera =
  'M3 9a2.8 2.8 0 0 1 2.8-2.8h1a2 2 0 0 0 1.7-.9l.5-.8a2 2 0 0 1 1.7-1h2.6a2 2 0 0 1 1.7 1l.5.8a2 2 0 0 0 1.7.9h1A2.8 2.8 0 0 1 21 9v8a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3z'
/**
 * The long edges run diagonally: x + y is 20.5 on the upper one and 27.5 on the lower one. The
 * detail of `edit` goes from 13.4, 7.1 to 16.9, 10.6, whose sums are the same two numbers, so it
 * ends exactly on both edges. If the outline moves, that line has to follow.
 */
const pencil = 'M4.5 19.5l.9-4.4L15.7 4.8a2.1 2.1 0 0 1 3 0l.5.5a2.1 2.1 0 0 1 0 3L8.9 18.6z'
/**
 * One outline, three behaviours. `crown` has a detail, so its active form goes through the mask;
 * `crownB` has none and is simply filled; `crownA` puts the outline in `solid`, so it is filled
 * from the start and has no active form.
 */
const crown =
  'M4.3 8.3l3.8 2.9 3-5.3a1 1 0 0 1 1.8 0l3 5.3 3.8-2.9a.8.8 0 0 1 1.3.8l-1.7 8.3a1.9 1.9 0 0 1-1.9 1.6H6.6a1.9 1.9 0 0 1-1.9-1.6L3 9.1a.8.8 0 0 1 1.3-.8z'
/**
 * The lower half is the upper half turned by 180 degrees around 12.05, 12.05, so a change to one
 * side needs its counterpart on the other. As a `solid` it also inherits the stroke of 1.75, which
 * makes the bolt 0.875 larger all around than this path.
 */
const bolt =
  'M13.2 3.6L5.9 12.9a.8.8 0 0 0 .6 1.3h4.4l-.9 5.9a.5.5 0 0 0 .9.4l7.3-9.3a.8.8 0 0 0-.6-1.3h-4.4l.9-5.9a.5.5 0 0 0-.9-.4z'
/**
 * Spans 3.5 to 20.5 across and 4 to 20 down, centred on 12 both ways. Other numbers depend on it:
 * the divider of `beforeAfter` runs from 4 to 20, and the hills of `gallery` and `imageIcon` go
 * from 3.8 to 20.2, so their ends disappear under the frame's stroke.
 */
const frame = rect(3.5, 4, 17, 16, 3.5)

/** Icons of the package gui_widgets. */
export const kitIcons: Record<string, Glyph> = {
  add: { body: circle(12, 12, 9), detail: 'M12 8v8M8 12h8' },
  apply: { line: tick },
  back: { line: `M5 9.2h9.2a5.2 5.2 0 0 1 0 10.4H10${head(4.5, 9.2, 180, 3.4)}` },
  back_arrow: { line: arrow(19.5, 12, 4.5, 12, 5) },
  beforeAfter: { body: frame, detail: `M12 4v16${head(6.6, 12, 180, 1.6)}${head(17.4, 12, 0, 1.6)}` },
  bell: {
    body: 'M12 3.5a5.8 5.8 0 0 0-5.8 5.8c0 3.2-.8 4.6-1.7 5.7a1.2 1.2 0 0 0 .9 2h13.2a1.2 1.2 0 0 0 .9-2c-.9-1.1-1.7-2.5-1.7-5.7A5.8 5.8 0 0 0 12 3.5z',
    line: 'M10 20.3a2.6 2.6 0 0 0 4 0',
  },
  bookmark: {
    body: 'M6 6a2.5 2.5 0 0 1 2.5-2.5h7A2.5 2.5 0 0 1 18 6v13.4a1 1 0 0 1-1.6.8L12 17l-4.4 3.2A1 1 0 0 1 6 19.4z',
  },
  brokenImage: {
    body: 'M3.5 10.6V7.5A3.5 3.5 0 0 1 7 4h10a3.5 3.5 0 0 1 3.5 3.5v3.6l-4.5-2.6-4.5 3-4-2.4zM3.5 15l4-1.5 4 2.4 4.5-3 4.5 2.6v1A3.5 3.5 0 0 1 17 20H7a3.5 3.5 0 0 1-3.5-3.5z',
  },
  bug: {
    body: 'M12 8.6a4.7 4.7 0 0 1 4.7 4.7v2a4.7 4.7 0 0 1-9.4 0v-2A4.7 4.7 0 0 1 12 8.6z',
    detail: 'M12 12.4v7.2',
    line: 'M9.3 8.9a2.8 2.8 0 0 1 5.4 0M8.8 3.8l1.5 2.6M15.2 3.8l-1.5 2.6M7.2 14H3.8M16.8 14h3.4M7.6 10.9L4.9 9M16.4 10.9L19.1 9M8 17.6l-2.6 2.2M16 17.6l2.6 2.2',
  },
  bulb: {
    body: 'M12 3.3a6.4 6.4 0 0 0-3.8 11.5c.7.5 1.1 1.2 1.1 2h5.4c0-.8.4-1.5 1.1-2A6.4 6.4 0 0 0 12 3.3z',
    detail: 'M12 16.5v-4.2M10.2 10.7l1.8 1.6 1.8-1.6',
    line: 'M9.8 20.3h4.4',
  },
  camera: { body: camera, detail: circle(12, 12.8, 3.6) },
  camera2: { body: camera, detail: circle(12, 12.8, 3.6), mark: circle(17.6, 9.6, 1) },
  cancel: { line: cross },
  clear: {
    body: 'M6 7.5l.7 10.7a2.4 2.4 0 0 0 2.4 2.3h5.8a2.4 2.4 0 0 0 2.4-2.3L18 7.5z',
    detail: 'M10.2 11.5v5M13.8 11.5v5',
    line: 'M4 7.5h16M9.2 7.3V5.5a2 2 0 0 1 2-2h1.6a2 2 0 0 1 2 2v1.8',
  },
  clock: { body: circle(12, 12, 9), detail: 'M12 7.2V12l3.2 2' },
  copy: {
    body: rect(8.5, 8.5, 12, 12, 3),
    line: 'M15.5 5.5a2.5 2.5 0 0 0-2.5-2H6.5a3 3 0 0 0-3 3V13a2.5 2.5 0 0 0 2 2.5',
  },
  crown: { body: crown, detail: 'M8.2 15.4h7.6' },
  crownA: { solid: crown },
  crownB: { body: crown },
  done: { body: circle(12, 12, 9), detail: 'M7.9 12.4l2.8 2.7 5.4-5.8' },
  down_arrow: { line: 'M5.5 9l6.5 6.5L18.5 9' },
  edit: { body: pencil, detail: 'M13.4 7.1l3.5 3.5' },
  editPhoto: {
    body: 'M13.3 20.4l.6-2.9 5-5a1.6 1.6 0 0 1 2.3 2.3l-5 5z',
    line: `M20.5 9V7A3.5 3.5 0 0 0 17 3.5H7A3.5 3.5 0 0 0 3.5 7v10A3.5 3.5 0 0 0 7 20.5h2.8M3.8 16l3.6-3.4a2 2 0 0 1 2.8 0l1.9 1.8`,
    solid: circle(14.8, 8.6, 0.7),
  },
  effect: { body: sparkle(10, 13.2, 7.4), line: 'M18.2 3.6v4.8M15.8 6h4.8' },
  eye: {
    body: 'M2.8 12c1.9-3.9 5.2-6.2 9.2-6.2s7.3 2.3 9.2 6.2c-1.9 3.9-5.2 6.2-9.2 6.2S4.7 15.9 2.8 12z',
    detail: circle(12, 12, 3),
  },
  eyeOff: {
    line: 'M9.6 6.1A9.8 9.8 0 0 1 12 5.8c4 0 7.3 2.3 9.2 6.2a11.6 11.6 0 0 1-2.6 3.4M6 8a11.4 11.4 0 0 0-3.2 4c1.9 3.9 5.2 6.2 9.2 6.2a9.8 9.8 0 0 0 4.2-.9M10 10a3 3 0 0 0 4.1 4.1M4 4l16 16',
  },
  facebook: { line: `${circle(12, 12, 9)}M12.4 20.8v-8.6a3 3 0 0 1 3-3h.6M9.6 13.2h5.6` },
  folder: {
    body: 'M3 7.3a2.8 2.8 0 0 1 2.8-2.8h2.8a2.5 2.5 0 0 1 1.8.8l.9.9a2.5 2.5 0 0 0 1.8.8h5.1A2.8 2.8 0 0 1 21 9.8v6.9a2.8 2.8 0 0 1-2.8 2.8H5.8A2.8 2.8 0 0 1 3 16.7z',
    detail: 'M3.4 11h17.2',
  },
  forward: { line: `M19 9.2H9.8a5.2 5.2 0 0 0 0 10.4H14${head(19.5, 9.2, 0, 3.4)}` },
  gallery: { body: frame, detail: hills(3.8, 12.4, 16.4, 5), mark: circle(15.7, 8.6, 1.5) },
  giftObject: {
    body: `M5 11v6.5a3 3 0 0 0 3 3h8a3 3 0 0 0 3-3V11z${rect(3.5, 7.5, 17, 3.5, 1.2)}`,
    detail: 'M12 7.5v13',
    line: 'M12 7.3C10.6 3.6 7 2.8 7 5.2c0 1.5 2 2.1 5 2.1zM12 7.3c1.4-3.7 5-4.5 5-2.1 0 1.5-2 2.1-5 2.1z',
  },
  google: { line: `M12.4 12h8.1${arc(12, 12, 8.5, 0, 318)}` },
  heart: {
    body: 'M12 20S3.3 15 3.3 8.9A4.7 4.7 0 0 1 12 6.5a4.7 4.7 0 0 1 8.7 2.4C20.7 15 12 20 12 20z',
  },
  home: {
    body: 'M3.8 11.4a2.6 2.6 0 0 1 .9-2l5.6-4.9a2.6 2.6 0 0 1 3.4 0l5.6 4.9a2.6 2.6 0 0 1 .9 2v6.1a3 3 0 0 1-3 3H6.8a3 3 0 0 1-3-3z',
    detail: 'M9.3 16.2h5.4',
  },
  hourglass: {
    body: 'M7 3.8h10v2.7a5 5 0 0 1-2.2 4.2L12.9 12l1.9 1.3a5 5 0 0 1 2.2 4.2v2.7H7v-2.7a5 5 0 0 1 2.2-4.2l1.9-1.3-1.9-1.3A5 5 0 0 1 7 6.5z',
    line: 'M5.5 3.8h13M5.5 20.2h13',
  },
  imageIcon: { body: frame, detail: hills(3.8, 12.4, 16.4, 5), mark: circle(15.7, 8.6, 1.5) },
  info: { body: circle(12, 12, 9), detail: 'M12 11.4v4.8', mark: circle(12, 8, 1.1) },
  lightning: { solid: bolt },
  link: {
    line: 'M10 14.2a3.9 3.9 0 0 0 5.6 0l3.2-3.2a3.9 3.9 0 0 0-5.6-5.6l-1 1M14 9.8a3.9 3.9 0 0 0-5.6 0L5.2 13a3.9 3.9 0 0 0 5.6 5.6l1-1',
  },
  lock: { body: rect(4.8, 10.5, 14.4, 10, 3), detail: 'M12 14.3v2.4', line: 'M8 10.3V7.5a4 4 0 0 1 8 0v2.8' },
  mail: { body: rect(3, 5, 18, 14, 3), detail: 'M6.5 9l4.3 3.3a2 2 0 0 0 2.4 0L17.5 9' },
  menu: { line: 'M4.5 7h15M4.5 12h15M4.5 17h9' },
  more: { solid: `${circle(5.5, 12, 0.8)}${circle(12, 12, 0.8)}${circle(18.5, 12, 0.8)}` },
  // Named after what a tap does: the sound is on while "mute" shows.
  mute: { body: speaker, line: `${arc(13.2, 12, 3.8, -42, 42)}${arc(13.2, 12, 7.2, -42, 42)}` },
  offline: {
    line: `M3.6 9.4A13 13 0 0 1 8 6.6M12 5.6a13 13 0 0 1 8.4 3.8M6.6 13a8.6 8.6 0 0 1 4-2.2M15.6 11.8a8.6 8.6 0 0 1 1.8 1.2M4.5 3.5l15 15`,
    solid: circle(12, 17.6, 0.9),
  },
  pause: { body: `${rect(6, 5, 3.6, 14, 1.4)}${rect(14.4, 5, 3.6, 14, 1.4)}` },
  play: { body: 'M7 5.8a1.6 1.6 0 0 1 2.4-1.4l9.5 6.2a1.6 1.6 0 0 1 0 2.8l-9.5 6.2A1.6 1.6 0 0 1 7 18.2z' },
  plus: { line: plus },
  profile: { body: `${circle(12, 8, 4.3)}M4.3 20.2c.5-3.6 3.7-5.9 7.7-5.9s7.2 2.3 7.7 5.9z` },
  ratio: { body: rect(3, 5.5, 18, 13, 3), detail: 'M6.7 12V9.2h2.8M17.3 12v2.8h-2.8' },
  refresh: { line: arc(12, 12, 8, -18, 288) + head(14.9, 4.5, 14, 3.4) },
  rename: {
    line: 'M13 4h4M13 20h4M15 4v16M11.5 7.5H6a2.8 2.8 0 0 0-2.8 2.8v3.4A2.8 2.8 0 0 0 6 16.5h5.5M18.5 7.5a2.5 2.5 0 0 1 2.3 2.5v4a2.5 2.5 0 0 1-2.3 2.5',
  },
  report: {
    body: 'M10 4.8a2.3 2.3 0 0 1 4 0l6.9 11.8a2.3 2.3 0 0 1-2 3.4H5.1a2.3 2.3 0 0 1-2-3.4z',
    detail: 'M12 9.2v4.2',
    mark: circle(12, 16.6, 1.1),
  },
  save: { line: `${arrow(12, 3.5, 12, 15, 4.2)}M4 15.5v1.8a3 3 0 0 0 3 3h10a3 3 0 0 0 3-3v-1.8` },
  search: { body: circle(10.8, 10.8, 7), line: 'M16 16l4.3 4.3' },
  send: {
    body: 'M4.2 10.9l14.6-6.6a1 1 0 0 1 1.3 1.3L13.5 20a1 1 0 0 1-1.9-.1l-1.6-5-5.7-2.1a1 1 0 0 1-.1-1.9z',
    detail: 'M10 14.9l3.6-4.2',
  },
  settings: {
    line: 'M4 7.5h8M18.5 7.5H20M4 16.5h1.5M12 16.5h8',
    body: `${circle(15.2, 7.5, 2.7)}${circle(8.8, 16.5, 2.7)}`,
  },
  share: {
    line: `${arrow(12, 15, 12, 3.5, 4.2)}M6.5 10.5A2.5 2.5 0 0 0 4.5 13v4.5a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3V13a2.5 2.5 0 0 0-2-2.5`,
  },
  shareButton: {
    body: `${circle(17.5, 5.8, 2.8)}${circle(6.2, 12, 2.8)}${circle(17.5, 18.2, 2.8)}`,
    line: lines([8.7, 10.6], [15, 7.2]) + lines([8.7, 13.4], [15, 16.8]),
  },
  signOut: { line: `M13.5 4H7.3A3.3 3.3 0 0 0 4 7.3v9.4A3.3 3.3 0 0 0 7.3 20h6.2${arrow(10, 12, 20.5, 12, 4)}` },
  star: { body: star(12, 12.6, 9.2) },
  tick: { line: tick },
  unmute: { body: speaker, line: 'M16.5 9.5l4.5 5M21 9.5l-4.5 5' },
  up: { line: 'M5.5 15.5L12 9l6.5 6.5' },
  videoOff: {
    line: 'M8 6h4.5a3 3 0 0 1 3 3v3.5M15.5 10.7l3.9-2.6a1 1 0 0 1 1.6.8v6.2a1 1 0 0 1-1.2.95M15 17a3 3 0 0 1-2.5 1H6a3 3 0 0 1-3-3V9a3 3 0 0 1 1.5-2.6M4 3.5l16.5 17',
  },
  videoIcon: { body: `${rect(3, 6, 12.5, 12, 3)}M15.5 10.7l3.9-2.6a1 1 0 0 1 1.6.8v6.2a1 1 0 0 1-1.6.8l-3.9-2.6z` },
  warning2: { body: circle(12, 12, 9), detail: 'M12 7.3v5.2', mark: circle(12, 16, 1.1) },
  zoomIn: { body: circle(10.8, 10.8, 7), detail: 'M10.8 8v5.6M8 10.8h5.6', line: 'M16 16l4.3 4.3' },
  zoomOut: { body: circle(10.8, 10.8, 7), detail: 'M8 10.8h5.6', line: 'M16 16l4.3 4.3' },
  sun: { body: circle(12, 12, 4), line: rays(12, 12, 7, 9, 8) },
  moon: { body: 'M20 14.3A8.5 8.5 0 0 1 9.7 4a.6.6 0 0 0-.8-.7 9 9 0 1 0 11.8 11.8.6.6 0 0 0-.7-.8z' },
}
