export interface Group {
  title: string
  /** By the names of their files, which stored films know. */
  names: Readonly<Record<string, string>>
}

/** From one clip to the next, in the order in which they are shown. */
export const transitions: Group = {
  title: 'All',
  names: {
    fade: 'Fade',
    blur: 'Blur',
    soft_wipe: 'Soft wipe',
    mist: 'Mist (transition)',
    through_black: 'Through black',
    memory: 'Memory',
    push_left: 'Push left',
    push_up: 'Push up',
    whip_pan: 'Whip pan',
    swipe: 'Swipe',
    cards: 'Cards',
    split: 'Split',
    stretch: 'Stretch',
    zoom_in: 'Zoom in (transition)',
    zoom_out: 'Zoom out (transition)',
    zoom_blur: 'Zoom blur',
    spin: 'Spin',
    cube: 'Cube',
    swing_away: 'Swing away',
    light_leak: 'Light leak (transition)',
    reel_end: 'Reel end',
    burn: 'Burn',
    flash: 'Flash',
    glow: 'Glow (transition)',
    glitch: 'Glitch (transition)',
    shake: 'Shake',
    color_split: 'Color split',
    flicker: 'Flicker',
    pixels: 'Pixels (transition)',
    melt: 'Melt',
    circle: 'Circle (transition)',
    heart: 'Heart (transition)',
    curtain: 'Curtain',
    page_turn: 'Page turn',
  },
}

/** Effects that need time. The lists of the photo editor's stand beside these. */
export const movingEffects: Readonly<Record<string, Group>> = {
  light: {
    title: 'Light (effects)',
    names: {
      leaks: 'Warm light',
      flare: 'Lens flare',
      glints: 'Sparkle',
      bokeh: 'Bokeh (effect)',
      rays: 'Dusty beams',
    },
  },
  camera: {
    title: 'Camera (effects)',
    names: {
      shake: 'Shake',
      pulse: 'Pulse',
      handheld: 'Handheld',
      whip: 'Whip',
      focus: 'Focus (effect)',
      fisheye: 'Fisheye',
    },
  },
  analog: {
    title: 'Analog',
    names: { tape: 'Videotape', projector: 'Projector', television: 'Old TV' },
  },
  digital: {
    title: 'Digital',
    names: { interference: 'Interference', split: 'Color split', melt: 'Datamosh', sorting: 'Pixel threads' },
  },
  nature: {
    title: 'Nature (effects)',
    names: {
      petals: 'Petals',
      rain: 'Rain (effect)',
      snowfall: 'Snowfall (effect)',
      fireflies: 'Fireflies',
      fog: 'Fog (effect)',
      confetti: 'Confetti',
      hearts: 'Hearts (effect)',
    },
  },
  mood: {
    title: 'Mood',
    names: {
      daydream: 'Daydream (effect)',
      neon: 'Neon (effect)',
      comic: 'Comic (effect)',
      lake: 'Lake',
      water: 'Under water',
      heat: 'Heat',
      kaleidoscope: 'Kaleidoscope',
    },
  },
}

/** How a clip comes, goes, or moves all the time: a group for each slot. */
export const animations: Readonly<Record<'start' | 'end' | 'combo', Group>> = {
  start: {
    title: 'In (animation)',
    names: {
      in_pop: 'Pop (animation)',
      in_rise: 'Rise',
      in_focus: 'Focus (effect)',
      in_rush: 'Rush',
      in_dash: 'Dash',
      in_drop: 'Drop (animation)',
      in_spin: 'Spin',
      in_flip: 'Flip (animation)',
      in_swing: 'Swing',
      in_unveil: 'Reveal',
      in_slices: 'Slices',
      in_glitch: 'Glitch (transition)',
    },
  },
  end: {
    title: 'Out (animation)',
    names: {
      out_shrink: 'Shrink',
      out_sink: 'Sink',
      out_blur: 'Blur',
      out_rush: 'Rush',
      out_dash: 'Dash',
      out_unhook: 'Fall off',
      out_spin: 'Spin',
      out_flip: 'Flip (animation)',
      out_fold: 'Fold (animation)',
      out_switch: 'Switch off',
      out_slices: 'Slices',
      out_dust: 'Dust (animation)',
    },
  },
  combo: {
    title: 'Loop (animation)',
    names: {
      loop_heart: 'Heartbeat',
      loop_float: 'Float',
      loop_beat: 'Beat',
      loop_sway: 'Sway',
      loop_jelly: 'Jelly',
      loop_hop: 'Hop',
      loop_wave: 'Wave (animation)',
      loop_turn: 'Turn',
    },
  },
}

/** What people call the curves that mathematicians call so. */
export const easingFamilies: Readonly<Record<string, string>> = {
  Sine: 'Gentle',
  Quad: 'Soft (easing)',
  Cubic: 'Smooth',
  Quart: 'Strong',
  Quint: 'Steep',
  Expo: 'Sharp (easing)',
  Circ: 'Round',
  Back: 'Swing back',
  Elastic: 'Elastic',
  Bounce: 'Bounce',
}
export const easingWays: Readonly<Record<string, string>> = {
  In: 'start (easing)',
  Out: 'end (easing)',
  InOut: 'both (easing)',
}
