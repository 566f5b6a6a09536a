import { eachEyePixel, eyesOf } from '@/engine/vision/face/eyes'
import { FaceFrame, type MeasuredFace } from '@/engine/vision/face/geometry'
import { type Color, lightOf, lightOn, skinNear } from '@/engine/vision/face/paint'
import { softnessOf } from '@/engine/vision/face/sharpness'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

/** No eye has the full colour of a swatch. */
const purity = 0.82
/** How much of the light's own colour it takes on. */
const follows = 0.6

/** The picture with the irises in another colour. Pupils, reflections and the pattern of the iris stay. */
export function withEyeColor(picture: Pixels, face: MeasuredFace, color: Color, strength: number): Pixels {
  const result = { ...picture, data: picture.data.slice() }
  const { data } = result
  const colorLight = Math.max(8, lightOf(color))
  const frame = new FaceFrame(face.landmarks)
  const softness = softnessOf(picture, frame)
  for (const eye of eyesOf(picture, face)) {
    const skin = skinNear(picture, frame, eye.iris)
    const cast = lightOn(skin)
    const tint = color.map((value, channel) => ((value / colorLight) * purity + 1 - purity) * cast[channel]! ** follows)
    // Small eyes have no sharp edges.
    const blur = Math.max(0.7, softness) / eye.iris.radius
    const lights: number[] = []
    eachEyePixel(picture, eye, (at, away) => {
      if (away < 0.95 && away > 0.45) lights.push(lightOf([data[at]!, data[at + 1]!, data[at + 2]!]))
    })
    lights.sort((one, other) => one - other)
    const middle = Math.max(6, lights[Math.floor(lights.length / 2)] ?? 60)
    // A pale colour on a brown eye has to be lighter than the brown, as far as the light on the face allows.
    const lit = 0.6 + 0.4 * smoothStep(lightOf(skin), 50, 150)
    const wanted = Math.max(
      middle ** 0.55 * (colorLight * 0.75) ** 0.45,
      middle ** 0.3 * (colorLight * 0.95 * lit) ** 0.7,
    )
    // What is nearly black shows no pattern, only the noise of the camera.
    const pattern = 0.35 + 0.5 * smoothStep(middle, 20, 70)
    // Of an eye of a few pixels the pupil would leave no iris.
    const deep = 1 - 0.6 * smoothStep(blur, 0.1, 0.28)
    eachEyePixel(picture, eye, (at, away, share) => {
      const light = lightOf([data[at]!, data[at + 1]!, data[at + 2]!])
      // In brown eyes and soft photos the pupil can hardly be seen: a pale iris needs one.
      const pupil = deep * (1 - smoothStep(away, 0.24 - blur, 0.42 + blur))
      const reflection = smoothStep(light / middle, 2 - 0.9 * pupil, 3 - 1.4 * pupil)
      const part = (1 - smoothStep(away, 0.88 - blur, 1.06 + blur)) * share * strength * (1 - reflection)
      if (part <= 0) return
      const ring = 1 - 0.35 * smoothStep(away, 0.75, 1)
      const shade = wanted * (light / middle) ** pattern * ring * (1 - 0.8 * pupil)
      for (let channel = 0; channel < 3; channel++) {
        const own = data[at + channel]!
        const value = tint[channel]! * shade
        data[at + channel]! += (value + (Math.min(value, own) - value) * pupil - own) * part
      }
    })
  }
  return result
}
