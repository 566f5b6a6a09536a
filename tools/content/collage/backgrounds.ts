/**
 * Draws the collage backgrounds as SVG text, one complete square document for each name. The
 * pattern helpers (gradients, tiles, hills, rays and scattered shapes) each put their content over
 * a filled ground and pass it through `drawing`. Randomness comes from a seeded generator, so the
 * same seed gives the same text on each run. The paths in `hills` and `rays` and the spacing in
 * `shapes` are written for a side of 1200, so this number cannot change alone.
 */
const side = 1200

/**
 * Each call advances the state held in the closure and returns it as a fraction from 0 up to, but
 * not including, 1. Seed 5 first gives 5517588570 % 2^31 = 1222621274, which is about 0.569.
 */
function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state / 2 ** 31
  }
}

const drawing = (content: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 ${side} ${side}">${content}</svg>\n`

const ground = (fill: string): string => `<rect width="${side}" height="${side}" fill="${fill}"/>`

const gradient = (from: string, ...to: string[]): string => {
  // Spreads the stops evenly: three colours lie at 0, 0.5 and 1. At least one colour must follow
  // `from`, or the offset would be 0 / 0.
  const stops = [from, ...to].map((colour, index) => `<stop offset="${index / to.length}" stop-color="${colour}"/>`)
  return drawing(
    `<linearGradient id="g" x1="0" y1="0" x2="0.6" y2="1">${stops.join('')}</linearGradient>${ground('url(#g)')}`,
  )
}

/** Fills the ground with copies of a tile. */
const tiled = (fill: string, tile: number, content: string, turn = 0): string =>
  drawing(
    `<pattern id="p" width="${tile}" height="${tile}" patternUnits="userSpaceOnUse" patternTransform="rotate(${turn})">${content}</pattern>${ground(fill)}${ground('url(#p)')}`,
  )

/**
 * All shapes draw from one generator in turn, so one more call to `random` in a `shape` moves
 * everything after it.
 */
const scattered = (
  fill: string,
  seed: number,
  count: number,
  shape: (random: () => number, index: number) => string,
) => {
  const random = randomFrom(seed)
  return drawing(ground(fill) + Array.from({ length: count }, (_, index) => shape(random, index)).join(''))
}

/**
 * Rounding can reach 1200 itself, so a shape may sit on the edge and be cut off by the view box.
 */
const place = (random: () => number): number => Math.round(random() * side)

const blobs = (fill: string, seed: number, ...colours: string[]): string =>
  scattered(fill, seed, colours.length * 2, (random, index) => {
    // From 180 to 440. It is drawn before the two coordinates, and swapping the calls would give
    // another picture for the same seed.
    const radius = 180 + Math.round(random() * 260)
    return `<circle cx="${place(random)}" cy="${place(random)}" r="${radius}" fill="${colours[index % colours.length]}" opacity="0.55"/>`
  })

const hills = (sky: string, ...colours: string[]): string =>
  drawing(
    ground(sky) +
      colours
        .map((colour, index) => {
          // Levels go down the page at 420, 610, 800 and 990, and each hill covers the lower part
          // of the one before. The swing changes sign, so neighbouring hills curve in opposite
          // ways.
          const [level, swing] = [420 + index * 190, index % 2 ? 130 : -130]
          return `<path d="M0 ${level}C300 ${level - swing} 450 ${level - swing} 600 ${level}S900 ${level + swing} 1200 ${level}V1200H0z" fill="${colour}"/>`
        })
        .join(''),
  )

/**
 * Twelve wedges of 15 degrees with equal gaps. The radius of 900 exceeds the distance from centre
 * to corner, about 849, so the rays run past the edges.
 */
const rays = (fill: string, ray: string): string =>
  drawing(
    ground(fill) +
      `<path fill="${ray}" d="${Array.from({ length: 12 }, (_, index) => {
        const point = (angle: number) =>
          `${Math.round(600 + 900 * Math.cos(angle))} ${Math.round(600 + 900 * Math.sin(angle))}`
        const start = (index * Math.PI) / 6
        return `M600 600L${point(start)} ${point(start + Math.PI / 12)}z`
      }).join('')}"/>`,
  )

/**
 * This path and the next two are drawn around 0 0, so that `rotate` turns them on the spot before
 * `translate` moves them.
 */
const leaf = 'M0-46C30-20 30 20 0 46-30 20-30-20 0-46z'
const heart = 'M0 34C-52-4-34-40-12-34-4-32 0-24 0-18 0-24 4-32 12-34 34-40 52-4 0 34z'
const star = 'M0-40 10-12 40-10 16 8 24 38 0 20-24 38-16 8-40-10-10-12z'

const shapes = (fill: string, seed: number, path: string, ...colours: string[]): string =>
  scattered(fill, seed, 60, (random, index) => {
    const [row, column] = [Math.floor(index / 8), index % 8]
    // Odd rows shift by half a step, as in brickwork: index 9 is row 1, column 1, and lands at 280
    // 200.
    const [x, y] = [column * 160 + (row % 2) * 80 + 40, row * 160 + 40]
    // From -30 to 30 degrees; the first leaf, with 0.569 from seed 5, turns by 4.
    const angle = Math.round(random() * 60 - 30)
    return `<path d="${path}" transform="translate(${x} ${y})rotate(${angle})" fill="${colours[index % colours.length]}"/>`
  })

export const collageBackgrounds: Readonly<Record<string, string>> = {
  blush: gradient('#ffe3ec', '#ffc2d1', '#fb9fb4'),
  dawn: gradient('#ffd9a0', '#ff9e9e', '#9d7bd8'),
  lagoon: gradient('#d6fff6', '#7fd8d4', '#2b7a9e'),
  night: gradient('#3b3f7a', '#1c2150', '#0c1030'),
  meadow: gradient('#f4ffd6', '#b8e28a', '#5fa86a'),
  sand: gradient('#fff6e6', '#f0d9b5', '#d3ae82'),
  steel: gradient('#f2f5f9', '#c3cddb', '#8492a8'),
  plum: gradient('#f1d7ff', '#b787e0', '#5e3a8c'),
  dots: tiled(
    '#fff4e4',
    80,
    '<circle cx="20" cy="20" r="11" fill="#ff9a76"/><circle cx="60" cy="60" r="11" fill="#ff9a76"/>',
  ),
  pearls: tiled('#22304f', 60, '<circle cx="30" cy="30" r="6" fill="#dfe8ff"/>', 45),
  stripes: tiled('#fdfcf7', 80, '<path d="M0 0H40V80H0z" fill="#9cc9c2"/>', 45),
  awning: tiled('#fffaf5', 120, '<path d="M0 0H60V120H0z" fill="#f0706a"/>'),
  gingham: tiled('#ffffff', 100, '<path d="M0 0H50V100H0zM0 0H100V50H0z" fill="#6f9bd8" opacity="0.45"/>'),
  squared: tiled('#fbfaf4', 60, '<path d="M60 0H0V60" fill="none" stroke="#b9cfe0" stroke-width="2"/>'),
  zigzag: tiled(
    '#fff9d9',
    120,
    '<path d="M-10 40 30 0 90 60 130 20M-10 100 30 60 90 120 130 80" fill="none" stroke="#f2b632" stroke-width="14"/>',
  ),
  scales: tiled(
    '#e2f3f5',
    120,
    '<g fill="none" stroke="#3d8f9b" stroke-width="6"><circle cx="60" cy="0" r="56"/><circle cx="0" cy="60" r="56"/><circle cx="120" cy="60" r="56"/></g>',
  ),
  hills: hills('#fde8cf', '#f6bd8b', '#e08e79', '#9c6b8a', '#54497a'),
  sea: hills('#dff5ff', '#a9dcf2', '#6bb8dc', '#3c86ba', '#1f5a8f'),
  pebbles: blobs('#f7efe5', 11, '#e5b299', '#b4838d', '#8fb9a8', '#fcd0ba'),
  bokeh: blobs('#1d1a3a', 23, '#ff8fa3', '#ffd166', '#7cc6fe', '#b388eb'),
  sunshine: rays('#ffe9a8', '#ffd562'),
  circus: rays('#fdf3ee', '#f4978e'),
  leaves: shapes('#f1f6ea', 5, leaf, '#7fae7a', '#a9c88e', '#4f8a68'),
  hearts: shapes('#fff0f3', 7, heart, '#ff8fa3', '#ffb3c1', '#e5566d'),
  stars: shapes('#182047', 9, star, '#ffe28a', '#ffffff', '#9db4ff'),
  party: scattered('#fffdf8', 31, 220, (random, index) => {
    const colour = ['#ff6b6b', '#ffd93d', '#4dabf7', '#69db7c', '#b197fc'][index % 5]
    // Draws x, y and the turn, in this order. The piece turns about its own corner, not its
    // middle.
    return `<rect width="26" height="10" rx="3" transform="translate(${place(random)} ${place(random)})rotate(${Math.round(random() * 180)})" fill="${colour}"/>`
  }),
}
