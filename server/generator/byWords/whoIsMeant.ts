import type { Bench } from '@server/generator/byWords/bench'
import { fitting, traitsIn } from '@server/generator/byWords/traits'
import { chosenFace } from '@server/generator/faces/chosen'
import type { Impression } from '@server/generator/faces/impression'
import { type KnownPerson, personOf } from '@server/generator/faces/knownPerson'
import { personWith, type Somebody } from '@server/generator/models/people'
import { movedPerson, type Way } from '@server/generator/people/arranged'
import { orders } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'
import { mix, smoothStep } from '@/platform/numbers'

/** Of a group whoever all fits that the words tell: "the man with the hat", "the woman in red on the left". */
export async function peopleNamed(bench: Bench, all: Somebody[], wish: Wish): Promise<Somebody[]> {
  if (all.length < 2) return peopleMeant(all, wish)
  const traits = traitsIn(wish)
  const [word, man] = manOrWoman.exec(wish.text) ?? []
  const looks = word
    ? await Promise.all(
        all.map(async (one) => {
          const face = bench.study.faces.find((face) => personWith([one], face))
          return face && looksOf(personOf(bench.study, face))
        }),
      )
    : undefined
  const named = (people: Somebody[]) =>
    looks
      ? manOrWomanMeant(
          people,
          people.map((one) => looks[all.indexOf(one)]),
          wish,
        )
      : peopleMeant(people, wish)
  if (!traits.length) return named(all)
  const before = all.map((_, index) => (looks ? smoothStep(likeness(looks[index], man !== undefined), 0.1, 0.55) : 1))
  const best = await fitting(bench, all, traits, before)
  // "The man with the hat on the left" is one of several.
  const isOpen = several.test(wish.text) || wish.has('left', 'right', ...orders.middle, ...orders.rest)
  const meant = isOpen && best.length > 1 ? named(all.filter((one) => best.includes(one))) : []
  return meant.length ? meant : best.slice(0, 1)
}

const several = /\b(?:people|men|women|guys|boys|girls|ladies|children|kids|everybody|everyone|all)\b/

/** From this age on. */
const alike = 50

async function looksOf(person: KnownPerson): Promise<Impression> {
  const { male, age } = await person.impression()
  const seen = (await person.isMan()) === male > 0.5 ? male : 1 - male
  // Faces grow alike with the years.
  return { age, male: age > alike ? mix(0.5, seen, 0.6) : seen }
}

/** Somebody so much smaller than the others is far behind them. */
const leastNear = 0.5

/** Heads of this size beside that of the one whom the photo is of belong to their company. */
const companion = 0.8

const manOrWoman = /\b(?:(m[ae]n|guys?|boys?)|wom[ae]n|lady|ladies|girls?)\b/

/** How much somebody looks like a man, or a woman, from 0 to 1. Of somebody without a face nobody knows. */
const likeness = (looks: Impression | undefined, isMan: boolean): number =>
  !looks ? 0.5 : isMan ? looks.male : 1 - looks.male

/** Nobody takes somebody younger for a man or a woman. */
const grownUp = 15
/** Where somebody stands outweighs what a face seems to be, unless that is so clearly something else. */
const hardly = 0.2

/** Of a couple "the man" is he, wherever they stand, even if neither of them looks much like one. */
export function manOrWomanMeant(
  people: Somebody[],
  looks: readonly (Impression | undefined)[],
  wish: Wish,
): Somebody[] {
  const [word = '', man] = manOrWoman.exec(wish.text) ?? []
  const likenessOf = (one: Somebody) => likeness(looks[people.indexOf(one)], man !== undefined)
  if (wish.has(...orders.others)) return peopleMeant(people, wish).filter((one) => likenessOf(one) >= 0.5)
  if (/men$|s$/.test(word)) return people.filter((one) => likenessOf(one) > 0.5)
  const isOfAge = (_: Somebody, index: number) => {
    const age = looks[index]?.age
    return age === undefined || age < grownUp === /boy|girl/.test(word)
  }
  const ofAge = people.some(isOfAge) ? people.filter(isOfAge) : people
  const possible = ofAge.filter((one) => likenessOf(one) > hardly)
  const row = possible.length ? possible : people
  if (wish.has('left', 'right')) return peopleMeant(row, wish)
  if (wish.has(...orders.middle)) {
    const aside = (one: Somebody) => Math.abs(people.indexOf(one) - (people.length - 1) / 2)
    return [...row].sort((one, other) => aside(one) - aside(other)).slice(0, 1)
  }
  // Where all others are men, somebody seen from behind is the woman. Those in the background are told as such.
  const worth = (one: Somebody) => likenessOf(one) ** 2 * sizeOf(one)
  return [...row].sort((one, other) => worth(other) - worth(one)).slice(0, 1)
}

/** Whom a wish to remove somebody names, of people from left to right. Whoever is not clearly meant stays. */
export function peopleMeant(people: Somebody[], wish: Wish): Somebody[] {
  // Somebody far behind is on no side.
  const sizes = people.map(sizeOf).sort((one, other) => one - other)
  const near = people.filter((one) => sizeOf(one) >= leastNear * sizes[sizes.length >> 1]!)
  if (wish.has('left')) return near.slice(0, 1)
  if (wish.has('right')) return near.slice(-1)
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
    const others = people.filter((one) => one !== main)
    const isFar = (one: Somebody) => one.faceless || sizeOf(one) < companion * sizeOf(main!)
    // Whom somebody has an arm around is not in the background, unless everybody else is as near.
    return wish.has('background', 'behind', 'crowd') && others.some(isFar) ? others.filter(isFar) : others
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
