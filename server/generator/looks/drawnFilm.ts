// People as a drawn film shows them: flat colours in two shades, clean hair with a shine, and a painted place behind them.
import { personOf } from '@server/generator/faces/knownPerson'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { type FaceStudy, type Study, studied } from '@server/generator/faces/study'
import { faceOf } from '@server/generator/looks/animeFace'
import { anime } from '@server/generator/looks/inks'
import { linesOf, type Shapes, shapesOf } from '@server/generator/looks/shapes'
import { unitOf } from '@server/generator/looks/subject'
import { over } from '@server/generator/pixels/blend'
import { brightness, graded, hex, mixed, scaled } from '@server/generator/pixels/colour'
import {
  type Colour,
  copyOf,
  type Picture,
  planesOf,
  resized,
  type Values,
  within,
} from '@server/generator/pixels/picture'
import { drawn } from '@server/generator/pixels/svg'
import { blurred, combine, luminanceOf, merged, statisticsOf } from '@server/generator/pixels/values'
import { drawnOut, type Flow, flowOf, meanInside, painted } from '@server/generator/portraits/strokes'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Drawings are made at this size: finer lines would not be seen. */
const drawnSide = 1500
/** Smaller faces are drawn with the rest of the picture. */
const leastFace = 45

export async function asDrawnFilm(whole: Study, seed: number): Promise<Picture> {
  const picture = await within(whole.picture, drawnSide)
  const study = picture === whole.picture ? whole : await studied(picture)
  const unit = unitOf(picture)
  const faces = study.faces.filter(({ size }) => size > leastFace)
  const small = study.faces.filter((face) => !faces.includes(face))
  const flow = flowOf(picture, 4 * unit)
  const place = painterly(picture, flow, unit)
  let result = anime({ picture: faces.length ? place : picture, unit, seed, faces: small, person: study.person })
  if (!faces.length) return resized(result, whole.picture.width, whole.picture.height)
  const shapes = shapesOf({ picture, unit, seed }, 5)
  for (const face of faces) result = await withPerson(result, study, face, { flow, unit, shapes })
  return resized(result, whole.picture.width, whole.picture.height)
}

/** The place behind people, in broad bright dabs of paint. */
function painterly(picture: Picture, flow: Flow, unit: number): Picture {
  const broad = painted(painted(picture, flow, 15 * unit), flow, 9 * unit)
  return graded(broad, { saturation: 1.3, exposure: 0.1, contrast: 1.05 })
}

const shadeOf = ([red, green, blue]: Colour): Colour => [red * 0.84, green * 0.68, blue * 0.7]

async function withPerson(
  ground: Picture,
  study: Study,
  face: FaceStudy,
  { flow, unit, shapes }: { flow: Flow; unit: number; shapes: Shapes },
): Promise<Picture> {
  const { picture, light } = study
  const { width, height } = picture
  const { size } = face
  const person = personOf(study, face)
  const parts = await person.parts()
  const { hair: head, beard } = await person.hair()
  const hair = beard ? merged(head, beard) : head
  // A pale wall can pass for skin.
  const clean = (mask: Values) =>
    blurred(mask, width, height, size * 0.012).map((value, at) => smoothStep(value * study.person[at]!, 0.4, 0.6))
  const inFace = clean(merged(parts.face, parts.allSkin).map((value, at) => value * (1 - hair[at]!)))
  const locks = clean(hair)
  // All else of somebody is what they wear.
  const cloth = clean(ownShare(parts, face, width, study.faces.length < 2)).map(
    (value, at) => value * (1 - locks[at]!) * (1 - inFace[at]!),
  )
  const even = painted(picture, flow, 10 * unit)
  const calm = luminanceOf(even)
  // Fair or dark, skin is clear and warm; black hair is never wholly black.
  const skin = clear(parts.skinColour, 0.62, 1.1)
  const tone = clear(parts.hairColour, 0.86, 1.3)
  const result = copyOf(ground)
  const planes = planesOf(result)
  const usualSkin = meanInside(calm, parts.allSkin, width, height, size * 0.35)
  const strands = drawnOut(light, flow, width, height, Math.round(size * 0.12))
  const usualHair = meanInside(strands, hair, width, height, size * 0.3)
  const under = shadowBelow(locks, face, width, height)
  const ring = ringOfLight(locks, face, width)
  const shade = shadeOf(skin)
  const clothes = flatCloth(even, cloth, size)
  for (let at = 0; at < light.length; at++) {
    const [onSkin, onHair, onCloth] = [inFace[at]!, locks[at]!, cloth[at]!]
    if (onSkin + onHair + onCloth < 0.01) continue
    // Laughing folds are none of a drawn face.
    const least = mix(0.75, 0.5, parts.face[at]!)
    const dark = Math.max(under[at]!, smoothStep(calm[at]! / (usualSkin[at]! + 0.01), least + 0.03, least - 0.03))
    const lock = strands[at]! / (usualHair[at]! + 0.01)
    const deep = smoothStep(lock, 0.86, 0.8)
    const shine = Math.max(smoothStep(lock, 1.3, 1.4) * 0.3, ring(at, lock))
    // A little of the modelling makes the likeness.
    const form = mix(1, clamp(calm[at]! / (usualSkin[at]! + 0.01), 0.7, 1.2), 0.3)
    for (const [index, plane] of planes.entries()) {
      const flesh = mix(skin[index]!, shade[index]!, dark) * form
      const strand = mix(mix(tone[index]!, tone[index]! * 0.58, deep), 0.35 + 0.65 * tone[index]!, shine)
      plane[at] = mix(mix(mix(plane[at]!, clothes[index]![at]!, onCloth), flesh, onSkin), strand, onHair)
    }
  }
  const contours = outlines([locks, inFace, cloth], width, height, Math.max(0.8, size * 0.0045))
  // Seams, collars and fingers have lines as well; a face has its own.
  const pen = linesOf({ picture, unit, seed: 1, person: study.person }, shapes, { size: 1.1, from: 0.035, full: 0.1 })
  const lines = contours.map((value, at) =>
    Math.max(value, pen[at]! * Math.max(cloth[at]!, inFace[at]! * (1 - parts.face[at]!)) * 0.8),
  )
  const ink = scaled(tone, 0.3)
  for (const [index, plane] of planes.entries())
    for (let at = 0; at < plane.length; at++) plane[at] = mix(plane[at]!, ink[index]!, lines[at]! * 0.9)
  const iris = hex((await person.colours()).eyes)
  const isMan = await person.isMan()
  const features = await drawn(
    ...([width, height, `0 0 ${width} ${height}`] as const),
    faceOf(face, { skin, shade, hair: tone, iris: clear(iris, 0.8, 1.25), isMan }),
  )
  // Locks that fall over an eye stay before it.
  const seen = features.alpha!.map((value, at) => value * (1 - 0.75 * locks[at]!))
  return over(result, { ...features, alpha: seen })
}

/** Of several people each wears their own: beside others only what was surely seen on them. */
function ownShare(
  { clothes, things, face: inner }: SeenParts,
  { centre, size }: FaceStudy,
  width: number,
  isAlone: boolean,
) {
  return clothes.map((value, at) => {
    const [right, down] = [(at % width) - centre.x, Math.floor(at / width) - centre.y]
    const isBelow = isAlone && down > size * 0.5 && Math.abs(right) < size * 1.1 + down * 0.8
    return Math.max(value, things[at]! * (1 - inner[at]!), isBelow ? 1 : 0)
  })
}

/** The same colour as a painter mixes it: lighter, the more the smaller `power` is, and a little stronger. */
function clear(colour: Colour, power: number, saturation: number): Colour {
  const light = brightness(colour) + 0.01
  const lifted = scaled(colour, light ** power / light)
  const grey = brightness(lifted)
  return mixed([grey, grey, grey], lifted, saturation).map((value) => clamp(value)) as unknown as Colour
}

/** A cloth has its own tone, its folds and its prints: each one flat. */
const steps = [0.3, 0.55, 0.8, 1.04, 1.4, 1.9]
function inSteps(light: number): number {
  let tone = steps[0]!
  for (let step = 1; step < steps.length; step++) {
    const edge = (steps[step - 1]! + steps[step]!) / 2
    tone = mix(tone, steps[step]!, smoothStep(light, edge * 0.97, edge * 1.03))
  }
  return tone
}

/** Hair throws a shade on the forehead, and a chin on the neck. */
function shadowBelow(hair: Values, face: FaceStudy, width: number, height: number): Values {
  const [right, down] = [face.down.x, face.down.y].map((way) => Math.round(way * face.size * 0.055)) as [number, number]
  const chin = face.at(152)
  return hair.map((_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const [column, row] = [clamp(x - right, 0, width - 1), clamp(y - down, 0, height - 1)]
    const below = ((x - chin.x) * face.down.x + (y - chin.y) * face.down.y) / face.size
    const aside = ((x - chin.x) * face.right.x + (y - chin.y) * face.right.y) / face.size
    const throat =
      smoothStep(below - 0.25 * aside ** 2, 0, 0.012) * smoothStep(below + 0.5 * Math.abs(aside), 0.34, 0.3)
    return Math.max(hair[row * width + column]! * smoothStep(below, 0, -0.2), throat)
  })
}

/** The shine that lies around every drawn head like a ring, half-way between forehead and crown, broken by its locks. */
function ringOfLight(hair: Values, { centre, size, right, down, at: placeAt }: FaceStudy, width: number) {
  const wayOf = (x: number, y: number) => {
    const [dx, dy] = [(x - centre.x) / size, (y - centre.y) / size]
    return [dx * right.x + dy * right.y, dx * down.x + dy * down.y] as const
  }
  let crown = 0
  for (let at = 0; at < hair.length; at++) {
    const [u, v] = wayOf(at % width, Math.floor(at / width))
    if (hair[at]! > 0.5 && Math.abs(u) < 0.15) crown = Math.min(crown, v)
  }
  const forehead = wayOf(placeAt(10).x, placeAt(10).y)[1]
  const [middle, half] = [mix(forehead, crown, 0.55), Math.max(0.015, (forehead - crown) * 0.07)]
  return (at: number, lock: number): number => {
    const [u, v] = wayOf(at % width, Math.floor(at / width))
    const away = Math.abs(v - middle - 0.75 * u * u + (lock - 1) * 0.2)
    return (
      0.3 * smoothStep(away, half * 1.1, half * 0.8) * smoothStep(Math.abs(u), 0.4, 0.3) * smoothStep(lock, 0.95, 1.05)
    )
  }
}

/** Plain cloth has one colour with a shade and a light; checks and prints keep their own colours, each of them flat. */
function flatCloth(even: Picture, cloth: Values, size: number): [Values, Values, Values] {
  const { width, height } = even
  const light = luminanceOf(even)
  const usual = meanInside(light, cloth, width, height, size * 0.3)
  const folds = blurred(light, width, height, size * 0.02)
  const tint = combine(even.red, light, (red, value) => red / (value + 0.06))
  const printed = smoothStep(statisticsOf(tint, cloth).spread, 0.12, 0.24)
  return planesOf(even).map((plane) => {
    const plain = meanInside(plane, cloth, width, height, size * 0.5)
    return plane.map((value, at) => {
      if (cloth[at]! < 0.01) return value
      const mean = usual[at]! + 0.01
      const fold = folds[at]! / mean
      const shaded = mix(1, 0.7, smoothStep(fold, 0.84, 0.8)) * mix(1, 1.14, smoothStep(fold, 1.24, 1.28))
      const tone = light[at]! + (value - light[at]!) * 1.25
      const print = tone * inSteps(light[at]! / mean) * (mean / (light[at]! + 0.01))
      return clamp(mix(plain[at]! * shaded, print, printed) * 1.08)
    })
  }) as [Values, Values, Values]
}

/** A line around each shape. */
function outlines(shapes: readonly Values[], width: number, height: number, thick: number): Values {
  const result = new Float32Array(width * height)
  for (const shape of shapes) {
    const soft = blurred(shape, width, height, thick)
    for (let at = 0; at < result.length; at++)
      result[at] = Math.max(result[at]!, smoothStep(4 * soft[at]! * (1 - soft[at]!), 0.45, 0.85))
  }
  return result
}
