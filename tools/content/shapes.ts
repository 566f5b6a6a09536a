// Parts of small pictures, 96 units wide and high.

export const times = (count: number, draw: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => draw(at)).join('')
/**
 * `more` goes into the tag as it is, so it takes finished attributes such as those from `fill` or
 * `line`.
 */
export const circle = (x: number, y: number, radius: number, more = '') =>
  `<circle cx="${x}" cy="${y}" r="${radius}" ${more}/>`
export const path = (d: string, more = '') => `<path d="${d}" ${more}/>`
export const box = (x: number, y: number, width: number, height: number, more = '') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" ${more}/>`
export const fill = (colour: string) => `fill="${colour}"`
/**
 * Without `fill="none"` an open path would be filled with black.
 */
export const line = (colour: string, width = 4) =>
  `fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"`
/**
 * Turns clockwise, by default around the middle of the 96 units.
 */
export const turned = (degrees: number, shape: string, x = 48, y = 48) =>
  `<g transform="rotate(${degrees} ${x} ${y})">${shape}</g>`
/**
 * The heart is drawn around 0, 0, then scaled and only then moved, so `size` is a factor and
 * leaves the place alone: with 2, the tip lies 18 units below `y`. A stroke grows with it.
 */
export const heart = (x: number, y: number, size: number, more: string) =>
  `<path transform="translate(${x} ${y}) scale(${size})" d="M0 9C-15-2-10-10-5-10-2-10 0-8 0-6 0-8 2-10 5-10 10-10 15-2 0 9Z" ${more}/>`

/** A picture on a ground that goes from one colour above to another below. */
export const ground = (top: string, bottom: string, scene: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><linearGradient id="g" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient><path fill="url(#g)" d="M0 0h96v96H0z"/>${scene}</svg>\n`
