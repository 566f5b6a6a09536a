import type { Polish } from '@server/generator/nails/polish'

const heart = (x: number, y: number, size: number, fill: string) =>
  `<path transform="translate(${x} ${y}) scale(${size})" fill="${fill}" d="M0 9C-14-1-9-11 0-5 9-11 14-1 0 9"/>`

function daisy(x: number, y: number, size: number): string {
  const petal = (turn: number) =>
    `<ellipse transform="translate(${x} ${y}) rotate(${turn}) scale(${size})" cy="-8" rx="5" ry="7" fill="#fff"/>`
  return `${[0, 72, 144, 216, 288].map(petal).join('')}<circle cx="${x}" cy="${y}" r="${size * 3.6}" fill="#f2c14b"/>`
}

/** Shapes lie in a box 100 wide with the tip of the nail at its top. */
export const nailLooks: { readonly [id: string]: Polish } = {
  'red-polish': { colour: [0.74, 0.03, 0.08] },
  'nude-polish': { colour: [0.87, 0.64, 0.57] },
  'french-tips': {
    colour: [0.95, 0.74, 0.71],
    cover: 0.45,
    art: (length) => `<path fill="#efebe4" d="M-5-5H105V${length * 0.3}Q50 ${length * 0.12} -5 ${length * 0.3}Z"/>`,
  },
  'black-polish': { colour: [0.035, 0.03, 0.04] },
  'cobalt-polish': { colour: [0.05, 0.16, 0.72] },
  'gold-glitter': { colour: [0.86, 0.66, 0.36], finish: 'glitter' },
  chrome: { colour: [0.8, 0.78, 0.82], finish: 'chrome' },
  mint: { colour: [0.67, 0.9, 0.8] },
  lilac: { colour: [0.78, 0.7, 0.93], finish: 'matte' },
  'little-hearts': {
    colour: [0.98, 0.85, 0.87],
    art: (length) =>
      heart(50, length * 0.5, 3, '#c8102e') +
      heart(22, length * 0.2, 1.3, '#c8102e') +
      heart(78, length * 0.78, 1.3, '#c8102e'),
  },
  daisies: {
    colour: [0.45, 0.68, 0.88],
    art: (length) => daisy(32, length * 0.3, 1.7) + daisy(72, length * 0.62, 1.5) + daisy(25, length * 0.85, 1.1),
  },
}
