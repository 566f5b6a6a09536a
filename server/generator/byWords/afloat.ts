// What floats in the air of a photo: a rainbow, birds far away, and balloons behind people.
import type { Bench } from '@server/generator/byWords/bench'
import { over } from '@server/generator/pixels/blend'
import { hex } from '@server/generator/pixels/colour'
import { copyOf, planesOf, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import { blurred } from '@server/generator/pixels/values'
import { noSky, underSky } from '@server/generator/repair/sky'
import { daylightOf } from '@server/generator/scenes/daylight'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** From the outer edge inwards, as the sun paints them. */
const bow = ['#d8493a', '#ee8a3a', '#f4d85a', '#5fb86a', '#4a8fd8', '#6a5ac8'].map((colour) => hex(colour))

/** The lowest row that still shows a good part of the sky: a gap between houses reaches far down. */
function horizonOf(sky: Values, width: number): number {
  // Goes from the bottom row upwards and stops at the first row where sky fills more than 30% of
  // the width. In a photo 1000 wide, a row needs a sum above 300, so a narrow gap does not count.
  for (let row = sky.length / width - 1; row > 0; row--)
    if (sumOf(sky.subarray(row * width, (row + 1) * width)) > width * 0.3) return row
  // With no such row, the last pixel that is more than half sky decides. The result may be a
  // fraction, or just below zero where there is no sky, so a caller must set its own lower bound.
  return sky.findLastIndex((value) => value > 0.5) / width
}

/** Rain far away shows a rainbow before the sky, and faintly before the hills under it. */
export async function underRainbow(bench: Bench): Promise<boolean> {
  const { picture, light } = bench.study
  const { width, height } = picture
  const sky = await bench.sky()
  const low = horizonOf(sky, width)
  // This row is the centre of the circle. It lies a tenth of the width below the horizon, so that
  // the ends of the bow go down behind the land. With a horizon at 400 and a width of 1000 it is
  // 500.
  const foot = Math.max(low, height * 0.35) + width * 0.1
  // Its top is seen, too, wherever there is room for it.
  const [x, y, radius] = [width * 0.6, foot, clamp(foot - height * 0.05, width * 0.3, width * 0.55)]
  const broad = width * 0.045
  // The planes are written in place below, so the work is done on a copy and the studied picture
  // keeps its pixels.
  const result = copyOf(picture)
  for (const [index, plane] of planesOf(result).entries())
    for (let at = 0; at < plane.length; at++) {
      if (sky[at]! < 0.02) continue
      const [column, row] = [at % width, Math.floor(at / width)]
      // Runs from 0 at the outer edge to 1 at the inner one. With a radius of 550 and a breadth of
      // 45, a pixel 527.5 from the centre gets 0.5.
      const place = (radius - Math.hypot(column - x, row - y)) / broad
      // This also keeps the colour index in range: what passes gives a value strictly between 0
      // and 5.
      if (place <= 0 || place >= 1) continue
      // A place of 0.5 gives 2.5, an even blend of the third and fourth colours.
      const way = place * (bow.length - 1)
      const tone = mix(bow[Math.floor(way)]![index]!, bow[Math.ceil(way)]![index]!, way % 1)
      // Both edges of the band fade out, and so do its feet: nothing at the row of the centre,
      // full strength from half a radius above it.
      const share = 0.42 * smoothStep(place, 0, 0.2) * smoothStep(place, 1, 0.75) * smoothStep(row, y, y - radius * 0.5)
      // Before a dark sky it shines; a white one has room for colours alone.
      const own = plane[at]!
      const added = mix(own, tone * mix(0.8, 1.1, light[at]!), share * 1.3)
      const tinted = own * mix(1, 0.45 + tone * 0.6, share)
      // The light at the pixel chooses between the two ways of colouring, and the sky mask comes
      // last, so that a pixel partly covered by a branch or roof changes only in part.
      plane[at] = mix(own, clamp(mix(added, tinted, smoothStep(light[at]!, 0.6, 0.85))), sky[at]!)
    }
  return bench.put(result)
}

/** A flock so far away that only its wings are seen, before the open sky alone. */
export async function withBirds(bench: Bench): Promise<boolean> {
  const { picture } = bench.study
  const { width, height } = picture
  const sky = await bench.sky()
  const random = randomFrom(bench.seed)
  const wide = Math.max(width, height) / 46
  // The middle and both wing tips must lie in clear sky. Tips beyond the photo are tested at its
  // edge.
  const isOpen = (x: number, y: number) =>
    [-1, 0, 1].every(
      (side) => (sky[Math.round(y) * width + Math.round(clamp(x + side * wide, 0, width - 1))] ?? 0) > 0.9,
    )
  const birds: string[] = []
  // They keep together, and none flies into another.
  const places: [x: number, y: number][] = []
  // The flock gathers around 30% or 70% of the width and spreads 24% to either side.
  const [middle, spread] = [[0.3, 0.7][Math.floor(random() * 2)]! * width, width * 0.24]
  // The limit on tries ends the search where the sky has room for fewer than eight.
  for (let tries = 0; tries < 400 && places.length < 8; tries++) {
    const [x, y] = [middle + (random() - 0.5) * 2 * spread, (0.05 + random() * 0.4) * height]
    const isFree = places.every(([otherX, otherY]) => Math.hypot(x - otherX, (y - otherY) * 1.6) > wide * 2)
    if (!isFree || x < 0 || x >= width || !isOpen(x, y)) continue
    places.push([x, y])
    // The path below reaches 20 units to each side, so this size is half a wingspan in pixels.
    const [size, turn, lift] = [wide * (0.5 + random() * 0.5), (random() - 0.5) * 30, 3 + random() * 5]
    birds.push(
      `<path transform="translate(${x} ${y}) rotate(${turn}) scale(${size / 20})" d="M-20 ${2 - lift}Q-11 ${-4 - lift} -2 0Q0 1.500 2 0Q11 ${-4 - lift} 20 ${2 - lift}Q11 ${-1 - lift} 3 3.500Q0 6 -3 3.500Q-11 ${-1 - lift} -20 ${2 - lift}Z"/>`,
    )
  }
  if (!birds.length) throw noSky()
  const flock = await drawn(width, height, `0 0 ${width} ${height}`, `<g fill="#22262c">${birds.join('')}</g>`)
  // The air between takes some of their darkness.
  const soft = blurred(flock.alpha!, width, height, Math.max(0.4, wide / 60))
  // The mask is applied after the blur, which would otherwise carry wings over the edge of the
  // sky.
  return bench.put(over(picture, { ...flock, alpha: soft.map((value, at) => value * sky[at]! * 0.72) }))
}

/** Sparks that fly apart from one place, brighter the farther they come. */
function burst(x: number, y: number, reach: number, colour: string, name: string, random: () => number): string {
  const ray = (turn: number, far: number) => {
    const [across, up] = [Math.cos(turn) * far, Math.sin(turn) * far]
    // They fall already while they fly.
    const end = `${x + across} ${y + up + reach * 0.12}`
    return `<path d="M${x + across * 0.12} ${y + up * 0.12}Q${x + across * 0.72} ${y + up * 0.68} ${end}" stroke-width="${(reach / 90) * (0.6 + random())}"/>`
  }
  // The power below 1 gathers the sparks near the rim: a random 0.5 becomes about 0.76, which puts
  // the end at 0.87 of the reach.
  const rays = Array.from({ length: 70 }, () => ray(random() * 2 * Math.PI, reach * (0.45 + 0.55 * random() ** 0.4)))
  // The gradient is laid out in the coordinates of the whole burst, so a spark's colour depends on
  // its distance from the centre. Each burst needs a name of its own, as its strokes find the
  // gradient by it.
  return `<radialGradient id="${name}" gradientUnits="userSpaceOnUse" cx="${x}" cy="${y}" r="${reach * 1.1}"><stop offset="0" stop-color="#fff" stop-opacity=".5"/><stop offset=".3" stop-color="${colour}" stop-opacity=".35"/><stop offset=".8" stop-color="${colour}"/><stop offset="1" stop-color="#fff6e0"/></radialGradient><g fill="none" stroke="url(#${name})" stroke-linecap="round">${rays.join('')}</g>`
}

/** Fireworks need the night around them, and stand in the open sky alone. */
export async function underFireworks(bench: Bench): Promise<boolean> {
  const { study, seed } = bench
  const { width, height } = study.picture
  const sky = await bench.sky()
  const night = await underSky(study, sky, daylightOf('night', 'clear', 0.5), seed)
  const random = randomFrom(seed)
  const bursts: string[] = []
  const places: [x: number, y: number][] = []
  for (let tries = 0; tries < 300 && places.length < 6; tries++) {
    const [x, y] = [random() * width, random() * height * 0.5]
    const reach = Math.min(width, height) * (0.1 + random() * 0.09)
    const isFree = places.every((other) => Math.hypot(x - other[0], y - other[1]) > Math.min(width, height) * 0.2)
    // Only the centre has to be in clear sky; sparks that reach beyond it are cut by the mask at
    // the end.
    if (!isFree || sky[Math.round(y) * width + Math.round(x)]! < 0.9) continue
    places.push([x, y])
    // The place has been added already, so names start at f1 and colours at the second of the
    // list.
    bursts.push(burst(x, y, reach, balloonColours[places.length % balloonColours.length]!, `f${places.length}`, random))
  }
  const glow = `<filter id="glow" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur stdDeviation="${Math.max(width, height) / 160}"/></filter>`
  const shapes = bursts.join('')
  // The same shapes are drawn twice: blurred as a glow, then sharp on top.
  const lights = await drawn(
    ...([width, height, `0 0 ${width} ${height}`] as const),
    `<defs>${glow}</defs><g filter="url(#glow)">${shapes}</g>${shapes}`,
  )
  return bench.put(over(night, { ...lights, alpha: lights.alpha!.map((value, at) => value * sky[at]!) }))
}

const balloonColours = ['#e23b4e', '#f5b82e', '#3f8fe0', '#ef7fb2', '#46b08c', '#8a5fd0']

/** One with its string, 100 wide, around the middle of its body. */
function balloon(colour: string, name: string, sway: number): string {
  const body = 'M0 58C-22 48 -50 18 -50 -10C-50 -40 -28 -62 0 -62C28 -62 50 -40 50 -10C50 18 22 48 0 58Z'
  // The highlights use the filter "shine", which the caller defines once for all balloons; the
  // shading gradient has its own name for each.
  return `<defs><radialGradient id="${name}" cx="38%" cy="30%" r="78%"><stop offset="0" stop-color="#fff" stop-opacity=".34"/><stop offset=".35" stop-color="#fff" stop-opacity="0"/><stop offset=".72" stop-color="#000" stop-opacity=".1"/><stop offset="1" stop-color="#000" stop-opacity=".42"/></radialGradient></defs>
<path d="M0 64C${sway} 130 ${-sway} 210 ${sway * 0.6} 420" fill="none" stroke="#f4f1ea" stroke-width="1.300" opacity=".8"/>
<path d="M-6 66Q0 60 6 66L2 56H-2Z" fill="${colour}"/><path d="${body}" fill="${colour}"/><path d="${body}" fill="url(#${name})"/>
<ellipse cx="-20" cy="-34" rx="9" ry="15" transform="rotate(28 -20 -34)" fill="#fff" opacity=".62" filter="url(#shine)"/><path d="M34 20Q22 40 4 50" stroke="#fff" stroke-width="4" stroke-linecap="round" fill="none" opacity=".2" filter="url(#shine)"/>`
}

/** Balloons rise at both sides behind whoever is in the photo, in its light. */
export async function withBalloons(bench: Bench): Promise<boolean> {
  const { picture, person, light, faces } = bench.study
  const { width, height } = picture
  const random = randomFrom(bench.seed)
  const largest = Math.max(0, ...faces.map(({ size }) => size))
  // A little wider than the largest face, within 12% to 30% of the shorter side. Without faces the
  // lower bound holds.
  const wide = clamp(largest * 1.15, Math.min(width, height) * 0.12, Math.min(width, height) * 0.3)
  const places: [x: number, y: number][] = []
  const shapes: string[] = []
  for (let tries = 0; tries < 500 && places.length < 9; tries++) {
    const [x, y] = [random() * width, (0.02 + random() * 0.48) * height]
    const isFree = places.every(([otherX, otherY]) => Math.hypot(x - otherX, (y - otherY) * 0.85) > wide * 0.8)
    // Behind a head only a coloured edge would be seen.
    const isSeen = [-0.4, 0, 0.4].every((side) => {
      const column = clamp(Math.round(x + side * wide), 0, width - 1)
      return person[Math.round(y) * width + column]! < 0.5
    })
    if (!isFree || !isSeen) continue
    places.push([x, y])
    // The balloon is drawn 100 wide, hence the division: a width of 230 gives scales from 1.955 to
    // 2.645.
    const size = (wide * (0.85 + random() * 0.3)) / 100
    const colour = balloonColours[places.length % balloonColours.length]!
    shapes.push(
      `<g transform="translate(${x} ${y}) rotate(${(random() - 0.5) * 16}) scale(${size})">${balloon(colour, `b${places.length}`, (random() - 0.5) * 50)}</g>`,
    )
  }
  // One or two would look lost, so nothing is put and the caller learns that by false.
  if (places.length < 3) return false
  const shine =
    '<defs><filter id="shine" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="3"/></filter></defs>'
  const balloons = await drawn(width, height, `0 0 ${width} ${height}`, shine + shapes.join(''))
  // Dims the balloons in a dark photo: a mean light of 0.1 gives 0.47, and from about 0.54 on they
  // keep their full colours.
  const bright = clamp(0.35 + (sumOf(light) / light.length) * 1.2, 0.4, 1)
  const soft = Math.max(0.5, wide / 90)
  const [red, green, blue] = planesOf(balloons).map((plane) =>
    blurred(plane, width, height, soft).map((value) => value * bright),
  )
  // People are cut out after the blur, so their outline stays as sharp as their mask.
  const alpha = blurred(balloons.alpha!, width, height, soft).map((value, at) => value * (1 - person[at]!))
  return bench.put(over(picture, { ...balloons, red: red!, green: green!, blue: blue!, alpha }))
}
