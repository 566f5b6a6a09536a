import { cutSubject } from '@server/generator/found'
import { blended, over, stamp, tinted } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import { outOfFocus } from '@server/generator/pixels/lens'
import {
  type Colour,
  cropped,
  emptyPicture,
  mapPlanes,
  type Picture,
  resized,
  toMask,
  type Values,
} from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { daylightOn, exposureOf, lightIn, litBy, withoutLeaves } from '@server/generator/portraits/light'
import type { Sitter } from '@server/generator/portraits/sitter'
import { type PlanBehind, softness, viewBehind } from '@server/generator/scenes/behind'
import type { Daylight } from '@server/generator/scenes/daylight'
import type { Box } from '@/engine/vision/seen'
import { partOf } from '@/engine/vision/trained/colourFit'
import { clamp, smoothStep } from '@/platform/numbers'

/**
 * The people or things of the photo in another place, in its light. Who is seen whole is moved onto its ground. `eyes` is
 * the height of somebody's eyes in the photo, and a `sitter` is that person, cut out with every hair.
 */
export async function placedIn(
  picture: Picture,
  subject: Values,
  plan: PlanBehind,
  seed: number,
  { eyes, sitter }: { eyes?: number; sitter?: Sitter } = {},
): Promise<{ picture: Picture; isMoved: boolean }> {
  const { width, height } = picture
  // What is worth seeing there stands opposite the sun: on the side where nobody is before it.
  const covered = sideCovered(subject, width, height)
  const daylight = { ...plan.daylight, sunSide: Math.abs(plan.daylight.sunSide) * covered }
  const cut = sitter?.picture ?? cutSubject(picture, subject)
  const stand = standOf(cut, eyes !== undefined && plan.photo?.isFromAbove)
  const isGrounded = stand !== null && stand.feet <= height
  const scene = await viewBehind({ ...plan, daylight, subjects: [] }, width, height, {
    eyes: stand ? (stand.feet - stand.tall * 0.92) / height : eyes,
    sightAt: covered < 0 ? 'right' : 'left',
  })
  const behind = await inFocusAt(scene, isGrounded ? stand.feet : null, softness(plan))
  const light = lightIn(behind, daylight)
  const lit = sitter
    ? litBy(sitter, daylightOn(light, exposureOf(behind)))
    : inDaylight(cut, light, Math.min(underexposed(picture), underexposed(cut)))
  const people = stand ? await movedTo(stand, lit) : lit
  const ground = isGrounded ? shadedBelow(behind, people, stand, light) : behind
  const whole = over(ground, people)
  const specks = grain(width, height, seed)
  return {
    picture: mapPlanes(whole, (plane) => plane.map((value, at) => clamp(value + specks[at]! * 0.006))),
    isMoved: people !== lit,
  }
}

function inDaylight(cut: Picture, { ambient, sun, time }: Daylight, lift: number): Picture {
  const dark = { day: 0, dawn: -0.05, sunset: -0.12, dusk: -0.4, night: -0.6 }[time]
  // By day people are lit by the whole sky, in the evening by little else than its colour.
  const tint = { day: 0.28, dawn: 0.36, sunset: 0.46, dusk: 0.42, night: 0.4 }[time]
  const tone = (colour: Colour) =>
    colour.map((value) => 0.5 + (value - (colour[0] + colour[1] + colour[2]) / 3) * 0.5) as unknown as Colour
  return graded(cut, {
    exposure: dark + lift,
    tint,
    shadows: tone(withoutLeaves(ambient)),
    lights: tone(withoutLeaves(sun)),
  })
}

/** As a lens shows it that is set on somebody: all is soft behind a portrait, and of a ground what is far from the feet. */
async function inFocusAt(scene: Picture, feet: number | null, softness: number): Promise<Picture> {
  const { width, height } = scene
  // What is out of focus needs few pixels.
  const scale = Math.min(1, 640 / width)
  const small = await resized(scene, Math.round(width * scale), Math.round(height * scale))
  const soft = (share: number) => resized(outOfFocus(small, small.width * share), width, height)
  if (feet === null) return soft(softness)
  const away = scene.red.map((_, at) => smoothStep((feet - Math.floor(at / width)) / height, 0.03, 0.3))
  return blended(scene, await soft(softness * 0.5), away)
}

/** How much light a whole photo lacks that was taken in the dark: dark skin and black clothes are no lack. */
function underexposed(picture: Picture): number {
  const { alpha } = picture
  const light = luminanceOf(picture)
    .filter((_, at) => at % 13 === 0 && (!alpha || alpha[at]! > 0.9))
    .sort()
  return clamp(Math.log2(0.82 / Math.max(0.05, light[Math.floor(light.length * 0.97)] ?? 1)) * 1.4, 0, 0.8)
}

/** −1 where the left side of the upper half is hidden more than the right one, else 1. */
function sideCovered(subject: Values, width: number, height: number): 1 | -1 {
  let more = 0
  for (let at = 0; at < (width * height) / 2; at++) more += subject[at]! * (at % width < width / 2 ? 1 : -1)
  return more > 0 ? -1 : 1
}

/** Who ends above the first share of the height is seen down to the feet, or to the seat; above the second one, small. */
const ends = { whole: 0.985, small: 0.93 }
const ground = { level: 0.93, tallest: 0.72, widest: 0.86, mostLarger: 2.2 }

/** Where somebody who is seen whole stands in the new place, and from which part of the photo they come. */
interface Standing {
  from: Box
  scale: number
  left: number
  feet: number
  tall: number
}

function standOf({ width, height, alpha }: Picture, isFromAbove = false): Standing | null {
  const from = partOf(toMask(alpha!), width, height, 2)
  if (!from) return null
  const isWhole = from.y + from.height <= height * ends.whole
  if (isFromAbove && (isWhole || from.height > from.width * 2)) {
    // Nobody stands on the roofs of a city: the view ends at the hips.
    const scale = clamp((height * 1.6) / from.height, 1, ground.mostLarger)
    const tall = Math.round(from.height * scale)
    const left = Math.round(from.x + from.width / 2 - (from.width * scale) / 2)
    return { from, scale, left, feet: Math.round(height * 0.1) + tall, tall }
  }
  if (!isWhole) return null
  const stays = from.y + from.height > height * ends.small
  const wanted = Math.min((width * ground.widest) / from.width, (height * ground.tallest) / from.height)
  const scale = stays ? 1 : clamp(wanted, 1, ground.mostLarger)
  const [wide, tall] = [Math.round(from.width * scale), Math.round(from.height * scale)]
  const left = stays ? from.x : Math.round(clamp(from.x + from.width / 2 - wide / 2, 0, width - wide))
  return { from, scale, left, feet: stays ? from.y + from.height : Math.round(height * ground.level), tall }
}

/** People who are seen whole stand on the ground of their new place, and as large as its subject should be. */
async function movedTo({ from, scale, left, feet, tall }: Standing, cut: Picture): Promise<Picture> {
  if (left === from.x && feet === from.y + from.height) return cut
  const { width, height } = cut
  const wide = Math.round(from.width * scale)
  const person = await resized(cropped(cut, from.x, from.y, from.width, from.height), wide, tall)
  const moved = emptyPicture(width, height)
  stamp(moved, { ...person, alpha: undefined }, left, feet - tall)
  moved.alpha = new Float32Array(width * height)
  const [first, last] = [Math.max(0, -left), Math.min(wide, width - left)]
  for (let y = Math.max(0, tall - feet); y < Math.min(tall, height + tall - feet); y++)
    moved.alpha.set(person.alpha!.subarray(y * wide + first, y * wide + last), (y + feet - tall) * width + left + first)
  return moved
}

/** Nobody stands on sand without a shadow: a dark one under the feet, and a long soft one away from the sun. */
function shadedBelow(
  scene: Picture,
  { width, height, alpha }: Picture,
  { feet, tall }: Standing,
  { sunSide, time }: Daylight,
): Picture {
  const [long, flat] = [sunSide > 0 ? -0.55 : 0.55, 0.13]
  const cast = new Float32Array(width * height)
  const under = new Float32Array(width * height)
  for (let y = Math.max(0, Math.round(feet - tall * flat)); y < Math.min(height, feet + tall * 0.02); y++)
    for (let x = 0; x < width; x++) {
      const up = (feet - y) / flat
      const [fromX, fromY] = [Math.round(x - long * up), Math.round(feet - up)]
      if (up >= 0 && fromX >= 0 && fromX < width)
        cast[y * width + x] = (alpha![fromY * width + fromX] ?? 0) * (1 - 0.6 * (up / tall))
      // What touches the ground is at most a little above the lowest foot.
      const sole = y - Math.round(tall * 0.012)
      if (sole > feet - tall * 0.1 && alpha![sole * width + x]! > 0.5) under[y * width + x] = 1
    }
  const sunny = { day: 0.42, dawn: 0.3, sunset: 0.3, dusk: 0.12, night: 0.1 }[time]
  const soft = tinted(scene, [0.05, 0.06, 0.1], blurred(cast, width, height, tall * 0.012), sunny)
  return tinted(soft, [0.05, 0.05, 0.08], blurred(under, width, height, tall * 0.008), 0.62)
}

/** The same before a wall of one colour, lit from the upper left. */
export function beforeWall(picture: Picture, subject: Values, colour: Colour): Picture {
  return over(plainWall(picture, colour), cutSubject(picture, subject))
}

function plainWall(picture: Picture, colour: Colour): Picture {
  const { width, height } = picture
  // Who asks for white wants no grey corners.
  const isWhite = Math.min(...colour) > 0.85
  let index = 0
  return mapPlanes(picture, (plane) => {
    const tone = colour[index++]!
    if (isWhite) return plane.map(() => 1)
    return plane.map((_, at) => {
      const [x, y] = [(at % width) / width, Math.floor(at / width) / height]
      return clamp(tone * (1.12 - Math.sqrt((x - 0.3) ** 2 + (y - 0.25) ** 2) * 0.42))
    })
  })
}
