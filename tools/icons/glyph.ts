/**
 * One icon on the 24-pixel grid, as path data. Everything is drawn with round strokes of 1.75; the active form fills the
 * body and cuts the details out of it.
 */
export interface Glyph {
  /** Closed shapes that are filled when the icon is active. */
  body?: string
  /** Strokes over the body. */
  detail?: string
  /** Small filled marks over the body. */
  mark?: string
  /** Strokes that stand alone. */
  line?: string
  /** Shapes that are always filled. */
  solid?: string
}

const round = (value: number) => Math.round(value * 100) / 100

export const circle = (x: number, y: number, r: number) =>
  `M${round(x - r)} ${y}a${r} ${r} 0 1 0 ${round(2 * r)} 0a${r} ${r} 0 1 0 ${round(-2 * r)} 0z`

export function rect(x: number, y: number, width: number, height: number, r = 3): string {
  const across = round(width - 2 * r)
  const down = round(height - 2 * r)
  const turn = (dx: number, dy: number) => `a${r} ${r} 0 0 1 ${dx} ${dy}`
  return `M${round(x + r)} ${y}h${across}${turn(r, r)}v${down}${turn(-r, r)}h${-across}${turn(-r, -r)}v${-down}${turn(r, -r)}z`
}

const polar = (x: number, y: number, r: number, degrees: number) => {
  const angle = (degrees * Math.PI) / 180
  return `${round(x + r * Math.cos(angle))} ${round(y + r * Math.sin(angle))}`
}

/** A four-pointed sparkle. */
export function sparkle(x: number, y: number, r: number): string {
  const waist = (degrees: number) => polar(x, y, r * 0.16, degrees)
  const points = [0, 90, 180, 270].map((degrees) => `Q${waist(degrees - 45)} ${polar(x, y, r, degrees)}`)
  return `M${polar(x, y, r, -90)}${points.join('')}z`
}

/** Points joined by straight lines. */
export const lines = (...points: (readonly [number, number])[]) =>
  `M${points.map(([x, y]) => `${round(x)} ${round(y)}`).join('L')}`

export const polygon = (x: number, y: number, r: number, corners: number, first = -90) =>
  `M${Array.from({ length: corners }, (_, index) => polar(x, y, r, first + (index * 360) / corners)).join('L')}z`

export const star = (x: number, y: number, r: number) =>
  `M${Array.from({ length: 10 }, (_, index) => polar(x, y, index % 2 ? r * 0.48 : r, -90 + index * 36)).join('L')}z`

/** Part of a circle between two angles, clockwise; 0 points right, 90 down. */
export const arc = (x: number, y: number, r: number, from: number, to: number) =>
  `M${polar(x, y, r, from)}A${r} ${r} 0 ${to - from > 180 ? 1 : 0} 1 ${polar(x, y, r, to)}`

/** Strokes that leave a circle, like the rays of a sun. */
export const rays = (x: number, y: number, from: number, to: number, count: number, first = 0) =>
  Array.from({ length: count }, (_, index) => {
    const degrees = first + (index * 360) / count
    return `M${polar(x, y, from, degrees)}L${polar(x, y, to, degrees)}`
  }).join('')

/** An arrow head at a point, its tip towards the given direction. */
export function head(x: number, y: number, degrees: number, size = 3): string {
  const side = (turn: number) => polar(x, y, size * 1.3, degrees + 180 + turn)
  return `M${side(42)}L${round(x)} ${round(y)}L${side(-42)}`
}

/** A straight arrow. */
export function arrow(fromX: number, fromY: number, toX: number, toY: number, size = 3): string {
  const degrees = (Math.atan2(toY - fromY, toX - fromX) * 180) / Math.PI
  return `${lines([fromX, fromY], [toX, toY])}${head(toX, toY, degrees, size)}`
}

/** A hill line for the lower part of a picture. */
export const hills = (x: number, y: number, width: number, height: number) =>
  `M${round(x)} ${round(y + height)}l${round(width * 0.28)} ${round(-height * 0.75)}q${round(width * 0.07)} ${round(-height * 0.2)} ${round(width * 0.14)} 0l${round(width * 0.22)} ${round(height * 0.6)}l${round(width * 0.1)} ${round(-height * 0.25)}q${round(width * 0.06)} ${round(-height * 0.15)} ${round(width * 0.12)} 0l${round(width * 0.14)} ${round(height * 0.3)}`

const filled = (d: string) => `<path d="${d}" fill="#000"/>`
const attributes =
  'xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24" fill="none" stroke="#000" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round"'

/** The icon file. A hidden group holds its active form; the app swaps the two. */
export function glyphSvg({ body = '', detail = '', mark = '', line = '', solid = '' }: Glyph): string {
  const always = `${line && `<path d="${line}"/>`}${solid && filled(solid)}`
  const plain = `${body + detail && `<path d="${body}${detail}"/>`}${mark && `<path d="${mark}" fill="#000" stroke="none"/>`}${always}`
  if (!body) return `<svg ${attributes}>${plain}</svg>\n`
  const cut = `${detail && `<path d="${detail}" stroke="#000"/>`}${mark && `<path d="${mark}" fill="#000" stroke="#000" stroke-width=".5"/>`}`
  const shape = `<path d="${body}" fill="#fff" stroke="#fff"/>`
  const active = cut
    ? `<mask id="cut" maskUnits="userSpaceOnUse" x="0" y="0" width="24" height="24">${shape}${cut}</mask><path d="M0 0h24v24H0z" fill="#000" stroke="none" mask="url(#cut)"/>`
    : filled(body)
  return `<svg ${attributes}><g id="plain">${plain}</g><g id="active" display="none">${active}${always}</g></svg>\n`
}
