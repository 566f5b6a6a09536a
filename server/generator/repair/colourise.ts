import { type FaceStudy, mainFace, partsOf, type Study } from '@server/generator/faces/study'
import { hex, mixed } from '@server/generator/pixels/colour'
import type { Colour, Picture } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { blurred, clamp, combine, guided, luminanceOf, smooth, statisticsOf } from '@server/generator/pixels/values'
import { skyOf } from '@server/generator/repair/sky'

/** Tones from black to white that a material really shows; only their colour is used, the light is the photo's own. */
type Scale = Colour[]

const scales = {
  skin: ['#1c0f0b', '#6b3f2c', '#c58a68', '#eec3a2', '#fff0e2'].map(hex),
  fair: ['#1f140c', '#6e4a28', '#b98d52', '#e2c68c', '#fff4d8'].map(hex),
  dark: ['#0f0a08', '#3b271b', '#6f4c34', '#a8805e', '#f2e2d0'].map(hex),
  lips: ['#240c0c', '#7a3230', '#c0645e', '#e8a298', '#ffe4dc'].map(hex),
  sky: ['#142a44', '#3f6f9c', '#79aed6', '#b8d8ee', '#f4fbff'].map(hex),
  leaves: ['#0f1509', '#3a4d22', '#70853c', '#aab870', '#f4f6dc'].map(hex),
  room: ['#14100d', '#54473b', '#988672', '#cdbfa9', '#fffaf0'].map(hex),
} satisfies Record<string, Scale>

const cloths = [
  ['#0c1020', '#2b3c66', '#5f7bac', '#a9bddb', '#f6f9ff'],
  ['#1a0a0d', '#64242c', '#a65658', '#d9a49c', '#fff4ee'],
  ['#0d140f', '#33503e', '#6f9278', '#b0c8b0', '#f6fbf2'],
  ['#17110c', '#5c4630', '#a08460', '#d3bf9c', '#fffaf0'],
].map((scale) => scale.map(hex))

/** Gives a black-and-white picture the colours of what it shows: people, sky, plants, rooms. */
export function colourised(study: Study, seed: number): Picture {
  const { picture, person } = study
  const { width, height } = picture
  const light = luminanceOf(picture)
  const random = randomFrom(seed)
  const face = mainFace(study)
  const masks: { mask: Float32Array; scale: Scale }[] = []
  const sky = skyOf(study)
  if (sky) masks.push({ mask: sky, scale: scales.sky })
  masks.push({ mask: leavesOf(light, person, sky, width, height), scale: scales.leaves })
  // Everyone's clothes first, then what is nearer to the face: in a group the masks of neighbours overlap.
  const people = study.faces.map((one) => ({
    parts: partsOf(study, one),
    near: nearestTo(study, one),
    cloth: cloths[Math.floor(random() * cloths.length)]!,
  }))
  const own = (mask: Float32Array, near: Float32Array) => mask.map((value, at) => value * near[at]!)
  for (const { parts, near, cloth } of people) masks.push({ mask: own(parts.clothes, near), scale: cloth })
  for (const { parts, near } of people) {
    const bright = statisticsOf(light, parts.hair).mean
    masks.push({ mask: own(parts.hair, near), scale: bright > 0.4 ? scales.fair : scales.dark })
  }
  for (const { parts, near } of people) {
    masks.push({ mask: own(parts.allSkin, near), scale: scales.skin })
    masks.push({ mask: parts.brows, scale: scales.dark })
    masks.push({ mask: parts.lips.map((value, at) => value * (1 - parts.mouth[at]!)), scale: scales.lips })
  }
  const planes = [0, 1, 2].map(() => new Float32Array(light.length))
  for (let at = 0; at < light.length; at++) {
    const tone = toneOf(scales.room, light[at]!)
    for (let index = 0; index < 3; index++) planes[index]![at] = tone[index]!
  }
  for (const { mask, scale } of masks) {
    for (let at = 0; at < light.length; at++) {
      if (mask[at]! < 0.01) continue
      const tone = toneOf(scale, light[at]!)
      for (let index = 0; index < 3; index++) planes[index]![at]! += (tone[index]! - planes[index]![at]!) * mask[at]!
    }
  }
  // Colours may run a little over the edges, as the eye forgives; the light stays exact.
  const reach = Math.max(2, Math.round((face?.size ?? width * 0.2) * 0.03))
  const [red, green, blue] = planes.map((plane) => guided(plane, light, width, height, reach, 0.08)) as [
    Float32Array,
    Float32Array,
    Float32Array,
  ]
  for (let at = 0; at < light.length; at++) {
    const shift = light[at]! - (0.299 * red[at]! + 0.587 * green[at]! + 0.114 * blue[at]!)
    red[at] = clamp(red[at]! + shift)
    green[at] = clamp(green[at]! + shift)
    blue[at] = clamp(blue[at]! + shift)
  }
  return { ...picture, red, green, blue }
}

/** 1 where this face is the nearest one. */
function nearestTo({ faces, picture }: Study, face: FaceStudy): Float32Array {
  const { width, height } = picture
  const mask = new Float32Array(width * height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const away = (one: FaceStudy) => ((x - one.centre.x) ** 2 + ((y - one.centre.y) * 0.45) ** 2) / one.size ** 2
      const mine = away(face)
      if (faces.every((other) => other === face || away(other) >= mine)) mask[y * width + x] = 1
    }
  }
  return blurred(mask, width, height, face.size * 0.03)
}

/** The colour of a scale whose brightness is the wanted one. */
function toneOf(scale: Scale, light: number): Colour {
  const at = clamp(light) * (scale.length - 1)
  const index = Math.min(scale.length - 2, Math.floor(at))
  return mixed(scale[index]!, scale[index + 1]!, at - index)
}

/** Leaves and grass are the finely uneven, middle-grey parts outside of people and sky. */
function leavesOf(
  light: Float32Array,
  person: Float32Array,
  sky: Float32Array | null,
  width: number,
  height: number,
): Float32Array {
  const spread = Math.max(width, height)
  const even = blurred(light, width, height, spread * 0.003)
  const uneven = blurred(
    combine(light, even, (one, other) => Math.abs(one - other)),
    width,
    height,
    spread * 0.02,
  )
  return uneven.map(
    (value, at) =>
      smooth(0.022, 0.05, value) *
      (sky ? 1 : 0.35) *
      (1 - person[at]!) *
      (1 - (sky?.[at] ?? 0)) *
      smooth(0.9, 0.6, light[at]!),
  )
}

/** Whether there is any colour to speak of. */
export function isGrey({ red, green, blue }: Picture): boolean {
  let colourful = 0
  for (let at = 0; at < red.length; at += 7)
    if (Math.max(red[at]!, green[at]!, blue[at]!) - Math.min(red[at]!, green[at]!, blue[at]!) > 0.16) colourful++
  return colourful < red.length / 7 / 60
}
