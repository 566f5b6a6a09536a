import { pointsAt } from '@server/generator/faces/landmarks'
import { type Head, headsOf, peopleSeen } from '@server/generator/faces/seenPeople'
import { type FaceStudy, outlinesOf, type Study, studied } from '@server/generator/faces/study'
import { groupIn } from '@server/generator/models/people'
import { greyOf } from '@server/generator/pixels/colour'
import { type Picture, planesOf, type Values, within } from '@server/generator/pixels/picture'
import { filled, grown, spot } from '@server/generator/pixels/shapes'
import {
  blurred,
  combine,
  curveOf,
  luminanceOf,
  merged,
  onCurve,
  product,
  stretchedValues,
} from '@server/generator/pixels/values'
import { handsIn } from '@server/generator/repair/hands'
import { unfaded } from '@server/generator/repair/levels'
import { cloths, hairTint, sand, skin, type Tint, tints } from '@server/generator/repair/tints'
import { onEdges, type Tones, washOf } from '@server/generator/repair/wash/wash'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import { irises } from '@/engine/vision/faceDetails'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** A picture that gets its colours one after the other; its light stays exact. */
interface Canvas {
  light: Values
  red: Values
  blue: Values
}

const canvasOf = (light: Values): Canvas => ({
  light,
  red: new Float32Array(light.length),
  blue: new Float32Array(light.length),
})

function lay({ light, red, blue }: Canvas, tint: Tint, mask?: Values): void {
  const curve = (steps: readonly number[]) =>
    curveOf((value) => {
      const place = clamp(value) * 4.9999
      const step = Math.floor(place)
      return mix(steps[step]!, steps[step + 1]!, place - step) / 100
    })
  const [toRed, toBlue] = [curve(tint.red), curve(tint.blue)]
  for (let at = 0; at < light.length; at++) {
    const share = mask ? mask[at]! : 1
    if (share < 0.01) continue
    red[at]! += (onCurve(toRed, light[at]!) - red[at]!) * share
    blue[at]! += (onCurve(toBlue, light[at]!) - blue[at]!) * share
  }
}

function painted({ light, red, blue }: Canvas): Pick<Picture, 'red' | 'green' | 'blue'> {
  const lit = (shift: Values) => combine(light, shift, (value, by) => clamp(value + by))
  return { red: lit(red), green: lit(combine(red, blue, (r, b) => -(0.299 * r + 0.114 * b) / 0.587)), blue: lit(blue) }
}

/** The colours of what a black-and-white picture shows beside people. */
export async function surroundingsOf(photo: Picture): Promise<Tones> {
  const picture = greyOf(unfaded(photo))
  return washOf(picture, (await studiedInGrey(picture)).person)
}

/** Without colours a hand passes for cloth, and a dark coat for a wall: people are looked for in a picture that is all skin. */
function studiedInGrey(picture: Picture): Promise<Study> {
  const allSkin = canvasOf(picture.red)
  lay(allSkin, skin)
  return studied({ ...picture, ...painted(allSkin) })
}

/** Eyes hardly see that colours are coarser than light: those of a copy in this size do for any photo. */
const colouredSide = 1200

/** Gives a black-and-white picture the colours of what it shows; the frames of a film bring those of their surroundings. */
export async function colourised(photo: Picture, seed: number, filmed?: Tones): Promise<Picture> {
  const { width, height } = photo
  const small = await within(photo, colouredSide)
  const { red, blue } = await coloursOf(greyOf(unfaded(small)), seed, filmed)
  const large = (values: Values) =>
    small === photo ? values : stretchedValues(values, small.width, small.height, width, height)
  // A faded photo gets half of its contrast back; the rest is for those who restore it.
  const light = combine(luminanceOf(photo), greyOf(unfaded(photo)).red, (old, full) => (old + full) / 2)
  return { ...photo, ...painted({ light, red: large(red), blue: large(blue) }) }
}

async function coloursOf(picture: Picture, seed: number, filmed?: Tones): Promise<Canvas> {
  const light = picture.red
  const study = await studiedInGrey(picture)
  // Where nobody is a closer look takes seconds for nothing.
  const isEmpty = !headsOf(study).length && sumOf(study.person) < study.person.length * 0.01
  const seen = await peopleSeen(study, isEmpty || filmed !== undefined)
  const wash = filmed ? null : await washOf(picture, study.person)
  const parts = wash ? withHands(seen, await handsIn(picture, study, seen, wash)) : seen
  const around = onEdges(wash ?? filmed!, picture)
  // Grain on a studio's wall is easily taken for leaves: behind a portrait colours stay quieter.
  const quiet = filmed ? 1 : mix(1, 0.55, smoothStep(sumOf(study.person) / study.person.length, 0.25, 0.45))
  const canvas = {
    light,
    red: around.red.map((value) => value * quiet),
    blue: around.blue.map((value) => value * quiet),
  }
  // What neither model has a name for on a person is most often a hand.
  const nameless = combine(study.person, parts.background, (own, other) => smoothStep(own, 0.7, 1) * (1 - other) * 0.6)
  lay(canvas, skin, nameless)
  await dress(canvas, study, parts.clothes, seed, filmed !== undefined)
  const heads = headsOf(study)
  const { width, height } = picture
  for (const near of heads.length > 1 ? heads.map((head) => nearestTo(heads, head, width, height)) : [null]) {
    const [hair, face] = [parts.hair, parts.face].map((mask) => (near ? product(mask, near) : mask)) as [Values, Values]
    lay(canvas, hairTint(meanOn(light, hair), meanOn(light, face)), hair)
  }
  const flesh = combine(parts.face, parts.body, (one, other) => Math.min(1, (one + other) * 1.7))
  lay(canvas, skin, flesh)
  for (const face of study.faces) colourFace(canvas, study, face, flesh, parts.things)
  return canvas
}

const withHands = (parts: BodyKinds, hands: Values): BodyKinds => ({
  ...parts,
  body: merged(parts.body, hands),
  clothes: combine(parts.clothes, hands, (own, bare) => own * (1 - bare)),
})

/** Clothes in one quiet tint for each person. */
async function dress(canvas: Canvas, study: Study, cloth: Values, seed: number, isFrame: boolean): Promise<void> {
  // In the frames of a film some hands pass for cloth: in the colour of sand nobody sees the mistake.
  lay(canvas, isFrame ? sand : cloths[seed % cloths.length]!, cloth)
  if (isFrame || headsOf(study).length < 2) return
  const { people } = await groupIn(study.picture)
  for (const [index, { mask }] of people.entries())
    lay(canvas, cloths[(seed + index) % cloths.length]!, product(mask, cloth))
}

/** Warm cheeks, lips and eyes: what makes a face alive. */
function colourFace(canvas: Canvas, { picture, light }: Study, face: FaceStudy, flesh: Values, things: Values): void {
  const { width, height } = picture
  const { size, landmarks } = face
  const outlines = outlinesOf(face, width, height)
  const angle = Math.atan2(face.right.y, face.right.x)
  for (const [place, wide, high] of [
    [205, 0.17, 0.12],
    [425, 0.17, 0.12],
    [4, 0.09, 0.08],
  ] as const)
    lay(canvas, tints.cheeks, product(spot(width, height, face.at(place), size * wide, size * high, angle), flesh))
  // What is brighter than the face is a white moustache.
  const lips = smoothStep(meanOn(light, outlines.lips) / meanOn(light, outlines.face), 1.05, 0.95)
  lay(
    canvas,
    tints.lips,
    combine(outlines.lips, flesh, (own, bare) => own * bare * lips),
  )
  const open = things.map((value) => (1 - value) * 0.85)
  lay(canvas, tints.room, product(outlines.mouth, open))
  const eyes = product(outlines.eyes, open)
  lay(canvas, tints.room, eyes)
  if (landmarks.length <= irises.left[0] * 3) return
  const rings = [irises.left, irises.right].map(([, ...rim]) =>
    filled(width, height, grown(pointsAt(landmarks, rim), 1.1), size * 0.006),
  )
  const seen = product(merged(...rings), eyes)
  // Behind dark glasses there is nothing to colour.
  if (meanOn(things, outlines.eyes) > 0.15) return
  // In bright light brown eyes are pale, too: only in a fair face they are likely blue.
  const areBlue = meanOn(light, seen) > 0.3 && meanOn(light, outlines.face) > 0.62
  lay(canvas, areBlue ? tints.blueEyes : tints.brownEyes, seen)
}

function meanOn(values: Values, mask: Values): number {
  let [sum, count] = [1e-4, 2e-4]
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.5) continue
    sum += values[at]!
    count++
  }
  return sum / count
}

/** 1 where this head is the nearest one. */
function nearestTo(heads: Head[], head: Head, width: number, height: number): Values {
  const mask = new Float32Array(width * height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const away = (one: Head) => ((x - one.centre.x) ** 2 + ((y - one.centre.y) * 0.45) ** 2) / one.size ** 2
      const mine = away(head)
      if (heads.every((other) => other === head || away(other) >= mine)) mask[y * width + x] = 1
    }
  }
  return blurred(mask, width, height, head.size * 0.03)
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
  // No print is as brown as that: one red ball before a grey wall is colour enough.
  const vivid = seen.filter(({ warm, rose }) => Math.hypot(warm, rose) > 0.5)
  return colourful.length < seen.length / 10 && vivid.length < seen.length / 50
}

/** Gives what was changed in a black-and-white photo that photo's own tint, which can differ with the brightness. */
export function inToneOf(photo: Picture, picture: Picture): Picture {
  const levels = 24
  const own = luminanceOf(photo)
  const light = luminanceOf(picture)
  const [before, changed] = [planesOf(photo), planesOf(picture)]
  const isKept = (at: number) => before.every((plane, index) => plane[at] === changed[index]![at])
  const [red, green, blue] = before.map((plane) => {
    const [tint, count] = [new Float32Array(levels + 1), new Float32Array(levels + 1).fill(1e-6)]
    for (let at = 0; at < own.length; at += 7) {
      const level = Math.round(clamp(own[at]!) * levels)
      tint[level]! += plane[at]! - own[at]!
      count[level]!++
    }
    const steps = combine(blurred(tint, levels + 1, 1, 1), blurred(count, levels + 1, 1, 1), (sum, all) => sum / all)
    const curve = curveOf((value) => {
      const low = Math.min(levels - 1, Math.floor(value * levels))
      return mix(steps[low]!, steps[low + 1]!, value * levels - low)
    })
    return light.map((value, at) => (isKept(at) ? plane[at]! : clamp(value + onCurve(curve, value))))
  }) as [Values, Values, Values]
  return { ...picture, red, green, blue }
}
