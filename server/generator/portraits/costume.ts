import type { Build } from '@server/generator/characters/body'
import { costumed } from '@server/generator/characters/costumes'
import { surroundingsOf } from '@server/generator/headwear/materials'
import { laidOver, shotBeside } from '@server/generator/headwear/shown'
import { over } from '@server/generator/pixels/blend'
import { emptyPicture, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { headOnly, locksOf } from '@server/generator/portraits/headOnly'
import type { SceneLight } from '@server/generator/portraits/light'
import { type Pose, poseOf, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { moved } from '@server/generator/render/mesh'
import { minus, posed, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

type Part = NonNullable<Sitter['part']>

/** Where the neck carries the head, in the head's own centimetres: below it a body stands upright, however the head leans. */
const nape: Vec = [0, -5, -5]
/** So far below the nape collars begin in front, and so much of a neck is seen where the photo shows it. */
const [collar, bare] = [7.1, 2.4]

/**
 * Somebody in the clothes of a role. The head is the photo's own, with the hair that falls over the collar; nothing else
 * of the photo's clothes and arms is left.
 */
export async function dressedAs(
  person: Picture,
  sitter: Sitter,
  { role, isMan }: Part,
  light: SceneLight,
): Promise<Picture> {
  const { width, height } = person
  const { face } = sitter
  const pose = poseOf(face.landmarks)
  const neck = neckOf(sitter, pose, isMan)
  const [x, , z] = toPhoto(pose, nape)
  const foot: Vec = [x + neck.aside, neck.top + collar, z]
  const [red, green, blue] = light.fill
  const place = over(emptyPicture(width, height, [red * 0.6, green * 0.6, blue * 0.6]), person)
  const build: Build = {
    scale: isMan ? 1.1 : 0.98,
    shoulders: isMan ? 0.98 : 0.94,
    neck: (neck.wide - 0.4) / (isMan ? 5.6 : 5),
  }
  const dress = await costumed(role, build, surroundingsOf(place))
  // Shoulders follow a turned head some of the way.
  const ahead = pose.axes[2]
  const yaw = Math.atan2(ahead[0], ahead[2]) * 25
  const turned = posed({ yaw, pitch: 0, roll: 0 }, nape, minus(foot, nape))
  const body = dress.map((mesh) => moved(mesh, turned.to, true))
  const low = (height + pose.middle[1]) / pose.scale
  const aside = Math.max(pose.middle[0], width - pose.middle[0]) / pose.scale
  const span = Math.max(44, low + 3, aside * 2 + 1)
  const { shot, left, top, covered } = shotBeside(person, face, pose, [body], { up: 3 - span / 2, span }, light)
  const locks = locksOf(sitter)
  const head = headOnly(person, sitter, locks, pose, { isMan, at: foot[0], wide: neck.wide })
  // The rims of locks hold some of the clothes that they hung on.
  const cloth = covered[0]!.map((value, at) => value * (1 - smoothStep(locks[at]! * head.alpha![at]!, 0.5, 0.95)))
  return laidOver(head, underHead(shot, left, top, head, pose), left, top, cloth, pose.scale, light)
}

/** Half of the neck's width, its way aside, and where a collar has to begin, in centimetres. */
function neckOf({ face, skin, hair, picture: { width, height } }: Sitter, pose: Pose, isMan: boolean) {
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
  const usual = isMan ? 6.3 : 5.4
  const reach = (side: number, below: number): number => {
    let away = 1
    while (away < 9 && (skin[at(side * away, below)] ?? 0) > 0.5) away += 0.1
    // Hair can hide the rest.
    return (hair[at(side * away, below)] ?? 1) > 0.3 ? 0 : away
  }
  // The collar closes around what is seen just above it.
  const [left, right] = [0.3, 0.8, 1.3, 1.8]
    .map((above) => [reach(-1, y - top - above), reach(1, y - top - above)] as const)
    .find((sides) => Math.min(...sides) > 2) ?? [usual, usual]
  return {
    wide: clamp((left + right) / 2, usual * 0.78, usual * 1.22),
    aside: clamp((right - left) / 2, -2.5, 2.5),
    top,
  }
}

/** The head throws its shadow on the clothes, and the light of a portrait falls on the face. */
function underHead(
  shot: Picture,
  left: number,
  top: number,
  { alpha, width, height }: Picture,
  { scale, middle }: Pose,
): Picture {
  const soft = blurred(alpha!, width, height, scale * 1.3)
  const near = Math.round(scale * 1.8)
  const gains = shot.red.map((_, at) => {
    const [x, y] = [(at % shot.width) + left, Math.floor(at / shot.width) + top]
    const [column, row] = [clamp(x, 0, width - 1), clamp(y - near, 0, height - 1)]
    const away = Math.hypot((x - middle[0]) * 0.8, y + middle[1]) / scale
    return (1 - 0.36 * soft[row * width + column]!) * mix(1.12, 0.68, smoothStep(away, 15, 38))
  })
  return mapPlanes(shot, (plane) => plane.map((value, at) => value * gains[at]!))
}
