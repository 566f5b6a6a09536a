import { smallCopy } from '@server/generator/found'
import type { Somebody } from '@server/generator/models/people'
import { objectMasks } from '@server/generator/models/photos'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, merged, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { sumOf } from '@/platform/numbers'

/** So many places beside whoever goes are looked at, at such a distance in shares of their size. */
const [looks, aside] = [10, 0.03]
/** What is seen there belongs to them when so much of it lies on them, and it is no more than such a part of them. */
const [mostlyTheirs, smallPart] = [0.6, 0.4]
/** So much of them is added at most, in shares of their size. */
const mostAdded = 0.08
/** Of an arm or a leg that was missed more than this would stay; it is seen with so much of them, and is no whole group. */
const [limb, halfTheirs, aGroup] = [0.12, 0.45, 1.3]

interface Rested {
  people: Somebody[]
  /** Whether an arm or a leg of somebody who goes would stay. */
  isCut: boolean
}

/**
 * The people, and with those who go what was left of them beside their outline: fingers and hair on a neighbour's clothes, a
 * piece of a sleeve.
 */
export async function withRests(picture: Picture, people: Somebody[], isGoing: boolean[]): Promise<Rested> {
  const small = await smallCopy(picture)
  const { width, height } = small
  const going = reducedValues(
    merged(...people.filter((_, index) => isGoing[index]).map(({ mask }) => mask)),
    picture.width,
    picture.height,
    width,
    height,
  )
  const size = sumOf(going)
  const rests = new Float32Array(going.length)
  let isCut = false
  for (const at of placesBeside(going, width, height)) {
    const taps = [{ x: at % width, y: Math.floor(at / width), inside: true }]
    for (const reading of await objectMasks(small, taps)) {
      const [whole, theirs] = [sumOf(reading), sumOf(reading.map((value, place) => value * going[place]!))]
      const added = whole - theirs
      isCut ||= added > limb * size && theirs > halfTheirs * whole && whole < aGroup * size
      if (theirs < mostlyTheirs * whole || whole > smallPart * size || added > mostAdded * size) continue
      for (let place = 0; place < rests.length; place++) rests[place] = Math.max(rests[place]!, reading[place]!)
    }
  }
  if (!sumOf(rests)) return { people, isCut }
  const all = stretchedValues(rests, width, height, picture.width, picture.height)
  const first = isGoing.indexOf(true)
  const rested = people.map((one, index) => ({
    ...one,
    mask: isGoing[index]
      ? index === first
        ? merged(one.mask, all)
        : one.mask
      : one.mask.map((value, at) => Math.min(value, 1 - all[at]!)),
  }))
  return { people: rested, isCut }
}

/** Places just outside of a shape, as far from each other as there is room for. */
function placesBeside(shape: Values, width: number, height: number): number[] {
  const far = Math.max(3, Math.round(aside * Math.sqrt(sumOf(shape))))
  const near = blurred(shape, width, height, far)
  const ring = Array.from(shape.keys()).filter((at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const isInside = x > far && y > far && x < width - far && y < height - far
    return isInside && shape[at]! < 0.2 && near[at]! > 0.05 && near[at]! < 0.2
  })
  const places: number[] = []
  const away = ring.map(() => Infinity)
  let next = 0
  while (ring.length && places.length < looks && away[next]! > far) {
    const place = ring[next]!
    places.push(place)
    for (const [index, at] of ring.entries()) {
      const apart = Math.hypot((at % width) - (place % width), Math.floor(at / width) - Math.floor(place / width))
      away[index] = Math.min(away[index]!, apart)
    }
    next = away.indexOf(away.reduce((most, one) => Math.max(most, one)))
  }
  return places
}
