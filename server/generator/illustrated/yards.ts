// Open places with something built in them: a farm, a playground, a swimming pool.
import { land } from '@server/generator/illustrated/land'
import { own } from '@server/generator/illustrated/own'
import { box, fade, put, solid, times } from '@server/generator/illustrated/pen'
import { type Place, tinted, type Wishes } from '@server/generator/illustrated/sky'

/**
 * Sets a drawing from own at x and y, which are shares of the picture's width and height, not
 * pixels. The drawing is scaled until it is tall times the picture's height: with height 1000,
 * tall 0.24 and a drawing 200 high, the scale is 1.2. A name that own lacks throws here.
 */
const standing = ({ width, height, light }: Wishes, name: string, x: number, y: number, tall: number) => {
  const { svg, height: high } = own[name]!(undefined, light.lamps)
  return `<g transform="translate(${width * x} ${height * y}) scale(${(height * tall) / high})">${svg}</g>`
}

export function farm(wishes: Wishes): Place {
  const meadow = land(wishes, 'meadow')
  const { side } = wishes
  // With side 1 the barn stands at 0.22 and the fences at 0.46, 0.65 and 0.84; with side -1 the
  // row is mirrored to 0.78, 0.54, 0.35 and 0.16.
  const x = 0.5 - side * 0.28
  // A wish that names a barn or a stable leaves this one out, while the fences stay.
  const barn = wishes.has('barn', 'stable') ? '' : standing(wishes, 'barn', x, 0.71, 0.24)
  const fences = [0, 1, 2].map((one) => standing(wishes, 'fence', x + side * (0.24 + one * 0.19), 0.725, 0.058))
  return { ...meadow, back: meadow.back + solid(barn) + solid(fences.join('')) }
}

export function playground(wishes: Wishes): Place {
  const meadow = land(wishes, 'meadow')
  const { width, height, has } = wishes
  const slide = has('slide') ? '' : put('playground-slide', { x: width * 0.8, y: height * 0.77, height: height * 0.25 })
  const swing = has('swing', 'swings') ? '' : standing(wishes, 'swing', 0.2, 0.77, 0.25)
  return { ...meadow, back: meadow.back + solid(swing) + solid(slide) }
}

export function pool(wishes: Wishes): Place {
  const { width: w, height: h, light, random, has } = wishes
  const isSwimming = has('swimming', 'swims', 'swim')
  const edge = isSwimming ? 0.95 : 0.81
  // Joined in this order, so later shapes cover earlier ones: the water runs on below the picture
  // and the deck hides its lower part.
  const back = [
    solid(times(3, (one) => standing(wishes, 'palm-tree', 0.12 + one * 0.4, 0.5, 0.34 + random() * 0.08)).join('')),
    box(0, h * 0.48, w, h * 0.12, tinted('#e9d9bd', light)),
    solid(put('umbrella-on-ground', { x: w * 0.84, y: h * 0.57, height: h * 0.15 })),
    `<defs>${fade('pool', [
      [0, tinted('#7fdcec', light)],
      [1, tinted('#2f9fd0', light)],
    ])}</defs>`,
    box(0, h * 0.59, w, h * 0.5, 'url(#pool)'),
    box(0, h * 0.585, w, h * 0.016, tinted('#ffffff', light)),
    '<!--mirror-->',
    times(34, () => {
      // One draw sets both depth and opacity, so ripples get stronger towards the viewer: 0 gives
      // 0.62 and 0.30, 1 gives 0.98 and 0.60.
      const at = random()
      return `<path d="M${(random() * w).toFixed(0)} ${(h * (0.62 + at * 0.36)).toFixed(0)}q${(w * 0.025).toFixed(0)} ${(-h * 0.008).toFixed(1)} ${(w * 0.05).toFixed(0)} 0t${(w * 0.05).toFixed(0)} 0" stroke="#fff" stroke-opacity="${(0.3 + at * 0.3).toFixed(2)}" stroke-width="${(h * 0.004).toFixed(1)}" fill="none" stroke-linecap="round"/>`
    }).join(''),
    `<defs>${fade('deck', [
      [0, tinted('#efe3cd', light)],
      [1, tinted('#d6c4a4', light)],
    ])}</defs>`,
    box(0, h * edge, w, h * 0.2, 'url(#deck)'),
    box(0, h * (edge - 0.005), w, h * 0.016, tinted('#ffffff', light)),
    times(9, (one) => {
      // The joints spread from the middle: the first ends at -0.25 of the width, the fifth runs
      // straight down.
      const x = w * (one / 8)
      return `<path d="M${x} ${h * (edge + 0.01)}L${w / 2 + (x - w / 2) * 1.5} ${h}" stroke="#a58f6c" stroke-opacity=".4" stroke-width="${w * 0.003}"/>`
    }).join(''),
  ]
  return {
    back: back.join(''),
    country: { kind: 'sky' },
    // Who doesn't swim stands beside it.
    ...{ floor: 0.93, water: isSwimming ? 0.8 : 0.74 },
    horizon: 0.59,
    mirror: { from: 0.6, strength: 0.25 },
  }
}
