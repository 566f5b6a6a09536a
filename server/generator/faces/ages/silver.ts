import type { Ageing } from '@server/generator/faces/ages/ages'
import { type Strand, withStrands } from '@server/generator/faces/dye'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { drawnNoise } from '@server/generator/faces/strands'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { product, statisticsOf } from '@server/generator/pixels/values'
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
  return tintOf([1.018 + 0.05 * warm, 0.992, 0.988 - 0.06 * warm])
}

function greyHair(greying: Greying, picture: Picture): Picture {
  const { face, parts, grey, white } = greying
  const tint = whiteTint(parts.hairColour)
  const coloured = ({ at, own, lit, shine, drawn, full, front }: Strand): Colour => {
    const amount = greyAt(face, at % picture.width, Math.floor(at / picture.width), front, grey)
    // Bright strands turn first: the dark ones between them give hair its depth.
    const strand = clamp(amount + (shine * 0.45 + Math.tanh(drawn * 0.7) * 0.14) * 3 * amount * (1 - amount))
    // Where hair begins it is thin, and thin hair has no colour left.
    const turned = Math.max(strand, (1 - full) * Math.sqrt(amount) * smoothStep(front, 0.1, 0.4))
    const seam = 1 - 0.12 * smoothStep(front, 0.05, 0.4)
    // The brightest locks are nearly white, and each strand is still seen.
    const shade = 1.12 * Math.tanh(lit / 1.05) * seam * (1 + shine * (shine < 0 ? 0.46 : 0.32) + drawn * 0.035)
    const plain = brightness(own)
    // Fair hair only loses its colour.
    const pale = Math.max(white * shade, plain * mix(0.94, 1.04, grey) * full)
    return own.map((value, index) =>
      mix(mix(value, plain, grey * 0.5), pale * tint[index]!, turned),
    ) as unknown as Colour
  }
  return withStrands(greying, picture, coloured)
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

/** Between white hairs dark ones stay, and the beard lies in the light that falls on the skin below it. */
function greyBeard({ study, face, beard, mask, soft, grey, skinLight, white: full }: Greying, picture: Picture): void {
  if (!beard || !mask.beard) return
  const { light } = study
  const { box, planes: bare } = beard.skin
  const dark = statisticsOf(light, product(mask.beard, beard.hairs)).mean * 0.85
  const even = soft(light, 0.01)
  const planes = planesOf(picture)
  const amount = grey ** 0.8
  const tint = whiteTint(beard.colour)
  const grain = bristles(picture, face, mask.beard)
  for (let row = 0, from = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, from++) {
      const at = (box.y + row) * picture.width + box.x + column
      const thick = mask.beard[at]!
      if (thick < 0.01) continue
      const skin = brightness([bare[0][from]!, bare[1][from]!, bare[2][from]!])
      const cover = smoothStep((skin - even[at]!) / Math.max(0.08, skin - dark), 0.05, 0.7) * thick
      const turned = clamp(amount * 0.85 + grain[at]! * 0.15 * (0.4 + amount * 0.6))
      const bright = full * 0.88 * clamp(skin / skinLight, 0.35, 1.15)
      // Locks keep their shades, and each hair its own light.
      const lock = clamp((even[at]! + 0.03) / (dark + 0.06), 0.45, 1.4) ** 0.5
      const hair = clamp((light[at]! + 0.08) / (even[at]! + 0.08), 0.6, 1.35) * (1 + 0.1 * grain[at]!)
      const white = Math.max(light[at]!, bright * lock * hair)
      for (const [index, plane] of planes.entries()) {
        const faded = mix(plane[at]!, light[at]! * tint[index]!, thick * amount * 0.8)
        plane[at] = clamp(mix(faded, white * tint[index]!, cover * turned * 0.85))
      }
    }
  }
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

/** Brows pale and get thin: more of the skin between their hairs is seen. */
function greyBrows({ study: { light }, face, parts, mask, soft, skinLight, grey }: Greying, picture: Picture): void {
  const fine = soft(mask.brows, 0.003)
  const [lit, cover] = [soft(product(light, parts.skin), 0.05), soft(parts.skin, 0.05)]
  const tint = whiteTint(parts.hairColour)
  const skinTint = tintOf(parts.skinColour)
  const pale = smoothStep(grey, 0, 1.1)
  const grain = bristles(picture, face, fine)
  for (let at = 0; at < light.length; at++) {
    const hairy = fine[at]! * pale
    if (hairy < 0.01) continue
    const skin = (lit[at]! + 0.02 * skinLight) / (cover[at]! + 0.02)
    const thin = (0.34 + 0.3 * grey) * (1 + 0.16 * grain[at]!)
    const plain = mix(light[at]!, Math.max(light[at]!, skin * 0.88), clamp(thin))
    for (const [index, plane] of planesOf(picture).entries())
      plane[at] = clamp(mix(plane[at]!, plain * mix(tint[index]!, skinTint[index]!, 0.35), hairy))
  }
}
