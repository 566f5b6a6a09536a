/*
 * Relights a photo by treating it as a height map: the blurred outline of the person gives the
 * body its height, the landmarks give the face its own, and slopes between neighbouring pixels
 * tell which way each place faces. A plan, ready-made or built from given colours, says how much
 * of the photo's own light stays and which lamps are added. For each pixel the lamps' light is
 * summed and multiplied into the photo's colour, then a separate shine is laid over it. Heights
 * must be finished and smoothed before the pixel loop, which reads a place's neighbours.
 */
import { oval } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { mixed } from '@server/generator/pixels/colour'
import { eachWithin, triangulated } from '@server/generator/pixels/mesh'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * The direction is not brought to length 1, so a longer one also lights more strongly. A third
 * number below zero puts the lamp behind the person, where it reaches only surfaces turned well
 * towards its side.
 */
export interface Lamp {
  /** From where it shines: right, up, towards the viewer. */
  from: readonly [number, number, number]
  colour: Colour
  power: number
}

/**
 * A `glow` below zero lights no wall and darkens the background instead: -0.3 leaves 0.7 of it.
 */
export interface LightPlan {
  /** What is left of the photo's own light. */
  own: number
  /**
   * Multiplied into `own` for each channel, white if left out: golden keeps 0.56 * 1.08 = 0.6 of
   * the red but 0.56 * 0.8 = 0.45 of the blue.
   */
  ownColour?: Colour
  lamps: Lamp[]
  /** Light that falls through something. */
  shade?: 'blinds' | 'leaves' | 'window'
  /** How much the lamps colour the background. */
  glow: number
  contrast?: number
}

export type LightName =
  | 'studio'
  | 'golden'
  | 'neon'
  | 'drama'
  | 'moon'
  | 'candle'
  | 'blinds'
  | 'leaves'
  | 'rainbow'
  | 'stage'
  | 'soft'
  | 'fire'
  | 'window'

export const lightPlans: Record<LightName, LightPlan> = {
  studio: {
    own: 0.62,
    lamps: [
      { from: [-0.6, 0.6, 0.6], colour: [1, 0.97, 0.92], power: 0.62 },
      { from: [0.9, 0.2, -0.1], colour: [0.8, 0.9, 1], power: 0.5 },
    ],
    glow: 0.08,
  },
  soft: { own: 0.8, lamps: [{ from: [-0.2, 0.5, 0.85], colour: [1, 0.96, 0.93], power: 0.36 }], glow: 0.06 },
  golden: {
    own: 0.56,
    ownColour: [1.08, 0.96, 0.8],
    lamps: [
      { from: [0.85, 0.25, 0.2], colour: [1, 0.64, 0.26], power: 1.15 },
      { from: [-0.7, 0.4, 0.6], colour: [1, 0.82, 0.6], power: 0.25 },
    ],
    glow: 0.34,
  },
  neon: {
    own: 0.3,
    ownColour: [0.8, 0.8, 1.15],
    lamps: [
      { from: [-0.9, 0.1, 0.26], colour: [1, 0.1, 0.62], power: 1.2 },
      { from: [0.92, 0.1, 0.26], colour: [0.08, 0.62, 1], power: 1.2 },
    ],
    glow: 0.42,
    contrast: 1.1,
  },
  drama: {
    own: 0.26,
    lamps: [{ from: [-0.85, 0.4, 0.34], colour: [1, 0.95, 0.88], power: 1.1 }],
    glow: -0.3,
    contrast: 1.2,
  },
  moon: {
    own: 0.4,
    ownColour: [0.88, 0.92, 1.12],
    lamps: [
      { from: [-0.6, 0.7, 0.4], colour: [0.72, 0.85, 1], power: 0.8 },
      { from: [0.9, 0.2, -0.1], colour: [0.45, 0.66, 1], power: 0.7 },
    ],
    glow: 0.08,
  },
  candle: {
    own: 0.2,
    ownColour: [1.2, 0.9, 0.62],
    lamps: [{ from: [0.3, -0.34, 0.86], colour: [1, 0.6, 0.24], power: 1.15 }],
    glow: 0.1,
  },
  fire: {
    own: 0.24,
    ownColour: [1.2, 0.86, 0.66],
    lamps: [
      { from: [-0.72, -0.4, 0.5], colour: [1, 0.36, 0.08], power: 1.25 },
      { from: [0.8, 0.3, 0.1], colour: [1, 0.7, 0.3], power: 0.5 },
    ],
    glow: 0.24,
  },
  blinds: {
    own: 0.42,
    lamps: [{ from: [-0.45, 0.5, 0.75], colour: [1, 0.84, 0.6], power: 1 }],
    shade: 'blinds',
    glow: 0.3,
  },
  leaves: {
    own: 0.5,
    ownColour: [0.92, 1.02, 0.86],
    lamps: [{ from: [-0.35, 0.75, 0.6], colour: [1, 0.95, 0.66], power: 1 }],
    shade: 'leaves',
    glow: 0.3,
  },
  window: {
    own: 0.42,
    lamps: [{ from: [0.6, 0.45, 0.66], colour: [1, 0.9, 0.74], power: 1.1 }],
    shade: 'window',
    glow: 0.34,
  },
  rainbow: {
    own: 0.36,
    lamps: [
      { from: [-0.9, 0.2, 0.3], colour: [1, 0.25, 0.2], power: 0.75 },
      { from: [-0.3, 0.8, 0.5], colour: [1, 0.9, 0.15], power: 0.5 },
      { from: [0.4, 0.7, 0.5], colour: [0.2, 1, 0.5], power: 0.5 },
      { from: [0.92, 0.1, 0.3], colour: [0.35, 0.3, 1], power: 0.85 },
    ],
    glow: 0.36,
  },
  stage: {
    own: 0.2,
    ownColour: [0.92, 0.86, 1.1],
    lamps: [
      { from: [0, 0.95, 0.2], colour: [1, 0.96, 0.86], power: 1.1 },
      { from: [-0.92, 0.2, 0], colour: [0.62, 0.2, 1], power: 0.9 },
      { from: [0.92, 0.2, 0], colour: [1, 0.2, 0.45], power: 0.9 },
    ],
    glow: 0.24,
  },
}

/** Studio lamps behind coloured foil: strong, and from both sides, so that the face keeps its shape. */
export function colouredLamps(colours: readonly Colour[]): LightPlan {
  // At least one colour is needed, and those after the second are ignored. With a single one, the
  // other side gets a weak lamp of that colour mixed with white.
  const [first, second] = colours as [Colour, Colour?]
  return {
    own: 0.42,
    lamps: [
      { from: [-0.85, 0.25, 0.42], colour: first, power: 1.1 },
      { from: [0.9, 0.2, 0.3], colour: second ?? mixed(first, [1, 1, 1], 0.75), power: second ? 1 : 0.35 },
    ],
    glow: 0.3,
  }
}

/** New lamps for a photo: the shape of faces comes from their landmarks, that of bodies from their outline. */
export function relighted(study: Study, plan: LightPlan, seed: number): Picture {
  const { picture, person, light } = study
  const { width, height } = picture
  // Blurs and patterns scale with the first face; without one, a fifth of the longer side stands
  // in, 200 for 1000 pixels.
  const unit = study.faces[0]?.size ?? Math.max(width, height) * 0.2
  // Hard lamps would draw the edge of the face's mesh on forehead and jaw.
  const wide = blurred(bodyDepth(study, unit), width, height, unit * 0.07)
  // Wide blurs leave straight pieces whose joints would show as a grid.
  const depth = blurred(blurred(wide, width, height, 2.3), width, height, 2.3)
  const noise = noiseFrom(seed)
  // The planes are copied because the loop writes into them, and the study's picture must stay as
  // it is.
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const planes = planesOf(result)
  // Old shadows would contradict the new lamps: the broad light of the photo is evened out first.
  const broad = blurred(light, width, height, unit * 0.22)
  const own = plan.ownColour ?? [1, 1, 1]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      // At the border a pixel stands in for its missing neighbour, which halves the slope there
      // but never reads outside the array.
      const left = depth[x ? at - 1 : at]!
      const right = depth[x < width - 1 ? at + 1 : at]!
      const up = depth[y ? at - width : at]!
      const down = depth[y < height - 1 ? at + width : at]!
      // Half the difference across two pixels is the slope for one. Heights falling to the right
      // give a positive `nx`, so the place faces right; `ny` is positive where it faces up, to
      // match the lamps' directions.
      const [nx, ny] = [(left - right) * 0.5, (down - up) * 0.5]
      const length = Math.sqrt(nx * nx + ny * ny + 1)
      const body = person[at]!
      // Broad light of 0.36 stays as it is, since 0.5 / (0.36 + 0.14) = 1; darker places are
      // lifted and brighter ones lowered. The background is left alone, and the more of its own
      // light a plan keeps, the weaker this gets.
      const even = mix(1, clamp(0.5 / (broad[at]! + 0.14), 0.75, 1.5), 0.5 * body * (1 - plan.own * 0.6))
      // The pattern dims only the lamps, so the photo's own light still fills the gaps.
      const gate = plan.shade ? pattern(plan.shade, x / unit, y / unit, noise) : 1
      const sum = [plan.own * own[0], plan.own * own[1], plan.own * own[2]]
      // Kept apart from `sum`, which multiplies the photo's colour and so can't brighten black;
      // shine can.
      const shine = [0, 0, 0]
      for (const lamp of plan.lamps) {
        const facing = (nx * lamp.from[0] + ny * lamp.from[1] + lamp.from[2]) / length
        const wrap = clamp((facing + 0.22) / 1.22) ** 1.35 * body
        // On the wall behind, each lamp leaves a soft pool on its own side.
        const wall = Math.exp(
          -(((x / width - 0.5 - lamp.from[0] * 0.5) / 0.5) ** 2) -
            ((y / height - 0.45 + lamp.from[1] * 0.35) / 0.62) ** 2,
        )
        const power = lamp.power * gate * (wrap * 1.25 + (1 - body) * wall * Math.max(0, plan.glow) * 2)
        // The root is the sine of the tilt away from the viewer: rims begin at 0.55, about 33
        // degrees, and only on the side that faces the lamp.
        const rim =
          body *
          smoothStep(Math.sqrt(nx * nx + ny * ny) / length, 0.55, 1) *
          clamp(facing * 1.4) *
          0.24 *
          lamp.power *
          gate
        for (let index = 0; index < 3; index++) {
          sum[index]! += lamp.colour[index]! * power
          shine[index]! +=
            lamp.colour[index]! * (rim + (1 - body) * wall * Math.max(0, plan.glow) * 0.16 * lamp.power * gate)
        }
      }
      const dim = plan.glow < 0 ? 1 + plan.glow * (1 - body) : 1
      for (let index = 0; index < 3; index++) {
        const value = planes[index]![at]! * even * sum[index]! * dim
        // Shine takes a part of what is missing to white, so it can't overflow: 0.6 with a shine
        // of 0.2 gives 1 - 0.4 * 0.8 = 0.68.
        planes[index]![at] = clamp(1 - (1 - clamp(value)) * (1 - clamp(shine[index]!)))
      }
    }
  }
  return result
}

/** Heights whose slopes give the directions that surfaces face: 1 pixel up for 1 pixel across is 45 degrees. */
export function bodyDepth(study: Study, unit: number): Values {
  // The root of a blurred outline rises steeply at the edge and is flat inside, so the body looks
  // rounded. Deep inside, both blurs near 1 and the height is 0.71 of `unit`.
  const { picture, person, faces } = study
  const { width, height } = picture
  const near = blurred(person, width, height, unit * 0.05)
  const wide = blurred(person, width, height, unit * 0.2)
  const depth = new Float32Array(person.length)
  for (let at = 0; at < depth.length; at++)
    depth[at] = (Math.sqrt(Math.max(0, near[at]!)) * 0.16 + Math.sqrt(Math.max(0, wide[at]!)) * 0.55) * unit
  // Faces come after the body because each is levelled against the heights already there; the last
  // blur then softens the seams.
  for (const face of faces) addFace(depth, width, height, face)
  return blurred(depth, width, height, unit * 0.026)
}

/** The heights of a face's landmarks and all that lies between them; `cover` tells where that is. */
export function reliefOf(face: FaceStudy, width: number, height: number): { relief: Values; cover: Values } {
  const points = Array.from({ length: 468 }, (_, index) => face.at(index))
  const relief = new Float32Array(width * height)
  const cover = new Float32Array(width * height)
  for (const [one, two, three] of triangulated(points)) {
    const [a, b, c] = [points[one]!, points[two]!, points[three]!]
    // Depths are negated so that what is nearer to the viewer is higher.
    const [za, zb, zc] = [one, two, three].map((index) => -face.landmarks[index * 3 + 2]!) as [number, number, number]
    // The first corner gets the weight the others leave: heights 10, 20 and 40 with weights 0.25
    // and 0.25 give 5 + 5 + 10 = 20. `cover` is needed because 0 is a valid height too.
    eachWithin([a, b, c], width, height, 0, (at, second, third) => {
      relief[at] = za * (1 - second - third) + zb * second + zc * third
      cover[at] = 1
    })
  }
  return { relief, cover }
}

/**
 * Changes `depth` in place.
 */
function addFace(depth: Values, width: number, height: number, face: FaceStudy): void {
  const { relief, cover } = reliefOf(face, width, height)
  // The face grows out of the head where its outline lies: a step there would catch light like an edge.
  let step = 0
  for (const index of oval) {
    const { x, y } = face.at(index)
    // Landmarks may lie outside the picture, so the place is clamped before it is read.
    const at = Math.round(clamp(y, 0, height - 1)) * width + Math.round(clamp(x, 0, width - 1))
    step += depth[at]! + face.landmarks[index * 3 + 2]! * relieved
  }
  // The mean offset makes the outline meet the head: a body height of 100 and a landmark depth of
  // 20 give a step of 114.4, and adding the relief of -14.4 returns to 100.
  step /= oval.length
  // Blurred cover is about a half at the outline, below 0.55, so the head's height stays there and
  // the face's takes over further in.
  const soft = blurred(cover, width, height, face.size * 0.085)
  for (let at = 0; at < depth.length; at++) {
    if (cover[at]) depth[at] = mix(depth[at]!, step + relief[at]! * relieved, smoothStep(soft[at]!, 0.55, 0.98))
  }
}

/** Landmarks are deeper than light on a soft face makes them look. */
const relieved = 0.72

function pattern(
  kind: 'blinds' | 'leaves' | 'window',
  u: number,
  v: number,
  noise: (x: number, y: number) => number,
): number {
  // The distance from the middle of a stripe decides: at row 2.5 it is 0 and 0.12 of the light is
  // left, at 2.8 it is 0.3 and all passes. `u` makes the stripes slant.
  if (kind === 'blinds') {
    const row = v * 3.4 + u * 0.7
    return 0.12 + 0.88 * smoothStep(Math.abs(row - Math.floor(row) - 0.5), 0.1, 0.2)
  }
  // Two crossing sets of bars, slightly skewed; the product makes a place dark where either one
  // lies.
  if (kind === 'window') {
    const [p, q] = [u * 0.62 + v * 0.16, v * 0.5 - u * 0.1]
    return (
      0.12 +
      0.88 *
        smoothStep(Math.abs(p - Math.floor(p) - 0.5), 0.05, 0.09) *
        smoothStep(Math.abs(q - Math.floor(q) - 0.5), 0.05, 0.09)
    )
  }
  return 0.16 + 0.84 * smoothStep(noise(u * 3.2, v * 3.2) * 0.65 + noise(u * 7, v * 7) * 0.35, 0.42, 0.6)
}
