/** Parts of camera bodies in a picture 400 wide and high. Light falls from the upper left, as in all our drawings. */

const hex = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
/**
 * Channels stay within 0 to 255 while `shade` gets a `by` from -1 to 1: '#808080' by 0.5 gives 128
 * + 127 × 0.5, rounded to 192. `hex` can't read this form, so a shaded colour can't be shaded
 * again, and colours to be shaded need all six digits.
 */
const rgb = (parts: number[]) => `rgb(${parts.map((part) => Math.round(part)).join(' ')})`
/** Above 0 towards white, below towards black. */
export const shade = (color: string, by: number): string =>
  rgb(hex(color).map((part) => (by > 0 ? part + (255 - part) * by : part * (1 + by))))

/**
 * Counts through all drawings of a run and never starts again, because two gradients with one id
 * in a picture would both show the first. The ids therefore depend on what was drawn before.
 */
let last = 0
const named = (prefix: string) => `${prefix}${++last}`

/**
 * Returns the paint and its definition, and the caller has to put both into the picture. The
 * direction is in shares of the painted shape: [0, 1] runs straight down, [1, 0.35] mostly to the
 * right.
 */
const across = (stops: readonly (readonly [number, string])[], [x, y] = [0, 1]): readonly [string, string] => {
  const id = named('g')
  const all = stops.map(([at, color]) => `<stop offset="${at}" stop-color="${color}"/>`).join('')
  return [`url(#${id})`, `<linearGradient id="${id}" x2="${x}" y2="${y}">${all}</linearGradient>`]
}
/**
 * On a circle the farthest edge lies about 0.74 from this centre, so with a radius of .8 the last
 * stop is nearly reached there, but not quite.
 */
const around = (stops: readonly (readonly [number, string])[], cx = 0.36, cy = 0.3): readonly [string, string] => {
  const id = named('r')
  const all = stops.map(([at, color]) => `<stop offset="${at}" stop-color="${color}"/>`).join('')
  return [`url(#${id})`, `<radialGradient id="${id}" cx="${cx}" cy="${cy}" r=".8">${all}</radialGradient>`]
}

type Box = readonly [x: number, y: number, width: number, height: number]
const rect = ([x, y, width, height]: Box, round: number, rest: string) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" ${rest}/>`

/** A rounded block with a light upper edge and a dark lower one. */
export function block(box: Box, color: string, round = 14): string {
  const [x, y, width, height] = box
  const [fill, defs] = across([
    [0, shade(color, 0.34)],
    [0.12, shade(color, 0.1)],
    [0.7, color],
    [1, shade(color, -0.35)],
  ])
  // The outline sits 1.5 inside the box, more than half its stroke, so it never widens the block.
  // Its radius shrinks by as much, which keeps the corners parallel.
  return `${defs}${rect(box, round, `fill="${fill}"`)}${rect([x + 1.5, y + 1.5, width - 3, height - 3], round - 1.5, `fill="none" stroke="#fff" stroke-opacity=".22" stroke-width="1.6"`)}`
}

/** Brushed metal, with a sheen from side to side. */
export function metal(box: Box, color = '#c9ccd1', round = 14): string {
  const [fill, defs] = across(
    [
      [0, shade(color, 0.25)],
      [0.22, shade(color, 0.62)],
      [0.45, color],
      [0.72, shade(color, 0.3)],
      [1, shade(color, -0.3)],
    ],
    [1, 0.35],
  )
  const [x, y, width, height] = box
  // The light line leaves out `round` at both ends, or it would stick out over the corners. The
  // box must therefore be wider than twice `round`.
  return `${defs}${rect(box, round, `fill="${fill}"`)}${rect([x, y + height - 4, width, 4], 2, 'fill="#000" opacity=".16"')}${rect([x + round, y + 1.5, width - 2 * round, 2.5], 1.2, 'fill="#fff" opacity=".55"')}`
}

/** Grained leather. */
export function leather(box: Box, color: string, round = 4): string {
  const [x, y] = box
  const id = named('l')
  const [fill, defs] = across([
    [0, shade(color, 0.16)],
    [1, shade(color, -0.3)],
  ])
  // The tiles are measured in the picture's units and start at the box's corner, so the grain
  // keeps its size on a large piece and a small one.
  const grain = `<pattern id="${id}" width="9" height="8" patternUnits="userSpaceOnUse" x="${x}" y="${y}"><circle cx="2.2" cy="2" r="1.5" fill="#fff" opacity=".09"/><circle cx="6.7" cy="6" r="1.5" fill="#fff" opacity=".09"/><circle cx="6.6" cy="2.4" r="1.4" fill="#000" opacity=".2"/><circle cx="2.3" cy="6.4" r="1.4" fill="#000" opacity=".2"/></pattern>`
  // The grain is mostly transparent and needs the coloured box beneath it.
  return `${defs}${grain}${rect(box, round, `fill="${fill}"`)}${rect(box, round, `fill="url(#${id})"`)}`
}

interface Lens {
  /** The ring that holds the glass, and the one around it. */
  readonly ring?: string
  readonly barrel?: string
  /** The colour of its coating. */
  readonly glass?: string
  readonly marks?: boolean
}

/** A lens that looks at the viewer. */
export function lens(
  x: number,
  y: number,
  r: number,
  { ring = '#1b1c20', barrel = '#c9ccd1', glass = '#5b6fd8', marks = true }: Lens = {},
): string {
  // Radius and shift are shares of `r`, so the lens scales as a whole: at 78 the shadow has a
  // radius of 81.12 and lies 2.34 to the right and 5.46 down.
  const circle = (radius: number, rest: string, dx = 0, dy = 0) =>
    `<circle cx="${x + dx * r}" cy="${y + dy * r}" r="${radius * r}" ${rest}/>`
  const [outer, outerDefs] = across(
    [
      [0, shade(barrel, 0.6)],
      [0.5, barrel],
      [1, shade(barrel, -0.5)],
    ],
    [0.8, 1],
  )
  // Runs from dark to light, against the barrel's light to dark, which makes the ring look sunk.
  const [inner, innerDefs] = across(
    [
      [0, shade(ring, -0.2)],
      [1, shade(ring, 0.22)],
    ],
    [0.7, 1],
  )
  const [shine, shineDefs] = around([
    [0, shade(glass, 0.35)],
    [0.3, shade(glass, -0.35)],
    [0.62, shade(glass, -0.8)],
    [1, '#050508'],
  ])
  const ticks = marks
    ? Array.from({ length: 30 }, (_, at) => {
        const angle = (at / 30) * 2 * Math.PI
        // The marks are 12 degrees apart and reach from 0.9 to 0.97 of `r`, on the strip of barrel
        // that the ring, at 0.86, leaves free.
        const [cos, sin] = [Math.cos(angle) * r, Math.sin(angle) * r]
        return `<path d="M${x + cos * 0.9},${y + sin * 0.9}L${x + cos * 0.97},${y + sin * 0.97}" stroke="#000" stroke-opacity=".35" stroke-width="${r * 0.035}"/>`
      }).join('')
    : ''
  // What comes later covers what came before, so the order runs from the shadow through barrel,
  // ring and glass to the reflections.
  return `${outerDefs}${innerDefs}${shineDefs}
    ${circle(1.04, 'fill="#000" opacity=".28"', 0.03, 0.07)}${circle(1, `fill="${outer}"`)}${ticks}
    ${circle(0.86, `fill="${inner}"`)}${circle(0.74, 'fill="none" stroke="#fff" stroke-opacity=".14" stroke-width="1.5"')}
    ${circle(0.62, `fill="${shine}"`)}${circle(0.4, 'fill="none" stroke="#fff" stroke-opacity=".1" stroke-width="2"')}
    <ellipse cx="${x - 0.2 * r}" cy="${y - 0.27 * r}" rx="${0.19 * r}" ry="${0.11 * r}" fill="#fff" opacity=".72" transform="rotate(-35 ${x - 0.2 * r} ${y - 0.27 * r})"/>
    ${circle(0.06, 'fill="#fff" opacity=".55"', 0.2, 0.24)}`
}

/** A window with glass, such as that of a finder. */
export function window(box: Box, tint = '#8fa6b8', round = 5): string {
  const [x, y, width, height] = box
  const [fill, defs] = across(
    [
      [0, shade(tint, 0.5)],
      [0.45, shade(tint, -0.45)],
      [1, '#0c0e13'],
    ],
    [0.7, 1],
  )
  // `box` is the glass alone. The frame reaches 4 further on each side: a window of 48 by 28 takes
  // up 56 by 36.
  return `${defs}${rect([x - 4, y - 4, width + 8, height + 8], round + 3, 'fill="#17181c"')}${rect(box, round, `fill="${fill}"`)}<path d="M${x + 3},${y + height * 0.55}L${x + width * 0.45},${y + 3}" stroke="#fff" stroke-opacity=".5" stroke-width="3" stroke-linecap="round"/>`
}

/** A flash behind its ribbed pane. */
export function flash(box: Box, round = 6): string {
  const [x, y, width, height] = box
  const [fill, defs] = across([
    [0, '#ffffff'],
    [0.5, '#e9f0f6'],
    [1, '#b9c6d2'],
  ])
  // The count is only an upper limit, and ribs too near the right edge are dropped: at a width of
  // 84 the twelfth would stand at 82, past the limit of 81.
  const ribs = Array.from({ length: Math.floor(width / 7) }, (_, at) => {
    const left = x + 5 + at * 7
    return left < x + width - 3
      ? `<path d="M${left},${y + 4}V${y + height - 4}" stroke="#7d8c9b" stroke-opacity=".45" stroke-width="1.6"/>`
      : ''
  }).join('')
  return `${defs}${rect([x - 4, y - 4, width + 8, height + 8], round + 3, 'fill="#2a2c31"')}${rect(box, round, `fill="${fill}"`)}${ribs}`
}

/** A wheel seen from its side, with a grip. */
export function knob(x: number, y: number, width: number, height: number, color = '#b9bdc3'): string {
  const ribs = Array.from({ length: Math.floor(width / 5) }, (_, at) => {
    const left = x + 3 + at * 5
    return left < x + width - 2
      ? `<path d="M${left},${y + 3}v${height - 4}" stroke="#000" stroke-opacity=".28" stroke-width="1.5"/>`
      : ''
  }).join('')
  // `x` and `y` are the upper left corner here, while `lens`, `dot` and `reel` take their centre.
  return metal([x, y, width, height], color, 4) + ribs
}

/**
 * The highlight ends at about 0.76 of `r` from the centre, so it stays inside the dot at any size.
 */
export const dot = (x: number, y: number, r: number, color: string): string =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="${color}"/><circle cx="${x - r * 0.3}" cy="${y - r * 0.35}" r="${r * 0.3}" fill="#fff" opacity=".6"/>`

/**
 * `way` is path data and may hold several moves, which draws several lines in one call. Without
 * `fill="none"` an open curve would be filled in black.
 */
export const stripe = (way: string, color: string, width: number): string =>
  `<path d="${way}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linejoin="round"/>`

/** A reel or wheel with spokes, flat. */
export function reel(x: number, y: number, r: number, color = '#3a3c42'): string {
  // Each hole reaches from 0.36 to 0.76 of `r`, clear of the hub at 0.16 and of its neighbours.
  const holes = Array.from({ length: 5 }, (_, at) => {
    const angle = (at / 5) * 2 * Math.PI - 0.6
    return `<circle cx="${x + Math.cos(angle) * r * 0.56}" cy="${y + Math.sin(angle) * r * 0.56}" r="${r * 0.2}" fill="#0d0e11"/>`
  }).join('')
  const [fill, defs] = across(
    [
      [0, shade(color, 0.4)],
      [0.5, color],
      [1, shade(color, -0.45)],
    ],
    [0.8, 1],
  )
  return `${defs}<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}"/><circle cx="${x}" cy="${y}" r="${r - 2}" fill="none" stroke="#fff" stroke-opacity=".22" stroke-width="2"/>${holes}<circle cx="${x}" cy="${y}" r="${r * 0.16}" fill="${shade(color, 0.5)}"/>`
}

/** The whole picture, with a shadow where the camera stands. */
export const cameraSvg = (parts: string, foot = 322): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400"><defs><filter id="soft" x="-20%" y="-150%" width="140%" height="400%"><feGaussianBlur stdDeviation="7"/></filter></defs><ellipse cx="204" cy="${foot}" rx="150" ry="9" fill="#000" opacity=".5" filter="url(#soft)"/>${parts}</svg>`
