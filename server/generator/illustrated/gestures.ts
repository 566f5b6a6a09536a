// What those in a picture do with their hands and eyes, so that they belong together.
import { drawings } from '@server/generator/illustrated/drawings'
import type { Gesture, Looks } from '@server/generator/illustrated/figures'
import { heads, isCreature } from '@server/generator/illustrated/kinds'
import { put } from '@server/generator/illustrated/pen'
import type { Asked } from '@server/generator/illustrated/reading'
import { type Actor, at } from '@server/generator/illustrated/sprites'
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

/** Shoes and glasses are part of a body, and are formed with it. */
export function wearing(actor: Actor, change: Partial<Looks>): boolean {
  actor.figure?.wear(change)
  gesturing(actor, {})
  return actor.figure !== undefined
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
export const isGiving = /^giv(es?|ing)$/
const isThrowing = /^(throw(s|ing)?|catch(es|ing)?)$/
const isDancing = /^danc(es|ing)$/
const isFeeding = /^feed(s|ing)?$/
export const isHugging = /^(hug(s|ging)?|kiss(es|ing)?|cuddl(es|ing)|embrac(es|ing))$/
const isWalking = /^(walk(s|ing)?|leash|lead)$/
const isCheering = /^(jump(s|ing)?|cheer(s|ing)?|celebrat(es|ing)|party|laugh(s|ing)?|play(s|ing)?)$/
const isRunning = /^(run(s|ning)?|jog(s|ging)?)$/
const isWatching = /^(point(s|ing)?|stars?|fireworks|rainbow)$/

const isChild = ({ noun, name }: Actor) => Boolean(noun?.child) || /^(boy|girl|baby)$/.test(name)
export const isHolding = ({ figure }: Actor) => figure?.holds || figure?.gesture.right !== undefined
export const isFree = ({ figure, pose, isFull }: Actor) =>
  figure !== undefined && !isFull && (pose ?? 'stand') === 'stand'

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
      // Two penguins turn to each other.
      if (says(isHugging) && row.length === 2 && row.every(isSideways)) {
        if (next) Object.assign(actor, { svg: `<g transform="scale(-1 1)">${actor.svg}</g>`, close: 20 })
      } else if (says(isChasing) && row.every(isSideways)) actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
      else facing(actor, before, next)
      continue
    }
    if (!actor.figure || actor.isFull) continue
    if (says(isRunning) && isFree(actor) && !isHolding(actor)) {
      const by = isChild(actor) ? 0.74 : 1
      gesturing(actor, {
        look: next ? 1 : before ? -1 : 0,
        runs: true,
        left: [-9 * by, 60 * by],
        right: [21 * by, 46 * by],
      })
      continue
    }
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
      gesturing(
        actor,
        rests
          ? { look: actor.figure.gesture.up === -1 ? 0 : 1 }
          : says(isCheering) && isChild(actor)
            ? cheering
            : waiting(actor),
      )
      continue
    }
    gesturing(actor, { look: side })
    // Who is given something reaches for it.
    if (holds && side > 0 && other.isPerson && says(isGiving) && isFree(other))
      gesturing(other, { left: isChild(other) ? [-25, 44] : [-31, 52] })
    if (!isFree(actor) || (holds && side > 0) || actor.figure.gesture.left) continue
    if (isBall.test(other.name) && says(isThrowing)) {
      const up = actor.height * 0.8
      gesturing(actor, side > 0 ? { right: [31, up] } : { left: [-31, up] })
      if (side > 0) other.svg = at(0, -up, other.svg)
      continue
    }
    if (isBall.test(other.name)) {
      gesturing(actor, { kick: side, left: [-27, side > 0 ? 62 : 44], right: [27, side > 0 ? 44 : 62] })
      continue
    }
    if (other.isPerson) {
      if (row.length > 3 || says(isDancing)) continue
      const isHeld =
        isFree(other) && (isChild(actor) || isChild(other) || says(/^hands$/)) && !other.figure?.gesture.left
      if (isHeld && side > 0) {
        gesturing(actor, { right: [25, 36] })
        gesturing(other, { left: [-25, 36] })
        actor.close = 13
      }
      continue
    }
    // One of them feeds, the others watch.
    if (says(isFeeding) && !holds) continue
    const share = isPushed.test(other.name) ? 0.94 : 0.72
    const up = Math.min(isChild(actor) ? 48 : 66, Math.max(26, other.height * share))
    const near: Gesture = side > 0 ? { right: [31, up] } : { left: [-31, up] }
    const far: Gesture = side > 0 ? { left: [12, up - 8] } : { right: [-12, up - 8] }
    gesturing(actor, (says(isActive) || isPushed.test(other.name)) && !holds ? { ...near, ...far } : near)
    if (isDog.test(other.name) && says(isWalking)) leashed(other, -side, up)
    const isTouching = says(isWashing) || (says(isBrushing) && isCreature(other.name))
    if (says(isWashing)) lathered(other, -side, up)
    else if (isTouching)
      other.svg += at(-side * (other.width * 0.5 + 2), -up, `<g transform="rotate(${-90 * side})">${brush}</g>`)
    const close = isTouching || isPushed.test(other.name) ? 15 : 8
    if (side > 0) actor.close = close
    else before!.close = close
  }
  if (says(/^rope$/) && says(/^(jump|skip)(s|ing|ping)?$/)) for (const actor of row) if (isFree(actor)) skipping(actor)
  // Who dances with somebody does not make the very same step.
  if (says(isDancing))
    for (const [index, actor] of row.entries())
      if (index % 2 && isFree(actor)) {
        gesturing(actor, { look: 1 })
        actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
      }
  if (!says(isWatching)) return
  // One shows it, and everybody looks up.
  const shows = row.find((actor) => isFree(actor) && (row.length === 1 || !actor.figure?.gesture.left))
  for (const actor of row)
    if (isFree(actor)) gesturing(actor, actor === shows ? { up: 1, look: -1, left: [-27, 96] } : { up: 1 })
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
const waiting = (actor: Actor): Gesture => ({ left: isChild(actor) ? [-10, 30] : [-13, 40] })

export const isPushed = /^(stroller|shopping-cart)$/
const isDog = /^(dog|golden-retriever|german-shepherd|poodle|guide-dog|service-dog)$/
/** From the collar to the hand beside it. */
function leashed(dog: Actor, side: number, up: number): void {
  const [x, y] = spotOn(dog, 'neck') ?? [0, -dog.height / 2]
  const hand = side * (dog.width / 2 + 15)
  dog.svg += `<path d="M${x} ${y}Q${(x + hand) / 2} ${y + 9} ${hand} ${-up}" stroke="#b8433a" stroke-width="2" fill="none" stroke-linecap="round"/>`
}

const isBrushing = /^(brush|comb)(s|es|ing)?$/
/** Its bristles are on the fur. */
const brush = `<rect x="-8" y="-3" width="16" height="5" rx="2.500" fill="#a8653a"/><path d="M-6 2v4M-3 2v4M0 2v4M3 2v4M6 2v4" stroke="#4a3430" stroke-width="1.200"/>`
const isWashing = /^wash(es|ing)$/
/** A sponge below the hand, and foam around it. */
function lathered(thing: Actor, side: number, up: number): void {
  const [wide, size] = [thing.width, Math.min(1, thing.height / 60)]
  const foam = [0.46, 0.38, 0.3, 0.42, 0.22, 0.34, 0.1, -0.16].map((x, one) => {
    const high =
      (isCreature(thing.name) ? thing.height * 1.02 : Math.min(thing.height * 0.8, up)) - ((one * 7) % 17) * size + 4
    return `<circle cx="${(side * x * wide).toFixed(1)}" cy="${(-high).toFixed(1)}" r="${((3 + ((one * 5) % 4)) * size).toFixed(1)}" fill="#fff" fill-opacity=".92" stroke="#bfe3f5" stroke-width=".8"/>`
  })
  thing.svg += foam.join('') + put('sponge', { x: side * wide * 0.48, y: -up + 7 * size, height: 11 * size })
}

export const isSideways = ({ name }: Actor) => isCreature(name) && !heads[name] && drawings()[name]?.kind === 'nature'
const isChasing = /^chas(es|ing)$/
/** Drawn animals look to the left. */
function facing(actor: Actor, before: Actor | undefined, next: Actor | undefined): void {
  // What is pushed has its handle on the right.
  if (isPushed.test(actor.name) && before?.isPerson) actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
  if (!isSideways(actor) || actor.isFull || !next || next.name === actor.name) return
  if (before && (before.isPerson || !next.isPerson)) return
  actor.svg = `<g transform="scale(-1 1)">${actor.svg}</g>`
}
