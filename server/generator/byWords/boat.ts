// A sailing boat on the water of a photo: small, in its light, and mirrored below.
import type { Bench } from '@server/generator/byWords/bench'
import { smallCopy, subjectOf } from '@server/generator/found'
import { greeneryIn } from '@server/generator/looks/season'
import { fitted, probeOf } from '@server/generator/models/photos'
import { whereaboutsOf } from '@server/generator/models/whereabouts'
import { stamp } from '@server/generator/pixels/blend'
import { brightness } from '@server/generator/pixels/colour'
import { type Colour, copyOf, fromPixels, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, merged, reducedValues, statisticsOf } from '@server/generator/pixels/values'
import { type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { type Lamps, photographed } from '@server/generator/render/picture'
import type { Vec } from '@server/generator/render/vector'
import { skyOf } from '@server/generator/repair/sky'
import { earthIn } from '@server/generator/repair/winter'
import { GenerationError } from '@server/jobs/generator'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** Smaller water carries no boat, in shares of the photo. */
const leastWater = 0.012

/**
 * The mask has the size of the photo, and the shore is a row of the photo too, often a fraction
 * because it is scaled up from a smaller grid.
 */
interface Water {
  mask: Values
  /** The row of its far shore. */
  shore: number
}

/** What lies below the sky, ends in a straight far shore, and is neither earth nor as bright as sand, but mirrors the sky. */
async function waterIn({ study }: Bench): Promise<Water | null> {
  const { picture } = study
  const seen = await skyOf(study)
  const place = await whereaboutsOf(picture, study.person)
  // A visible sky makes up for an unknown place, but nothing makes up for a room.
  if (place === 'inside' || (!seen && place === 'unknown')) return null
  const small = await smallCopy(picture)
  const probe = await probeOf(small)
  const { width, height } = probe
  // Masks and colours are brought to the grid of the probe, so that one index means the same spot
  // in all of them.
  const reduced = (values: Values) => reducedValues(values, picture.width, picture.height, width, height)
  const subject = await subjectOf(picture)
  const person = subject ? merged(study.person, subject) : study.person
  const people = reduced(person)
  const earth = reduced(merged(earthIn(picture, person), greeneryIn(picture, person, -0.05)))
  const [red, , blue] = planesOf(picture).map(reduced) as [Values, Values, Values]
  const light = reduced(study.light)
  const sky = seen && reduced(seen)
  // Without a sky, full white takes its place: the water must then be darker than 1.03 and, unless
  // the place is by water, brighter than 0.48.
  const skyLight = sky ? statisticsOf(light, sky).mean : 1
  let best: { values: Values; shore: number; worth: number } | undefined
  // Eleven rows from 30% of the height downwards, with seven columns in each, make up to 77
  // questions to the probe. The best region wins, not the first that fits.
  for (let y = height * 0.3; y < height * 0.95; y += height * 0.06)
    for (const across of [0.5, 0.2, 0.8, 0.35, 0.65, 0.05, 0.95]) {
      const [column, row] = [Math.round((width - 1) * across), Math.round(y)]
      // Points on people or in the sky are dropped before the probe is asked, which saves a
      // question for each.
      if (people[row * width + column]! > 0.2 || (sky && sky[row * width + column]! > 0.3)) continue
      const point = { x: (column / width) * small.width, y: (row / height) * small.height, inside: true }
      const [reading] = await probe.ask([point])
      const values = reading!.map((value) => (value > 0 ? 1 : 0))
      const count = sumOf(values)
      if (count < leastWater * values.length) continue
      const share = (plane: Values) => plane.reduce((sum, value, at) => sum + value * values[at]!, 0) / count
      // The topmost row of the region in each column; columns that it does not reach are left out.
      const tops = Array.from({ length: width }, (_, x) => {
        for (let down = 0; down < height; down++) if (values[down * width + x]) return down
        return -1
      }).filter((top) => top >= 0)
      // The median, so that a rock or a pier in a few columns does not shift the shore.
      const shore = tops.toSorted((one, other) => one - other)[tops.length >> 1]!
      // The share of columns whose top lies within 2% of the height from the shore. Hills and
      // lawns seldom end so level.
      const straight = tops.filter((top) => Math.abs(top - shore) < height * 0.02).length / tops.length
      const isWater =
        tops.length > width * 0.3 &&
        straight > 0.4 &&
        share(earth) < 0.3 &&
        (!sky || share(sky) < 0.05) &&
        share(light) < skyLight * 1.03 &&
        share(light) > skyLight * (place === 'by water' ? 0.2 : 0.48)
      // Blue water with a level, wide shore is worth most. With blue 0.05 above red, 0.8 of the
      // shore straight and 0.9 of the width reached, that is 0.15 + 0.8 + 0.27 = 1.22. The least
      // that passes the tests for shape is 0.49, so the floor of 0.45 only turns away regions that
      // are redder than blue.
      const worth = 3 * (share(blue) - share(red)) + straight + 0.3 * (tops.length / width)
      if (isWater && worth > (best?.worth ?? 0.45)) best = { values, shore, worth }
    }
  const scale = picture.height / height
  return best ? { mask: fitted(picture, best.values, width, height), shore: best.shore * scale } : null
}

const painted = ([red, green, blue]: Colour, gloss = 0.15): Surface => ({
  paint(spot) {
    ;[spot.red, spot.green, spot.blue] = [red, green, blue]
    spot.gloss = gloss
    spot.tight = 20
  },
})
/** Light comes through the cloth, and its panels are sewn. */
const sailcloth: Surface = {
  paint(spot) {
    // Seven panels from the foot to the top, darker by up to 0.06 where two of them meet.
    const seam = smoothStep(Math.abs(((spot.v * 7) % 1) - 0.5), 0.47, 0.5) * 0.06
    ;[spot.red, spot.green, spot.blue] = [0.86 - seam, 0.86 - seam, 0.83 - seam]
    spot.soft = 1
  },
}

/** In metres: the waterline is at 0, the bow to the right. */
function sailingBoat(): Mesh[] {
  // Half the length: the hull runs from -3.9 to 3.9 along the first axis, and a little further at
  // the rail.
  const long = 3.9
  const beam = (share: number) => 1.15 * Math.sin(Math.PI * (0.14 + 0.86 * share) ** 0.8) ** 0.7
  const hull = (low: number, high: number, tone: Surface) =>
    sheet(
      40,
      16,
      (u, v) => {
        const along = u * 2 - 1
        // Goes from one rail under the keel to the other, from -90 to 90 degrees. The sine is 0 at
        // the keel, which gives the low edge, and 1 in size at the rails, which gives the sheer:
        // 0.85 amidships and 1.13 at both ends.
        const turn = (v - 0.5) * Math.PI
        const side = Math.sin(turn) * beam(1 - u)
        const sheer = high + 0.28 * along ** 2
        return [
          along * (long + 0.35 * Math.abs(Math.sin(turn))),
          mix(low, sheer, Math.abs(Math.sin(turn)) ** 0.6),
          side,
        ]
      },
      tone,
    )
  const mast: Vec = [0.5, 0, 0]
  // A triangle with wind in it: u runs along the foot and v up to the top, where all points meet.
  // The belly is deepest in the middle of the foot and fades to nothing at both sides and at the
  // top.
  const sail = (foot: readonly [Vec, Vec], top: Vec, belly: number): Mesh =>
    sheet(
      14,
      20,
      (u, v) => {
        const base = foot[0].map((one, axis) => mix(one, foot[1][axis]!, u)) as unknown as Vec
        const [x, y, z] = base.map((one, axis) => mix(one, top[axis]!, v)) as unknown as Vec
        return [x, y, z + belly * Math.sin(u * Math.PI) * (1 - v) ** 0.6]
      },
      sailcloth,
    )
  // The deck lies 5 centimetres under the rail amidships and 7 at the ends, so the rim of the hull
  // stands above it.
  return [
    hull(-0.3, 0.85, painted([0.84, 0.85, 0.86], 0.3)),
    sheet(
      24,
      2,
      (u, v) => [(u * 2 - 1) * long, 0.8 + 0.26 * (u * 2 - 1) ** 2, (v * 2 - 1) * beam(1 - u)],
      painted([0.42, 0.27, 0.15]),
    ),
    tube(
      [
        [mast[0], 0.7, 0],
        [mast[0], 10.2, 0],
      ],
      () => 0.07,
      painted([0.5, 0.42, 0.34]),
      8,
    ),
    tube(
      [
        [mast[0], 1.75, 0],
        [-3.3, 1.65, 0.5],
      ],
      () => 0.06,
      painted([0.5, 0.42, 0.34]),
      8,
    ),
    sail(
      [
        [mast[0] - 0.1, 1.85, 0],
        [-3.2, 1.75, 0.5],
      ],
      [mast[0] - 0.1, 9.9, 0],
      0.5,
    ),
    sail(
      [
        [mast[0] + 0.35, 1.5, 0.35],
        [long, 1.25, 0],
      ],
      [mast[0] + 0.1, 8.6, 0],
      0.45,
    ),
  ]
}

/**
 * Finds water, picks a row and a column on it, renders the boat for that size and light, and lays
 * it into a copy of the photo. Throws where there is no water, so the bench stays as it was.
 */
export async function withBoat(bench: Bench): Promise<boolean> {
  const { study, seed } = bench
  const { picture, light, person } = study
  const { width, height } = picture
  const water = await waterIn(bench)
  if (!water) throw new GenerationError(422, 'nothing_found', 'No open water can be seen in this photo.')
  const { mask, shore } = water
  // The lowest row with water, as a fraction, because the index is divided by the width.
  const last = mask.findLastIndex((value) => value > 0.6) / width
  // The waterline stays near the far shore, where a boat looks small. In a photo 400 high with its
  // shore at 200 and water down to 380, 40% of the way would be 272, but 5% of the height allows
  // only 220. The boat then becomes 20 * 3.2 = 64 tall, within its limits of 28 and 80.
  const line = Math.round(Math.min(mix(shore, last, 0.4), shore + height * 0.05))
  // As high over the water as the camera a mast is seen at the horizon; ours is three times as tall.
  const tall = clamp((line - shore) * 3.2, height * 0.07, height * 0.2)
  const wide = Math.round(tall * 1.15)
  // Where most water is free of people, and rather not in the middle.
  const free = (x: number) => {
    // Adds up the water along the waterline at every third column, and takes off four times the
    // person mask half a boat higher, where the sails would be. One column with somebody in it
    // outweighs four of water.
    let sum = 0
    for (let column = x - wide / 2; column < x + wide / 2; column += 3) {
      const at = line * width + Math.round(clamp(column, 0, width - 1))
      sum += mask[at]! - 4 * person[Math.max(0, at - Math.round(tall * 0.5) * width)]!
    }
    return sum
  }
  // The order is a preference: where there is water under both, a later place must score 5% more
  // than the best so far, and the middle comes last.
  const places = [0.3, 0.7, 0.22, 0.78, 0.4, 0.6, 0.5].map((share) => share * width)
  const x = places.reduce((best, place) => (free(place) > free(best) * 1.05 ? place : best))
  // The light of the surroundings, not of one wave: a blurred 0.5 gives a brightness of 0.9, and
  // from about 0.73 on the limit of 1.15 holds.
  const near = blurred(light, width, height, width / 20)[line * width + Math.round(x)]!
  const bright = clamp(0.35 + near * 1.1, 0.3, 1.15)
  const day = (value: number) => [value * bright, value * bright, value * bright * 1.04] as const
  // An odd seed lights the boat from the right, an even one from the left.
  const lamps: Lamps = {
    key: { from: [seed % 2 ? 0.6 : -0.6, 0.6, 0.7], colour: day(0.75) },
    rim: { from: [0, 0.4, -1], colour: day(0.2) },
    above: day(0.6),
    below: day(0.3),
  }
  // The drawing is a square with some room around the boat. Under a height of 48 the minimum of 60
  // pixels decides, and the boat becomes larger than was reckoned.
  const side = Math.max(60, Math.round(tall * 1.25))
  // The view is 13 metres high around a point 4.2 above the water, so it reaches from -2.3 to 10.7
  // and has room for the mast of 10.2. The row of the waterline is worked out from the same 4.2
  // and 13: they must change together.
  const camera = { eye: [0, 4.2, 120], target: [0, 4.2, 0], opening: 13 } as const
  const boat = inAir(fromPixels(photographed({ meshes: sailingBoat(), camera, lamps }, side, side)), picture, line, x)
  const result = copyOf(picture)
  // The waterline lies so far down in the drawing.
  const foot = Math.round(side * (0.5 + 4.2 / 13))
  const [left, top] = [Math.round(x - side / 2), line - foot]
  mirrored(result, boat, left, line, foot, seed)
  // The hull reaches below the water, so the rows from the waterline down are made transparent.
  // The last row kept lands just above the line, where the mirror image begins.
  const above = { ...boat, alpha: boat.alpha!.map((value, at) => (Math.floor(at / side) < foot ? value : 0)) }
  stamp(result, above, left, top)
  // People come back from the untouched photo by the strength of their mask, so whoever stands in
  // front hides both the boat and its mirror image.
  const staying = planesOf(picture)
  for (const [index, plane] of planesOf(result).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = mix(plane[at]!, staying[index]![at]!, person[at]!)
  return bench.put(result)
}

/** Far away all things take on some of the air, and are a little soft. */
function inAir(boat: Picture, photo: Picture, line: number, x: number): Picture {
  const { width, height } = boat
  // One pixel of the photo, the height of the drawing above the waterline or in the top row at the
  // least, gives the colour of the air.
  const at = Math.max(0, line - height) * photo.width + Math.round(x)
  const air = planesOf(photo).map((plane) => plane[at]!) as unknown as Colour
  // Between a brightness of 0 and 1 the haze grows from 0.12 to 0.22.
  const haze = 0.12 + 0.1 * brightness(air)
  const [red, green, blue] = planesOf(boat).map((plane, index) =>
    blurred(plane, width, height, 0.6).map((value) => mix(value, air[index]!, haze)),
  ) as [Values, Values, Values]
  // The outline is blurred as much as the colours, or a soft boat would have a hard edge.
  return { ...boat, red, green, blue, alpha: blurred(boat.alpha!, width, height, 0.6) }
}

/** Waves draw the mirror image out, and break it the more the nearer it comes. */
function mirrored(picture: Picture, boat: Picture, left: number, line: number, foot: number, seed: number): void {
  const noise = noiseFrom(seed)
  const [planes, own] = [planesOf(picture), planesOf(boat)]
  for (let down = 0; down < foot * 0.7; down++) {
    // Half covered at the waterline, fading to nothing at the last row.
    const share = 0.5 * smoothStep(down, foot * 0.7, 0)
    for (let column = 0; column < boat.width; column++) {
      const [x, y] = [left + column, line + down]
      // The drawing may reach over the edge of the photo, and an index past a row's end would
      // paint into the next row.
      if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) continue
      // The noise is stretched ten times wider than high, which makes flat ripples, and is shifted
      // to push both ways.
      const wave = noise(x / (boat.width * 0.12), y / (boat.width * 0.012)) - 0.5
      // The push sideways grows with the distance from the boat: its factor is 2 at the waterline
      // and 10 fifty rows further down.
      const from = clamp(Math.round(column + wave * (2 + down * 0.16)), 0, boat.width - 1)
      // Reads upwards from just above the waterline, 1.3 rows for each row down. The loop ends at
      // 0.7 of foot, so about 0.91 of the boat's height above the water is used.
      const row = clamp(Math.round(foot - 1 - down * 1.3 + wave * 3), 0, boat.height - 1)
      const at = row * boat.width + from
      const cover = boat.alpha![at]! * share * (0.75 + wave * 0.8)
      for (const [index, plane] of planes.entries())
        plane[y * picture.width + x] = mix(plane[y * picture.width + x]!, own[index]![at]! * 0.85, clamp(cover))
    }
  }
}
