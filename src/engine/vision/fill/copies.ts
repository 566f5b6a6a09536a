import { type Shift, sourceOf } from '@/engine/vision/fill/fitted'
import { softMeans } from '@/engine/vision/trained/colourFit'
import { sumOf } from '@/platform/numbers'

/** What goes on as itself has to be so much like itself near the hole. */
export const leastLikeness = 0.7
/** And between two parts that do, so much. */
export const leastBetween = 0.5
/** And so much to all that is around the hole. */
const leastAlike = 0.2
/** Fainter detail than this, squared, is no pattern, such as what is out of focus. */
const faint = 1e-4
/** Surroundings are compared within so many pixels of a quarter of the size; where none are so close, within more. */
const [closeBy, farOff] = [7, 24]
/** In perspective copies from close by meet better: so much less worth is one from as far as the picture is wide. */
const farther = 0.3
const mostCopies = 6
/** So much of the hole is worth another copy. */
const worthCopy = 0.015
/** Where large copies cover less of the hole, and no single one covers a part of it nearly perfectly, it was chance. */
const [largeCopy, leastCovered] = [0.12, 0.5]
const [perfectCopy, perfectly] = [0.25, 0.83]

/** The surroundings, laid on the hole one or several steps further. */
export interface Copy {
  shift: Shift
  /** How much the surroundings look like it around each place of a quarter of the size; 0 where it has nothing to show. */
  fits: Float32Array
}

/** A copy and the part of the hole that it fills. */
export interface Filling {
  copy: Copy
  places: number[]
}

/** `detail` has half of the size; every second place each way is compared. */
export function copyOf(shift: Shift, detail: Float32Array, known: Uint8Array, half: number): Copy {
  const quarter = half / 2
  const count = quarter * quarter
  const empty = () => new Float32Array(count)
  const [both, own, other, seen] = [empty(), empty(), empty(), empty()]
  const reached = new Uint8Array(count)
  for (let at = 0; at < count; at++) {
    const [x, y] = [(at % quarter) * 2, Math.floor(at / quarter) * 2]
    const [fromX, fromY] = sourceOf(shift, x, y, half).map(Math.round) as [number, number]
    if (!(fromX >= 0 && fromY >= 0 && fromX < half && fromY < half)) continue
    const [to, from] = [y * half + x, fromY * half + fromX]
    if (!known[from]) continue
    reached[at] = 1
    if (!known[to]) continue
    both[at] = detail[to]! * detail[from]!
    own[at] = detail[to]! ** 2
    other[at] = detail[from]! ** 2
    seen[at] = 1
  }
  // What is unlike the surroundings as a whole is like no part of them by more than chance.
  if (sumOf(both) < leastAlike * Math.sqrt(sumOf(own) * sumOf(other))) return { shift, fits: empty() }
  const likenessWithin = (reach: number) => {
    const means = (plane: Float32Array) => softMeans(plane, quarter, quarter, reach)
    const [shared, one, two, share] = [means(both), means(own), means(other), means(seen)]
    const likeness = shared.map((value, at) => value / (Math.sqrt(one[at]! * two[at]!) + faint * share[at]! + 1e-9))
    return { likeness, share }
  }
  const [close, wide] = [likenessWithin(closeBy), likenessWithin(farOff)]
  const fits = close.likeness.map((value, at) => {
    if (!reached[at]) return 0
    const trust = Math.min(1, close.share[at]! * 5)
    return trust * value + (1 - trust) * wide.likeness[at]!
  })
  return { shift, fits }
}

/** As few copies as cover the hole, so that few seams are left. */
export function fillingsOf(hole: readonly number[], copies: readonly Copy[]): Filling[] {
  const chosen: Filling[] = []
  let left = hole
  while (chosen.length < mostCopies) {
    let best = { copy: copies[0]!, worth: 0, places: [] as number[] }
    for (const copy of copies) {
      const places = left.filter((at) => copy.fits[at]! > leastLikeness)
      const worth = places.length * (1 - farther * Math.hypot(copy.shift[0]!, copy.shift[3]!))
      if (worth > best.worth) best = { copy, worth, places }
    }
    const { copy, places } = best
    if (places.length < worthCopy * hole.length) break
    chosen.push({ copy, places })
    const taken = new Set(places)
    left = left.filter((at) => !taken.has(at))
  }
  if (!isPattern(chosen, hole.length)) return []
  // Once a wall is known for one, what is left between its parts is wall, too.
  for (const at of left) {
    const [likest] = chosen.toSorted((one, other) => other.copy.fits[at]! - one.copy.fits[at]!)
    if (likest!.copy.fits[at]! > leastBetween) likest!.places.push(at)
  }
  return chosen
}

function isPattern(fillings: readonly Filling[], size: number): boolean {
  const large = fillings.filter(({ places }) => places.length > largeCopy * size)
  const covered = large.reduce((sum, { places }) => sum + places.length, 0)
  const isPerfect = ({ copy, places }: Filling) =>
    places.length > perfectCopy * size &&
    places.reduce((sum, at) => sum + copy.fits[at]!, 0) > perfectly * places.length
  return covered > leastCovered * size || large.some(isPerfect)
}
