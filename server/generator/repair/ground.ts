import { mainFace, type Study } from '@server/generator/faces/study'
import { smallCopy } from '@server/generator/found'
import { fitted, objectMasks, probeOf } from '@server/generator/models/photos'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { filledHoles } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

const leastPeople = 0.02

/** Above this row nothing lies flat: the camera is about as high as the eyes of those in the photo. */
export function horizonOf({ faces, person }: Pick<Study, 'faces' | 'person'>, width: number): number {
  const face = mainFace({ faces })
  if (face) return face.centre.y + face.size * 0.15
  const height = person.length / width
  // Without anybody it is somewhere in the middle.
  if (sumOf(person) < person.length * leastPeople) return height * 0.48
  const [top, foot] = [person.findIndex((value) => value > 0.6), person.findLastIndex((value) => value > 0.6)]
  return (top + (foot - top) * 0.1) / width
}

/** A smaller piece of the photo is a thing that stands on the ground. */
const leastLand = 0.012

/** All land together. */
const leastWhole = 0.06

/** What is smaller than this and lies in the middle of the land belongs to it. */
const mostGap = 0.02

/** A path goes on beyond the frame, and is even. */
const path = { share: 0.04, atEdge: 0.12, roughest: 0.08 }

/**
 * All that lies flat below the horizon: lawns, paths and soil, each of which the eye takes for a thing of its own. Where
 * somebody stands it can be anything; elsewhere it is `earthy`, and as even as what was found first: bushes are rougher.
 * Outdoors there are paths, too: `paths` is how light they may be, as water is as light as the sky.
 */
export async function landBelow(
  picture: Picture,
  person: Values,
  { earthy, horizon, paths, isByWater }: { earthy: Values; horizon: number; paths: number; isByWater?: boolean },
): Promise<Values> {
  const small = await smallCopy(picture)
  const probe = await probeOf(small)
  const { width, height } = probe
  const reduced = (values: Values, from: Picture) => reducedValues(values, from.width, from.height, width, height)
  const [people, earth] = [reduced(person, picture), reduced(earthy, picture)]
  const light = luminanceOf(small)
  const even = blurred(light, small.width, small.height, Math.max(small.width, small.height) / 360)
  const rough = reduced(
    light.map((value, at) => Math.abs(value - even[at]!) / (even[at]! + 0.05)),
    small,
  )
  const tones = reduced(light, small)
  const first = (horizon / picture.height) * height
  const feet = Math.floor(people.findLastIndex((value) => value > 0.6) / width)
  const isStoodOn = feet > height * 0.5 && feet < height * 0.985
  const land = new Float32Array(width * height)
  let usual: number | undefined
  const isLand = (region: Uint8Array): boolean => {
    const count = sumOf(region)
    if (count < leastLand * region.length) return false
    const above = sumOf(region.subarray(0, Math.max(0, Math.floor(first - height * 0.03)) * width))
    const share = (values: Values) => values.reduce((sum, value, at) => sum + value * region[at]!, 0) / count
    if (above > count * (isStoodOn ? 0.02 : 0.07) || share(people) > 0.12) return false
    const roughness = share(rough)
    const atEdge = region.filter((value, at) => value && (at % width === 0 || at % width === width - 1)).length
    const isPath =
      !isStoodOn &&
      share(tones) < paths &&
      count > path.share * region.length &&
      atEdge > path.atEdge * height &&
      roughness < path.roughest
    const isUnderfoot = usual === undefined && isStoodOn && sumOf(region.subarray(region.length - width)) > width * 0.2
    const isAlike = usual === undefined || (roughness > usual * 0.55 && roughness < usual * 1.25)
    // Houses stand at a canal, and not on it.
    if (isByWater && share(earth) < 0.1) return false
    if (!isUnderfoot && !isPath && !(share(earth) > 0.3 && isAlike)) return false
    usual ??= roughness
    return true
  }
  for (let y = height * 0.97; y > first + height * 0.04; y -= height * 0.08)
    for (const across of [0.5, 0.06, 0.94, 0.28, 0.72, 0.17, 0.83]) {
      const [column, row] = [Math.round((width - 1) * across), Math.round(y)]
      if (people[row * width + column]! > 0.2 || land[row * width + column]! > 0.5) continue
      const point = { x: (column / width) * small.width, y: (row / height) * small.height, inside: true }
      const readings = await probe.ask([point])
      const region = readings.map((values) => Uint8Array.from(values, (value) => (value > 0 ? 1 : 0))).find(isLand)
      if (region) for (let at = 0; at < land.length; at++) if (region[at]) land[at] = 1
    }
  // A strip at the lowest edge would look like a frame.
  if (sumOf(land) < leastWhole * land.length) return new Float32Array(person.length)
  // Between two lawns a line would stay green.
  const closed = blurred(land, width, height, 1.6).map((value, at) =>
    Math.floor(at / width) > first && value * (1 - people[at]!) > 0.45 ? 1 : land[at]!,
  )
  const whole = Uint8Array.from(levelled(closed, people, width, height), (value, at) =>
    value > 0.5 || people[at]! > 0.5 ? 1 : 0,
  )
  const closedUp = filledHoles(whole, width, height, mostGap * whole.length)
  return fitted(
    picture,
    Float32Array.from(closedUp, (value, at) => value * (1 - people[at]!)),
    width,
    height,
  )
}

/** The far edge of flat land is nearly straight, whatever stands before it. */
function levelled(land: Values, people: Values, width: number, height: number): Values {
  const tops = Array.from({ length: width }, (_, x) => {
    for (let y = 0; y < height; y++) if (land[y * width + x]! > 0.5) return y
    return height
  })
  const usual = tops.toSorted((one, other) => one - other)[width >> 1]!
  const isFar = (top: number) => Math.abs(top - usual) < height * 0.05
  if (tops.filter(isFar).length < width * 0.5) return land
  const reach = Math.round(width / 7)
  const result = land.slice()
  for (const [x, top] of tops.entries()) {
    if (!isFar(top)) continue
    const near = tops.slice(Math.max(0, x - reach), x + reach + 1).filter(isFar)
    const edge = near.reduce((sum, one) => sum + one, 0) / near.length
    for (let y = Math.floor(usual - height * 0.06); y < usual + height * 0.06; y++) {
      const at = y * width + x
      if (y >= 0 && y < height && people[at]! < 0.5) result[at] = y >= edge ? 1 : 0
    }
  }
  return result
}

/** The ground in front: what lies flat along the lower edge, be it a street, a yard or a field. */
export async function groundOf(picture: Picture, person: Values, highest: number): Promise<Values> {
  const small = await smallCopy(picture)
  const { width, height } = small
  const people = reducedValues(person, picture.width, picture.height, width, height)
  const ground = new Float32Array(people.length)
  for (const across of [0.5, 0.12, 0.88]) {
    const [x, y] = [Math.round(width * across), Math.round(height * 0.97)]
    if (people[y * width + x]! > 0.2 || ground[y * width + x]! > 0.5) continue
    const [region] = await objectMasks(small, [{ x, y, inside: true }])
    if (region && isFlat(region, width, height, highest))
      for (let at = 0; at < ground.length; at++) ground[at] = Math.max(ground[at]!, region[at]! * (1 - people[at]!))
  }
  return stretchedValues(ground, width, height, picture.width, picture.height)
}

/** Ground reaches far to the sides and not far up; a wall, a car or a bush does not. */
function isFlat(region: Values, width: number, height: number, highest: number): boolean {
  let [lowest, columns] = [0, 0]
  for (let x = 0; x < width; x++) {
    let top = height
    for (let y = height - 1; y >= 0 && region[y * width + x]! > 0.5; y--) top = y
    if (top < height) columns++
    lowest += height - top
  }
  return columns > width * 0.4 && lowest / Math.max(1, columns) < height * highest
}
