import type { Role } from '@server/generator/characters/costumes'
import type { Look } from '@server/generator/looks/looks'
import type { LightName } from '@server/generator/people/lighting'
import type { Colour } from '@server/generator/pixels/picture'
import type { Worn } from '@server/generator/portraits/worn'
import { type PlanBehind, planBehind } from '@server/generator/scenes/behind'
import type { Subject } from '@server/generator/solids/subjects'
import { lights, looks, places, subjects } from '@server/generator/words/vocabulary'
import { readWish, type Wish } from '@server/generator/words/wish'

/** What the words of a prompt mean for a portrait. */
export interface PortraitStyle {
  /** The person, or a drawn character that looks a little like them. */
  kind: 'portrait' | 'character'
  look?: Look
  worn?: Worn
  /** One for each person, or one for all. */
  roles: readonly Role[]
  /** Only lamps that are named; a scene has its own light. */
  light?: LightName
  /** Only a place that is named. */
  scene?: PlanBehind | 'studio'
  colours: readonly Colour[]
}

export const wornThings: Record<Worn, string> = {
  sunglasses: 'sunglasses shades',
  cat: 'cat-glasses',
  round: 'round-glasses glasses spectacles',
  crown: 'crown',
  tiara: 'tiara diadem',
  wreath: 'wreath flower-crown floral-crown garland',
  headphones: 'headphone headset earphone',
  santa: 'santa-hat christmas-hat',
  beanie: 'beanie bobble-hat wool-hat woolly-hat knitted-hat winter-hat',
  wizard: 'wizard-hat witch-hat',
  graduate: 'graduation-cap mortarboard',
  cowboy: 'cowboy-hat stetson',
  pirate: 'pirate-hat',
  viking: 'viking-helmet horned-helmet',
  chef: 'chef-hat cook-hat toque',
  party: 'party-hat birthday-hat party-cone',
}

const roles = {
  king: 'king',
  queen: 'queen',
  knight: 'knight',
  wizard: 'wizard',
  hero: 'superhero hero',
  pirate: 'pirate',
  viking: 'viking',
  astronaut: 'astronaut cosmonaut',
  chef: 'chef cook',
  cowboy: 'cowboy cowgirl',
  doctor: 'doctor nurse',
  suit: 'businessman businesswoman banker boss manager ceo',
} satisfies Record<Role, string>

/** Where each of them is met, when no place is asked for. */
const homes: Record<Role, string> = {
  king: 'castle by day',
  queen: 'castle by day',
  doctor: 'office by day',
  chef: 'restaurant',
  suit: 'city by day',
  knight: 'mountains at dawn',
  wizard: 'forest at dawn',
  hero: 'city by day',
  pirate: 'sea at sunset',
  viking: 'snow by day',
  astronaut: 'space with stars',
  cowboy: 'desert by day',
}

/** What one travels to see, or has one's picture taken with. */
const sights: readonly Subject[] = ['castle', 'lighthouse', 'house', 'balloon', 'horse', 'unicorn', 'snowman', 'boat']

/** Each `variant` has another scene for the same words. */
export function portraitStyle(wish: Wish, variant = 0): PortraitStyle {
  const worn = wish.find(wornThings)
  const played = worn ? [] : wish.all(roles)
  const [role] = played
  const isCharacter = wish.has('character')
  const named = wish.find(looks)
  // A character comes out of such a film already.
  const look = isCharacter && (named === 'anime' || named === 'comic') ? undefined : named
  const seen = wish.all(subjects).filter((subject) => sights.includes(subject))
  const isPlaced = wish.find(places) !== undefined || seen.length > 0
  const home = role && !isPlaced && !wish.colours.length ? homes[role] : undefined
  const around = home ? readWish(home) : wish
  const plan = planBehind(around, variant)
  const lamps = wish.has('light', 'lit', 'lighting') || look === 'neon'
  return {
    kind: isCharacter ? 'character' : 'portrait',
    look,
    worn,
    roles: played,
    // No air dims the sun in space.
    light: lamps ? wish.find(lights) : home === homes.astronaut ? 'studio' : undefined,
    scene:
      isPlaced || home
        ? plan.place === 'studio'
          ? 'studio'
          : { ...plan, subjects: seen.filter((sight) => plan.subjects.includes(sight)) }
        : undefined,
    colours: around.colours,
  }
}
