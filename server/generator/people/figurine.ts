/*
 * Builds a toy body from simple solids, renders it on a base and sets the photographed head on its
 * neck. One random source made from the seed supplies colours, outfit and pose, so the order of
 * the draws decides what a seed yields. Body and base go through `photographed` as solids, while
 * the head stays a flat picture that is smoothed, shaded and stamped on last. The two meet where
 * the neck's height, projected with the camera's own numbers, falls on the head's chin, so neck
 * and projection have to change together.
 */
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { partsOf } from '@server/generator/faces/study'
import { backdrop } from '@server/generator/people/backdrop'
import { type Head, headOf } from '@server/generator/people/head'
import { over, stamp } from '@server/generator/pixels/blend'
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, type Picture, resized, type Values } from '@server/generator/pixels/picture'
import { pick, type Random, randomFrom } from '@server/generator/pixels/random'
import { blurred, clamp, guided, luminanceOf, mix, smooth, statisticsOf } from '@server/generator/pixels/values'
import { type Material, type Part, photographed } from '@server/generator/solids/photograph'
import {
  ball,
  box,
  drum,
  egg,
  joinedSolids,
  melted,
  mirrored,
  moved,
  ring,
  rod,
  tilted,
} from '@server/generator/solids/shapes'

/** The person as a painted collector's figure with a large head, standing on its base in a display. */
export async function figurineOf(study: Study, face: FaceStudy, seed: number): Promise<Picture> {
  const random = randomFrom(seed)
  const parts = partsOf(study, face)
  const [width, height] = [1024, 1280]
  const head = headOf(study, face, 250)
  // The figure wears what the photo shows, or a colour that goes with the hair.
  const worn = clothesColour(study, parts.clothes)
  // The palette is drawn from only when `worn` is null, so for the same seed the later picks of
  // wall, trousers and outfit can differ between a photo with visible clothes and one without.
  const colour = worn ?? hex(pick(random, ['#c8453c', '#2f6fb0', '#3f8f68', '#d8902f', '#7a55a8']))
  const wall = hex(pick(random, ['#8fb0c4', '#c9a58f', '#a3b58c', '#b59cc0', '#d0b183']))
  const eye = [0.3, 1.6, 6.2] as const
  const target = [0, 1.26, 0] as const
  const opening = 0.6
  const scene = photographed(
    {
      parts: [
        ...toyBody(colour, parts.skinColour, random),
        ...displayBase(colour),
        { solid: egg([0, 1.98, 0], [0.5, 0.56, 0.46]), material: { colour }, hidden: true },
      ],
      floor: { y: -0.16, colour: mixed(wall, [0.95, 0.9, 0.84], 0.45), gloss: 0.35, fades: 9 },
      eye,
      target,
      opening,
      key: [-0.5, 0.72, 0.6],
    },
    640,
    800,
  )
  // The scene is rendered at 640 by 800 and enlarged 1.6 times; both sizes have to keep the same
  // proportions or the body is stretched.
  const picture = over(backdrop(width, height, wall, seed, 22), await resized(scene, width, height))
  // The neck of the toy, seen through the same lens as the rest.
  const metre = height / opening / Math.hypot(eye[0], eye[1] - target[1], eye[2])
  // `metre` is the number of pixels to one unit of the scene at the target's distance: 1280 / 0.6
  // / 6.217 is about 343. Height 1.42 lies on the neck rod, which runs from 1.32 to 1.56, and
  // lands at 640 - 0.16 * 343, about row 585. The distance leaves out the target's x and z because
  // both are 0.
  const neck = { x: width / 2 - 0.005 * metre, y: height / 2 - (1.42 - target[1]) * metre }
  const toy = vinyl(head, parts.skinColour)
  stamp(picture, toy, Math.round(neck.x - head.chin.x), Math.round(neck.y - head.chin.y))
  return picture
}

/**
 * Null means that the mask adds up to less than 1.5% of the picture, too little to trust a mean
 * colour; the caller then picks one.
 */
function clothesColour(study: Study, clothes: Values): Colour | null {
  const seen = clothes.reduce((sum, value) => sum + value, 0)
  if (seen < clothes.length * 0.015) return null
  const { red, green, blue } = study.picture
  const mean = [red, green, blue].map((plane) => statisticsOf(plane, clothes).mean) as unknown as Colour
  // One factor serves all three channels, so the hue stays. A strongest channel of 0.31 is doubled
  // to 0.62, one of 0.2 stops at the limit of 2.6 and reaches 0.52, and anything above 0.62 is
  // left alone.
  const strongest = Math.max(...mean)
  // Painted toys are brighter than cloth in a dim room.
  return scaled(mean, clamp(0.62 / Math.max(0.05, strongest), 1, 2.6))
}

/**
 * Heights run upwards from the soles near 0, and positive z faces the camera. Trousers, shoes,
 * outfit and arm are drawn in this order; a new draw between them changes the later ones for every
 * seed.
 */
function toyBody(colour: Colour, skin: Colour, random: Random): Part[] {
  const paint: Partial<Material> = { gloss: 0.55 }
  const trousers = pick(random, [hex('#2c3f63'), hex('#3c3a40'), hex('#7a6248'), hex('#4a5a48')])
  const shoes = pick(random, [hex('#f2efe8'), hex('#b8402f'), hex('#2b2b30')])
  const outfit = pick(random, ['jacket', 'shirt', 'overall'] as const)
  const waving = random() < 0.5
  const flesh: Material = { colour: skin, ...paint }
  // Upper and lower arm share the elbow point and its radius of 0.1, so they join without a step
  // in either pose.
  const arm = waving
    ? [
        { solid: rod([0.3, 1.26, 0], [0.56, 1.36, 0.06], 0.115, 0.1), material: { colour, ...paint } },
        { solid: rod([0.56, 1.36, 0.06], [0.66, 1.66, 0.14], 0.1, 0.085), material: { colour, ...paint } },
        {
          solid: melted(
            0.05,
            ball([0.68, 1.78, 0.16], 0.1),
            rod([0.68, 1.78, 0.16], [0.6, 1.9, 0.18], 0.035),
            rod([0.7, 1.8, 0.16], [0.7, 1.93, 0.18], 0.035),
            rod([0.72, 1.78, 0.16], [0.79, 1.89, 0.18], 0.035),
          ),
          material: flesh,
        },
      ]
    : [
        {
          solid: melted(
            0.06,
            rod([0.3, 1.26, 0], [0.5, 1.0, 0.04], 0.115, 0.1),
            rod([0.5, 1.0, 0.04], [0.36, 0.8, 0.2], 0.1, 0.085),
          ),
          material: { colour, ...paint },
        },
        { solid: ball([0.32, 0.76, 0.23], 0.095), material: flesh },
      ]
  const leftArm = [
    {
      solid: melted(
        0.06,
        rod([-0.3, 1.26, 0], [-0.5, 0.98, 0.04], 0.115, 0.1),
        rod([-0.5, 0.98, 0.04], [-0.5, 0.76, 0.12], 0.1, 0.085),
      ),
      material: { colour, ...paint },
    },
    { solid: ball([-0.5, 0.68, 0.14], 0.095), material: flesh },
  ]
  // Colours the torso point by point, and the first match wins. Whatever no outfit claims, such as
  // the back of a jacket, keeps the plain colour.
  const front = (x: number, y: number, z: number): Colour => {
    if (z > 0 && outfit === 'jacket') {
      // Half the width of the open front: 0.035 up to height 0.75, widening to 0.165 at 1.4. A
      // darker lapel edge of 0.022 follows it.
      const open = smooth(0.75, 1.4, y) * 0.13 + 0.035
      if (Math.abs(x) < open) return [0.94, 0.93, 0.9]
      if (Math.abs(x) < open + 0.022) return scaled(colour, 0.6)
      if (Math.abs(Math.abs(x) - 0.2) < 0.07 && Math.abs(y - 0.86) < 0.008) return scaled(colour, 0.5)
    }
    // Waist and straps go all the way round, but the bib between the straps needs z above 0 and so
    // is on the front alone.
    if (
      outfit === 'overall' &&
      (y < 1.02 || (Math.abs(Math.abs(x) - 0.14) < 0.042 && y > 1) || (z > 0 && Math.abs(x) < 0.17 && y < 1.16))
    )
      return trousers
    // A pale disc of radius 0.085 on the chest with a darker ring out to 0.105.
    if (outfit === 'shirt' && z > 0) {
      const [u, v] = [x, y - 1.06]
      if (Math.hypot(u, v) < 0.105)
        return Math.hypot(u, v) < 0.085 ? mixed(colour, [1, 1, 1], 0.82) : scaled(colour, 0.6)
    }
    return colour
  }
  return [
    {
      solid: melted(0.14, egg([0, 1.06, 0], [0.31, 0.36, 0.23]), rod([-0.12, 0.84, 0], [0.12, 0.84, 0], 0.18)),
      material: { colour: front, ...paint },
    },
    { solid: rod([-0.13, 0.7, 0], [0.13, 0.7, 0], 0.165), material: { colour: trousers, ...paint } },
    { solid: rod([0, 1.32, 0], [0, 1.56, 0], 0.135), material: flesh },
    {
      solid: ring([0, 1.385, 0], 0.165, 0.045, 1.2),
      material: { colour: outfit === 'jacket' ? [0.94, 0.93, 0.9] : scaled(colour, 0.82), ...paint },
    },
    ...arm,
    ...leftArm,
    {
      solid: mirrored(melted(0.05, rod([0.14, 0.66, 0], [0.17, 0.16, 0.01], 0.145, 0.125))),
      material: { colour: trousers, ...paint },
    },
    {
      solid: mirrored(rod([0.17, 0.155, 0.01], [0.17, 0.13, 0.01], 0.14)),
      material: { colour: scaled(trousers, 0.75), ...paint },
    },
    { solid: mirrored(egg([0.18, 0.075, 0.075], [0.135, 0.095, 0.215])), material: { colour: shoes, gloss: 0.8 } },
    {
      solid: mirrored(egg([0.18, 0.025, 0.08], [0.14, 0.035, 0.22])),
      material: { colour: [0.95, 0.95, 0.93], gloss: 0.5 },
    },
  ]
}

/**
 * The lower drum's centre at -0.12 less 0.04 gives -0.16, the height of the floor, and the upper
 * one ends at 0 under the shoes. Change these together with the floor.
 */
function displayBase(colour: Colour): Part[] {
  const plate = tilted(box([0, -0.075, 0.985], [0.3, 0.034, 0.03], 0.014), 0)
  return [
    {
      solid: moved(drum([0, 0, 0], 0.92, 0.045, 0.02), [0, -0.045, 0]),
      material: { colour: [0.93, 0.92, 0.9], gloss: 0.8 },
    },
    {
      solid: moved(drum([0, 0, 0], 1, 0.04, 0.02), [0, -0.12, 0]),
      material: { colour: mixed(colour, [0.08, 0.08, 0.1], 0.72), gloss: 0.9 },
    },
    { solid: joinedSolids(plate), material: { colour: hex('#d8aa48'), metal: true, gloss: 0.9 } },
  ]
}

/** Skin and hair as painted vinyl: smooth, a little stronger in colour, with the lamp's reflections on the round parts. */
function vinyl(head: Head, skin: Colour): Picture {
  const { picture, centre, size } = head
  const { width, height } = picture
  const alpha = picture.alpha!
  // Each channel guides its own smoothing, which flattens skin but keeps strong edges. The second,
  // narrower pass works on the result of the first.
  const planes = [picture.red, picture.green, picture.blue].map((plane) => {
    const once = guided(plane, plane, width, height, size * 0.035, 0.09)
    return guided(once, once, width, height, size * 0.018, 0.05)
  }) as [Values, Values, Values]
  const light = luminanceOf(picture)
  const soft = blurred(light, width, height, size * 0.012)
  // The alpha is the head's own array, not a copy, so writing to it here would change the head as
  // well.
  const result: Picture = { ...emptyPicture(width, height), alpha }
  const edge = blurred(alpha, width, height, size * 0.05)
  // Darker skin gets weaker reflections: a tone of 0.2 gives them 0.6 of their strength.
  const tone = 0.299 * skin[0] + 0.587 * skin[1] + 0.114 * skin[2]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (alpha[at]! < 0.004) continue
      const [u, v] = [(x - centre.x) / size, (y - centre.y) / size]
      // The lines of eyes, lips and hair stay crisp, as if they were printed.
      const line = (light[at]! - soft[at]!) * 0.9
      const mean = (planes[0][at]! + planes[1][at]! + planes[2][at]!) / 3
      // Three spots, placed in sizes of the head from its centre: a large one at the upper left,
      // one on the left and a small one near the middle. The limits of `smooth` run backwards so
      // that each fades with distance.
      const spark =
        smooth(0.23, 0.05, Math.sqrt((u + 0.24) ** 2 * 1.4 + (v + 0.46) ** 2 * 3.4)) * 0.26 +
        smooth(0.11, 0.02, Math.sqrt((u + 0.27) ** 2 + (v - 0.1) ** 2 * 1.6)) * 0.15 +
        smooth(0.07, 0.01, Math.sqrt((u - 0.01) ** 2 * 2 + (v - 0.03) ** 2)) * 0.15
      // The blurred alpha falls to about a half at the outline, which darkens the rim to 0.68 and
      // makes the flat picture look round. The second factor brightens the upper left, the side
      // `key` points to, by up to 16%.
      const round = mix(0.68, 1.05, smooth(0.5, 0.97, edge[at]!)) * (1 + clamp(-u * 0.2 - v * 0.12, -0.16, 0.16))
      const gloss = spark * clamp(0.4 + tone)
      // Each channel moves a quarter further from the mean, so 0.6 beside a mean of 0.5 becomes
      // 0.625. Gloss is added after the shading, equally to all channels, so that it stays white
      // and is not dimmed at the rim.
      result.red[at] = clamp((mean + (planes[0][at]! - mean) * 1.25 + line) * round + gloss)
      result.green[at] = clamp((mean + (planes[1][at]! - mean) * 1.25 + line) * round + gloss)
      result.blue[at] = clamp((mean + (planes[2][at]! - mean) * 1.25 + line) * round + gloss)
    }
  }
  return result
}
