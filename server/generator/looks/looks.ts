/*
 * Turns a picture, a look and a seed into a redrawn picture. The entry function gathers everything
 * into one subject, picks the matching function from a table and puts the alpha plane back
 * afterwards, so the looks themselves need not carry it. Many looks are a single colour grading;
 * others go on to work plane by plane, with a counter outside the callback that picks the
 * constants for red, green and blue in turn. Randomness comes from the seed alone, which lets the
 * frames of a film share their grain.
 */
import { anime, comic, inkSets, printed } from '@server/generator/looks/inks'
import { oil, watercolour } from '@server/generator/looks/paints'
import { sketched } from '@server/generator/looks/pencil'
import { type Subject, unitOf } from '@server/generator/looks/subject'
import { graded, greyOf } from '@server/generator/pixels/colour'
import { keptValues } from '@server/generator/pixels/kept'
import { type Colour, emptyPicture, mapPlanes, type Picture, planesOf } from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { blurred, curveOf, luminanceOf, onCurve, product } from '@server/generator/pixels/values'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** Every way to redraw a picture as a whole. */
export type Look =
  | 'oil'
  | 'watercolour'
  | 'sketch'
  | 'comic'
  | 'anime'
  | 'pixel'
  | 'neon'
  | 'vintage'
  | 'noir'
  | 'pop'
  | 'dream'
  | 'cinema'
  | 'golden'
  | 'frost'
  | 'toy'
  | 'vivid'

/**
 * The same picture in another look. `seed` decides grain and paper; in a film it stays the same for every frame. Who is
 * told of is drawn with care.
 */
export function looked(
  picture: Picture,
  look: Look,
  seed: number,
  people: Pick<Subject, 'faces' | 'person'> = {},
): Picture {
  const { faces } = people
  // Of a landscape nothing is less than the rest.
  const isOfPeople = people.person && sumOf(people.person) > people.person.length * 0.02
  // A mask has to add up to more than 2 percent of the pixels, 4000 in a picture of 400 by 500, or
  // it is dropped. The toy look takes it at any size, since it also reads from it where somebody
  // stands.
  const person = look === 'toy' || isOfPeople ? people.person : undefined
  const result = looks[look]({ picture, unit: unitOf(picture), seed, faces, person })
  return picture.alpha ? { ...result, alpha: picture.alpha } : result
}

/**
 * The type demands an entry for every name in the union. Constants declared further down can be
 * used in here because the functions run only after the module has loaded.
 */
const looks: Record<Look, (subject: Subject) => Picture> = {
  oil,
  watercolour,
  sketch: sketched,
  comic,
  anime,
  pixel: ({ picture }) => {
    const { width, height } = picture
    const size = Math.max(2, Math.round(Math.max(width, height) / 150))
    const bright = graded(picture, { saturation: 1.35, contrast: 1.2 })
    const result = emptyPicture(width, height)
    // Thresholds of a 4 by 4 ordered dither. Neighbouring blocks get shifts that lie far apart, so
    // an even area breaks into a fine pattern instead of large bands.
    const matrix = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5]
    const [sources, planes] = [planesOf(bright), planesOf(result)]
    for (let top = 0; top < height; top += size) {
      for (let left = 0; left < width; left += size) {
        const [right, bottom] = [Math.min(width, left + size), Math.min(height, top + size)]
        const shift = matrix[((top / size) % 4) * 4 + ((left / size) % 4)]! / 16 - 0.47
        for (let index = 0; index < 3; index++) {
          let sum = 0
          for (let y = top; y < bottom; y++) for (let x = left; x < right; x++) sum += sources[index]![y * width + x]!
          // Eight levels for each colour. A mean of 0.5 is 3.5 steps; the shift moves it by at
          // most about 0.35, so some blocks round to 3 and others to 4. A mean right on a level
          // stays flat, as the shift is less than half a step.
          const value = Math.round((sum / ((right - left) * (bottom - top))) * 7 + shift * 0.75) / 7
          for (let y = top; y < bottom; y++) planes[index]!.fill(clamp(value), y * width + left, y * width + right)
        }
      }
    }
    return result
  },
  neon: ({ picture, unit, seed }) => {
    const { width, height } = picture
    const light = luminanceOf(picture)
    const bright = light.map((value) => smoothStep(value, 0.6, 1))
    const halo = blurred(bright, width, height, 18 * unit)
    const lamps: readonly [Colour, Colour] =
      seed % 2
        ? [
            [1, 0.16, 0.62],
            [0.08, 0.72, 1],
          ]
        : [
            [0.62, 0.2, 1],
            [0.08, 0.9, 0.95],
          ]
    let index = 0
    // A street at night: deep shadows, a coloured lamp on each side, and lights that glow.
    return mapPlanes(picture, (plane) => {
      const [from, to, night] = [lamps[0][index]!, lamps[1][index]!, [0.035, 0.01, 0.09][index++]!]
      const result = new Float32Array(plane.length)
      for (let y = 0; y < height; y++) {
        // The border between the two lamps leans: it moves by 0.15 of the width one way at the top
        // and the other way at the bottom.
        const tilt = (y / height - 0.5) * 0.3
        for (let x = 0; x < width; x++) {
          const at = y * width + x
          const lamp = from + (to - from) * smoothStep(x / width + tilt, 0.2, 0.8)
          const value = plane[at]!
          // The lamp colours the light of the pixel, not its own colour, so even grey things take
          // on the hue. The 0.15 keeps something of a colour that the lamp hardly has.
          const lit = light[at]! * (0.15 + lamp * 1.15) * (0.3 + value * 0.75)
          result[at] = onCurve(exposed, (night + value * value * 0.4 + lit + lamp * halo[at]! * 0.2) / 1.4)
        }
      }
      return result
    })
  },
  vintage: ({ picture, seed }) => {
    const faded = graded(picture, {
      contrast: 0.94,
      saturation: 0.68,
      fade: 1,
      warmth: 0.24,
      tint: 0.16,
      shadows: [0.42, 0.5, 0.56],
      lights: [0.62, 0.54, 0.4],
      vignette: 0.42,
    })
    return withGrain(faded, seed, 0.035)
  },
  noir: ({ picture, seed }) => {
    const dark = graded(greyOf(picture), { contrast: 1.5, exposure: -0.04, vignette: 0.5 })
    return withGrain(dark, seed, 0.03)
  },
  // The seed picks the set of inks, so a film with one seed keeps its inks. It must be a whole
  // number and not negative, as it becomes an index.
  pop: (subject) => printed(subject, inkSets[subject.seed % inkSets.length]!.person),
  dream: ({ picture }) => {
    const { width, height } = picture
    const spread = Math.max(width, height) / 55
    return graded(
      mapPlanes(picture, (plane) => {
        const soft = blurred(plane, width, height, spread)
        // Laying light over light this way brightens without passing 1. The plane goes in at 0.9
        // to leave room for the glow: 0.5 with a blur of 0.5 gives 0.57, and white on white gives
        // 0.94.
        for (let at = 0; at < soft.length; at++) soft[at] = 1 - (1 - plane[at]! * 0.9) * (1 - soft[at]! * 0.42)
        return soft
      }),
      { contrast: 1.08, saturation: 1.12, tint: 0.13, shadows: [0.56, 0.46, 0.64], lights: [0.58, 0.52, 0.5] },
    )
  },
  cinema: ({ picture }) =>
    graded(picture, {
      contrast: 1.26,
      saturation: 1.08,
      tint: 0.2,
      shadows: [0.36, 0.5, 0.6],
      lights: [0.64, 0.53, 0.4],
      vignette: 0.36,
    }),
  golden: ({ picture }) => {
    const { width, height } = picture
    const warm = graded(picture, {
      exposure: 0.06,
      contrast: 1.1,
      saturation: 1.16,
      warmth: 0.42,
      tint: 0.18,
      shadows: [0.52, 0.46, 0.5],
      lights: [0.68, 0.54, 0.34],
    })
    let index = 0
    return mapPlanes(warm, (plane) => {
      const tone = [1, 0.68, 0.28][index++]! * 0.5
      const across = Float32Array.from({ length: width }, (_, x) => Math.exp(-((x / width - 0.1) ** 2) * 4.2))
      for (let y = 0; y < height; y++) {
        // A bell of light around a point near the upper left corner, split into a part for the row
        // and one for the column. Red gets up to 0.5 of it and blue 0.14, which makes it warm.
        const flare = tone * Math.exp(-((y / height - 0.06) ** 2) * 4.2)
        for (let x = 0; x < width; x++) {
          const at = y * width + x
          plane[at] = 1 - (1 - plane[at]!) * (1 - flare * across[x]!)
        }
      }
      return plane
    })
  },
  frost: ({ picture }) =>
    graded(picture, {
      exposure: 0.12,
      contrast: 1.08,
      saturation: 0.72,
      warmth: -0.42,
      tint: 0.14,
      shadows: [0.4, 0.5, 0.66],
      lights: [0.5, 0.55, 0.6],
    }),
  toy: ({ picture, person }) => {
    const { width, height } = picture
    const bright = graded(picture, { saturation: 1.4, contrast: 1.22, exposure: 0.08 })
    const spread = Math.max(width, height) / 110
    // Sharp in a strip only, as a lens very near to something small draws it. Whoever stands in the strip is sharp from head
    // to foot; where nobody knows who is there, the strip is wider.
    const [from, to] = person ? [0.14, 0.38] : [0.26, 0.5]
    // People are taken out before the blur, or their colours would run into the ground around them
    // as a halo.
    const free = person?.map((value) => 1 - value)
    // The ground under somebody's feet is as far away as they are.
    const foot = person ? person.findLastIndex((value) => value > 0.6) / person.length : 0
    // A foot line in the lowest 3 percent mostly means that the picture cuts the person off, so it
    // says nothing about the ground. Then, as without anybody, the strip lies just below the
    // middle.
    const middle = foot > 0.2 && foot < 0.97 ? foot : 0.52
    const around = free && blurred(free, width, height, spread)
    return mapPlanes(bright, (plane) => {
      const far = blurred(free ? product(plane, free) : plane, width, height, spread)
      for (let y = 0; y < height; y++) {
        const share = smoothStep(Math.abs(y / height - middle), from, to)
        for (let at = y * width; at < (y + 1) * width; at++) {
          // Dividing by the blurred weight makes up for the people left out: beside a body, 0.3
          // gathered from half the weight becomes 0.6, the ground's own colour. The lower limit
          // avoids a division by zero deep inside a person.
          const soft = around ? far[at]! / Math.max(0.02, around[at]!) : far[at]!
          far[at] = plane[at]! + (soft - plane[at]!) * (free ? free[at]! * share : share)
        }
      }
      return far
    })
  },
  vivid: ({ picture }) => graded(picture, { contrast: 1.2, saturation: 1.42, exposure: 0.06 }),
}

/** Dark skin takes on the light of the lamps, and what is white keeps its folds. */
const exposed = curveOf((value) => (1 - Math.exp(-1.3 * value)) / (1 - Math.exp(-1.3)))

function withGrain(picture: Picture, seed: number, strength: number): Picture {
  const { width, height } = picture
  // The key names all that the noise depends on. Strength is left out because it is applied
  // afterwards.
  const noise = keptValues(`grain ${seed} ${width} ${height}`, () => grain(width, height, seed))
  return mapPlanes(picture, (plane) => {
    // The three planes get the same noise, so grain changes lightness and a grey picture stays
    // grey.
    for (let at = 0; at < plane.length; at++) plane[at] = clamp(plane[at]! + noise[at]! * strength)
    return plane
  })
}
