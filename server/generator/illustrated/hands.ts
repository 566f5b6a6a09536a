// What hands do with a thing: they close around it, lift it to the mouth, and work with it.
import { drawings } from '@server/generator/illustrated/drawings'
import type { Gesture } from '@server/generator/illustrated/figures'
import { gesturing, isGiving } from '@server/generator/illustrated/gestures'
import { cakeWith, own } from '@server/generator/illustrated/own'
import { put, widthOf } from '@server/generator/illustrated/pen'
import type { Asked, Noun } from '@server/generator/illustrated/reading'
import { type Actor, at } from '@server/generator/illustrated/sprites'
import { spotOn } from '@server/generator/illustrated/wearing'

/** The thing lies between chest and arms. */
export function embracing(actor: Actor, thing: string, gesture: Gesture): string {
  gesturing(actor, gesture)
  return actor.svg + thing + (actor.figure?.arms(gesture) ?? '')
}

/** The thing lies over the arm, and only the fingers close around it. */
export function grasping(actor: Actor, thing: string, gesture: Gesture): string {
  gesturing(actor, gesture)
  return actor.svg + thing + (actor.figure?.arms(gesture, 'hand') ?? '')
}

/** A tool that is drawn from the lower left to the upper right, with that upper end at a place, so steep. */
const fromTip = (name: string, [x, y]: readonly [number, number], height: number, turn = 0, colour?: string) =>
  `<g transform="translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${turn})">${put(name, { x: widthOf(name, height) / 2, y: height, height, flip: true, colour })}</g>`

/** What is blown, brushed or sung into with its upper end, and how tall it is beside a grown person. */
const atLips: Readonly<Record<string, number>> = {
  toothbrush: 17,
  microphone: 17,
  trumpet: 27,
  saxophone: 36,
  flute: 24,
}
const isKept =
  /^(hold(s|ing)?|carr(y|ies|ying)|giv(es?|ing)|feed(s|ing)?|sell(s|ing)?|throw(s|ing)?|pick(s|ing)?|bring(s|ing)?|buy(s|ing)?|toast(s|ing)?|clink(s|ing)?)$/
export const isServed = /spaghetti|pot|pan|rice|bowl|salad|pie$|(birthday|moon)-cake$|ice-cream$/

const isCooking = /^(bak(es|ing)|cook(s|ing)|mak(es|ing)|grill(s|ing)|barbecu(es|ing)|fry(ing)?|fries)$/
const isServing = /^(eat(s|ing)?|hold(s|ing)?|carr(y|ies|ying)|serv(es|ing)|bring(s|ing)?|giv(es?|ing)|sell(s|ing)?)$/

/** From the chin to the scroll, with the bow across its strings. */
const fiddle = `<g transform="rotate(8)"><path d="M14 -1.500H35V1.500H14Z" fill="#3b2a24"/><circle cx="36" r="2.600" fill="#7a3d1f"/><path d="M0 0C0 -8 9 -8 11 -4.500C13 -7 20 -6 20 0C20 6 13 7 11 4.500C9 8 0 8 0 0Z" fill="#c9652c" stroke="#8a3f1c" stroke-width="1"/><path d="M3 -1H30M3 1H30" stroke="#f2e6cf" stroke-width=".6"/></g><path d="M17 -17L8 18" stroke="#f7f1e3" stroke-width="1"/><path d="M19 -17L10 18" stroke="#6b3f24" stroke-width="1.800" stroke-linecap="round"/>`
const sideways = `<rect x="1" y="-9" width="9" height="3" rx="1" fill="#2c3038"/><rect x="-1" y="-7" width="12" height="14" rx="2" fill="#3b404b"/><rect x="-1" y="-3" width="12" height="3" fill="#8d98a8"/><rect x="11" y="-5" width="8" height="10" rx="1.500" fill="#23262d"/><rect x="18" y="-5.500" width="2.500" height="11" rx="1" fill="#7fb4d2"/>`

/** Nobody eats an ice cream from afar. */
function atMouth(actor: Actor, { name, colour }: Noun, { words }: Asked): string | undefined {
  const eyes = spotOn(actor, 'eyes')
  if (!eyes) return undefined
  const size = eyes[2] / 23
  const [x, y] = [3 * size, eyes[1] + 7 * size]
  if (name === 'violin') {
    const [chin, up] = [eyes[1] + 15 * size, -eyes[1] - 15 * size]
    const bowing: Gesture = { left: [11 * size, up - 17 * size] }
    const hands: Gesture = { ...bowing, right: [33 * size, up - 4 * size] }
    gesturing(actor, { ...hands, look: 1 })
    const { arms } = actor.figure!
    return actor.svg + arms(bowing) + at(3 * size, chin, fiddle, size) + arms(hands, 'hand')
  }
  const lips = atLips[name]
  if (lips) {
    const [tall, wide] = [lips * size, widthOf(name, lips * size)]
    const hand: Gesture = { right: [x + wide * 0.62, -(y + tall * 0.62)] }
    return grasping(actor, fromTip(name, [x, y], tall, 0, colour), hand)
  }
  if (name === 'mobile-phone') {
    const hand: Gesture = { right: [15 * size, -y] }
    return grasping(actor, put(name, { x: 14 * size, y: y + 5 * size, height: 17 * size, turn: 10, colour }), hand)
  }
  // Seen from the side: it points at somebody else, and not at us.
  if (name === 'camera') {
    const at = eyes[1] + 2 * size
    const hands: Gesture = { left: [11 * size, -at - 6 * size], right: [17 * size, -at - 7 * size] }
    gesturing(actor, { look: 1 })
    return embracing(actor, `<g transform="translate(${9 * size} ${at}) scale(${size})">${sideways}</g>`, hands)
  }
  const isBite = drawings()[name]?.kind === 'food' && (name === 'soft-ice-cream' || !isServed.test(name))
  if (!isBite || actor.name === 'cook' || words.some((word) => isKept.test(word) || isCooking.test(word)))
    return undefined
  const most = (name === 'soft-ice-cream' ? 27 : /pizza|banana/.test(name) ? 22 : 17) * size
  const tall = most * Math.min(1, (20 * size) / widthOf(name, most))
  // Its upper edge leans to the lips.
  const turn = -24
  const lean = Math.sin((turn * Math.PI) / 180)
  const [footX, footY] = [x + 3 * size - lean * tall, y + tall * 0.95]
  // Cups have a handle, and glasses a stem.
  const aside = name === 'hot-beverage' ? widthOf(name, tall) * 0.5 : 0
  const hand: Gesture = { right: [footX + aside + lean * tall * 0.25, -(footY - tall * (aside ? 0.45 : 0.14))] }
  return grasping(actor, put(name, { x: footX, y: footY, height: tall, turn, colour }), hand)
}

const isWriting = /^(writ(es|ing)|draw(s|ing))$/
/** Spoons are in pots, brushes on pictures and spades in the ground. */
function atWork(actor: Actor, { name, colour }: Noun, { words, nouns }: Asked): string | undefined {
  const says = (deeds: RegExp) => words.some((word) => deeds.test(word))
  const size = (spotOn(actor, 'eyes')?.[2] ?? 23) / 23
  const before = name === 'video-game' ? name : name === 'pot-of-food' && says(isServing) ? 'bowl-with-spoon' : ''
  if (before) {
    const [tall, up] = [(before === name ? 15 : 20) * size, 38 * size]
    const reach = widthOf(before, tall) * 0.42
    const hands: Gesture = { left: [-reach, up + 5 * size], right: [reach, up + 5 * size], up: -1 }
    return grasping(actor, put(before, { x: 0, y: -up, height: tall, colour }), hands)
  }
  const isBaked = drawings()[name]?.kind === 'food' && says(isCooking)
  if (isBaked || (/^(pot-of-food|shallow-pan-of-food|cooking)$/.test(name) && !says(isServing))) {
    const isGrill = says(/^(grill|barbecu)(s|es|ing)?$/)
    const stove = own[isGrill ? 'barbecue' : 'oven']!(undefined, false)
    const by = isGrill ? 0.78 * size : (46 * size) / stove.height
    const [x, top] = [14 * size + (stove.width * by) / 2 + 4, -46 * size]
    if (isBaked) {
      const tall = Math.min(24, (24 * 34) / widthOf(name, 24)) * size
      const dish = name === 'egg' ? 'cooking' : name
      // There is enough on a grill, and the candles of a cake are lit at the party.
      const baked = isGrill
        ? ''
        : name === 'birthday-cake'
          ? at(x, top + 1, cakeWith(0, colour).svg, size * 0.42)
          : put(dish, { x, y: top + 2, height: tall, colour })
      return grasping(actor, at(x, 0, stove.svg, by) + baked, { right: [x - 15 * size, 50 * size], look: 1, up: -1 })
    }
    const hand: Gesture = { right: [x - 6 * size, 68 * size], look: 1, up: -1 }
    const spoon = `<path d="M${x - 7 * size} ${top - 26 * size}L${x + 1 * size} ${top - 9 * size}" stroke="#a8703f" stroke-width="${2.6 * size}" stroke-linecap="round"/>`
    return embracing(
      actor,
      at(x, 0, stove.svg, by) + put('pot-of-food', { x, y: top + 2, height: 27 * size }) + spoon,
      hand,
    )
  }
  if (/^(notebook|envelope)$/.test(name) && says(isWriting)) {
    const up = 38 * size
    const sheet = `<g transform="translate(${size} ${-up}) scale(${size})"><path d="M-13 -7L11 -9L14 9L-11 11Z" fill="#fffdf6" stroke="#d9d2c0" stroke-width=".8"/><path d="M-9 -3L7 -4.500M-8 1L8 -.500M-7.500 5L2 4" stroke="#5b7fb5" stroke-width="1.200" stroke-linecap="round"/><path d="M3 4L12 -9" stroke="#f2b134" stroke-width="2.600" stroke-linecap="round"/></g>`
    return grasping(actor, sheet, { left: [-11 * size, up - 4 * size], right: [11 * size, up + 4 * size], up: -1 })
  }
  // Boxes are carried in both arms, and given with one hand.
  if (/^(package|basket)$/.test(name) && !says(isGiving)) {
    const [tall, up] = [27 * size, 32 * size]
    const reach = widthOf(name, tall) * 0.44
    const hands: Gesture = { left: [-reach, up + 8 * size], right: [reach, up + 8 * size] }
    return grasping(actor, put(name, { x: 0, y: -up, height: tall, colour }), hands)
  }
  if (name === 'barbell') {
    const up = 88 * size
    const hands: Gesture = { left: [-15 * size, up], right: [15 * size, up] }
    return grasping(actor, put(name, { x: 0, y: 13 * size - up, width: 104 * size, colour }), hands)
  }
  if (name === 'shovel' || name === 'broom') {
    const grip = [13 * size, (name === 'broom' ? -58 : -46) * size] as const
    const hands: Gesture = { left: [15 * size, 43 * size], right: [22 * size, 29 * size], up: -1 }
    return embracing(actor, fromTip(name, grip, (name === 'broom' ? 46 : 36) * size, 18), hands)
  }
  if (/^(artist-palette|paintbrush|framed-picture)$/.test(name) && says(/^paint(s|ing)?$/)) {
    const hand: Gesture = { left: [-16 * size, 42 * size], right: [30 * size, 58 * size] }
    const brush = put('paintbrush', { x: 32 * size, y: -55 * size, height: 15 * size, flip: true })
    const palette = put('artist-palette', { x: -17 * size, y: -33 * size, height: 20 * size })
    // Who paints the fence needs no easel.
    const isPicture = nouns.every((one) => one.kind === 'person' || one.name === name)
    return embracing(actor, (isPicture ? at(56 * size, 0, easel, size) : '') + palette + brush, hand)
  }
  return undefined
}

/** With a house, a sun and a tree on it, as far as it is finished. */
const easel = `<path d="M0 -92L-19 0M0 -92L19 0M0 -88V-8" stroke="#8a5a38" stroke-width="4" stroke-linecap="round"/><rect x="-25" y="-82" width="50" height="44" rx="1.500" fill="#fffdf6"/><path d="M-22 -52Q0 -60 22 -52V-41H-22Z" fill="#7fbf5f"/><circle cx="14" cy="-72" r="5" fill="#f7c12e"/><path d="M-13 -62H3V-47H-13Z" fill="#f2a65a"/><path d="M-16 -61L-5 -72L6 -61Z" fill="#d8433a"/><path d="M-7 -55h5v8h-5Z" fill="#7a4a31"/><path d="M13 -57v9" stroke="#7a4a31" stroke-width="2"/><circle cx="13" cy="-59" r="4.500" fill="#4c8440"/><rect x="-28" y="-39" width="56" height="4" rx="1.500" fill="#a86a3d"/>`

/** Undefined where the thing is simply held. */
export function handled(actor: Actor, noun: Noun, wish: Asked): string | undefined {
  const { figure, name } = actor
  if ((!figure && name !== 'robot') || wish.doing.has('watering') || actor.pose === 'ride' || actor.pose === 'cycle')
    return undefined
  const eaten = figure && atMouth(actor, noun, wish)
  return eaten ?? ((actor.pose ?? 'stand') === 'stand' ? atWork(actor, noun, wish) : undefined)
}

/** Two become one: the smaller in front, each with an arm around the other, and the other arm behind the back. */
export function hugged(one: Actor, other: Actor): Actor {
  const isLeft = one.height <= other.height
  const [front, back] = isLeft ? [one, other] : [other, one]
  const [small, large] = [front, back].map((actor) => (spotOn(actor, 'neck')?.[2] ?? 21) / 21) as [number, number]
  // Nobody's head hides a face.
  const apart = (large / small < 1.2 ? 17.5 : 15) * (small + large)
  const around: Gesture = { right: [12 * small - apart, 44 * small] }
  const near: Gesture = { right: [apart + 6, 42 * small] }
  gesturing(back, { left: [-apart, 48 * small], ...around, look: -1 })
  gesturing(front, { left: [6 * small, 40 * small], ...near, look: 1 })
  const place = (svg: string, x: number, lean: number) =>
    `<g transform="translate(${x.toFixed(1)} 0) rotate(${lean})">${svg}</g>`
  const [frontX, backX] = [-apart / 2, apart / 2]
  const both =
    place(back.svg, backX, -2) +
    place(front.svg + (front.figure?.arms(near) ?? ''), frontX, 3) +
    place(back.figure?.arms(around) ?? '', backX, -2)
  return {
    ...{ ...back, isFull: true, figure: undefined, hand: undefined, worn: undefined, width: apart + 44 },
    svg: isLeft ? both : `<g transform="scale(-1 1)">${both}</g>`,
  }
}
