import type { Build } from '@server/generator/characters/body'
import { costumed } from '@server/generator/characters/costumes'
import { surroundingsOf } from '@server/generator/headwear/materials'
import { laidOver, shotBeside } from '@server/generator/headwear/shown'
import { over, stamp } from '@server/generator/pixels/blend'
import { emptyPicture, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { headOnly, locksOf } from '@server/generator/portraits/headOnly'
import type { SceneLight } from '@server/generator/portraits/light'
import { collar, inCollar, nape, neckOf, throatFor, withThroat } from '@server/generator/portraits/neck'
import { type Pose, poseOf, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { type Mesh, moved } from '@server/generator/render/mesh'
import { minus, posed, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

type Part = NonNullable<Sitter['part']>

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
  const scale = isMan ? 1 : 0.95
  const build: Build = { scale, shoulders: isMan ? 0.98 : 0.94, neck: (neck.wide - 0.3) / (4.9 * scale) }
  const dress = await costumed(role, build, surroundingsOf(place))
  // Shoulders follow a turned head some of the way.
  const ahead = pose.axes[2]
  const yaw = Math.atan2(ahead[0], ahead[2]) * 25
  const turned = posed({ yaw, pitch: 0, roll: 0 }, nape, minus(foot, nape))
  const [body, throat] = [dress, [throatFor(build)]].map((meshes) =>
    meshes.map((mesh) => seenFromAbove(moved(mesh, turned.to, true), foot)),
  ) as [Mesh[], Mesh[]]
  const low = (height + pose.middle[1]) / pose.scale
  const aside = Math.max(pose.middle[0], width - pose.middle[0]) / pose.scale
  const span = Math.max(44, low + 3, aside * 2 + 1)
  const { shot, left, top, covered } = shotBeside(person, face, pose, [body, throat], { up: 3 - span / 2, span }, light)
  const locks = locksOf(sitter)
  const head = headOnly(person, sitter, locks, pose, { isMan, at: foot[0], wide: neck.wide })
  // The rims of locks hold some of the clothes that they hung on.
  const cloth = covered[0]!.map((value, at) => value * (1 - smoothStep(locks[at]! * head.alpha![at]!, 0.5, 0.95)))
  const shaded = underHead(shot, left, top, head, pose)
  const drawn = emptyPicture(width, height)
  stamp(drawn, { ...shaded, alpha: undefined }, left, top)
  const whole = withThroat(head, sitter, locks, drawn, covered[1]!, pose)
  return laidOver(inCollar(whole, cloth, sitter, pose), shaded, left, top, cloth, pose.scale, light)
}

/** Portraits are taken from the height of the eyes: collars lie lower in front, the more so as necks lean forward. */
function seenFromAbove(mesh: Mesh, foot: Vec): Mesh {
  const points = mesh.points.slice()
  for (let at = 0; at < points.length; at += 3) {
    const below = foot[1] - points[at + 1]!
    const ahead = points[at + 2]! - foot[2]
    // The back is hidden: it only closes the ring.
    const away = ahead > 0 ? ahead : 5 * Math.exp(ahead / 5) - 5
    points[at + 1]! -= away * mix(0.4, 0.2, smoothStep(below, 8, 18))
  }
  return { ...mesh, points }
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
