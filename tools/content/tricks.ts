/*
 * Draws single frames of short animations, mostly from a picture before and one after, for a
 * `share` of the running time from 0 to 1. Nothing is remembered between calls, so a frame depends
 * on its arguments alone and frames can be made in any order. The movements end where they began,
 * which lets them run in a loop. Some functions return finished plates by way of `masked`, `faded`
 * and `stacked`; others return SVG shapes that can serve as a layer.
 */
import { clamp, mix, smoothStep } from '@/platform/numbers'
import { faded, masked, type Plate, stacked } from './plate'

/** There and back again: 0 at both ends, 1 in the middle, resting a while at each. */
export const thereAndBack = (share: number, rest = 0.14): number => {
  // Up and down in a straight line: 0.25 and 0.75 both give 0.5.
  const half = share < 0.5 ? share * 2 : 2 - share * 2
  // With a rest of 0.14 the result stays at 0 until a share of 0.07 and at 1 from 0.43 to 0.57.
  return smoothStep(half, rest, 1 - rest)
}

/** The line between before and after, with the handle that a finger would hold. */
function handle(x: number, height: number, size: number): string {
  const y = height * 0.56
  // The bar starts half its width to the left of `x`, so its middle lies on the edge between the
  // pictures.
  return `<rect x="${x - size * 0.045}" width="${size * 0.09}" height="${height}" fill="#fff"/><circle cx="${x}" cy="${y}" r="${size * 0.6}" fill="#fff"/>
    <path d="M${x - size * 0.16} ${y - size * 0.2}l${-size * 0.2} ${size * 0.2}l${size * 0.2} ${size * 0.2}M${x + size * 0.16} ${y - size * 0.2}l${size * 0.2} ${size * 0.2}l${-size * 0.2} ${size * 0.2}" fill="none" stroke="#2b2f45" stroke-width="${size * 0.1}" stroke-linecap="round" stroke-linejoin="round"/>`
}

/** Uncovers the second picture from the left and covers it again. */
export async function wiped(before: Plate, after: Plate, share: number): Promise<Plate> {
  const { width, height } = before
  // The edge keeps a tenth of the width away from both sides, so the line stays in view: at a
  // width of 1000 it runs from 100 to 900 and back.
  const x = width * (0.1 + 0.8 * thereAndBack(share, 0.12))
  const mixed = await masked(before, after, `<rect width="${x}" height="${height}" fill="#fff"/>`)
  return stacked(mixed, [handle(x, height, Math.min(width, height) * 0.11)])
}

/** A bright line runs over the picture and leaves the second one behind it. */
export async function scanned(before: Plate, after: Plate, share: number, tint = '#7fe9ff'): Promise<Plate> {
  const { width, height } = before
  // The last 12 percent lead back to the first picture, so that the end meets the beginning.
  if (share > 0.88) return faded(after, before, smoothStep(share, 0.88, 1))
  // Starts and ends outside the picture: at a height of 1000 the line goes from -120 to 1120, and
  // is at 500 when the share is 0.32.
  const y = smoothStep(share, 0.12, 0.52) * height * 1.24 - height * 0.12
  const glow = height * 0.1
  // The rectangle begins a whole height above the picture, so its own height stays positive even
  // while `y` is below 0.
  const mixed = await masked(
    before,
    after,
    `<defs><linearGradient id="g" x2="0" y2="1"><stop offset=".8" stop-color="#fff"/><stop offset="1" stop-color="#000"/></linearGradient></defs><rect y="${-height}" width="${width}" height="${y + height}" fill="url(#g)"/>`,
  )
  // The glow reaches from `y` upwards by a tenth of the height. At these limits it lies wholly
  // outside, and a second pass through sharp is spared.
  if (y <= -height * 0.11 || y >= height * 1.11) return mixed
  return stacked(mixed, [
    `<defs><linearGradient id="g" x2="0" y2="1"><stop stop-color="${tint}" stop-opacity="0"/><stop offset=".85" stop-color="${tint}" stop-opacity=".55"/><stop offset="1" stop-color="#fff"/></linearGradient></defs><rect y="${y - glow}" width="${width}" height="${glow}" fill="url(#g)"/>`,
  ])
}

export interface Stroke {
  /** Places the brush passes, in shares of the picture. */
  path: readonly (readonly [number, number])[]
  /** As a share of the picture's width. */
  size: number
}

/** What a brush leaves behind, in the colour of whatever it is drawn into. */
export const marks = (strokes: readonly Stroke[], { width, height }: { width: number; height: number }): string =>
  strokes
    .map(
      ({ path, size }) =>
        `<path d="M${path.map(([x, y]) => `${x * width} ${y * height}`).join('L')}" fill="none" stroke-width="${size * width}" stroke-linecap="round" stroke-linejoin="round"/>`,
    )
    .join('')

/** A brush marks things; then they are gone. */
export async function brushed(before: Plate, after: Plate, strokes: readonly Stroke[], share: number): Promise<Plate> {
  const { width, height } = before
  if (share > 0.88) return faded(after, before, smoothStep(share, 0.88, 1))
  // Counts strokes, with a fraction for the one under way: with three strokes and a share of 0.26
  // it is 1.5, so the first is done and the second half done. Each takes the same time, however
  // long it is; at 0.44 all are drawn.
  const drawn = clamp((share - 0.08) / 0.36) * strokes.length
  const passed = strokes.flatMap((stroke, index) => {
    const part = clamp(drawn - index)
    if (!part) return []
    // Points on the path are equally far apart in time. Half of a stroke with four points gives
    // 1.5: the first two points stay, and one halfway to the third is added.
    const way = part * (stroke.path.length - 1)
    const whole = Math.floor(way)
    const path = stroke.path.slice(0, whole + 1)
    const [from, to] = [stroke.path[whole]!, stroke.path[whole + 1]]
    // A finished stroke has no next point, and its path is then already whole.
    if (to) path.push([mix(from[0], to[0], way - whole), mix(from[1], to[1], way - whole)])
    return [{ ...stroke, path }]
  })
  // The finger is at the tip of the newest stroke. It is absent before the first stroke starts and
  // once the last is done.
  const last = drawn < strokes.length ? passed.at(-1) : undefined
  const finger = (last?.path.slice(-1) ?? []).map(
    ([x, y]) =>
      `<circle cx="${x * width}" cy="${y * height}" r="${(last!.size * width) / 2}" fill="#fff" fill-opacity=".35" stroke="#fff" stroke-width="${width * 0.008}"/>`,
  )
  // The picture changes while the marks fade, both by this one number, and only after the brush
  // has finished.
  const gone = smoothStep(share, 0.5, 0.6)
  // Marks have no colour of their own and take it from the group. The opacity is on the group too,
  // so that crossing strokes don't get denser where they overlap.
  return stacked(faded(before, after, gone), [
    `<g stroke="#ff4f7b" opacity="${0.55 * (1 - gone)}">${marks(passed, before)}</g>`,
    ...finger,
  ])
}

/** One picture after the other, each for the same time, softly changed. */
export function inTurn(plates: readonly Plate[], share: number, change = 0.22): Plate {
  // With three plates and a share of 0.3 this is 0.9: the first plate, already changing into the
  // second, as the change starts at 0.78. At a share of 1 the remainder leads back to the first.
  const way = share * plates.length
  const index = Math.floor(way) % plates.length
  return faded(plates[index]!, plates[(index + 1) % plates.length]!, smoothStep(way - Math.floor(way), 1 - change, 1))
}

/** Four-pointed lights that open and close. */
export function sparkles(
  width: number,
  height: number,
  places: readonly (readonly [x: number, y: number, size: number])[],
  share: number,
  color = '#fff',
): string {
  return places
    .map(([x, y, size], index) => {
      // Each light opens twice in a run. The negative half of the wave is cut off, so it is gone
      // half of the time, and the index shifts the waves against each other.
      const bright = Math.max(0, Math.sin((share * 2 + index * 0.37) * Math.PI * 2))
      const s = size * width * bright
      const [cx, cy] = [x * width, y * height]
      return `<path d="M${cx} ${cy - s}Q${cx + s * 0.12} ${cy - s * 0.12} ${cx + s} ${cy}Q${cx + s * 0.12} ${cy + s * 0.12} ${cx} ${cy + s}Q${cx - s * 0.12} ${cy + s * 0.12} ${cx - s} ${cy}Q${cx - s * 0.12} ${cy - s * 0.12} ${cx} ${cy - s}z" fill="${color}" opacity="${bright.toFixed(2)}"/>`
    })
    .join('')
}

/** Things that fall without end: snow, petals, confetti. */
export function falling(
  width: number,
  height: number,
  share: number,
  colours: readonly string[],
  count: number,
  size: number,
  kind: 'snow' | 'confetti' = 'snow',
): string {
  return Array.from({ length: count }, (_, index) => {
    // Looks random but follows from the index alone, so a piece keeps its place, size and pace
    // from one frame to the next.
    const own = Math.abs(Math.sin(index * 91.7) * 43758.5) % 1
    const other = Math.abs(Math.sin(index * 37.3) * 24634.6) % 1
    const near = 0.4 + other
    // Larger pieces seem nearer and fall twice as fast. The speed has to be a whole number, or the
    // pieces would jump when the loop starts again.
    const speed = near > 0.9 ? 2 : 1
    // Goes from 5 percent above the picture to 5 percent below it, so the leap back to the top
    // happens outside: at a height of 1000, from 1050 to -50.
    const y = ((other * 7.3 + share * speed) % 1) * height * 1.1 - height * 0.05
    // 6.283 is a full turn in radians, so the swaying also closes with the loop.
    const x = own * width + Math.sin((share + own) * 6.283) * width * 0.03
    const s = size * width * near
    const tone = colours[index % colours.length]
    // Confetti turns, and the cosine squeezes it flat and flips it over, like paper that tumbles.
    return kind === 'snow'
      ? `<circle cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="${s.toFixed(1)}" fill="${tone}" opacity="${(0.35 + near * 0.45).toFixed(2)}"/>`
      : `<rect x="${-s}" y="${-s * 0.5}" width="${s * 2}" height="${s}" rx="${s * 0.2}" fill="${tone}" transform="translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${((share * speed + own) * 360).toFixed(0)}) scale(1 ${Math.cos((share * 2 * speed + own) * 6.283).toFixed(2)})"/>`
  }).join('')
}
