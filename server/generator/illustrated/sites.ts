// Places that people have built for many: a pier, a station and a stadium.
import { land, sea } from '@server/generator/illustrated/land'
import { boards, box, fade, put, solid, times } from '@server/generator/illustrated/pen'
import { type Place, tinted, type Wishes } from '@server/generator/illustrated/sky'

/** Planks over the water, with posts along their edge. */
export function pier(wishes: Wishes): Place {
  const { width: w, height: h, light, side, has } = wishes
  const edge = 0.76
  const [lit, dark, post] = ['#c99b6a', '#9a6d46', '#7d5638'].map((code) => tinted(code, light))
  const posts = times(5, (one) => {
    const x = w * (0.06 + one * 0.22)
    return `<rect x="${x - w * 0.014}" y="${h * (edge - 0.085)}" width="${w * 0.028}" height="${h * 0.11}" rx="${w * 0.008}" fill="${post}"/>`
  })
  const rope = times(4, (one) => {
    const x = w * (0.06 + one * 0.22)
    return `<path d="M${x} ${h * (edge - 0.06)}q${w * 0.11} ${h * 0.05} ${w * 0.22} 0" stroke="#e9dcc0" stroke-width="${h * 0.008}" fill="none"/>`
  })
  const isEmpty = !has('boat', 'boats', 'ship', 'ships', 'sailboat', 'yacht')
  const boat = isEmpty ? put('sailboat', { x: w * (0.5 + side * 0.32), y: h * 0.66, height: h * 0.2 }) : ''
  return {
    ...sea(wishes, false),
    back: [
      solid(boat),
      `<defs>${fade('deck', [
        [0, dark!],
        [1, lit!],
      ])}</defs>`,
      box(0, h * edge, w, h * 0.3, 'url(#deck)'),
      boards(wishes, edge),
      box(0, h * edge, w, h * 0.012, lit!),
      solid(rope.join('') + posts.join('')),
    ].join(''),
    floor: 0.91,
    water: 0.7,
  }
}

/** A train waits behind the platform. */
export function station(wishes: Wishes): Place {
  const { width: w, height: h, light } = wishes
  const colour = (code: string) => tinted(code, light)
  const pane = light.lamps ? '#ffdf9a' : colour('#b9dceb')
  const windows = times(6, (one) =>
    one === 2
      ? box(w * 0.355, h * 0.36, w * 0.11, h * 0.28, colour('#a83a36'), `rx="${w * 0.012}"`) +
        box(w * 0.38, h * 0.39, w * 0.06, h * 0.11, pane, `rx="${w * 0.01}"`)
      : box(w * (0.01 + one * 0.17), h * 0.38, w * 0.125, h * 0.12, pane, `rx="${w * 0.015}"`),
  )
  const train =
    box(-w * 0.1, h * 0.31, w * 1.2, h * 0.35, colour('#cf4d43'), `rx="${w * 0.03}"`) +
    box(-w * 0.1, h * 0.535, w * 1.2, h * 0.03, colour('#f3e6cc')) +
    windows.join('')
  const posts = [0.12, 0.88].map((x) => box(w * (x - 0.011), h * 0.1, w * 0.022, h * 0.62, colour('#3f5a66')))
  return {
    back: [
      solid(train),
      `<defs>${fade('platform', [
        [0, colour('#a9a6a4')],
        [1, colour('#d2cdc6')],
      ])}</defs>`,
      box(0, h * 0.67, w, h * 0.4, 'url(#platform)'),
      box(0, h * 0.67, w, h * 0.012, colour('#f4f0e8')),
      box(0, h * 0.705, w, h * 0.014, colour('#f0bf3c')),
      solid(
        box(-w * 0.05, h * 0.03, w * 1.1, h * 0.085, colour('#4f707c'), `rx="${w * 0.01}"`) +
          posts.join('') +
          put('ten-oclock', { x: w * 0.5, y: h * 0.25, height: h * 0.12 }),
      ),
    ].join(''),
    country: { kind: 'sky' },
    ...{ floor: 0.9, horizon: 0.67, room: 0.62 },
  }
}

/** A pitch before ranks of people who watch. */
export function stadium(wishes: Wishes): Place {
  const { width: w, height: h, light, random } = wishes
  const colour = (code: string) => tinted(code, light)
  const shirts = ['#d8433a', '#3f7fc0', '#f2c14a', '#f4f1ea', '#4f9a5a', '#8a5fb8'].map(colour)
  const ranks = times(9, (row) => {
    const y = h * (0.31 + row * 0.027)
    const people = times(46, (one) => {
      const x = (w * (one + (row % 2) / 2)) / 45
      const shirt = shirts[Math.floor(random() * shirts.length)]!
      return `<rect x="${(x - w * 0.008).toFixed(1)}" y="${y.toFixed(1)}" width="${(w * 0.016).toFixed(1)}" height="${(h * 0.02).toFixed(1)}" rx="${(w * 0.005).toFixed(1)}" fill="${shirt}"/><circle cx="${x.toFixed(1)}" cy="${(y - h * 0.002).toFixed(1)}" r="${(w * 0.0062).toFixed(1)}" fill="${colour(one % 3 ? '#dba47e' : '#8a5a3e')}"/>`
    })
    return box(0, y + h * 0.012, w, h * 0.018, colour('#7d8796')) + people.join('')
  })
  const stripes = times(6, (one) => {
    const [from, to] = [0.58 + 0.42 * (one / 6) ** 1.7, 0.58 + 0.42 * ((one + 1) / 6) ** 1.7]
    return box(0, h * from, w, h * (to - from) + 1, colour(one % 2 ? '#63a84c' : '#4f9440'))
  })
  const lamps = [0.1, 0.9].map(
    (x) =>
      `${box(w * (x - 0.006), h * 0.08, w * 0.012, h * 0.24, colour('#6d7683'))}${box(w * (x - 0.06), h * 0.04, w * 0.12, h * 0.065, '#fff8dc', `rx="${w * 0.01}"`)}`,
  )
  return {
    ...land(wishes, 'meadow'),
    back: [
      solid(lamps.join('')),
      box(0, h * 0.285, w, h * 0.3, colour('#8d96a5')),
      ranks.join(''),
      box(0, h * 0.545, w, h * 0.045, colour('#2f5f9a')),
      stripes.join(''),
      `<path d="M0 ${h * 0.66}H${w}M${w * 0.5} ${h * 0.66}L${w * 0.5} ${h * 0.59}" stroke="#fff" stroke-opacity=".8" stroke-width="${h * 0.006}"/>`,
    ].join(''),
    country: { kind: 'sky' },
    ...{ floor: 0.88, horizon: 0.58 },
  }
}
