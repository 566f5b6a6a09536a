import type { Preset } from '@/engine/film/texts/preset'
import { byHand } from './byHand'
import { cinema } from './cinema'
import { clean } from './clean'
import { glitches } from './glitches'
import { neon } from './neon'
import { plates } from './plates'
import { playful } from './playful'
import { popping } from './popping'
import { stickers } from './stickers'
import { typing } from './typing'

const presets: Readonly<Record<string, Preset>> = {
  ...clean,
  ...popping,
  ...plates,
  ...byHand,
  ...typing,
  ...stickers,
  ...neon,
  ...playful,
  ...cinema,
  ...glitches,
}

/** By the names of their files, which stored films know, in the order in which they are offered. */
const names: Readonly<Record<string, string>> = {
  lift: 'Lift (text)',
  focus: 'Focus (effect)',
  cut: 'Cut (text)',
  stretch: 'Stretch',
  pop: 'Pop (animation)',
  sing: 'Sing (text)',
  blocks: 'Blocks (text)',
  slam: 'Slam (text)',
  bar: 'Bar (text)',
  pill: 'Pill (text)',
  lime: 'Lime (text)',
  place: 'Place (text)',
  horizon: 'Horizon',
  note: 'Note (text)',
  highlighter: 'Highlighter',
  ring: 'Ring (text)',
  typewriter: 'Typewriter',
  message: 'Message (text)',
  arcade: 'Arcade|Arcade|Arcade|Arcade|Arcade|Arcade',
  search: 'Search (text)',
  sticker: 'Sticker (text)',
  comic: 'Comic (effect)',
  groovy: 'Groovy',
  neon: 'Neon (effect)',
  open_late: 'Open late',
  bounce: 'Bounce',
  fill_up: 'Fill up',
  party: 'Party|Party|Fête|Fiesta|Festa|Festa',
  jelly: 'Jelly',
  swing: 'Swing',
  credits: 'Credits (text)',
  feature: 'Feature (text)',
  storybook: 'Storybook',
  glitch: 'Glitch (transition)',
  secret: 'Secret (text)',
}

export const movingTexts = Object.entries(names).map(([file, name]) => ({ file, name, preset: presets[file]! }))
