import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import { graded, mixed } from '@server/generator/pixels/colour'
import {
  type Colour,
  cropped,
  mapPlanes,
  openPicture,
  type Picture,
  planesOf,
  resized,
} from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { type Daylight, daylightOf, type TimeOfDay } from '@server/generator/scenes/daylight'
import { finished } from '@server/generator/scenes/finish'
import type { PlacePhoto } from '@server/generator/scenes/photos'
import { photoFor } from '@server/generator/scenes/photos'
import { planScene, type ScenePlan, stageOf } from '@server/generator/scenes/scene'
import { times } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** A scene for people to stand in front of. */
export interface PlanBehind extends ScenePlan {
  photo?: PlacePhoto
}

/** How people are seen before it: the height of their eyes, and the side that they leave free. */
export interface Framing {
  eyes?: number
  sightAt?: 'left' | 'right'
}

/** Where there is a photo of the place, it tells the hour, if the words don't. */
export function planBehind(wish: Wish, variant = 0, usual?: TimeOfDay): PlanBehind {
  const plan = planScene(wish, variant, usual)
  const photo = photoFor(wish, plan.place, variant)
  if (!photo) return plan
  const { weather, sunSide } = plan.daylight
  const subjects = plan.subjects.filter((subject) => subject !== photo.file)
  return { ...plan, photo, subjects, daylight: daylightOf(wish.find(times) ?? photo.hours[0], weather, sunSide) }
}

/** How large the discs of light get in the blur behind a portrait, in widths: a famous place has to be known. */
export const softness = ({ photo }: PlanBehind): number => (photo?.isFamous ? 0.006 : 0.011)

/** The place as a sharp picture. */
export async function viewBehind(
  plan: PlanBehind,
  width: number,
  height: number,
  { eyes = 0.5, sightAt }: Framing = {},
): Promise<Picture> {
  const { photo, daylight, seed } = plan
  if (!photo || plan.subjects.length)
    return finished(await stageOf({ ...plan, sightAt }).frame(width, height, 0), seed, { grainy: 0, colourful: 0.9 })
  const whole = await openPicture(join(contentFolder(), `assets/places/${photo.file}.webp`))
  const { x, y, wide, tall, isMirrored } = cropOf(photo, whole, width / height, eyes, sightAt)
  const part = await resized(
    cropped(whole, Math.round(x), Math.round(y), Math.round(wide), Math.round(tall)),
    width,
    height,
  )
  const view = isMirrored ? mirrored(part) : part
  return photo.hours.includes(daylight.time)
    ? view
    : atHour(view, daylight, (photo.horizon * whole.height - y) / tall, photo.isFamous)
}

/** How much closer than the whole photo one may look. */
const closest = 1.4

/** As much of the photo as lets people look straight ahead at its horizon, with what is worth seeing beside them. */
function cropOf(
  { horizon, sight, isFamous }: PlacePhoto,
  { width, height }: Picture,
  shape: number,
  eyes: number,
  sightAt?: 'left' | 'right',
) {
  const largest = Math.min(height, width / shape)
  const level = horizon * height
  const fitting = Math.min(level / eyes, (height - level) / (1 - eyes))
  const tall = clamp(fitting, largest / closest, largest)
  const wide = tall * shape
  const y = clamp(level - eyes * tall, 0, height - tall)
  const wanted = sightAt === 'left' ? 0.24 : sightAt === 'right' ? 0.76 : 0.5
  const from = (place: number) => clamp(place * width - wanted * wide, 0, width - wide)
  const missed = (place: number) => Math.abs((place * width - from(place)) / wide - wanted)
  const isMirrored = !isFamous && missed(1 - sight) < missed(sight) - 0.02
  const left = from(isMirrored ? 1 - sight : sight)
  return { x: isMirrored ? width - wide - left : left, y, wide, tall, isMirrored }
}

function mirrored(picture: Picture): Picture {
  const { width } = picture
  return mapPlanes(picture, (plane) => plane.map((_, at) => plane[at - (at % width) + width - 1 - (at % width)]!))
}

/** In the evening lamps shine on what people come to see. */
const floodlight: Colour = [0.78, 0.5, 0.25]

/** Another hour than the photo's: the sky takes on its colours, and the land its light. */
function atHour(
  picture: Picture,
  { time, zenith, middle, horizon, ambient, sun }: Daylight,
  level: number,
  isFamous = false,
): Picture {
  const { width, height } = picture
  const own = luminanceOf(picture)
  // A dark wood would vanish at night.
  const lift = clamp((0.5 * own.length) / own.reduce((sum, value) => sum + value, 0), 1, 2)
  const power = { dawn: 1.5, day: 1.6, sunset: 1.45, dusk: 1.25, night: 1.3 }[time] * lift
  const pale = planesOf(graded(picture, { saturation: 0.4 }))
  const full = planesOf(graded(picture, { saturation: 0.8 }))
  const isLit = isFamous && (time === 'night' || time === 'dusk')
  const isLow = time === 'sunset' || time === 'dawn'
  const land = mixed(ambient, sun, isLow ? 0.65 : 0.35)
  // Lamps stand at the foot of what they light: the ground before it stays dark.
  const lit = Array.from({ length: height }, (_, row) =>
    isLit ? mixed(land, floodlight, smoothStep(row / height, level + 0.16, level - 0.02)) : land,
  )
  const skies = Array.from({ length: height }, (_, row): Colour => {
    const up = 1 - row / height / Math.max(0.1, level)
    return up > 0.4 ? mixed(middle, zenith, (up - 0.4) / 0.6) : mixed(horizon, middle, Math.max(0, up) / 0.4)
  })
  const sky = own.map(
    (light, at) =>
      smoothStep(Math.floor(at / width) / height, level, level - 0.05) *
      smoothStep(light, 0.4, 0.6) *
      // Above the horizon trees, and stones in the sun, are land, too.
      smoothStep(picture.blue[at]! - picture.red[at]!, -0.06, 0.02),
  )
  let index = 0
  return mapPlanes(picture, (plane) => {
    const channel = index++
    return plane.map((_, at) => {
      const row = Math.floor(at / width)
      const above = pale[channel]![at]! * skies[row]![channel]!
      return clamp(power * mix(full[channel]![at]! * lit[row]![channel]!, above, sky[at]!))
    })
  })
}
