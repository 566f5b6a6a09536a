import type { Ageing } from '@server/generator/faces/ages/ages'
import { type Strand, withStrands } from '@server/generator/faces/dye'
import { inside } from '@server/generator/faces/hairLight'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { drawnNoise } from '@server/generator/faces/strands'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, product, statisticsOf } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep } from '@/platform/numbers'

interface Greying extends Ageing {
  soft: Soft
  /** From 0 to 1. */
  grey: number
  skinLight: number
  /** A white hair in full light. */
  white: number
}

/**
 * Hair, beard and brows turn grey strand by strand; `grey` from 0 to 1.
 */
export function greyed(sitter: Ageing, picture: Picture, grey: number): Picture {
  const { study, face, parts } = sitter
  const skinLight = statisticsOf(study.light, parts.skin).mean
  // In a dim room white hair is dim as well.
  const bright = (0.34 + 0.58 * skinLight) * mix(1.02, 1.22, smoothStep(grey, 0.75, 1))
  const white = Math.min(bright, Math.max(0.3, endsOf(study.light).high * 0.98))
  const greying = { ...sitter, soft: softOn(picture.width, picture.height, face.size), grey, skinLight, white }
  const result = greyHair(greying, picture)
  greyBeard(greying, result)
  greyBrows(greying, result)
  return result
}

/** White hair is never quite neutral: it keeps a trace of its old colour, and of the lamp's. */
function whiteTint(own: Colour): Colour {
  const [red, , blue] = tintOf(own)
  const warm = clamp(red - blue, -0.2, 0.5)
  return tintOf([1.022 + 0.06 * warm, 0.992, 0.981 - 0.08 * warm])
}

function greyHair(greying: Greying, picture: Picture): Picture {
  const { face, parts, grey, white, skinLight, light } = greying
  const tint = whiteTint(parts.hairColour)
  // Between the white hairs of a dark head many dark ones stay for long.
  const dark = smoothStep(brightness(parts.hairColour) / skinLight, 0.55, 0.25) * smoothStep(grey, 1, 0.88)
  const coloured = ({ at, own, lit, shine, drawn, full, front }: Strand): Colour => {
    const amount = greyAt(face, at % picture.width, Math.floor(at / picture.width), front, grey) * mix(1, 0.78, dark)
    // Bright strands turn first: the dark ones between them give hair its depth.
    const turned = clamp(
      amount + (shine * mix(0.45, 0.65, dark) + Math.tanh(drawn * 0.7) * 0.05) * 3 * amount * (1 - amount),
    )
    const seam = 1 - 0.12 * smoothStep(front, 0.05, 0.4)
    // The brightest locks are nearly white, and each strand is still seen.
    const shade = 1.12 * Math.tanh(lit ** 1.25 / 1.05) * seam * (1 + shine * (shine < 0 ? 0.46 : 0.32) + drawn * 0.035)
    const plain = brightness(own)
    // Fair hair only loses its colour.
    const pale = Math.max(white * shade * mix(1, 0.8, dark), plain * mix(0.94, 1.04, grey) * full)
    return own.map((value, index) =>
      mix(mix(value, plain, grey * 0.5), pale * tint[index]!, turned),
    ) as unknown as Colour
  }
  const hair = { ...greying, light: { ...light, strands: ownStrands(greying) } }
  return withBareSkin(greying, picture, withStrands(hair, picture, coloured))
}

/** Where hair shows little light, its own strands are raised. None come from elsewhere: a parting is no white strand. */
function ownStrands({ study, light: { core }, soft }: Greying): Values {
  const steps = study.light.map((value) => Math.log(value + 0.03))
  const own = combine(soft(steps, 0.0025), inside(steps, core, soft, 0.03), (value, around) => value - around)
  const energy = inside(product(own, own), core, soft, 0.08)
  return combine(own, energy, (value, usual) => value / (Math.sqrt(Math.max(0, usual)) + 0.1))
}

/**
 * Where hair begins, how far a pixel's colour is on the way from skin to hair says how much of it is hair, and only that
 * much changes: grey laid over the skin between would be a rim.
 */
function withBareSkin({ study, parts, light, soft }: Greying, before: Picture, after: Picture): Picture {
  const near = soft(parts.allSkin, 0.04)
  const planes = planesOf(study.picture)
  const skin = planes.map((plane) => soft(product(plane, parts.allSkin), 0.04))
  const hair = planes.map((plane) => inside(plane, light.core, soft, 0.04))
  const [from, to] = [planesOf(before), planesOf(after)]
  const turned = to.map((plane) => inside(plane, light.core, soft, 0.04))
  for (let at = 0; at < near.length; at++) {
    const beside = smoothStep(near[at]!, 0.01, 0.08) * (1 - light.core[at]!)
    if (beside < 0.01) continue
    let [along, apart] = [0, 1e-6]
    for (const [index, plane] of planes.entries()) {
      const bare = skin[index]![at]! / near[at]!
      const way = hair[index]![at]! - bare
      along += (plane[at]! - bare) * way
      apart += way * way
    }
    // Fair hair on fair skin cannot be told from it, nor does it leave a rim.
    const sure = beside * smoothStep(Math.sqrt(apart), 0.1, 0.25)
    const hairy = clamp(along / apart)
    for (const [index, plane] of to.entries()) {
      const [old, now] = [from[index]![at]!, plane[at]!]
      const changed = old + hairy * (turned[index]![at]! - hair[index]![at]!)
      plane[at] = mix(now, clamp(changed, Math.min(old, now), Math.max(old, now)), sure)
    }
  }
  return after
}

/** Temples and the hair around the face turn first, the back of the head and long ends last. */
function greyAt({ centre, right, down, size }: FaceStudy, x: number, y: number, front: number, grey: number): number {
  const [dx, dy] = [x - centre.x, y - centre.y]
  const across = Math.abs(dx * right.x + dy * right.y) / size
  const below = (dx * down.x + dy * down.y) / size
  const temple = smoothStep(across, 0.25, 0.45) * smoothStep(below, -0.75, -0.4) * smoothStep(below, 0.4, 0)
  const first = clamp(smoothStep(front, 0, 0.4) * 0.3 + temple * 0.6) * smoothStep(below, 1, 0.3)
  return mix(grey ** 3, grey ** 0.6, first)
}

/**
 * A beard keeps its hairs and its outline: each place gets the difference between grey and dark hair, by how much hair it
 * shows. The chin turns first.
 */
function greyBeard({ study, face, beard, mask, soft, grey, skinLight, white }: Greying, picture: Picture): void {
  if (!beard || !mask.beard) return
  const { light } = study
  const { box, planes: bare } = beard.skin
  const found = grownFrom(face, picture.width, combine(mask.beard, beard.hairs, Math.max), soft)
  // Between hairs there are more of them; how dark a place is tells how many.
  const thick = combine(beard.zone, soft(found, 0.03), (value, near) => value * smoothStep(near, 0.1, 0.4))
  const dark = statisticsOf(light, product(thick, beard.hairs)).mean * 0.9
  const even = soft(light, 0.012)
  const planes = planesOf(picture)
  const tint = whiteTint(beard.colour)
  const grain = bristles(picture, face, thick)
  // Below the chin a short beard lies in the shade.
  const short = smoothStep(beard.below, 0.35, 0.2)
  for (let row = 0, from = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, from++) {
      const [x, y] = [box.x + column, box.y + row]
      const at = y * picture.width + x
      if (thick[at]! < 0.01) continue
      const skin = brightness([bare[0][from]!, bare[1][from]!, bare[2][from]!])
      const hairy = clamp((skin - even[at]!) / Math.max(0.08, skin - dark)) * thick[at]!
      const below = ((x - face.chin.x) * face.down.x + (y - face.chin.y) * face.down.y) / face.size
      const shade = 1 - 0.7 * short * smoothStep(below, -0.02, 0.1)
      const chin = Math.exp(-((Math.hypot(x - face.chin.x, y - face.chin.y) / (face.size * 0.42)) ** 2))
      const amount = mix(grey ** 2.5 * 0.7, grey ** 0.8 * 0.85, chin)
      // Hairs that catch the light are the grey ones.
      const hair = Math.log((light[at]! + 0.04) / (even[at]! + 0.04))
      const turned = hairy * clamp(amount * (1 + clamp(hair * 1.2, -0.5, 0.5) + 0.12 * grain[at]!)) * shade
      const pale = Math.max(dark, white * 0.85 * clamp(skin / skinLight, 0.35, 1.1))
      const plain = brightness([picture.red[at]!, picture.green[at]!, picture.blue[at]!]) + turned * (pale - dark)
      for (const [index, plane] of planes.entries())
        plane[at] = clamp(
          mix(plane[at]! + turned * (pale - dark), plain * tint[index]!, Math.max(hairy, found[at]! * 0.7) * amount),
        )
    }
  }
}

/** The beard as far as it hangs together with what grows above the chin: a shadow on the throat is none. */
function grownFrom({ chin, down, size }: FaceStudy, width: number, beard: Values, soft: Soft): Values {
  let grown: Values = beard.map((value, at) => {
    const below = ((at % width) - chin.x) * down.x + (Math.floor(at / width) - chin.y) * down.y
    return value * smoothStep(below / size, 0.02, -0.02)
  })
  for (let round = 0; round < 6; round++)
    grown = combine(beard, soft(grown, 0.04), (value, near) => value * smoothStep(near, 0.08, 0.3))
  return grown
}

/** Single hairs, of which a dark photo or a painted brow often shows none. They grow away from the nose. */
function bristles({ width, height }: Picture, { size, at }: FaceStudy, mask: Values): Values {
  const nose = at(4)
  const flow = { across: new Float32Array(mask.length), down: new Float32Array(mask.length) }
  // They reach a little beyond the mask.
  const margin = Math.ceil(size * 0.05) * width
  const from = Math.max(0, mask.findIndex((value) => value > 0) - margin)
  const until = Math.min(mask.length, mask.findLastIndex((value) => value > 0) + margin)
  for (let place = from; place < until; place++) {
    const [dx, dy] = [(place % width) - nose.x, Math.floor(place / width) - nose.y]
    const away = Math.hypot(dx, dy) || 1
    flow.across[place] = dx / away
    flow.down[place] = dy / away
  }
  return drawnNoise(flow, width, height, mask, { thick: size * 0.0016, long: size * 0.02, seed: 9 })
}

/** Brows pale as a whole, each place by how much darker than the skin beside it is. */
function greyBrows({ study: { light }, face, parts, soft, skinLight, grey }: Greying, picture: Picture): void {
  const around = soft(parts.brows, 0.02)
  const eyes = soft(parts.eyes, 0.012)
  const [lit, cover] = [soft(product(light, parts.skin), 0.05), soft(parts.skin, 0.05)]
  const even = soft(light, 0.004)
  const tint = whiteTint(parts.hairColour)
  const skinTint = tintOf(parts.skinColour)
  const grain = bristles(picture, face, around)
  for (let at = 0; at < light.length; at++) {
    const near =
      smoothStep(around[at]!, 0.05, 0.25) *
      smoothStep(eyes[at]!, 0.2, 0.04) *
      (1 - parts.things[at]!) *
      (1 - parts.hair[at]!) *
      grey
    if (near < 0.01) continue
    const skin = (lit[at]! + 0.02 * skinLight) / (cover[at]! + 0.02)
    const lifted = Math.max(0, skin * 0.78 - even[at]!) * near * 0.9 * (1 + 0.12 * grain[at]!)
    const hairy = smoothStep(even[at]! / skin, 0.95, 0.6) * near
    const plain = brightness([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
    for (const [index, plane] of planesOf(picture).entries()) {
      const pale = mix(tint[index]!, skinTint[index]!, 0.3)
      plane[at] = clamp(mix(plane[at]!, plain * pale, hairy * 0.85) + lifted * pale)
    }
  }
}
