import type { Study } from '@server/generator/faces/study'
import { cutSubject } from '@server/generator/found'
import { blended, over } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { finished } from '@server/generator/scenes/finish'
import { type ScenePlan, stageOf } from '@server/generator/scenes/scene'
import { clamp, smoothStep } from '@/platform/numbers'

/** The people or things of the photo in another place, in its light. */
export async function placedIn(picture: Picture, subject: Values, plan: ScenePlan, seed: number): Promise<Picture> {
  const { width, height } = picture
  const scene = await stageOf({ ...plan, subjects: [] }).frame(width, height, 0)
  const spread = Math.max(width, height) / 500
  const behind = finished(
    mapPlanes(scene, (plane) => blurred(plane, width, height, spread)),
    seed,
    { grainy: 0.006 },
  )
  const { ambient, sun, time } = plan.daylight
  const dark = { day: 0, dawn: -0.05, sunset: -0.1, dusk: -0.4, night: -0.6 }[time]
  const tone = (colour: readonly number[]) =>
    colour.map((value) => 0.5 + (value - (colour[0]! + colour[1]! + colour[2]!) / 3) * 0.5) as unknown as [
      number,
      number,
      number,
    ]
  const cut = cutSubject(picture, subject)
  return over(behind, graded(cut, { exposure: dark, tint: 0.28, shadows: tone(ambient), lights: tone(sun) }))
}

/** The same before a wall of one colour, lit from the upper left. */
export function beforeWall(picture: Picture, subject: Values, colour: Colour): Picture {
  return over(plainWall(picture, colour), cutSubject(picture, subject))
}

function plainWall(picture: Picture, colour: Colour): Picture {
  const { width, height } = picture
  let index = 0
  return mapPlanes(picture, (plane) => {
    const tone = colour[index++]!
    return plane.map((_, at) => {
      const [x, y] = [(at % width) / width, Math.floor(at / width) / height]
      return clamp(tone * (1.12 - Math.sqrt((x - 0.3) ** 2 + (y - 0.25) ** 2) * 0.42))
    })
  })
}

/** A shallow depth of field; people stay sharp, and their colours do not bleed into the background. */
export function softBehind({ picture, person }: Study): Picture {
  const { width, height } = picture
  const spread = Math.max(width, height) / 70
  const free = person.map((value) => 1 - smoothStep(value, 0.02, 0.5))
  const weight = blurred(free, width, height, spread)
  const soft = mapPlanes(picture, (plane) => {
    // Bright points spread more, as through a real lens.
    const lights = blurred(
      plane.map((value, at) => Math.max(0, value) ** 2.2 * free[at]!),
      width,
      height,
      spread,
    )
    return lights.map((value, at) => (Math.max(0, value) / Math.max(0.01, weight[at]!)) ** (1 / 2.2))
  })
  return blended(soft, picture, person)
}
