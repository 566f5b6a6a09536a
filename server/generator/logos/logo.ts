/*
 * Turns an order into a finished square picture. The words of the order choose a mark, a style and
 * perhaps colours; the style then draws them as svg, which becomes pixels at the end. Chance comes
 * from one seeded source, drawn from in a fixed order, so an extra draw anywhere changes what
 * follows.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import { lettersOf } from '@server/generator/logos/lettering'
import {
  contrast,
  type LogoStyle,
  lightness,
  logoStyles,
  type Mark,
  type Palette,
} from '@server/generator/logos/styles'
import { hex, mixed } from '@server/generator/pixels/colour'
import type { Picture } from '@server/generator/pixels/picture'
import { randomFrom, seedOf } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import { colours } from '@server/generator/words/vocabulary'
import { readWish } from '@server/generator/words/wish'

export interface LogoOrder {
  description: string
  keywords: string[]
  style: string
  /** Empty for a logo without words. */
  name: string
  /** Each version of the same order looks different. */
  version: number
}

/**
 * Pixels along an edge. The styles draw in units of 1000, so they don't depend on this.
 */
const side = 1024

const styleWords: Record<LogoStyle, string> = {
  minimal: 'minimal flat',
  gradient: 'gradient',
  line: 'line-art line',
  badge: 'badge',
  mascot: 'mascot',
  vintage: 'vintage crest retro',
  neon: 'neon',
  solid: '3d glossy',
  monogram: 'monogram initials',
  geometric: 'geometric triangle',
  brush: 'brush hand-painted',
  pixel: 'pixel 8-bit',
}

/** Draws a mark for what a company does, with its name, in one of the styles. */
export async function logoOf(order: LogoOrder): Promise<{ picture: Picture; fits: boolean }> {
  const folder = join(contentFolder(), 'packages/funnel_logomaker/assets/logo_maker')
  const marks: Record<string, Mark & { words: string }> = JSON.parse(await readFile(join(folder, 'marks.json'), 'utf8'))
  const words = Object.fromEntries(Object.entries(marks).map(([key, mark]) => [key, mark.words]))
  const wish = readWish([...order.keywords, order.description].join('. '))
  const found = wish.all(words)
  // Keywords and style are not part of the seed.
  const random = randomFrom(seedOf(order.description, order.name, order.version))
  const abstract = ['star', 'infinity', 'sparkle', 'diamond', 'leaf', 'lightning']
  const choice = found.length ? found : abstract
  // Versions walk through the marks found: with two of them, version 2 is back at the first.
  // Without any, chance picks where in the abstract ones to start.
  const mark = marks[choice[(order.version + (found.length ? 0 : Math.floor(random() * 6))) % choice.length]!]!

  const style = readWish(order.style).find(styleWords) ?? readWish(order.description).find(styleWords) ?? 'minimal'
  const { font, palettes, draw } = logoStyles[style]
  const [paper, ...inks] = palettes[(order.version + Math.floor(random() * palettes.length)) % palettes.length]!
  // Colours too close to the paper in lightness are dropped, such as yellow on white with 0.11.
  const wanted = wish.all(colours).filter((colour) => contrast(colour, paper) > 0.25)
  const palette: Palette = wanted[0] ? [paper, wanted[0], wanted[1] ?? companion(wanted[0], paper)] : [paper, ...inks]
  const shapes = await draw({ mark, name: order.name, letters: await lettersOf(font, folder), palette, random })
  return { picture: await drawn(side, side, '0 0 1000 1000', shapes), fits: found.length > 0 }
}

/** The same colour, further away from the paper. */
function companion(colour: string, paper: string): string {
  const away = mixed(hex(colour), lightness(paper) > 0.5 ? [0.05, 0.06, 0.14] : [1, 1, 1], 0.5)
  // Without the padding a part of 8 would give one digit and a broken colour.
  return `#${away
    .map((part) =>
      Math.round(part * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
}
