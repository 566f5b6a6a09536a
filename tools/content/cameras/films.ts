import type { CameraId } from '@/engine/looks/camera/cameras'
import type { Film } from './film'

interface LoadedCamera extends Film {
  readonly name: string
  /** Photos without it. */
  readonly takes?: 'video'
}

/** Each camera with the film in it, in the order in which they are offered. What its lens and its body add stands with the app's own cameras. */
export const films: Readonly<Record<CameraId, LoadedCamera>> = {
  // A golden film for everybody.
  'meridian-35': {
    name: 'Meridian 35',
    exposure: 0.15,
    balance: [0.24, 0.02, -0.34],
    contrast: [1.06, 1.02, 1.02],
    purity: 0.4,
    rich: 0.3,
    black: [0.014, 0.009, 0.006],
    white: [1, 0.94, 0.77],
    turns: [
      [135, 50, -14, -0.15],
      [255, 50, -22, -0.1],
    ],
  },
  // Black and white for newspapers.
  'silverline-sl': {
    name: 'Silverline SL',
    exposure: 0.2,
    contrast: [1.28, 1.28, 1.28],
    depth: 2.4,
    silver: [0.48, 0.38, 0.14],
    black: [0.003, 0.003, 0.003],
    white: [0.97, 0.97, 0.96],
  },
  // A deep, warm slide.
  'voyager-rf': {
    name: 'Voyager RF',
    exposure: 0.15,
    balance: [0.13, -0.02, -0.12],
    contrast: [1.25, 1.22, 1.2],
    depth: 2.8,
    purity: 0.2,
    rich: 0.5,
    black: [0.002, 0.001, 0.003],
    white: [1, 0.955, 0.84],
    turns: [
      [255, 60, 8, 0.25],
      [28, 30, -2, 0.2],
      [130, 50, -10, -0.2],
    ],
    skin: 0.75,
  },
  // An airy film for weddings.
  'aperture-six': {
    name: 'Aperture Six',
    exposure: 1.65,
    balance: [0.1, 0, 0.02],
    contrast: [0.78, 0.76, 0.72],
    depth: 1.6,
    purity: 0.15,
    black: [0.03, 0.036, 0.042],
    white: [1, 0.98, 0.935],
    turns: [
      [125, 64, 38, -0.35],
      [250, 60, -34, -0.2],
      [35, 34, -10, 0.25],
    ],
    skin: 0.8,
  },
  // The disposable camera of a party.
  'snapline-200': {
    name: 'Snapline 200',
    exposure: 0.2,
    balance: [0.02, 0.12, -0.08],
    contrast: [1.3, 1.24, 1.16],
    purity: 0.12,
    rich: 0.2,
    black: [0.005, 0.019, 0.012],
    white: [1, 1, 0.95],
  },
  // A print that lay in a box for decades.
  'compact-nine': {
    name: 'Compact Nine',
    exposure: 0.1,
    contrast: [0.98, 0.98, 0.98],
    depth: 1.8,
    purity: -0.05,
    black: [0.025, 0.025, 0.018],
    white: [0.99, 0.94, 0.8],
    faded: [0.26, 0.05, 0.1],
    skin: 0.65,
  },
  // A plastic camera in summer.
  'flash-square': {
    name: 'Flash Square',
    exposure: 0.35,
    balance: [0.02, 0.06, -0.02],
    contrast: [1.42, 1.2, 0.98],
    purity: 0.3,
    rich: 0.4,
    black: [0.004, 0.022, 0.036],
    white: [1, 0.98, 0.82],
    turns: [
      [260, 50, -30, 0.2],
      [135, 45, 10, -0.2],
    ],
  },
  // An instant picture, creamy and soft.
  'polaris-mini': {
    name: 'Polaris Mini',
    exposure: 0.55,
    balance: [0.03, 0.05, -0.04],
    contrast: [1.02, 0.94, 0.84],
    depth: 1.6,
    purity: 0,
    black: [0.02, 0.042, 0.05],
    white: [0.99, 0.975, 0.88],
    turns: [[255, 55, -26, 0]],
    skin: 0.9,
  },
  // The first digital camera of the family.
  'g-series-7x': {
    name: 'G-Series 7X',
    exposure: 0.5,
    balance: [-0.1, 0, 0.26],
    contrast: [1.32, 1.3, 1.24],
    depth: 2.8,
    purity: -0.08,
    black: [0.001, 0.001, 0.006],
    white: [0.97, 0.99, 1],
  },
  // Slide film in the wrong bath.
  'rx-compact-one': {
    name: 'RX Compact One',
    exposure: 0.2,
    balance: [0, 0.14, -0.06],
    contrast: [1.78, 1.36, 0.76],
    purity: 0.25,
    rich: 0.3,
    black: [0.001, 0.014, 0.058],
    white: [1, 0.985, 0.68],
    turns: [
      [135, 55, 18, 0.2],
      [255, 60, -24, 0.3],
    ],
    skin: 0.7,
    shadows: 0.05,
  },
  // A film that sees leaves as pink.
  'fx-retro-100': {
    name: 'FX Retro 100',
    exposure: 0.35,
    balance: [0.13, -0.08, 0.08],
    contrast: [1.1, 1.12, 0.98],
    purity: 0.1,
    black: [0.012, 0.008, 0.02],
    white: [1, 0.955, 0.96],
    turns: [
      [126, 58, -128, 1],
      [250, 60, -46, 0.3],
    ],
  },
  // A warm portrait in black and white.
  'gr-street': {
    name: 'GR Street',
    exposure: 0.5,
    balance: [0.16, 0, -0.2],
    contrast: [1.02, 1.04, 1.06],
    depth: 1.9,
    silver: [0.52, 0.38, 0.1],
    black: [0.026, 0.015, 0.009],
    white: [1, 0.95, 0.85],
  },
  // The tape of a birthday.
  'handycam-retro': {
    name: 'Handycam Retro',
    takes: 'video',
    exposure: 0.35,
    balance: [-0.04, 0.05, 0.07],
    contrast: [0.9, 0.9, 0.9],
    purity: -0.15,
    black: [0.022, 0.03, 0.044],
    white: [0.9, 0.97, 0.94],
    skin: 0.8,
  },
  // The family's reel.
  'cine-eight': {
    name: 'Cine Eight',
    takes: 'video',
    exposure: 0.4,
    balance: [0.14, 0.03, -0.22],
    contrast: [1.14, 1.06, 0.95],
    purity: 0,
    black: [0.024, 0.014, 0.008],
    white: [1, 0.94, 0.77],
    turns: [
      [250, 60, -24, -0.2],
      [135, 50, -8, -0.2],
    ],
  },
  // The same tape, copied once too often.
  'vhs-wave': {
    name: 'VHS Wave',
    takes: 'video',
    exposure: 0.2,
    balance: [0.14, -0.03, 0.06],
    contrast: [1.02, 0.96, 0.92],
    purity: 0.1,
    black: [0.034, 0.02, 0.042],
    white: [0.95, 0.9, 0.93],
  },
  // Cinema film at night.
  'cinema-pro': {
    name: 'Cinema Pro',
    takes: 'video',
    exposure: -0.1,
    balance: [-0.6, 0.06, 0.24],
    contrast: [1.5, 1.12, 0.86],
    purity: -0.05,
    rich: 0.3,
    black: [0.002, 0.02, 0.03],
    white: [1, 0.96, 0.84],
    turns: [
      [230, 80, -22, 0.1],
      [130, 60, 24, -0.2],
    ],
    skin: 0.6,
  },
}
