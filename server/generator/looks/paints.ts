/*
 * Paints a picture in oil or in watercolour. Both first work through the faces with a helper of
 * their own, which lays colour on a coarse copy, brings it back to full size and mixes the real
 * eyes and lips in again. What belongs to the whole sheet, the grading or the paper, follows once
 * that is done. Bristles, clouds and paper come from seeded noise kept under keys, so frames with
 * the same seed and size share them.
 */
import { coarseOf, flatOf } from '@server/generator/looks/shapes'
import { type Subject, withFaces } from '@server/generator/looks/subject'
import { graded } from '@server/generator/pixels/colour'
import { keptValues } from '@server/generator/pixels/kept'
import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, curveOf, luminanceOf, onCurve } from '@server/generator/pixels/values'
import { drawnOut, painted, strokesOn } from '@server/generator/portraits/strokes'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * Oil on canvas: broad strokes that follow the shapes, fine ones where much happens and on faces, and bristles that catch
 * the light. Eyes and lips are done with the finest brush.
 */
export const oil = (whole: Subject): Picture =>
  graded(withFaces(whole, strokesOf), { saturation: 1.28, contrast: 1.12 })

function strokesOf(subject: Subject): Picture {
  const { picture, seed, marks } = subject
  const coarse = coarseOf(subject)
  const { unit } = coarse
  const { width, height } = coarse.picture
  const flow = strokesOn(luminanceOf(coarse.picture), coarse.picture, 8 * unit)
  // Broad and fine strokes follow the same flow, so they can be mixed at any share without
  // crossing each other.
  const broad = painted(coarse.picture, flow, 13 * unit)
  const fine = planesOf(painted(coarse.picture, flow, 5.5 * unit))
  const detail = detailOf(coarse.picture, unit)
  if (marks) {
    const skin = coarse.reduced(marks.skin)
    // The larger of the two wins, so skin is raised to fine strokes and busy places outside it
    // keep theirs.
    for (let at = 0; at < detail.length; at++) detail[at] = Math.max(detail[at]!, skin[at]!)
  }
  const noise = noiseFrom(seed)
  const paint = keptValues(`bristles ${seed} ${width} ${height} ${unit}`, () =>
    Float32Array.from({ length: width * height }, (_, at) =>
      noise((at % width) / (2.2 * unit), Math.floor(at / width) / (2.2 * unit)),
    ),
  )
  const bristles = drawnOut(paint, flow, width, height, Math.round(14 * unit))
  const own = planesOf(picture)
  let index = 0
  // The planes handed in are still coarse, while the size given is that of the full picture: the
  // callback returns enlarged planes that fit it.
  return mapPlanes({ ...broad, width: picture.width, height: picture.height }, (plane) => {
    const [other, real] = [fine[index]!, own[index++]!]
    // Colours are fetched from other places of the plane, so the result needs an array of its own.
    // Written in place, later pixels would pick up strokes already painted.
    const strokes = new Float32Array(plane.length)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const at = y * width + x
        const [bristle, care] = [bristles[at]!, detail[at]!]
        // Each bristle carries the colour of where it comes from, and its ridge catches the light.
        const away = Math.round((bristle - 0.5) * 20 * unit * (1 - 0.97 * care))
        // A bristle of 0.7 with a unit of 1 fetches its colour 4 pixels further down and to the
        // right; in full detail the 3 percent that remain round to 0. The limits keep the place
        // inside the picture.
        const from = clamp(y + away, 0, height - 1) * width + clamp(x + away, 0, width - 1)
        // The slope towards the upper left neighbour stands for the ridge, and the first row and
        // column have none. It changes the light by at most 7 percent, and by under 1 percent in
        // full detail.
        const ridge = x && y ? clamp((bristle - bristles[at - width - 1]!) * 0.34, -0.07, 0.07) * (1 - 0.88 * care) : 0
        strokes[at] = mix(plane[from]!, other[from]!, care) * (1 + ridge)
      }
    }
    const result = coarse.whole(strokes)
    if (marks)
      for (let at = 0; at < result.length; at++) result[at] = mix(result[at]!, real[at]!, marks.features[at]! * 0.7)
    return result
  })
}

/** Where much happens in little space. */
function detailOf(picture: Picture, unit: number): Values {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const busy = blurred(light, width, height, 2 * unit)
  // The distance from its own blur is large at edges and fine patterns and near 0 on even areas.
  // The next blur spreads it, so the surroundings of an edge count as busy too.
  for (let at = 0; at < busy.length; at++) busy[at] = Math.abs(light[at]! - busy[at]!)
  const detailed = blurred(busy, width, height, 7 * unit)
  for (let at = 0; at < detailed.length; at++) detailed[at] = smoothStep(detailed[at]!, 0.012, 0.035)
  return detailed
}

/** Washes on white paper that run into each other. */
export function watercolour(whole: Subject): Picture {
  const { unit, seed } = whole
  // The paper comes after the faces are put back, so its clouds and border run across the whole
  // sheet without a seam.
  const wet = withFaces(whole, washes)
  const { width, height } = wet
  const light = luminanceOf(wet)
  const noise = noiseFrom(seed)
  // Both directions are divided by the width, which keeps the clouds from being stretched in a
  // tall picture. Taking off 0.5 lets them lighten as well as darken.
  const clouds = keptValues(`watercolour clouds ${seed} ${width} ${height}`, () =>
    Float32Array.from(
      { length: width * height },
      (_, at) => layered(noise, ((at % width) / width) * 10, (Math.floor(at / width) / width) * 10, 4, 0.55) - 0.5,
    ),
  )
  const cover = keptValues(`watercolour cover ${seed} ${width} ${height}`, () =>
    clouds.map((cloud, at) => {
      const [x, y] = [at % width, Math.floor(at / width)]
      // Around the picture the paper stays white, and its tooth takes less pigment everywhere.
      const border = Math.min(x, width - x, y, height - y) / (width * 0.07) + cloud * 2.2
      const tooth = noise(x / (2.1 * unit), y / (2.1 * unit)) * 0.6 + noise(x / (5 * unit) + 9, y / (5 * unit)) * 0.4
      // The border counts in steps of 7 percent of the width. At 1000 wide and without a cloud,
      // the paper is bare up to 7 pixels from the edge and covered from about 53; clouds shift
      // that line and make it ragged.
      return smoothStep(border, 0.1, 0.75) * (0.9 + 0.2 * cloud) * (0.88 + 0.09 * tooth)
    }),
  )
  let index = 0
  return mapPlanes(wet, (plane) => {
    const white = [0.975, 0.96, 0.925][index++]!
    for (let at = 0; at < plane.length; at++) {
      const pigment = onCurve(thinned, plane[at]!) + clouds[at]! * 0.2 + 0.05
      const mean = onCurve(thinned, light[at]!)
      // Half as much again of the distance from the mean makes the colour stronger. Cover then
      // leads from paper white at 0 to the full pigment at 1. The mean comes from light measured
      // before any plane was changed.
      plane[at] = clamp(white + (mean + (pigment - mean) * 1.5 - white) * cover[at]!)
    }
    return plane
  })
}
const thinned = curveOf((value) => value ** 0.95)

function washes(subject: Subject): Picture {
  const { picture, unit, marks } = subject
  const { width, height } = picture
  const { coarse, colours, light } = flatOf(subject, 8)
  const [wide, fine] = [blurred(light, width, height, 5 * unit), blurred(light, width, height, 1.2 * unit)]
  const own = planesOf(picture)
  let index = 0
  return mapPlanes({ ...colours, width, height }, (flat) => {
    const plane = coarse.whole(flat)
    const real = own[index++]!
    for (let at = 0; at < plane.length; at++) {
      // Pigment gathers at the edges of each wet area, though not in the folds of a face.
      const rim = clamp((wide[at]! - fine[at]!) * 3.6, 0, 0.34) * (marks ? 1 - 0.85 * marks.skin[at]! : 1)
      // The wide blur exceeds the fine one on the dark side of an edge, so that side alone gets
      // darker: 0.55 against 0.5 takes off 18 percent. The limit is 34 percent, and about 5 on
      // skin.
      const value = plane[at]! * (1 - rim)
      plane[at] = marks ? mix(value, real[at]!, marks.features[at]! * 0.85) : value
    }
    return plane
  })
}
