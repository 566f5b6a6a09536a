import { type Build, skinBody } from '@server/generator/characters/body'
import { costumed } from '@server/generator/characters/costumes'
import { connected } from '@server/generator/people/connected'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import { type Pose, poseOf, toHead, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import type { Role } from '@server/generator/portraits/style'
import { laidOver, onHead, shotBeside } from '@server/generator/portraits/worn'
import { hex, type Light, lightOfSignal } from '@server/generator/render/colour'
import { type Mesh, moved } from '@server/generator/render/mesh'
import { minus, plus, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

const clothes: Record<Role, readonly [main: string, second: string]> = {
  king: ['#8e1b2e', '#3a1f5c'],
  queen: ['#27418f', '#d9c2e8'],
  knight: ['#9aa3ad', '#8e1b2e'],
  wizard: ['#34308a', '#d9d2f0'],
  hero: ['#1f4fb0', '#c3202f'],
  pirate: ['#7a1f25', '#ffffff'],
  viking: ['#5b4630', '#ffffff'],
  astronaut: ['#eceae4', '#e8792b'],
  chef: ['#c3202f', '#ffffff'],
  cowboy: ['#3f6fa8', '#c3202f'],
  doctor: ['#5fa8b8', '#ffffff'],
}

const build: Build = { scale: 1.06, shoulders: 0.97, neck: 1 }

/** Crowns leave the hair as it is; hats and helmets hide what would stand above their brim. */
export const hidesHair = (role: Role): boolean => ['wizard', 'pirate', 'viking', 'chef', 'cowboy'].includes(role)

/** What stands above the head needs room in the frame. */
export const hasHat = (role: Role): boolean => hidesHair(role) || role === 'king' || role === 'queen'

/** Where the neck carries the head, in the head's own centimetres: below it a body stands upright, however the head leans. */
const neck: Vec = [0, -5, -5]
/** Photos from above the eyes show less of a throat than the drawn bodies have. */
const raised = 2

/**
 * Somebody in the clothes of a role. The head is the photo's own, with the hair that falls over the collar; nothing else
 * of the photo's clothes and arms is left.
 */
export async function dressedAs(person: Picture, sitter: Sitter, role: Role, light: SceneLight): Promise<Picture> {
  const { height } = person
  const { face } = sitter
  const locks = locksOf(sitter)
  const pose = poseOf(face.landmarks)
  const [main, second] = clothes[role]
  const dress = await costumed(role, hex(main), hex(second), build, 3)
  const foot = plus(toPhoto(pose, neck), [0, raised, 0])
  const standing = (mesh: Mesh) => moved(mesh, (place) => plus(foot, minus(place, neck)), true)
  const lists = [[skinBody(skinOf(person, sitter), build)], dress.body].map((list) => list.map(standing))
  const low = (height + pose.middle[1]) / pose.scale
  const span = Math.max(44, low + 3)
  const { shot, left, top, covered } = shotBeside(person, face, pose, lists, { up: 3 - span / 2, span }, light)
  const [skin, cloth] = covered as [Float32Array, Float32Array]
  const head = headOnly(person, sitter, locks, pose)
  const alpha = head.alpha!
  // Throat and chest lie under what the photo shows of the neck.
  const whole = laidOver(
    head,
    shot,
    left,
    top,
    skin.map((value, at) => value * (1 - alpha[at]!)),
    pose.scale,
    light,
  )
  // The rims of locks hold some of the clothes that they hung on.
  const over = cloth.map((value, at) => value * (1 - smoothStep(locks[at]! * alpha[at]!, 0.5, 0.95)))
  const dressed = laidOver(whole, shot, left, top, over, pose.scale, light)
  const isHatted = dress.head.length > 0 && !sitter.wears.hat
  return isHatted ? onHead(dressed, sitter, dress.head, hidesHair(role), light) : dressed
}

/** Hair and beard in whole locks: no gaps, and no dark strings of the old clothes. */
function locksOf({ hair, face, picture: { width, height } }: Sitter): Values {
  const near = blurred(hair, width, height, face.size * 0.05)
  return hair.map((value, at) => Math.max(value * smoothStep(near[at]!, 0.25, 0.5), smoothStep(near[at]!, 0.5, 0.7)))
}

/** The head and its neck without clothes, and hair wherever it hangs. */
function headOnly(person: Picture, { face, skin }: Sitter, locks: Values, pose: Pose): Picture {
  const { width, height } = person
  const corner = toHead(pose, 0, 0)
  const [right, down] = [minus(toHead(pose, 1, 0), corner), minus(toHead(pose, 0, 1), corner)]
  const alpha = person.alpha!.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const high = corner[1] + right[1] * x + down[1] * y
    const aside = Math.abs(corner[0] + right[0] * x + down[0] * y)
    const isNeck = skin[at]! * smoothStep(high, -15, -13)
    // Lips and teeth are no skin either.
    const isHead = smoothStep(high, -8.5, -7) * smoothStep(aside + Math.max(0, -high) * 0.5, 8.5, 7)
    return value * mix(Math.max(locks[at]!, isNeck, isHead), 1, smoothStep(high, -1, 1))
  })
  return { ...person, alpha: connected(alpha, width, height, face.centre) }
}

/** The colour of somebody's skin as light, for the drawn throat below the photo's. */
function skinOf(person: Picture, { skin }: Sitter): Light {
  let count = 1e-6
  const sum = [0, 0, 0]
  for (let at = 0; at < skin.length; at += 5) {
    if (skin[at]! < 0.9) continue
    count++
    for (const [channel, plane] of planesOf(person).entries()) sum[channel]! += plane[at]!
  }
  return sum.map((value) => lightOfSignal(Math.round((value / count) * 255))) as unknown as Light
}
