// Between a photographed head and a costume: the photo's neck as far as it is bare, and one like it for the rest.
import { type Build, skinBody } from '@server/generator/characters/body'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { stamp } from '@server/generator/pixels/blend'
import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, statisticsOf } from '@server/generator/pixels/values'
import { type Pose, placesOn, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import type { Mesh } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** Where the neck carries the head, in the head's own centimetres: below it a body stands upright, however the head leans. */
export const nape: Vec = [0, -5, -5]
/** So far below the nape collars begin. */
export const collar = 6.6
/** So much of a neck is seen where the photo shows it. */
const bare = 1.4

/** Landmarks where the jaw turns up to the ears. */
const [jawLeft, jawRight] = [58, 288]

/** Half of the neck's width, its way aside, and where a collar has to begin, in centimetres. */
export function neckOf({ face, skin, hair, picture: { width, height } }: Sitter, pose: Pose, isMan: boolean) {
  const { middle, scale } = pose
  const [x, y] = toPhoto(pose, nape)
  const at = (aside: number, below: number): number => {
    const [column, row] = [Math.round(middle[0] + (x + aside) * scale), Math.round(-middle[1] - (y - below) * scale)]
    return row < 0 || row >= height || column < 0 || column >= width ? -1 : row * width + column
  }
  const isNeck = (place: number) => place >= 0 && (skin[place]! > 0.5 || hair[place]! > 0.5)
  let end = 3.5
  while (end < 8 && [-1, 0, 1].some((aside) => isNeck(at(aside, end)))) end += 0.2
  // A camera above the eyes makes a neck short.
  const top = Math.max(y - end + 0.3, Math.min(y - collar + 0.6, (-face.chin.y - middle[1]) / scale - bare))
  const corners = placesOn(pose, face.landmarks)
  const jaw = (corners[jawRight]![0] - corners[jawLeft]![0]) / 2
  const usual = jaw * (isMan ? 0.92 : 0.8)
  const reach = (side: number, below: number): number => {
    let away = 1
    while (away < 9 && (skin[at(side * away, below)] ?? 0) > 0.5) away += 0.1
    // Hair can hide the rest.
    return (hair[at(side * away, below)] ?? 1) > 0.3 ? 0 : away
  }
  // The collar closes around what is seen just above it.
  const seen = [0.3, 0.8, 1.3, 1.8]
    .map((above) => [reach(-1, y - top - above), reach(1, y - top - above)] as const)
    .find((sides) => Math.min(...sides) > 2) ?? [usual, usual]
  // A wall can have the colour of skin.
  const [left, right] = [Math.min(seen[0], seen[1] * 1.25), Math.min(seen[1], seen[0] * 1.25)]
  return {
    wide: clamp((left + right) / 2, usual * 0.94, usual * 1.12),
    aside: clamp((right - left) / 2, -0.8, 0.8),
    top,
  }
}

/** A plain neck. It ends under the skull, where no jaw or ear hides it from the side. */
export function throatFor(build: Build): Mesh {
  const neck = skinBody([0.5, 0.5, 0.5], build)
  const points = neck.points.slice()
  for (let at = 0; at < points.length; at += 3) points[at]! *= mix(1, 0.45, smoothStep(points[at + 1]!, -7, -2))
  return { ...neck, points }
}

/** What the shadow of a jaw leaves of the colour of cheeks. */
const underJaw = [0.76, 0.66, 0.6] as const

/** The head on a whole neck: where the photo has clothes there, it is the drawn one in the person's own skin. */
export function withThroat(
  head: Picture,
  { face, skin }: Sitter,
  locks: Values,
  drawn: Picture,
  throat: Values,
  { scale }: Pose,
): Picture {
  const { width, height } = head
  const body = skin.map((value, at) => Math.max(value, locks[at]!) * head.alpha![at]!)
  const near = blurred(body, width, height, scale * 0.4)
  const inner = filled(width, height, grown(pointsAt(face.landmarks, oval), 1.02), scale * 0.2)
  // The photo's neck goes over into the other one.
  const seen = head.alpha!.map(
    (value, at) => value * mix(1, Math.max(inner[at]!, smoothStep(near[at]!, 0.6, 0.98)), throat[at]!),
  )
  const jaw = Math.round(face.chin.y + scale * 0.5) * width
  const below = skin.map((value, at) => (at > jaw && value > 0.9 && seen[at]! > 0.9 ? 1 : 0))
  const cheeks = skin.map((value, at) => (at <= jaw && value > 0.9 ? 1 : 0))
  const known = smoothStep(sumOf(below) / scale ** 2, 2, 8)
  const down = Math.round(scale * 0.8) * width
  const jaws = blurred(inner, width, height, scale * 0.9)
  const under = jaws.map((_, at) => jaws[Math.max(0, at - down)]!)
  const planes = planesOf(head)
  let index = 0
  const neck = mapPlanes({ ...drawn, alpha: throat.slice() }, (plane) => {
    const channel = index++
    const own = planes[channel]!
    const tone = mix(statisticsOf(own, cheeks).mean * underJaw[channel]!, statisticsOf(own, below).mean, known)
    const mean = statisticsOf(plane, throat).mean + 0.01
    // Little of the light beside a head gets under its jaw.
    return plane.map((value, at) => tone * Math.min(1.25, Math.sqrt(value / mean)) * (1 - 0.5 * under[at]!))
  })
  stamp(neck, { ...head, alpha: seen }, 0, 0)
  return neck
}

/** Little light falls between a neck and its collar. */
export function inCollar(person: Picture, cloth: Values, { face }: Sitter, { scale }: Pose): Picture {
  const { width, height } = person
  const near = blurred(cloth, width, height, scale * 0.8)
  const shade = near.map((value, at) => 1 - 0.75 * value * smoothStep(at / width, face.centre.y, face.chin.y))
  let index = 0
  return mapPlanes(person, (plane) => {
    const power = index++ ? 1 : 0.8
    return plane.map((value, at) => value * shade[at]! ** power)
  })
}
