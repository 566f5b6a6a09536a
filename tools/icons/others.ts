/*
 * Gathers named icons into one table for each of several packages, the camera and the settings. An
 * entry is either drawn here as path data or borrowed by name from the tables of the kit, the
 * editor's tools, its details or the layouts. The lookups run once, while the module loads, so
 * those tables have to be filled by then. A borrowed entry is the same object as its source and
 * not a copy, so a glyph redrawn there changes wherever it is borrowed.
 */
import { editorDetails } from './editorDetails'
import { editorTools } from './editorTools'
import { arc, arrow, circle, type Glyph, head, rect } from './glyph'
import { kitIcons } from './kit'
import { layoutIcons } from './layouts'

/**
 * Keys are plain strings, so the compiler checks the shape of a glyph but not whether an icon of
 * that name exists.
 */
type Icons = Record<string, Glyph>
/**
 * The `!` only quiets the compiler: a misspelt name leaves undefined in the table, without an
 * error here. Key and source needn't agree: `mute` and `volumeOff` both take the kit's `unmute`,
 * while `unmute` and `volumeOn` take its `mute`.
 */
const kit = (name: string): Glyph => kitIcons[name]!
const tool = (name: string): Glyph => editorTools[name]!
/**
 * `chevron_left` comes from here as `backMenu`, while its partner `chevron_right` is drawn below,
 * so a change to one may need the other to follow.
 */
const detail = (name: string): Glyph => editorDetails[name]!

/**
 * Centred on 12,12 with corners 6.5 away; the marks of the focused keyframes share that centre. It
 * serves both as `body` and as `solid`, which keeps the keyframe states equal in size.
 */
const diamond = 'M12 5.5l6.5 6.5-6.5 6.5L5.5 12z'
/**
 * Centred on 10,13 with corners 5.5 away, which leaves the upper right free for the plus, the
 * minus or the arc with its dot. It closes with `z`, so `keyframeInspecting` can append a circle
 * to the same string.
 */
const smallDiamond = 'M10 7.5l5.5 5.5-5.5 5.5L4.5 13z'

/** Package gui_editor_video. */
export const videoEditorIcons: Icons = {
  alignLeft: { line: 'M4 6h16M4 12h10M4 18h13' },
  alignMiddle: { line: 'M4 6h16M7 12h10M5.5 18h13' },
  alignRight: { line: 'M4 6h16M10 12h10M7 18h13' },
  emptyKeyframe: { body: diamond },
  emptyKeyframeFocused: { body: diamond, mark: circle(12, 12, 1.6) },
  endSlider: { line: 'M10 6.5l5.5 5.5L10 17.5' },
  greenKeyframe: { solid: diamond },
  greenKeyframeFocused: { body: diamond, mark: 'M12 8.6l3.4 3.4-3.4 3.4L8.6 12z' },
  keyframeAdd: { body: smallDiamond, line: 'M18 4v5M15.5 6.5h5' },
  keyframeDelete: { body: smallDiamond, line: 'M15.5 6.5h5' },
  keyframeInspect: { body: smallDiamond, line: 'M15 5.5q2.75-2.5 5.5 0', solid: circle(17.7, 6.6, 0.4) },
  keyframeInspecting: { solid: `${smallDiamond}${circle(17.7, 6.6, 0.4)}`, line: 'M15 5.5q2.75-2.5 5.5 0' },
  linked: kit('link'),
  microphone: tool('voiceOver'),
  mute: kit('unmute'),
  overlay_box_rotate: tool('rotate'),
  rotateVideo: tool('orientation'),
  startSlider: { line: 'M14 6.5L8.5 12l5.5 5.5' },
  sticker: {
    body: 'M13.5 20.5h-6a4 4 0 0 1-4-4v-9a4 4 0 0 1 4-4h9a4 4 0 0 1 4 4v6c0 .5-.2 1-.6 1.4l-5 5c-.4.4-.9.6-1.4.6z',
    detail: 'M13.9 20.2v-2.6a3.6 3.6 0 0 1 3.6-3.6h2.7M8 12.4a4 4 0 0 0 4.2 2.4',
    mark: `${circle(8.6, 8.8, 1)}${circle(14, 8.8, 1)}`,
  },
  transition: {
    body: `${rect(3, 5.5, 9, 13, 2.6)}${rect(12, 5.5, 9, 13, 2.6)}`,
    detail: `M7 12h10${head(17, 12, 0, 2)}`,
  },
  undoProcess: kit('back'),
  unlinked: {
    line: 'M10 14.2a3.9 3.9 0 0 0 5 .5M14 9.8a3.9 3.9 0 0 0-5.6 0L5.2 13a3.9 3.9 0 0 0 5.6 5.6l1-1M13.2 6.4a3.9 3.9 0 0 1 5.6 4.6l-1 1.8M4.5 4.5l15 15',
  },
  unmute: kit('mute'),
  videoOverlayTrack: tool('videoOverlay'),
  videoTrack: kit('videoIcon'),
  volumeOff: kit('unmute'),
  volumeOn: kit('mute'),
}

/** Package gui_parallax: the ways in which a picture can move. */
export const parallaxIcons: Icons = {
  circle: { line: arc(12, 12, 8, -70, 250) + head(14.8, 4.5, 198, 3.4) },
  circleIn: { line: arc(12, 12, 8.4, -60, 200) + arc(12, 12, 4, -60, 200) + head(14, 8.5, 210, 2.6) },
  circleOut: { line: arc(12, 12, 4, -60, 200) + arc(12, 12, 8.4, -60, 200) + head(16.2, 4.7, 210, 2.8) },
  panDown: { line: arrow(12, 4, 12, 20, 5) },
  panLeft: { line: arrow(20, 12, 4, 12, 5) },
  panRigth: { line: arrow(4, 12, 20, 12, 5) },
  panRigthLeft: tool('panHorizontal'),
  panUp: { line: arrow(12, 20, 12, 4, 5) },
  panUpDown: { line: `M12 3.5v17${head(12, 3.5, -90, 3)}${head(12, 20.5, 90, 3)}` },
}

/** Package gui_collage. */
export const collageIcons: Icons = { slide_up: kit('up') }

/**
 * The constant's name doubles as the key in `stylmoIcons`, through the shorthand there.
 */
const nails: Glyph = {
  body: 'M8 20.5v-8.6L6.8 8.5c-.8-2.7 1-5 3.2-5s4 2.3 3.2 5L12 11.9z',
  detail: 'M7.7 10.5h4.6',
  line: 'M15.5 20.5v-6.2l2.3-3.3c1.2-1.9 3.2-1 3.2.9',
}
/**
 * Mirrored about x 12. The facets start on the line at y 9.8 and meet at 12,19, just inside the
 * rounded tip, so `body` and `detail` have to move together.
 */
const gem: Glyph = {
  body: 'M7.5 4.5h9a1.5 1.5 0 0 1 1.2.6l3 4a1.5 1.5 0 0 1 0 1.9l-7.5 8.5a1.6 1.6 0 0 1-2.4 0L3.3 11a1.5 1.5 0 0 1 0-1.9l3-4a1.5 1.5 0 0 1 1.2-.6z',
  detail: 'M3.5 9.8h17M8.5 9.8L12 19M15.5 9.8L12 19',
}

/** Package funnel_stylmo. */
export const stylmoIcons: Icons = {
  bookmark: kit('bookmark'),
  camera: kit('camera'),
  chevron_left: detail('backMenu'),
  chevron_right: { line: 'M9.5 5.5L16 12l-6.5 6.5' },
  chevron_right_strong: { line: 'M9.5 5.5L16 12l-6.5 6.5' },
  close: kit('cancel'),
  clothes: tool('clothes'),
  download: kit('save'),
  droplet: {
    body: 'M12 3.3s6.4 6.2 6.4 10.8a6.4 6.4 0 0 1-12.8 0C5.6 9.5 12 3.3 12 3.3z',
    detail: 'M12 17.3a3.3 3.3 0 0 0 3.3-3.3',
  },
  face: detail('face'),
  for_you: kit('effect'),
  gem,
  hair: tool('hair'),
  makeup: tool('makeup'),
  my_looks: kit('bookmark'),
  nails,
  nav_ai_lab: {
    body: 'M9.5 3.5h5M10 3.5v5.7L4.9 17.7a1.9 1.9 0 0 0 1.6 2.8h11a1.9 1.9 0 0 0 1.6-2.8L14 9.2V3.5',
    detail: 'M7.3 14.5h9.4',
  },
  nav_home: kit('home'),
  nav_my_looks: kit('bookmark'),
  nav_settings: kit('settings'),
  photo: kit('gallery'),
  plus: kit('plus'),
  retouch: tool('retouch'),
  share: kit('share'),
}

/**
 * The hands bend at 12,13.5, the centre of the face. Its top is at 13.5 - 7.3 = 6.2, clear of the
 * button at y 3.
 */
const timer: Glyph = { body: circle(12, 13.5, 7.3), detail: 'M12 9.5v4l2.5 1.5', line: 'M9.5 3h5' }
/**
 * Looks the same after half a turn about 12.05,12.05, so a change to one end needs its counterpart
 * at the other.
 */
const flash =
  'M13.2 3.6L5.9 12.9a.8.8 0 0 0 .6 1.3h4.4l-.9 5.9a.5.5 0 0 0 .9.4l7.3-9.3a.8.8 0 0 0-.6-1.3h-4.4l.9-5.9a.5.5 0 0 0-.9-.4z'

/** The old camera's controls. */
export const cameraIcons: Icons = {
  adjust: kit('settings'),
  back: kit('back_arrow'),
  camera: kit('camera'),
  camera_off: {
    line: 'M8.5 6.2l.3-.6A2 2 0 0 1 10.6 4.5h2.8a2 2 0 0 1 1.7 1l.4.7H18a3 3 0 0 1 3 3v7.3M18.5 20H6a3 3 0 0 1-3-3V9a2.8 2.8 0 0 1 2.2-2.7M9.7 10.8a3.6 3.6 0 0 0 5 5M4 4l16.5 16.5',
  },
  camera_thumb: kit('camera'),
  check: kit('tick'),
  close: kit('cancel'),
  confirm_cross: kit('cancel'),
  confirm_tick: kit('tick'),
  crop: tool('crop'),
  download: kit('save'),
  exposure_sun: kit('sun'),
  flash_off: { body: flash, line: 'M4 4l16 16' },
  flash_on: { solid: flash },
  flip_lens: {
    line: `${arc(12, 12, 8, 200, 330)}${arc(12, 12, 8, 20, 150)}${head(19.2, 8.4, 70, 3)}${head(4.8, 15.6, 250, 3)}`,
  },
  light_leak: { body: rect(3.5, 4, 17, 16, 3.5), detail: 'M3.8 15L14.5 4.2M3.8 19.5L20.2 8' },
  mode_photo: kit('gallery'),
  mode_video: kit('videoIcon'),
  play: kit('play'),
  plus: kit('plus'),
  redo: kit('forward'),
  replay: kit('refresh'),
  select: kit('done'),
  settings: kit('settings'),
  timer,
  undo: kit('back'),
}

/** Rows of the settings; they live with the kit's icons. */
export const settingsIcons: Icons = {
  dark: kit('moon'),
  feedback: {
    body: 'M7 4h10a3.5 3.5 0 0 1 3.5 3.5v7A3.5 3.5 0 0 1 17 18h-4.3l-4.2 3v-3H7a3.5 3.5 0 0 1-3.5-3.5v-7A3.5 3.5 0 0 1 7 4z',
    detail: 'M8 9.2h8M8 12.8h5',
  },
  language: {
    body: circle(12, 12, 9),
    detail: 'M3.3 12h17.4M12 3.2c2.4 2.4 3.6 5.4 3.6 8.8s-1.2 6.4-3.6 8.8c-2.4-2.4-3.6-5.4-3.6-8.8s1.2-6.4 3.6-8.8z',
  },
  lightDark: detail('contrast'),
  promo: kit('giftObject'),
  rate: kit('star'),
  signin: { line: `M10 4h7a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-7${arrow(3.5, 12, 14.5, 12, 4)}` },
  store: layoutIcons['shopping-bag']!,
  website: kit('link'),
}
