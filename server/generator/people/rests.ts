import type { Somebody } from '@server/generator/models/people'
import { fitted, probeOf } from '@server/generator/models/photos'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, merged, reducedValues } from '@server/generator/pixels/values'
import { pieceAt } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

/** So many places beside whoever goes are looked at, at such a distance in shares of their size. */
const [looks, aside] = [10, 0.03]
/** Of what may be seen there only so many readings are likely. */
const likely = 2
/** What is seen there belongs to them when so much of it lies on them, and it is no more than such a part of them. */
const [mostlyTheirs, smallPart] = [0.6, 0.4]
/** So much of them is added at most, in shares of their size. */
const mostAdded = 0.08
/** Of an arm or a leg that was missed more than this would stay; it is seen with so much of them, and is no whole group. */
const [limb, halfTheirs, aGroup] = [0.12, 0.45, 1.3]

/**
 * Where nobody stays beside it, a large part can have been missed, such as a leg behind spray or the screen of a laptop: a tap
 * there sees the whole, which holds so much of what was found, and is so many times as large at most.
 */
const [holds, mostWhole] = [0.85, 2.5]

interface Rested {
  people: Somebody[]
  /** Whether an arm or a leg of somebody who goes would stay. */
  isCut: boolean
}

/**
 * The people, and with those who go what was left of them beside their outline: fingers and hair on a neighbour's clothes, a
 * piece of a sleeve. `ownArms` are surely those of who stays.
 */
export async function withRests(
  picture: Picture,
  people: Somebody[],
  isGoing: boolean[],
  ownArms: Values,
): Promise<Rested> {
  const leaving = merged(...people.filter((_, index) => isGoing[index]).map(({ mask }) => mask))
  const { rests: all, isCut } = await restsBeside(picture, leaving, people.length > 1 ? ownArms : undefined)
  if (!all) return { people, isCut }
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

/**
 * What was left of somebody or something beside its outline, as taps there tell: the foot of a bird, the leg of a chair.
 * `staying` surely belongs to others.
 */
export async function restsBeside(
  picture: Picture,
  leaving: Values,
  staying?: Values,
): Promise<{ rests: Values | null; isCut: boolean }> {
  const { width, height, ask } = await probeOf(picture)
  const scale = picture.width / width
  const small = (mask: Values) => reducedValues(mask, picture.width, picture.height, width, height)
  const going = small(leaving)
  const free = staying ? small(staying).map((value) => 1 - value) : new Float32Array(going.length).fill(1)
  const size = sumOf(going)
  const rests = new Float32Array(going.length)
  let isCut = false
  for (const at of placesBeside(going, width, height)) {
    const place = { x: (at % width) + 0.5, y: Math.floor(at / width) + 0.5 }
    const readings = await ask([{ x: place.x * scale, y: place.y * scale, inside: true }])
    for (const values of readings.slice(0, likely)) {
      const reading = pieceAt(
        Uint8Array.from(values, (value) => (value > 0 ? 1 : 0)),
        width,
        height,
        [place],
      )
      const [whole, theirs] = [sumOf(reading), sumOf(going.map((value, place) => value * reading[place]!))]
      const added = whole - theirs
      const limbs = sumOf(free.map((value, place) => value * reading[place]! * (1 - going[place]!)))
      isCut ||= limbs > limb * size && theirs > halfTheirs * whole && whole < aGroup * size
      const isWhole = !staying && theirs > holds * size && whole < mostWhole * size
      const isPart = theirs > mostlyTheirs * whole && whole < smallPart * size && added < mostAdded * size
      if (!isWhole && !isPart) continue
      for (let place = 0; place < rests.length; place++) rests[place] = Math.max(rests[place]!, reading[place]!)
    }
  }
  return { rests: sumOf(rests) ? fitted(picture, rests, width, height) : null, isCut }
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
