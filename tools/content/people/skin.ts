/*
 * Draws a face's skin as one SVG picture and turns it into a surface. skinSurface has skinDrawing
 * build the markup, renders it once through texture, and returns a paint that samples the finished
 * picture at a spot's u and v. Places on the face are indices into canon.uv, scaled to the units
 * of the map. One seeded generator serves the freckles first and then both brows, so a change in
 * how many numbers one step takes shifts what is drawn after it.
 */
import { randomFrom } from '@server/generator/pixels/random'
import { blend, css, type Light, lightOfSignal, scaled } from '../render/colour'
import type { Spot, Surface } from '../render/mesh'
import { texture } from '../render/texture'
import { clamp, mix } from '../render/vector'
import { outline } from './canon'
import { canon, type FaceForm } from './face'

interface Makeup {
  lips: Light
  /**
   * Share of the lip colour over the natural one, 0 to 1; it also raises the opacity of the lower
   * lip's highlight from 0.45 to 0.65.
   */
  lipStrength: number
  lids: Light
  lidStrength: number
  blush: number
  /**
   * From 0 to 1 it widens the dark line along the lid from 8 to 17 units and raises its opacity
   * from 0.55 to 0.95.
   */
  liner: number
}

interface SkinLook {
  tone: Light
  /** Colour of the brows and of stubble. */
  hair: Light
  /** Thickness of the brows: 1 is usual. */
  brows: number
  /**
   * 1 gives 130 freckles, 0.5 gives 65.
   */
  freckles: number
  /**
   * 0 draws nothing; otherwise 0.3 of it becomes the opacity of the patch.
   */
  stubble: number
  makeup: Makeup | null
  /**
   * Goes into the picture last, over the brows, so it must return SVG elements in map units.
   */
  paint: FacePaint | null
  seed: number
}

/** Something painted on the face, in the units of the skin's map. */
export type FacePaint = (place: (index: number) => [number, number]) => string

/**
 * Side of the square map. Freckles, offsets and blurs are fixed numbers in these units, so
 * changing the size alone would misplace them.
 */
const size = 1000
const place = (index: number): [number, number] => [canon.uv[index]![0] * size, canon.uv[index]![1] * size]
const at = (index: number, dx = 0, dy = 0) => {
  const [x, y] = place(index)
  return `${(x + dx).toFixed(1)} ${(y + dy).toFixed(1)}`
}

/** A closed or open soft line through places on the map. */
function softLine(points: readonly (readonly [number, number])[], closed = false): string {
  const count = points.length
  // A closed line wraps around, so -1 is the last point; an open one repeats its end points
  // instead.
  const get = (index: number) => points[closed ? (index + count) % count : clamp(index, 0, count - 1)]!
  let path = `M${get(0)
    .map((v) => v.toFixed(1))
    .join(' ')}`
  // A closed line needs one more piece, from the last point back to the first.
  for (let index = 0; index < (closed ? count : count - 1); index++) {
    const [a, b, c, d] = [get(index - 1), get(index), get(index + 1), get(index + 2)]
    // Control points lie a sixth of the distance between the two neighbours away, so the curve
    // passes through each point without a corner. On one axis, a 0, b 6, c 12 and d 12 give
    // controls 6 + 12 / 6 = 8 and 12 - 6 / 6 = 11.
    const bend = (from: readonly number[], to: readonly number[], base: readonly number[], by: number) =>
      [0, 1].map((axis) => (base[axis]! + ((to[axis]! - from[axis]!) * by) / 6).toFixed(1)).join(' ')
    path += `C${bend(a, c, b, 1)} ${bend(b, d, c, -1)} ${c.map((v) => v.toFixed(1)).join(' ')}`
  }
  return closed ? `${path}z` : path
}

const ring = (indices: readonly number[]) => softLine(indices.map(place), true)
const line = (indices: readonly number[], dx = 0, dy = 0) =>
  softLine(indices.map((index) => [place(index)[0] + dx, place(index)[1] + dy]))

export async function skinSurface(look: SkinLook, form: FaceForm): Promise<Surface> {
  // Rendered once here, so painting a spot costs only a lookup.
  const picture = await texture(skinDrawing(look, form))
  const { childhood, oldAge } = form
  return {
    paint(spot) {
      sample(picture, spot)
      spot.soft = 1
      spot.gloss = mix(0.1, 0.05, oldAge) + childhood * 0.02
      spot.tight = 14
    },
  }
}

function sample(picture: Buffer, spot: Spot): void {
  // The 1.01 keeps the right and lower neighbours inside the picture: u 1 gives 998.99, so column
  // 998 and its neighbour 999.
  const x = clamp(spot.u) * (size - 1.01)
  const y = clamp(spot.v) * (size - 1.01)
  const [column, row] = [x | 0, y | 0]
  const [right, down] = [x - column, y - row]
  // The picture must be size by size with four bytes per pixel, or rows would be read askew.
  const index = (row * size + column) * 4
  const below = index + size * 4
  // Blends the four surrounding pixels by distance. Bytes pass through lightOfSignal before
  // mixing, so light values are averaged, not stored signals.
  const channel = (by: number) => {
    const top = mix(lightOfSignal(picture[index + by]!), lightOfSignal(picture[index + 4 + by]!), right)
    return mix(top, mix(lightOfSignal(picture[below + by]!), lightOfSignal(picture[below + 4 + by]!), right), down)
  }
  spot.red = channel(0)
  spot.green = channel(1)
  spot.blue = channel(2)
}

function skinDrawing(look: SkinLook, { childhood, oldAge }: FaceForm): string {
  const { tone, makeup } = look
  const random = randomFrom(look.seed)
  // 0 for tones with red from about 0.91 up, rising as red falls: red 0.5 gives 0.45. It
  // strengthens the shade around the eyes and lessens the pink in natural lips.
  const depth = 1 - clamp(tone[0] * 1.1)
  const warm = css([clamp(tone[0] * 1.02), tone[1] * 0.6, tone[2] * 0.55])
  const deep = css([tone[0] * 0.42, tone[1] * 0.25, tone[2] * 0.22])
  const pale = css(blend(tone, [1, 0.86, 0.7], 0.2))
  const natural = blend([tone[0] * 0.86, tone[1] * 0.42, tone[2] * 0.42], [0.62, 0.16, 0.16], 0.25 * (1 - depth))
  const lips = makeup ? blend(natural, makeup.lips, makeup.lipStrength) : natural
  const eyes = [outline.rightEye, outline.leftEye]
  // The first index moves by -dx and a second by +dx, so pairs must start with the place on the
  // map's left for the offsets to mirror.
  const spots = (
    id: string,
    indices: readonly number[],
    rx: number,
    ry: number,
    color: string,
    opacity: number,
    dx = 0,
    dy = 0,
  ) =>
    indices
      .map((index, side) => {
        const [x, y] = place(index)
        return `<ellipse cx="${x + dx * (side ? 1 : -1)}" cy="${y + dy}" rx="${rx}" ry="${ry}" fill="${color}" opacity="${opacity}" filter="url(#${id})"/>`
      })
      .join('')
  // A fold is a dark line with a pale one just below it. Strengths up to 0.02 draw nothing, which
  // keeps invisible paths out of the markup.
  const wrinkle = (path: string, strength: number, width = 5) =>
    strength > 0.02
      ? `<path d="${path}" fill="none" stroke="${deep}" stroke-width="${width}" stroke-linecap="round" opacity="${(strength * 0.5).toFixed(2)}" filter="url(#s3)"/><path d="${path}" transform="translate(0 ${width + 1})" fill="none" stroke="${pale}" stroke-width="${width}" stroke-linecap="round" opacity="${(strength * 0.5).toFixed(2)}" filter="url(#s3)"/>`
      : ''
  const freckles = Array.from({ length: Math.round(look.freckles * 130) }, () => {
    const side = random() < 0.5 ? -1 : 1
    // The power 0.8 moves freckles a little outwards: 0.5 becomes 0.57, so 132 units instead of
    // 115. Two random numbers added gather the heights around the middle of their range.
    const [x, y] = [500 + side * (random() ** 0.8 * 230), 480 + (random() + random() - 1) * 120 + random() * 20]
    return `<circle cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="${(1.6 + random() * 2.6).toFixed(1)}" opacity="${(0.25 + random() * 0.4).toFixed(2)}"/>`
  }).join('')
  // An adult without makeup keeps 0.16; full blush and full childhood add up to 0.88, still below
  // full opacity.
  const blush = (makeup?.blush ?? 0) * 0.5 + 0.16 + childhood * 0.22
  const line3 = [109, 10, 338]
  // Later elements cover earlier ones: the tone fills the map, then come shading, stubble and
  // freckles, then eyes, nose, lips and wrinkles, and brows and face paint last. A filter id used
  // by any element needs its blur in the defs list.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}">
  <defs>${[2, 3, 6, 14, 30].map((soft) => `<filter id="s${soft}" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="${soft}"/></filter>`).join('')}</defs>
  <rect width="100%" height="100%" fill="${css(tone)}"/>
  ${spots('s30', [151], 210, 60, pale, 0.35)}
  ${spots('s30', [205, 425], 80, 62, warm, blush, 12, -34)}
  ${spots('s14', [4], 44, 36, warm, 0.32)}
  ${spots('s14', [152], 70, 26, warm, 0.2, 0, -10)}
  ${spots('s14', [159, 386], 68, 34, deep, 0.1 + 0.08 * depth + 0.08 * oldAge, 0, -12)}
  ${spots('s6', [145, 374], 46, 12, deep, 0.08 + 0.22 * oldAge, -4, 22)}
  ${makeup ? spots('s14', [159, 386], 66, 30, css(makeup.lids), makeup.lidStrength, 8, -14) + spots('s6', [159, 386], 50, 16, css(makeup.lids), makeup.lidStrength, 6, -6) : ''}
  ${
    look.stubble
      ? `<path d="${softLine(
          [58, 172, 150, 152, 379, 397, 288, 426, 410, 165 + 0, 186, 206].map((index) =>
            index === 165 ? place(164) : place(index),
          ),
          true,
        )}" fill="${css(look.hair)}" opacity="${0.3 * look.stubble}" filter="url(#s30)"/>`
      : ''
  }
  <g fill="${deep}">${freckles}</g>
  ${eyes
    .map(
      (
        eye,
      ) => `<path d="${line(eye.slice(0, 9), 0, -26)}" fill="none" stroke="${deep}" stroke-width="5" stroke-linecap="round" opacity="${0.42 - 0.2 * childhood}" filter="url(#s3)"/>
    <path d="${ring(eye)}" fill="none" stroke="${deep}" stroke-width="9" opacity=".5" filter="url(#s3)"/>
    <path d="${line(eye.slice(0, 9))}" fill="none" stroke="#1c0f0d" stroke-width="${8 + (makeup?.liner ?? 0) * 9}" opacity="${0.55 + (makeup?.liner ?? 0) * 0.4}" filter="url(#s2)"/>`,
    )
    .join('')}
  ${[
    [98, 97],
    [327, 326],
  ]
    .map(
      ([a, b]) =>
        `<ellipse cx="${(place(a!)[0] + place(b!)[0]) / 2}" cy="${(place(a!)[1] + place(b!)[1]) / 2 - 7}" rx="13" ry="6" fill="${deep}" opacity=".85" filter="url(#s3)"/>`,
    )
    .join('')}
  <path d="${ring(outline.lips)}" fill="${css(lips)}" opacity="${mix(0.9, 0.6, oldAge)}" filter="url(#s3)"/>
  <path d="M${at(61)}L${outline.lips
    .slice(1, 10)
    .map((index) => at(index))
    .join('L')}L${at(291)}L${outline.mouth
    .slice(1, 10)
    .toReversed()
    .map((index) => at(index))
    .join('L')}z" fill="${css(scaled(lips, 0.62))}" opacity=".45" filter="url(#s3)"/>
  <ellipse cx="500" cy="${place(17)[1] - 16}" rx="46" ry="9" fill="${css(blend(lips, [1, 0.8, 0.78], 0.45))}" opacity="${0.45 + (makeup?.lipStrength ?? 0) * 0.2}" filter="url(#s6)"/>
  <path d="${softLine([61, 78, 191, 80, 81, 82, 13, 312, 311, 310, 415, 308, 291].map(place))}" fill="none" stroke="${css(scaled(lips, 0.16))}" stroke-width="6" stroke-linecap="round" opacity=".75" filter="url(#s2)"/>
  ${wrinkle(line(line3, 0, 62), oldAge * 0.8)}${wrinkle(line([103, 67, 109, 10, 338, 297, 332], 0, 84), oldAge)}${wrinkle(line([103, 67, 109, 10, 338, 297, 332], 0, 112), oldAge * 0.8)}
  ${wrinkle(line([129, 203, 206, 216, 212]), oldAge * 1.1 + 0.08 * (1 - childhood), 7)}${wrinkle(line([358, 423, 426, 436, 432]), oldAge * 1.1 + 0.08 * (1 - childhood), 7)}
  ${[
    [130, -1],
    [359, 1],
  ]
    .map(([index, side]) =>
      [-22, -4, 14]
        .map((dy) =>
          wrinkle(
            softLine([
              [place(index!)[0] + side! * 12, place(index!)[1] + dy * 0.5],
              [place(index!)[0] + side! * 32, place(index!)[1] + dy],
              [place(index!)[0] + side! * 54, place(index!)[1] + dy * 2],
            ]),
            oldAge,
            4,
          ),
        )
        .join(''),
    )
    .join('')}
  ${wrinkle(
    softLine([
      [488, place(9)[1] + 26],
      [484, place(9)[1] + 2],
      [489, place(9)[1] - 18],
    ]),
    oldAge * 0.9,
    4,
  )}${wrinkle(
    softLine([
      [513, place(9)[1] + 24],
      [517, place(9)[1] + 2],
      [512, place(9)[1] - 16],
    ]),
    oldAge * 0.9,
    4,
  )}
  ${[outline.rightBrow, outline.leftBrow].map((brow) => browDrawing(brow, look, random)).join('')}
  ${look.paint ? look.paint(place) : ''}
  </svg>`
}

/** Single hairs along the brow: up near the nose, then bending to the temple. */
function browDrawing(indices: readonly number[], { hair, brows }: SkinLook, random: () => number): string {
  // The first five indices are one edge and the others the opposite edge, listed backwards.
  // Reversing them makes both run the same way; the body below pairs them one to one, so both need
  // equal length.
  const [top, low] = [indices.slice(0, 5).map(place), indices.slice(5).toReversed().map(place)]
  const side = top[0]![0] < 500 ? -1 : 1
  const strokes: string[] = []
  const count = 110
  // Finds the place at a share of an edge. With five points, share 0.6 is 2.4 steps, so 0.4 of the
  // way from point 2 to point 3. The limit on from lets share 1 land on the last point.
  const point = (share: number, line: readonly [number, number][]) => {
    const way = share * (line.length - 1)
    const from = Math.min(line.length - 2, Math.floor(way))
    return [0, 1].map((axis) => mix(line[from]![axis]!, line[from + 1]![axis]!, way - from)) as [number, number]
  }
  for (let index = 0; index < count; index++) {
    const share = index / count
    const [[x0, y0], [x1, y1]] = [point(share, top), point(share, low)]
    const across = random()
    // Thinner in the first tenth, then tapering from 0.945 to about 0.46 of brows.
    const thick = brows * (share < 0.1 ? 0.7 : 1 - share * 0.55)
    const middle = 0.45
    // Scatters hairs around 0.45 of the height. At share 0.5 with brows 1 they lie between about
    // 0.17 and 0.79; thicker brows can reach past the outline.
    const spread = middle + (across - middle) * thick * 0.85
    const [x, y] = [mix(x0, x1, spread), mix(y0, y1, spread)]
    // In radians from upright: about 0.15 at the start and 1.4, nearly level, at the end, give or
    // take 0.125.
    const lean = share * 1.25 + 0.15 + (random() - 0.5) * 0.25
    const long = 15 + random() * 9
    // The control point has most of the rise but only 0.4 of the sideways way, so a hair goes up
    // first and then bends over. Cosines are negative because y grows downwards.
    strokes.push(
      `M${x.toFixed(1)} ${y.toFixed(1)}q${(side * Math.sin(lean) * long * 0.4).toFixed(1)} ${(-Math.cos(lean) * long * 0.6).toFixed(1)} ${(side * Math.sin(lean) * long).toFixed(1)} ${(-Math.cos(lean) * long * 0.55).toFixed(1)}`,
    )
  }
  const color = css(hair)
  // A soft fill under the hairs, so that gaps don't show bare skin. With brows 1 it covers 0.1 to
  // 0.75 of the height; with brows 0 both edges meet in the middle. The lower edge is reversed
  // again to close the ring.
  const body = softLine(
    [
      ...top.map(([x, y], index) => [x, mix(y, low[index]![1], 0.5 - 0.4 * brows)] as const),
      ...low.map(([x, y], index) => [x, mix(y, top[index]![1], 0.5 - 0.25 * brows)] as const).toReversed(),
    ],
    true,
  )
  return `<path d="${body}" fill="${color}" opacity=".5" filter="url(#s3)"/><path d="${strokes.join('')}" fill="none" stroke="${color}" stroke-width="3.2" stroke-linecap="round" opacity=".75"/>`
}
