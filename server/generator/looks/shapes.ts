import type { Subject } from '@server/generator/looks/subject'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, guided, luminanceOf, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { type Flow, painted, strokesOn } from '@server/generator/portraits/strokes'
import { smoothStep } from '@/platform/numbers'

/** A copy on which wide brushes work quicker. */
export interface Coarse {
  picture: Picture
  /** How many pixels of the whole picture one of these stands for, across and down. */
  step: number
  unit: number
  reduced(plane: Values): Values
  whole(plane: Values): Values
}

export function coarseOf({ picture, unit }: Subject): Coarse {
  const { width, height, red, green, blue } = picture
  const step = unit > 1 ? 2 : 1
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const reduced = (plane: Values) => (step === 1 ? plane : reducedValues(plane, width, height, w, h))
  return {
    picture: mapPlanes({ width: w, height: h, red, green, blue }, reduced),
    step,
    unit: unit / step,
    reduced,
    whole: (plane) => (step === 1 ? plane : stretchedValues(plane, w, h, width, height)),
  }
}

/** What lines are drawn by. */
export interface Shapes {
  /** Without texture, but with eyes and lips as they are. */
  light: Values
  /** The ways along which shapes run; one place of it stands for so many pixels across and down, as a power of two. */
  flow: Flow
  halvings: number
}

/** Flat colours on the coarse copy, and the shapes that they make. */
export interface Flat extends Shapes {
  coarse: Coarse
  colours: Picture
}

export function flatOf(subject: Subject, radius: number): Flat {
  const coarse = coarseOf(subject)
  const { picture, unit, step } = coarse
  const flow = strokesOn(luminanceOf(picture), picture, 3.5 * unit)
  const colours = painted(picture, flow, radius * unit)
  const light = withFeatures(coarse.whole(luminanceOf(colours)), subject)
  return { coarse, colours, light, flow, halvings: step - 1 }
}

/** For what is drawn without colours, which takes half the time. */
export function shapesOf(subject: Subject, radius: number): Shapes {
  const { picture, unit } = subject
  const { width, height } = picture
  const light = luminanceOf(picture)
  const halvings = unit > 1 ? 2 : 0
  const step = 2 ** halvings
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = step === 1 ? light : reducedValues(light, width, height, w, h)
  const flow = strokesOn(small, { width: w, height: h }, (3.5 * unit) / step)
  const even = guided(light, light, width, height, radius * unit, 0.07)
  return { light: withFeatures(even, subject), flow, halvings }
}

function withFeatures(light: Values, { picture, unit, marks }: Subject): Values {
  if (!marks) return light
  // Single hairs of a brow are no lines.
  const own = blurred(luminanceOf(picture), picture.width, picture.height, 1.3 * unit)
  for (let at = 0; at < light.length; at++) light[at]! += (own[at]! - light[at]!) * marks.features[at]!
  return light
}

export interface Pen {
  /** Width in units. */
  size: number
  /** How much darker than what is beside it a place becomes a line, and how much darker all ink. */
  from: number
  full: number
}

/** Few and sure lines, 1 where all is ink. Skin has only those of eyes, brows, nose and lips. */
export function linesOf({ picture, unit, marks, person }: Subject, shapes: Shapes, pen: Pen): Values {
  const { width, height } = picture
  const { light } = shapes
  const depths = new Float32Array(light.length)
  const wide = blurred(light, width, height, Math.max(0.8, pen.size * unit * 2.2))
  for (let at = 0; at < depths.length; at++) {
    const around = wide[at]!
    depths[at] = (around - light[at]!) / (0.3 + 0.7 * around)
  }
  if (marks)
    for (let at = 0; at < depths.length; at++)
      depths[at]! *=
        (1 - marks.skin[at]! * (1 - marks.features[at]!) * 0.85) *
        (1 + marks.features[at]! * 0.3) *
        (1 - marks.teeth[at]!)
  if (person) {
    // Their outline belongs to them.
    const near = blurred(person, width, height, 2.5 * unit)
    for (let at = 0; at < depths.length; at++) depths[at]! *= 0.4 + 0.6 * smoothStep(near[at]!, 0.02, 0.3)
  }
  return drawnOn(depths, width, height, shapes, Math.max(2, Math.round(5.5 * unit)), pen)
}

/** What goes on along the shapes becomes a line, what stands alone goes. */
function drawnOn(
  depths: Values,
  width: number,
  height: number,
  { flow, halvings }: Shapes,
  length: number,
  { from: least, full }: Pen,
): Values {
  const { across, down } = flow
  const w = Math.ceil(width / 2 ** halvings)
  const result = new Float32Array(depths.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const start = y * width + x
      if (depths[start]! < least * 0.8) continue
      let [sum, total] = [depths[start]!, 1]
      const place = (y >> halvings) * w + (x >> halvings)
      for (let way = 1; way >= -1; way -= 2) {
        let [dx, dy] = [across[place]! * way, down[place]! * way]
        let [px, py] = [x + 0.5 + dx, y + 0.5 + dy]
        for (let passed = 1; passed <= length; passed++) {
          if (px < 0 || py < 0 || px >= width || py >= height) break
          const [column, row] = [px | 0, py | 0]
          sum += depths[row * width + column]!
          total++
          const at = (row >> halvings) * w + (column >> halvings)
          // The flow has no front: each step goes on as the last one went.
          const same = across[at]! * dx + down[at]! * dy < 0 ? -1 : 1
          dx = across[at]! * same
          dy = down[at]! * same
          px += dx
          py += dy
        }
      }
      result[start] = smoothStep(sum / total, least, full)
    }
  }
  return result
}
