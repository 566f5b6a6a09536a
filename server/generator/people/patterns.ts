/*
 * Draws cloth as SVG markup for one square of 100 by 100 that can be laid side by side without a
 * seam. The ground is painted first, then bands, dots or irregular shapes over it. Irregular
 * shapes are placed by a seeded random source, and their copies across the edges are drawn along
 * with them. Seeds are fixed, so the same colours give the same tile, but one draw more, fewer or
 * in another order changes all that is drawn after it.
 */
import { mixed } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { type Random, randomFrom } from '@server/generator/pixels/random'
import { clamp } from '@/platform/numbers'

export type Pattern = 'plain' | 'stripes' | 'pinstripes' | 'dots' | 'checks' | 'flowers' | 'leopard' | 'camouflage'

/** One repeat of a pattern, drawn in a square of 100. */
export interface Tile {
  /** How many sizes of the face it is wide. */
  span: number
  /**
   * SVG elements without a surrounding svg, in painting order: the opaque ground comes first, or
   * it would cover the rest.
   */
  shapes: string
  /** Each column of repeats lies this share of one lower than the last, so that no rows show. */
  drop?: number
}

/**
 * Copies over the edges, distances between places and the finished tile must share this value, or
 * shapes break at the seam between two columns.
 */
const drop = 0.38

/**
 * Channels run from 0 to 1. The clamp matters because `toned` with a factor above 1 can push a
 * bright channel past the end.
 */
const css = (colour: Colour) => `rgb(${colour.map((value) => Math.round(clamp(value) * 255)).join(' ')})`
const toned = (colour: Colour, by: number): Colour => colour.map((value) => value * by) as unknown as Colour

/**
 * Plain cloth needs no tile, so callers must expect null. The switch has no default: a new pattern
 * needs its own case here.
 */
export function tileOf(pattern: Pattern, colour: Colour, second: Colour): Tile | null {
  const other = css(second)
  const back = `<rect width="100" height="100" fill="${css(colour)}"/>`
  switch (pattern) {
    case 'plain':
      return null
    case 'stripes':
      // The band leaves 25 free above and below, which join with the next repeat to 50, so stripe
      // and ground are equally wide.
      return { span: 0.26, shapes: `${back}<rect y="25" width="100" height="50" fill="${other}"/>` }
    case 'pinstripes':
      return { span: 0.13, shapes: `${back}<rect x="46" width="9" height="100" fill="${other}" fill-opacity=".8"/>` }
    case 'dots': {
      const dot = (x: number, y: number) => `<circle cx="${x}" cy="${y}" r="13" fill="${other}"/>`
      // With radius 13 both dots stay inside the square (12 to 38 and 62 to 88), so they need no
      // copies over the edges.
      return { span: 0.3, shapes: back + dot(25, 25) + dot(75, 75) }
    }
    case 'checks': {
      // Woven: where both bands cross the colour is full, where one crosses the ground it is half.
      const band = (place: string, opacity: number) => `<rect ${place} fill="${other}" fill-opacity="${opacity}"/>`
      // The bands are translucent so that they add up: one alone covers 0.62, two crossing cover 1
      // - 0.38 * 0.38, about 0.86.
      const wide = band('width="50" height="100"', 0.62) + band('width="100" height="50"', 0.62)
      const fine = band('x="73" width="3.5" height="100"', 0.45) + band('y="73" width="100" height="3.5"', 0.45)
      return { span: 0.46, shapes: back + wide + fine }
    }
    case 'flowers':
      return { span: 0.95, shapes: back + flowers(colour, second), drop }
    case 'leopard':
      return { span: 0.75, shapes: back + rosettes(colour, second), drop }
    case 'camouflage':
      return { span: 1.5, shapes: back + patches(colour, second), drop }
  }
}

/** Small discs that each throw back their own share of the light: red tells how much, green how far a disc gleams. */
export function sequinTile(): Tile {
  const random = randomFrom(3)
  const rows = 16
  const side = 100 / rows
  const discs = Array.from({ length: rows * rows * 2 }, (_, index) => {
    // Rows lie half a disc apart and every second one is shifted by half a disc, like bricks.
    // Index 17 has row 0.5 and column 1, which gives x 9.375 and y 3.125. The 32 half rows are an
    // even number, so the shift also fits at the seam.
    const [row, column] = [Math.floor(index / rows) / 2, index % rows]
    const [x, y] = [(column + (Math.floor(index / rows) % 2) / 2) * side, row * side]
    const light = random()
    // Only the brightest fifth gleams, rising from 0: a light of 0.9 gives a gleam of 0.5.
    const gleam = light > 0.8 ? (light - 0.8) * 5 : 0
    const fill = css([0.25 + light * 0.6, gleam, 0])
    const rim = css([0.12 + light * 0.3, 0, 0])
    return repeated(
      x,
      y,
      side,
      0,
      `<circle r="${side * 0.52}" fill="${rim}"/><circle cx="-.3" cy="-.3" r="${side * 0.42}" fill="${fill}"/>`,
    )
  })
  return { span: 0.55, shapes: `<rect width="100" height="100" fill="#300"/>${discs.join('')}` }
}

/** A shape of a tile; what crosses an edge comes in again on the other side. */
function repeated(x: number, y: number, size: number, fall: number, shape: string, turn = 0): string {
  const places = [-1, 0, 1].flatMap((column) =>
    [-2, -1, 0, 1, 2].map((row) => [x + column * 100, y + (row + column * fall) * 100] as const),
  )
  // `size` must be at least the reach of the shape from its centre, or a copy that still shows is
  // dropped. With size 16 and fall 0.38, a shape at (98, 50) is drawn there and at (-2, 12) and
  // (-2, 112).
  const isSeen = (place: number) => place > -size && place < 100 + size
  return places
    .filter(([left, top]) => isSeen(left) && isSeen(top))
    .map(([left, top]) => `<g transform="translate(${left} ${top}) rotate(${turn})">${shape}</g>`)
    .join('')
}

/** Places that keep their distance from each other, also over the edges of the tile, larger ones first. */
function scattered(random: Random, sizes: readonly number[], apart: number): [x: number, y: number, size: number][] {
  const places: [number, number, number][] = []
  for (let tries = 0; tries < 4000 && places.length < sizes.length; tries++) {
    // The next size is tried only once the current one has found room, so large ones get the empty
    // tile. After 4000 tries the list may stay shorter than `sizes`.
    const [x, y, size] = [random() * 100, random() * 100, sizes[places.length]!]
    const isFree = ([a, b, other]: (typeof places)[number]) =>
      [-1, 0, 1].every((column) =>
        [-2, -1, 0, 1, 2].every(
          (row) => Math.hypot(a + column * 100 - x, b + (row + column * drop) * 100 - y) > (size + other) * apart,
        ),
      )
    if (places.every(isFree)) places.push([x, y, size])
  }
  return places
}

const times = (many: number, size: number): number[] => Array<number>(many).fill(size)

function flowers(ground: Colour, petals: Colour): string {
  const random = randomFrom(11)
  const isDark = ground[0] + ground[1] + ground[2] < 1.5
  const [leaf, heart] = isDark ? ['#7d9a72', '#f0c658'] : ['#5d7f58', '#d99a2b']
  return scattered(random, [...times(6, 10), ...times(7, 6.5), ...times(9, 3.6)], 1.1)
    .map(([x, y, size]) => {
      // Size 10 gets seven petals, the others five; the smallest, 3.6, also go without the inner
      // row.
      const count = size > 9 ? 7 : 5
      const petal = (index: number, long: number, fill: string) =>
        `<ellipse cy="${-size * long * 0.55}" rx="${size * 0.4}" ry="${size * long * 0.47}" fill="${fill}" transform="rotate(${(index * 360) / count})"/>`
      const row = (long: number, fill: string) =>
        Array.from({ length: count }, (_, index) => petal(index, long, fill)).join('')
      // The leaf's tip lies 1.55 sizes from the centre, beyond the petals, hence the reach of 1.6
      // given to `repeated`.
      const path = `M0 0Q${size * 0.5} ${-size * 0.9} 0 ${-size * 1.55}Q${-size * 0.4} ${-size * 0.8} 0 0`
      const leaves = [60, 200].map((angle) => `<path d="${path}" fill="${leaf}" transform="rotate(${angle})"/>`)
      const inner = size > 5 ? row(0.7, css(toned(petals, 1.15))) : ''
      const middle = `<circle r="${size * 0.2}" fill="${heart}"/>`
      const shape = leaves.join('') + row(1, css(toned(petals, 0.86))) + inner + middle
      return repeated(x, y, size * 1.6, drop, shape, random() * 360)
    })
    .join('')
}

/** A round path that no hand drew: `wild` tells how far it leaves the circle. */
function blob(random: Random, size: number, wild: number, long = 1): string {
  const corners = 9
  const points = Array.from({ length: corners }, (_, index) => {
    // The distance stays within `wild / 2` of the size: size 2 and wild 0.5 give 1.5 to 2.5.
    // `long` stretches across and shrinks down by the same factor, which keeps the area.
    const [angle, away] = [(index / corners) * 2 * Math.PI, size * (1 - wild / 2 + random() * wild)]
    return [Math.cos(angle) * away * long, (Math.sin(angle) * away) / long] as const
  })
  const between = (index: number) => {
    const [one, other] = [points[index % corners]!, points[(index + 1) % corners]!]
    return `${((one[0] + other[0]) / 2).toFixed(2)} ${((one[1] + other[1]) / 2).toFixed(2)}`
  }
  // Corners only pull the curve, which runs through the midpoints between them and so has no
  // kinks. The last curve ends at the midpoint where the path began.
  const curves = points.map((_, index) => {
    const [x, y] = points[(index + 1) % corners]!
    return `Q${x.toFixed(2)} ${y.toFixed(2)} ${between(index + 1)}`
  })
  return `M${between(0)}${curves.join('')}Z`
}

/** Broken rings about a darker heart, with single spots between them. */
function rosettes(ground: Colour, fur: Colour): string {
  const random = randomFrom(29)
  const [ring, heart] = [css(toned(fur, 0.38)), css(mixed(ground, fur, 0.55))]
  return scattered(random, [...times(17, 7.4), ...times(16, 4.6), ...times(26, 2)], 1.06)
    .map(([x, y, size]) => {
      const long = 0.9 + random() * 0.3
      if (size < 3) return repeated(x, y, size * 2, drop, `<path d="${blob(random, size, 0.5, long)}" fill="${ring}"/>`)
      const round = 2 * Math.PI * size * 0.78
      // The shares of stroke and gap add up to 1, so three strokes go about once round the ring.
      // At size 7.4 the round is 36.3 and the first stroke 13.8.
      const dash = [0.38, 0.05, 0.22, 0.04, 0.25, 0.06].map((share) => (share * round).toFixed(1)).join(' ')
      const shape = `<path d="${blob(random, size * 0.8, 0.3, long)}" fill="${heart}" stroke="${ring}" stroke-width="${size * 0.42}" stroke-dasharray="${dash}"/>`
      return repeated(x, y, size * 1.8, drop, shape, random() * 360)
    })
    .join('')
}

/** Large patches that lie over each other, lying rather than standing. */
function patches(ground: Colour, second: Colour): string {
  const random = randomFrom(17)
  const dark = toned(mixed(ground, second, 0.5), 0.4)
  const pale = mixed(toned(ground, 1.25), [0.78, 0.74, 0.6], 0.5)
  // Later layers cover earlier ones, so the dark patches end on top. They do not go through
  // `scattered`, since they may overlap.
  return [second, pale, dark]
    .flatMap((colour, layer) =>
      Array.from({ length: [9, 7, 10][layer]! }, () => {
        const [x, y, size] = [random() * 100, random() * 100, [13, 9, 8][layer]! * (0.7 + random() * 0.6)]
        const parts = [0, 1, 2].map(() => {
          // Three blobs make one patch. They stray up to 1.2 sizes sideways but only 0.55 up or
          // down, which makes it lie flat; the later turn stays within 25 degrees to keep that.
          const [right, down] = [(random() - 0.5) * size * 2.4, (random() - 0.5) * size * 1.1]
          return `<path transform="translate(${right.toFixed(1)} ${down.toFixed(1)})" d="${blob(random, size * (0.5 + random() * 0.4), 0.8, 1.25)}"/>`
        })
        return repeated(x, y, size * 3, drop, `<g fill="${css(colour)}">${parts.join('')}</g>`, (random() - 0.5) * 50)
      }),
    )
    .join('')
}
