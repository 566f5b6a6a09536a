import { place } from '@server/generator/faces/landmarks'
import { type FaceStudy, merged, partsOf, type Study } from '@server/generator/faces/study'
import { smallCopy } from '@server/generator/found'
import { objectMasks } from '@server/generator/models/photos'
import { greyOf, hex, mixed } from '@server/generator/pixels/colour'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { filled } from '@server/generator/pixels/shapes'
import {
  blurred,
  clamp,
  combine,
  luminanceOf,
  mix,
  reducedValues,
  smooth,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { unfaded } from '@server/generator/repair/enhance'
import { skyOf } from '@server/generator/repair/sky'

/** Tones from black to white that a material really shows; only their colour is used, the light is the photo's own. */
type Scale = Colour[]

const scales = {
  skin: ['#17110e', '#5a4238', '#af8572', '#e2bfab', '#fbf1ea'].map(hex),
  fair: ['#1b1510', '#5f4b3a', '#a78d70', '#d9c7aa', '#faf5eb'].map(hex),
  dark: ['#0e0b0a', '#352821', '#6b5647', '#a39384', '#f0ebe6'].map(hex),
  beige: ['#15110e', '#54433b', '#a38a7b', '#d8c6ba', '#faf7f4'].map(hex),
  lips: ['#220d0d', '#703636', '#b4686a', '#dfa29d', '#fbe6e1'].map(hex),
  sky: ['#1c2c40', '#4b6d8c', '#86aac6', '#bfd5e3', '#f6fafc'].map(hex),
  leaves: ['#10140c', '#3f4a2b', '#737f4c', '#a9b285', '#f2f3e4'].map(hex),
  room: ['#100f0e', '#47443f', '#87837b', '#c4c0b8', '#fbfaf7'].map(hex),
} satisfies Record<string, Scale>

/** Quiet cloth: a wrong colour is forgiven when it is hardly one. */
const cloths = [
  ['#0d0f14', '#39424f', '#707c8c', '#b2bbc6', '#f9fafb'],
  ['#110f0e', '#47403c', '#80756d', '#bdb3ab', '#fbf9f8'],
  ['#0e110f', '#3c4640', '#737f76', '#b4bdb4', '#fafbf9'],
  ['#12100d', '#48413a', '#857a6c', '#c2b9ab', '#fbfaf7'],
].map((scale) => scale.map(hex))

/**
 * Gives a black-and-white picture the colours of what it shows, softly, as prints were once tinted by hand. Without the
 * content folder it does without the slow models that know sky and clothes, as the frames of a film need.
 */
export async function colourised(photo: Study, seed: number, contentFolder?: string): Promise<Picture> {
  const picture = greyOf(unfaded(photo.picture))
  const study = { ...photo, picture, light: picture.red }
  const { person } = photo
  const { width, height } = picture
  const light = picture.red
  // A faded photo gets half of its contrast back; the rest is for those who restore it.
  const shown = combine(photo.light, light, (old, full) => (old + full) / 2)
  const random = randomFrom(seed)
  const masks: { mask: Values; scale: Scale }[] = []
  const sky = contentFolder ? await skyOf(study, contentFolder) : null
  if (sky) {
    masks.push({ mask: sky, scale: scales.sky })
    masks.push({ mask: leavesOf(light, person, sky, width, height), scale: scales.leaves })
  }
  const people = await Promise.all(study.faces.map((face) => partsOfPerson(study, face, light, contentFolder)))
  // Everyone's clothes first, then what is nearer to the face: in a group the masks of neighbours overlap.
  for (const { clothes, isPale } of people) {
    const scale = cloths[Math.floor(random() * cloths.length)]!
    masks.push({ mask: clothes, scale: isPale ? scales.beige : scale })
  }
  for (const { hair, hairTone } of people) masks.push({ mask: hair, scale: hairTone })
  for (const { skin, brows, lips, eyes } of people) {
    masks.push({ mask: skin, scale: scales.skin }, { mask: brows, scale: scales.dark })
    masks.push({ mask: lips, scale: scales.lips }, { mask: eyes, scale: scales.room })
  }
  const planes = [0, 1, 2].map(() => new Float32Array(light.length))
  for (let at = 0; at < light.length; at++) {
    const tone = toneOf(scales.room, shown[at]!)
    for (let index = 0; index < 3; index++) planes[index]![at] = tone[index]!
  }
  for (const { mask, scale } of masks) {
    for (let at = 0; at < light.length; at++) {
      if (mask[at]! < 0.01) continue
      const tone = toneOf(scale, shown[at]!)
      for (let index = 0; index < 3; index++) planes[index]![at]! += (tone[index]! - planes[index]![at]!) * mask[at]!
    }
  }
  // Only the colour is new: the light stays exact.
  const [red, green, blue] = planes as [Values, Values, Values]
  for (let at = 0; at < light.length; at++) {
    const shift = shown[at]! - (0.299 * red[at]! + 0.587 * green[at]! + 0.114 * blue[at]!)
    red[at] = clamp(red[at]! + shift)
    green[at] = clamp(green[at]! + shift)
    blue[at] = clamp(blue[at]! + shift)
  }
  return { ...picture, red, green, blue }
}
interface Tinted {
  skin: Values
  clothes: Values
  hair: Values
  hairTone: Scale
  isPale: boolean
  brows: Values
  lips: Values
  eyes: Values
}

async function partsOfPerson(study: Study, face: FaceStudy, light: Values, contentFolder?: string): Promise<Tinted> {
  const { picture, person } = study
  const { width, height } = picture
  const parts = partsOf(study, face)
  const near = nearestTo(study, face)
  const { worn, body } = contentFolder
    ? await outlinesOf(study, face, contentFolder)
    : { worn: parts.clothes, body: person }
  // Of a small face hardly anything may be left as skin.
  const meanOn = (values: Values, mask: Values) => Math.max(0.01, statisticsOf(values, mask).mean)
  const [own, hairs, cloth] = [parts.skin, parts.hair, worn].map((mask) => meanOn(light, mask)) as [
    number,
    number,
    number,
  ]
  const { spread } = statisticsOf(light, parts.skin)
  const [darkest, brightest] = [Math.max(own - spread * 2, own * 0.45), own + spread]
  // Without colours, shadows on skin look like hair: of dark hair only what is dark counts.
  const isDark = smooth(0.62, 0.45, hairs / own)
  const even = blurred(light, width, height, face.size * 0.012)
  const rough = blurred(
    combine(light, even, (one, other) => Math.abs(one - other)),
    width,
    height,
    face.size * 0.03,
  )
  const chin = face.at(place.chin)
  // A bald head is as smooth as its face.
  const [strands, pores] = [meanOn(rough, parts.hair), meanOn(rough, parts.skin)]
  const isBald = smooth(1.7, 1.3, strands / pores) * smooth(0.75, 0.9, hairs / own)
  const neck = filled(width, height, neckOf(face), face.size * 0.06)
  const [bare, hair] = [new Float32Array(light.length), new Float32Array(light.length)]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const inside = Math.max(parts.face[at]!, neck[at]!)
      const shade = smooth(darkest, darkest * 0.7, light[at]!)
      // Fair hair is as bright as skin: above the chin all that frames the face is hair.
      const below = ((x - chin.x) * face.down.x + (y - chin.y) * face.down.y) / face.size
      const framing = body[at]! * smooth(0.05, -0.1, below) * (1 - isBald)
      const beside = Math.abs((x - face.centre.x) * face.right.x + (y - face.centre.y) * face.right.y) / face.size
      const strand = parts.hair[at]! * Math.max(shade, smooth(pores, pores * 1.6, rough[at]!))
      const likely = mix(
        Math.max(parts.hair[at]! * (1 - isBald), framing),
        Math.max(strand, framing * smooth(0.52, 0.62, beside) * smooth(1.1, 0.9, beside)),
        isDark,
      )
      hair[at] = likely * near[at]! * (1 - inside)
      const free = body[at]! * near[at]! * (1 - hair[at]!) * (1 - parts.face[at]!)
      // Neck, shoulders and hands: as bright as the face, as smooth, and not far away.
      const away = Math.hypot(x - face.centre.x, y - face.centre.y) / face.size
      const alike = (1 - shade) * smooth(brightest + 0.12, brightest + 0.03, light[at]!)
      const smoothly = Math.max(smooth(0.06, 0.03, rough[at]!), smooth(0.95, 0.75, away))
      // A wall seen under an arm is smoother than any skin.
      const isWall = smooth(pores * 0.2, pores * 0.1, rough[at]!)
      // Further from the neck it may as well be cloth: a little warmth suits both.
      const sure = mix(1, 0.45, smooth(0.8, 1.1, away)) * smooth(3.4, 2.4, away)
      bare[at] = free * alike * smoothly * (1 - worn[at]!) * (1 - isWall) * sure
    }
  }
  // Thin rims along clothes and walls are no skin.
  const broad = blurred(bare, width, height, face.size * 0.05)
  const skin = parts.face.map((value, at) =>
    Math.max(value * (1 - parts.eyes[at]!) * (1 - parts.lips[at]!), bare[at]! * smooth(0.15, 0.3, broad[at]!)),
  )
  const tone = meanOn(light, hair) / own
  return {
    skin,
    clothes: worn.map((value, at) => value * near[at]!),
    hair,
    // Fair hair is darker than the face that it frames; what is brighter is white.
    hairTone: tone > 1.05 ? scales.room : tone > 0.58 ? scales.fair : scales.dark,
    // As bright as skin it may be a bare arm: beige suits both.
    isPale: cloth > own - 0.15 && cloth < own + 0.06,
    brows: parts.brows,
    lips: parts.lips.map((value, at) => value * (1 - parts.mouth[at]!)),
    eyes: merged(parts.eyes, parts.mouth),
  }
}

const neckOf = (face: FaceStudy) =>
  (
    [
      [-0.24, -0.1],
      [0.24, -0.1],
      [0.2, 0.32],
      [-0.2, 0.32],
    ] as const
  ).map(([right, down]) => face.from(place.chin, right, down))

/** Where clothes may be seen, from the chin in shares of the face's width. */
const wornAt = [
  [0, 0.75],
  [0, 0.5],
  [-0.6, 0.5],
  [0.6, 0.5],
  [-1, 0.75],
  [1, 0.75],
  [0, 1.4],
] as const

/** The whole person and what is worn below the chin: without colours only outlines tell cloth, skin and wall apart. */
async function outlinesOf({ picture, person }: Study, face: FaceStudy, contentFolder: string) {
  const small = await smallCopy(picture)
  const scale = small.width / picture.width
  const around = reducedValues(person, picture.width, picture.height, small.width, small.height)
  const at = ({ x, y }: Point) =>
    Math.min(small.height - 1, Math.round(y)) * small.width + Math.min(small.width - 1, Math.round(x))
  const spot = (right: number, down: number) => {
    const { x, y } = face.from(place.chin, right, down)
    return { x: x * scale, y: y * scale, inside: true }
  }
  const middle = { x: face.centre.x * scale, y: face.centre.y * scale, inside: true }
  const isSeen = ({ x, y }: Point) => x > 1 && y > 1 && x < small.width - 2 && y < small.height - 2
  const chest = [spot(0, 0.6)].filter(isSeen)
  const [whole] = await objectMasks(small, [middle, ...chest], contentFolder)
  const body = combine(around, whole!, (one, other) => Math.min(one, other))
  const bare = [at(middle), at(spot(0, 0.12))]
  const even = blurred(luminanceOf(small), small.width, small.height, face.size * scale * 0.015)
  /** From the neck to a bare shoulder nothing ends; a collar is a step. */
  const isBare = (to: Point) => {
    const from = spot(0, 0.14)
    const way = Array.from({ length: 21 }, (_, step) => {
      const share = step / 20
      return even[at({ x: mix(from.x, to.x, share), y: mix(from.y, to.y, share) })]!
    })
    return way.every((value, step) => step === 0 || Math.abs(value - way[step - 1]!) < 0.055)
  }
  let worn: Values = new Float32Array(body.length)
  for (const place of wornAt.map(([right, down]) => spot(right, down)).filter(isSeen)) {
    if (around[at(place)]! < 0.6 || worn[at(place)]! > 0.5 || isBare(place)) continue
    const found = await objectMasks(small, [place, { ...middle, inside: false }], contentFolder)
    const cloth = found.find((mask) => bare.every((one) => mask[one]! < 0.4))
    if (cloth)
      worn = merged(
        worn,
        combine(cloth, around, (one, other) => one * other),
      )
  }
  const large = (mask: Values) => stretchedValues(mask, small.width, small.height, picture.width, picture.height)
  return { worn: large(worn), body: large(body) }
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
  sky: Float32Array,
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
    (value, at) => smooth(0.022, 0.05, value) * (1 - person[at]!) * (1 - sky[at]!) * smooth(0.9, 0.6, light[at]!),
  )
}

/** Whether a picture is black and white, or brown and white as old prints are: all that is equally bright has one tint. */
export function isGrey({ red, green, blue }: Picture): boolean {
  const levels = 24
  const tints = Array.from({ length: levels }, () => ({ count: 1e-6, warm: 0, rose: 0 }))
  const seen: { level: number; warm: number; rose: number }[] = []
  for (let at = 0; at < red.length; at += 7) {
    const [r, g, b] = [red[at]!, green[at]!, blue[at]!]
    const level = Math.min(levels - 1, Math.floor(clamp(0.299 * r + 0.587 * g + 0.114 * b) * levels))
    const one = { level, warm: (r + g) / 2 - b, rose: r - g }
    seen.push(one)
    tints[level]!.count++
    tints[level]!.warm += one.warm
    tints[level]!.rose += one.rose
  }
  const colourful = seen.filter(({ level, warm, rose }) => {
    const tint = tints[level]!
    return Math.hypot(warm - tint.warm / tint.count, rose - tint.rose / tint.count) > 0.03
  })
  return colourful.length < seen.length / 10
}
