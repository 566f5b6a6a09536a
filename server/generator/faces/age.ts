/*
 * Paints a face at a requested age and then moves its shape. The years alone pick the branch:
 * above 33 the skin gets wrinkles, hair turns grey and the outline sags, while at 33 and below the
 * skin is evened out and the proportions lean towards a child's. Both branches paint first and
 * warp last, because the masks and the light they read fit only the unmoved picture. Ages become
 * strengths between 0 and 1, and most lengths are shares of the face size, which keeps effects in
 * proportion at other resolutions.
 */
import { withHair } from '@server/generator/faces/hair'
import { closeUp, type KnownPerson } from '@server/generator/faces/knownPerson'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import { pull, reshaped, swell, together } from '@server/generator/faces/reshape'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { shaved } from '@server/generator/faces/shaving'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { ageSpots, hollows, wrinkleRelief } from '@server/generator/faces/wrinkles'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, guided, luminanceOf, statisticsOf } from '@server/generator/pixels/values'
import { type Warp, warped } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The person at another age. People in the pictures that come here are mostly between 20 and 45. */
export async function aged(person: KnownPerson, years: number, seed: number): Promise<Picture> {
  const { study, face } = person
  // Zero up to 33, about 0.15 at 45, 0.72 at 65 and 1 from 82 on. Anything above zero selects the
  // old branch, so 33 itself still counts as young.
  const old = smoothStep(years, 33, 82)
  const parts = await (old > 0 ? person.looseParts() : person.parts())
  const beard = (await person.isMan()) ? await person.beard() : null
  // The bounds run backwards: 0 from 30 up, 0.5 at 21, 1 from 12 down. At 32 the skin is therefore
  // still smoothed, at the base strength of 0.45.
  const young = smoothStep(years, 30, 12)
  const surface =
    old > 0
      ? oldSurface(study, face, parts, beard, old, seed)
      : youngSurface(years < 19 ? beardless(study, face, parts, beard, seed) : study, face, parts, 0.45 + young * 0.5)
  return warped(
    surface,
    old > 0 ? oldShape(study, face, old) : youngShape(study, face, 0.08 + 0.92 * smoothStep(years, 18, 7)),
  )
}

/** The same in a picture that shows more than this face. */
export async function agedIn({ picture }: Study, { centre }: FaceStudy, years: number, seed: number): Promise<Picture> {
  // A share of width and height holds at any scale: 300 in a picture 1000 wide becomes 0.3.
  const point = { x: centre.x / picture.width, y: centre.y / picture.height }
  const look = async (person: KnownPerson) => ({ picture: await aged(person, years, seed) })
  return (await closeUp(picture, point, 'bust', look)).picture
}

/** Boys have no beard yet. */
function beardless(study: Study, face: FaceStudy, parts: SeenParts, own: OwnBeard | null, seed: number): Study {
  if (!own || own.cover < 0.12) return study
  const picture = shaved(study, face, parts, seed, own)
  // Light is derived from the picture, so it has to be computed anew to match the shaved pixels.
  return { ...study, picture, light: luminanceOf(picture) }
}

/**
 * Builds the warp from small pulls, each with a point of the face, a reach and a shift to the
 * right and down. Points come in mirrored pairs: `of` picks the one for this side, and a factor of
 * side sends the same number outwards on both, -side inwards. Every shift vanishes when old is 0.
 */
function oldShape({ picture }: Study, face: FaceStudy, old: number): Warp {
  const sides = [-1, 1].flatMap((side) => {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    return [
      // Jowls sink and widen, cheeks fall in, the outer brow and the lid hang.
      pull(face, of(150, 379), 0.13, side * 0.026 * old, 0.034 * old),
      pull(face, of(205, 425), 0.14, -side * 0.012 * old, 0.024 * old),
      pull(face, of(70, 300), 0.12, 0, 0.022 * old),
      pull(face, of(159, 386), 0.045, 0, 0.016 * old),
      pull(face, of(61, 291), 0.06, 0, 0.017 * old),
      pull(face, of(129, 358), 0.06, side * 0.013 * old, 0.008 * old),
    ]
  })
  // The swell at point 13 keeps the width and flattens the height: to 0.88 at old 0.5, to 0.76 at
  // old 1.
  return reshaped(
    face,
    picture.width,
    picture.height,
    together(
      ...sides,
      pull(face, 4, 0.08, 0, 0.02 * old),
      swell(face, 13, 0.2, 0.075, 1, 1 - 0.24 * old),
      pull(face, 152, 0.12, 0, 0.012 * old),
    ),
  )
}

/** Also draws the proportions of a child: large eyes set low, a small nose and mouth, round cheeks and a short chin. */
function youngShape({ picture }: Pick<Study, 'picture'>, face: FaceStudy, young: number): Warp {
  // At full strength eyes grow to 1.24 in width and 1.24 × 1.05, about 1.3, in height. At 0.08,
  // the least that `aged` passes, it is about 2 percent.
  const eye = 1 + 0.24 * young
  const sides = [-1, 1].flatMap((side) => {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    return [
      swell(face, of(159, 386), 0.2, 0.13, eye, eye * (1 + 0.05 * young)),
      pull(face, of(205, 425), 0.15, side * 0.03 * young, -0.004 * young),
      pull(face, of(172, 397), 0.16, side * 0.012 * young, -0.026 * young),
      pull(face, of(150, 379), 0.13, -side * 0.014 * young, -0.05 * young),
      pull(face, of(105, 334), 0.12, 0, -0.016 * young),
    ]
  })
  return reshaped(
    face,
    picture.width,
    picture.height,
    together(
      ...sides,
      swell(face, 195, 0.15, 0.2, 1 - 0.2 * young, 1 - 0.16 * young),
      swell(face, 13, 0.26, 0.13, 1 - 0.14 * young, 1 + 0.04 * young),
      pull(face, 152, 0.24, 0, -0.085 * young),
      pull(face, 13, 0.2, 0, -0.034 * young),
      pull(face, 4, 0.13, 0, -0.018 * young),
    ),
    0.085,
  )
}

/**
 * Works pixel by pixel in layers whose order matters: skin first, then hair, beard, brows, lips
 * and teeth, each mixed over what the layer before left. The light and its blurs stay those of the
 * source, so later layers measure the real hairs and not the painted wrinkles.
 */
function oldSurface(
  study: Study,
  face: FaceStudy,
  parts: SeenParts,
  beard: OwnBeard | null,
  old: number,
  seed: number,
): Picture {
  const { picture, light, person } = study
  const { width, height } = picture
  const { size } = face
  const relief = wrinkleRelief(face, width, height, 0.35 + 0.75 * old, seed)
  const hollow = hollows(face, width, height)
  // Spots wait until old passes 0.45, at about 56 years.
  const spots = ageSpots(face, width, height, smoothStep(old, 0.45, 1), seed)
  const noise = noiseFrom(seed + 1)
  // Three blurs split the light into bands of detail. For a face of 400 pixels the spreads are
  // 1.8, 5.2 and 14 pixels.
  const [fine, middle, coarse] = [size * 0.0045, size * 0.013, size * 0.035].map((spread) =>
    blurred(light, width, height, spread),
  ) as [Values, Values, Values]
  const lean = lightFrom(light, parts.skin, face, width)
  const grey = smoothStep(old, 0.12, 0.72)
  const forehead = statisticsOf(light, parts.skin).mean
  // Hardly any hair on lip and chin: what looks like some is the shade below the mouth.
  const grown = beard ? smoothStep(beard.cover, 0.1, 0.2) : 0
  const bearded =
    beard && blurred(beard.hairs, width, height, size * 0.025).map((value) => smoothStep(value, 0.08, 0.6) * grown)
  // The hair is recoloured once in full; the loop decides per pixel how much of that shows.
  const silver = withHair(study, face, { colour: silverOf(parts, old) }, seed, parts.hair)
  // The planes are copied so that the study's own picture stays as it was. Pixels the loop skips
  // keep their exact values.
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (person[at]! < 0.01 && parts.face[at]! < 0.01) continue
      let [r, g, b] = [picture.red[at]!, picture.green[at]!, picture.blue[at]!]
      const skin = parts.allSkin[at]!
      if (skin > 0.01) {
        // At the ends of the array the pixel itself replaces the neighbour that does not exist, as
        // undefined would turn the sums into NaN.
        const left = relief[at ? at - 1 : 0]!
        const right = relief[at + 1 < relief.length ? at + 1 : at]!
        const up = relief[at >= width ? at - width : at]!
        const down = relief[at + width < relief.length ? at + width : at]!
        // Relief that rises towards the light brightens, relief that falls away darkens. The
        // difference between neighbouring pixels shrinks as the face gets larger, and the factor
        // size makes up for it.
        const slope = ((right - left) * lean.x + (down - up) * lean.y) * size * 0.0024
        // Deepens the folds the person already has, the middle band most. Light 0.5 with blurs
        // 0.52, 0.55 and 0.56 gives about -0.049, which darkens the pixel by some 6 percent at old
        // 1.
        const own =
          (light[at]! - fine[at]!) * 0.35 + (fine[at]! - middle[at]!) * 1.2 + (middle[at]! - coarse[at]!) * 0.55
        const [u, v] = [(x / size) * 46, (y / size) * 46]
        const pores = (layered(noise, u * 3, v * 3, 3, 0.7) - 0.5) * 0.075
        // The noise runs faster down than across, so the creases lie mostly crosswise.
        const crepe = (Math.abs(noise(u * 0.9 + noise(u, v) * 2, v * 2.3) - 0.5) - 0.25) * 0.1
        // The limits are lopsided on purpose of the effect: a wrinkle may darken by 0.42 but
        // brighten by only 0.08. Hollows are taken off after that limit.
        const fold = clamp(slope * 1.2 + relief[at]! * 0.35, -0.42, 0.08) - hollow[at]! * 0.3 * old
        const factor = clamp(1 + fold + (own / (light[at]! + 0.15)) * old * 0.85 + (pores + crepe) * old, 0.3, 1.6)
        const faded = old * 0.24
        const plain = light[at]!
        const blotch = (layered(noise, u * 0.14, v * 0.14, 3) - 0.5) * 0.1 * old
        // In folds the light is warmer: it has gone through skin.
        const warm = clamp(-relief[at]!) * 0.14
        const share = skin
        // The inner mix fades the colour towards a warm grey, the outer one applies the result by
        // the skin mask, so soft mask edges leave no seam.
        r = mix(r, mix(r, plain * 1.08, faded) * factor * (1 + warm + blotch), share)
        g = mix(g, mix(g, plain, faded) * factor * (1 - blotch * 0.4), share)
        b = mix(b, mix(b, plain * 0.9, faded) * factor * (1 - warm * 0.5 - blotch * 0.3), share)
        const spot = spots[at]! * parts.skin[at]! * 0.42
        // Blue loses most and red least, which makes spots brown: at full strength about 29, 24
        // and 15 percent.
        r *= 1 - spot * 0.36
        g *= 1 - spot * 0.56
        b *= 1 - spot * 0.7
      }
      const hair = parts.hair[at]!
      if (hair > 0.004 && grey > 0) {
        // Single shining strands turn first.
        const strand = smoothStep(light[at]! - middle[at]!, -0.01, 0.05)
        // The strand term is zero at both ends and peaks halfway. At grey 0.5 dull hair has turned
        // by 0.46, a shining strand by 0.86.
        const turned = clamp(grey * (0.75 + 0.35 * grey) + strand * grey * (1 - grey) * 1.6)
        r = mix(r, silver.red[at]!, turned)
        g = mix(g, silver.green[at]!, turned)
        b = mix(b, silver.blue[at]!, turned)
      }
      // A beard turns hair by hair: it grows paler, and the single hairs shine.
      const bristle = (bearded?.[at] ?? 0) * grey * (1 - hair)
      if (bristle > 0.01) {
        const own = light[at]!
        const pale = own + Math.max(0, forehead * 0.62 + 0.12 - own) * 0.5 + (fine[at]! - middle[at]!) * 1.1
        r = mix(r, pale * 1.03, bristle * 0.85)
        g = mix(g, pale, bristle * 0.85)
        b = mix(b, pale * 0.97, bristle * 0.85)
      }
      // Brows keep their shape: only the hairs themselves lose their colour.
      const brow = parts.brows[at]! * (1 - hair) * grey
      if (brow > 0.01) {
        // By how much the hairs are darker than the forehead around them.
        const dark = clamp(1 - light[at]! / forehead) * 0.55
        // With forehead 0.6 and a brow pixel at 0.3, dark is 0.275 and pale 0.435. Skin between
        // the hairs, about as light as the forehead, gets a bare near 0 and stays.
        const pale = forehead * (1 - dark)
        const bare = smoothStep(dark, 0.02, 0.12) * brow
        r = mix(r, pale * 1.07, bare)
        g = mix(g, pale * 0.97, bare)
        b = mix(b, pale * 0.88, bare)
      }
      const lip = parts.lips[at]! * (1 - parts.mouth[at]!) * old * 0.5
      r = mix(r, light[at]! * 1.1, lip)
      g = mix(g, light[at]! * 0.98, lip)
      b = mix(b, light[at]! * 0.93, lip)
      // Only bright pixels inside the mouth count as teeth; below 0.35 nothing is yellowed.
      const teeth = parts.mouth[at]! * smoothStep(light[at]!, 0.35, 0.6) * old
      b *= 1 - teeth * 0.1
      g *= 1 - teeth * 0.04
      result.red[at] = clamp(r)
      result.green[at] = clamp(g)
      result.blue[at] = clamp(b)
    }
  }
  return result
}

/** Dark hair turns iron grey, fair hair nearly white; brighter than the face in the same light only in the end. */
function silverOf({ hairColour, skinColour }: SeenParts, old: number): Colour {
  const lightOf = ([red, green, blue]: Colour) => 0.3 * red + 0.59 * green + 0.11 * blue
  const white = smoothStep(old, 0.6, 1)
  // The lower of two limits wins. Hair at 0.2 and skin at 0.6 give 0.468 at old 0.5, held by the
  // skin, and 0.616 at old 1, held by the hair.
  const light = Math.min(
    clamp(0.46 + 0.28 * lightOf(hairColour) + 0.1 * white),
    Math.max(lightOf(hairColour) * 1.1, lightOf(skinColour) * (0.78 + 0.32 * white)),
  )
  return [light, light * 0.985, light * 0.965]
}

/** From which side the face is lit: wrinkles that are lit differently would look painted on. */
function lightFrom(light: Values, skin: Values, face: FaceStudy, width: number): { x: number; y: number } {
  // Counts start at 1, so a side without skin pixels does not divide by zero.
  let [left, right, leftCount, rightCount] = [0, 0, 1, 1]
  for (let at = 0; at < light.length; at += 3) {
    if (skin[at]! < 0.5) continue
    if (((at % width) - face.centre.x) * face.right.x < 0) {
      left += light[at]!
      leftCount++
    } else {
      right += light[at]!
      rightCount++
    }
  }
  // Positive when the left is brighter. Means of 0.6 and 0.5 give 0.4, and a difference of 0.2
  // reaches the limit.
  const side = clamp((left / leftCount - right / rightCount) * 4, -0.8, 0.8)
  return { x: side, y: 0.9 }
}

/**
 * Smooths each colour plane into a new array, then tints those arrays in place, so the source
 * picture is never written to.
 */
function youngSurface({ picture, light }: Study, face: FaceStudy, parts: SeenParts, young: number): Picture {
  const { width, height } = picture
  const { size } = face
  const result = { ...picture }
  // Evens out folds and spots of a few percent of the face and keeps the shape of nose and cheeks.
  const planes = [picture.red, picture.green, picture.blue].map((plane) => {
    const even = guided(plane, plane, width, height, Math.max(2, size * 0.035), 0.05)
    const fine = blurred(plane, width, height, Math.max(0.6, size * 0.004))
    const smoothed = new Float32Array(plane.length)
    for (let at = 0; at < plane.length; at++) {
      // Skin found only by the wider mask is smoothed at 35 percent. Full strength is reached from
      // young 0.91 on.
      const skin = Math.max(parts.skin[at]!, parts.allSkin[at]! * 0.35) * clamp(young * 1.1)
      // Puts 35 percent of the finest grain back, as wholly even skin would look like wax.
      smoothed[at] = plane[at]! + (even[at]! + (plane[at]! - fine[at]!) * 0.35 - plane[at]!) * skin
    }
    return smoothed
  }) as [Values, Values, Values]
  const cheeks = new Float32Array(light.length)
  for (const index of [50, 280]) {
    const centre = face.from(index, index === 50 ? 0.08 : -0.08, 0.08)
    const reach = size * 0.16
    for (let y = Math.max(0, Math.floor(centre.y - reach * 2)); y < Math.min(height, centre.y + reach * 2); y++) {
      for (let x = Math.max(0, Math.floor(centre.x - reach * 2)); x < Math.min(width, centre.x + reach * 2); x++) {
        // A soft round patch, cut off at twice its reach, where under 2 percent is left.
        // Overlapping patches add up, hence the clamp below.
        cheeks[y * width + x]! += Math.exp(-((x - centre.x) ** 2 + (y - centre.y) ** 2) / (reach * reach))
      }
    }
  }
  for (let at = 0; at < light.length; at++) {
    const skin = parts.allSkin[at]!
    const glow = 1 + skin * 0.05 * young
    const rose = clamp(cheeks[at]!) * parts.skin[at]! * 0.04 * young
    const lip = parts.lips[at]! * (1 - parts.mouth[at]!) * young * 0.05
    const eye = parts.eyes[at]! * young * 0.1
    // Rose lifts red and lowers green most. On full cheek skin at young 0.95 the factors are about
    // 1.067, 1.010 and 1.021.
    planes[0][at] = clamp(planes[0][at]! * (glow + rose * 0.5 + lip + eye))
    planes[1][at] = clamp(planes[1][at]! * (glow - rose - lip * 0.6 + eye))
    planes[2][at] = clamp(planes[2][at]! * (glow - rose * 0.7 - lip * 0.3 + eye * 1.1))
  }
  return { ...result, red: planes[0], green: planes[1], blue: planes[2] }
}
