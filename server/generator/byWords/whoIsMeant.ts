import type { Bench } from '@server/generator/byWords/bench'
import { chosenFace } from '@server/generator/faces/chosen'
import { personOf } from '@server/generator/faces/knownPerson'
import { hueDistance, meanColour, wearerOf } from '@server/generator/found'
import { hairOn, personWith, type Somebody } from '@server/generator/models/people'
import { movedPerson, type Way } from '@server/generator/people/arranged'
import { type Colour, type Picture, resized } from '@server/generator/pixels/picture'
import { orders, parts } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'
import { sumOf } from '@/platform/numbers'

/** "The woman in red" of a group is the one who wears it. */
export async function peopleNamed(bench: Bench, people: Somebody[], wish: Wish): Promise<Somebody[]> {
  if (wish.all(parts).includes('clothes')) {
    const wearer = await wearerOf(bench.study, wish.colours[0]!)
    const found = people.filter((one) => wearer && personWith([one], wearer))
    return found.length ? found : likest(people, bench.study.picture, wish.colours[0]!)
  }
  const hair = wish.all(parts).includes('hair') ? wish.colours[0] : undefined
  if (people.length < 2 || !(hair || manOrWoman.test(wish.text))) return peopleMeant(people, wish)
  const men = await Promise.all(
    people.map(async (one) => {
      const face = bench.study.faces.find((face) => personWith([one], face))
      return face && personOf(bench.study, face).isMan()
    }),
  )
  if (!hair) return manOrWomanMeant(people, men, wish)
  const [, isMan] = manOrWoman.exec(wish.text)?.map((word) => word !== undefined) ?? []
  const possible = people.filter((_, index) => isMan === undefined || men[index] !== !isMan)
  return withHair(possible, bench.study.picture, hair)
}

/** Fewer pixels of a coarse look are no hair. */
const leastHair = 4

/** Whose hair is the most like a colour. */
async function withHair(people: Somebody[], picture: Picture, colour: Colour): Promise<Somebody[]> {
  let [best, least] = [[] as Somebody[], Infinity]
  for (const one of people) {
    const { width, height, data } = await hairOn(picture, [one])
    const hair = data.map((value) => (value > 0.6 ? 1 : 0))
    if (sumOf(hair) < leastHair) continue
    const away = hueDistance(meanColour(await resized(picture, width, height), hair), colour)
    if (away < least) [best, least] = [[one], away]
  }
  return best
}

/** From where to where clothes are seen, in heights of the head from its top. */
const chest = [1.4, 3] as const
/** Nobody tells somebody in the distance by their colours: heads are at least so large beside the largest. */
const leastTold = 0.5

/** Who has the most of a colour there; nobody has to show a face for it. */
function likest(people: Somebody[], picture: Picture, colour: Colour): Somebody[] {
  const largest = Math.max(...people.map(sizeOf))
  const away = (one: Somebody) => {
    const { mask, head } = one
    const [top, bottom] = chest.map((down) => head.y + down * head.height) as [number, number]
    const part = mask.map((value, at) => {
      const y = Math.floor(at / picture.width)
      return y >= top && y < bottom ? value : 0
    })
    return part.some((value) => value > 0.5) ? hueDistance(meanColour(picture, part), colour) : Infinity
  }
  return people
    .filter((one) => sizeOf(one) > leastTold * largest)
    .map((one) => ({ one, away: away(one) }))
    .sort((one, other) => one.away - other.away)
    .slice(0, 1)
    .map(({ one }) => one)
}

const manOrWoman = /\b(?:(m[ae]n|guys?|boys?)|wom[ae]n|lady|ladies|girls?)\b/

/** Of a couple "the man" is he, wherever they stand. Of somebody without a face nobody knows whether they are one. */
export function manOrWomanMeant(people: Somebody[], men: readonly (boolean | undefined)[], wish: Wish): Somebody[] {
  const [word = '', man] = manOrWoman.exec(wish.text) ?? []
  const sure = people.filter((_, index) => men[index] === (man !== undefined))
  const possible = people.filter((one, index) => men[index] === undefined || sure.includes(one))
  if (wish.has(...orders.others)) return peopleMeant(people, wish).filter((one) => possible.includes(one))
  // Where somebody stands also tells those who show no face, and outweighs what a face seems to be.
  if (wish.has('left', 'right', ...orders.middle)) return peopleMeant(possible.length ? possible : people, wish)
  if (/men$|s$/.test(word)) return sure
  if (/boy|girl/.test(word)) return peopleMeant(sure, wish)
  // Those in the background are told as such.
  // Where all others are men, somebody seen from behind is the woman.
  const meant = sure.length ? sure : possible
  const [main, next] = [...meant].sort((one, other) => sizeOf(other) - sizeOf(one))
  return main && (!next || sizeOf(next) < sizeOf(main) * 0.7) ? [main] : []
}

/** Whom a wish to remove somebody names, of people from left to right. Whoever is not clearly meant stays. */
export function peopleMeant(people: Somebody[], wish: Wish): Somebody[] {
  if (wish.has('left')) return people.slice(0, 1)
  if (wish.has('right')) return people.slice(-1)
  if (wish.has(...orders.middle) && people.length > 2) return people.slice(people.length >> 1, (people.length >> 1) + 1)
  const bySize = [...people].sort((one, other) => sizeOf(other) - sizeOf(one))
  if (wish.has(...orders.others)) {
    if (wish.has('everybody', 'all') && !wish.has('other', 'others', 'else')) return people
    // The photo is of somebody who looks out of it.
    const main = bySize.find(({ faceless }) => !faceless) ?? bySize[0]
    // On a street "the people" are all of them, unless one of them stands right before the camera.
    const isOfOne = people.every((one) => one === main || sizeOf(one) < sizeOf(main!) * 0.6)
    const isOfNobody = people.every(({ faceless }) => faceless)
    if ((!isOfOne || isOfNobody) && !wish.has(...orders.rest)) return people
    return people.filter((one) => one !== main)
  }
  if (people.length === 1) return people
  const [smallest, next] = bySize.slice(-2).reverse()
  return smallest && next && sizeOf(smallest) < sizeOf(next) * 0.7 ? [smallest] : []
}

/** Hair that is seen from behind covers more than a face. */
const sizeOf = ({ head, faceless }: Somebody): number => head.height * (faceless ? 0.75 : 1)

/** Whoever is named by the first side, or stands alone, moves to the last one. */
export async function moved(bench: Bench, wish: Wish): Promise<boolean> {
  const people = await bench.people()
  const ways = (wish.text.match(/\b(left|right|up|down)\b/g) ?? []) as Way[]
  const way = ways.at(-1)
  if (!way || !people.length) return false
  const from = ways.length > 1 ? ways[0] : undefined
  const face = chosenFace(bench.study, bench.shop.point)
  const main = face && personWith(people, face)
  const named = { left: people[0], right: people.at(-1), up: undefined, down: undefined }
  const one = from ? named[from] : people.length === 1 ? people[0] : wish.has('me', 'myself') ? main : undefined
  // Nobody knows who is meant, so nobody moves, and the wish says so.
  if (!one) {
    wish.unmet(...orders.move)
    return false
  }
  wish.has(...orders.left, ...orders.right, ...orders.up)
  return bench.put(await movedPerson(bench.study.picture, one, people, way), true)
}
