// What those in a picture do with their hands and eyes, so that they belong together.
import { drawings } from '@server/generator/illustrated/drawings'
import type { Gesture } from '@server/generator/illustrated/figures'
import { heads, isCreature } from '@server/generator/illustrated/kinds'
import type { Asked } from '@server/generator/illustrated/reading'
import type { Actor } from '@server/generator/illustrated/sprites'
import { spotOn } from '@server/generator/illustrated/wearing'

/** Draws somebody again, with everything that he wears and holds already. */
export function gesturing(actor: Actor, gesture: Gesture): void {
  const { figure, svg } = actor
  if (!figure) return
  const all = { ...figure.gesture, ...gesture }
  const again = figure.drawn(all)
  actor.svg = svg.replace(figure.svg, () => again)
  actor.figure = { ...figure, svg: again, gesture: all }
}

/** What feet play with. */
export const isBall = /^(soccer-ball|ball)$/
/** Lifts the right hand, so that it can hold something. */
export function lifted(actor: Actor): void {
  const size = -(spotOn(actor, 'neck')?.[1] ?? -68) / 68
  actor.hand = [23 * size, -63 * size]
  gesturing(actor, { right: [23 * size, 63 * size] })
}

const isActive =
  /^(build(s|ing)?|mak(es|ing)|decorat(es|ing)|pet(s|ting)?|strok(es|ing)|pick(s|ing)?|touch(es|ing)|wash(es|ing)|paint(s|ing)|push(es|ing)|clean(s|ing)|repair(s|ing)|fix(es|ing)|brush(es|ing)|cuddl(es|ing)|plant(s|ing)|open(s|ing)|collect(s|ing)|gather(s|ing))$/
/** What is done with others, whatever stands around. */
const isTogether = /^(read(s|ing)?|tell(s|ing)?|talk(s|ing)?|teach(es|ing)|danc(es|ing)|kiss(es|ing)|giv(es|ing))$/
const isDancing = /^danc(es|ing)$/
const isFeeding = /^feed(s|ing)?$/
const isHugging = /^(hug(s|ging)?|cuddl(es|ing)|embrac(es|ing))$/
const isWalking = /^(walk(s|ing)?|leash|lead)$/
const isCheering = /^(jump(s|ing)?|cheer(s|ing)?|celebrat(es|ing)|party|laugh(s|ing)?|play(s|ing)?)$/
const isWatching = /^(point(s|ing)?|stars?|fireworks|rainbow)$/

const isChild = ({ noun, name }: Actor) => Boolean(noun?.child) || /^(boy|girl|baby)$/.test(name)
const isHolding = ({ figure }: Actor) => figure?.holds || figure?.gesture.right !== undefined
const isFree = ({ figure, pose, isFull }: Actor) => figure !== undefined && !isFull && (pose ?? 'stand') === 'stand'

/** Has one side only. */
const isWall = /^(fireplace|door|bookshelf|television|mirror|.*-net|christmas-tree)$/
/** What several people are about stands between them. */
export function gathered(actors: Actor[]): Actor[] {
  const ball = actors.find(({ name }) => isBall.test(name) || name === 'chess-table')
  const isSomebody = ({ isPerson, name }: Actor) => isPerson || (ball !== undefined && isCreature(name))
  const people = actors.filter((one) => isSomebody(one) && !one.isFull)
  const [thing, ...more] = actors.filter((one) => one.home === 'ground' && (!isSomebody(one) || one.isFull))
  if (
    people.length < 2 ||
    !thing ||
    more.length ||
    thing.isPerson ||
    thing.laid ||
    isWall.test(thing.name) ||
    thing.height > 118 ||
    (drawings()[thing.name]?.kind === 'travel' && !thing.name.startsWith('snowman'))
  )
    return actors
  const others = actors.filter((one) => one !== thing)
  const middle = others.indexOf(people[Math.ceil(people.length / 2)]!)
  return [...others.slice(0, middle), thing, ...others.slice(middle)]
}

/** Everybody turns to whom or what stands beside him: hands are held, dogs are stroked, and animals look back. */
export function related(actors: readonly Actor[], { words }: Asked): void {
  const row = actors.filter(({ home }) => home === 'ground' || home === 'water')
  const says = (deeds: RegExp) => words.some((word) => deeds.test(word))
  for (const [index, actor] of row.entries()) {
    const [before, next] = [row[index - 1], row[index + 1]]
    if (!actor.isPerson) {
      if (says(isChasing) && row.every(isSideways)) actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
      else facing(actor, before, next)
      continue
    }
    if (!actor.figure || actor.isFull) continue
    const holds = isHolding(actor)
    // Things and animals are more interesting than people, and who is outside looks in.
    const isTalking = says(isTogether) && before?.isPerson
    const side = isTalking
      ? -1
      : next && (!before || !next.isPerson || (before.isPerson && index < row.length / 2))
        ? 1
        : before
          ? -1
          : 0
    const other = side > 0 ? next : before
    // Two with the same in their hands turn to each other: cups meet, and so do pillows.
    if (side < 0 && row.length === 2 && holds && before?.isPerson && isHolding(before)) {
      gesturing(actor, { look: 1 })
      actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
      continue
    }
    if (!other) {
      const rests = holds || !isFree(actor)
      gesturing(actor, rests ? { look: 1 } : says(isCheering) && isChild(actor) ? cheering : waiting)
      continue
    }
    gesturing(actor, { look: side })
    if (!isFree(actor) || (holds && side > 0) || actor.figure.gesture.left) continue
    if (isBall.test(other.name)) {
      gesturing(actor, { kick: side, left: [-27, side > 0 ? 62 : 44], right: [27, side > 0 ? 44 : 62] })
      continue
    }
    if (other.isPerson && says(isHugging) && isFree(other)) {
      // Cheek to cheek, with an arm around each other.
      const up = isChild(actor) || isChild(other) ? 40 : 52
      const [near, far] = [[side * 34, up] as const, [side * 15, up - 7] as const]
      gesturing(actor, side > 0 ? { right: near, left: far } : { left: near, right: far })
      if (side > 0) actor.close = isChild(actor) && isChild(other) ? 38 : 44
      continue
    }
    if (other.isPerson) {
      if (row.length > 3 || says(isDancing)) continue
      const isHeld = isFree(other) && (isChild(actor) || isChild(other)) && !other.figure?.gesture.left
      if (isHeld && side > 0) {
        gesturing(actor, { right: [25, 36] })
        gesturing(other, { left: [-25, 36] })
        actor.close = 13
      }
      continue
    }
    // One of them feeds, the others watch.
    if (says(isFeeding) && !holds) continue
    const up = Math.min(isChild(actor) ? 48 : 66, Math.max(26, other.height * 0.72))
    const near: Gesture = side > 0 ? { right: [31, up] } : { left: [-31, up] }
    const far: Gesture = side > 0 ? { left: [12, up - 8] } : { right: [-12, up - 8] }
    gesturing(actor, (says(isActive) || isPushed.test(other.name)) && !holds ? { ...near, ...far } : near)
    if (isDog.test(other.name) && says(isWalking)) leashed(other, -side, up)
    if (side > 0) actor.close = 8
    else before!.close = 8
  }
  if (says(/^rope$/) && says(/^(jump|skip)(s|ing|ping)?$/)) for (const actor of row) if (isFree(actor)) skipping(actor)
  // Who dances with somebody does not make the very same step.
  if (says(isDancing))
    for (const [index, actor] of row.entries())
      if (index % 2 && isFree(actor)) {
        gesturing(actor, { look: 1 })
        actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
      }
  if (says(isWatching))
    for (const actor of row) if (isFree(actor) && !actor.figure?.gesture.left) gesturing(actor, { left: [-27, 92] })
}

/** Both feet are off the ground, and the rope is above. */
function skipping(actor: Actor): void {
  const size = isChild(actor) ? 0.74 : 1
  const [x, up] = [25 * size, 40 * size]
  gesturing(actor, { left: [-x, up], right: [x, up], look: 0 })
  const rope = `<path d="M${-x} ${-up}C${-70 * size} ${-165 * size} ${70 * size} ${-165 * size} ${x} ${-up}" stroke="#d8433a" stroke-width="2.200" fill="none"/>`
  actor.svg = `<g transform="translate(0 ${-12 * size})">${rope}${actor.svg}</g>`
  actor.close = 0
}

const cheering: Gesture = { left: [-26, 84], right: [26, 84] }
/** One hand at the hip. */
const waiting: Gesture = { left: [-13, 40] }

export const isPushed = /^(stroller|shopping-cart)$/
const isDog = /^(dog|golden-retriever|german-shepherd|poodle|guide-dog|service-dog)$/
/** From the collar to the hand beside it. */
function leashed(dog: Actor, side: number, up: number): void {
  const [x, y] = spotOn(dog, 'neck') ?? [0, -dog.height / 2]
  const hand = side * (dog.width / 2 + 15)
  dog.svg += `<path d="M${x} ${y}Q${(x + hand) / 2} ${y + 9} ${hand} ${-up}" stroke="#b8433a" stroke-width="2" fill="none" stroke-linecap="round"/>`
}

const isSideways = ({ name }: Actor) => isCreature(name) && !heads[name] && drawings()[name]?.kind === 'nature'
const isChasing = /^chas(es|ing)$/
/** Drawn animals look to the left. */
function facing(actor: Actor, before: Actor | undefined, next: Actor | undefined): void {
  // What is pushed has its handle on the right.
  if (isPushed.test(actor.name) && before?.isPerson) actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
  if (!isSideways(actor) || actor.isFull || !next || next.name === actor.name) return
  if (before && (before.isPerson || !next.isPerson)) return
  actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
}
