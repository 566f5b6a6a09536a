import { hex } from '@server/generator/pixels/colour'
import { emptyPicture, type Values } from '@server/generator/pixels/picture'
import { drawn } from '@server/generator/pixels/svg'
import { dim, dotAt, each, lightOf, pasted, towards, turned } from '@server/generator/templates/drawing'
import type { Shot } from '@server/generator/templates/shot'
import {
  arriving,
  feetOf,
  inFront,
  isCut,
  letters,
  ownFrame,
  shapesOn,
  type Template,
} from '@server/generator/templates/template'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** When the film stops for the introduction. */
const stop = 0.75

/** The film stops, the world turns into a yellow print, and a bar brings their name. */
export const introduction: Template = {
  needs: { seconds: stop + 0.7 },
  words: 'MEET ALEX',
  reach: { held: [stop] },
  async draw(shot, seconds) {
    if (seconds < stop) return shot.frame(seconds)
    const since = seconds - stop
    const { width, height, unit: u } = shot
    const box = shot.where(stop)
    const feet = feetOf(shot, stop)
    const [comes, cut] = [arriving(since / 0.25), isCut(shot, stop)]
    const [ground, dots] = ['#ffd400', '#ff7a00'].map(hex)
    // The dots grow towards the side that is free.
    const isLeftFree = feet.x > width / 2
    const place = each(emptyPicture(width, height, ground), (ink, _, x, y) => {
      const slope = ((x + y * 0.35) / width) * 0.9
      const share = clamp(isLeftFree ? slope - 0.1 : 1 - slope)
      towards(ink, dots!, smoothStep(dotAt(x, y, 15 * u, 0.62 * share), 0.08, -0.08))
    })
    const slide = (1 - arriving((since - 0.12) / 0.3)) * width
    const { bar, name } = await shot.once('name', async () => {
      const text = (await letters('oswald')).block(shot.words, {
        x: width / 2,
        y: height * (height > width ? 0.8 : 0.83),
        width: width * 0.86,
        size: Math.min(width, height) * 0.2,
      })
      const [top, low] = [height * 0.73, height * 0.95]
      return {
        bar: await shapesOn(
          shot,
          `<path d="M0 ${top} L${width} ${top - height * 0.03} V${low - height * 0.03} L0 ${low} Z"/>`,
        ),
        name: await shapesOn(shot, `<g transform="rotate(-1.6 ${width / 2} ${height * 0.82})">${text}</g>`),
      }
    })
    pasted(place, shot.cutOut(stop), {
      from: feet,
      to: { x: mix(feet.x, width / 2, comes), y: mix(feet.y, cut ? height : height * 0.95, comes) },
      scale: (1 + 0.015 * since) * mix(1, Math.min(1.7, (height * 0.85) / (feet.y - box.y)), comes),
      border: { width: 9 * u * comes + 0.01 },
      shadow: 16 * u,
    })
    const shift = Math.round(slide)
    const shown = (mask: Values, at: number, x: number, by: number) =>
      x - by >= 0 && x - by < width ? mask[at - by]! : 0
    return each(place, (ink, at, x) => {
      towards(ink, [0.07, 0.06, 0.09], shown(bar, at, x, -shift))
      towards(ink, [1, 1, 1], shown(name, at, x, shift))
      towards(ink, [1, 1, 1], Math.exp(-since * 14) * 0.9)
    })
  },
}

/** A huge word stands behind them. */
export const bigWord: Template = {
  words: 'SUMMER',
  reach: { held: [0] },
  async draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const { word, edge } = await shot.once('word', () => wordBehind(shot))
    // On a bright place nobody could read white letters.
    const ink = shot.once('ink', () => {
      const { green } = shot.frame(0)
      const over = word.reduce((sum, share, at) => sum + (share > 0.5 ? green[at]! - 0.6 : 0), 0)
      return hex(over > 0 ? '#f0452b' : '#fff8ea')
    })
    const rise = Math.round((1 - arriving(seconds / 0.55)) * 120 * u)
    const shown = arriving(seconds / 0.4)
    const risen = (mask: Values, at: number, y: number) =>
      y >= rise && y - rise < height ? mask[at - rise * width]! : 0
    const place = each(ownFrame(shot, seconds), (colour, at, _, y) => {
      const share = risen(word, at, y)
      dim(colour, 0.86)
      // Letters without any of the place in them would lie on the film instead of standing in it.
      if (share) towards(colour, ink, share * shown * (0.88 + 0.1 * lightOf(colour)))
    })
    const result = inFront(place, shot, seconds)
    return edge ? each(result, (colour, at, _, y) => towards(colour, ink, risen(edge, at, y) * shown)) : result
  },
}

/** Where more of a word is hidden than this, nobody could read it. */
const mostHidden = 0.4

/** The word; where people would hide it, it stands lower, and `edge` is its outline, which runs in front of them too. */
async function wordBehind(shot: Shot): Promise<{ word: Values; edge: Values | null }> {
  const { width, height } = shot
  const box = shot.where(0)
  const isTall = height > width
  const size = isTall ? width * 0.5 : height * 0.62
  // Several words can stand in two lines.
  const room = size * (/\s/.test(shot.words) ? 0.68 : 0.42)
  const font = await letters('oswald')
  const textAt = (share: number) => {
    const y = clamp(box.y + box.height * share, room, height - room)
    return font.block(shot.words, { x: width / 2, y, width: width * 0.94, size })
  }
  const word = await shapesOn(shot, `<g>${textAt(isTall ? 0.2 : 0.3)}</g>`)
  const outline = shot.outline(0)
  const hidden = sumOf(word.map((share, at) => (outline[at]! < 0 ? share : 0)))
  if (hidden < sumOf(word) * mostHidden) return { word, edge: null }
  // Below their faces.
  const lower = textAt(0.7)
  const line = `<g fill="none" stroke="#fff" stroke-width="${4 * shot.unit}">${lower}</g>`
  return { word: await shapesOn(shot, `<g>${lower}</g>`), edge: await shapesOn(shot, line) }
}

/** Rows of a word run past behind them, every second one as an outline. */
export const rows: Template = {
  words: 'DANCE',
  async draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const { high, long, strips } = await shot.once('rows', () => stripsOf(shot.words, u))
    const [ground, paint] = ['#ff4b2b', '#ffe9d6'].map(hex)
    const [outline, person] = [shot.outline(seconds), shot.person(seconds)]
    const place = each(emptyPicture(width, height, ground), (ink, at, x, y) => {
      const row = Math.floor(y / high)
      const shift = (row % 2 ? 1 : -1) * seconds * 190 * u + row * 170 * u
      const column = Math.floor(turned((x + shift) / long) * long)
      towards(ink, paint!, strips[row % 2]![(y % high) * long + column]!)
      // People need a shade around them, or they would drown in the letters.
      dim(ink, 1 - 0.28 * Math.exp(-Math.max(0, outline[at]!) / (16 * u)) * (1 - person[at]!))
    })
    return inFront(place, shot, seconds)
  },
}

/** One word, filled and as an outline, as long as it is with the room to the next one. */
async function stripsOf(words: string, unit: number) {
  const font = await letters('oswald')
  const high = Math.round(104 * unit)
  const long = Math.round(Math.max(1.5, words.length * 0.58 + 0.2) * high)
  const text = font.block(words, { x: long / 2, y: high / 2, width: long * 0.94, size: high * 1.06 })
  const strip = async (shapes: string) => (await drawn(long, high, `0 0 ${long} ${high}`, shapes)).alpha!
  return {
    ...{ high, long },
    strips: [
      await strip(`<g fill="#fff">${text}</g>`),
      await strip(`<g fill="none" stroke="#fff" stroke-width="${2.6 * unit}">${text}</g>`),
    ],
  }
}

/** Words circle their waist, behind them and in front. */
export const orbit: Template = {
  words: 'GOOD VIBES',
  async draw(shot, seconds) {
    const { height } = shot
    const box = shot.where(seconds)
    const ring = await shot.once('ring', () => ringOf(shot))
    const [x0, y0] = [box.x + box.width / 2, box.y + Math.min(box.height, height - box.y) * 0.55]
    const inkAt = (x: number, y: number, side: -1 | 1): number => {
      const across = (x - x0) / ring.radius
      if (Math.abs(across) >= 1) return 0
      const deep = Math.sqrt(1 - across * across) * side
      const row = (y - y0 - deep * ring.radius * 0.2 + across * ring.radius * 0.1) / (1 + 0.16 * deep) + ring.high / 2
      if (row < 0 || row >= ring.high) return 0
      const turn = (0.5 - Math.atan2(deep, across) / (2 * Math.PI) + seconds * 0.16) * ring.repeats
      const column = Math.floor(turned(turn) * ring.long)
      return ring.mask[Math.floor(row) * ring.long + column]! * smoothStep(Math.abs(across), 1, 0.96)
    }
    const person = shot.person(seconds)
    const [light, shade] = ['#fff04d', '#c9a500'].map(hex)
    return each(ownFrame(shot, seconds), (ink, at, x, y) => {
      const free = 1 - person[at]!
      dim(ink, 1 - 0.34 * free)
      if (free) towards(ink, shade!, inkAt(x, y, -1) * free)
      towards(ink, light!, inkAt(x, y, 1))
    })
  },
}

async function ringOf(shot: Shot) {
  const [box, u] = [shot.where(0), shot.unit]
  const high = Math.round(clamp(box.height * 0.2, 74 * u, 120 * u))
  const radius = Math.min(shot.width * 0.47, Math.max(box.width * 1.05, box.height * 0.55))
  const words = `${shot.words} •`
  const long = Math.round(high * Math.max(2, words.length * 0.55))
  const text = (await letters('lexend')).block(words, {
    x: long / 2,
    y: high / 2,
    width: long * 0.94,
    size: high * 0.9,
  })
  const mask = (await drawn(long, high, `0 0 ${long} ${high}`, `<g fill="#fff">${text}</g>`)).alpha!
  // A word that is cut off would show where the ring begins.
  return { high, radius, long, mask, repeats: Math.max(1, Math.round((2 * Math.PI * radius) / long)) }
}
