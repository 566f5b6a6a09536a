// What hides or shelters somebody: trees to stand behind, tables to sit under, blankets to lie beneath.
import { darker, type Sprite, usualBlanket } from '@server/generator/illustrated/figures'
import type { Joining, Outcome } from '@server/generator/illustrated/joining'
import { alwaysFlies, groups, isCreature, isFar } from '@server/generator/illustrated/kinds'
import { put, times } from '@server/generator/illustrated/pen'
import { type Actor, at, spriteOf } from '@server/generator/illustrated/sprites'
import { spotOn } from '@server/generator/illustrated/wearing'

/** How much higher than somebody a roof is, and how high at least. */
const roofs: readonly (readonly [RegExp, number, number])[] = [
  [/umbrella|mushroom/, 1.7, 90],
  [/^table$/, 1.5, 58],
  [/^(chair|bench|swing)$/, 2.6, 60],
  [/^(tulip|sunflower|rose|daisy|hibiscus)$/, 2.2, 60],
  [/^flower-arch$/, 1.45, 90],
]
/** Stands so low that it has to be lifted for somebody below. */
const isLow =
  /^(bed|sofa|armchair|throne|piano|carriage|automobile|sports-car|taxi|tractor|bus|minibus|.*-(truck|lorry)|television|bookshelf|package|wrapped-gift|hot-beverage)$/

/** Its leaves begin above the head; for that it is slimmer than others. */
function treeOver(actor: Actor, tree: Sprite, aside: number): string {
  actor.isTall = true
  const tall = Math.max(actor.height * 3, 100) / tree.height
  return `<g transform="translate(${aside.toFixed(1)} 1) scale(${(tall * 0.82).toFixed(3)} ${tall.toFixed(3)})">${tree.svg}</g>`
}

export function sheltered({ actor, noun, stage }: Joining): Outcome {
  if (noun.name === 'blanket') return tucked({ actor, noun, stage })
  if (/^(fallen|maple)-leaf$/.test(noun.name)) return heaped(actor)
  const [, many = 1, least = 0] = roofs.find(([names]) => names.test(noun.name)) ?? []
  const roof = spriteOf(noun, stage)
  if (!least && isLow.test(noun.name)) {
    const size = Math.max(1, (actor.width * 1.35) / roof.width)
    const [rise, wide] = [actor.height * 0.82, roof.width * size * 0.43]
    const wood = darker('#8a5a3c', 0.85)
    const legs = [-1, 1].map(
      (side) => `<rect x="${side * wide - 3}" y="${-rise - 6}" width="6" height="${rise + 6}" fill="${wood}"/>`,
    )
    const shade = `<rect x="${-wide}" y="${-rise - 4}" width="${wide * 2}" height="${rise + 3}" fill="#1d1a33" opacity=".35"/>`
    actor.svg = shade + actor.svg + legs.join('') + at(0, -rise, roof.svg, size)
    Object.assign(actor, { width: Math.max(actor.width, roof.width * size), height: rise + roof.height * size })
    return 'joined'
  }
  if (noun.name.endsWith('tree')) {
    actor.svg = treeOver(actor, roof, actor.width * 0.85) + actor.svg
    return 'joined'
  }
  if (!least) return undefined
  const lift = /umbrella/.test(noun.name) ? -actor.height * 0.5 : -3
  const wide = noun.name === 'flower-arch' ? (actor.width * 1.3) / roof.width : 0
  const size = Math.max(Math.max(actor.height * many, least) / roof.height, wide)
  actor.svg = at(0, lift, roof.svg, size) + actor.svg
  return 'joined'
}

const isHouse = /^(house|hut|barn|house-with-garden)$/

/** One looks over what is low, and out beside what is tall. */
export function hidden({ actor, noun, stage }: Joining): Outcome {
  const { name, kind } = noun
  if (isHouse.test(name) && actor.height < 120) {
    const house = spriteOf(noun, stage)
    const size = Math.max(150, actor.height * 2.2) / house.height
    const aside = actor.width * 0.24 + (house.width * size) / 2
    actor.svg += at(aside, 4, house.svg, size)
    return 'joined'
  }
  if (kind === 'person' || isFar.test(name) || alwaysFlies.test(name) || groups[name] || isCreature(name))
    return undefined
  const cover = spriteOf(noun, stage)
  const { width, height } = actor
  // Behind a tiny tree nobody is hidden.
  if (name.endsWith('tree') && noun.size < 0.8) {
    actor.svg += at(width * 0.2, 3, cover.svg, (height * 0.8) / cover.height)
    return 'joined'
  }
  if (name.endsWith('tree')) {
    actor.svg += treeOver(actor, cover, width * 0.62)
    return 'joined'
  }
  const low = (height * 0.5) / cover.height
  if (/^(table|sofa|bed|bench|piano)$/.test(name)) {
    const wide = Math.max(low, (width * 1.05) / cover.width)
    actor.svg += `<g transform="translate(0 5) scale(${wide.toFixed(3)} ${low.toFixed(3)})">${cover.svg}</g>`
    return 'joined'
  }
  const isWide = cover.width * low > width * 0.9
  if (isWide || /^(fence|bush)$/.test(name)) {
    const many = Math.ceil((width * 1.2) / (cover.width * low))
    const step = cover.width * low * 0.96
    actor.svg += times(many, (one) => at((one - (many - 1) / 2) * step, 3, cover.svg, low)).join('')
    return 'joined'
  }
  const size = Math.max(1, (height * 0.8) / cover.height)
  actor.svg += at(width * 0.06 + (cover.width * size) / 2, 3, cover.svg, size)
  return 'joined'
}

/** In autumn leaves up to the belly. */
function heaped(actor: Actor): Outcome {
  const { width, height } = actor
  actor.svg += times(34, (one) => {
    const [along, row] = [(one % 12) / 11, Math.floor(one / 12)]
    const x = (along - 0.5) * width * (1.35 - row * 0.3)
    const y = -row * height * 0.13 * Math.sin(Math.PI * along) + 3
    return put(one % 3 ? 'maple-leaf' : 'fallen-leaf', { x, y, height: height * 0.24, turn: ((one * 67) % 90) - 45 })
  }).join('')
  return 'joined'
}

/** Under a blanket, up to the chin. */
export function tucked({ actor, noun: { colour = usualBlanket } }: Pick<Joining, 'actor' | 'noun' | 'stage'>): Outcome {
  if (actor.lies) {
    actor.svg = actor.svg.replaceAll(usualBlanket, colour)
    return 'joined'
  }
  const neck = actor.isPerson ? spotOn(actor, 'neck') : undefined
  const [wide, tall] = [actor.width * 0.62, neck ? -neck[1] * 0.8 : actor.height * 0.5]
  // Who sits has knees below the seat.
  const low = actor.pose === 'sit' ? 16 : 3
  const hem = tall * 0.16
  const folds = [-0.5, 0.05, 0.55].map(
    (x) => `M${wide * x} ${-tall + hem * 1.4}Q${wide * (x + 0.08)} ${-tall * 0.45} ${wide * (x - 0.04)} 0`,
  )
  actor.svg += `<path d="M${-wide * 0.8} ${-tall}Q0 ${-tall - hem * 1.5} ${wide * 0.8} ${-tall}Q${wide * 1.1} ${-tall * 0.4} ${wide * 1.15} ${low}Q0 ${low + hem} ${-wide * 1.15} ${low}Q${-wide * 1.1} ${-tall * 0.4} ${-wide * 0.8} ${-tall}Z" fill="${colour}"/><path d="${folds.join('')}" stroke="${darker(colour, 0.85)}" stroke-width="2" fill="none" stroke-linecap="round"/><path d="M${-wide * 0.82} ${-tall + hem * 0.3}Q0 ${-tall - hem * 1.2} ${wide * 0.82} ${-tall + hem * 0.3}" stroke="${darker(colour, 1.12)}" stroke-width="${hem}" fill="none" stroke-linecap="round"/>`
  return 'joined'
}
