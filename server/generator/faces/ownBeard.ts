import { type BareSkin, bareSkin } from '@server/generator/faces/bareSkin'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { type FaceStudy, medianOf, type Study } from '@server/generator/faces/study'
import { brightness } from '@server/generator/pixels/colour'
import { type Colour, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Places of the lower face in shares of its size, from the middle of the head, along its own right and down. */
export interface LowerFace {
  /** The middle of the upper lip, and half the distance of the mouth's corners. */
  middle: number
  half: number
  mouth: number
  /** Where the upper lip begins, so far from the middle. */
  lip(u: number): number
  nose: number
  chin: number
  /** From 0, seen from the front, to 1 for a profile. */
  turned: number
  /** A place's way from the middle as if the head were not turned: `half` at the mouth's corners, 0.47 at the jaw's. */
  across(u: number): number
}

export function lowerFace(face: FaceStudy): LowerFace {
  const local = (index: number) => {
    const { x, y } = face.at(index)
    const [dx, dy] = [x - face.centre.x, y - face.centre.y]
    return {
      u: (dx * face.right.x + dy * face.right.y) / face.size,
      v: (dx * face.down.x + dy * face.down.y) / face.size,
    }
  }
  const [corner, other, chin, nose] = [local(61), local(291), local(152), local(2)]
  const middle = local(0).u
  const edge = [61, 185, 40, 39, 37, 0, 267, 269, 270, 409, 291].map(local)
  const half = (other.u - corner.u) / 2
  const sides = [
    { mouth: Math.max(0.03, middle - corner.u), ear: middle - local(132).u },
    { mouth: Math.max(0.03, other.u - middle), ear: local(361).u - middle },
  ] as const
  return {
    middle,
    half,
    across: (u) => {
      const { mouth, ear } = sides[u < middle ? 0 : 1]
      const away = Math.abs(u - middle)
      const beyond = ((away - mouth) * (0.47 - half)) / Math.max(0.08, ear - mouth)
      return Math.sign(u - middle) * (away < mouth ? (away * half) / mouth : half + beyond)
    },
    turned: smoothStep(1 - Math.min(sides[0].ear, sides[1].ear) / Math.max(sides[0].ear, sides[1].ear), 0.6, 0.95),
    mouth: (corner.v + other.v) / 2,
    lip: (u) => {
      const next = clamp(
        edge.findIndex((one) => one.u - middle > u),
        1,
        edge.length - 1,
      )
      const [from, to] = [edge[next - 1]!, edge[next]!]
      return mix(from.v, to.v, clamp((u + middle - from.u) / (to.u - from.u)))
    },
    nose: nose.v,
    chin: chin.v,
  }
}

/** Where beards grow: between nose and throat, and along the jaw up to the ears. */
function beardZone(u: number, v: number, { half, mouth, nose, chin }: LowerFace): number {
  const away = Math.abs(u)
  const edge = away < half * 1.15 ? nose - 0.01 : mouth - 0.12 - smoothStep(away, half * 1.1, 0.5) * 0.38
  return smoothStep(v, edge - 0.02, edge + 0.03) * smoothStep(v, chin + 0.62, chin + 0.5)
}

/** With less of upper lip and chin covered, nobody would speak of a beard. */
export const leastSeen = 0.12

export interface OwnBeard {
  /** From 0, bare skin, to 1, nothing but hair. */
  hairs: Values
  /** Where it is thick enough to be seen as a beard, with soft borders. */
  mask: Values
  /** The zone that beards grow in, as far as this person's skin and hair reach. */
  zone: Values
  /** The part of the zone that hardly any beard leaves out: upper lip and chin. */
  front: Values
  colour: Colour
  /** How much of upper lip and chin is hairy, from 0 to 1. */
  cover: number
  /** How far it hangs below the chin, in shares of the face's size. */
  below: number
  skin: BareSkin
}

/** What grows on a face already, told by how its lower part differs from the bare skin it would have in this light. */
export function ownBeard(study: Study, face: FaceStudy, parts: SeenParts): OwnBeard {
  const { picture, light } = study
  const { width, height } = picture
  const { size } = face
  const lower = lowerFace(face)
  const flesh = blurred(parts.allSkin, width, height, size * 0.01)
  const jaw = blurred(filled(width, height, grown(pointsAt(face.landmarks, oval), 1.05)), width, height, size * 0.015)
  // Hairs are rough where a shadow on the skin is even.
  const even = blurred(light, width, height, size * 0.012)
  const rough = blurred(
    combine(light, even, (value, around) => Math.abs(value - around) / (around + 0.08)),
    width,
    height,
    size * 0.025,
  )
  const zone = new Float32Array(width * height)
  const clean = new Float32Array(width * height)
  const front = new Float32Array(width * height)
  const eachPlace = (work: (at: number, u: number, v: number) => void) => aroundFace(face, width, height, work)
  eachPlace((at, u, v) => {
    if (flesh[at]! < 0.02) return
    const away = lower.across(u)
    // Beside the jaw are ears, below it a throat that some beards reach.
    const inside = Math.max(
      jaw[at]!,
      smoothStep(v, lower.chin - 0.12, lower.chin) * smoothStep(Math.abs(away), 0.42, 0.34),
      parts.facial[at]! * smoothStep(v, lower.mouth, lower.mouth + 0.1),
    )
    const grows = beardZone(away, v, lower)
    zone[at] = grows * inside * flesh[at]! * (1 - parts.lips[at]!) * (1 - parts.things[at]!)
    if (v < lower.chin - 0.02) front[at] = zone[at]! * smoothStep(Math.abs(away), lower.half * 1.5, lower.half * 1.2)
    clean[at] = grows === 0 ? smoothStep(parts.skin[at]!, 0.9, 1) * smoothStep(v, -0.42, -0.3) : 0
  })
  const usual = statisticsOf(rough, clean).mean + 0.004
  const colours = planesOf(picture).map((plane) => blurred(plane, width, height, Math.max(0.6, size * 0.006)))
  const tintAway = (at: number, [sr, sg, sb]: Colour) => {
    const [r, g, b] = [colours[0]![at]!, colours[1]![at]!, colours[2]![at]!]
    const [own, bare] = [r + g + b + 0.03, sr + sg + sb + 0.03]
    return Math.abs(r / own - sr / bare) + Math.abs(b / own - sb / bare)
  }
  // A smooth throat tells how dark it is below the chin.
  eachPlace((at, _, v) => {
    const isThroat = v > lower.chin + 0.08 && flesh[at]! > 0.95 && parts.facial[at]! < 0.3
    if (isThroat && rough[at]! < usual * 1.6 && tintAway(at, parts.skinColour) < 0.1) clean[at] = 0.6
  })
  const hairs = new Float32Array(width * height)
  const differs = new Float32Array(width * height)
  const redder = new Float32Array(width * height)
  let skin = bareSkin(study, face, parts, clean)
  const mouth = face.at(13)
  for (let round = 0; round < 2; round++) {
    if (round) {
      // What turned out to be bare tells the light between cheeks and beard.
      const near = blurred(differs, width, height, size * 0.02)
      const known = clean.map((value, at) => Math.max(value, zone[at]! > 0.95 ? smoothStep(near[at]!, 0.16, 0.06) : 0))
      skin = bareSkin(study, face, parts, known)
    }
    const { box, planes } = skin
    for (let row = 0, from = 0; row < box.height; row++) {
      for (let column = 0; column < box.width; column++, from++) {
        const at = (box.y + row) * width + box.x + column
        if (zone[at]! < 0.02) continue
        const bare: Colour = [planes[0][from]!, planes[1][from]!, planes[2][from]!]
        const own = colours[0]![at]! + colours[1]![at]! + colours[2]![at]!
        // White hair is as bright as skin or brighter, but has no colour.
        const light = (own + 0.03) / (bare[0] + bare[1] + bare[2] + 0.03)
        const white = Math.max(0, light - 1) * smoothStep(rough[at]! / usual, 1.2, 2)
        const differ = Math.max(0, 1 - light) + white + Math.max(0, tintAway(at, bare) - 0.03) * 2.5
        const shaded = smoothStep(rough[at]! / usual, 3, 1.2) * 0.26 + (1 - parts.facial[at]!) * 0.15
        // A throat lies in the shade; only what is rough there are hairs.
        const throat = Math.max(parts.facial[at]!, smoothStep(rough[at]! / usual, 1.3, 2.2))
        // Beside the mouth half of a face can lie in the dark: black hair there has lost the skin's own tint.
        const colourless = smoothStep(tintAway(at, parts.skinColour), 0.03, 0.09)
        const low = smoothStep(
          ((at % width) - mouth.x) * face.down.x + (box.y + row - mouth.y) * face.down.y,
          -0.06 * size,
          0.03 * size,
        )
        const sure = Math.max(colourless * low, smoothStep(rough[at]! / usual, 0.8, 1.3), front[at]!)
        hairs[at] = smoothStep(differ - shaded, 0.08, 0.3) * zone[at]! * throat * sure
        redder[at] = colours[0]![at]! / (own + 0.03) - bare[0] / (bare[0] + bare[1] + bare[2] + 0.03)
        if (!round) differs[at] = differ
      }
    }
  }

  // Laughter folds dark skin beside the mouth: shade on skin is redder than the hair of the same beard.
  let [chinRed, chinHair] = [0, 1e-6]
  eachPlace((at, _, v) => {
    if (v < lower.mouth + 0.1 || v > lower.chin) return
    chinRed += redder[at]! * hairs[at]!
    chinHair += hairs[at]!
  })
  const bearded = zone.slice()
  eachPlace((at, u, v) => {
    if (zone[at]! < 0.02 || v > lower.mouth + 0.1) return
    const beside = smoothStep(Math.abs(lower.across(u)), lower.half * 0.7, lower.half * 0.9)
    const fold =
      beside * smoothStep(redder[at]! - chinRed / chinHair, 0.045, 0.08) * smoothStep(v, lower.mouth + 0.1, lower.mouth)
    hairs[at]! *= 1 - fold
    bearded[at]! *= 1 - fold
  })

  const found: Colour[] = []
  let [inside, hairy, roughness, below] = [1, 1e-6, 0, 0]
  const rows = new Map<number, number>()
  eachPlace((at, _, v) => {
    if (zone[at]! < 0.02) return
    if (v < lower.chin - 0.02) {
      inside += front[at]!
      hairy += front[at]! * hairs[at]!
      roughness += front[at]! * hairs[at]! * rough[at]!
      if (hairs[at]! > 0.7 && v > lower.mouth) found.push([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
    } else if (hairs[at]! > 0.6) {
      const step = Math.round((v - lower.chin) * 50)
      rows.set(step, (rows.get(step) ?? 0) + 1)
    }
  })
  for (const [step, count] of rows) if (count > size * size * 0.002) below = Math.max(below, step / 50)
  // All of it smooth: that is the shade of a hat or of the head itself, unless the lips between are lit. Black hair on
  // dark skin often shows no single hairs, but it covers more than the folds of an old face.
  const hairLight = statisticsOf(light, product(front, hairs)).mean
  const lips = statisticsOf(
    light,
    combine(parts.lips, parts.mouth, (value, open) => value * (1 - open)),
  ).mean
  const isHair = Math.max(
    smoothStep(roughness / hairy / usual, 1, 1.35),
    smoothStep(lips / (hairLight + 0.01), 1.1, 1.4) * smoothStep(hairy / inside, 0.15, 0.3),
  )
  const cover = clamp(hairy / inside) * (size < 60 ? 1 : isHair)
  return {
    hairs,
    mask:
      cover > leastSeen
        ? thickHair(study, face, parts, { hairs, zone: bearded, skin, rough: rough.map((value) => value / usual) })
        : hairs,
    zone,
    front,
    colour: found.length > 30 ? hairTone(found, parts.skinColour) : parts.hairColour,
    cover,
    below,
    skin,
  }
}

/** By how much the photo is darker than the bare skin there would be. */
function thickHair(
  { light, picture: { width, height } }: Study,
  { size, chin, down }: FaceStudy,
  { lips }: SeenParts,
  { hairs, zone, skin, rough }: Pick<OwnBeard, 'hairs' | 'zone' | 'skin'> & { rough: Values },
): Values {
  const soft = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const near = soft(hairs, 0.03)
  const dark = statisticsOf(light, hairs).mean * 0.8
  const covered = new Float32Array(light.length)
  for (let row = 0, from = 0; row < skin.box.height; row++) {
    for (let column = 0; column < skin.box.width; column++, from++) {
      const at = (skin.box.y + row) * width + skin.box.x + column
      if (near[at]! < 0.01) continue
      const [red, green, blue] = skin.planes
      const bare = 0.95 * brightness([red[from]!, green[from]!, blue[from]!])
      covered[at] =
        clamp((bare - light[at]!) / Math.max(0.1, bare - dark)) * smoothStep(near[at]!, 0.01, 0.08) * zone[at]!
    }
  }
  const [sure, around] = [soft(hairs, 0.011), soft(hairs, 0.05)]
  // Brown hair in full light is as bright as skin, but never as smooth.
  const furry = soft(
    rough.map((value, at) => smoothStep(value, 1.15, 1.8) * smoothStep(around[at]!, 0.1, 0.3) * zone[at]!),
    0.011,
  )
  const thick = soft(covered, 0.011).map((value, at) =>
    Math.max(smoothStep(value, 0.06, 0.7), 0.8 * smoothStep(sure[at]!, 0.3, 0.9), furry[at]!),
  )
  const below = (at: number) => ((at % width) - chin.x) * down.x + (Math.floor(at / width) - chin.y) * down.y
  const broad = soft(thick, 0.05)
  return soft(thick, 0.03).map((value, at) => {
    // Narrow dark strips on a throat are the shade of a collar.
    const throat = smoothStep(below(at) / size, 0.03, 0.1)
    // Between hairs on all sides there are more of them.
    const hairy = Math.max(thick[at]!, smoothStep(value, 0.45, 0.75) * zone[at]!)
    return hairy * (1 - lips[at]!) * (1 - throat * smoothStep(broad[at]!, 0.5, 0.3))
  })
}

/** Of dark hair the tones that differ most from the skin: the rest is hair with skin between. */
function hairTone(found: Colour[], skin: Colour): Colour {
  const away = (colour: Colour) => Math.hypot(...colour.map((value, index) => value - skin[index]!))
  const some = found.filter((_, index) => index % 5 === 0)
  const middle = medianOf(some)
  if (middle[0] + middle[1] + middle[2] > 0.75 * (skin[0] + skin[1] + skin[2])) return middle
  some.sort((one, other) => away(other) - away(one))
  return medianOf(some.slice(0, Math.ceil(some.length / 2)))
}

/** All pixels from the eyes to below the throat, with their way from the middle of the face. */
function aroundFace(
  { centre, size, right, down }: FaceStudy,
  width: number,
  height: number,
  work: (at: number, u: number, v: number) => void,
): void {
  const [top, bottom] = [Math.max(0, Math.floor(centre.y - size)), Math.min(height, Math.ceil(centre.y + size * 1.4))]
  const [left, end] = [Math.max(0, Math.floor(centre.x - size)), Math.min(width, Math.ceil(centre.x + size))]
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < end; x++) {
      const [dx, dy] = [(x - centre.x) / size, (y - centre.y) / size]
      work(y * width + x, dx * right.x + dy * right.y, dx * down.x + dy * down.y)
    }
  }
}
