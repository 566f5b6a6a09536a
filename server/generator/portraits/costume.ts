import type { Build } from '@server/generator/characters/body'
import { costumed } from '@server/generator/characters/costumes'
import { skull } from '@server/generator/characters/skull'
import { surroundingsOf } from '@server/generator/headwear/materials'
import { laidOver, shotBeside } from '@server/generator/headwear/shown'
import { over, stamp } from '@server/generator/pixels/blend'
import { emptyPicture, mapPlanes, type Picture, planesOf } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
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
  lit: Picture,
  sitter: Sitter,
  { role, isMan }: Part,
  light: SceneLight,
): Promise<Picture> {
  const person = withOwnHue(lit, sitter)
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
  // The neck shows beside the jaw, where a round skull would hide it.
  const { shot, left, top, covered } = shotBeside(
    person,
    face,
    pose,
    [body, throat],
    { up: 3 - span / 2, span },
    light,
    () => skull.centre,
  )
  const locks = locksOf(sitter)
  const head = headOnly(person, sitter, locks, pose, covered[1]!, isMan)
  // The rims of locks hold some of the clothes that they hung on.
  const cloth = covered[0]!.map((value, at) => value * (1 - smoothStep(locks[at]! * head.alpha![at]!, 0.5, 0.95)))
  const shaded = underHead(shot, left, top, head, pose)
  const drawn = emptyPicture(width, height)
  stamp(drawn, { ...shaded, alpha: undefined }, left, top)
  const whole = withThroat(head, sitter, locks, drawn, covered[1]!, pose)
  const dressed = laidOver(inCollar(whole, cloth, sitter, pose), shaded, left, top, cloth, pose.scale, light)
  return rimmed(dressed, pose.scale, light)
}

/** Hair keeps most of its own colour in any light, and neither hair nor skin turns green. */
function withOwnHue(lit: Picture, { picture, hair, skin }: Sitter): Picture {
  const [before, after] = [luminanceOf(picture), luminanceOf(lit)]
  const own = planesOf(picture)
  let index = 0
  const kept = mapPlanes(lit, (plane) => {
    const source = own[index++]!
    return plane.map((value, at) => {
      const hue = (source[at]! * after[at]!) / Math.max(before[at]!, 0.02)
      return mix(value, clamp(hue), 0.7 * clamp(hair[at]!))
    })
  })
  const { red, green, blue } = kept
  const most = green.map((value, at) => Math.min(value, Math.max(red[at]!, blue[at]!)))
  // Eyes may be green.
  return { ...kept, green: green.map((value, at) => mix(value, most[at]!, clamp(Math.max(hair[at]!, skin[at]!)))) }
}

/** The lamp of the place shines past whoever stands before it: the more so, the darker it is there. */
function rimmed(person: Picture, scale: number, { fill, lamps }: SceneLight): Picture {
  const { width, height } = person
  const { from, colour } = lamps[0]!
  const strength = mix(0.5, 0.15, smoothStep(Math.max(...fill), 0.25, 0.55))
  const around = blurred(person.alpha!, width, height, scale * 0.3)
  const aside = Math.round(Math.sign(from[0]) * scale * 0.3)
  const edge = around.map((_, at) => {
    const x = clamp((at % width) + aside, 0, width - 1)
    return strength * smoothStep(around[at - (at % width) + x]!, 0.75, 0.1)
  })
  let index = 0
  return mapPlanes(person, (plane) => {
    const lamp = colour[index++]!
    return plane.map((value, at) => 1 - (1 - value) * (1 - Math.min(1, edge[at]! * lamp)))
  })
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
