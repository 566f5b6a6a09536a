// Animals with fur, as they sit before a camera. About 1 high, with the paws at y = 0.
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { type Creature, creatureParts } from '@server/generator/solids/creatures'
import type { Part } from '@server/generator/solids/photograph'
import { ball, cone, egg, melted, mirrored, rod, type Solid, tilted } from '@server/generator/solids/shapes'
import type { Subject } from '@server/generator/solids/subjects'
import { black, part, white } from '@server/generator/solids/toys'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * Turns a whole-number point into a fixed value from 0 to 1. Math.imul keeps the products in 32
 * bits, and >>> 0 makes the result unsigned before the division, as it could otherwise come out
 * negative.
 */
const cornerOf = (x: number, y: number, z: number): number => {
  let value = Math.imul(x, 374761393) ^ Math.imul(y, 668265263) ^ Math.imul(z, 2147483647 - 1274126177)
  value = Math.imul(value ^ (value >>> 13), 1274126177)
  return ((value ^ (value >>> 16)) >>> 0) / 4294967295
}

/** From 0 to 1, smooth over a length of 1. */
function noise(x: number, y: number, z: number): number {
  const [i, j, k] = [Math.floor(x), Math.floor(y), Math.floor(z)]
  // The shares are eased to be flat at both ends, which hides the borders between cells: 0.25
  // becomes 0.156 and 0.5 stays 0.5.
  const [u, v, w] = [x - i, y - j, z - k].map((part) => part * part * (3 - 2 * part)) as [number, number, number]
  const row = (dy: number, dz: number) => mix(cornerOf(i, j + dy, k + dz), cornerOf(i + 1, j + dy, k + dz), u)
  return mix(mix(row(0, 0), row(1, 0), v), mix(row(0, 1), row(1, 1), v), w)
}

/** Strands are thin and hang down. */
const strand = (x: number, y: number, z: number): number =>
  0.5 * noise(x * 85, y * 17 + x * 6, z * 85) + 0.5 * noise(x * 170 + 9, y * 34, z * 170)

/** So long is the fur that stands off a body. */
const length = 0.016

const furry =
  (solid: Solid, long = length): Solid =>
  (x, y, z) => {
    const away = solid(x, y, z)
    // Near the body the strand value, 0 to 1, moves the surface out by up to long. Further off
    // than 3 * long, 0.048 at the default, the noise is skipped and the full length is taken off,
    // so the distance is not overstated. The factor 0.72 shortens the near distance, because
    // strands make it change faster than a smooth solid would.
    return away > 3 * long ? away - long : (away - long * strand(x, y, z)) * 0.72
  }

type Coat = (x: number, y: number, z: number) => Colour
/** Deep in the fur it is darker, and each tuft has a tone of its own. */
const furOf = (solid: Solid, coat: Coat, long = length): Part =>
  part(
    furry(solid, long),
    (x, y, z) => {
      const tuft = noise(x * 16 + 5, y * 9, z * 16)
      // The same strand value shapes the fur in furry, so tips come out light and gaps dark. With
      // the tuft's tone the factor runs from 0.8 * 0.86 = 0.69 to 1.2 * 1.1 = 1.32.
      return scaled(coat(x, y, z), mix(0.8, 1.2, strand(x, y, z)) * mix(0.86, 1.1, tuft))
    },
    0,
  )

/** Wet and round, with the lamp in them. */
function eyesWith(iris: Colour, [x, y, z]: readonly [number, number, number], size: number, slit: number): Part[] {
  const look = (px: number, py: number): Colour => {
    // Measured in eye radii from the centre; the absolute value lets one function colour both
    // mirrored eyes. Dividing by slit sets the width of the pupil: 0.4 for the cat makes it taller
    // than wide, since its height is set by 0.62.
    const [across, up] = [(Math.abs(px) - x) / size, (py - y) / size]
    const away = Math.hypot(across, up)
    const pupil = smoothStep(Math.hypot(across / slit, up / 0.62), 1.08, 0.9)
    return mixed(mixed(iris, black, smoothStep(away, 0.66, 0.9)), black, pupil)
  }
  // The small ball is the highlight. Its centre lies 0.94 eye radii out and its own radius is
  // 0.17, so it breaks through the surface by about a tenth.
  return [
    part(mirrored(ball([x, y, z], size)), look, 0.7),
    part(mirrored(ball([x - size * 0.3, y + size * 0.36, z + size * 0.82], size * 0.17)), white, 0.3, { glow: 0.8 }),
  ]
}

/**
 * With from above to, the step falls: softly(side, 0.12, 0.07) is 1 up to 0.07 and 0 from 0.12 on.
 * The coats multiply such steps, so a marking needs all of its limits at once.
 */
const softly = (value: number, from: number, to: number) => smoothStep(value, from, to)

function cat(wished?: Colour): Part[] {
  const fur = wished ?? hex('#b08a5e')
  // A wished colour gets much weaker contrast, 0.75 against 0.42 for the stripes, so that the cat
  // as a whole still reads as that colour.
  const dark = scaled(fur, wished ? 0.75 : 0.42)
  const bright = mixed(fur, white, wished ? 0.2 : 0.85)
  const coat: Coat = (x, y, z) => {
    const side = Math.abs(x)
    const waves = Math.sin(y * 52 + 5 * Math.sin(side * 11) + 3 * Math.sin(z * 9))
    // Above y = 0.78 the stripes depend on side alone and so run upright over the brow; below,
    // they lie across the body.
    const onBrow = y > 0.78 ? Math.sin(side * 95) : waves
    const striped = mixed(fur, dark, 0.75 * softly(onBrow, 0.25, 0.85))
    const bib = softly(z, 0.07, 0.14) * softly(side, 0.12, 0.07) * softly(y, 0.6, 0.5) * softly(y, 0.12, 0.24)
    const mouth = softly(z, 0.17, 0.21) * softly(y, 0.715, 0.685)
    const feet = softly(y, 0.13, 0.07) * softly(z, 0, 0.08)
    return mixed(striped, bright, clamp(Math.max(bib, mouth, feet)))
  }
  const body = melted(
    0.12,
    egg([0, 0.25, -0.08], [0.18, 0.25, 0.2]),
    egg([0, 0.42, 0.02], [0.125, 0.2, 0.125]),
    mirrored(egg([0.14, 0.14, -0.02], [0.09, 0.14, 0.15])),
    egg([0, 0.6, 0.04], [0.1, 0.1, 0.1]),
  )
  const legs = melted(
    0.04,
    mirrored(rod([0.065, 0.36, 0.08], [0.062, 0.06, 0.13], 0.05, 0.036)),
    mirrored(egg([0.062, 0.032, 0.155], [0.045, 0.034, 0.06])),
    mirrored(egg([0.165, 0.034, 0.1], [0.05, 0.034, 0.085])),
  )
  const head = melted(
    0.05,
    egg([0, 0.76, 0.07], [0.17, 0.142, 0.14]),
    mirrored(egg([0.08, 0.705, 0.09], [0.095, 0.07, 0.085])),
    mirrored(egg([0.03, 0.695, 0.2], [0.036, 0.026, 0.03])),
    egg([0, 0.668, 0.175], [0.03, 0.024, 0.03]),
  )
  const ear = (size: number, z: number) =>
    mirrored(tilted(cone([0.096, 0.892, z], 0.074 * size, 0.008, 0.092 * size, 0.006), 0.1, [0.096, 0.86]))
  const tail = melted(
    0.05,
    rod([0.1, 0.07, -0.22], [0.27, 0.06, -0.1], 0.045),
    rod([0.27, 0.06, -0.1], [0.27, 0.05, 0.1], 0.045, 0.04),
    rod([0.27, 0.05, 0.1], [0.17, 0.045, 0.22], 0.04, 0.03),
  )
  // The pieces are separate parts so that the fur can differ in length, from 0.008 on legs and
  // ears to 0.022 on the tail. Nose, mouth and inner ears go through part and stay bare.
  return [
    furOf(body, coat),
    furOf(legs, coat, 0.008),
    furOf(head, coat, 0.013),
    furOf(ear(1, 0.05), coat, 0.008),
    part(ear(0.66, 0.088), hex('#c98f83'), 0.05),
    furOf(tail, coat, 0.022),
    part(egg([0, 0.718, 0.222], [0.017, 0.011, 0.012]), hex('#b8675f'), 0.4),
    part(rod([0, 0.7, 0.228], [0, 0.684, 0.226], 0.0035), scaled(fur, 0.25), 0),
    ...eyesWith(hex('#b9c05a'), [0.072, 0.768, 0.18], 0.042, 0.4),
  ]
}

function dog(wished?: Colour): Part[] {
  const fur = wished ?? hex('#c89452')
  const bright = mixed(fur, white, 0.5)
  const deep = scaled(fur, 0.72)
  const coat: Coat = (x, y, z) => {
    const side = Math.abs(x)
    const bib = softly(z, 0.06, 0.15) * softly(side, 0.13, 0.06) * softly(y, 0.58, 0.46) * softly(y, 0.1, 0.25)
    const snout = softly(z, 0.17, 0.24)
    const feet = softly(y, 0.16, 0.06)
    return mixed(fur, bright, clamp(Math.max(0.8 * bib, 0.7 * snout, 0.6 * feet)))
  }
  const body = melted(
    0.12,
    egg([0, 0.26, -0.1], [0.2, 0.26, 0.22]),
    egg([0, 0.42, 0.02], [0.15, 0.21, 0.14]),
    mirrored(egg([0.16, 0.15, -0.04], [0.1, 0.15, 0.17])),
    egg([0, 0.6, 0.03], [0.115, 0.12, 0.11]),
  )
  const legs = melted(
    0.05,
    mirrored(rod([0.085, 0.38, 0.08], [0.08, 0.07, 0.13], 0.06, 0.045)),
    mirrored(egg([0.08, 0.036, 0.165], [0.054, 0.038, 0.07])),
    mirrored(egg([0.2, 0.036, 0.12], [0.056, 0.038, 0.09])),
  )
  const head = melted(
    0.06,
    egg([0, 0.79, 0.05], [0.15, 0.135, 0.14]),
    rod([0, 0.74, 0.15], [0, 0.725, 0.27], 0.075, 0.05),
    mirrored(egg([0.035, 0.7, 0.24], [0.035, 0.035, 0.05])),
  )
  const ears = mirrored(tilted(egg([0.16, 0.74, 0.03], [0.035, 0.13, 0.07]), -0.2, [0.16, 0.84]))
  // The ears have a single base tone, passed as a function because furOf asks for a Coat.
  return [
    furOf(body, coat, 0.02),
    furOf(legs, coat, 0.01),
    furOf(head, coat, 0.016),
    furOf(ears, () => deep, 0.016),
    furOf(rod([0.12, 0.08, -0.24], [0.34, 0.1, -0.12], 0.05, 0.035), coat, 0.022),
    part(egg([0, 0.757, 0.325], [0.03, 0.022, 0.02]), black, 0.6),
    part(mirrored(rod([0, 0.715, 0.322], [0.04, 0.69, 0.285], 0.005)), scaled(fur, 0.18), 0),
    part(egg([0, 0.667, 0.275], [0.026, 0.03, 0.03]), hex('#d07878'), 0.35),
    ...eyesWith(hex('#5a3820'), [0.066, 0.812, 0.17], 0.031, 0.62),
  ]
}

function rabbit(wished?: Colour): Part[] {
  const fur = wished ?? hex('#b39a80')
  const bright = mixed(fur, white, 0.7)
  const coat: Coat = (x, y, z) => {
    const bib = softly(z, 0.08, 0.16) * softly(Math.abs(x), 0.12, 0.05) * softly(y, 0.44, 0.34)
    return mixed(fur, bright, clamp(Math.max(bib, softly(z, 0.2, 0.25) * softly(y, 0.53, 0.49))))
  }
  // Size scales width and height but not the depth of 0.024. The inner ear reaches z = 0.102, past
  // the outer one's 0.084 and its 0.01 of fur, so the pink stays visible.
  const ear = (size: number, z: number) =>
    mirrored(tilted(egg([0.07, 0.79, z], [0.045 * size, 0.18 * size, 0.024]), 0.14, [0.07, 0.68]))
  return [
    furOf(
      melted(
        0.1,
        egg([0, 0.21, -0.06], [0.19, 0.21, 0.22]),
        mirrored(egg([0.13, 0.13, 0], [0.09, 0.12, 0.15])),
        egg([0, 0.34, 0.07], [0.12, 0.14, 0.11]),
      ),
      coat,
    ),
    furOf(
      melted(
        0.05,
        egg([0, 0.54, 0.1], [0.125, 0.12, 0.13]),
        egg([0, 0.5, 0.2], [0.07, 0.06, 0.055]),
        mirrored(egg([0.06, 0.49, 0.13], [0.065, 0.055, 0.075])),
      ),
      coat,
      0.02,
    ),
    furOf(
      melted(
        0.04,
        mirrored(rod([0.06, 0.24, 0.13], [0.055, 0.04, 0.18], 0.045, 0.034)),
        mirrored(egg([0.14, 0.034, 0.13], [0.05, 0.034, 0.11])),
      ),
      coat,
      0.012,
    ),
    furOf(ear(1, 0.06), coat, 0.01),
    part(ear(0.72, 0.078), hex('#c9968a'), 0.05),
    furOf(ball([0.12, 0.12, -0.26], 0.07), () => white, 0.04),
    part(egg([0, 0.527, 0.258], [0.014, 0.009, 0.01]), hex('#b8756c'), 0.2),
    ...eyesWith(hex('#3a2415'), [0.092, 0.565, 0.178], 0.03, 0.75),
  ]
}

/** Of plush: what shines on it are its eyes, its nose and what it wears. */
const plush =
  (subject: Creature) =>
  (wished?: Colour): Part[] =>
    creatureParts(subject, wished).map((one) => {
      const { colour, gloss = 0 } = one.material
      const coat: Coat = typeof colour === 'function' ? colour : () => colour
      // The gloss of the toy decides: below 0.48 a part is rebuilt with fur, which keeps its solid
      // and colour but not its bumps. The penguin's body at 0.45 becomes furry, while its beak at
      // 0.5 passes through as it is.
      return gloss < 0.48 ? furOf(one.solid, coat, 0.011) : one
    })

/** Who has fur in a photo; all others are as smooth as toys. */
export const pets: Partial<Record<Subject, (wished?: Colour) => Part[]>> = {
  ...{ cat, dog, rabbit },
  ...{ bear: plush('bear'), fox: plush('fox'), penguin: plush('penguin') },
}
