import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import opentype, { type Font } from 'opentype.js'

export type FontName = 'baloo' | 'lexend' | 'oswald' | 'pacifico' | 'pixel' | 'playfair'

export interface Place {
  /** The middle of the text. */
  x: number
  y: number
  /** No line gets wider; longer names are set in two lines or smaller. */
  width: number
  size: number
  /** Between letters, in shares of the size. */
  spacing?: number
}

/** Sets text as shapes without a colour of their own, so that a group around them paints them. */
export interface Letters {
  block(text: string, place: Place): string
  /** Around the top of a circle. */
  arc(text: string, circle: Place & { radius: number }): string
}

const fonts = new Map<string, Promise<Font>>()

export async function lettersOf(name: FontName, folder: string): Promise<Letters> {
  const file = join(folder, 'fonts', `${name}.woff`)
  if (!fonts.has(file)) {
    const read = readFile(file).then((bytes) => opentype.parse(new Uint8Array(bytes).buffer))
    fonts.set(file, read)
    read.catch(() => fonts.delete(file))
  }
  return setIn(await fonts.get(file)!)
}

function setIn(font: Font): Letters {
  const knows = (text: string) => [...text].every((letter) => font.charToGlyphIndex(letter) > 0)
  const widthOf = (text: string, spacing: number) =>
    knows(text)
      ? font.getAdvanceWidth(text, 1000, { letterSpacing: spacing }) / 1000 - spacing
      : [...text].reduce((sum, letter) => sum + (letter > '\u2e80' ? 1 : 0.62), 0)
  const capitals = (font.tables.os2?.sCapHeight || font.unitsPerEm * 0.7) / font.unitsPerEm

  return {
    block(text, { x, y, width, size, spacing = 0 }) {
      const whole = widthOf(text, spacing)
      const lines = whole * size > width * 1.35 ? halves(text) : [text]
      const widths = lines.map((line) => widthOf(line, spacing))
      const fitting = Math.min(lines.length > 1 ? size * 0.72 : size, width / Math.max(...widths))
      return lines
        .map((line, index) => {
          const middle = y + (index - (lines.length - 1) / 2) * fitting * 1.12
          const base = middle + (capitals * fitting) / 2
          if (!knows(line)) return systemText(line, x, base, fitting)
          const start = x - (widths[index]! * fitting) / 2
          return shape(font.getPath(line, start, base, fitting, { letterSpacing: spacing }).toPathData(1))
        })
        .join('')
    },
    arc(text, { x, y, width, size, spacing = 0, radius }) {
      const whole = widthOf(text, spacing)
      const fitting = Math.min(size, width / whole)
      // The letters stand on the inner circle, so that their middle lies on the asked one.
      const foot = radius - (capitals * fitting) / 2
      let at = -whole / 2
      return [...text]
        .map((letter) => {
          const own = widthOf(letter, 0)
          const turn = (((at + own / 2) * fitting) / radius) * (180 / Math.PI)
          at += own + spacing
          const sign = knows(letter)
            ? shape(font.getPath(letter, (-own * fitting) / 2, 0, fitting).toPathData(1))
            : systemText(letter, 0, 0, fitting)
          return `<g transform="translate(${x} ${y}) rotate(${turn.toFixed(2)}) translate(0 ${-foot})">${sign}</g>`
        })
        .join('')
    },
  }
}

const shape = (path: string) => `<path d="${path}"/>`

/** Scripts that the bundled fonts lack are set in a font of the machine. */
const systemText = (text: string, x: number, y: number, size: number) =>
  `<text x="${x}" y="${y}" font-family="sans-serif" font-weight="700" font-size="${size}" text-anchor="middle">${escaped(text)}</text>`

const escaped = (text: string) => text.replace(/[<>&]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** Cut at the space nearest to the middle; a single word stays whole. */
function halves(text: string): string[] {
  const spaces = [...text.matchAll(/\s+/g)].map(({ index }) => index)
  if (!spaces.length) return [text]
  const off = (at: number) => Math.abs(at - text.length / 2)
  const cut = spaces.reduce((best, at) => (off(at) < off(best) ? at : best))
  return [text.slice(0, cut), text.slice(cut).trim()]
}
