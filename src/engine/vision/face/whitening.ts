import { type Eye, eachEyePixel, eyesOf, lids } from '@/engine/vision/face/eyes'
import { boundsOf, distanceOf, FaceFrame, type MeasuredFace } from '@/engine/vision/face/geometry'
import { applyPaint, type Color, lightOf, type Paint, skinNear } from '@/engine/vision/face/paint'
import { eachPixel, softMask } from '@/engine/vision/face/softMask'
import { uncovered } from '@/engine/vision/face/surface'
import { outlines } from '@/engine/vision/outlines'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** Pixels that are to become white, by their places in the data, and how much of each. */
interface Whites {
  readonly places: number[]
  readonly shares: number[]
}

/** Teeth and eyes are a little yellow in white light. */
const naturalWhite: Color = [1.04, 1.01, 0.88]
/** The white that people like best. */
const ivory: Color = [1.01, 1, 0.97]

/** Takes the yellow and red out of what is nearly white, and lifts it, less where it is light already. */
function whiten(picture: Pixels, { places, shares }: Whites, strength: number, lift: number): Pixels {
  const result = { ...picture, data: picture.data.slice() }
  const { data } = result
  const sum = [0, 0, 0]
  places.forEach((at, index) => {
    for (let channel = 0; channel < 3; channel++) sum[channel]! += data[at + channel]! * shares[index]!
  })
  const whole = Math.max(1, lightOf(sum as unknown as Color))
  // White under the light that is there: pure grey would look like paint.
  const white = sum.map((value, channel) => {
    const own = value / whole
    // What is white already must not turn blue.
    return Math.min((own / naturalWhite[channel]!) ** 0.4 * ivory[channel]!, Math.max(1, own))
  })
  const even = lightOf(white as unknown as Color)
  places.forEach((at, index) => {
    const light = lightOf([data[at]!, data[at + 1]!, data[at + 2]!])
    const lighter = light + lift * light * (1 - light / 262)
    for (let channel = 0; channel < 3; channel++) {
      const own = data[at + channel]! / Math.max(1, light)
      const value = lighter * ((0.85 * white[channel]!) / even + 0.15 * own)
      data[at + channel]! += (value - data[at + channel]!) * clamp(shares[index]! * strength)
    }
  })
  return result
}

/** The picture with the whites of the eyes whiter. */
export function withWhiterEyes(picture: Pixels, face: MeasuredFace, strength: number): Pixels {
  const whites: Whites = { places: [], shares: [] }
  for (const eye of eyesOf(picture, face)) {
    eachEyePixel(picture, eye, (at, away, share) => {
      const part = smoothStep(away, 0.98, 1.2) * share
      if (part <= 0) return
      whites.places.push(at)
      whites.shares.push(part)
    })
  }
  return whites.places.length ? whiten(picture, whites, strength, 0.24) : picture
}

/** The picture with clear whites, irises that catch more light, and no shade below the eyes; pupils stay dark. */
export function withSparklingEyes(picture: Pixels, face: MeasuredFace, strength: number): Pixels {
  const white = withWhiterEyes(picture, face, strength)
  const result = { ...picture, data: white.data.slice() }
  const { data } = result
  const frame = new FaceFrame(face.landmarks)
  for (const eye of eyesOf(picture, face)) {
    applyPaint(result, picture, frame, face.surface ?? uncovered, { ...rested(frame, eye), strength })
    eachEyePixel(picture, eye, (at, away, share) => {
      const light = lightOf([data[at]!, data[at + 1]!, data[at + 2]!])
      const iris = smoothStep(away, 1.2, 0.9) * smoothStep(light, 15, 60)
      const gain = 1 + (0.85 * iris + 0.45 * (1 - iris)) * (1 - light / 255) * share * strength
      // A part of it is a white reflection: brown alone would turn red.
      const own = gain ** 0.65
      for (let channel = 0; channel < 3; channel++)
        data[at + channel] = data[at + channel]! * own + light * (gain - own)
    })
  }
  return result
}

/** Light on the shade between an eye and the cheek. */
function rested(frame: FaceFrame, { side, opening }: Eye): Paint {
  const edge = lids[side].lower.map((landmark) => frame.at(landmark))
  const width = distanceOf(edge[0]!, edge.at(-1)!)
  const lowered = (share: number) => edge.map((point) => frame.moved(point, 0, (share * width) / frame.height))
  return {
    shapes: [[...lowered(0.12), ...lowered(0.42).toReversed()]],
    soft: width * 0.14,
    free: opening,
    color: [255, 255, 255],
    strength: 1,
    cover: 0,
    gain: 1.28,
    tone: 0,
    on: 'skin',
  }
}

/** Below this mean change, as a share of the light on the skin around them, nobody sees that eyes are brighter. */
const leastBrighter = 0.035

/** Whether eyes are open, turned to the viewer and light enough to become brighter. */
export function canSparkle(picture: Pixels, face: MeasuredFace): boolean {
  const { data } = withSparklingEyes(picture, face, 1)
  const frame = new FaceFrame(face.landmarks)
  let [change, whole] = [0, 1e-6]
  for (const eye of eyesOf(picture, face))
    eachEyePixel(picture, eye, (at, _, share) => {
      for (let channel = 0; channel < 3; channel++)
        change += (share * Math.abs(data[at + channel]! - picture.data[at + channel]!)) / 3
      whole += share
    })
  return change / whole > leastBrighter * lightOf(skinNear(picture, frame, frame.at(168)))
}

/** The pixels of teeth in an open mouth: lighter than what lies behind them, and less red than lips and tongue. */
function teethOf(picture: Pixels, face: MeasuredFace): Whites | null {
  const frame = new FaceFrame(face.landmarks)
  const mouth = outlines.mouth.map((landmark) => frame.at(landmark))
  const { height } = boundsOf(mouth)
  if (height < Math.max(2, frame.height * 0.012)) return null
  const mask = softMask({ shapes: [mouth], soft: frame.width * 0.006 }, picture)
  if (!mask) return null
  const { data } = picture
  const skin = skinNear(picture, frame, frame.at(13))
  const skinRed = skin[0] / Math.max(1, skin[1])
  const lights: number[] = []
  eachPixel(mask, picture, (at, share) => {
    if (share > 0.5) lights.push(lightOf([data[at]!, data[at + 1]!, data[at + 2]!]))
  })
  if (lights.length < 12) return null
  lights.sort((one, other) => one - other)
  const brightest = lights[Math.floor(lights.length * 0.92)]!
  // A dark mouth shows none.
  if (brightest < lightOf(skin) * 0.55) return null
  const teeth: Whites = { places: [], shares: [] }
  eachPixel(mask, picture, (at, share) => {
    const light = lightOf([data[at]!, data[at + 1]!, data[at + 2]!])
    const red = data[at]! / Math.max(1, data[at + 1]!)
    const tooth = smoothStep(light / brightest, 0.42, 0.68) * (1 - smoothStep(red / skinRed, 0.93, 1.08))
    if (tooth * share > 0.01) {
      teeth.places.push(at)
      teeth.shares.push(tooth * share)
    }
  })
  const whole = sumOf(teeth.shares)
  return whole > lights.length * 0.08 ? teeth : null
}

export const showsTeeth = (picture: Pixels, face: MeasuredFace): boolean => teethOf(picture, face) !== null

/** The picture with whiter teeth; gums, lips and tongue stay. */
export function withWhiterTeeth(picture: Pixels, face: MeasuredFace, strength: number): Pixels {
  const teeth = teethOf(picture, face)
  return teeth ? whiten(picture, teeth, strength, 0.34) : picture
}
