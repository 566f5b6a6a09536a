import { clamp, mix, smoothStep } from '@/platform/numbers'
import { type Colour, each, hueOf, lightOf, linear, near, type Seen, seen, signal, strengthOf } from './colour'

/** What a film, its print and the years make of colours. Triples are red, green, blue. */
export interface Film {
  /** More or less light for all layers, and for each of them, in stops. */
  readonly exposure?: number
  readonly balance?: Colour
  /** How steep the curve of each layer is at middle grey; 1 leaves the photo's own contrast. */
  readonly contrast: Colour
  /** The deepest density: 3 for a slide, 2 for paper, 1.6 for an instant picture. */
  readonly depth?: number
  /** Above 0 the layers hold each other back, which makes colours purer; below 0 their dyes spoil each other. */
  readonly purity?: number
  /** How much darker strong colours come out: dyes take light away. */
  readonly rich?: number
  /** Hues that come out as others: around which, how wide, turned by how many degrees, with how much more colour. */
  readonly turns?: readonly (readonly [hue: number, width: number, turn: number, more: number])[]
  /** The light of the darkest and of the whitest place. */
  readonly black?: Colour
  readonly white?: Colour
  /** How much of its cyan, magenta and yellow the print has lost. */
  readonly faded?: Colour
  /** Black and white: what each colour adds to the silver, together 1. */
  readonly silver?: Colour
  /** How firmly skin keeps its own colour. */
  readonly skin?: number
  /** How much of its tint shows in what is nearly black: with all of it, black hair would be dyed. */
  readonly shadows?: number
}

const grey = 0.18
/** Phones press all that is bright under white. Film saw it apart: here it stands out again, by up to two stops. */
const pressed = 0.35
const released = (light: number): number => (light * (1 + pressed - grey)) / (1 + pressed - light)

/** The light that a layer lets through: its density falls from `depth` to none, in an S, while it gets more light. */
function layer(light: number, contrast: number, depth: number): number {
  const middle = -Math.log10(grey) / depth
  const steepness = contrast / (depth * middle * (1 - middle) * Math.LN10)
  return 10 ** (-depth / (1 + (1 / middle - 1) * (light / grey) ** steepness))
}

function developed(light: Colour, film: Film): Colour {
  const { exposure = 0, balance = [0, 0, 0], contrast, depth = 2.2, purity = 0, silver } = film
  const { black = [0.004, 0.004, 0.004], white = [1, 1, 1], faded = [0, 0, 0] } = film
  const caught = each(light, released)
  const sum = silver && Math.max(0, caught[0] * silver[0] + caught[1] * silver[1] + caught[2] * silver[2])
  const densities = each(caught, (value, channel) => {
    const through = layer((sum ?? value) * 2 ** (exposure + balance[channel]), contrast[channel], depth)
    const most = layer(released(1) * 2 ** Math.max(0, exposure), contrast[channel], depth)
    const least = 10 ** -depth
    return -Math.log10(Math.max(1e-4, clamp((through - least) / (most - least))))
  })
  const mean = (densities[0] + densities[1] + densities[2]) / 3
  return each(densities, (density, channel) => {
    const apart = density - mean
    // Deep shadows hold nothing that could be told apart, and a white wall stays white.
    const purer = purity * (1 - smoothStep(mean, 1.2, 2.6)) * (purity > 0 ? smoothStep(Math.abs(apart), 0, 0.15) : 1)
    const shown = 10 ** -Math.max(0, mean + apart * (1 + purer))
    return (black[channel] + (white[channel] - black[channel]) * shown) ** (1 - faded[channel])
  })
}

/** How surely a colour is skin: all skins have nearly one hue, and the darker one is, the less colour it needs. */
function skinShare(colour: Seen): number {
  const strength = strengthOf(colour)
  return (
    near(hueOf(colour), 46, 50) ** 0.6 *
    smoothStep(strength / (colour.light + 0.05), 0.02, 0.075) *
    (1 - smoothStep(strength, 0.14, 0.2))
  )
}

/**
 * Dyes take light away: a colour is strong or light, never both, and green and turquoise are the weakest. Without it they
 * would shine like a screen. Yellow is light by nature.
 */
function heldByDyes(strength: number, lightness: number, hue: number): number {
  const paler = 0.5 * smoothStep(lightness, 0.6, 1.05) * (1 - near(hue, 100, 50))
  const most = (0.25 - 0.1 * near(hue, 180, 110)) * (1 - paler)
  const free = 0.55 * most
  return strength <= free ? strength : free + (most - free) * (1 - Math.exp((free - strength) / (most - free)))
}

/** What a film makes of a colour. All channels are signals from 0 to 1. */
export function filmed(colour: Colour, film: Film): Colour {
  const light = each(colour, linear)
  const source = seen(light)
  const surely = skinShare(source)
  const skin = film.silver ? 0 : surely
  const made = seen(developed(light, film))
  let [turned, fuller] = [0, 1]
  for (const [middle, width, turn, more] of film.turns ?? []) {
    const share = near(hueOf(source), middle, width) * (1 - 0.85 * skin) * smoothStep(strengthOf(source), 0.01, 0.05)
    turned += turn * share
    fuller *= 1 + more * share
  }
  const hue = ((hueOf(made) + turned) * Math.PI) / 180
  const strength = heldByDyes(strengthOf(made) * fuller, made.light, (hue * 180) / Math.PI)
  let [red, yellow] = [strength * Math.cos(hue), strength * Math.sin(hue)]
  const plain = source.light ** 3
  const tint = seen(developed([plain, plain, plain], film))
  if (!film.silver) {
    const black = (1 - (film.shadows ?? 0.25)) * (1 - smoothStep(source.light, 0.22, 0.52))
    red -= black * tint.red
    yellow -= black * tint.yellow
  }
  // Yellow is light by nature.
  const darker = (film.rich ?? 0) * strength * (1 - skin) * (1 - 0.85 * near((hue * 180) / Math.PI, 100, 50))
  let lightness = made.light * (1 - darker)

  if (surely > 0) {
    // Skin takes the light and the tint that the film gives to grey things, and keeps its own colour within them.
    const sunk = Math.max(0, source.light - tint.light)
    const burnt = Math.max(0, tint.light - source.light - 0.05)
    lightness = mix(lightness, tint.light + 0.85 * sunk - 0.5 * burnt, 0.9 * surely)
    if (!film.silver) {
      const firm = surely * (film.skin ?? 0.75)
      red = mix(red, source.red + 0.4 * tint.red, firm)
      yellow = mix(yellow, source.yellow + 0.4 * tint.yellow, firm)
      // It may take on warmth, but turns orange nowhere.
      const [now, most] = [Math.hypot(red, yellow), 1.12 * strengthOf(source) + 0.006]
      const kept = now > most ? 1 - (0.85 * surely * (now - most)) / now : 1
      red *= kept
      yellow *= kept
    }
  }
  return each(shownColour({ light: clamp(lightness), red, yellow }), (value) => signal(clamp(value)))
}

/** The nearest colour that a screen can show: as light, with less colour. */
function shownColour({ light, red, yellow }: Seen): Colour {
  const at = (share: number) => lightOf({ light, red: red * share, yellow: yellow * share })
  const fits = (share: number) => at(share).every((value) => value > -0.001 && value < 1.001)
  if (fits(1)) return at(1)
  let [least, most] = [0, 1]
  for (let step = 0; step < 10; step++) {
    const middle = (least + most) / 2
    if (fits(middle)) least = middle
    else most = middle
  }
  return at(least)
}
