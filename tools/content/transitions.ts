/** A way from one clip to the next. */
export interface Transition {
  /** In English, as `texts` takes it. */
  name: string
  seconds: number
  /** Whose text it is: one in `transitions/`, else one of the package `gl-transitions`. Its own name where it is absent. */
  text?: string
  /** What stands for the uniforms of that text. */
  values?: Readonly<Record<string, boolean | number | readonly number[]>>
  /** How time runs: slow, fast, slow, or ever slower. Without it, evenly, since the text has a pace of its own. */
  pace?: 'inOut' | 'out'
  /** Its shapes would be squashed on a long picture. */
  square?: true
  /** What is exchanged in the text. */
  changes?: readonly (readonly [old: string, now: string])[]
}

/** `smoothstep` from a larger to a smaller number is left open by the language: not every phone draws it. */
const fallingStep = [
  'smoothstep(1.0-colorPhase, 0.0, progress)',
  '1.0 - smoothstep(0.0, 1.0-colorPhase, progress)',
] as const

/** In the order in which they are shown. The keys are the names of their files, which stored films know. */
export const transitions: Readonly<Record<string, Transition>> = {
  fade: { name: 'Fade', seconds: 0.5, text: 'fade' },
  blur: { name: 'Blur', seconds: 0.7 },
  soft_wipe: {
    name: 'Soft wipe',
    seconds: 0.8,
    text: 'directionalwipe',
    values: { direction: [1, 0], smoothness: 0.35 },
  },
  mist: { name: 'Mist (transition)', seconds: 1.4 },
  through_black: {
    name: 'Through black',
    seconds: 0.8,
    text: 'fadecolor',
    values: { colorPhase: 0.5 },
    changes: [fallingStep],
  },
  memory: {
    name: 'Memory',
    seconds: 1.2,
    text: 'fadegrayscale',
    values: { intensity: 0 },
    changes: [['smoothstep(1.0-intensity, 0.0, progress)', '1.0 - smoothstep(0.0, 1.0-intensity, progress)']],
  },

  push_left: { name: 'Push left', seconds: 0.5, text: 'push', values: { direction: [-1, 0] } },
  push_up: { name: 'Push up', seconds: 0.5, text: 'push', values: { direction: [0, 1] } },
  whip_pan: { name: 'Whip pan', seconds: 0.5 },
  swipe: { name: 'Swipe', seconds: 0.8 },
  cards: { name: 'Cards', seconds: 0.6 },
  split: { name: 'Split', seconds: 0.7 },
  stretch: { name: 'Stretch', seconds: 0.7, text: 'crosswarp', pace: 'inOut' },

  zoom_in: { name: 'Zoom in (transition)', seconds: 0.6, text: 'zoom', values: { depth: 2.6 } },
  zoom_out: { name: 'Zoom out (transition)', seconds: 0.6, text: 'zoom', values: { depth: -2 } },
  zoom_blur: { name: 'Zoom blur', seconds: 0.6, text: 'CrossZoom', changes: [['40.0', '14.0']] },
  spin: {
    name: 'Spin',
    seconds: 0.8,
    text: 'Revolve_Left',
    values: { center: [0.5, 0.5], swirl: 0.6, barrel: 0.1, maxRotation: 2.2, peakZoom: 1.9 },
    changes: [
      ['i = -8; i <= 8', 'i = -5; i <= 5'],
      ['float(i) / 8.0', '(float(i) + randomAt(gl_FragCoord.xy) - 0.5) / 5.0'],
    ],
  },
  cube: { name: 'Cube', seconds: 0.8 },
  swing_away: { name: 'Swing away', seconds: 0.9 },

  light_leak: { name: 'Light leak (transition)', seconds: 1.2 },
  reel_end: { name: 'Reel end', seconds: 1 },
  burn: { name: 'Burn', seconds: 1.4 },
  flash: { name: 'Flash', seconds: 0.5 },
  glow: { name: 'Glow (transition)', seconds: 0.9 },

  glitch: { name: 'Glitch (transition)', seconds: 0.5, text: 'StripDatamoshGlitch' },
  shake: { name: 'Shake', seconds: 0.5 },
  color_split: { name: 'Color split', seconds: 0.6 },
  flicker: { name: 'Flicker', seconds: 0.9 },
  pixels: { name: 'Pixels (transition)', seconds: 0.6 },
  melt: { name: 'Melt', seconds: 1 },

  circle: {
    name: 'Circle (transition)',
    seconds: 0.7,
    text: 'circleopen',
    values: { smoothness: 0.02 },
    pace: 'inOut',
    square: true,
  },
  heart: { name: 'Heart (transition)', seconds: 1 },
  curtain: { name: 'Curtain', seconds: 0.9, text: 'VerticalOpen' },
  page_turn: { name: 'Page turn', seconds: 1.1 },
}
