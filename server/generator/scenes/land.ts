/*
 * Builds a square terrain and bakes its light into the colours. makeLand fills the heights from
 * the noise shape of the kind, then lets rain or craters change them, and colours the ground last,
 * because slopes, shadows and plant growth are all read from the final heights. Shading and cast
 * shadows both ask sunDirection, so they agree on where the light comes from. One seed feeds both
 * the noise and the random numbers.
 */
import { hex, mixed } from '@server/generator/pixels/colour'
import type { Colour, Values } from '@server/generator/pixels/picture'
import { layered, type Noise, noiseFrom, type Random, randomFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import type { Daylight } from '@server/generator/scenes/daylight'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export type LandKind =
  'mountains' | 'hills' | 'forest' | 'desert' | 'canyon' | 'coast' | 'beach' | 'snow' | 'moon' | 'meadow'

/** A square piece of ground, lit and coloured once, which a camera can then look at from anywhere. */
export interface Land {
  side: number // cells; row 0 lies at the viewer's feet, the last row at the horizon
  height: Values // in cells
  red: Values
  green: Values
  blue: Values
  water: number | null // level of lakes and sea
  growth: Values // where plants may stand, 0 to 1
}

/**
 * The shapes count in units of 256 cells, so this side gives x from −2 to 2 and y from 0 to 4, and
 * their limits are tuned to that. It must stay even, because shadowOf works on a grid of half the
 * side.
 */
const landSide = 1024

interface Ground {
  low: Colour
  high: Colour
  rock: Colour
  sand: Colour
  snowFrom: number // share of the greatest height
}

/**
 * Altitude is a share of the highest point, so a snowFrom of 9 is out of reach and means no snow,
 * while 0 lets it lie from the bottom up.
 */
const grounds: Record<LandKind, Ground> = {
  mountains: { low: hex('#5f7a3c'), high: hex('#8a8a58'), rock: hex('#857a70'), sand: hex('#a89a78'), snowFrom: 0.62 },
  hills: { low: hex('#6f9a3e'), high: hex('#a3b052'), rock: hex('#8f8468'), sand: hex('#c2b07c'), snowFrom: 9 },
  meadow: { low: hex('#74a243'), high: hex('#a9bb58'), rock: hex('#8f8a6a'), sand: hex('#bfae78'), snowFrom: 9 },
  forest: { low: hex('#3f5c30'), high: hex('#5d7440'), rock: hex('#6d675c'), sand: hex('#8d8060'), snowFrom: 1.2 },
  desert: { low: hex('#e0a562'), high: hex('#efbe7c'), rock: hex('#c9884e'), sand: hex('#e6b070'), snowFrom: 9 },
  canyon: { low: hex('#c9804c'), high: hex('#d99a62'), rock: hex('#a8522f'), sand: hex('#d8a06a'), snowFrom: 9 },
  coast: { low: hex('#6f8f4c'), high: hex('#8fa05c'), rock: hex('#8b8274'), sand: hex('#ecd7a4'), snowFrom: 9 },
  beach: { low: hex('#7d9a55'), high: hex('#94a463'), rock: hex('#9a9080'), sand: hex('#f2d8b4'), snowFrom: 9 },
  snow: { low: hex('#dfe8f2'), high: hex('#eef4fa'), rock: hex('#7d8088'), sand: hex('#cfd8e2'), snowFrom: 0 },
  moon: { low: hex('#9a9896'), high: hex('#b5b2ae'), rock: hex('#7b7876'), sand: hex('#a5a29e'), snowFrom: 9 },
}

export function makeLand(kind: LandKind, daylight: Daylight, seed: number, tint?: Colour): Land {
  const side = landSide
  const random = randomFrom(seed)
  const height = new Float32Array(side * side)
  const noise = noiseFrom(seed)
  const shape = shapes[kind]
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < side; x++) height[y * side + x] = shape((x - side / 2) / 256, y / 256, noise)
  }
  // Both steps change the heights in place, so they have to run before paintGround measures them.
  if (kind === 'mountains' || kind === 'snow') washOut(height, side, random, 90_000)
  if (kind === 'moon') addCraters(height, side, random)
  // The shapes of coast and beach are built around the level 6 and the valley of the mountains
  // around 4; a new level here needs new offsets there.
  const water = kind === 'coast' || kind === 'beach' ? 6 : kind === 'mountains' ? 4 : null
  const land = { side, height, water, ...paintGround(height, side, grounds[kind], daylight, noise, water, kind, tint) }
  return land
}

/** How high above the water sand lies, in cells. */
const shores: Partial<Record<LandKind, number>> = { coast: 7, beach: 34 }

/** Heights in cells; x is 0 in the middle and grows to the right, y is the distance from the viewer. */
const shapes: Record<LandKind, (x: number, y: number, noise: Noise) => number> = {
  mountains: (x, y, noise) => {
    // A valley floor with a lake, closed by the range behind it and by slopes on both sides.
    const bent = x + Math.sin(y * 1.1) * 0.25
    const range =
      smoothStep(y + (noise(x * 1.3 + 7, y) - 0.5) * 0.9, 1.3, 3) + smoothStep(Math.abs(bent), 0.5, 1.9) * 0.5
    // On the centre line, before the range rises, the floor lies below the lake level of 4 where
    // the noise is under about 0.54, since 0.54 * 14 - 3.5 is roughly 4.
    const floor = layered(noise, x * 2.2, y * 2.2, 5) * 14 - 3.5 + smoothStep(Math.abs(bent), 0.1, 0.7) * 8
    return floor + rugged(noise, x * 1.5 + 2, y * 1.5) * 190 * Math.min(1.15, range)
  },
  // Moving x by 9 puts it past the limits of the valley, so the side slopes count in full
  // everywhere and the range begins at 0.5 even at the viewer's feet.
  snow: (x, y, noise) => shapes.mountains(x + 9, y, noise) * 0.92,
  hills: (x, y, noise) => layered(noise, x * 1.5, y * 1.5, 5, 0.42) * 78 * (0.5 + y * 0.28),
  meadow: (x, y, noise) => layered(noise, x * 1.1, y * 1.1, 4, 0.36) * 46 * (0.35 + y * 0.4),
  forest: (x, y, noise) => layered(noise, x * 1.3, y * 1.3, 6, 0.46) * 120 * smoothStep(y, -0.4, 2.4),
  desert: (x, y, noise) => {
    // Dunes rise slowly against the wind and drop steeply behind their crest.
    const bend = layered(noise, x * 0.9, y * 0.9, 3) * 3.2
    // Goes from 0 to 1 and back once per whole number: it climbs over the first 0.72 and falls
    // over the last 0.28. A value of 2.36 gives 0.5 on the way up, 2.86 gives 0.5 on the way down.
    const wave = (value: number) => {
      const share = value - Math.floor(value)
      return share < 0.72 ? smoothStep(share, 0, 0.72) : 1 - smoothStep(share, 0.72, 1)
    }
    const dunes = wave(y * 1.6 + x * 0.55 + bend) * 30 + wave(y * 3.7 - x * 0.7 + bend * 1.6) * 7
    return dunes * (0.45 + layered(noise, x + 3, y, 2)) * 1.25 + layered(noise, x * 1.2, y, 2) * 44 * (0.4 + y * 0.3)
  },
  canyon: (x, y, noise) => {
    const plateau = layered(noise, x * 1.5 + 3, y * 1.5, 5, 0.5) + smoothStep(Math.abs(x), 0.25, 1.3) * 0.26 - 0.08
    // Makes terraces: 2.5 stays at 2, 2.75 is halfway up the cliff at 2.5, and from 2.95 on it is
    // 3. Times 26 that is 52, 65 and 78 cells.
    const step = (value: number) => Math.floor(value) + smoothStep(value - Math.floor(value), 0.55, 0.95)
    return step(clamp(plateau * 7.5 - 2.2, 0, 5)) * 26 + layered(noise, x * 8, y * 8, 3) * 5
  },
  coast: (x, y, noise) => {
    const shore = layered(noise, x * 1.1 + 2, y * 1.1, 5, 0.5)
    const bay = smoothStep(Math.abs(x + Math.sin(y * 1.3) * 0.45) + (y > 2.4 ? 0.35 : 0), 0.15, 1.6)
    // Where bay is 0 and the far hills have not begun, ground rises above the water level of 6
    // only if shore exceeds about 0.586. A full bay lifts it by 52 cells.
    return (shore - 0.54 + bay * 0.4) * 130 + smoothStep(y, 2.2, 3.6) * layered(noise, x * 2 + 5, y * 2, 4) * 46
  },
  beach: (x, y, noise) => {
    // Sand runs out flat into the open sea; far off the bay ends in a headland.
    const shore = 0.36 + Math.sin(x * 1.3 + 0.8) * 0.1 + (noise(x * 3, y * 3) - 0.5) * 0.03
    const dunes = layered(noise, x * 4, y * 4, 4) * 3 * smoothStep(shore - y, 0.05, 0.3)
    const headland = smoothStep(Math.abs(x + 0.2), 0.55, 1.5) * smoothStep(y, 1, 2.2)
    // The 6 matches the water level in makeLand, so without dunes or headland the waterline lies
    // where y equals shore; a shore of 0.36 puts it near row 92.
    return 6 + (shore - y) * 34 + dunes + headland * (60 + layered(noise, x * 2, y * 2, 5) * 90)
  },
  moon: (x, y, noise) =>
    layered(noise, x * 1.6, y * 1.6, 6, 0.5) * 44 + smoothStep(y, 2, 3.8) * rugged(noise, x, y) * 130,
}

/** Layers that are held back where the ground is already steep: long ridges with smooth foot slopes. */
function rugged(noise: Noise, x: number, y: number): number {
  let [sum, strength, slopeX, slopeY] = [0, 1, 0, 0]
  const delta = 0.02
  for (let octave = 0; octave < 8; octave++) {
    const here = noise(x, y)
    // Slopes are measured by a small step in the coordinates of the current layer and added up, so
    // steepness found in coarse layers also holds back the finer ones.
    slopeX += (noise(x + delta, y) - here) / delta
    slopeY += (noise(x, y + delta) - here) / delta
    sum += (strength * here) / (1 + (slopeX * slopeX + slopeY * slopeY) * 0.55)
    strength *= 0.5
    // Turns the coordinates by about 37 degrees and doubles them, so that the layers do not line
    // up along the noise grid. The old x is still needed for y, hence the extra variable.
    const turned = x * 1.6 - y * 1.2
    y = x * 1.2 + y * 1.6 + 3.1
    x = turned + 1.7
  }
  return sum
}

/** Drops of rain run downhill, take ground along where they are fast and leave it where they slow down. */
function washOut(height: Values, side: number, random: Random, drops: number): void {
  for (let drop = 0; drop < drops; drop++) {
    // Starts lie between 2 and side - 3, so the four cells around the drop exist; the check on
    // nextX and nextY keeps it that way.
    let x = 2 + random() * (side - 5)
    let y = 2 + random() * (side - 5)
    let [runX, runY, speed, water, load] = [0, 0, 1, 1, 0]
    for (let life = 0; life < 42; life++) {
      const column = Math.floor(x)
      const row = Math.floor(y)
      const at = row * side + column
      const [u, v] = [x - column, y - row]
      const [a, b, c, d] = [height[at]!, height[at + 1]!, height[at + side]!, height[at + side + 1]!]
      const slopeX = (b - a) * (1 - v) + (d - c) * v
      const slopeY = (c - a) * (1 - u) + (d - b) * u
      // A tenth of the old direction remains and the rest follows the slope downhill. The result
      // is brought to length 1 below, so a step covers one cell however steep it is.
      runX = runX * 0.1 - slopeX * 0.9
      runY = runY * 0.1 - slopeY * 0.9
      const length = Math.hypot(runX, runY)
      // On level ground there is no direction to follow, and dividing by a length near zero must
      // be avoided. The drop ends here, and what it still carries is not put back.
      if (length < 1e-5) break
      runX /= length
      runY /= length
      const nextX = x + runX
      const nextY = y + runY
      if (nextX < 2 || nextY < 2 || nextX > side - 3 || nextY > side - 3) break
      const here = (a * (1 - u) + b * u) * (1 - v) + (c * (1 - u) + d * u) * v
      const to = Math.floor(nextY) * side + Math.floor(nextX)
      const [p, q] = [nextX - Math.floor(nextX), nextY - Math.floor(nextY)]
      const there =
        (height[to]! * (1 - p) + height[to + 1]! * p) * (1 - q) +
        (height[to + side]! * (1 - p) + height[to + side + 1]! * p) * q
      const fall = there - here
      // The load a drop can carry grows with fall, speed and water. A fall of −0.5 at speed 1 with
      // full water gives 0.5 * 2.4 = 1.2; the 0.02 leaves a little room on nearly flat ground.
      const room = Math.max(-fall, 0.02) * speed * water * 2.4
      let change: number
      // Going uphill, the drop fills the hollow behind it, at most up to the height ahead;
      // otherwise it lays down 0.3 of what is too much.
      if (load > room || fall > 0) change = fall > 0 ? Math.min(fall, load) : (load - room) * 0.3
      else change = -Math.min((room - load) * 0.28, -fall)
      load -= change
      // The four weights add up to 1, so the ground gains just what the load has lost.
      height[at] = a + change * (1 - u) * (1 - v)
      height[at + 1] = b + change * u * (1 - v)
      height[at + side] = c + change * (1 - u) * v
      height[at + side + 1] = d + change * u * v
      // A negative fall makes the drop faster: from speed 1, a fall of −0.5 gives the root of 1.2,
      // about 1.1. The lower bound keeps the root valid after a climb.
      speed = Math.sqrt(Math.max(0.01, speed * speed - fall * 0.4))
      if (speed > 4) speed = 4
      water *= 0.985
      x = nextX
      y = nextY
    }
  }
}

function addCraters(height: Values, side: number, random: Random): void {
  for (let crater = 0; crater < 150; crater++) {
    // The cube favours small craters: the radius runs from 5 to 85, but half of the draws stay
    // below 15.
    const radius = 5 + random() ** 3 * 80
    const [x, y] = [random() * side, random() * side]
    for (let row = Math.max(0, Math.floor(y - radius * 1.6)); row < Math.min(side, y + radius * 1.6); row++) {
      for (
        let column = Math.max(0, Math.floor(x - radius * 1.6));
        column < Math.min(side, x + radius * 1.6);
        column++
      ) {
        const away = Math.hypot(column - x, row - y) / radius
        // Bowl and rim meet at 0.15 where away is 1. A radius of 50 digs 11.9 cells in the middle
        // and raises the rim by 2.1; at 1.6 radii almost nothing is left to cut off.
        const bowl = away < 1 ? away * away - 0.85 : 0.15 * Math.exp(-(away - 1) * 6)
        height[row * side + column]! += bowl * radius * 0.28
      }
    }
  }
}

function paintGround(
  height: Values,
  side: number,
  ground: Ground,
  daylight: Daylight,
  noise: Noise,
  water: number | null,
  kind: LandKind,
  tint?: Colour,
): Pick<Land, 'red' | 'green' | 'blue' | 'growth'> {
  const [red, green, blue, growth] = [0, 0, 0, 0].map(() => new Float32Array(side * side)) as [
    Values,
    Values,
    Values,
    Values,
  ]
  // Starting at 1 keeps the division for altitude away from zero, even if the whole land is flat
  // or below zero.
  let top = 1
  for (const value of height) if (value > top) top = value
  const smoothed = blurred(height, side, side, 14)
  const shadow = shadowOf(height, side, daylight)
  const low = tint ? mixed(ground.low, tint, 0.45) : ground.low
  const high = tint ? mixed(ground.high, tint, 0.35) : ground.high
  const [sunX, sunY, sunZ] = sunDirection(daylight)
  const sunPower = { dawn: 1.45, day: 1.15, sunset: 1.75, dusk: 0.6, night: 0.46 }[daylight.time]
  // While the sun is low the whole sky glows, and eyes and cameras open up for the shade.
  const skyPower =
    { dawn: 0.95, day: 0.74, sunset: 1, dusk: 1, night: 0.9 }[daylight.time] * (daylight.aurora ? 1.6 : 1)
  // Desert keeps its unreachable limit, so it stays bare even when snow falls.
  const snowCover = (daylight.snowy || daylight.weather === 'snow') && kind !== 'desert' ? 0 : ground.snowFrom
  // Slopes need a neighbour on both sides, so the outermost ring of cells is left out and keeps 0
  // in all four planes.
  for (let y = 1; y < side - 1; y++) {
    for (let x = 1; x < side - 1; x++) {
      const at = y * side + x
      const here = height[at]!
      const slopeX = (height[at + 1]! - height[at - 1]!) / 2
      const slopeY = (height[at + side]! - height[at - side]!) / 2
      const length = Math.sqrt(1 + slopeX * slopeX + slopeY * slopeY)
      // The upward part of the surface normal: 1 on level ground and about 0.71 at 45 degrees.
      // Before the speckle is added, rock therefore begins near 33 degrees and is complete near
      // 52.
      const flat = 1 / length
      const speckle = noise(x * 0.31, y * 0.31) * 0.6 + noise(x * 0.83 + 9, y * 0.83) * 0.4
      const patch = layered(noise, x * 0.021 + 5, y * 0.021, 3)
      // Sand lies at any slope of a dune; elsewhere rock shows where it is steep.
      const stone = kind === 'desert' ? 0 : 1 - smoothStep(flat + (speckle - 0.5) * 0.24, 0.62, 0.84)
      const altitude = here / top
      const leaf = clamp(patch * 1.4 - 0.2 + altitude * 0.4)
      let r = mix(low[0], high[0], leaf)
      let g = mix(low[1], high[1], leaf)
      let b = mix(low[2], high[2], leaf)
      // In the canyon the noise follows the height, so the stripes run level through the rock like
      // strata, bent a little by patch.
      const band = kind === 'canyon' ? 0.82 + 0.3 * noise(3, here * 0.42 + patch * 2) : 0.8 + 0.4 * speckle
      r = mix(r, ground.rock[0] * band, stone)
      g = mix(g, ground.rock[1] * band, stone)
      b = mix(b, ground.rock[2] * band, stone)
      if (water !== null) {
        // Ground is all sand up to 1.5 above the water and free of it at the shore height: with
        // water at 6, that is 13 on a coast and 40 on a beach, shifted a little by patch.
        const beach = 1 - smoothStep(here + (patch - 0.5) * 5, water + 1.5, water + (shores[kind] ?? 3))
        r = mix(r, ground.sand[0], beach)
        g = mix(g, ground.sand[1], beach)
        b = mix(b, ground.sand[2], beach)
        if (here < water) r = g = b = 0.1
      }
      const white =
        smoothStep(altitude + (patch - 0.5) * 0.3, snowCover - 0.09, snowCover + 0.06) *
        smoothStep(flat + (speckle - 0.5) * 0.15, 0.5, 0.72)
      r = mix(r, 0.93, white)
      g = mix(g, 0.95, white)
      b = mix(b, 0.99, white)
      // Slopes turned away from the sun would come out negative; clamped to 0, they are left with
      // the light of the sky.
      const facing = clamp((-slopeX * sunX - slopeY * sunY + sunZ) / length)
      const sun = facing * shadow[at]! * sunPower
      // Ground above its blurred surroundings sees more sky than a hollow: 10 cells higher gives
      // 1.02, 10 cells lower 0.42, before steepness reduces it.
      const open = clamp(0.72 + (here - smoothed[at]!) * 0.03, 0.35, 1.1) * (0.55 + 0.45 * flat)
      const texture = 0.86 + 0.28 * speckle
      red[at] = r * (daylight.sun[0] * sun + daylight.ambient[0] * open * skyPower) * texture
      green[at] = g * (daylight.sun[1] * sun + daylight.ambient[1] * open * skyPower) * texture
      blue[at] = b * (daylight.sun[2] * sun + daylight.ambient[2] * open * skyPower) * texture
      // The factors are multiplied, so one of them at 0 is enough to keep plants away: bare rock,
      // a poor patch, ground at or near the water, or an altitude above 0.62.
      growth[at] =
        (1 - stone) *
        (1 - white * 0.7) *
        smoothStep(patch, 0.34, 0.62) *
        (water === null || here > water + (kind === 'beach' ? shores.beach! : 3) ? 1 : 0) *
        (1 - smoothStep(altitude, 0.4, 0.62))
    }
  }
  return { red, green, blue, growth }
}

/** Towards the sun, from the ground's point of view: x right, y away from the viewer, z up. */
export function sunDirection({ sunSide, sunHeight, time }: Daylight): [number, number, number] {
  // On the ground a very low sun would leave everything black, so it lights from a little higher than it stands.
  const up = Math.max(sunHeight, time === 'day' ? 0.6 : 0.3)
  const along = Math.cos(up)
  // A sun in front of the viewer is moved to the side, so that slopes show light and shade.
  const side = Math.sin(sunSide) + (sunSide < 0 ? -0.9 : 0.9)
  const away = Math.cos(sunSide) * 0.35
  const length = Math.hypot(side, away)
  // The level part has length cos(up) and the height is sin(up), so the whole has length 1, as the
  // shading in paintGround expects.
  return [(side / length) * along, (away / length) * along, Math.sin(up)]
}

/** How much of the sun reaches each cell, with soft edges that grow with the distance to what casts the shadow. */
function shadowOf(height: Values, side: number, daylight: Daylight): Values {
  const [sunX, sunY, sunZ] = sunDirection(daylight)
  const flat = Math.hypot(sunX, sunY)
  // Scaled so that one step moves one cell across the ground, while rise tells how much the ray
  // climbs meanwhile.
  const [stepX, stepY, rise] = [sunX / flat, sunY / flat, sunZ / flat]
  const half = side / 2
  const coarse = new Float32Array(half * half)
  for (let y = 0; y < half; y++) {
    for (let x = 0; x < half; x++) {
      // The ray starts 0.8 above the ground, so that small bumps and rounding to whole cells do
      // not make a surface shade itself.
      const from = height[y * 2 * side + x * 2]! + 0.8
      let light = 1
      // Steps widen with distance, from about 2 cells to 16, because far shadows are soft anyway.
      // Nothing beyond 240 cells casts a shadow, and a cell that is nearly dark needs no further
      // search.
      for (let step = 3; step < 240 && light > 0.02; step += 2 + step * 0.06) {
        const column = Math.round(x * 2 + stepX * step)
        const row = Math.round(y * 2 + stepY * step)
        if (column < 0 || row < 0 || column >= side || row >= side) break
        // Clearance between ray and ground, divided by a width that grows along the way. At step
        // 50 the width is 7, so a ray 3.5 cells clear lets half of the light through.
        const free = (from + rise * step - height[row * side + column]!) / (step * 0.12 + 1)
        if (free < light) light = Math.max(0, free)
      }
      coarse[y * half + x] = light
    }
  }
  const soft = blurred(coarse, half, half, 0.8)
  const result = new Float32Array(side * side)
  // One coarse cell serves a block of two by two; the blur before softens the edges between
  // blocks.
  for (let y = 0; y < side; y++) for (let x = 0; x < side; x++) result[y * side + x] = soft[(y >> 1) * half + (x >> 1)]!
  return result
}
